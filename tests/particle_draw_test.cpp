#include "tests/particle_fixture.h"

#include "objs/object/tuvo_objecttext.h"
#include "objs/scene/tuvo_entity.h"
#include "objs/sensor/tuvo_sceneray.h"

// Particles in the middle of the view, drawn in the colour that they have.
struct ParticlePicture : ParticleDrawTest {
    ParticlePicture() {
        run(R"(
            pem = emitter('dots')
            mod, spawn = modifier(pem, 'kSpawn') fix(spawn.rate, 10) fix(spawn.lifetime, 9)
            psy = system(1) psy.object.renderlayer_mask = 1
            psy:SetMaterial(1, 0, paint('dots', 'color', [[uniform mat4 gfx_ModelViewProjectionMatrix;
                attribute vec3 POSITION; attribute vec4 COLOR0; attribute float POINTSIZE; varying vec4 color;
                void main() { color = COLOR0; gl_PointSize = POINTSIZE;
                              gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1.0); }]],
                'varying vec4 color;'))
            _, rgb = modifier(pem, 'kRGB', Vec3:Set(0, 1, 0)))");
    }
    std::string draw_frame() {
        pass(0.1f);
        return draw();
    }
};

TEST_F(ParticlePicture, SpritesHaveTheirSizeColourAndPlace) {
    EXPECT_EQ(draw_frame(), "..../.gg./.gg./....");
    run("_,size=modifier(pem,'kInitialSize',Vec2:Set(2,1)) fix(rgb.value,Vec3:Set(1,0,0)) pem:Stop() pem:Play()");
    EXPECT_EQ(draw_frame(), "..../rrrr/rrrr/....");
    run("_,turn=modifier(pem,'kInitialRotation',Vec3:Set(0,0,90)) psy:Stop() psy:Play()");
    EXPECT_EQ(draw_frame(), ".rr./.rr./.rr./.rr.");
    // Born in the world, or with the object.
    run("psy.object.location=Vec3:Set(.5,0,0) pem:SetParticleType(0,1)");
    EXPECT_EQ(draw_frame(), ".rr./.rr./.rr./.rr.");
    run("pem.localize=true");
    EXPECT_EQ(draw_frame(), "..rr/..rr/..rr/..rr");
    run("pem.visible=false");
    EXPECT_EQ(draw_frame(), "..../..../..../....");
}

// Two objects show one container, each at its own place.
TEST_F(ParticlePicture, InstancesShareTheirParticles) {
    run("psy.system_type=0 two=system(0,'two') two.object.renderlayer_mask=1 two:SetMaterial(1,0,psy:GetMaterial(1,0))"
        "psy.object.location=Vec3:Set(-.5,.5,0) two.object.location=Vec3:Set(.5,-.5,0) pem:SetParticleType(0,1)");
    draw_frame();
    EXPECT_EQ(draw_frame(), "gg../gg../..gg/..gg");
}

TEST_F(ParticlePicture, PointsAndTrails) {
    run("pem:SetParticleType(1,1) _,size=modifier(pem,'kInitialSize',Vec2:Set(30,1))");
    EXPECT_EQ(draw_frame(), "..../.gg./.gg./....");
    run("pem:SetParticleType(2,9) fix(size.value,Vec2:Set(1,1)) psy:Stop() psy:Play()"
        "modifier(pem,'kInitialVelocity',Vec3:Set(9,0,0)) psy.object.location=Vec3:Set(-1.5,0,0)");
    EXPECT_EQ(draw_frame(), "..../..../..../....");
    EXPECT_EQ(draw_frame(), "..../.gg./.gg./....");
}

// What emitters carry is a whole family of objects, and comes again with the next particle.
TEST_F(ParticlePicture, MatterCarriesObjects) {
    run("box=shape('box',0,0,red) leg=shape('leg',0,-.5,green)");
    draw();
    Object *box = SceneGetObject(*scene, "box");
    ObjectAttach(SceneGetObject(*scene, "leg"), box);
    run("Lib:AddAsset('thing',Asset.AssetType.kEntity) ent=Entity.New('thing')");
    LuaText text = {&LibGetEntity("thing")->object, {}};
    ObjectWriteLua(*box, fData | fRoot | fAttachments, &text);
    run("scn:RemoveObject(box.object,false) psy.object.location=Vec3:Set(.25,.25,0) pem:SetParticleType(3,1) pem:SetEmissionEntity(ent)"
        "fix(spawn.lifetime,.15) psy:SetParticleNetwork(pnt)");
    EXPECT_EQ(draw_frame(), "..../..r./..g./....");
    EXPECT_EQ(draw_frame(), "..../..r./..g./....");
}

TEST_F(ParticlePicture, RaysMeetTheBoxesOfEmitters) {
    run("two=emitter('two') modifier(two,'kSpawn') two.local_matrix=Mat4:Set(1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,-5,1)"
        "psy:SetParticleNetwork(pnt)");
    pass(0.1f);
    pass(0.1f);
    SceneRay ray = SceneRaycast3(scene, 1, {0, 0, -9}, {0, 0, 9}, 0x400, kHigh, false, "");
    EXPECT_TRUE(ray.hit);
    EXPECT_EQ(ray.part_index, 1);
    EXPECT_EQ(ray.primitive_index, -1);
    EXPECT_FLOAT_EQ(ray.hit_point.z, -5.5f);
}

// Saved and loaded again, an effect is what it was; and while something that it names is missing, it still
// names it.
TEST_F(ParticlePicture, SavedEffectsPlayAgain) {
    run(R"(
        Lib:AddAsset('path', Asset.AssetType.kTrack) trk = Track.New('path')
        Lib:AddAsset('thing', Asset.AssetType.kEntity) ent = Entity.New('thing')
        hull = emitter('hull') hull:SetEmissionType(6) hull:SetEmissionGeometry('square')
        wire = emitter('wire') wire:SetEmissionType(7) wire:SetEmissionTrack(trk, 1)
        wire:SetParticleType(3, 2) wire:SetEmissionEntity(ent))");
    const std::pair<const char *, AssetType> kFiles[] = {{"effect", AssetType::kParticleNetwork},
                                                         {"level", AssetType::kScene},
                                                         {"dots", AssetType::kMaterial},
                                                         {"dots", AssetType::kShader},
                                                         {"square", AssetType::kMesh},
                                                         {"path", AssetType::kTrack},
                                                         {"thing", AssetType::kEntity}};
    for (auto [name, type] : kFiles) EXPECT_TRUE(AssetSave(LibFindAsset(name, type))) << name;
    auto resave = [&] {
        load();
        std::string texts;
        for (int i : {0, 1}) {
            Asset *asset = lib_get_asset(kFiles[i].first, kFiles[i].second);
            EXPECT_TRUE(AssetSave(asset));
            texts += read(AssetFileName(*asset));
        }
        return texts;
    };
    std::string whole = resave();
    for (int i : {0, 2, 4, 5, 6}) {
        std::string file = AssetFileName(*LibFindAsset(kFiles[i].first, kFiles[i].second)),
                    content = read(file);
        std::filesystem::remove(file);
        load();
        Asset *asset = lib_get_asset("level", AssetType::kScene);
        EXPECT_TRUE(AssetSave(asset));
        if (i) resave();
        write(file, content);
        EXPECT_EQ(resave(), whole) << file;
    }
    ObjectSetBasis(camera->object, mat4_identity());
    EXPECT_EQ(draw_frame(), "..../.gg./.gg./....");
}

// Seen from the side, a sprite that doesn't turn to the camera is a line.
TEST_F(ParticlePicture, SpritesTurnToTheCamera) {
    run("pem:SetParticleType(0,1) eye.object.location=Vec3:Set(0,-.6,0) _,size=modifier(pem,'kInitialSize',Vec2:Set(1,2))");
    auto axes = [&](const std::string &code) {
        run(code);
        draw_frame();
        return run("m=psy:GetParticlesAt(0).world_matrix[1] result=('%.1g,%.1g,%.1g %.1g,%.1g,%.1g'):format("
                   "m.r0.x,m.r0.y,m.r0.z,m.r2.x,m.r2.y,m.r2.z)");
    };
    EXPECT_EQ(axes(""), "1,0,0 0,0,1");
    EXPECT_EQ(axes("mod=modifier(pem,'kLookAt')"), "1,0,0 0,-1,0");
    EXPECT_EQ(axes("eye.object.location=Vec3:Set(0,0,.6)"), "1,0,0 0,0,1");
    run("eye.object.location=Vec3:Set(0,-.6,0)");
    EXPECT_EQ(axes("mod.enabled=false mod,board=modifier(pem,'kBillboard') board.axis=0"), "0,0,-1 0,-1,0");
    EXPECT_EQ(axes("mod.enabled=false mod,align=modifier(pem,'kAlign') fix(align.direction,Vec3:Set(0,0,3))"),
              "1,0,-0 0,-1,0");
    // Without perspective they face the picture, wherever the camera stands, and turn with it.
    run("eye.lens_type=1 eye.object.location=Vec3:Set(.3,-.6,.8) eye.object.rotation=Vec4:Set(0,0,30,0)");
    EXPECT_EQ(axes("mod.enabled=false mod=modifier(pem,'kLookAt')"), "0.9,0.5,-0 0,0,1");
    // So does rain that is seen from above.
    run("mod.enabled=false modifier(pem,'kInitialVelocity',Vec3:Set(0,0,-1)) psy:Stop() psy:Play()");
    EXPECT_EQ(axes("modifier(pem,'kAlignToVelocity')"), "0.9,0.5,-0 0,0,1");
}

// The farthest is drawn first.
TEST_F(ParticlePicture, ParticlesAreSorted) {
    run("modifier(pem,'kSort') modifier(pem,'kInitialVelocity',Vec3:Set(0,0,-1)) eye.object.location=Vec3:Set(0,0,.5)");
    for (int i = 0; i < 4; ++i) draw_frame();
    auto *system = ObjectGetData<ParticleSystem>(SceneGetObject(*scene, "psy"));
    std::span live = ParticlesGetLive(*system->particles[0]);
    ASSERT_EQ(live.size(), 4u);
    EXPECT_TRUE(std::ranges::is_sorted(live, std::greater(), &LiveParticle::distance));
    EXPECT_GT(live[0].distance, live[3].distance);
}

TEST_F(ParticlePicture, NothingIsDrawnBeforeTheFirstIsBorn) {
    listen(&SceneGetObject(*scene, "psy")->handler, {kOnDraw});
    run("fix(spawn.rate,0)");
    draw_frame();
    EXPECT_EQ(take_heard(), "");
    run("fix(spawn.rate,10)");
    draw_frame();
    EXPECT_EQ(take_heard(), "Draw:psy ");
}

// It goes on before the picture is drawn.
TEST_F(ParticlePicture, ScriptsMayChangeTheSceneWhenAnEffectIsShownAgain) {
    draw_frame();
    run("psy.object.visible=false");
    pass(0.1f);
    listen(&global<ParticleEmitter>("pem")->handler, {kOnCreate});
    codes["Create"] = [] {
        run("for i=1,999 do scn:AddEmpty('new') end scn:RemoveObject(psy.object,false)");
    };
    run("psy.object.visible=true");
    EXPECT_EQ(draw_as_it_is(), "..../..../..../....");
    EXPECT_EQ(run("result=scn.object_count>999"), "true");
}

TEST_F(ParticlePicture, ToolsHaveHiddenEffectsPrepared) {
    static int updates;
    ListAdd(&global<ParticleEmitter>("pem")->handler.callbacks,
            new EventCallback{kOnUpdate, [] { ++updates; }});
    run("psy.object.location=Vec3:Set(50,0,0)");
    for (auto [flags, expected] : {std::pair(0, 0), {1, 0}, {16, 0}, {17, 1}, {2065, 1}}) {
        scene->debug_misc = flags;
        updates = 0;
        EXPECT_EQ(draw_frame(), "..../..../..../....");
        EXPECT_EQ(updates, expected) << flags;
    }
}
