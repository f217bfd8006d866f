#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_world.h"
#include "tests/particle_fixture.h"
#include "tests/written.h"

// An effect that raises every event which particles raise: they are born, fall on a floor and end.
struct ParticleEventTest : ParticleDrawTest {
    ParticleEventTest() {
        WorldNew();
        PhysicObject *floor = ObjectAddPhysics(SceneAddObject(scene, "floor", ObjectType::kEmpty, 0));
        floor->collisionlayer_mask = floor->collisionlayer_filter = 1;
        PhysicObjectAddCollider(floor, "box", kBox)->data.box.size = {5, 5, 0.5f};
        PhysicObjectBuild(floor);
        WorldAddPhysicObject(app_world, floor);
        run(R"(
            Lib:AddAsset('other', Asset.AssetType.kParticleNetwork) other = ParticleNetwork.New('other')
            Lib:AddAsset('stone', Asset.AssetType.kEntity) stone = Entity.New('stone')
            Lib:AddAsset('moss', Asset.AssetType.kEntity) moss = Entity.New('moss')
            local text = [[local obj=scn:AddEmpty("stone@10") obj.visible=true obj.selected=true
                scn:AddEmpty("moss@11"):Attach(obj,nil)]]
            for _, ent in ipairs{stone, moss} do Stream.SetData(ent.object, text, #text) end
            function play(kind, type)
                pnt:RemoveParticleEmitter(nil)
                pem = emitter('drops', 20) pem:SetParticleType(type, 20) pem:SetEmissionEntity(stone)
                pem.local_matrix = Mat4:Set(1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,1,1)
                _, spawn = modifier(pem, 'kSpawn') fix(spawn.rate, 30) fix(spawn.lifetime, .15)
                modifier(pem, 'kInitialVelocity', Vec3:Set(0, 0, -9))
                for _, name in ipairs{'kCollisionCallback', 'kCollision', 'kRGB', 'kAnimation', 'kNoise', 'kSort'} do
                    modifier(pem, name)
                end
                psy = system(kind) psy.object.renderlayer_mask = 1 psy:SetMaterial(1, 0, red)
            end
            function playing() return psy.particlenetwork:GetParticleEmitterAt(0) end)");
        SceneListener::listen(&scene->handler, {kOnAdd, kOnRemove});
    }
    ~ParticleEventTest() override { WorldFree(); }

    void frame() {
        pass(0.1f);
        WorldUpdate(app_world);
        draw();
    }
};

// Whatever a script does when it hears of particles, the game goes on, and so do other effects.
TEST_F(ParticleEventTest, ScriptsMayChangeEverythingInEveryEvent) {
    static constexpr const char *kChanges[] = {
        "psy:SetParticleNetwork(nil)",
        "psy:SetParticleNetwork(other)",
        "psy.system_type=(psy.system_type+1)%3",
        "psy.particlenetwork:RemoveParticleEmitter(nil)",
        "psy.particlenetwork:RemoveParticleEmitter(nil) psy:Update()",
        "playing():RemoveParticleModifier(nil)",
        "playing():SetParticleType(playing().particles.type,500)",
        "playing():SetParticleType(playing().particles.type,1)",
        "playing():SetParticleType(2,9) playing():SetEmissionType(9)",
        "playing():SetParticleType(3,9) playing():SetEmissionEntity(moss)",
        "playing():SetEmissionEntity(nil)",
        "playing():GetParticleModifier('kAnimation').data.animation.layer_index=2",
        "for i=10,78 do playing():AddParticleModifier('new',i).enabled=true end",
        "psy:Stop() psy:Play() psy:Update()",
        "scn:RemoveObject(psy.object,true)",
    };
    size_t objects = scene->objects.count;
    for (const char *event : {"Create", "Destroy", "Contact", "Update", "Add", "Remove"}) {
        bool is_of_scene = event[0] == 'A' || event[0] == 'R';
        for (const char *change : kChanges) {
            for (int kind = is_of_scene; kind < 3; ++kind) {
                SCOPED_TRACE(std::string(event) + ": " + change + " in a system of the type " +
                             std::to_string(kind));
                run("play(" + std::to_string(kind) + (is_of_scene ? ",3)" : ",0)"));
                ParticleNetwork *network = global<ParticleSystem>("psy")->copy;
                if (!network) network = LibGetParticleNetwork("effect");
                SceneListener::listen(&network->particleemitters[0]->handler,
                                      {kOnCreate, kOnDestroy, kOnContact, kOnUpdate});
                int count = 0;
                codes[event] = [&] {
                    if (!count && !is_of_scene) {
                        EXPECT_EQ(+app_event.object, global<ParticleSystem>("psy")->object);
                    }
                    if (++count < 4) run("pcall(function() " + std::string(change) + " end)");
                };
                for (int i = 0; i < 5; ++i) frame();
                run("pcall(function() scn:RemoveObject(psy.object,false) end)");
                frame();
                EXPECT_GT(count, 0);
                codes.clear();
                frame();
                EXPECT_EQ(scene->objects.count, objects); // nothing that particles carried is left
            }
        }
    }
}

// What particles carry is theirs. It comes and goes with them, whatever scripts did to it.
TEST_F(ParticleEventTest, StonesBelongToTheirParticles) {
    run("play(1,3) pem:SetParticleType(3,2) function stones(visit) local count=0 for i=0,scn.object_count-1 do "
        "local obj=scn:GetObjectAt(i) if obj.name=='stone' and obj.visible then count=count+1 visit(obj) end end "
        "return count end");
    frame();
    EXPECT_EQ(run("result=stones(function(obj) obj.visible=false end)"), "2");
    EXPECT_EQ(run("result=tostring(scn:GetObject('stone'))..tostring(scn:GetObject('moss'))"), "nilnil");
    frame();
    EXPECT_EQ(run("result=stones(print)"), "0");
    frame();
    frame();
    EXPECT_EQ(run("result=stones(print)"), "2"); // the next ones
    for (std::string owner : {"pem", "psy.object"}) {
        run(owner + ".visible=false");
        frame();
        EXPECT_EQ(run("result=stones(print)"), "0") << owner;
        run(owner + ".visible=true");
        frame();
        EXPECT_EQ(run("result=stones(print)"), "2") << owner;
    }
    EXPECT_EQ(run("stones(function(obj) result=tostring(obj.selected) end)"), "false");
    run("modifier(pem,'kInitialScale',Vec3:Set(3,3,3)) fix(spawn.lifetime,9) psy:Stop() psy:Play()");
    frame();
    frame();
    EXPECT_EQ(run("result=pem.max.x"), "3");
    run("modifier(pem,'kInitialLifetime') psy:Stop() psy:Play()");
    frame();
    EXPECT_EQ(run("result=stones(print)"), "0");

    // Only such emitters take one when they are loaded.
    run("pem:SetParticleType(0,20)");
    std::string text = WrittenText(ParticleEmitterWriteLua, global<ParticleEmitter>("pem"));
    EXPECT_THAT(text, testing::Not(testing::HasSubstr("SetEmissionEntity")));
}

// Particles would ask for their stones in every frame.
TEST_F(ParticleEventTest, AnEntityWithAMistakeIsToldOnce) {
    run("play(1,3) local text='_G.tries=(tries or 0)+1 scn:Add()' Stream.SetData(stone.object,text,#text)");
    for (int i = 0; i < 9; ++i) frame();
    EXPECT_EQ(run("result=tries"), "1");
    run("local text='scn:AddEmpty(\"stone@10\")' Stream.SetData(stone.object,text,#text) psy:Stop() psy:Play()");
    frame();
    EXPECT_EQ(run("result=scn:GetObjectAt(scn.object_count-1).name"), "stone");
}

// A bomb whose fuse is the effect that throws bombs.
TEST_F(ParticleEventTest, EffectsDontThrowThemselvesWithoutEnd) {
    run("play(1,3) local text='scn:AddEmpty(\"stone@10\") local psy=scn:AddParticleSystem(\"fuse@12\",1) "
        "psy:SetParticleNetwork(pnt) psy.object.visible=true psy.object:Update(true,true)' "
        "Stream.SetData(stone.object,text,#text) pem:SetParticleType(3,3) fix(spawn.lifetime,99)");
    size_t objects = scene->objects.count;
    for (int i = 0; i < 5; ++i) frame();
    EXPECT_EQ(scene->objects.count, objects + 3 * 2);
}
