#include "objs/physics/tuvo_worldsettings.h"
#include "tests/physics_fixture.h"

TEST_F(PhysicsTest, AWorldBeginsWithItsDefaults) {
    ScriptPush(lvm->state, app_world);
    lua_setglobal(lvm->state, "wrl");
    ExpectScripts({
        {"wrl.fps", "0"},
        {"wrl.deactivation_time", "2"},
        {"wrl.relative_contact_breaking_threshold", "true"},
        {"wrl.solver_mode", "261"},
        {"wrl.split_impulse", "false"},
        {"wrl.gravity.z < -9.8", "true"},
        {"wrl.continuous", "false"},
        {"wrl.collisionlayer_count", "0"},
        {"wrl.fps = 300 return wrl.fps", "44"},
        {"wrl.solver_mode = 128 return wrl.solver_mode", "389"},
        {"wrl.solver_mode = -128 return wrl.solver_mode", "261"},
        {"wrl.split_impulse = 0 return wrl.split_impulse", "false"},
        {"wrl.split_impulse = 2 return wrl.split_impulse", "true"},
        {"wrl.gravity.z = -5 return wrl.gravity.z", "-5"},
    });
}

TEST_F(PhysicsTest, CollisionLayersHandOutBits) {
    ScriptPush(lvm->state, app_world);
    lua_setglobal(lvm->state, "wrl");
    ExpectScripts({
        {"wrl:AddCollisionLayer('Ground@77', -1).cap", "1"},
        {"wrl:AddCollisionLayer('Walls', -1).cap", "2"},
        {"wrl:AddCollisionLayer('a', 8).cap", "8"},
        {"wrl:AddCollisionLayer('b', 8).cap", "4"},
        {"wrl:AddCollisionLayer('c', 0).cap", "16"},
        {"wrl:AddCollisionLayer('d', 6).cap", "6"},
        {"wrl:GetCollisionLayer(77).name", "Ground"},
        {"wrl:GetCollisionLayerAt(0).name = 'Walls' return wrl:GetCollisionLayerAt(0).name", "Walls0"},
        {"wrl:SetCollisionLayerIndex(wrl:GetCollisionLayer('Walls'), 0)", "true"},
        {"wrl:GetCollisionLayerAt(256).name", "Walls"},
        {"wrl:RemoveCollisionLayerAt(1)", "true"},
        {"wrl:RemoveCollisionLayerAt(-1) and wrl.collisionlayer_count", "0"},
    });
    for (int i = 0; i < 32; ++i) EXPECT_TRUE(WorldAddCollisionLayer(app_world, "", -1));
    EXPECT_FALSE(WorldAddCollisionLayer(app_world, "", -1));
}

TEST_F(PhysicsTest, AMakerGivesAnObjectItsBody) {
    ExpectScripts({
        {"obj = scn:AddObject('crate', Object.ObjectType.kEmpty, 0) return obj.physicobject", "nil"},
        {"obj:RemovePhysics()", "false"},
        {"pob = obj:AddPhysics() return pob == nil or obj:AddPhysics().object.name", "crate"},
        {"pob.friction", "0.5"},
        {"pob:IsStatic()", "true"},
        {"col = pob:AddCollider('Box@12', 0) return col.margin < 0.05 and col.data.sphere", "nil"},
        {"pob:GetCollider(12).name", "Box"},
        {"pob:AddCollider('Wheel12', 1).uid > 0", "true"},
        {"col.name = 'Wheel12' return col.name", "Wheel0"},
        {"col.data.box.size = Vec3:Set(1, 1, 1) return col.data.box.size.y", "1"},
        {"pob:GetColliderAt(256).uid", "12"},
        {"pob:RemoveColliderAt(1, true) and pob.collider_count", "1"},
        {"rbd = pob:AddRigidBody() return rbd.mass + rbd.form_factor > 1.39", "true"},
        {"rbd.force", "nil"},
        {"rbd:GetActivationState()", "2"},
        {"rbd.gravity.y = 3 return rbd.gravity.y", "3"},
        {"pob.collisionlayer_mask = 5 pob.collisionlayer_mask = -4 return pob.collisionlayer_mask", "1"},
        {"pob:Build() return rbd:GetActivationState()", "1"},
        {"rbd:ApplyForce(Vec3:Set(1, 2, 3), Vec3:Set(0, 0, 0)) return rbd.force.y", "2"},
        {"rbd.force.x = 5 return rbd.force.x + rbd.force.y * 100", "410"},
        {"rbd.linear_velocity.z = 3 return rbd.linear_velocity.z", "3"},
        {"way = rbd.linear_velocity rbd.linear_velocity = Vec3:Set(0, 1, 0) return way.z", "0"},
        {"way.x = 5 return rbd.linear_velocity.x + rbd.linear_velocity.y", "6"},
        {"rbd:DisableDeactivation() rbd:Activate(false) return rbd:GetActivationState()", "4"},
        {"rbd:Activate(true) return rbd:GetActivationState()", "1"},
        {"rbd:Activate(0) return rbd.kinematic", "false"},
        {"rbd.kinematic = true return pob:IsKinematic() and rbd.mass", "1"},
        {"obj:RemovePhysics() and obj.physicobject", "nil"},
        {"return (pcall(function() return way.x end))", "false"},
    });
}

// Without waiting for an update of what was just placed, as scripts do that make a car or a shot.
TEST_F(PhysicsTest, BodiesBeginWhereTheirObjectsWerePut) {
    ScriptPush(lvm->state, app_world);
    lua_setglobal(lvm->state, "wrl");
    EXPECT_EQ(run(R"(
        function put(name, root, x, mass)
            local object = scn:GetObject(name) or scn:AddEmpty(name)
            if root then object:Attach(root, nil) end
            object.visible, object.location = true, Vec3:Set(x, 0, 0)
            return object
        end
        function give_body(object, mass)
            local body = object:AddPhysics()
            body:AddCollider('ball', 1).data.sphere.radius = 0.3
            if mass then body:AddRigidBody().mass = mass end
            body:Build()
            wrl:AddPhysicObject(body)
        end
        car, old = put('car', nil, 50), put('old', nil, 9)
        give_body(put('wheel', car, 2), 1)
        give_body(put('bumper', car, 4))
        return 'done')"),
              "done");
    Object *old = SceneGetObject(scene, "old");
    step(0.1f);
    auto x_of = [&](const char *name) { return SceneGetObject(scene, name)->model_matrix.r3.x; };
    EXPECT_EQ(x_of("wheel"), 52);
    EXPECT_EQ(x_of("bumper"), 54);
    EXPECT_EQ(
        run("put('old', nil, 20).scale = Vec3:Set(2, 2, 2) give_body(old, 1)"
            " car.location = Vec3:Set(60, 0, 0) hat = put('hat', nil, 7) hat:Attach(car, nil) return 'done'"),
        "done");
    step(0.1f);
    EXPECT_EQ(x_of("old"), 20);
    EXPECT_EQ(old->transform.scale.x, 2);
    EXPECT_NEAR(x_of("wheel"), 52, 0.01f) << "goes its own way";
    EXPECT_EQ(x_of("bumper"), 64);
}

// What hangs from something is seen where a constraint shows it, and still hangs where it was put.
TEST_F(PhysicsTest, BodiesLeaveTheirObjectsBesideTheirConstraints) {
    EXPECT_EQ(run(R"(
        cart = scn:AddEmpty('cart')
        lamp = cart:AddEmpty('lamp')
        cart.visible, lamp.visible = true, true
        body = lamp:AddPhysics()
        body:AddCollider('ball', 1)
        body:Build()
        shift = lamp:AddConstraint('shift', Constraint.ConstraintType.kOffsetLocation)
        shift.enabled, shift.data.offset_location.offset = true, Vec3:Set(0, 0, 1)
        return 'done')"),
              "done");
    for (const char *change : {"", "body:AddRigidBody().kinematic = true "}) {
        for (int i = 0; i < 3; ++i) {
            step(0.02f);
            EXPECT_EQ(run(std::string(change) + "lamp.location.x = 5 return lamp.location.z"), "0") << change;
        }
        EXPECT_EQ(run("return lamp.model_matrix.r3.z"), "1") << change;
    }
    // Constraints may work after physics. Who builds a free body anew leaves it where it is, not where they
    // show its object.
    ScriptPush(lvm->state, app_world);
    lua_setglobal(lvm->state, "wrl");
    EXPECT_EQ(
        run("wrl.gravity.z, shift.flags = 0, 5 body.rigidbody.kinematic = false body:Build() wrl:AddPhysicObject(body)"
            " return 'done'"),
        "done");
    for (int i = 0; i < 3; ++i) {
        step(0.02f);
        EXPECT_EQ(run("body:Build() return lamp.model_matrix.r3.z - body.initial_transform.r3.z"), "1");
    }
}

// A hero whom the App's script or his own turns in every frame walks on as fast as others, however short the
// frames are.
TEST_F(PhysicsTest, BodiesGoOnWithWhatAScriptLeavesAlone) {
    WorldSetGravity(app_world, {});
    auto add_moving = [&](const char *name, float x) {
        Object *object = add_box(name, {x, 0, 0}, {1, 1, 1}, 1);
        RigidBodySetLinearVelocity(object->physicobject->rigidbody, {0, 3, 0});
        RigidBodySetAngularVelocity(object->physicobject->rigidbody, {0, 0, 1});
        return object;
    };
    Object *free = add_moving("free", 0);
    const char *changes[] = {"rotation.z = time", "rotation = Vec4:Set(0, 0, time, 0)", "location.z = 0",
                             "scale.x = 1 + time"};
    for (std::string change : changes) {
        Object *objects[] = {add_moving("app's", 9), add_moving("own", 18)};
        vec3 start = free->transform.location;
        float turned = free->transform.rotation.z;
        for (int frame = 1; frame < 48; ++frame) {
            std::string code = "time = " + std::to_string(frame) + " / 240 scn:GetObject(name)." + change;
            app_run.stats.app_time += 1 / 240.0f;
            WorldUpdate(app_world);
            run("name = \"app's\" " + code + " return 0");
            UpdatePass().update(scene.objects);
            run("name = 'own' " + code + " return 0");
        }
        for (Object *object : objects) {
            EXPECT_NEAR(object->transform.location.y, free->transform.location.y - start.y, 0.06f) << change;
            bool is_turned = change[0] == 'r';
            float angle = is_turned ? 47 / 240.0f : free->transform.rotation.z - turned;
            EXPECT_NEAR(object->transform.rotation.z, angle, 1) << change;
            ObjectFree(object);
        }
    }
}

TEST_F(PhysicsTest, ChangesBetweenTwoUpdatesAddUp) {
    WorldSetGravity(app_world, {});
    Object *crate = add_box("crate", {}, {1, 1, 1}, 1);
    run("crate = scn:GetObject('crate') return 0");
    auto change = [&](const char *changes) {
        RigidBodySetLinearVelocity(crate->physicobject->rigidbody, {0, 0, 1});
        app_run.stats.app_time += 0.1f;
        WorldUpdate(app_world);
        run(std::string(changes) + " return 0");
    };
    {
        TransformPass pass; // as by an action
        change("crate.location.x = 5 crate.location.y = 6 crate.rotation.z = 30");
    }
    AnmProcessQueue();
    EXPECT_EQ(crate->transform.location.x, 5);
    EXPECT_EQ(crate->transform.location.y, 6);
    EXPECT_NEAR(crate->transform.location.z, 0.1f, 0.01f);
    change("crate.basis_matrix = Mat4:Set(1,0,0,0, 0,1,0,0, 0,0,1,0, 7,8,9,1) crate.location.z = 10");
    EXPECT_EQ(crate->transform.location.x, 7);
    EXPECT_EQ(crate->transform.location.y, 8);
    EXPECT_EQ(crate->transform.location.z, 10);
    for (const char *turn :
         {"crate.scale.x = -1", "crate.rotation.z = 30", "crate.rotation = Vec4:Set(0, 0, 40, 0)"})
        change(turn);
    EXPECT_NEAR(crate->transform.basis_matrix.r2.z, 1, 1e-5f); // mirrored he stands upright, too
}

TEST_F(PhysicsTest, SavedSettingsMakeTheWorldAgain) {
    auto take = [] {
        ScriptPush(lvm->state, app_world);
        lua_setglobal(lvm->state, "wrl");
    };
    auto write = [] {
        ScratchStream stream;
        LuaText text = {&stream, {}};
        ScriptSave(&text, "wrl", app_world);
        return std::string(StreamView(stream));
    };
    take();
    std::string plain = write();
    EXPECT_NE(plain.find("wrl.solver_mode=261\n"), plain.npos);
    EXPECT_NE(plain.find("wrl.gravity=Vec3:Set(-0.000000,-0.000000,-9.806650)\n"), plain.npos);
    run("wrl.solver_mode = 0 wrl.solver_mode = 4 wrl.fps = 50 wrl.tau = .5 wrl.continuous = true"
        " wrl.gravity = Vec3:Set(0, 0, -1.62) wrl.water_offset = 2 wrl:AddCollisionLayer('Ground@77', -1)"
        " wrl:AddCollisionLayer('Walls@78', 64) return 1");
    std::string text = write();
    WorldFree();
    WorldNew();
    take();
    EXPECT_EQ(run(text + "return 'done'"), "done");
    EXPECT_EQ(write(), text);
}
