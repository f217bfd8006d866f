#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/sensor/tuvo_sceneray.h"
#include "tests/scene_fixture.h"

// Rays run along -Z, from 10 above the scene's middle to 10 below it.
struct SceneRayTest : SceneDrawTest {
    static constexpr int kAll = ~0u >> 2;
    static constexpr vec3 kStart = {0, 0, 10}, kEnd = {0, 0, -10};

    Object *add(const char *name, float z, ObjectType type = ObjectType::kEmpty) {
        Object *object = SceneAddObject(scene, name, type, 0);
        object->flags |= kObjectVisible;
        object->renderlayer_mask = 1;
        ObjectSetBasis(object, mat4_translate(mat4_identity(), 0, 0, z));
        return object;
    }
    std::string name(const SceneRay &ray) const { return ray.object ? ray.object->name : ""; }
    SceneRay pick(int mask = kAll, vec3 end = kEnd) {
        SceneUpdate(scene);
        return ScenePick(scene, camera, scene->renderlayers[0], kStart, end, mask, false);
    }
    SceneRay cast(int precision, const char *filter = "", int mask = kAll) {
        SceneUpdate(scene);
        return SceneRaycast3(scene, 1, kStart, kEnd, mask, precision, false, filter);
    }
};

TEST_F(SceneRayTest, TheNearestIsHit) {
    camera->object->renderlayer_mask = 0;
    EXPECT_EQ(pick().lod_index, -1);
    add("low", -4);
    add("high", 4);
    SceneRay ray = pick();
    EXPECT_EQ(name(ray), "high");
    EXPECT_NEAR(ray.hit_point.z, 5, 0.01);
    EXPECT_GT(std::fabs(ray.hit_normal.z), 0.99f);
    EXPECT_EQ(ray.lod_index, 0);
    EXPECT_FALSE(pick(kAll, {0, 0, 8}).hit); // the segment ends before
    EXPECT_FALSE(pick(2).hit);

    // A point at the world's origin is one like any other.
    run("scn:RemoveObject(scn:GetObject('high'),false) scn:RemoveObject(scn:GetObject('low'),false)");
    add("floor", -1);
    for (int precision : {kLow, kMedium, kHigh}) {
        ray = cast(precision);
        EXPECT_EQ(name(ray), "floor") << precision;
        EXPECT_NEAR(ray.hit_point.z, 0, 0.02);
        EXPECT_EQ(ray.lod_index, -1);
    }
    EXPECT_FALSE(cast(7).hit);
    // Of two at one distance the later one in the scene.
    add("carpet", -1);
    EXPECT_EQ(name(cast(kMedium)), "carpet");
    EXPECT_EQ(name(SceneRaycast(scene, 1, kStart, kEnd, kAll)), "carpet");
    EXPECT_EQ(name(SceneRaycast2(scene, 2, kStart, kEnd, kAll, kMedium)), "");
    SceneGetObject(*scene, "carpet")->flags |= kObjectHeld;
    EXPECT_EQ(name(cast(kMedium)), "floor");
    EXPECT_EQ(name(cast(kMedium, "wall|car")), "");
    EXPECT_EQ(name(cast(kMedium, "wall|loo")), "floor");
    EXPECT_EQ(name(cast(kMedium, "wall|loo", kAll | fNotEqual)), "");
}

TEST_F(SceneRayTest, BoundsAreMetWhereTheSegmentCrossesThem) {
    camera->object->renderlayer_mask = 0;
    Object *room = add("room", -3);
    const struct {
        float size, start, end;
        std::string hit;
    } cases[] = {
        {1, 10, -10, "-2 normal 1"},
        {1, 10, -2.01f, "-2 normal 1"}, // just before its end
        {1, 10, -1.99f, ""},
        {1, -5, -10, ""},
        {0.004f, 10, -10, "-3 normal 1"},
        {5, 0, -10, "-8 normal -1"},
        {5, 0, -5, ""}, // from within
    };
    for (const auto &test : cases) {
        room->transform.scale = vec3{1, 1, 1} * test.size;
        ObjectUpdateBasis(room);
        SceneUpdate(scene);
        for (int precision : {kLow, kMedium, kHigh}) {
            SceneRay ray = SceneRaycast2(scene, 1, {0, 0, test.start}, {0, 0, test.end}, kAll, precision);
            char text[64] = "";
            if (ray.hit) snprintf(text, sizeof text, "%.0f normal %.0f", ray.hit_point.z, ray.hit_normal.z);
            EXPECT_EQ(text, test.hit) << precision << ' ' << test.start << ' ' << test.end;
        }
    }
}

TEST_F(SceneRayTest, MeshesAreHitAtTheirTriangles) {
    run("a=shape('a',0,0,red) shape('b',3,0,red)");
    EXPECT_EQ(name(pick(kAll, {0, 0, -0.01f})), "a"); // just before the end of what the camera sees
    EXPECT_EQ(name(pick(kAll, {0, 0, 0.01f})), "");
    for (bool by_picking : {true, false}) {
        SceneRay ray = by_picking ? pick() : cast(kHigh);
        EXPECT_EQ(name(ray), "a");
        EXPECT_EQ(ray.hit_point, (vec3{0, 0, 0}));
        EXPECT_EQ(ray.geometry, &LibGetMesh("square")->geometry);
        EXPECT_EQ(ray.lod_index, 0);
    }
    float facing = pick().hit_normal.z;
    run("a.object.mirror=true");
    EXPECT_EQ(pick().hit_normal.z, -facing);
    // What is drawn of it with culling is what is hit.
    auto pick_front = [&] {
        SceneUpdate(scene);
        return ScenePick(scene, camera, scene->renderlayers[0], kStart, kEnd, kAll, true).hit;
    };
    EXPECT_FALSE(pick_front());
    run("a.object.scale=Vec3:Set(-1,1,1)");
    EXPECT_TRUE(pick_front());

    // The levels of a static mesh are meshes of their own. Those that a cast chooses:
    run("for i=2,5 do a:AddLOD() end");
    StaticMesh *mesh = ObjectGetData<StaticMesh>(SceneGetObject(*scene, "a"));
    for (auto [precision, lod] : {std::pair(kLow, 4), {kMedium, 1}, {kHigh, 0}}) {
        for (int i = 0; i < 5; ++i)
            StaticMeshSetMesh(mesh, uint8_t(i), i == lod ? LibGetMesh("square") : nullptr);
        EXPECT_EQ(cast(precision).lod_index, lod);
        EXPECT_TRUE(cast(precision).hit) << precision;
    }
}

TEST_F(SceneRayTest, ScriptsHoldNothingThatIsGone) {
    run("a=shape('a',0,0,red) function v(z) return Vec3:Set(0,0,z) end");
    SceneUpdate(scene);
    EXPECT_EQ(run("ray=scn:Pick(eye,layer,v(10),v(-10),4,false) result=ray.object.name..tostring(ray.hit)"),
              "atrue");
    EXPECT_EQ(run("result=scn:Raycast(1,v(10),v(-10),4).object.name"), "a");
    EXPECT_EQ(run("result=scn:Raycast(1,v(10),v(-10),4,2).object.name"), "a");
    EXPECT_EQ(run("result=scn:Raycast(1,v(10),v(-10),4,2,false,nil).primitive_index"), "0");
    ObjectFree(SceneGetObject(*scene, "a"));
    run("square=nil");
    MeshFree(LibGetMesh("square"));
    EXPECT_EQ(run("result=tostring(ray.object)..tostring(ray.geometry)..ray.hit_point.z"), "nilnil0");
    EXPECT_EQ(
        run("result=select(2,pcall(scn.Raycast,scn,1,v(1),{},4))"),
        "Wrong arguments for overloaded function 'Scene_Raycast'\n"
        "  Possible C/C++ prototypes are:\n"
        "    Scene::Raycast(int const,vec3 const,vec3 const,int const)\n"
        "    Scene::Raycast(int const,vec3 const,vec3 const,int const,Precision const)\n"
        "    Scene::Raycast(int const,vec3 const,vec3 const,int const,Precision const,bool const,char const "
        "*)\n");
}
