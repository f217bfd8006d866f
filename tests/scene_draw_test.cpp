#include "tests/scene_fixture.h"

TEST_F(SceneDrawTest, DrawsWhatItsLayersAndCamerasSee) {
    run("a=shape('a',-.75,.75,red) b=shape('b',.25,.25,green) shape('far',5,0,red)");
    EXPECT_EQ(draw(), "r.../..g./..../....") << log();
    EXPECT_EQ(scene->renderlayers[0]->renderlist.size(), 2u);

    run("eye.object.location=Vec3:Set(.5,0,0)");
    EXPECT_EQ(draw(), "..../.g../..../....");
    run("eye.object.location=Vec3:Set(0,0,0) b.object.visible=false");
    EXPECT_EQ(draw(), "r.../..../..../....");
    run("b.object.visible=true a.object.renderlayer_mask=0 a.object.renderlayer_mask=2");
    EXPECT_EQ(draw(), "..../..g./..../....");
    run("a:SetMaterial(0,2,0,green) second=scn:AddRenderLayer('second',2) second:SetCamera(eye)");
    EXPECT_EQ(draw(), "..../..g./..../....");
    run("scn.renderlayer_mask=2");
    EXPECT_EQ(draw(), "g.../..g./..../....");
    run("scn:RemoveObject(b.object,false)");
    EXPECT_EQ(draw(), "g.../..../..../....");
    run("layer:SetCamera(nil) second:SetCamera(nil)");
    EXPECT_EQ(draw(), "..../..../..../....");
}

// The App's OnUpdate comes after the scene's update.
TEST_F(SceneDrawTest, DrawsWhatIsShownAgainWhereItIsNow) {
    run("a=shape('a',-.75,.75,red).object b=shape('b',0,0,green).object b:Attach(a,nil) "
        "b.location=Vec3:Set(.5,0,0)");
    EXPECT_EQ(draw(), "rg../..../..../....") << log();
    run("a.visible=false b.visible=false");
    EXPECT_EQ(draw(), "..../..../..../....");
    run("b.visible=true a.visible=true a.location=Vec3:Set(-.25,.25,0)");
    EXPECT_EQ(draw_as_it_is(), "..../.rg./..../....");
    // What hangs on a hidden one, which keeps its place, moves on its own.
    run("c=shape('c',0,0,red).object c:Attach(b,nil) c.location=Vec3:Set(0,-.5,0)");
    EXPECT_EQ(draw(), "..../.rg./..r./....");
    run("a.visible=false b.visible=false");
    EXPECT_EQ(draw(), "..../..../..r./....");
    run("a.visible=true c.location=Vec3:Set(0,-1,0)");
    EXPECT_EQ(draw_as_it_is(), "..../.r../..../..r.");
    // Texts update what they make; then scripts put it elsewhere.
    run("new=shape('new',-.75,.75,green).object new:Update(false,false) new.location=Vec3:Set(.75,.75,0)");
    EXPECT_EQ(draw_as_it_is(), "...g/.r../..../..r.");
}

TEST_F(SceneDrawTest, SortsItsObjects) {
    // All at one place: the last one drawn is seen.
    run("near=shape('near',.25,.25,red) far=shape('far',.25,.25,green)"
        "near.object.location=Vec3:Set(.25,.25,.2) far.object.location=Vec3:Set(.25,.25,.6)"
        "far.object.scale=Vec3:Set(1.1,1.1,1) far.object.priority=3 near.object.priority=2");
    const struct {
        int method;
        const char *seen;
    } cases[] = {{kRenderList, "g"}, {kBackToFront, "r"}, {kFrontToBack, "g"},
                 {kVolume, "r"},     {kPriority, "r"},    {99, "g"}};
    for (auto [method, seen] : cases) {
        run("layer.sorting_method=" + std::to_string(method));
        EXPECT_EQ(draw().substr(7, 1), seen) << method;
    }
    // What has no distance comes last, wherever it stands in the scene.
    run("layer.sorting_method=1");
    Object *near = SceneGetObject(*scene, "near");
    near->bounds.clip_precision = 3;
    near->bounds.distance = NAN;
    for (int index : {1, 2}) {
        SceneSetObjectIndex(scene, near, uint32_t(index));
        EXPECT_EQ(draw().substr(7, 1), "r");
    }
}

// The large one reaches behind the small one, and its middle is closer to the camera.
TEST_F(SceneDrawTest, SortsByDepthWithoutPerspective) {
    run("eye.lens_type=Camera.LensType.kOrthographic eye.zoom=2 eye.object.location=Vec3:Set(0,0,1)"
        "layer.sorting_method=1 shape('front',.75,.25,red) back=shape('back',0,.25,green).object "
        "back.location=Vec3:Set(0,.25,-.2) back.scale=Vec3:Set(4,1,1)");
    EXPECT_EQ(draw(), "..../gggr/..../....");
}

TEST_F(SceneDrawTest, RepeatsTheLayerBefore) {
    run("shape('a',-.75,.75,red) copy=scn:AddRenderLayer('copy',1) copy.sorting_method=6 copy:SetCamera(eye)");
    EXPECT_EQ(draw(), "r.../..../..../....");
    EXPECT_EQ(scene->renderlayers[1]->renderlist.size(), 1u);
    run("scn:SwapRenderLayers(0,1) scn:RemoveObject(scn:GetObject('a'),false)");
    EXPECT_EQ(draw(), "..../..../..../....");
    EXPECT_EQ(scene->renderlayers[0]->renderlist.size(), 0u);
}

TEST_F(SceneDrawTest, TellsObjectsAndMaterials) {
    run("a=shape('a',-.75,.75,red) other=scn:AddCamera('other',2) other.projection_matrix=eye.projection_matrix "
        "for _,name in ipairs{'second','third'} do scn:AddRenderLayer(name,1) end "
        "scn:GetRenderLayer('second'):SetCamera(eye) scn:GetRenderLayer('third'):SetCamera(other)");
    draw();
    listen(&scene->handler, {kOnDraw, kOnDisplay, kOnBegin, kOnEnd});
    for (const char *name : {"a", "eye", "other"}) {
        listen(&SceneGetObject(*scene, name)->handler, {kOnDraw, kOnDisplay});
    }
    Material *red = LibGetMaterial("red");
    listen(&red->handler, {kOnDraw, kOnDisplay});
    draw();
    std::string item = "Draw:a Draw:material0 Display:material0 Display:a ";
    EXPECT_EQ(take_heard(), "Draw Begin Draw:eye " + item + "End Begin Draw:eye " + item +
                                "End Begin Display:eye Draw:other " + item + "End Display Display:other ");

    run("scn:RemoveRenderLayerAt(2) scn:RemoveRenderLayerAt(1)");
    codes["Draw:material0"] = codes["Draw:material1"] = [&] { red->redraw = true; };
    draw();
    EXPECT_EQ(take_heard(),
              "Draw Begin Draw:eye Draw:a Draw:material0 Display:material0 Draw:material1 "
              "Display:material1 Draw:material2 Display:material2 Display:a End Display Display:eye ");
    codes["Draw:a"] = [] { app_event.object->flags |= kObjectSkipDraw; };
    EXPECT_EQ(draw(), "..../..../..../....");
    EXPECT_EQ(take_heard(), "Draw Begin Draw:eye Draw:a End Display Display:eye ");
    codes["Draw:eye"] = [&] { SceneGetObject(*scene, "a")->bounds.distance = 0; };
    draw();
    EXPECT_EQ(take_heard(), "Draw Begin Draw:eye End Display Display:eye ");
    codes.clear();
    EXPECT_EQ(draw(), "r.../..../..../....");
}

TEST_F(SceneDrawTest, ScriptsSeeWhatDraws) {
    run(R"(
        heard = ''
        shape('a', -.75, .75, red)
        attach(red.handler, 'paint', [[function OnDraw()
            _G.heard = _G.heard .. event.object.name .. event.material_pass .. event.lod_index
            this.redraw = event.material_pass < 1
        end]])
        attach(eye.object.handler, 'look', [[function OnDraw()
            _G.heard = _G.heard .. event.renderlayer.name .. event.camera.object.name .. this.name
        end]]))");
    draw();
    EXPECT_EQ(run("result=heard"), "maineyeeyea00a10") << log();

    Scene *other = SceneNew(nullptr);
    SceneUpdate(other);
    Scene *told = nullptr;
    listen(&camera->object->handler, {kOnDraw});
    codes["Draw:eye"] = [&] { told = app_event.scene; };
    SceneDraw(scene);
    EXPECT_EQ(told, scene);
    SceneFree(other);
}

// Scripts may remove whatever is being drawn.
TEST_F(SceneDrawTest, SurvivesWhatItsEventsRemove) {
    const struct {
        const char *event, *script;
    } cases[] = {
        {"Draw:a", "scn:GetObject('a'):RemoveAttachment(nil)"},
        {"Draw:a", "layer:SetMaterial(nil) layer:SetCamera(nil)"},
        {"Draw:a", "scn:RemoveRenderLayer(nil)"},
        {"Draw:material0", "a:RemoveLOD(-1)"},
        {"Draw:material0", "a:SetMesh(0,nil)"},
        {"Draw:material0", "red:SetShader(nil)"},
        {"Draw:eye", "scn:RemoveRenderLayer(layer)"},
        {"Begin", "scn:RemoveRenderLayer(nil)"},
        {"Draw", "scn:RemoveObject(nil,false)"},
    };
    for (auto [event, script] : cases) {
        run("red=Lib:GetMaterial('red') red:SetShader(Lib:GetShader('red')) scn:RemoveRenderLayer(nil)"
            "layer=scn:AddRenderLayer('main',1) eye=scn:AddCamera('eye',2) eye.object.visible=true "
            "eye.object.basis_matrix=Mat4:Identity() eye.projection_matrix=Mat4:Identity() layer:SetCamera(eye)"
            "a=shape('a',-.75,.75,red) shape('b',.25,.25,green)");
        ASSERT_EQ(draw(), "r.../..g./..../....") << event << script << log();
        listen(&scene->handler, {kOnDraw, kOnBegin});
        listen(&SceneGetObject(*scene, "eye")->handler, {kOnDraw});
        listen(&SceneGetObject(*scene, "a")->handler, {kOnDraw});
        Material *red = LibGetMaterial("red");
        listen(&red->handler, {kOnDraw});
        codes[event] = [&, code = script] { run(code); };
        draw();
        codes.clear();
        EXPECT_EQ(log().find(">>"), std::string::npos) << log();
        draw();
        HandlerClear(&scene->handler);
        HandlerClear(&red->handler);
        SceneRemoveObject(scene, nullptr, false);
        SceneUpdate(scene);
        EXPECT_EQ(scene->objects.count, 0u);
    }
    run("shape('a',-.75,.75,red) layer=scn:AddRenderLayer('main',1) eye=scn:AddCamera('eye',2) layer:SetCamera(eye)"
        "eye.object.visible=true eye.object.basis_matrix=Mat4:Identity() eye.projection_matrix=Mat4:Identity()");
    // The material's next event has no object any more.
    run("shape('c',.25,.25,green)");
    listen(&LibGetMaterial("green")->handler, {kOnDraw, kOnDisplay});
    codes["Draw:material0"] = [] { ObjectFree(app_event.object); };
    codes["Display:material0"] = [] { EXPECT_EQ(app_event.object, nullptr); };
    take_heard();
    draw();
    EXPECT_EQ(take_heard(), "Draw:material0 Display:material0 ");
    codes.clear();
    // An object that frees itself, and one that frees the scene that draws it.
    RefOf<Scene> kept = scene;
    for (bool whole : {false, true}) {
        if (!whole) run("shape('b',.25,.25,green)");
        draw();
        const char *name = whole ? "a" : "b";
        listen(&SceneGetObject(*scene, name)->handler, {kOnDraw});
        codes[std::string("Draw:") + name] = [&, whole] {
            if (whole) {
                EXPECT_EQ(SceneFree(scene), nullptr);
            } else {
                ObjectFree(app_event.object);
            }
        };
        draw();
        codes.clear();
    }
    EXPECT_EQ(kept, nullptr);
}

TEST_F(SceneDrawTest, DrawsItsMaterialOverTheWholeView) {
    // The texture coordinates count pixels, in whatever view there is.
    run("pixels=paint('pixels','vec4(step(32.0,place.x),step(16.0,place.y),0,1)',"
        "[[attribute vec3 POSITION; attribute vec2 TEXCOORD0; varying vec2 place;"
        " void main() { place = TEXCOORD0; gl_Position = vec4(POSITION.xy,0.0,1.0); }]],"
        "'varying mediump vec2 place;')");
    run("shape('a',-.75,.75,red) full=scn:AddRenderLayer('full',1) full:SetMaterial(pixels)");
    EXPECT_EQ(draw(), "ggyy/ggyy/ggyy/..rr") << log();
    // With the camera that the layer before drew through it is drawn just the same.
    run("full:SetCamera(eye)");
    EXPECT_EQ(draw(), "ggyy/ggyy/ggyy/..rr");
    codes["Draw:eye"] = [] { GfxViewport(0, 0, 32, 32); };
    listen(&camera->object->handler, {kOnDraw});
    EXPECT_EQ(draw(), "..../..../gg../....");
}

TEST_F(SceneDrawTest, FullScreenLayersKnowTheirCamera) {
    run("seen=paint('seen','vec4(gfx_CameraPosition.x,0,0,1)',"
        "'attribute vec3 POSITION; void main() { gl_Position = vec4(POSITION.xy,0.0,1.0); }',"
        "'uniform mediump vec3 gfx_CameraPosition;')"
        "layer:SetMaterial(seen) eye.object.location=Vec3:Set(1,0,0)");
    EXPECT_EQ(draw(), "rrrr/rrrr/rrrr/rrrr") << log();
}

TEST_F(SceneDrawTest, DrawsWithItsOwnMatricesWhateverScriptsSelect) {
    run("shape('a',-.75,.75,red) shape('b',.25,.25,green)");
    draw();
    listen(&SceneGetObject(*scene, "a")->handler, {kOnDraw});
    listen(&LibGetMaterial("red")->handler, {kOnDisplay});
    codes["Draw:a"] =
        codes["Display:material0"] = [] { gfx->matrix_mode = MatrixMode("kProjectionMatrix").value; };
    for (int frame : {1, 2}) EXPECT_EQ(draw(), "r.../..g./..../....") << frame;
}

TEST_F(SceneDrawTest, TurnsTheFrontFaceOfMirroredObjects) {
    run("a=shape('a',-.75,.75,red) b=shape('b',.25,.25,green) b.object.mirror=true");
    Object *eye = camera->object;
    listen(&eye->handler, {kOnDraw});
    codes["Draw:eye"] = [] { GfxEnable("kCullFace"); };
    EXPECT_EQ(draw(), "r.../..../..../....");
    run("b.object.scale=Vec3:Set(-1,1,1)");
    EXPECT_EQ(draw(), "r.../..g./..../....");
}

TEST_F(SceneDrawTest, IsTimedWhenTheProfilerAsks) {
    run("shape('a',-.75,.75,red)");
    for (int mode : {8, 7}) {
        ProfilerStart(mode);
        EXPECT_EQ(draw(), "r.../..../..../....");
        RenderTimes times = scene->renderlayers[0]->times;
        EXPECT_EQ(times.frames, mode == 8 ? 1u : 0u);
        EXPECT_EQ(pro->layer_timers.size(), mode == 7 ? 1u : 0u);
        if (mode == 7) {
            const ProfilerLayerTimer &timer = pro->layer_timers.begin()->second;
            EXPECT_EQ(timer.scene_name + timer.layer_name + timer.object_name, "levelmaina");
            EXPECT_EQ(timer.values[1], 2); // triangles
            EXPECT_GT(timer.gpu_time, 0);
        }
        ProfilerStop();
    }
}
