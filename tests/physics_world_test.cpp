#include "objs/base/tuvo_scope.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_worldevents.h"
#include "objs/physics/tuvo_worldray.h"
#include "objs/physics/tuvo_worldsettings.h"
#include "tests/physics_fixture.h"

// However busy the machine is, no test lets go of time.
static const bool has_time = [] {
    world_watch = [] { return uint32_t(0); };
    return true;
}();

static float height(const Object *object) { return object->model_matrix.r3.z; }

TEST_F(PhysicsTest, ScriptsMayEndWhatTheyHearOf) {
    Object *floor = add_box("floor", {0, 0, -1}, {10, 10, 1}, 0);
    Object *box = add_box("box", {0, 0, 1.1f}, {1, 1, 1}, 1);
    add_box("other", {3, 0, 1.1f}, {1, 1, 1}, 1);
    PhysicObjectSetMaterialCallback(box->physicobject, true);
    listen_to(box, {kOnCollide});
    scripts[kOnCollide] = "refused = this:RemovePhysics() scn:RemoveObject(this, false)";
    step(0.3f);
    EXPECT_EQ(run("tostring(refused)"), "false"); // while its own contact is told

    listen_to(floor, {kOnOverlap});
    scripts[kOnOverlap] = "this:Detach()";
    floor->handler.callbacks[0]->function = [] {
        ObjectFree(app_event.object);
        WorldFree();
    };
    app_run.stats.app_time += 1;
    WorldUpdate(app_world);
    EXPECT_FALSE(app_world);
    WorldNew();
    step(1);
}

TEST_F(PhysicsTest, ShapesHaveTheirOwnersScale) {
    add_box("floor", {0, 0, -1}, {20, 20, 1}, 0);
    struct {
        vec3 scale;
        float rests_at;
    } cases[] = {{{2, 2, 2}, 2}, {{1, 1, 3}, 3}, {{-1, 1, 0.5f}, 0.5f}, {{1, 1, 0}, 0}};
    float x = -10;
    for (auto [scale, rests_at] : cases) {
        Object *box = add_box("box", {x += 5, 0, 4}, {1, 1, 1}, 1);
        mat4 place = mat4_set_loc(mat4_identity(), {x, 0, 4});
        PhysicObjectSetTransform(box->physicobject, mat4_scale(place, scale.x, scale.y, scale.z), false);
        step(3);
        EXPECT_NEAR(height(box), rests_at, 0.06f) << scale.x << ' ' << scale.z;
        EXPECT_NEAR(std::fabs(box->transform.scale.z), scale.z, 0.001f);
        PhysicObjectBuild(box->physicobject);
        step(1);
        EXPECT_NEAR(height(box), rests_at, 0.06f);
    }
}

// Each box sleeps on a table of its own, two metres high, until something happens to that.
TEST_F(PhysicsTest, WhoRestsNoticesWhatChanges) {
    struct {
        const char *what;
        void (*change)(Object *table);
        float rests_at; // the box, then
    } cases[] = {
        {"nothing", [](Object *) {}, 3},
        {"moved away",
         [](Object *table) {
             move(table, {0, 50, 1});
         },
         1},
        {"lifted a little",
         [](Object *table) {
             move(table, {table->transform.location.x, 0, 1.1f});
         },
         3.1f},
        {"flattened",
         [](Object *table) {
             table->transform.scale.z = 0.5f;
             ObjectUpdateBasis(table);
         },
         2.5f},
        {"smaller",
         [](Object *table) {
             Collider *collider = table->physicobject->colliders[0];
             collider->data.box.size.z = 0.5f;
             ColliderUpdate(collider);
         },
         2.5f},
        {"without its collider",
         [](Object *table) { PhysicObjectRemoveCollider(table->physicobject, nullptr, true); }, 1},
        {"in another layer",
         [](Object *table) {
             table->physicobject->collisionlayer_mask = 2;
             WorldNoteChange(table->physicobject);
         },
         1},
        {"a ghost",
         [](Object *table) {
             table->physicobject->rigidbody->flags |= kRigidBodyNoResponse;
             RigidBodyApplySettings(table->physicobject->rigidbody);
         },
         1},
        {"out of the World", [](Object *table) { WorldRemovePhysicObject(app_world, table->physicobject); },
         1},
        {"free to fall", [](Object *table) { RigidBodySetMass(table->physicobject->rigidbody, 1, 0.4f); }, 3},
    };
    add_box("floor", {0, 0, -1}, {100, 100, 1}, 0);
    std::vector<Object *> tables, boxes;
    for (float x = 0; auto &each : cases) {
        tables.push_back(add_box(each.what, {x, 0, 1}, {1, 1, 1}, 0));
        PhysicObjectAddRigidBody(tables.back()->physicobject)->mass = 0;
        PhysicObjectBuild(tables.back()->physicobject);
        boxes.push_back(add_box("box", {x, 0, 3}, {1, 1, 1}, 1));
        x += 5;
    }
    step(6);
    for (Object *box : boxes) EXPECT_EQ(PhysicObjectGetActivationState(box->physicobject), kDeactivated);
    for (size_t i = 0; i < std::size(cases); ++i) cases[i].change(tables[i]);
    for (int i = 0; i < 200; ++i) step(0.02f);
    EXPECT_EQ(PhysicObjectGetActivationState(boxes[0]->physicobject), kDeactivated);
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_NEAR(height(boxes[i]), cases[i].rests_at, 0.05f) << cases[i].what;

    WorldSetGravity(app_world, {0, 0, 1});
    step(2);
    for (Object *box : boxes) EXPECT_GT(height(box), 2.5f);
}

TEST_F(PhysicsTest, WhatWasAsleepFromTheStartFallsOnceItsSupportHasGone) {
    Object *support = add_box("support", {}, {1, 1, 1}, 0),
           *crate = add_box("crate", {0, 0, 2}, {1, 1, 1}, 1);
    RigidBodySetActivationState(crate->physicobject->rigidbody, kDeactivated);
    PhysicObjectSetMaterialCallback(crate->physicobject, true);
    listen_to(crate, {kOnContact});
    step(0.1f);
    EXPECT_EQ(heard, "");
    EXPECT_EQ(PhysicObjectGetActivationState(crate->physicobject), kDeactivated);
    move(support, {9, 0, 0});
    step(1);
    step(1);
    EXPECT_LT(height(crate), -1);
}

// A breakable wall would fall to pieces if all settings woke them.
TEST_F(PhysicsTest, SettingsWakeOnlyWhomTheySetFree) {
    WorldSetGravity(app_world, {-2, 0, -9.8f}); // a slope
    add_box("floor", {0, 0, -1}, {100, 100, 1}, 0);
    Object *crate = add_box("crate", {0, 0, 1}, {1, 1, 1}, 1),
           *sled = add_box("sled", {0, 9, 1}, {1, 1, 1}, 1),
           *held = add_box("held", {0, 20, 9}, {1, 1, 1}, 1),
           *cart = add_box("cart", {0, 30, 1}, {1, 1, 1}, 1);
    cart->physicobject->friction = 0.1f;
    PhysicObjectApplySurface(cart->physicobject);
    auto set = [](Object *object, auto RigidBody::*setting, auto value) {
        object->physicobject->rigidbody->*setting = value;
        RigidBodyApplySettings(object->physicobject->rigidbody);
    };
    set(held, &RigidBody::linear_damping, 1.0f);
    set(cart, &RigidBody::linear_damping, 0.95f); // a brake
    for (int i = 0; i < 300; ++i) step(0.02f);
    float stays = height(held);
    set(crate, &RigidBody::linear_damping, 0.5f);
    set(sled, &RigidBody::anisotropic_friction, vec3{0, 1, 1});
    set(held, &RigidBody::linear_damping, 0.0f);
    float braked = mat4_get_loc(cart->model_matrix).x;
    set(cart, &RigidBody::linear_damping, 0.0f);
    for (int i = 0; i < 50; ++i) step(0.02f);
    EXPECT_EQ(PhysicObjectGetActivationState(crate->physicobject), kDeactivated);
    EXPECT_LT(mat4_get_loc(sled->model_matrix).x, -0.5f);
    EXPECT_LT(height(held), stays - 2);
    EXPECT_LT(mat4_get_loc(cart->model_matrix).x, braked - 0.3f);

    WorldSetGravity(app_world, {0, 0, -0.3f}); // in which he falls asleep before he is fast
    Object *feather = add_box("feather", {0, 30, 50}, {1, 1, 1}, 1);
    for (int i = 0; i < 200; ++i) step(0.02f);
    EXPECT_EQ(PhysicObjectGetActivationState(feather->physicobject), kDeactivated);
    set(feather, &RigidBody::linear_sleeping_threshold, 0.0f);
    for (int i = 0; i < 200; ++i) step(0.02f);
    EXPECT_LT(height(feather), 48);
}

TEST_F(PhysicsTest, AKinematicBodyIsPushedAndABodyThatCeasesToMoveStays) {
    Object *lift = add_box("lift", {0, 0, -1}, {5, 5, 1}, 1);
    RigidBody *rigidbody = lift->physicobject->rigidbody;
    RigidBodySetKinematic(rigidbody, true);
    Object *box = add_box("box", {0, 0, 1}, {1, 1, 1}, 1);
    WorldSetContinuous(app_world, true); // then what it carries knows how fast it is
    float place = -1;
    for (int i = 0; i < 60; ++i) {
        float frame = i % 20 == 19 ? 0.1f : 1 / 60.0f; // a long one now and then
        move(lift, {0, 0, place += 2 * frame});
        step(frame);
        EXPECT_NEAR(height(box), height(lift) + 2, 0.05f) << i;
    }
    EXPECT_EQ(RigidBodyGetActivationState(rigidbody), kActive);
    RigidBodySetKinematic(rigidbody, false);
    step(1);
    EXPECT_LT(height(lift), 1);
    RigidBodySetMass(rigidbody, 0, 0.4f);
    float stays = height(lift);
    step(1);
    EXPECT_EQ(height(lift), stays);
}

TEST_F(PhysicsTest, ALiftKeepsItsPassengersWhenItStopsAndPlatformsPutBackStrikeNobodyBeyond) {
    WorldSetContinuous(app_world, true);
    Object *lift = add_box("lift", {}, {2, 2, 0.1f}, 1),
           *lower = add_box("lower", {0, 0, 0.6f}, {0.5f, 0.5f, 0.5f}, 1),
           *upper = add_box("upper", {0, 0, 1.6f}, {0.5f, 0.5f, 0.5f}, 1);
    RigidBodySetKinematic(lift->physicobject->rigidbody, true);
    for (int i = 1; i <= 60; ++i) {
        move(lift, {0, 0, -0.05f * i});
        step(1 / 60.0f);
    }
    step(0.3f); // as when something loads
    step(1);
    EXPECT_NEAR(height(lower), height(lift) + 0.6f, 0.05f);
    EXPECT_NEAR(height(upper), height(lift) + 1.6f, 0.05f);

    Object *platform = add_box("platform", {50, 0, 10}, {5, 5, 0.2f}, 1);
    add_box("ground", {50, 0, -6.5f}, {5, 5, 0.5f}, 0);
    Object *crate = add_box("crate", {50, 0, -5.5f}, {0.5f, 0.5f, 0.5f}, 1);
    RigidBodySetKinematic(platform->physicobject->rigidbody, true);
    for (auto [place, frame] : {std::pair(0, 1 / 30.0f), {-3, 0.1f}}) {
        step(1);
        move(platform, {50, 0, float(place)});
        for (int i = 0; i < 9; ++i) {
            step(frame);
            EXPECT_NEAR(height(crate), -5.5f, 0.05f) << place << ' ' << i;
        }
    }
}

TEST_F(PhysicsTest, ALiftThatIsHiddenForAWhileKeepsItsPassengers) {
    WorldSetContinuous(app_world, true);
    Object *lift = add_box("lift", {}, {2, 2, 0.1f}, 1), *cage = add("cage"),
           *seat = add_box("seat", {9, 0, 0}, {2, 2, 0.1f}, 1),
           *crate = add_box("crate", {0, 0, 0.6f}, {0.5f, 0.5f, 0.5f}, 1),
           *guest = add_box("guest", {9, 0, 0.6f}, {0.5f, 0.5f, 0.5f}, 1);
    ObjectAttach(seat, cage);
    for (Object *object : {lift, seat}) RigidBodySetKinematic(object->physicobject->rigidbody, true);
    for (int i = 1; i <= 180; ++i) {
        for (Object *object : {lift, cage}) {
            if (i % 60 == 0) object->flags ^= kObjectVisible;
            move(object, {0, 0, 0.02f * i});
        }
        step(1 / 60.0f);
    }
    EXPECT_NEAR(height(crate), height(lift) + 0.6f, 0.1f);
    EXPECT_NEAR(height(guest), height(seat) + 0.6f, 0.1f);

    // A script may carry the body of a hidden one itself.
    PhysicObjectPut(lift->physicobject, mat4_set_loc(mat4_identity(), {0, 0, 20}), false);
    step(1 / 60.0f);
    EXPECT_EQ(WorldSingleRaycast(app_world, {1, 1, 30}, {1, 1, 15}, 1, 1, false).hit_count, 1);
    move(lift, {0, 0, 40}); // and go on with it
    step(1 / 60.0f);
    EXPECT_EQ(WorldSingleRaycast(app_world, {1, 1, 50}, {1, 1, 35}, 1, 1, false).hit_count, 1);

    scene_release_object(crate); // as when the last event of an object ends its scene
    RigidBodySetKinematic(crate->physicobject->rigidbody, true);
    step(1 / 60.0f);
    ObjectFree(crate);
}

TEST_F(PhysicsTest, WhatStandsOnAPlatformKeepsItsPlaceThereThoughAFrameTakesLong) {
    WorldSetContinuous(app_world, true);
    for (vec3 speed : {vec3{1, 0, 0}, {0, 0, 3}, {0, 0, -3}}) {
        Object *platform = add_box("platform", {}, {6, 6, 0.1f}, 1),
               *crate = add_box("crate", {0, 0, 0.6f}, {0.5f, 0.5f, 0.5f}, 1);
        RigidBodySetKinematic(platform->physicobject->rigidbody, true);
        step(1);
        vec3 place;
        for (int i = 1; i <= 60; ++i) {
            float frame = i % 20 ? 1 / 60.0f : 0.3f;
            move(platform, place = place + speed * frame);
            ObjectUpdate(platform, true); // the World hears of it in the same frame
            step(frame);
        }
        step(1);
        vec3 away = mat4_get_loc(crate->model_matrix) - place;
        EXPECT_LT(VecDistance(away, {0, 0, 0.6f}), 0.2f) << speed.x << ' ' << speed.z;
        ObjectFree(platform);
        ObjectFree(crate);
    }
}

TEST_F(PhysicsTest, WhatAPlatformOnlyPullsOrPassesStaysWhereItLies) {
    WorldSetContinuous(app_world, true);
    add_box("shelf", {9, 0, 1}, {2, 2, 1}, 0);
    Object *ground = add_box("ground", {0, 0, -1}, {20, 20, 1}, 0),
           *player = add_box("player", {0, 0, 1.1f}, {0.5f, 0.5f, 1}, 1),
           *zone = add_box("zone", {9, 0, 1.1f}, {1, 1, 1}, 1),
           *axle = add_box("axle", {3, 0, 0.5f}, {1, 1, 0.5f}, 1),
           *cart = add_box("cart", {3, 0, 1.2f}, {1, 1, 0.1f}, 1),
           *crate = add_box("crate", {9, 0, 2.5f}, {0.5f, 0.5f, 0.5f}, 1);
    for (Object *moved : {player, zone}) RigidBodySetKinematic(moved->physicobject->rigidbody, true);
    zone->physicobject->rigidbody->flags |= kRigidBodyNoResponse;
    RigidBodyApplySettings(zone->physicobject->rigidbody);
    auto tie = [](Object *a, Object *b, vec3 pivot) {
        auto *rope =
            static_cast<BallConstraint *>(RigidBodyAddConstraint(a->physicobject->rigidbody, "", kBall));
        RigidConstraintSetRigidBodyB(rope, b->physicobject->rigidbody);
        rope->pivotA = pivot - mat4_get_loc(a->model_matrix);
        rope->pivotB = pivot - mat4_get_loc(b->model_matrix);
        RigidConstraintBuild(rope);
        WorldAddRigidConstraint(app_world, rope);
    };
    tie(cart, player, {2, 0, 1.2f});
    for (float y : {-1, 1}) tie(cart, axle, {3, y, 1.1f});
    step(0.1f);
    EXPECT_EQ(PhysicObjectGetContactCount(ground->physicobject), 4); // of the cart, none of the shelf
    for (int i = 1; i <= 60; ++i) {
        float jump = 0.3f * std::fabs(std::sin(0.2f * float(i)));
        move(player, {0, 0, 1.1f + jump});
        move(zone, {9, 0, 1.1f + jump});
        step(i % 7 ? 1 / 60.0f : 0.2f);
        EXPECT_NEAR(height(crate), 2.5f, 0.01f) << i;
        EXPECT_GT(height(axle), 0.4f) << i;
        EXPECT_NEAR(height(cart) - height(axle), 0.7f, 0.1f) << i;
    }
}

TEST_F(PhysicsTest, ABatStrikesAsHardInLongFramesAsInShortOnes) {
    WorldSetGravity(app_world, {});
    WorldSetContinuous(app_world, true);
    for (float frame : {0.004f, 0.012f, 0.021f, 0.025f, 0.15f}) {
        Object *bat = add_box("bat", {-4, 0, 0}, {0.1f, 1, 1}, 1),
               *ball = add_box("ball", {}, {0.5f, 0.5f, 0.5f}, 1);
        RigidBodySetKinematic(bat->physicobject->rigidbody, true);
        for (float x = -4; x < 4; x += 10 * frame) {
            move(bat, {x, 0, 0});
            step(frame);
        }
        EXPECT_NEAR(RigidBodyGetLinearVelocity(ball->physicobject->rigidbody)->x, 10, 1) << frame;
        for (Object *object : {bat, ball}) WorldRemovePhysicObject(app_world, object->physicobject);
    }

    Object *car = add_box("car", {9, 0, 0}, {1, 1, 1}, 1), *stone = add_box("stone", {}, {1, 1, 1}, 1);
    RigidBodySetKinematic(car->physicobject->rigidbody, true);
    step(0.03f);
    move(car, {-9, 0, 0}); // to begin its way anew
    for (int i = 0; i < 3; ++i) step(0.03f);
    EXPECT_EQ(stone->transform.location.x, 0);
}

TEST_F(PhysicsTest, WhatIsPutSomewhereIsThereAtOnceAndFlingsNobody) {
    WorldSetContinuous(app_world, true);
    Object *lift = add_box("lift", {0, 0, 99}, {5, 5, 1}, 1);
    RigidBodySetKinematic(lift->physicobject->rigidbody, true);
    Object *box = add_box("box", {0, 0, 101}, {1, 1, 1}, 1);
    for (int i = 0; i < 60; ++i) step(1 / 60.0f);
    EXPECT_NEAR(height(box), 101, 0.05f);
    for (float place : {96, 99}) { // both, as when a new round begins
        move(lift, {0, 0, place});
        ObjectUpdate(lift, true);
        move(box, {0, 0, place + 2});
        for (int i = 0; i < 9; ++i) step(1 / 60.0f);
        EXPECT_NEAR(height(box), place + 2, 0.05f);
    }

    move(box, {0, 0, 50});
    step(1 / 600.0f); // too short for a step of the World
    EXPECT_EQ(height(box), 50);

    WorldSetGravity(app_world, {});
    Object *tray = add_box("tray", {50, 0, -90}, {1, 1, 1}, 1),
           *jug = add_box("jug", {50, 0, 0}, {1, 1, 1}, 1);
    RigidBodySetKinematic(tray->physicobject->rigidbody, true);
    move(tray, {50, 0, -1.999f});
    for (int i = 0; i < 9; ++i) step(1 / 60.0f);
    EXPECT_NEAR(height(jug), 0, 0.01f);
    move(tray, {50, 0, -1.7f}); // it springs up
    for (int i = 0; i < 2; ++i) step(1 / 60.0f);
    EXPECT_GT(RigidBodyGetLinearVelocity(jug->physicobject->rigidbody)->z, 15);

    Object *hammer = add_box("hammer", {60, 0, -2.3f}, {1, 1, 1}, 1),
           *bell = add_box("bell", {60, 0, 0}, {1, 1, 1}, 1);
    RigidBodySetKinematic(hammer->physicobject->rigidbody, true);
    for (int i = 0; i < 9; ++i) step(1 / 60.0f);
    move(hammer, {60, 0, -1.95f}); // near the end of its way it strikes as hard
    for (int i = 0; i < 2; ++i) step(1 / 60.0f);
    EXPECT_GT(RigidBodyGetLinearVelocity(bell->physicobject->rigidbody)->z, 15);
}

// In the middle of its way, which takes six steps.
TEST_F(PhysicsTest, WhoIsOnItsWayMayEndOrChangeOrBePutElsewhere) {
    static Object *lift;
    static constexpr void (*changes[])() = {
        [] { ObjectFree(lift); },
        [] { WorldRemovePhysicObject(app_world, lift->physicobject); },
        [] { PhysicObjectBuild(lift->physicobject); },
        [] { RigidBodySetKinematic(lift->physicobject->rigidbody, false); },
        [] {
            move(lift, {0, 0, 9});
        },
        [] { WorldFree(); },
    };
    WorldSetContinuous(app_world, true);
    for (auto change : changes) {
        lift = add_box("lift", {0, 0, 0}, {2, 2, 1}, 1);
        Object *box = add_box("box", {0, 0, 2}, {1, 1, 1}, 1);
        RigidBodySetKinematic(lift->physicobject->rigidbody, true);
        step(0.1f);
        listen_to(box, {kOnCollide});
        box->handler.callbacks[0]->function = change;
        move(lift, {0, 0, 1});
        step(0.1f);
        EXPECT_TRUE(std::isfinite(height(box)));
        while (scene.objects.count) ObjectFree(scene.objects[0]);
    }
    WorldNew();
}

TEST_F(PhysicsTest, ObjectsGoWhereTheirBodiesArePut) {
    WorldSetGravity(app_world, {});
    for (float mass : {0.0f, 1.0f}) {
        Object *box = add_box("box", {0, 0, 0}, {1, 1, 1}, mass);
        auto expect_at = [&](float x) {
            for (int i = 0; i < 2; ++i) step(0.02f);
            EXPECT_EQ(box->model_matrix.r3.x, x);
            EXPECT_EQ(box->transform.location.x, x);
        };
        run("scn:GetObject('box').physicobject:SetTransform(Mat4:Translate(Mat4:Identity(),5,0,0),false)");
        expect_at(5);
        PhysicObjectResetTransform(box->physicobject);
        expect_at(0);
        ObjectFree(box);
    }
}

TEST_F(PhysicsTest, WhatIsRemovedIsHeardOfOnce) {
    for (auto [removed, heard] :
         {std::pair("coin", "Contact coin Contact hero "), {"hero", "Contact coin "}}) {
        Object *coin = add_box("coin", {0, 0, 0}, {1, 1, 1}, 0);
        Object *hero = add_box("hero", {0, 0, 1.95f}, {1, 1, 1}, 1);
        PhysicObjectSetMaterialCallback(hero->physicobject, true);
        for (Object *object : {coin, hero}) listen_to(object, {kOnContact});
        scripts[kOnContact] = std::string("scn:RemoveObject(scn:GetObject('") + removed + "'),false)";
        app_run.stats.app_time += 0.1; // six steps, of four points each
        WorldUpdate(app_world);
        EXPECT_EQ(take_heard(), heard);
        for (Object *object : {coin, hero}) ObjectFree(object);
    }
}

TEST_F(PhysicsTest, WhatNoLongerFallsStaysWhereItHasFallen) {
    Object *table = add_box("table", {0, 0, 0}, {9, 9, 1}, 0);
    static constexpr void (*changes[])(Object *) = {
        [](Object *box) { RigidBodySetKinematic(box->physicobject->rigidbody, true); },
        [](Object *box) { RigidBodySetMass(box->physicobject->rigidbody, 0, 0.4f); },
        [](Object *box) { WorldRemovePhysicObject(app_world, box->physicobject); },
        [](Object *box) { ObjectRemovePhysics(box); },
    };
    for (auto change : changes) {
        Object *box = add_box("box", {0, 0, 5}, {1, 1, 1}, 1);
        for (int i = 0; i < 100; ++i) step(0.02f);
        change(box);
        step(0.02f);
        EXPECT_NEAR(height(box), 2, 0.05f);
        EXPECT_EQ(box->transform.location.z, height(box));
        ObjectAttach(box, table);
        move(table, {0, 0, 3});
        for (int i = 0; i < 2; ++i) step(0.02f);
        EXPECT_NEAR(height(box), 5, 0.05f);
        move(table, {0, 0, 0});
        ObjectFree(box);
    }
}

TEST_F(PhysicsTest, RaysMeetWhatTheirLayersMeet) {
    for (int i = 0; i < 20; ++i) add_box("box", {float(i * 3), 0, 0}, {1, 1, 1}, 0);
    WorldRay all = WorldRaycast(app_world, {-5, 0, 0}, {100, 0, 0}, 1, 1, false);
    EXPECT_EQ(all.hit_count, 16);
    WorldRay one = WorldSingleRaycast(app_world, {-5, 0, 0}, {100, 0, 0}, 1, 1, false);
    ASSERT_EQ(one.hit_count, 1);
    EXPECT_NEAR(one.hits[0].point.x, -1, 0.01f);
    EXPECT_EQ(one.hits[0].normal, (vec3{-1, 0, 0}));
    EXPECT_EQ(one.hits[0].physicobject->object, scene.objects[0]);
    EXPECT_EQ(WorldRaycast(app_world, {-5, 0, 0}, {100, 0, 0}, 2, 1, false).hit_count, 0);
    EXPECT_EQ(WorldRaycast(app_world, {0, 0, 0}, {0, 0, 9}, 1, 1, false).hit_count, 0) << "from inside";

    WorldRay *kept = WorldAddSingleRaycast(app_world);
    kept->ray_from = {0, 5, 0};
    kept->collisionlayer_mask = kept->collisionlayer_filter = 1;
    kept->query_available = false;
    step(0.1f);
    EXPECT_TRUE(kept->query_available);
    EXPECT_EQ(kept->hit_count, 1);
    EXPECT_FALSE(WorldRemoveRaycast(app_world, kept));
    EXPECT_EQ(WorldRemoveRaycast(app_world, &all), &all);
}

TEST_F(PhysicsTest, RaysMeetSurfacesWhereTheyAre) {
    add_box("ground", {0, 0, -1}, {500, 500, 1}, 0);
    Object *turned = add_box("turned", {0, 0, 50}, {1, 2, 3}, 0);
    turned->transform.rotation.z = 90;
    ObjectUpdateBasis(turned);
    ObjectUpdate(turned, true);
    PhysicObjectAddCollider(turned->physicobject, "ball", kSphere)->data.sphere.radius = 4; // a second part
    PhysicObjectBuild(turned->physicobject);
    auto look = [&](vec3 from, vec3 to) {
        WorldRay ray = WorldSingleRaycast(app_world, from, to, 1, 1, false);
        return ray.hit_count ? ray.hits[0].point : vec3{0, 0, 1e9f};
    };
    for (float above : {0.003f, 0.1f, 10.0f}) {
        EXPECT_NEAR(look({0, 0, above}, {0, 0, -above}).z, 0, 0.002f) << "from " << above << " above";
        EXPECT_NEAR(look({0, 0, above}, {5, 0, -above}).z, 0, 0.002f) << "ahead, from " << above << " above";
    }
    EXPECT_NEAR(look({499.99f, 499.99f, 1}, {499.99f, 499.99f, -1}).z, 0, 0.002f) << "at the corner";
    EXPECT_NEAR(look({0, 0, 99}, {0, 0, 50}).z, 54, 0.002f);
    PhysicObjectRemoveCollider(turned->physicobject, turned->physicobject->colliders[1], true);
    EXPECT_NEAR(look({1.99f, 0.99f, 99}, {1.99f, 0.99f, 50}).z, 53, 0.002f);
    EXPECT_LT(look({0.99f, 1.99f, 99}, {0.99f, 1.99f, -9}).z, 1);
}

// A cube of 12 triangles, with a broken one.
static Mesh *make_cube() {
    Mesh *mesh = MeshNew(nullptr);
    Geometry *geometry = &mesh->geometry;
    GeometryAllocVertexArray(geometry, 8, false, false, false, 0, false, 0);
    for (uint32_t i = 0; i < 8; ++i)
        geometry->vertices[i].position =
            vec3{float(i & 1), float(i >> 1 & 1), float(i >> 2)} * 2 - vec3{1, 1, 1};
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    static constexpr uint32_t kElements[] = {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4, 2, 6,
                                             3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5, 0, 0, 1};
    GeometryAllocPrimitives(geometry, 1, std::size(kElements));
    GeometrySetPrimitive(geometry, 0, "all", 4, std::size(kElements));
    geometry_set_elements(&geometry->lods[0], kElements);
    return mesh;
}

TEST_F(PhysicsTest, MeshesMeetAndAStillOneStartsToMove) {
    Mesh *cube = make_cube();
    auto use_mesh = [&](Object *object, int32_t type) {
        PhysicObject *body = object->physicobject;
        PhysicObjectRemoveCollider(body, nullptr, false);
        *ColliderGetMesh(PhysicObjectAddCollider(body, "mesh", type)) = cube;
        PhysicObjectBuild(body);
    };
    Object *floor = add_box("floor", {0, 0, -5}, {20, 20, 1}, 0);
    ObjectSetBasis(floor, mat4_scale(floor->transform.basis_matrix, 20, 20, 1));
    ObjectPlace(floor);
    use_mesh(floor, kTriangleMesh);
    Object *table = add_box("table", {0, 0, 0}, {1, 1, 1}, 0);
    use_mesh(table, kTriangleMesh);
    Object *hull = add_box("hull", {0, 0, 4}, {1, 1, 1}, 1), *mesh = add_box("mesh", {8, 0, 0}, {1, 1, 1}, 1);
    use_mesh(hull, kConvexHull);
    use_mesh(mesh, kTriangleMesh);
    step(4);
    EXPECT_NEAR(height(hull), 2, 0.15f);
    EXPECT_NEAR(height(mesh), -3, 0.15f);

    RigidBodySetMass(PhysicObjectAddRigidBody(table->physicobject), 1, 0.4f);
    PhysicObjectBuild(table->physicobject);
    step(4);
    EXPECT_NEAR(height(table), -3, 0.15f);
    EXPECT_NEAR(height(hull), -1, 0.3f);
    EXPECT_EQ(PhysicObjectGetActivationState(mesh->physicobject), kDeactivated);

    float rests_at = height(hull);
    Collider *reduced = hull->physicobject->colliders[0];
    reduced->data.convexhull.reduction = true;
    ColliderUpdate(reduced);
    step(2);
    EXPECT_NEAR(height(hull), rests_at, 0.01f);
    reduced->margin = 0;
    ColliderUpdate(reduced);
    vec3 above = {0.3f, 0.2f, 9}, inside = {0.3f, 0.2f, rests_at};
    EXPECT_EQ(WorldSingleRaycast(app_world, above, inside, 1, 1, false).hit_count, 1);

    ObjectSetBasis(floor, mat4_scale(floor->transform.basis_matrix, -1, 1, 1));
    PhysicObjectBuild(floor->physicobject);
    WorldRay down = WorldSingleRaycast(app_world, {-9, -9, 9}, {-9, -9, -9}, 1, 1, true);
    ASSERT_EQ(down.hit_count, 1) << "a mirrored floor from above";
    EXPECT_GT(down.hits[0].normal.z, 0.9f);
    for (Object *object : {floor, table, hull, mesh}) ObjectFree(object);
    MeshFree(cube);
}

TEST_F(PhysicsTest, MaterialsDecideHowSurfacesMeet) {
    PhysicMaterial ice, rubber;
    ice.friction = 0.2f;
    ice.friction_combiner = kMaximum;
    rubber.friction = 0.6f;
    EXPECT_FLOAT_EQ(PhysicCombine(kMaximum, 0.2f, 0.6f, 9), 0.6f);
    EXPECT_FLOAT_EQ(PhysicCombine(kMultiply, 0.6f, 0.2f, 9), 0.12f);
    EXPECT_FLOAT_EQ(PhysicCombine(7, 0.6f, 0.2f, 9), 9);

    add_box("floor", {0, 0, -1}, {10, 10, 1}, 0);
    Object *ball = add_box("box", {0, 0, 2}, {1, 1, 1}, 1);
    PhysicObject *body = ball->physicobject;
    body->flags |= kPhysicForceCompound | kPhysicMaterialCallback;
    PhysicMaterial bouncy;
    bouncy.restitution = 1;
    bouncy.restitution_combiner = kMaximum;
    ColliderSetPhysicMaterial(body->colliders[0], 5, &bouncy);
    PhysicObjectBuild(body);
    step(0.5f);
    EXPECT_GT(RigidBodyGetLinearVelocity(body->rigidbody)->z, 1);
    step(0.6f);
    EXPECT_GT(PhysicObjectGetContactCount(body), -1);
    ColliderSetPhysicMaterial(body->colliders[0], 0, nullptr);
}

TEST_F(PhysicsTest, WhatLiesOnASlopeSlidesOnceItIsIcy) {
    PhysicMaterial rough, ice;
    rough.friction = 1;
    Object *slope = add_box("slope", {0, 0, 0}, {20, 20, 1}, 0);
    Object *crate = add_box("crate", {0, 0, 1.5f}, {0.5f, 0.5f, 0.5f}, 1);
    slope->physicobject->flags |= kPhysicForceCompound | kPhysicMaterialCallback;
    slope->physicobject->friction = crate->physicobject->friction = 1;
    Collider *surface = slope->physicobject->colliders[0];
    ColliderSetPhysicMaterial(surface, 0, &rough);
    for (Object *object : {slope, crate}) PhysicObjectBuild(object->physicobject);
    WorldSetGravity(app_world, {3, 0, -9});
    auto slides = [&] {
        float before = crate->model_matrix.r3.x;
        step(0.5f);
        return crate->model_matrix.r3.x > before + 0.1f;
    };
    auto rest = [&] {
        RigidBodyClearVelocities(crate->physicobject->rigidbody);
        for (int i = 0; i < 30; ++i) step(0.1f);
        EXPECT_EQ(PhysicObjectGetActivationState(crate->physicobject), kDeactivated);
    };
    rest();
    rough.friction = 0;
    PhysicMaterialNoteChange(&rough);
    EXPECT_TRUE(slides());
    rough.friction = 1;
    PhysicMaterialNoteChange(&rough);
    rest();
    ColliderSetPhysicMaterial(surface, 0, &ice);
    EXPECT_TRUE(slides());
    ColliderSetPhysicMaterial(surface, 0, nullptr);
}

TEST_F(PhysicsTest, TextMakesTheSameBodyAgain) {
    add_box("floor", {0, 0, -1}, {10, 10, 1}, 0);
    Object *box = add_box("box", {0, 0, 3}, {1, 1, 2}, 5);
    scene.asset = nullptr;
    ScratchStream stream;
    LuaText text = {&stream, {}};
    ObjectWriteLua(*box, fData | fPhysicsData, &text);
    std::string first(StreamView(stream));
    ObjectFree(box);
    ScriptPush(lvm->state, app_world);
    lua_setglobal(lvm->state, "wrl");
    run("App = {world = wrl} return 1");
    ObjectRunLua(&scene, first);
    Object *copy = scene.objects[1];
    ASSERT_TRUE(copy->physicobject);
    copy->flags |= kObjectVisible;
    ScratchStream again;
    text = {&again, {}};
    ObjectWriteLua(*copy, fData | fPhysicsData, &text);
    EXPECT_EQ(std::string(StreamView(again)), first);
    step(3);
    EXPECT_NEAR(height(copy), 2, 0.05f);
}

TEST_F(PhysicsTest, AWorldCatchesUpOnNothingButNewTime) {
    Object *box = add_box("box", {0, 0, 0}, {1, 1, 1}, 1);
    app_run.stats.app_time = 100;
    WorldSync(app_world);
    step(0);
    EXPECT_EQ(height(box), 0);
    for (double put : {50, 36000}) { // by a script
        app_run.stats.app_time = put;
        step(0);
        EXPECT_EQ(height(box), 0) << put;
    }
    step(0.5f);
    EXPECT_NEAR(height(box), -1.2f, 0.2f);
    EXPECT_NEAR(PhysicObjectGetVelocity(box->physicobject).z, -4.8f, 0.2f);
    app_world->sub_steps = 2;
    app_world->fps = 50;
    float before = height(box);
    step(10);
    EXPECT_GT(height(box), before - 1);
}

TEST_F(PhysicsTest, WhatTakesTooLongGoesSlower) {
    static uint32_t now;
    Holding watch(
        &world_watch, +[] { return now += 40'000; }); // for a step of 20 ms
    Object *box = add_box("box", {0, 0, 0}, {1, 1, 1}, 1);
    app_world->fps = 50;
    auto fall = [&](float seconds) { // for how long it does
        RigidBodySetLinearVelocity(box->physicobject->rigidbody, {});
        step(seconds);
        return -PhysicObjectGetVelocity(box->physicobject).z / 9.80665f;
    };
    EXPECT_NEAR(fall(1.01f), 0.04f, 0.01f) << "and doesn't make up for the rest";
    EXPECT_NEAR(fall(0.02f), 0.02f, 0.01f);
    app_world->sub_steps = 10;
    EXPECT_NEAR(fall(1), 0.2f, 0.01f) << "who sets a number of steps gets it";
    app_world->sub_steps = 0;
    world_watch = [] { return now += 5'000; };
    EXPECT_NEAR(fall(3), 3, 0.5f) << "after a hitch, when steps are short";
}

TEST_F(PhysicsTest, WhatStandsStillFollowsItsOwner) {
    Object *arm = add("arm"), *hand = add_box("hand", {5, 0, 0}, {0.5f, 0.5f, 0.5f}, 0);
    ObjectAttach(hand, arm, nullptr);
    auto hits = [&](float x, float y) {
        return WorldSingleRaycast(app_world, {x, y, 9}, {x, y, -9}, 1, 1, false).hit_count;
    };
    for (vec3 scale : {vec3{1, 1, 1}, vec3{2, 2, 2}, vec3{-1, 1, 1}}) {
        arm->transform.scale = scale;
        for (float angle : {0.0f, 90.0f}) {
            arm->transform.rotation.z = angle;
            ObjectUpdateBasis(arm);
            step(0.02f);
            step(0.02f);
            EXPECT_EQ(hits(angle ? 0 : 5 * scale.x, angle ? 5 * scale.x : 0), 1) << scale.x << ' ' << angle;
            EXPECT_EQ(hits(angle ? 5 * scale.x : 0, angle ? 0 : 5 * scale.x), 0) << scale.x << ' ' << angle;
        }
    }
}
