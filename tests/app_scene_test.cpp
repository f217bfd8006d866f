#include "objs/app/tuvo_queue.h"
#include "objs/app/tuvo_scenelist.h"
#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/object/tuvo_presence.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/physics/tuvo_world.h"
#include "objs/sound/tuvo_soundsource.h"
#include "tests/app_fixture.h"
#include "tests/folder.h"
#include "tests/tone.h"
#include "tests/written.h"

#include <functional>

// A project with the scenes "a" to "d" and "01_menu". Notes which come (+) and go (-).
struct AppSceneTest : TestFolder, AppTest {
    AppSceneTest() {
        take_heard();
        write(".conf", "x=1");
        for (std::string name : {"a@11", "b@12", "c@13", "d@14", "01_menu@15"}) {
            std::string text = "scn=Scene.New('" + name.substr(0, name.find('@')) + "') scn.active=true ";
            write(name + ".scn", text);
        }
        write("big@16.scn", "scn=Scene.New('big') for i=1,9 do scn:AddEmpty('object') end");
        LibOpen(".", 0);
        lib->async_time = 1'000'000; // on a busy machine too
        for (int event : {kOnLoad, kOnUnload})
            ListAdd(&app->handler.callbacks, new EventCallback{event, hear});
    }
    ~AppSceneTest() override { react = nullptr; }

    static void hear() {
        std::string event = app_event.type == kOnLoad ? "+" : "-";
        if (app_event.scene->asset) event += app_event.scene->asset->name;
        heard += event + ' ';
        if (react) react(event);
    }
    static std::string take_heard() { return std::exchange(heard, ""); }

    static std::string list() {
        std::string names;
        for (const Scene *scene : app->scenes) names += scene->asset->name;
        return names;
    }
    static Asset *entry(const char *name) { return LibFindAsset(name, AssetType::kScene); }

    static void frames(int count = 3) {
        while (count--) {
            app_run.stats.last_sync = utils_milliseconds(); // the time may have run out
            AppTick(0);
            AppUpdate();
        }
    }
    static void out_of_time() { app_run.stats.last_sync -= lib->async_time; }

    static inline std::string heard;
    static inline std::function<void(const std::string &event)> react;
};

TEST_F(AppSceneTest, ScriptsKeepTheList) {
    ExpectScripts({
        {"App:LoadScene('a',false)", "true"},
        {"App:LoadScene('a',false)", "false"},
        {"App:LoadScene('a',true)", "false"},
        {"App:LoadScene('missing',false)", "false"},
        {"App:LoadScene(nil,true)", "false"},
        {"App:LoadScene(12,false) and App:LoadScene('c',false)", "true"},
        {"App.scene_count", "3"},
        {"App:SetSceneIndex('a',2)", "true"},
        {"App:GetSceneAt(0).asset.name..App:GetSceneAt(1).asset.name..App:GetSceneAt(2).asset.name", "bca"},
        {"App:SetSceneIndex('a',0)", "true"},
        {"App:SetSceneIndex('a',0) or App:SetSceneIndex('a',3) or App:SetSceneIndex('d',0)", "false"},
        {"App:GetSceneIndex('c')..App:GetSceneIndex('d')", "2-1"},
        {"App:GetSceneAt(255)", "nil"},
        {"App:GetScene('d')", "nil"},
        {"userdata_equals(App:GetScene('12'),Lib:GetScene('b'))", "true"},
        {"scene=App:GetScene('b') return App:UnloadScene('b')", "true"},
        {"App:UnloadScene('b')", "false"},
        {"userdata_type(scene)", "nil"},
    });
    EXPECT_EQ(take_heard(), "+a +b +c -b ");
    EXPECT_EQ(list(), "ac");
}

TEST_F(AppSceneTest, LinkedScenesFollowOnce) {
    write("a@11.scn", "scn=Scene.New('a') scn:AddSubScene() scn:SetSubScene(0,Lib:GetAsset('b',-1),false)");
    write("b@12.scn", "scn=Scene.New('b') for i=0,1 do scn:AddSubScene() "
                      "scn:SetSubScene(i,Lib:GetAsset(i==0 and 'a' or 'c',-1),false) end");
    AppLoadScene("a", false);
    EXPECT_EQ(take_heard(), "+a +b +c ");
    AppUnloadScene("a");
    EXPECT_EQ(take_heard(), "-a -b -c ");

    react = [](const std::string &event) {
        if (event == "+a") AppUnloadScene("a");
    };
    EXPECT_FALSE(AppLoadScene("a", false));
    EXPECT_EQ(list(), "");
}

TEST_F(AppSceneTest, AllGoWhateverTheyAreCalled) {
    react = [](const std::string &event) {
        if (event == "-a") AppLoadScene("b", false);
        if (event == "-01_menu") AppLoadScene("a", true);
    };
    for (const char *name : {"15", "a", "c"}) AppLoadScene(name, false);
    AppLoadScene("d", true);
    AppUnloadAll();
    frames();
    EXPECT_EQ(take_heard(), "+01_menu +a +c -01_menu -a -c ");
    EXPECT_EQ(app->scenes.count + app->queue.count, 0u);
    EXPECT_EQ(entry("a")->object, nullptr);
}

TEST_F(AppSceneTest, AFullListTakesNoMore) {
    for (int i = 0; i < 255; ++i) EXPECT_TRUE(AppAddScene(SceneNew(nullptr)));
    EXPECT_FALSE(AppLoadScene("a", false));
    EXPECT_EQ(app->scenes.count, 255);
    AppUnloadAll();
    EXPECT_EQ(app->scenes.count, 0);
}

TEST_F(AppSceneTest, AQueuedSceneComesOnce) {
    EXPECT_TRUE(AppLoadScene("a", true));
    EXPECT_TRUE(AppLoadScene("a", true));
    EXPECT_EQ(app->queue.count, 1u);
    EXPECT_EQ(list(), "");
    frames();
    EXPECT_EQ(list(), "a");

    AppLoadScene("b", true);
    EXPECT_TRUE(AppLoadScene("b", false));
    AppUnloadScene("b");
    frames();
    EXPECT_EQ(take_heard(), "+a +b -b ");

    LibGetScene("c"); // loaded, but by nobody who shows it
    EXPECT_TRUE(AppLoadScene("c", true));
    EXPECT_EQ(list(), "ac");
}

TEST_F(AppSceneTest, UnloadingCallsOffASceneThatIsStillLoading) {
    write("a@11.scn", "scn=Scene.New('a') local start=App.stats.frame while App.stats.frame<start+3 do end");
    for (int frames_before : {0, 1}) { // it waits, and it has begun
        lib->async_time = 5;
        EXPECT_TRUE(AppLoadScene("a", true));
        EXPECT_TRUE(AppLoadScene("b", true));
        frames(frames_before);
        EXPECT_EQ(entry("a")->object != nullptr, frames_before > 0);
        EXPECT_FALSE(AppUnloadScene("a"));
        frames();
        EXPECT_EQ(list(), "b");
        EXPECT_EQ(entry("a")->object, nullptr);
        AppUnloadScene("b");
    }
    EXPECT_EQ(take_heard(), "+b -b +b -b ");
}

TEST_F(AppSceneTest, AQueuedUnloadIsCalledOffByLoadingAgain) {
    AppLoadScene("a", false);
    EXPECT_TRUE(AppUnloadAssetAsync(entry("a")));
    EXPECT_TRUE(AppUnloadAssetAsync(entry("a")));
    EXPECT_EQ(take_heard(), "+a -a ");
    EXPECT_TRUE(AppLoadScene("a", true));
    frames();
    EXPECT_EQ(list(), "a");

    react = [](const std::string &event) {
        if (event == "-a") AppLoadScene("a", false);
    };
    AppUnloadAssetAsync(entry("a"));
    react = nullptr;
    frames();
    EXPECT_EQ(list(), "a");
}

TEST_F(AppSceneTest, AnUnloadWaitsForWhatIsInUseAndLetsOthersPass) {
    for (const char *name : {"a", "b"}) AppLoadScene(name, false);
    ++entry("a")->links;
    for (const char *name : {"a", "b"}) AppUnloadAssetAsync(entry(name));
    frames();
    EXPECT_NE(entry("a")->object, nullptr);
    EXPECT_EQ(entry("b")->object, nullptr);
    --entry("a")->links;
    frames();
    EXPECT_EQ(entry("a")->object, nullptr);
    EXPECT_EQ(app->queue.count, 0u);
}

TEST_F(AppSceneTest, ABigSceneGoesInParts) {
    AppLoadScene("big", false);
    Scene *scene = AppGetScene("big");
    for (Object *object : scene->objects) {
        ListAdd(&object->handler.callbacks, new EventCallback{kOnDestroy, out_of_time});
    }
    AppLoadScene("a", true);
    AppUnloadAssetAsync(scene->asset);
    AppLoadScene("b", true);
    frames(3);
    EXPECT_EQ(scene->objects.count, 6u);
    EXPECT_EQ(list(), "a");

    EXPECT_TRUE(AppLoadScene("big", true)); // anew: the rest of the old one goes at once
    frames();
    EXPECT_EQ(list(), "abbig");
    EXPECT_EQ(AppGetScene("big")->objects.count, 9u);
}

TEST_F(AppSceneTest, WhatGoesInPartsIsNeitherHeardNorHitMeanwhile) {
    write("tone.ogg", EncodeTone(1));
    std::string made = run(R"(
        App:AddPhysics()
        App:LoadScene('a', false)
        local scene = App:GetScene('a')
        local floor = scene:AddEmpty('floor'):AddPhysics()
        floor:AddCollider('box', Collider.CollisionBounds.kBox)
        floor:Build()
        App.world:AddPhysicObject(floor)
        local tone = SoundBuffer.New(nil)
        tone.stream:Load('tone.ogg')
        music = scene:AddSoundSource('music', 0)
        music.auto_play = true
        music:SetSoundBuffer(tone)
        return 'a floor and music')");
    ASSERT_EQ(made, "a floor and music");
    Scene *scene = AppGetScene("a");
    const PhysicObject *floor = scene->objects[0]->physicobject;
    const SoundSource *music = ObjectGetData<SoundSource>(scene->objects[1]);
    auto plays = [&] { return WorldHasPhysicObject(floor) && music->playlist; };
    EXPECT_TRUE(plays());
    AppUnloadAssetAsync(scene->asset);
    EXPECT_FALSE(WorldHasPhysicObject(floor));
    EXPECT_FALSE(music->playlist);
    AppLoadScene("a", false); // before anything of it is freed
    EXPECT_TRUE(plays());
    react = [](const std::string &event) {
        if (event == "-a") AppLoadScene("a", false);
    };
    AppUnloadAssetAsync(scene->asset);
    EXPECT_TRUE(plays());
}

TEST_F(AppSceneTest, AdditiveContentJoinsItsTargetAndNothingElse) {
    write("part@17.scn", "scn=Scene.New('part') for i=1,9 do scn:AddEmpty('part') end");
    LibClose();
    LibOpen(".", 0);
    for (const char *name : {"a", "b"}) AppLoadScene(name, false);
    Scene *a = AppGetScene("a"), *b = AppGetScene("b");
    EXPECT_FALSE(AppLoadSceneAdditive("a", a, false));
    EXPECT_FALSE(AppLoadSceneAdditive("b", a, false));
    EXPECT_FALSE(AppLoadSceneAdditive("missing", a, false));
    EXPECT_FALSE(AppLoadSceneAdditive("part", nullptr, false));
    EXPECT_TRUE(AppLoadSceneAdditive("part", a, false));
    EXPECT_EQ(a->objects.count, 9u);

    EXPECT_TRUE(AppLoadSceneAdditive("part", b, true));
    EXPECT_TRUE(AppLoadScene("c", false));
    EXPECT_EQ(AppGetScene("c")->asset, entry("c"));
    frames();
    EXPECT_EQ(b->objects.count, 9u);

    AppLoadSceneAdditive("part", b, true);
    AppUnloadScene("b");
    frames();
    EXPECT_EQ(list(), "ac");
    EXPECT_EQ(entry("part")->object, nullptr);
    EXPECT_TRUE(AppLoadScene("part", false));
}

// What it has made by then stays, and isn't waited for.
TEST_F(AppSceneTest, AScriptCallsOffWhatIsBeingAdded) {
    write("part@17.scn",
          "scn=Scene.New('part') scn:AddEmpty('x') App:ClearLoadAsync(1953718574) scn:AddEmpty('y')");
    LibClose();
    LibOpen(".", 0);
    AppLoadScene("a", false);
    Scene *a = AppGetScene("a");
    AppLoadSceneAdditive("part", a, true);
    frames(3);
    ASSERT_EQ(a->objects.count, 2u);
    for (const Object *object : a->objects) EXPECT_EQ(ObjectGetPresence(*object), Presence::kThere);
}

// The second room of a corridor is the first one's scene once more.
TEST_F(AppSceneTest, WhatIsAddedAgainRefersToItself) {
    write("room@17.scn", "scn=Scene.New('room') key=scn:AddEmpty('key@5'):AddConstraint('hangs',"
                         "Constraint.ConstraintType.kCopyLocation) key.data.copy_location.target=6 "
                         "scn:AddEmpty('hook@6') scn:GetObject(6):Attach(scn:GetObject('main'),nil)");
    LibClose();
    LibOpen(".", 0);
    AppLoadScene("a", false);
    Scene *a = AppGetScene("a");
    SceneAddObject(a, "main", ObjectType::kEmpty, 0);
    for (bool asynchronous : {false, false, true, true}) AppLoadSceneAdditive("room", a, asynchronous);
    frames();
    ExpectScripts({
        {"App:GetScene('a'):GetObjectAt(1).uid", "5"}, // as before
        {"local a,places=App:GetScene('a'),{} for i=1,7,2 do "
         "local hook=a:GetObject(a:GetObjectAt(i):GetConstraintAt(0).data.copy_location.target) "
         "places[#places+1]=hook.root.name..a:GetObjectIndex(hook) end return table.concat(places,' ')",
         "main2 main4 main6 main8"},
    });
}

TEST_F(AppSceneTest, ScriptsClearTheQueue) {
    write("a@11.scn", "scn=Scene.New('a') App:ClearLoadAsync(1953718574)");
    AppLoadScene("a", true);
    AppLoadScene("b", true);
    frames();
    EXPECT_EQ(app->queue.count, 0u);
    EXPECT_EQ(list(), "");
    EXPECT_FALSE(entry("a")->flags & kAssetLoading);

    ExpectScripts({
        {"App:LoadScene('c',true) App:ClearUnloadAsync(1953718574) return App:LoadScene('c',true)", "true"},
        {"select('#',App:UnloadAssetAsync(nil))", "0"},
    });
    EXPECT_EQ(app->queue.count, 1u);
}

TEST_F(AppSceneTest, ALoadingSceneMayAskForATick) {
    write("a@11.scn", "scn=Scene.New('a') App:Sync(0) for i=1,1e5 do end scn:AddEmpty('object')");
    AppLoadScene("a", true);
    frames();
    EXPECT_EQ(AppGetScene("a")->objects.count, 1u);
}

TEST_F(AppSceneTest, FramesGoOnForThoseWhoAskInEachOfThem) {
    write("a@11.scn", "Scene.New('a') local start=App.stats.frame while App.stats.frame<start+3 do end");
    lib->async_time = 5;
    do {
        EXPECT_TRUE(AppLoadScene("a", true));
        frames(1);
    } while (!AppGetScene("a"));
    EXPECT_FALSE(AppLoadScene("a", true));
    EXPECT_EQ(take_heard(), "+a ");
}

TEST_F(AppSceneTest, RegionsUnloadWhatNobodyNeeds) {
    for (const char *name : {"a", "b", "c", "d"}) AppLoadScene(name, false);
    static const auto ask = [] {
        for (Scene *scene : app->scenes) scene->asset->flags |= kAssetUnloadCandidate;
        AppGetScene("c")->flags |= kSceneKeep;
    };
    ListAdd(&AppGetScene("c")->handler.callbacks, new EventCallback{kOnUpdate, ask});
    frames();
    EXPECT_EQ(list(), "c");
}

// Not in every frame, which would fill the log; but it comes once its file is mended.
TEST_F(AppSceneTest, ARegionReadsABrokenSceneOnce) {
    write("b@12.scn", "scn=Scene.New('b'");
    write("a@11.scn", R"(
        scn = Scene.New('a') scn.active = true
        gate, hero = scn:AddObject('gate', Object.ObjectType.kRegion, 0), scn:AddEmpty('hero')
        for _, object in ipairs{gate, hero} do object.visible, object.renderlayer_mask = true, 1 end
        region = gate.data.region
        region.inclusion_mask = 1
        region:AddSceneStream() region:SetSceneStream(0, Lib:GetAsset(12, -1)))");
    AppLoadScene("a", false);
    frames(20);
    std::string log(StreamView(log_stream));
    size_t first = log.find("b@12.scn");
    EXPECT_NE(first, std::string::npos);
    EXPECT_EQ(log.find("b@12.scn", first + 1), std::string::npos) << log;
    write("b@12.scn", "_G.reads=(_G.reads or 0)+1"); // makes none
    frames(20);
    EXPECT_EQ(run("return reads"), "1");
    write("b@12.scn", "scn=Scene.New('b')");
    frames();
    EXPECT_EQ(list(), "ab");
}

TEST_F(AppSceneTest, ScriptsEndTheirSceneOrAllOfThemInItsOwnEvent) {
    static void (*act)();
    static int updates;
    for (void (*action)() :
         {+[] { AppUnloadScene("a"); }, +[] { AppUnloadAll(); }, +[] { AppReset(true); }}) {
        act = action;
        updates = 0;
        for (const char *name : {"a", "b"}) {
            AppLoadScene(name, false);
            ListAdd(&AppGetScene(name)->handler.callbacks, new EventCallback{kOnUpdate, [] {
                                                                                 ++updates;
                                                                                 act();
                                                                             }});
        }
        AppPlay();
        frames(1);
        EXPECT_EQ(AppGetScene("a"), nullptr);
        EXPECT_EQ(entry("a")->object, nullptr);
        EXPECT_EQ(updates, app->scenes.count + 1);
        AppUnloadAll();
    }
}

TEST_F(AppSceneTest, WhatIsInTheSlotsComesAndGoes) {
    run("level=Scene.New('a') function asset(name) return Lib:GetAsset(name,-1) end return 0");
    ExpectScripts({
        {"level:AddSubScene()..level:AddSubScene()", "01"},
        {"level:SetSubScene(0,asset'b',false) and level:SetSubScene(1,asset'c',true)", "true"},
        {"level:SetSubScene(2,asset'b',false)", "false"},
        {"level:SetSubSceneIndex(asset'c',0) and level:GetSubScene(0).name", "c"},
        {"level:SetSubScene(1,Lib:AddAsset('skin',Asset.AssetType.kMesh),true) and level:GetSubScene(1)",
         "nil"},
        {"asset'skin'.flags", "20"}, // touched, to be kept loaded
        {"level:GetSubSceneIndex(nil)..level:GetSubSceneIndex(asset'c')", "10"},
    });
    EXPECT_EQ(take_heard(), "+b +c -b ");
    run("level:SetSubScene(1,asset'd',false)");
    SceneFree(LibGetScene("a"));
    EXPECT_EQ(take_heard(), "+d -d "); // c is to stay
    run("level=Scene.New('a') level:AddSubScene() level:SetSubScene(0,asset'c',true) level:RemoveSubScene(0,true) return 0");
    EXPECT_EQ(take_heard(), "-c ");
    // Scripts of a scene that ends with this one find it gone.
    run("level:AddSubScene() return level:SetSubScene(0,asset'b',false)");
    react = [](const std::string &event) {
        if (event == "-b") run("late=level:AddEmpty('late') return 0");
    };
    SceneFree(LibGetScene("a"));
    EXPECT_EQ(run("late"), "nil");
}

TEST_F(AppSceneTest, AScenesTextHoldsWhatItBringsToTheApp) {
    run("App:LoadScene('a',false) App.listener.object=App:GetScene('a'):AddEmpty('ears') "
        "Sfx:SetAudioEffectGain(2,0.25) App:GetScene('a').store_audioeffects=true return 0");
    std::string text = WrittenText(SceneWriteLua, LibGetScene("a"));
    run("App.listener.object=nil Sfx:SetAudioEffectGain(2,1) App:UnloadScene('a') return 0");
    EXPECT_EQ(LvmRun(nullptr, text, "a"), kLvmCompleted);
    EXPECT_EQ(run("App.listener.object.name..Sfx:GetEffectSlotGain(2)"), "ears0.25");
}

TEST_F(AppSceneTest, AProjectStartsOrSaysWhatIsMissing) {
    write("moved/level@20.scn", "Scene.New('level')");
    write("nothing@21.scn", "x=1");
    const struct {
        const char *settings, *shown, *said;
    } cases[] = {
        {"x=1", "", "\".\" doesn't play without a startup scene. Set App.startup_scene"},
        {"App.startup_scene=99", "", "The startup scene 99 isn't there. Set App.startup_scene"},
        {"App.startup_scene=21", "", "Mend its file \"nothing@21.scn\"."},
        {"App.startup_scene=20", "moved/level", ""},
    };
    for (auto [settings, shown, said] : cases) {
        AppReset(false);
        LibClose();
        write(".conf", settings);
        StreamClear(&log_stream);
        AppStart(".", nullptr);
        EXPECT_EQ(list(), shown) << settings;
        EXPECT_THAT(std::string(StreamView(log_stream)), testing::HasSubstr(said));
        EXPECT_EQ(log_stream.size == 0, !*said);
    }
}
