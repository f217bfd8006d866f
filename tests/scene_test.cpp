#include "objs/base/tuvo_run.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/scene_fixture.h"

TEST_F(SceneTest, KeepsItsObjectsInOrder) {
    for (const char *name : {"a@12", "b", "c@14", "d"}) SceneAddObject(scene, name, ObjectType::kEmpty, 0);
    Object *a = SceneGetObject(*scene, "12");
    EXPECT_STREQ(a->name, "a");
    EXPECT_EQ(SceneGetObject(*scene, "12abc"), a);
    EXPECT_EQ(SceneGetObject(*scene, nullptr), nullptr);
    uint32_t revision = scene->revision;
    EXPECT_TRUE(SceneSetObjectIndex(scene, a, 2));
    EXPECT_FALSE(SceneSetObjectIndex(scene, a, 2));
    EXPECT_FALSE(SceneSetObjectIndex(scene, a, 4));
    EXPECT_EQ(names(), "bcad");
    EXPECT_EQ(scene->revision, revision + 1);

    // Of several with one name or uid the last one is found.
    Object *twin = SceneAddObject(scene, "a@12", ObjectType::kEmpty, 0);
    EXPECT_EQ(SceneGetObject(*scene, "12"), twin);
    EXPECT_EQ(SceneGetObject(*scene, "a"), twin);
    SceneSetObjectIndex(scene, twin, 0);
    EXPECT_EQ(SceneGetObject(*scene, "12"), a);
    EXPECT_EQ(SceneGetObject(*scene, "a"), a);
    a->flags |= kObjectSpawned;
    EXPECT_EQ(SceneGetObject(*scene, "12"), twin);
    ObjectFree(twin);
    EXPECT_EQ(SceneGetObject(*scene, "12"), nullptr);
    a->flags &= ~kObjectSpawned;
    EXPECT_EQ(SceneGetObject(*scene, "12"), a);
}

TEST_F(SceneTest, FindsNamesThatBeginWithANumber) {
    Object *card = SceneAddObject(scene, "7 of hearts", ObjectType::kEmpty, 0);
    EXPECT_EQ(SceneGetObject(*scene, "7 of hearts"), card);
}

TEST_F(SceneTest, FindsWhatStaysBeforeWhatGoes) {
    Object *stays = SceneAddObject(scene, "foe", ObjectType::kEmpty, 0);
    SceneRemoveObject(scene, SceneAddObject(scene, "foe", ObjectType::kEmpty, 0), false);
    EXPECT_EQ(SceneGetObject(*scene, "foe"), stays);
}

TEST_F(SceneTest, RemovesObjectsAtItsNextUpdate) {
    Object *parent = SceneAddObject(scene, "p", ObjectType::kEmpty, 0);
    Object *child = ObjectAddAttachment(parent, "c", ObjectType::kEmpty, 0);
    Object *held = SceneAddObject(scene, "h", ObjectType::kEmpty, 0);
    held->flags |= kObjectHeld;
    listen(&scene->handler, {kOnAdd, kOnRemove});
    listen(&parent->handler, {kOnDestroy});
    listen(&child->handler, {kOnDestroy});
    EXPECT_TRUE(SceneRemoveObject(scene, parent, true));
    EXPECT_TRUE(SceneRemoveObject(scene, held, false));
    EXPECT_EQ(SceneGetObject(*scene, "p"), parent);
    EXPECT_EQ(SceneGetObjectIndex(scene, parent), -1);
    EXPECT_FALSE(SceneSetObjectIndex(scene, parent, 1));
    EXPECT_EQ(take_heard(), "Remove Remove ");
    SceneUpdate(scene);
    EXPECT_EQ(take_heard(), "Destroy:p ");
    EXPECT_EQ(names(), "ch");
    EXPECT_EQ(child->root, nullptr);
    EXPECT_FALSE(scene->flags & kSceneNeedsPurge);

    // What a script adds and marks meanwhile goes too, now or at the next update.
    codes["Destroy:c"] = [&] {
        SceneRemoveObject(scene, SceneAddObject(scene, "n", ObjectType::kEmpty, 0), false);
        SceneAddObject(scene, "m", ObjectType::kEmpty, 0);
    };
    SceneRemoveObject(scene, child, false);
    SceneUpdate(scene);
    SceneUpdate(scene);
    EXPECT_EQ(names(), "hm");
}

TEST_F(SceneTest, PurgesOnThoughEachRemovalMakesAnother) {
    auto make = [&] {
        Object *object = SceneAddObject(scene, "o", ObjectType::kEmpty, 0);
        listen(&object->handler, {kOnDestroy});
        SceneRemoveObject(scene, object, false);
    };
    int made = 0;
    codes["Destroy:o"] = [&] {
        if (++made < 1000) make();
    };
    make();
    for (int update = 1; update < 4; ++update) {
        SceneUpdate(scene);
        EXPECT_EQ(made, update);
    }
    codes.clear();
    SceneUpdate(scene);
    EXPECT_EQ(scene->objects.count, 0u);
}

TEST_F(SceneTest, UpdatesWhatIsVisible) {
    Object *parent = SceneAddObject(scene, "p", ObjectType::kEmpty, 0);
    ObjectAddAttachment(parent, "c", ObjectType::kEmpty, 0)->flags |= kObjectVisible;
    listen(&scene->handler, {kOnUpdate});
    listen(&parent->handler, {kOnCreate, kOnUpdate});
    listen(&scene->objects[1]->handler, {kOnCreate});
    SceneUpdate(scene);
    EXPECT_EQ(take_heard(), "Update ");
    parent->flags |= kObjectVisible;
    codes["Create:p"] = [&] {
        Object *late = SceneAddObject(scene, "late", ObjectType::kEmpty, 0);
        late->flags |= kObjectVisible;
        listen(&late->handler, {kOnCreate});
    };
    SceneUpdate(scene);
    EXPECT_EQ(take_heard(), "Create:p Create:c Create:late Update ");

    run("scn:GetObject('c').visible=false scn:GetObject('late').visible=false p=scn:GetObject('p') "
        "p.scale=Vec3:Set(2,1,1) p.location=Vec3:Set(1,0,0)");
    SceneUpdate(scene);
    SceneUpdateBounds(scene);
    EXPECT_EQ(scene->localbounds.center, (vec3{1, 0, 0}));
    EXPECT_EQ(scene->localbounds.size, (vec3{2, 1, 1}));
    EXPECT_EQ(scene->localbounds.radius, 2);
}

TEST_F(SceneTest, EndsWithAllThatItHolds) {
    run("bounds=scn.localbounds layer=scn:AddRenderLayer('main',-1)");
    Object *held = SceneAddObject(scene, "held", ObjectType::kEmpty, 0);
    held->flags |= kObjectHeld;
    Object *phoenix = SceneAddObject(scene, "phoenix", ObjectType::kEmpty, 0);
    RefOf<Scene> kept = scene;
    for (Object *object : {held, phoenix}) listen(&object->handler, {kOnDestroy});
    listen(&scene->handler, {kOnAdd});
    codes["Add"] = [&] { listen(&app_event.object->handler, {kOnDestroy}); };
    // Answers its end with a new beginning, and loads the scene again.
    codes["Destroy:phoenix"] = [&] {
        EXPECT_NE(SceneAddObject(kept, "phoenix", ObjectType::kEmpty, 0), nullptr);
        EXPECT_EQ(SceneFree(kept), nullptr);
        write("level@7.scn", "Scene.New('level')");
        EXPECT_NE(LibGetScene("level"), kept);
    };

    ++scene->asset->links;
    EXPECT_EQ(SceneFree(scene), scene);
    EXPECT_EQ(scene->objects.count, 2u);
    --scene->asset->links;
    EXPECT_EQ(SceneFree(scene), nullptr);
    EXPECT_EQ(take_heard(), "Destroy:held Destroy:phoenix Add ");
    EXPECT_EQ(kept, nullptr);
    for (const char *gone : {"layer.uid", "scn.active"}) {
        EXPECT_THAT(run(std::string("result=raises(function() return ") + gone + " end)"),
                    testing::HasSubstr("got 'nil'"));
    }
    EXPECT_EQ(run("result=bounds.radius"), "nil");
    scene = LibGetScene("level");
    EXPECT_EQ(scene->objects.count, 0u);
}

TEST_F(SceneTest, EndsInTheLastEventOfAnObject) {
    Object *object = SceneAddObject(scene, "o", ObjectType::kEmpty, 0);
    run("o=scn:GetObject('o')");
    listen(&object->handler, {kOnDestroy});
    codes["Destroy:o"] = [&] {
        EXPECT_EQ(SceneFree(scene), nullptr);
        EXPECT_THAT(run("result=raises(function() o.name='x' end)"), testing::HasSubstr("got 'nil'"));
    };
    EXPECT_EQ(ObjectFree(object), nullptr);
}

TEST_F(SceneTest, UpdatesInTheLastEventOfAnObject) {
    Object *object = SceneAddObject(scene, "o", ObjectType::kEmpty, 0);
    listen(&object->handler, {kOnDestroy});
    codes["Destroy:o"] = [&] { SceneUpdate(scene); };
    EXPECT_EQ(ObjectFree(object), nullptr);
    EXPECT_EQ(scene->objects.count, 0u);
}

TEST_F(SceneTest, EndsOverSeveralFrames) {
    for (int i = 0; i < 10; ++i) {
        listen(&SceneAddObject(scene, "o", ObjectType::kEmpty, 0)->handler, {kOnDestroy});
    }
    scene->flags |= kSceneSlowPurge;
    lib->async_time = 5;
    codes["Destroy:o"] = [] {
        if (heard.size() > 3 * strlen("Destroy:o ")) app_run.stats.last_sync -= 5;
    };
    app_run.stats.last_sync = utils_milliseconds() + 1000;
    int frames = 1;
    while (SceneFree(scene)) {
        EXPECT_EQ(scene->asset->object, scene);
        ++frames;
        heard.clear();
        app_run.stats.last_sync = utils_milliseconds();
        codes["Destroy:o"] = [] { app_run.stats.last_sync = utils_milliseconds() - 5; };
        ASSERT_LT(frames, 20);
    }
    EXPECT_GT(frames, 3);
    app_run.stats.last_sync = 0;
}

TEST_F(SceneTest, GivesLayersABitOfTheirOwn) {
    auto add = [&](int mask) { return SceneAddRenderLayer(scene, "layer", mask)->cap; };
    for (int mask : {1, 2, 8}) add(mask);
    EXPECT_EQ(add(-1), 4);
    EXPECT_EQ(add(48), 48);
    EXPECT_EQ(add(-1), 16);
    for (int i = 0; i < 27; ++i) EXPECT_NE(add(-1), 0);
    EXPECT_EQ(add(-1), 0); // they are used up
    while (scene->renderlayers.count < 255) add(0);
    EXPECT_EQ(SceneAddRenderLayer(scene, "one too many", 0), nullptr);
}

TEST_F(SceneTest, TakesAnotherOnesContent) {
    scene_additive_target = scene;
    EXPECT_EQ(run("more=Scene.New('other') more:AddEmpty('e') result=scn.object_count"), "1");
    Scene *next = SceneNew(nullptr);
    EXPECT_NE(next, scene);
    SceneFree(next);
}

// Whatever their scripts do to the lists that the update walks.
TEST_F(SceneTest, UpdatesEveryObjectOnce) {
    const struct {
        const char *event, *script;
    } cases[] = {
        {"Update:a", "get('a'):Detach()"},
        {"Update:b", "get('b'):Attach(get('q'),nil)"},
        {"Update:p", "get('c'):Detach() scn:SetObjectIndex(get('c'),0)"},
        {"Update:q", "scn:SetObjectIndex(get('q'),0)"},
        {"Update:q", "get('r'):Attach(get('p'),nil)"},
        {"Update:r", "scn:RemoveObject(scn:AddEmpty('new'),false) get('p'):Update(false,true)"},
    };
    for (auto [event, script] : cases) {
        run("function get(name) return scn:GetObject(name) end for name in ('pabcqr'):gmatch('.') do "
            "local o=scn:AddEmpty(name) o.visible=true if name<'d' then o:Attach(get('p'),nil) end end");
        SceneUpdate(scene);
        for (Object *object : scene->objects) listen(&object->handler, {kOnUpdate});
        bool has_run = false;
        codes[event] = [&, code = script] {
            if (!std::exchange(has_run, true)) run(code);
        };
        SceneUpdate(scene);
        std::string heard = take_heard();
        for (const char *name : {"a", "b", "c", "p", "q", "r"}) {
            size_t times = 0, asked = std::string(script).find("Update") != std::string::npos && *name < 'q';
            for (size_t at = 0; (at = heard.find(":" + std::string(name), at)) != heard.npos; ++at) ++times;
            EXPECT_EQ(times, 1 + asked) << name << " after " << script << ": " << heard;
        }
        codes.clear();
        SceneRemoveObject(scene, nullptr, false);
        SceneFlush(scene);
    }
}

// Copies are there once they are made. Would they hear of the same update, this one would never end.
TEST_F(SceneTest, TakesCopiesAlongFromTheNextUpdateOn) {
    auto add = [&] {
        Object *rabbit = SceneAddObject(scene, "rabbit", ObjectType::kEmpty, 0);
        rabbit->flags |= kObjectVisible;
        listen(&rabbit->handler, {kOnUpdate});
        ObjectUpdate(rabbit, false, false);
    };
    add();
    codes["Update:rabbit"] = [&] {
        if (scene->objects.count < 100) add();
    };
    for (uint32_t rabbits : {2u, 4u, 8u}) {
        SceneUpdate(scene);
        EXPECT_EQ(scene->objects.count, rabbits);
    }
}

TEST_F(SceneTest, UpdatesInFullWhatScriptsHaveUpdatedInPart) {
    run("a,b=scn:AddEmpty('a'),scn:AddEmpty('b') a.visible,b.visible=true,true");
    SceneUpdate(scene);
    listen(&SceneGetObject(*scene, "a")->handler, {kOnUpdate});
    codes["Update:a"] = [&] { run("b.location=Vec3:Set(5,0,0) b:Update(false,false)"); };
    SceneUpdate(scene);
    EXPECT_EQ(run("result=b.bounds.center.x"), "5");
}
