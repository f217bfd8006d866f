#include "objs/curve/tuvo_path.h"
#include "objs/navigation/tuvo_route.h"
#include "objs/physics/tuvo_world.h"
#include "objs/sensor/tuvo_ray.h"
#include "tests/navigation_fixture.h"
#include "tests/sensor_fixture.h"
#include "tests/written.h"

// A ray looks down on a floor, from 10 above it.
struct RayTest : SensorTest {
    RayTest() {
        run(R"(
            floor = put('floor', 0, 0, -1)
            ray = scn:AddRay('ray', Ray.RayType.kSceneRay)
            place(ray.object, 0, 0, 10)
            ray.fps, ray.length = 0, 20
            ray.config.scene.inclusion_mask, ray.config.scene.precision = 1, 1)");
        ray = ObjectGetData<Ray>(SceneGetObject(*scene, "ray"));
        listen(&ray->object->handler, {kOnHit});
    }
    Ray *ray;
};

TEST_F(RayTest, TellsWhatItMeets) {
    EXPECT_EQ(update(), "Hit:ray ");
    ExpectScripts({
        {"ray.result.scene.object.name..ray.result.scene.hit_point.z", "floor0"},
        {"tostring(ray.result.world)..tostring(ray.result.map)", "nilnil"},
        {"ray.object.bounds.min.z..math.floor(10*ray.object.bounds.max.z)", "-10102"},
    });
    run("ray.length=9");
    EXPECT_EQ(update(), "");
    run("ray.length=11 ray.object.scale=Vec3:Set(1,1,0.1)"); // it isn't scaled
    EXPECT_EQ(update(), "Hit:ray ");
    run("floor.renderlayer_mask=0");
    EXPECT_EQ(update(), "");
    run("floor.renderlayer_mask=1 ray.enabled=false");
    EXPECT_EQ(update(), "");
    run("ray.fps=4 ray.enabled=true");
    EXPECT_EQ(update(0.125f), "");
    EXPECT_EQ(update(0.125f), "Hit:ray ");
    run("ray.length=1");
    EXPECT_EQ(update(0.125f), "Hit:ray ") << "as of the latest cast";
}

TEST_F(RayTest, ForgetsWhatIsGone) {
    run("ray.fps=1");
    EXPECT_EQ(update(), "Hit:ray ");
    run("scn:RemoveObject(floor,false)");
    SceneFlush(scene); // scripts ask before it has looked again
    ExpectScripts({{"tostring(ray.result.scene.hit)", "false"}});
    EXPECT_EQ(update(0.1f), "");
}

TEST_F(RayTest, HasSettingsForEachType) {
    run("other=scn:AddRay('other',Ray.RayType.kMapRay) config=ray.config scene=config.scene");
    ExpectScripts({
        {"other.config.map.cull_face and config.scene and 'its own'", "its own"},
        {"tostring(config.map)..tostring(other.config.scene)", "nilnil"},
        {"return (function() scene.filter='a' ray.ray_type=0 return scene.filter..scene.inclusion_mask end)()",
         "a124"},
        {"return (function() ray.ray_type=1 ray.ray_type=7 return ray.ray_type..config.scene.filter end)()",
         "0"},
        {"return (function() scene.inclusion_mask=-4 return scene.inclusion_mask end)()", "120"},
        {"return (function() ray.fps=300 return ray.fps end)()", "44"},
        {"select(2,pcall(function() other.config.map.navigation_map=-1 end)):match'number must.*'",
         "number must not be negative"},
    });
}

TEST_F(RayTest, AsksTheWorldOnceThereIsOne) {
    run("ray.ray_type=1 world=ray.config.world world.single=true world.collisionlayer_mask=1");
    EXPECT_EQ(update(), "");
    EXPECT_EQ(run("result=ray.result.world"), "nil");
    for (int i = 0; i < 2; ++i) {
        WorldNew();
        EXPECT_EQ(update(), "");
        ASSERT_TRUE(ray->result.world);
        EXPECT_FALSE(ray->result.world->query_available);
        run("floor:AddPhysics()");
        ray->result.world->hits[0].physicobject = SceneGetObject(*scene, "floor")->physicobject;
        ray->result.world->hit_count = 1; // as the World answers
        EXPECT_EQ(update(), "Hit:ray ");
        run("floor:RemovePhysics()");
        EXPECT_EQ(update(), "");
        RefOf<WorldRay> before = ray->result.world;
        run("world.single=not world.single");
        EXPECT_FALSE(before);
        EXPECT_EQ(ray->config.world.collisionlayer_mask, 1);
        EXPECT_TRUE(ray->result.world);
        WorldFree();
        EXPECT_FALSE(ray->result.world);
        EXPECT_EQ(update(), "");
    }
}

TEST_F(RayTest, ACameraGivesWay) {
    run(R"(
        main = scn:AddCamera('main', 0)
        function add(camera, name, priority)
            local child = camera.object:AddCamera(name, 0)
            child.object.priority = priority
            return child
        end
        function block(camera)
            local watch = camera.object:AddRay('watch', 0)
            place(watch.object, 0, 0, 10)
            watch.fps, watch.length, watch.config.scene.inclusion_mask = 0, 20, 1
            return watch
        end
        low, high = add(main, 'low', 1), add(main, 'high', 5)
        add(high, 'inner', 9)
        watch = block(main))");
    Camera *camera = ObjectGetData<Camera>(SceneGetObject(*scene, "main"));
    auto choose = [&] { return std::string(CameraGetChildCamera(camera)->object->name); };
    EXPECT_TRUE(CameraHasHitRay(camera));
    EXPECT_EQ(choose(), "high");
    run("block(high)");
    EXPECT_EQ(choose(), "low");
    run("block(low)");
    EXPECT_EQ(choose(), "main");
    run("watch.enabled=false");
    EXPECT_FALSE(CameraHasHitRay(camera));
}

// Two layers with one camera, whose ray meets a wall while that is there.
TEST_F(SceneDrawTest, LayersShareTheCameraThatABlockedOneGivesWayTo) {
    run(R"(
        shape('near', -0.75, 0.25, red)
        local far = shape('far', 0.75, 0.25, green)
        far:SetMaterial(0, 2, 0, green)
        far.object.renderlayer_mask = -1
        far.object.renderlayer_mask = 2
        scn:AddRenderLayer('more', 2):SetCamera(eye)
        scn.renderlayer_mask = 3
        local other = eye.object:AddCamera('other', Camera.LensType.kProjection)
        other.object.visible, other.object.location = true, Vec3:Set(0, 1, 0)
        local watch = eye.object:AddRay('watch', Ray.RayType.kSceneRay)
        watch.object.visible, watch.object.renderlayer_mask = true, 4
        watch.fps, watch.config.scene.inclusion_mask = 0, 1
        wall = scn:AddEmpty('wall')
        wall.location, wall.visible = Vec3:Set(0, 0, -1.5), true)");
    Object *other = SceneGetObject(*scene, "other");
    ObjectGetData<Camera>(other)->projection_matrix = mat4_identity();
    listen(&other->handler, {kOnDraw, kOnDisplay});
    EXPECT_EQ(draw(), "..../r..g/..../....");
    EXPECT_EQ(take_heard(), "");
    draw_after("wall.renderlayer_mask=4");
    take_heard();
    EXPECT_EQ(draw(), "..../..../..../r..g");
    EXPECT_EQ(take_heard(), "Draw:other Draw:other Display:other ");

    // Whatever place the first layer has for its camera, the other sees past the wall from its own.
    scene->renderlayers[0]->place = SceneGetObject(*scene, "wall");
    EXPECT_EQ(draw(), "..../..../..../r..g");
    EXPECT_EQ(take_heard(), "Draw:other Draw:other Display:other ");
    scene->renderlayers[0]->place = nullptr;

    // A script removes it at the first layer: the second asks again.
    codes["Draw:other"] = [] { run("eye.object:RemoveAttachment(scn:GetObject('other'))"); };
    EXPECT_EQ(draw(), "..../...g/..../r...");
}

struct MapRayTest : NavigationTest {};

TEST_F(MapRayTest, MeetsTheGround) {
    run(R"(
        ground(0,0,0,20,20) build_map()
        ray = scn:AddRay('ray', Ray.RayType.kMapRay)
        ray.object.visible, ray.object.location = true, Vec3:Set(1,2,5)
        ray.fps, ray.length = 0, 9)");
    SceneUpdate(scene());
    EXPECT_EQ(run("result=ray.result.map.hit"), "false");
    run("ray.config.map.navigation_map=map.uid");
    SceneUpdate(scene());
    EXPECT_EQ(run("result=tostring(ray.result.map.hit)..ray.result.map.hit_point.x"), "true1");
    run("scn:RemoveNavigation()");
    SceneUpdate(scene());
    EXPECT_EQ(run("result=ray.result.map.hit"), "false");
}

struct PathTest : SceneTest {
    PathTest() {
        run(R"(
            Lib:AddAsset('way@5', Asset.AssetType.kPath)
            way = Path.New('way')
            Path.SetData(way, string.rep('\0', 36), 36)
            way:SetPointAt(1, Vec3:Set(3, 0, 0)) way:SetPointAt(2, Vec3:Set(3, 4, 0))
            way:CalculateLocalBounds())");
    }
};

TEST_F(PathTest, IsSaved) {
    ExpectScripts({
        {"way.point_count..way:GetLength(Mat4:Set(2,0,0,0,0,2,0,0,0,0,2,0,0,0,0,1))", "314"},
        {"way.localbounds.radius..way.localbounds.center.y", "22"},
        {"tostring(way:SetPointAt(3,Vec3:Set(1,1,1)))..way:GetPointAt(3).x..way:GetPointAt(2).y", "false04"},
        {"pcall(Path.SetData,way,'short',12)", "false"},
        {"pcall(Path.SetData,nil,'',0)", "false"},
    });
    Path *path = LibGetPath("way");
    std::string saved = WrittenText(PathWriteLua, path);
    EXPECT_TRUE(AssetSave(path->asset)) << log();
    EXPECT_EQ(PathFree(path), nullptr);
    path = LibGetPath("way");
    ASSERT_TRUE(path) << log();
    EXPECT_EQ(path->points.size(), 3u);
    EXPECT_EQ(WrittenText(PathWriteLua, path), saved);
}

TEST_F(PathTest, LeadsARoute) {
    run("route=scn:AddRoute('route') route.object.visible=true route.object.location=Vec3:Set(0,0,1) route.object:Update(false,true) "
        "route:SetPath(way) route.object:Update(false,true)");
    ExpectScripts({
        {"route:GetLength(false)..route:GetPointCount()..way.asset.links", "731"},
        {"return (function() local p=route:Evaluate(7,5).point return p.x..p.y..p.z end)()", "321"},
        {"route:Evaluate(7,7).point.y..route:Evaluate(7,-1).point.y", "40"},
        {"route:GetClosestPoint(Vec3:Set(9,1,1)).point.y..route:GetClosestPointIndex(Vec3:Set(9,1,1))", "11"},
        {"route:GetPointAt(2).point.y..route:GetPointAt(3).ability_mask", "4-1"},
        {"route.object.bounds.max.y..route.object.bounds.min.z", "41"},
    });
    const Route *route = ObjectGetData<Route>(SceneGetObject(*scene, "route"));
    EXPECT_THAT(WrittenText(RouteWriteLua, route), testing::HasSubstr("rot:SetPath(Lib:GetPath(5))\n"));
    EXPECT_EQ(RouteGetMaxBounds(route), (vec3{3, 4, 1}));
    run("route.route_type=1 route:SetPath(way)");
    ExpectScripts({{"tostring(route.path)..way.asset.links", "nil0"}});
}
