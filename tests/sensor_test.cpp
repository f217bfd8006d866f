#include "objs/object/tuvo_scenetree.h"
#include "objs/sensor/tuvo_region.h"
#include "tests/sensor_fixture.h"
#include "tests/written.h"

#include <random>

struct Questioned {
    std::minstd_rand random;
    float draw(float range) { return std::uniform_real_distribution<float>(-range, range)(random); }
    vec3 draw_place() { return {draw(100), draw(100), draw(100)}; }
};

// Compares answers with a look at every object, while objects come, go, move and change their places.
TEST_F(SensorTest, TheTreeMissesNothing) {
    Questioned dice;
    auto move = [&](Object *object) {
        static constexpr float kNowhere[] = {0, INFINITY, NAN, 1e20f};
        vec3 place = dice.draw_place();
        uint32_t chance = dice.random() % 100;
        if (chance < 30) place = {5, 5, 5};
        if (chance < std::size(kNowhere)) place.x = kNowhere[chance];
        mat4 basis = mat4_scale(mat4_identity(), dice.draw(4), 1, dice.draw(4));
        ObjectSetBasis(object, mat4_set_loc(basis, place));
        ObjectUpdate(object, dice.random() % 4, false);
    };
    auto is_around = [](const Object &object, vec3 min, vec3 max) {
        vec3 place = mat4_get_loc(object.model_matrix);
        vec3 near = VecMin(VecMax(object.bounds.center, min), max);
        return (VecMin(place, min) == min && VecMax(place, max) == max) ||
               VecDistance(near, object.bounds.center) <= object.bounds.radius;
    };
    for (int round = 0; round < 200; ++round) {
        for (int i = 0; i < 10; ++i) move(SceneAddObject(scene, "o", ObjectType::kEmpty, 0));
        for (int i = 0; i < 20; ++i) move(scene->objects[dice.random() % scene->objects.count]);
        if (round % 3 == 0) ObjectFree(scene->objects[dice.random() % scene->objects.count]);
        if (round % 7 == 0) SceneSetObjectIndex(scene, scene->objects[scene->objects.count - 1], 3);
        if (round % 11 == 0) {
            SceneRemoveObject(scene, scene->objects[5], false);
            SceneFlush(scene);
        }
        vec3 min = dice.draw_place(), max = min + vec3{10, 20, 40};
        std::vector<Object *> answer = SceneFindInBox(scene, min, max);
        size_t next = 0;
        for (Object *object : scene->objects) {
            bool is_answered = next < answer.size() && answer[next] == object;
            next += is_answered;
            ASSERT_TRUE(is_answered || !is_around(*object, min, max)) << round;
        }
        ASSERT_EQ(next, answer.size()) << "the scene's order";
    }
}

TEST_F(SensorTest, FindsWhatItLooksFor) {
    run(R"(
        owner = put('owner', 0, 0, 0)
        eye = owner:AddSensor('eye@5')
        eye.radius, eye.inclusion_mask, eye.enabled = 5, 1, 0 -- every number is true
        near, far, off = put('near', 2, 0, 0), put('far', 6, 0, 0), put('off', 7.1, 0, 0)
        hidden, other = put('hidden', 1, 0, 0), put('other', 1, 0, 0)
        hidden.visible, other.renderlayer_mask = false, 0
        other.renderlayer_mask = 2
        place(scn:AddCamera('lens', 0).object, 0, 1, 0))");
    listen(&SceneGetObject(*scene, "owner")->handler, {kOnProximity});
    codes["Proximity"] = [] { EXPECT_STREQ(app_event.sensor->name, "eye"); };
    EXPECT_EQ(update(), "Proximity ");
    EXPECT_EQ(update(), ""); // nothing has changed
    ExpectScripts({
        {"found(eye)", "near far"},
        {"eye:GetVolume('far').distance..eye:GetVolume('far').scene", "67"},
        {"eye:GetVolume(tostring(near.uid)).object.name", "near"},
        {"eye:GetVolume('off').object", "nil"},
        {"eye:GetVolume(nil).object", "nil"},
        {"eye:GetVolumeAt(2).lod_index..eye:GetVolumeAt(1).lod_index", "0-1"},
    });
    struct {
        const char *change, *found;
    } cases[] = {
        {"eye.inclusion_mask=2", "near far lens"},
        {"eye.filter='far|lens'", "far lens"},
        {"eye.inclusion_mask=0x40000000", "near"},
        {"eye.filter=nil eye.sorting_method=Sensor.SortingMethod.kBackToFront", "far near lens"},
        {"eye.sorting_method=Sensor.SortingMethod.kPriority near.priority=3", "near far lens"},
        {"eye.radius=6.2", "near far off lens"},
        {"scn:RemoveObject(far,false)", "near off lens"},
        {"eye.enabled=false eye.radius=0 off.visible=false", "near off lens"},
        {"eye.enabled=true", "lens"},
        {"eye.radius=1e30 scn:GetRenderLayer('main').cap=2", ""},
    };
    for (auto [change, found] : cases) {
        run(change);
        update();
        EXPECT_EQ(run("result=found(eye)"), found) << change;
    }
}

TEST_F(SensorTest, ForgetsWhoIsGone) {
    run(R"(
        owner, near, far = put('owner', 0, 0, 0), put('near', 1, 0, 0), put('far', 2, 0, 0)
        eye = owner:AddSensor('eye')
        eye.radius, eye.inclusion_mask, eye.flags = 5, 1, 1
        zone = owner:AddRegion('zone', Collider.CollisionBounds.kSphere)
        zone.shape.sphere.radius, zone.inclusion_mask, zone.filter = 5, 1, 'near'
        place(zone.object, 0, 0, 0))");
    update();
    ExpectScripts({{"found(eye)..zone.actor_count", "near far1"}});
    run("scn:RemoveObject(near,false)");
    SceneFlush(scene); // scripts go through the lists before these are made anew
    ExpectScripts({{"found(eye)..zone.actor_count", "far0"}});
}

TEST_F(SensorTest, LooksAroundAsOftenAsItShould) {
    run("owner=put('owner',0,0,0) eye=owner:AddSensor('eye') eye.radius=5 eye.flags=1 eye.inclusion_mask=1 "
        "eye.fps=4 thing=put('thing',1,0,0)");
    update(0.2f);
    EXPECT_EQ(run("result=found(eye)"), "");
    update(0.05f);
    EXPECT_EQ(run("result=found(eye)"), "thing");
    ExpectScripts({
        {"select(2,pcall(function() eye.fps=-1 end)):match'number must.*'", "number must not be negative"},
        {"owner:AddSensor('eye').name", "eye"},
        {"return (function() local other=owner:AddSensor('ear') other.name='eye' return other.name end)()",
         "eye0"},
        {"owner.sensor_count..owner:GetSensorIndex(eye)", "30"},
        {"tostring(owner:SetSensorIndex(eye,2))..owner:GetSensorAt(2).name", "trueeye"},
        {"tostring(owner:RemoveSensor(eye))..tostring(owner:RemoveSensor(nil))..owner.sensor_count",
         "truetrue0"},
    });
}

// A layer draws what its camera's sensor has found, in that order, also from another scene.
TEST_F(SensorTest, GivesARenderLayerItsObjects) {
    run(R"(
        camera = scn:AddCamera('camera', 1)
        eye = place(camera.object, 0, 0, 0):AddSensor('eye')
        stranger = put('stranger', 0, 0, 0):AddSensor('eye')
        layer = scn:GetRenderLayer('main')
        free = layer:SetSensor(stranger) and layer.sensor ~= nil
        layer:SetCamera(camera)
        gone = layer.sensor == nil
        refused = not layer:SetSensor(stranger) and layer.sensor == nil
        taken = layer:SetSensor(eye)
        layer:SetCamera(camera)
        result = tostring(free and gone and refused and taken and layer.sensor ~= nil))");
    EXPECT_EQ(run("result=free and gone and refused and taken and layer.sensor~=nil"), "true");
    std::string saved = WrittenText(SceneWriteLua, scene);
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    EXPECT_EQ(SceneFree(scene), nullptr);
    scene = LibGetScene("level");
    ASSERT_TRUE(scene && scene->renderlayers[0]->sensor) << log();
    EXPECT_EQ(WrittenText(SceneWriteLua, scene), saved);
    ObjectRemoveSensor(SceneGetObject(*scene, "camera"), nullptr);
    EXPECT_FALSE(scene->renderlayers[0]->sensor);
}

struct RegionTest : SensorTest {
    RegionTest() {
        run(R"(
            trap = scn:AddObject('trap', Object.ObjectType.kRegion, Collider.CollisionBounds.kBox)
            rgn = trap.data.region
            rgn.inclusion_mask = 1
            place(trap, 0, 0, 0))");
        region = ObjectGetData<Region>(SceneGetObject(*scene, "trap"));
        listen(&region->object->handler, {kOnEnter, kOnOverlay, kOnLeave});
        for (const char *event : {"Enter:trap", "Overlay:trap", "Leave:trap"}) codes[event] = tell;
    }
    static void tell() {
        heard += app_event.actor->object->name;
        heard += std::to_string(int(app_event.actor->state)) + ' ';
    }
    void go(vec3 place) {
        Object *ball = SceneGetObject(*scene, "ball");
        ObjectSetBasis(ball, mat4_set_loc(mat4_identity(), place));
        ObjectUpdate(ball, true);
    }
    Region *region;
};

TEST_F(RegionTest, TellsWhoComesStaysAndLeaves) {
    run("ball=put('ball',5,0,0)");
    EXPECT_EQ(update(), "");
    run("go(ball,0.5,0,0)"); // on the surface
    EXPECT_EQ(update(), "Enter:trap ball0 Overlay:trap ball2 ");
    EXPECT_EQ(update(), "Overlay:trap ball2 ");
    run("actor=rgn:GetActor(ball)");
    RefOf<Actor> actor = region->actors[0];
    ExpectScripts({
        {"rgn:GetActorIndex(ball)..rgn:GetActorStateAt(0)..rgn:GetActorStateAt(1)", "023"},
        {"tostring(actor.isinside)..tostring(actor.interior)..actor.object.name", "truetrueball"},
    });
    run("go(ball,0.6,0,0)");
    EXPECT_EQ(update(), "Leave:trap ball1 ");
    EXPECT_EQ(region->actors.count, 0u);
    EXPECT_FALSE(actor);
    EXPECT_EQ(update(), "");
}

TEST_F(RegionTest, KeepsItsOrderOfEvents) {
    run("a=put('a',0,0,0) b=put('b',0,0,0)");
    EXPECT_EQ(update(), "Enter:trap a0 Overlay:trap a2 Enter:trap b0 Overlay:trap b2 ");
    run("go(a,9,0,0)");
    EXPECT_EQ(update(), "Leave:trap a1 Overlay:trap b2 ");
    // Who goes away otherwise isn't told of.
    run("scn:RemoveObject(b,false)");
    EXPECT_EQ(update(), "");
    EXPECT_EQ(region->actors.count, 0u);
}

// It is evaluated before its object hears of anything.
TEST_F(RegionTest, TellsAfterwardsWhoWasInsideFromTheStart) {
    run("scn:AddObject('late',Object.ObjectType.kRegion,0)");
    Object *late = SceneGetObject(*scene, "late");
    late->flags |= kObjectVisible;
    late->renderlayer_mask = 1;
    ObjectGetData<Region>(late)->inclusion_mask = 1;
    run("put('ball',0,0,0)");
    listen(&late->handler, {kOnEnter, kOnOverlay});
    region->flags = 0;
    EXPECT_EQ(update(), "");
    EXPECT_EQ(ObjectGetData<Region>(late)->actors.count, 1u);
    EXPECT_EQ(update(), "Enter:late Overlay:late ");
    EXPECT_EQ(update(), "Overlay:late ");
}

TEST_F(RegionTest, ScriptsChangeItInItsOwnEvents) {
    struct {
        const char *code, *heard;
        uint32_t actors;
    } cases[] = {
        {"rgn:Clear()", "Enter:trap a0 ", 0},
        {"rgn.enabled=false", "Enter:trap a0 ", 1},
        {"scn:RemoveObject(a,false)", "Enter:trap a0 Enter:trap b0 Overlay:trap b2 ", 2},
        {"result=rgn:Evaluate()", "Enter:trap a0 Overlay:trap a2 Enter:trap b0 Overlay:trap b2 ", 2},
        {"scn:GetObject('holder'):RemoveAttachment(trap)", "Enter:trap a0 ", 0},
    };
    run("place(scn:AddCamera('holder',0).object,0,0,0) trap:Attach(scn:GetObject('holder'),nil)");
    update();
    for (auto [code, expected, actors] : cases) {
        run("rgn:Clear() rgn.enabled=true");
        for (const char *name : {"a", "b"}) {
            if (Object *object = SceneGetObject(*scene, name)) ObjectFree(object);
        }
        run("a=put('a',0,0,0) b=put('b',0,0,0)");
        static const char *once;
        once = code;
        codes["Enter:trap"] = [] {
            tell();
            if (once) run(std::exchange(once, nullptr));
        };
        EXPECT_EQ(update(), expected) << code;
        if (!actors) continue; // it may be gone
        EXPECT_EQ(region->actors.count, actors) << code;
    }
    EXPECT_FALSE(SceneGetObject(*scene, "trap"));
}

TEST_F(RegionTest, HasThreeShapes) {
    run("ball=put('ball',0,0,0)");
    struct {
        const char *shape;
        vec3 place;
        const char *inside; // and within the margin
    } cases[] = {
        {"0) rgn.shape.box.size=Vec3:Set(2,4,6) rgn.shape.box.margin=Vec3:Set(1,0,0", {1, 2, 3}, "truefalse"},
        {"0) rgn.shape.box.size=Vec3:Set(2,4,6) rgn.shape.box.margin=Vec3:Set(-1,0,0",
         {1.5, 0, 0},
         "falsetrue"},
        {"1) rgn.shape.sphere.radius=3 rgn.shape.sphere.margin=(1", {0, 2, 2}, "truefalse"},
        {"1) rgn.shape.sphere.radius=(3", {0, 3, 3}, ""},
        {"2) rgn.shape.cylinder.height=6 rgn.shape.cylinder.margin=Vec2:Set(1,0", {0, 1, 3}, "truefalse"},
        {"2) rgn.shape.cylinder.height=(0", {0, 1, 0}, "truetrue"},
        {"2) rgn.shape.cylinder.margin=Vec2:Set(0,9", {0, 1, 0}, "truefalse"},
        {"2) rgn.shape.cylinder.margin=Vec2:Set(9,0", {0, 0, 2}, ""},
        {"2) rgn.shape.cylinder.radius=0 rgn.shape.cylinder.margin=Vec2:Set(0,9", {0, 2, 0}, ""},
        {"2) rgn.shape.cylinder.height=(6", {0, 3, 1}, ""},
        {"3) rgn.fps=(0", {0, 0, 1}, "truetrue"}, // a ball
    };
    for (auto [shape, place, inside] : cases) {
        run("rgn:Clear() rgn:SetBoundsType(" + std::string(shape) + ")");
        go(place);
        update();
        EXPECT_EQ(run("local actor=rgn:GetActorAt(0) "
                      "result=actor and tostring(actor.isinside)..tostring(actor.interior) or ''"),
                  inside)
            << shape;
    }
    // Turned, a box turns and a cylinder stands; scale changes neither.
    for (int type : {0, 2}) {
        run("rgn:SetBoundsType(" + std::to_string(type) +
            ") trap.rotation=Vec4:Set(90,0,0,0) "
            "trap.scale=Vec3:Set(9,9,9) rgn.shape[({[0]='box',[2]='cylinder'})[" +
            std::to_string(type) + "]]." + (type ? "height=10" : "size=Vec3:Set(1,1,10)"));
        go(type ? vec3{0, 0, 5} : vec3{0, 5, 0});
        update();
        EXPECT_EQ(region->actors.count, 1u) << type;
        EXPECT_NEAR(region->object->bounds.size.y, 5, 0.01) << type;
    }
}

TEST_F(RegionTest, IsSaved) {
    run(R"(
        rgn.fps, rgn.filter, rgn.global = 300, string.rep('x', 40), true
        rgn:SetBoundsType(2) rgn.shape.cylinder.margin = Vec2:Set(1, 2)
        Lib:AddAsset('cellar', Asset.AssetType.kScene)
        rgn:AddSceneStream() rgn:AddSceneStream() rgn:SetSceneStream(1, Lib:GetAsset('cellar', -1))
        local sen = trap:AddSensor('eye') sen.inclusion_mask, sen.radius = 5, 3
        for type = 0, 2 do
            local ray = scn:AddRay('ray' .. type, type)
            ray.enabled, ray.length = false, 7
        end
        scn:GetObject('ray0').data.ray.config.scene.inclusion_mask = -4)");
    std::string saved = WrittenText(SceneWriteLua, scene);
    EXPECT_THAT(saved, testing::HasSubstr("rgn.fps=44\n"));
    EXPECT_THAT(saved, testing::HasSubstr("rgn.filter=\"" + std::string(31, 'x') + "\"\n"));
    EXPECT_THAT(saved, testing::HasSubstr("cfg.inclusion_mask=0\ncfg.inclusion_mask=120\n"));
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    EXPECT_EQ(SceneFree(scene), nullptr);
    scene = LibGetScene("level");
    ASSERT_TRUE(scene) << log();
    EXPECT_EQ(WrittenText(SceneWriteLua, scene), saved);
    region = ObjectGetData<Region>(SceneGetObject(*scene, "trap"));
    EXPECT_STREQ(region->scene_streams[1]->asset->name, "cellar");
}
