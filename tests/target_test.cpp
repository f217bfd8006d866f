#include "objs/camera/tuvo_probe.h"
#include "tests/scene_fixture.h"

// A second camera, "film", films what the layer 2 shows into the texture "picture" of 16 x 16. The window
// then shows the texture on a screen, a square of 2 x 2 places in its middle.
struct TargetTest : SceneDrawTest {
    TargetTest() {
        run(R"(
            film = scn:AddCamera('film', 2)
            film.object.visible = true
            film.projection_matrix = Mat4:Identity()
            film.object.basis_matrix = Mat4:Identity()
            picture = new('picture', 0, 1, 1, 4, 0)
            target = film:AddFrameBuffer()
            target:SetSize(16, 16, true)
            target:SetColorTexture(0, picture, 0)
            scn:RemoveRenderLayer(nil)
            filmed = scn:AddRenderLayer('filmed', 2)
            filmed:SetCamera(film)
            layer = scn:AddRenderLayer('main', 1)
            layer:SetCamera(eye)
            scn.renderlayer_mask = 3

            shown = paint('shown', 'texture2D(SAMPLER0, place)', [[attribute vec3 POSITION; varying vec2 place;
                void main() { place = POSITION.xy * 2.0 + 0.5; gl_Position = vec4(POSITION.xy * 2.0, 0.0, 1.0); }]],
                'uniform sampler2D SAMPLER0; varying mediump vec2 place;')
            shown:AddSamplerSlot()
            shown:SetTexture(0, picture)
            screen = shape('screen', 0, 0, shown)
            function film_of(mesh) -- only the film shows it
                mesh:SetMaterial(0, 2, 0, mesh:GetMaterial(0, 1, 0))
                mesh.object.renderlayer_mask = -1
                mesh.object.renderlayer_mask = 2
                return mesh
            end
            attach(film.object.handler, 'clear', [[function OnDraw()
                if event.renderlayer.name == 'filmed' then Gfx:Clear(1) end
            end]]))");
    }
    static void expect_no_error() {
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        EXPECT_EQ(log().find("GL_FRAMEBUFFER"), std::string::npos) << log();
    }
};

TEST_F(TargetTest, AScreenShowsWhatACameraFilms) {
    run("thing=film_of(shape('thing',-.5,.5,red)) shape('near',-.75,.75,green)");
    EXPECT_EQ(draw(), "g.../.r../..../....") << log();
    EXPECT_EQ(run("result=picture.texmap.width..' '..target.width"), "16 16");
    run("thing.object.location=Vec3:Set(.5,-.5,0)");
    EXPECT_EQ(draw(), "g.../..../..r./....");

    // A camera that rests keeps its picture, and what its layers show doesn't reach the window.
    run("film.object.visible=false thing.object.location=Vec3:Set(-.5,.5,0)");
    EXPECT_EQ(draw(), "g.../..../..r./....");
    run("target.redraw=true");
    EXPECT_EQ(draw(), "g.../.r../..../....");

    // A layer with a material paints over the picture.
    run("film.object.visible=true blue=paint('blue','vec4(0,0,1,1)',"
        "[[attribute vec3 POSITION; void main() { gl_Position=vec4(POSITION.xy*.5+vec2(.5),0.0,1.0); }]])"
        "scn:RemoveRenderLayer(layer) local over=scn:AddRenderLayer('over',2) over:SetCamera(film)"
        "over:SetMaterial(blue) layer=scn:AddRenderLayer('main',1) layer:SetCamera(eye)");
    listen(&SceneGetObject(*scene, "film")->handler, {kOnBegin, kOnEnd, kOnDisplay});
    EXPECT_EQ(draw(), "g.../.rb./..../....");
    expect_no_error();
}

TEST_F(TargetTest, ItsCameraHearsWhenAPictureBeginsAndEnds) {
    run("film_of(shape('thing',-.5,.5,red))");
    draw();
    listen(&SceneGetObject(*scene, "film")->handler, {kOnBegin, kOnDraw, kOnEnd, kOnDisplay});
    FrameBuffer *target = ObjectGetData<Camera>(SceneGetObject(*scene, "film"))->framebuffer;
    std::string picture, passes;
    codes["End:film"] = [&] {
        picture = ReadPicture().size() ? std::to_string(gfx->state.active.now().framebuffers.read) : "";
    };
    codes["Draw:film"] = [&] {
        passes += std::to_string(app_event.framebuffer_pass);
        target->redraw = app_event.framebuffer_pass < 2;
    };
    draw();
    EXPECT_EQ(take_heard(), "Begin:film Draw:film Draw:film Draw:film End:film Display:film ");
    EXPECT_EQ(passes, "012");
    EXPECT_EQ(picture, std::to_string(target->framebuffer_id));
    run("film.object.visible=false");
    draw();
    EXPECT_EQ(take_heard(), "Begin:film ");

    // Scripts may end the target and the camera while they are filming.
    run("film.object.visible=true");
    codes["Draw:film"] = [] { run("film:RemoveFrameBuffer()"); };
    draw();
    EXPECT_EQ(GfxGetTarget().framebuffers, GfxFramebuffers());
    codes["Draw:film"] = [] { run("scn:RemoveObject(film.object,false)"); };
    draw();
    draw();
    expect_no_error();
}

TEST_F(TargetTest, ItsCameraPreparesEachPassOfAMaterial) {
    run(R"(
        filmed:SetMaterial(paint('full', 'vec4(0,0,blue,1)',
            'attribute vec3 POSITION; void main() { gl_Position = vec4(POSITION.xy, 0.0, 1.0); }',
            'uniform mediump float blue;'))
        attach(film.object.handler, 'passes', [[
            local function tell(event_name) _G.heard = _G.heard .. event_name .. event.framebuffer_pass .. ' ' end
            function OnBegin() tell('begin') end
            function OnDraw()
                event.material:SetVariableFloat('blue', event.framebuffer_pass / 2)
                this.data.camera.framebuffer.redraw = event.framebuffer_pass < 2
            end
            function OnEnd() tell('end') end]])
        heard = '')");
    draw();
    EXPECT_EQ(run("result=heard"), "begin0 end0 begin1 end1 begin2 end2 ");
    EXPECT_EQ(draw(), "..../.bb./.bb./....") << log();
    expect_no_error();
}

// Each pass has a texture of its own, of whatever kind and size.
TEST_F(TargetTest, PassesFilmIntoTexturesOfTheirOwn) {
    draw();
    listen(&SceneGetObject(*scene, "film")->handler, {kOnDraw});
    codes["Draw:film"] = [] {
        run(app_event.framebuffer_pass
                ? "target:SetColorTexture(0,other,0) Gfx:ClearColor(Vec4:Set(0,0,1,1)) Gfx:Clear(1)"
                : "target:SetColorTexture(0,picture,0) Gfx:ClearColor(Vec4:Set(1,0,0,1)) Gfx:Clear(1) "
                  "target.redraw=true");
    };
    for (const char *other : {"1,1,4,0", "16,16,4,16", "16,16,3,0", "16,16,4,8", "16,16,4,2^30"}) {
        run(std::string("other=new(nil,0,") + other + ") shown:SetTexture(0,picture)");
        EXPECT_EQ(draw(), "..../.rr./.rr./....") << other;
        run("film.object.visible=false shown:SetTexture(0,other)");
        EXPECT_EQ(draw(), "..../.bb./.bb./....") << other;
        run("film.object.visible=true");
    }
    expect_no_error();
}

// The other's target gets one picture from both layers, and the blocked camera's none.
TEST_F(TargetTest, ABlockedCameraLeavesTheFilmToAnother) {
    run(R"(
        film:RemoveFrameBuffer()
        spare = film.object:AddCamera('spare', 2)
        spare.object.visible, spare.projection_matrix = true, Mat4:Identity()
        spare:AddFrameBuffer():SetSize(16, 16, true)
        spare.framebuffer:SetColorTexture(0, picture, 0)
        local watch = film.object:AddRay('watch', 0)
        watch.object.visible, watch.object.renderlayer_mask = true, 4
        watch.fps, watch.config.scene.inclusion_mask = 0, 1
        wall = scn:AddEmpty('wall')
        wall.location, wall.visible, wall.renderlayer_mask = Vec3:Set(0, 0, -1.5), true, 4
        film_of(shape('thing', -.5, .5, red)) film_of(shape('more', .5, -.5, green))
        scn:GetObject('more').renderlayer_mask = 0
        scn:GetObject('more').renderlayer_mask = 8
        scn:GetObject('more').data.staticmesh:SetMaterial(0, 8, 0, green)
        scn:RemoveRenderLayer(layer)
        scn:AddRenderLayer('more', 8):SetCamera(film)
        layer = scn:AddRenderLayer('main', 1) layer:SetCamera(eye)
        scn.renderlayer_mask = 11)");
    draw();
    listen(&SceneGetObject(*scene, "spare")->handler, {kOnBegin, kOnDraw, kOnEnd, kOnDisplay});
    EXPECT_EQ(draw(), "..../.r../..g./....") << log();
    EXPECT_EQ(take_heard(), "Begin:spare Draw:spare Draw:spare End:spare Display:spare ");
    expect_no_error();
}

TEST_F(TargetTest, TakesWhatFitsAndKeepsItsSettings) {
    run("depth=new('depth',0,1,1,5,0) image=new(nil,1,1,1,5,0)");
    const struct {
        const char *code, *result;
    } cases[] = {
        {"target:SetSize(0,-3,false)", "0 0 false"},
        {"target:SetSize(0,1e9,true)", "1 "
                                       "16384"
                                       " true"},
        {"target:SetSize(0/0,1,true)", "1 1 true"},
    };
    for (auto [code, result] : cases) {
        EXPECT_EQ(run(std::string(code) +
                      " result=target.size.x..' '..target.size.y..' '..tostring(target.absolute)"),
                  result);
    }
    EXPECT_EQ(
        run("result=table.concat({tostring(target:SetColorTexture(8,picture,0)),tostring(target:SetColorTexture(1,depth,0)),"
            "tostring(target:SetDepthTexture(picture,0)),tostring(target:SetDepthTexture(image,0)),"
            "tostring(target:SetColorCubemap(0,nil)),tostring(target:SetDepthTexture(depth,0))},' ')"),
        "false false false false false true");
    EXPECT_EQ(run("result=target:GetColorTextureLayer(1)..' '..target:GetColorTextureLayer(0)"), "-1 0");

    run("target:SetSize(.125,.5,false) target:SetStorage(false,true,true) target:SetColorDiscard(0,true) "
        "target:SetColorReadPixels(0,true) target:SetDepthDiscard(true) film_of(shape('thing',-.5,.5,red)) Lib:Save()");
    load();
    EXPECT_EQ(
        run("film=scn:GetObject('film').data.camera target=film.framebuffer "
            "result=target.size.x..' '..target.size.y..' '..tostring(target.depth_buffer)"
            "..tostring(target.stencil_buffer)..tostring(target.color_buffer)..' '"
            "..target:GetColorTexture(0).asset.name..target:GetDepthTexture().asset.name..' '"
            "..tostring(target:IsColorDiscard(0))..tostring(target:IsColorReadPixels(0))..tostring(target:IsDepthDiscard())"),
        "0.125 0.5 truetruefalse picturedepth truetruetrue")
        << log();
    run("target:SetColorDiscard(0,false) target:SetSize(16,16,true) film.projection_matrix=Mat4:Identity()");
    draw();
    EXPECT_EQ(
        run("local txm=target:GetColorTexture(0).texmap result=txm.width..' '..txm:GetByte((12*16+4)*4)"),
        "16 255");
    EXPECT_EQ(run("result=Lib:GetAsset('picture',Asset.AssetType.kTexture).links"), "2");
    run("target:Clear()");
    EXPECT_EQ(run("result=Lib:GetAsset('picture',Asset.AssetType.kTexture).links"), "1");
    expect_no_error();
}

TEST_F(TargetTest, SwapsTexturesBetweenPasses) {
    run("other=new(nil,0,1,1,4,0) film_of(shape('thing',-.5,.5,red)) film_of(shape('second',.5,-.5,green))");
    draw();
    run("other.texmap.width=16 other.texmap.height=16 target:SetColorTexture(0,other,0) result=tostring(target.update)");
    EXPECT_EQ(run("result=tostring(target.update)"), "false");
    run("shown:SetTexture(0,other)");
    EXPECT_EQ(draw(), "..../.r../..g./....");
    run("target:SetStorage(true,false,false) target:SetColorTexture(0,nil,0)");
    EXPECT_EQ(draw(), "..../.r../..g./....");
    expect_no_error();
}

// The film's view is still open then: layers that follow with the same camera share it.
TEST_F(TargetTest, WhatScriptsDoBeforeTheNextLayerIsForThatOne) {
    run(R"(film_of(shape('thing',-.5,.5,red))
        attach(scn.handler, 'begin', [[function OnBegin()
            if event.renderlayer.name ~= 'main' then return end
            Gfx:ClearColor(Vec4:Set(0, 1, 0, 1))
            Gfx:Clear(1)
            Gfx:ClearColor(Vec4:Set(0, 0, 0, 1))
        end]]))");
    EXPECT_EQ(draw(), "gggg/gr.g/g..g/gggg");
    run("attach(scn.handler,'rebuild','function OnBegin() target:Rebuild() end')");
    draw();
    expect_no_error();
}

// Whatever a script does to the target, its picture doesn't end up in the window.
TEST_F(TargetTest, KeepsTheWindowCleanWhenScriptsChangeIt) {
    run("film_of(shape('thing',-.5,.5,red)) film_of(shape('middle',0,0,red)) shape('near',-.75,.75,green)");
    draw();
    run("picture:Update(true) film.object.visible=false");
    EXPECT_EQ(draw(), "g.../.r../..../....");
    run("film.object.visible=true");
    listen(&SceneGetObject(*scene, "film")->handler, {kOnDraw});
    codes["Draw:film"] = [] { run("target:Rebuild()"); };
    run("screen.object.visible=false");
    EXPECT_EQ(draw(), "g.../..../..../....");
    codes["Draw:film"] = [] { run("film:RemoveFrameBuffer()"); };
    EXPECT_EQ(draw(), "g.../..../..../....");
    expect_no_error();
}

TEST_F(TargetTest, LeavesTheFirstOfItsTexturesForScriptsToRead) {
    run("second=new(nil,0,1,1,4,0) copy=new(nil,0,1,1,4,0) target:SetColorTexture(1,second,0)"
        "target:SetColorReadPixels(0,true) target:SetColorReadPixels(1,true)"
        "film_of(shape('thing',-.5,.5,paint('both','vec4(1,0,0,1)')))");
    listen(&SceneGetObject(*scene, "film")->handler, {kOnEnd});
    codes["End:film"] = [] { run("target:ReadPixels(copy)"); };
    draw();
    EXPECT_EQ(run("result=copy.texmap:GetByte((12*16+4)*4)"), "255");
    expect_no_error();
}

TEST_F(TargetTest, CopiesFromTheWindowAndFromOthers) {
    run("a=shape('a',-.75,.75,red) other=scn:AddCamera('other',2):AddFrameBuffer() copy=new(nil,0,1,1,4,0)"
        "film_of(shape('thing',-.5,.5,green)) target:SetStorage(false,true,true)"
        "other:SetSize(8,8,true) other:SetColorTexture(0,copy,0) other:SetStorage(false,true,true) "
        "result=tostring(other:BlitBegin())");
    EXPECT_EQ(run("result=tostring(other:BlitBegin())"), "false"); // nothing was ever drawn into it
    run("hidden=scn:AddRenderLayer('other',4) hidden:SetCamera(other.camera) other.redraw=true scn.renderlayer_mask=7");
    draw();
    // The window's picture has another size, and depths can't be filtered.
    run("assert(other:BlitBegin()) assert(other:Blit(nil,7,0,0,true)) other:BlitEnd() other:ReadPixels(copy)");
    EXPECT_EQ(run("result=copy.texmap:GetByte((7*8+0)*4)..' '..copy.texmap:GetByte(0)"), "255 0");
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    GfxBindFramebuffer(GL_FRAMEBUFFER, 0);

    run("assert(other:BlitBegin()) other:BlitEnd()");
    EXPECT_NE(GfxGetTarget().framebuffers, GfxFramebuffers());
    _App project;
    app = &project;
    AppDraw();
    app = nullptr;
    EXPECT_EQ(GfxGetTarget().framebuffers, GfxFramebuffers()); // a frame is for the window

    // Several samples a pixel are made one first.
    run("samples=new(nil,0,1,1,4,128) target:SetStorage(false,false,false) target:SetColorTexture(0,samples,0)");
    draw();
    run("assert(other:BlitBegin()) assert(other:Blit(target,1,0,0,true)) other:BlitEnd() other:ReadPixels(copy)");
    EXPECT_EQ(run("result=copy.texmap:GetByte((6*8+2)*4+1)..' '..copy.texmap:GetByte(1)"), "255 0");
    GfxBindFramebuffer(GL_FRAMEBUFFER, 0);
    expect_no_error();
}

TEST_F(TargetTest, ALayerComputesWhatAScreenShows) {
    if (!gfx->compute) GTEST_SKIP() << "OpenGL has no compute shaders here.";
    run("painted=new(nil,4,1,1,4,0) sha=Shader.New(nil,Shader.ShaderType.kCompute)"
        "set(sha.fragment_shader,'void main() { gl_FragData[0]=vec4(step(8.0,gl_FragCoord.x),1.0,0.0,1.0); }')"
        "sha:SetStorage(0,painted,false) sha:SetStorageSize(16,16,true)"
        "filmed:SetCamera(nil) filmed:SetMaterial(material(nil,sha)) shown:SetTexture(0,painted)");
    EXPECT_EQ(draw(), "..../.gy./.gy./....") << log();
    // Its camera prepares that, whether it films anything or not.
    run("filmed:SetCamera(film) film.object.visible=false"
        " set(sha.fragment_shader,'void main() { gl_FragData[0]=vec4(0.0,0.0,1.0,1.0); }') sha:Build()");
    draw();
    listen(&SceneGetObject(*scene, "film")->handler, {kOnBegin, kOnDraw, kOnEnd, kOnDisplay});
    EXPECT_EQ(draw(), "..../.bb./.bb./....") << log();
    EXPECT_EQ(take_heard(), "Draw:film Display:film ");
    // The film itself is for the layers behind it.
    run("film.object.visible=true film_of(shape('thing',-.5,.5,red)) shown:SetTexture(0,picture)"
        " scn:RemoveRenderLayer(layer) scn:AddRenderLayer('objects',2)"
        " layer=scn:AddRenderLayer('main',1) layer:SetCamera(eye)");
    EXPECT_EQ(draw(), "..../.r../..../....") << log();
    EXPECT_EQ(take_heard(), "Draw:film Display:film Begin:film Draw:film End:film Display:film ");
    expect_no_error();
}

// Six things of six colours stand around a probe. What is seen in a direction is the colour of the thing
// there.
struct ProbeTest : SceneDrawTest {
    ProbeTest() {
        run(R"(
            probe = scn:AddProbe('probe', 1)
            probe.object.visible = true
            probe.object.renderlayer_mask = 1
            probe.object.location = Vec3:Set(5, -3, 7)
            probe:SetDynamic(true)
            probe.renderlayer_mask = 2
            Lib:AddAsset('mirror', Asset.AssetType.kCubemap)
            mirror = Cubemap.New('mirror', 1)
            target = probe.camera.framebuffer
            target:SetSize(16, 16, true)
            target:SetStorage(false, true, false)
            assert(target:SetColorCubemap(0, mirror))
            around = scn:AddRenderLayer('around', 2)

            function put(name, x, y, z, color)
                local mesh = shape(name, 0, 0, paint(name, color))
                mesh:SetMaterial(0, 2, 0, mesh:GetMaterial(0, 1, 0))
                mesh.object.renderlayer_mask = -1
                mesh.object.renderlayer_mask = 2
                mesh.object.scale = Vec3:Set(8, 8, 8)
                mesh.object.location = Vec3:Set(5 + 2 * x, -3 + 2 * y, 7 + 2 * z)
                -- They face the probe: a square lies in its x and y.
                mesh.object.rotation = Vec4:Set(90 * math.abs(y), 90 * math.abs(x), 0, 0)
            end
            put('east', 1, 0, 0, 'vec4(1,0,0,1)')
            put('west', -1, 0, 0, 'vec4(0,1,0,1)')
            put('north', 0, 1, 0, 'vec4(0,0,1,1)')
            put('south', 0, -1, 0, 'vec4(1,1,0,1)')
            put('up', 0, 0, 1, 'vec4(0,1,1,1)')
            put('down', 0, 0, -1, 'vec4(1,0,1,1)')
            seen = paint('seen', 'textureCube(SAMPLER0, way)', nil,
                         'uniform samplerCube SAMPLER0; uniform mediump vec3 way;')
            seen:AddSamplerSlot()
            assert(seen:SetCubemap(0, mirror)))");
    }
    std::string look_around() {
        std::string colors;
        for (const char *way : {"1,0,0", "-1,0,0", "0,1,0", "0,-1,0", "0,0,1", "0,0,-1"}) {
            run(std::string("seen=Lib:GetMaterial('seen') seen:SetVariableVec3('way',Vec3:Set(") + way +
                "))");
            colors += MaterialTest::draw("seen") + ' ';
        }
        return colors;
    }
};

TEST_F(ProbeTest, MirrorsWhatStandsAroundIt) {
    run("a=shape('a',-.75,.75,red)");
    EXPECT_EQ(SceneDrawTest::draw(), "r.../..../..../....") << log();
    EXPECT_EQ(look_around(), "ff0000 00ff00 0000ff ffff00 00ffff ff00ff ") << log();
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    EXPECT_EQ(log().find("GL_FRAMEBUFFER"), std::string::npos) << log();
}

TEST_F(ProbeTest, TakesPicturesWhenTheyAreDue) {
    run("a=shape('a',-.75,.75,red) again=scn:AddRenderLayer('again',1) again.sorting_method=6");
    listen(&SceneGetObject(*scene, "probe")->handler, {kOnDraw, kOnDisplay});
    std::string faces;
    codes["Draw:probe"] = [&] { faces += std::to_string(app_event.face) + (app_event.camera ? "!" : ""); };
    auto draw_at = [&](float time) {
        app_run.stats.app_time = time;
        std::string picture = SceneDrawTest::draw();
        EXPECT_EQ(app_event.face, -1);
        EXPECT_EQ(app_view.camera, nullptr);
        // What the layer before drew isn't what the probe saw of it.
        EXPECT_EQ(picture, "r.../..../..../....") << time;
        return std::exchange(faces, "");
    };
    EXPECT_EQ(draw_at(1), "543210");
    EXPECT_EQ(take_heard(),
              "Draw:probe Draw:probe Draw:probe Draw:probe Draw:probe Draw:probe Display:probe ");
    run("for face=0,5 do probe:SetCapture(face,face%2==0,10) end probe:SetCapture(2,true,0)");
    EXPECT_EQ(draw_at(1.05f), "2");
    EXPECT_EQ(draw_at(1.15f), "420");
    EXPECT_EQ(draw_at(0.5f), "420"); // time begins anew
    run("probe.object.visible=false");
    EXPECT_EQ(draw_at(9), "");
    // A layer without a camera is for all of its probes, however far they are.
    run("probe.object.visible=true probe.object.location=Vec3:Set(5000,0,0) scn:RemoveRenderLayer(again)");
    EXPECT_EQ(draw_at(10), "");
    run("scn:AddRenderLayer('probes',1)");
    EXPECT_EQ(draw_at(11), "420");

    // A cubemap that is made anew has no pictures at all.
    run("for face=0,5 do probe:SetCapture(face,true,1) end");
    EXPECT_EQ(draw_at(13), "543210");
    run("mirror:Update(true)");
    EXPECT_EQ(draw_at(13.1f), "543210");
    EXPECT_EQ(draw_at(13.2f), "");

    // Scripts may end whatever takes part.
    for (const char *script :
         {"probe:SetDynamic(false) probe:SetDynamic(true)",
          "local old=scn:GetRenderLayer('main') if old then scn:RemoveRenderLayer(old) end",
          "scn:RemoveObject(probe.object,false)"}) {
        codes["Draw:probe"] = [&] { run(script); };
        app_run.stats.app_time += 10;
        SceneDrawTest::draw();
        EXPECT_EQ(GfxGetTarget().framebuffers, GfxFramebuffers()) << script;
    }
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
    app_run = {};
}

TEST_F(ProbeTest, TellsWhereItsPicturesAre) {
    SceneDrawTest::draw();
    Probe *probe = ObjectGetData<Probe>(SceneGetObject(*scene, "probe"));
    for (bool dynamic : {true, false}) {
        if (!dynamic) ProbeSetDynamic(probe, false);
        probe->camera->fov = 90;
        GfxViewport(0, 0, 64, 64);
        Capture capture = ProbeGetCapture(probe, kPositiveX);
        auto project = [&](vec3 place) {
            vec4 at = Vec4MulMat4({place.x, place.y, place.z, 1}, capture.projector_matrix);
            return vec3{at.x / at.w, at.y / at.w, at.z / at.w};
        };
        vec3 ahead = project({7, -3, 7}), corner = project({7, -1, 5});
        EXPECT_NEAR(ahead.x, 0.5f, 1e-4f);
        EXPECT_NEAR(ahead.y, 0.5f, 1e-4f);
        EXPECT_NEAR(corner.x, 1, 1e-4f);
        EXPECT_NEAR(corner.y, 0, 1e-4f);
    }
    ProbeSetProbeType(probe, kPlanar);
    Capture none = ProbeGetCapture(probe, kPositiveX);
    EXPECT_FALSE(none.enabled);
    EXPECT_EQ(none.projector_matrix, mat4());
    EXPECT_FALSE(ProbeSetCapture(probe, 3, true, 30));
    EXPECT_FALSE(ProbeSetCapture(probe, 6, true, 30));
}

TEST_F(ProbeTest, AreSavedWithTheirPicture) {
    run("probe:SetCapture(3,false,7) probe.camera.fov=80 tex=new('still',1,1,1,4,0,'\\1\\2\\3\\4')"
        "still=scn:AddProbe('still',0) assert(still:SetTexture(tex)) assert(not still:SetCubemap(mirror)) Lib:Save()");
    load();
    EXPECT_EQ(
        run("probe=scn:GetObject('probe').data.probe local c=probe:GetCapture(3) "
            "result=tostring(c.enabled)..c.fps..' '..probe.camera.fov..probe.camera.framebuffer:GetColorCubemap(0).asset.name"
            "..probe.renderlayer_mask..scn:GetObject('still').data.probe.sampler.asset.name"),
        "false7 80mirror2still")
        << log();
    run("still=scn:GetObject('still').data.probe still.probe_type=1 result=tostring(still.sampler)");
    EXPECT_EQ(run("result=tostring(still.sampler)"), "nil");
    SceneDrawTest::draw();
    EXPECT_EQ(look_around(), "ff0000 00ff00 0000ff 000000 00ffff ff00ff ") << log();
}

struct CubemapTest : MaterialTest {};

TEST_F(CubemapTest, JoinsSixTextures) {
    run("Lib:AddAsset('cube',Asset.AssetType.kCubemap) cube=Cubemap.New('cube',0) faces={} "
        "for face=0,5 do faces[face]=new('face'..face,1,1,1,4,0,string.char(40*face+15,0,0,255)) "
        "assert(cube:SetFace(face,faces[face])) end "
        "mtl=material('mtl',shader('sha','uniform samplerCube SAMPLER0; uniform mediump vec3 way;"
        " void main() { gl_FragColor=textureCube(SAMPLER0,way); }'))"
        "mtl:AddSamplerSlot() assert(mtl:SetCubemap(0,cube)) assert(not cube:SetFace(6,nil)) assert(not cube:GetFace(-1))");
    auto look = [&](const char *way) {
        run(std::string("mtl:SetVariableVec3('way',Vec3:Set(") + way + "))");
        return draw();
    };
    EXPECT_EQ(look("1,0,0") + look("-1,0,0") + look("0,0,-1"), "0f0000"
                                                               "370000"
                                                               "d70000")
        << log();
    // A face that is made anew is to be seen at once.
    run("Texmap.SetData(faces[0].texmap,'\\1\\2\\3\\4',4) faces[0]:Update(true)");
    EXPECT_EQ(look("1,0,0"), "010203");
    EXPECT_EQ(run("result=faces[0].cubemap_count..faces[0].asset.links"), "11");
    run("cube:SetFace(0,faces[1]) result=0");
    EXPECT_EQ(
        run("result=faces[0].cubemap_count..faces[0].asset.links..faces[1].cubemap_count..faces[1].asset.links"),
        "0022");
    // What was asked for in vain elsewhere isn't taken for what a slot has lost.
    run("Lib:GetCubemap(99) mtl:AddSamplerSlot() mtl:SetTexture(1,faces[1]) Lib:GetTexture(98) mtl:SetCubemap(0,cube) "
        "Lib:Save()");
    std::string saved = read("mtl@" + std::to_string(LibGetMaterial("mtl")->asset->uid) + ".mtl");
    EXPECT_EQ(saved.find("(99)"), saved.npos) << saved;
    EXPECT_EQ(saved.find("(98)"), saved.npos) << saved;
    reopen();
    run("mtl=Lib:GetMaterial('mtl')");
    EXPECT_EQ(look("1,0,0") + look("-1,0,0"), "370000370000") << "one texture on two faces";
    run("cube=Lib:GetCubemap('cube') faces={[0]=Lib:GetTexture('face0')} mtl:RemoveSamplerSlot(1)");
    run("cube:SetFace(0,faces[0]) Lib:Save()");
    reopen();
    run("mtl=Lib:GetMaterial('mtl')");
    EXPECT_EQ(look("1,0,0") + look("-1,0,0"), "010203"
                                              "370000")
        << log();
    EXPECT_EQ(log().find("square"), std::string::npos) << log();
    run("cube=Lib:GetCubemap('cube') cube:SetFace(2,new('large',1,2,2,4,0,('x'):rep(16))) cube:Update(true)");
    EXPECT_NE(log().find("\"large\" can't be drawn: a cubemap's faces are square"), std::string::npos)
        << log();
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}
