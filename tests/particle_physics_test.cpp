#include "objs/object/tuvo_objecttext.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/physics/tuvo_world.h"
#include "objs/scene/tuvo_entity.h"
#include "tests/particle_fixture.h"
#include "tests/written.h"

// A particle that falls two units a second, from two above the floor.
struct ParticlePhysicsTest : ParticleTest {
    ParticlePhysicsTest() {
        ScriptPush(lvm->state, WorldNew());
        lua_setglobal(lvm->state, "wrl");
        run(R"(
            function box(name, place, size, mass)
                local obj = scn:AddObject(name, Object.ObjectType.kEmpty, 0)
                obj.visible = true
                obj.location = place
                obj:Update(false, false)
                local pob = obj:AddPhysics()
                pob.collisionlayer_mask, pob.collisionlayer_filter = 1, 1
                pob:AddCollider('box', 0).data.box.size = Vec3:Set(size, size, size)
                if mass then pob:AddRigidBody().mass = mass end
                pob:Build()
                wrl:AddPhysicObject(pob)
                return obj
            end
            box('floor', Vec3:Set(0, 0, -5), 5)
            pem = emitter('drops', 1)
            _, spawn = modifier(pem, 'kSpawn') fix(spawn.rate, 1000) fix(spawn.lifetime, 99)
            modifier(pem, 'kInitialVelocity', Vec3:Set(0, 0, -2))
            psy = system(1)
            psy.object.location = Vec3:Set(0, 0, 2)
            function start() psy:Stop() psy:Play() end)");
        pass(0.25f);
        run("start()");
    }
    ~ParticlePhysicsTest() override { WorldFree(); }

    // How high it is after each of so many steps.
    std::string fall(int steps, const std::string &particles = "psy:GetParticlesAt(0)") {
        std::string way;
        for (int i = 0; i < steps; ++i) {
            way += after(0.25f, "places(" + particles + ")");
            WorldUpdate(app_world);
        }
        return way;
    }
    Handler *handler() const { return &LibGetParticleNetwork("effect")->particleemitters[0]->handler; }
};

TEST_F(ParticlePhysicsTest, ParticlesBounce) {
    run("mod,data=modifier(pem,'kCollision') fix(data.restitution,1)");
    EXPECT_EQ(fall(5), "1.5 1 0.5 0.0799 0.58 ");
    run("start() fix(data.restitution,.01)");
    EXPECT_EQ(fall(5), "1.5 1 0.5 0.0799 0.0799 "); // too slow to go on
    run("start() data.destroy=1");
    EXPECT_EQ(fall(4), "1.5 1 0.5 0.5 ");
    EXPECT_EQ(run("spawn.rate.immutable.constant=0 result=psy:GetActiveParticleCount()"), "1");
    EXPECT_EQ(fall(1), "");
    // Those that live in the object's space meet the same floor.
    run("mine=psy psy=system(0,'own') psy.object.location=Vec3:Set(0,0,2) mine:SetParticleNetwork(nil) data.destroy=0 "
        "fix(data.restitution,1) fix(spawn.rate,1000)");
    pass(0.25f);
    run("start()");
    EXPECT_EQ(fall(4, "pem.particles"), "-0.5 -1 -1.5 -1.92 ");
}

TEST_F(ParticlePhysicsTest, ParticlesComeToRestInLongStepsToo) {
    run("modifier(pem,'kInitialForce',Vec3:Set(0,0,-8)) modifier(pem,'kCollisionCallback')"
        "mod,data=modifier(pem,'kCollision') fix(data.restitution,.2) start()");
    SceneListener::listen(handler(), {kOnContact});
    fall(20);
    EXPECT_EQ(take_heard(), "Contact "); // its only strike
    fall(5);
    EXPECT_EQ(take_heard(), "");
}

TEST_F(ParticlePhysicsTest, ParticlesFallDownWalls) {
    run("box('wall',Vec3:Set(5,0,0),4) modifier(pem,'kInitialForce',Vec3:Set(0,0,-8))"
        "fix(pem:GetParticleModifier('kInitialVelocity').data.initial_velocity.value,Vec3:Set(4,0,0))"
        "mod,data=modifier(pem,'kCollision') fix(data.restitution,.4) start()");
    fall(20);
    EXPECT_LT(std::stof(fall(1)), 0.1f);
}

// One that is fast isn't too fast.
TEST_F(ParticlePhysicsTest, FastParticlesMeetTheFloor) {
    run("mod,data=modifier(pem,'kCollision') fix(data.restitution,1) data.steps=0 "
        "fix(pem:GetParticleModifier('kInitialVelocity').data.initial_velocity.value,Vec3:Set(0,0,-40))");
    EXPECT_EQ(fall(2), "0.0799 10.1 ");
}

TEST_F(ParticlePhysicsTest, LayersLetParticlesPass) {
    run("layer,data=modifier(pem,'kCollisionLayer') data.mask=2 data.filter=2 modifier(pem,'kCollision')");
    EXPECT_EQ(fall(6), "1.5 1 0.5 0 -0.5 -1 ");
    run("start() pem:SetParticleModifierIndex(layer,9)"); // it counts for those behind it
    EXPECT_EQ(fall(3).substr(0, 7), "1.5 1 0");
}

TEST_F(ParticlePhysicsTest, ScriptsHearOfContacts) {
    run("mod,data=modifier(pem,'kCollision') fix(data.restitution,1)");
    SceneListener::listen(handler(), {kOnContact});
    std::string met;
    codes["Contact"] = [&] {
        const WorldContact &contact = app_event.contact;
        met = contact.physicobject1->object->name + std::to_string(int(contact.normal.z));
        EXPECT_TRUE(app_event.particles);
        EXPECT_NEAR(contact.point.z, 0, 1e-3f);
    };
    fall(4);
    EXPECT_EQ(take_heard(), "");
    run("start() call=modifier(pem,'kCollisionCallback') pem:SetParticleModifierIndex(call,0)");
    fall(4);
    EXPECT_EQ(take_heard(), "Contact ");
    EXPECT_EQ(met, "floor1");
    // They may remove all that plays.
    codes["Contact"] = [] { run("psy:SetParticleNetwork(nil) pnt:RemoveParticleEmitter(nil)"); };
    run("start()");
    pass(0.25f, 4);
    EXPECT_EQ(take_heard(), "Contact ");
}

TEST_F(ParticlePhysicsTest, ParticlesFollowTheBodiesThatTheyCarry) {
    run("box('ball',Vec3:Set(0,0,50),.25,1) Lib:AddAsset('thing',Asset.AssetType.kEntity) ent=Entity.New('thing')");
    LuaText text = {&LibGetEntity("thing")->object, {}};
    ObjectWriteLua(*SceneGetObject(*scene, "ball"), fData | fRoot | fPhysicsData, &text);
    run("scn:RemoveObject(scn:GetObject('ball'),false) pem:SetParticleType(3,1) pem:SetEmissionEntity(ent)"
        "fix(spawn.lifetime,1.1) modifier(pem,'kInitialRotation',Vec3:Set(0,0,90)) start()"
        "fix(pem:GetParticleModifier('kInitialVelocity').data.initial_velocity.value,Vec3:Set(1,0,0))");
    pass(0.25f);
    const Object *ball = scene->objects[scene->objects.count - 1];
    ASSERT_TRUE(ball->physicobject);
    EXPECT_TRUE(WorldHasPhysicObject(ball->physicobject));
    EXPECT_NEAR(ball->model_matrix.r3.z, 2, 1e-3f);
    for (int i = 0; i < 3; ++i) {
        WorldUpdate(app_world);
        pass(0.25f);
    }
    // It falls and lies on the floor, turned once.
    EXPECT_NEAR(ball->model_matrix.r3.z, 0.25f, 0.1f);
    EXPECT_NEAR(ball->model_matrix.r0.y, 1, 0.1f);
    EXPECT_GT(ball->model_matrix.r3.x, 0.4f);
    WorldUpdate(app_world);
    run("fix(spawn.rate,0)");
    pass(0.25f, 3);
    EXPECT_FALSE(WorldHasPhysicObject(ball->physicobject)); // it waits
    run("fix(spawn.rate,1000)");
    pass(0.25f);
    EXPECT_TRUE(WorldHasPhysicObject(ball->physicobject));
    EXPECT_NEAR(ball->model_matrix.r3.z, 2, 1e-3f);
    // So it does while its emitter is hidden; shown again it goes on from there.
    pass(0.25f);
    run("pem.visible=false z=places(psy:GetParticlesAt(0))");
    pass(0.25f, 2);
    EXPECT_FALSE(WorldHasPhysicObject(ball->physicobject));
    EXPECT_EQ(run("result=tostring(places(psy:GetParticlesAt(0))==z)"), "true");
    run("pem.visible=true");
    pass(0.25f);
    EXPECT_TRUE(WorldHasPhysicObject(ball->physicobject));
    // Without physics it goes the particle's way.
    WorldFree();
    pass(0.25f);
    EXPECT_EQ(run("result=places(psy:GetParticlesAt(0),'x')"), "0.25 ");
    EXPECT_EQ(ball->model_matrix.r3.x, 0.25f); // though nobody sees it
    EXPECT_NE(ball->acceleration.x, 0);        // from which its smoke follows
}
