#include "objs/object/tuvo_objecttext.h"
#include "objs/physics/tuvo_bullet.h"
#include "objs/physics/tuvo_rigidkind.h"
#include "objs/physics/tuvo_worldsettings.h"
#include "tests/physics_fixture.h"
#include "tests/written.h"

#include <btBulletDynamicsCommon.h>
#include <gmock/gmock.h>

// Scripts know the latest constraint as "joint" and its kind's record as "kind".
struct RigidConstraintTest : PhysicsTest {
    static RigidBody *body_of(Object *object) { return object->physicobject->rigidbody; }
    static btRigidBody *bullet_of(Object *object) { return object->physicobject->bullet_rigidbody; }
    static vec3 place_of(Object *object) { return mat4_get_loc(object->model_matrix); }

    template <class Kind> Kind *join(Object *object, Object *second = nullptr) {
        auto *kind = static_cast<Kind *>(RigidBodyAddConstraint(body_of(object), "joint@42", Kind::kType));
        if (second) RigidConstraintSetRigidBodyB(kind, body_of(second));
        ScriptPush(lvm->state, static_cast<RigidConstraint *>(kind));
        lua_setglobal(lvm->state, "joint");
        ScriptPush(lvm->state, kind);
        lua_setglobal(lvm->state, "kind");
        return kind;
    }
    static void build(RigidConstraint *constraint) {
        RigidConstraintBuild(constraint);
        EXPECT_TRUE(WorldAddRigidConstraint(app_world, constraint));
    }
    static void run_all(const std::string &code) { EXPECT_EQ(run(code + "\nreturn 'done'"), "done") << code; }
    static btTransform frame(const btTypedConstraint *hinge, bool second) {
        auto *built = static_cast<const btHingeConstraint *>(hinge);
        return second ? built->getBFrame() : built->getAFrame();
    }
};

// Each kind holds a ball that hangs one below its pivot, pushed sideways.
TEST_F(RigidConstraintTest, HoldWhatTheirKindHolds) {
    Object *objects[kRigidKinds];
    for (int type = kBall; type < kRigidKinds; ++type) {
        objects[type] = add_box("box", {type * 9.0f, 0, 4}, {0.2f, 0.2f, 0.2f}, 1);
        RigidConstraint *constraint = RigidBodyAddConstraint(body_of(objects[type]), "joint", type);
        constraint->pivotA = {0, 0, 1};
        if (type == kGeneric) {
            auto *generic = static_cast<GenericConstraint *>(constraint);
            generic->linear_lower_limit = generic->linear_upper_limit = {};
        }
        build(constraint);
        RigidBodySetLinearVelocity(body_of(objects[type]), {0, 1, 0});
    }
    step(0.3f);
    for (int type = kBall; type < kRigidKinds; ++type) {
        vec3 place = place_of(objects[type]);
        float from_pivot = VecDistance(place, vec3{type * 9.0f, 0, 5});
        bool swings = type != kFixed && type != kHinge; // which turns about Z
        EXPECT_NEAR(from_pivot, 1, 0.05f) << type;
        EXPECT_EQ(place.y > 0.1f, swings) << type << ' ' << place.y;
    }
}

TEST_F(RigidConstraintTest, TakeTheirFramesFromPivotsAndRotations) {
    Object *box = add_box("box", {10, 20, 30}, {1, 1, 1}, 1);
    Object *other = add_box("other", {0, 0, 9}, {1, 1, 1}, 1);
    auto *hinge = join<HingeConstraint>(box);
    run_all("kind:SetFrames(Vec3:Set(1,2,3),Vec3:Set(90,0,0),Vec3:Set(0,0,0),Vec3:Set(0,90,0))");
    build(hinge);
    auto expect_axes = [](const btTransform &frame, std::initializer_list<btVector3> rows) {
        int i = 0;
        for (const btVector3 &row : rows) EXPECT_LT((frame.getBasis()[i++] - row).length(), 1e-4f);
    };
    expect_axes(frame(hinge->constraint, false), {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}});
    expect_axes(frame(hinge->constraint, true), {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}});
    auto held = [&] { return BulletToVec3(frame(hinge->constraint, true).getOrigin()); };
    EXPECT_EQ(held(), (vec3{11, 22, 33})); // where pivot A is
    run_all("kind:SetFrames(Vec3:Set(1,2,3),Vec3:Set(0,0,0),Vec3:Set(0,0,2),Vec3:Set(0,0,0))");
    EXPECT_EQ(held(), (vec3{0, 0, 2})); // in the world
    RigidConstraintSetRigidBodyB(hinge, body_of(other));
    EXPECT_EQ(&hinge->constraint->getRigidBodyB(), bullet_of(other));
    run_all("kind:SetFrames(Vec3:Set(1,2,3),Vec3:Set(0,0,0),Vec3:Set(0,0,0),Vec3:Set(0,0,0))");
    EXPECT_EQ(held(), vec3()); // in the other body
    RigidConstraintSetRigidBodyB(hinge, body_of(box));
    EXPECT_EQ(RigidConstraintGetRigidBodyB(hinge), body_of(other)) << "not to itself";
}

TEST_F(RigidConstraintTest, TurnOnAndOnWithoutALimit) {
    Object *wheels[3];
    for (int i = 0; i < 3; ++i) {
        wheels[i] = add_box("wheel", {i * 9.0f, 0, 4}, {0.2f, 0.2f, 0.2f}, 1);
        RigidBodySetGravity(body_of(wheels[i]), {0, 1e-6f, 0});
    }
    auto *hinge = join<HingeConstraint>(wheels[0]);
    hinge->motor_enabled = true;
    hinge->motor_target_velocity = 6;
    hinge->motor_max_impulse = 5;
    auto *slider = join<SliderConstraint>(wheels[1]);
    slider->motor_angular_enabled = true;
    slider->motor_angular_target_velocity = 6;
    slider->motor_angular_max_force = 50;
    auto *generic = join<GenericConstraint>(wheels[2]);
    generic->motor_angular_z = kEnabled;
    generic->motor_angular_target_velocity = {0, 0, 6};
    generic->motor_angular_max_force = {50, 50, 50};
    for (RigidConstraint *axle : std::initializer_list<RigidConstraint *>{hinge, slider, generic})
        build(axle);
    step(3);
    for (Object *wheel : wheels)
        EXPECT_NEAR(VecMagnitude(*RigidBodyGetAngularVelocity(body_of(wheel))), 6, 0.1f);
}

TEST_F(RigidConstraintTest, GoAlongWhenTheirBodyIsPlacedElsewhere) {
    Object *box = add_box("box", {0, 0, 5}, {0.2f, 0.2f, 0.2f}, 1);
    auto *ball = join<BallConstraint>(box);
    ball->pivotA = {0, 0, 1};
    build(ball);
    step(0.1f);
    move(box, {50, 0, 5});
    step(0.5f);
    EXPECT_NEAR(place_of(box).x, 50, 0.01f);
    EXPECT_NEAR(place_of(box).z, 5, 0.01f);
}

TEST_F(RigidConstraintTest, HoldOnWhereTheSecondBodyWas) {
    Object *box = add_box("box", {20, 0, 5}, {0.2f, 0.2f, 0.2f}, 1);
    Object *hook = add_box("hook", {20, 0, 8}, {0.2f, 0.2f, 0.2f}, 1);
    RigidBodySetKinematic(body_of(hook), true);
    auto *fixed = join<FixedConstraint>(box, hook);
    fixed->pivotB = {0, 0, -3};
    fixed->rotationB = fixed->rotationA = {10, 20, 30};
    build(fixed);
    step(0.1f);
    ObjectFree(hook);
    EXPECT_EQ(run("joint.rigidbodyB"), "nil");
    step(0.5f);
    EXPECT_LT(VecDistance(place_of(box), vec3{20, 0, 5}), 0.01f);
    EXPECT_NEAR(box->transform.rotation.x, 0, 0.5f);
}

TEST_F(RigidConstraintTest, BreakAndStayBrokenUntilTheyAreBuiltAgain) {
    Object *box = add_box("box", {0, 0, 5}, {0.2f, 0.2f, 0.2f}, 1);
    auto *ball = join<BallConstraint>(box);
    build(ball);
    run_all("joint.breaking_impulse_threshold=0.001");
    EXPECT_EQ(run("joint:ReachBreakingPoint()"), "false");
    step(0.1f);
    ExpectScripts({{"joint.enabled", "false"}, {"joint:ReachBreakingPoint()", "true"}});
    run_all("joint.breaking_impulse_threshold=100 kind:SetOverrides(-1,-1)");
    EXPECT_EQ(run("joint.enabled"), "false") << "what replaces it for Bullet is as broken";
    run_all("joint.enabled=true");
    ExpectScripts({{"joint.enabled", "true"}, {"joint:ReachBreakingPoint()", "true"}});
    run_all("joint:Build()");
    EXPECT_EQ(run("joint:ReachBreakingPoint()"), "false");

    run_all("joint.breaking_impulse_threshold=0.001");
    run_all("joint.rigidbodyA.remove_broken_constraints=true");
    step(0.1f);
    EXPECT_EQ(body_of(box)->constraints.count, 0);
    EXPECT_THAT(run("joint.uid"), testing::HasSubstr("got 'nil'"));
}

TEST_F(RigidConstraintTest, OverrideTheWorldUntilANegativeNumber) {
    Object *box = add_box("box", {0, 0, 5}, {1, 1, 1}, 1);
    auto *hinge = join<HingeConstraint>(box);
    build(hinge);
    auto flags = [&] { return static_cast<btHingeConstraint *>(hinge->constraint)->getFlags(); };
    EXPECT_EQ(flags(), 0);
    run_all("kind:SetOverrides(0.2,-1,0.5)");
    EXPECT_EQ(flags(), BT_HINGE_FLAGS_CFM_NORM | BT_HINGE_FLAGS_ERP_STOP);
    run_all("kind:SetOverrides(-1,-1,-1)");
    EXPECT_EQ(flags(), 0);
    EXPECT_TRUE(hinge->is_simulated);

    bullet_of(box)->setWorldTransform(btTransform(btQuaternion(btVector3(0, 0, 1), 0.5f), {3, 0, 5}));
    float angle = HingeConstraintGetAngle(hinge);
    EXPECT_NEAR(std::abs(angle), 28.6f, 0.1f);
    run_all("kind.use_referenceFrameA=true");
    EXPECT_EQ(HingeConstraintGetAngle(hinge), -angle);
    EXPECT_EQ(frame(hinge->constraint, true).getOrigin(), btVector3(0, 0, 5)) << "still held where it was";
}

TEST_F(RigidConstraintTest, KnowTheirPositionsBeforeTheFirstStep) {
    Object *box = add_box("box", {0, 0, 5}, {1, 1, 1}, 1);
    const char *getters[] = {"0",
                             "0",
                             "GetAngle()",
                             "GetAngle()",
                             "GetLinearPos()+kind:GetAngularPos()",
                             "GetLocation().x+kind:GetRotation().z"};
    auto check = [&](RigidConstraint *constraint, int type) {
        std::string position = std::string("kind:") + getters[type];
        EXPECT_EQ(run(position), "0") << position;
        build(constraint);
        EXPECT_EQ(run(position), "0") << position;
    };
    check(join<HingeConstraint>(box), kHinge);
    check(join<TwistConstraint>(box), kTwist);
    check(join<SliderConstraint>(box), kSlider);
    check(join<GenericConstraint>(box), kGeneric);
}

TEST_F(RigidConstraintTest, ACrankTellsHowFarItHasTurned) {
    SliderConstraint *cranks[2];
    for (int i = 0; i < 2; ++i) {
        cranks[i] = join<SliderConstraint>(add_box("crank", {i * 9.0f, 0, 5}, {1, 1, 1}, 1));
        run_all(std::string("kind:SetLimits(0,0,") + (i ? "-180,180)" : "-170,170)") +
                " kind:SetAngularMotor(true,1,50)");
        build(cranks[i]);
    }
    step(0.5f);
    float between_limits = SliderConstraintGetAngularPos(cranks[0]);
    EXPECT_GT(std::abs(between_limits), 20);
    EXPECT_NEAR(SliderConstraintGetAngularPos(cranks[1]), between_limits, 0.1f) << "without limits";
}

TEST_F(RigidConstraintTest, KeepTheirBodiesApartOrNot) {
    Object *box = add_box("box", {0, 0, 5}, {1, 1, 1}, 1), *other = add_box("other", {1, 0, 5}, {1, 1, 1}, 1);
    for (Object *each : {box, other}) body_of(each)->gravity = {0, 0, 1e-9f};
    auto *slider = join<SliderConstraint>(box, other);
    slider->linear_lower_limit = -10;
    slider->linear_upper_limit = 10;
    slider->pivotB = {-1, 0, 0};
    build(slider);
    run_all("joint.collision_between_bodies=false");
    step(0.5f);
    EXPECT_NEAR(VecDistance(place_of(box), place_of(other)), 1, 0.05f);
    run_all("joint.collision_between_bodies=true");
    step(1);
    EXPECT_GT(VecDistance(place_of(box), place_of(other)), 1.8f);
}

TEST_F(RigidConstraintTest, LetTheirBodiesCollideOnceTheyHoldNoMore) {
    WorldSetGravity(app_world, {});
    Object *box = add_box("box", {0, 0, 0}, {1, 1, 1}, 1), *other = add_box("other", {1, 0, 0}, {1, 1, 1}, 1);
    auto *joint = join<FixedConstraint>(box, other);
    joint->pivotB = {-1, 0, 0};
    joint->collision_between_bodies = false;
    build(joint);
    auto parts = [&] {
        step(1);
        return VecDistance(place_of(box), place_of(other)) > 1.8f;
    };
    const char *breaks = "joint.breaking_impulse_threshold=0.001";
    for (const char *frees : {breaks, breaks, "joint.enabled=false", "joint.rigidbodyB=nil"}) {
        run_all("joint.breaking_impulse_threshold=1e9 joint.enabled=true");
        PhysicObjectResetTransform(box->physicobject);
        PhysicObjectResetTransform(other->physicobject);
        EXPECT_FALSE(parts()) << "before " << frees;
        RigidBodySetLinearVelocity(body_of(box), {0, 0, 1}); // pulls at the joint
        run_all(frees);
        EXPECT_TRUE(parts()) << frees;
    }
}

// Lamps that hang asleep, three metres below a crane each.
TEST_F(RigidConstraintTest, LetWhatHangsNoticeWhatHappens) {
    struct {
        const char *what;
        void (*change)(Object *crane, BallConstraint *rope);
        float hangs_at; // then; on the floor at 0
    } cases[] = {
        {"nothing", [](Object *, BallConstraint *) {}, 7},
        {"the crane goes up",
         [](Object *crane, BallConstraint *) {
             move(crane, {0, 0, 12});
         },
         9},
        {"the crane leaves the World",
         [](Object *crane, BallConstraint *) { WorldRemovePhysicObject(app_world, crane->physicobject); }, 0},
        {"the rope leaves the World",
         [](Object *, BallConstraint *rope) { WorldRemoveRigidConstraint(app_world, rope); }, 0},
        {"the rope is off", [](Object *, BallConstraint *rope) { RigidConstraintSetEnabled(rope, false); },
         0},
        {"the rope is too weak",
         [](Object *, BallConstraint *rope) {
             rope->breaking_impulse_threshold = 0.001f;
             RigidConstraintApply(rope);
         },
         0},
        {"the rope is longer",
         [](Object *, BallConstraint *rope) {
             rope->pivotA.z = 5;
             RigidConstraintApplyFrames(rope);
         },
         5},
    };
    add_box("floor", {0, 0, -1.2f}, {100, 100, 1}, 0);
    for (auto [what, change, hangs_at] : cases) {
        Object *crane = add_box("crane", {0, 0, 10}, {0.2f, 0.2f, 0.2f}, 0);
        RigidBodySetMass(PhysicObjectAddRigidBody(crane->physicobject), 0, 0.4f);
        PhysicObjectBuild(crane->physicobject);
        Object *lamp = add_box("lamp", {0, 0, 7}, {0.2f, 0.2f, 0.2f}, 1);
        auto *rope = join<BallConstraint>(lamp, crane);
        rope->pivotA = {0, 0, 3};
        build(rope);
        step(4);
        EXPECT_EQ(PhysicObjectGetActivationState(lamp->physicobject), kDeactivated);
        change(crane, rope);
        step(4);
        EXPECT_NEAR(place_of(lamp).z, hangs_at, 0.1f) << what;
        for (Object *object : {lamp, crane}) ObjectFree(object);
    }
}

TEST_F(RigidConstraintTest, LetFallWhatTheyHoldNoMore) {
    Object *crane = add_box("crane", {0, 0, 10}, {0.2f, 0.2f, 0.2f}, 0);
    RigidBodySetMass(PhysicObjectAddRigidBody(crane->physicobject), 0, 0.4f);
    PhysicObjectBuild(crane->physicobject);
    Object *lamp = add_box("lamp", {0, 0, 7}, {0.2f, 0.2f, 0.2f}, 1);
    auto *rope = join<BallConstraint>(crane, lamp);
    rope->pivotB = {0, 0, 3};
    build(rope);
    step(4);
    EXPECT_EQ(PhysicObjectGetActivationState(lamp->physicobject), kDeactivated);
    EXPECT_NEAR(place_of(lamp).z, 7, 0.1f);
    RigidConstraintSetRigidBodyB(rope, nullptr);
    step(1);
    EXPECT_LT(place_of(lamp).z, 5);
}

TEST_F(RigidConstraintTest, SpringsRestWhereTheyWereSet) {
    Object *box = add_box("box", {0, 0, 5}, {1, 1, 1}, 1);
    auto *generic = join<GenericConstraint>(box);
    build(generic);
    auto rest = [&](int axis) {
        return static_cast<btGeneric6DofSpringConstraint *>(generic->constraint)->getEquilibriumPoint(axis);
    };
    bullet_of(box)->setWorldTransform(btTransform(btQuaternion::getIdentity(), {0, 0, 4.5f}));
    const char *zero = "local z,o=Vec3:Set(0,0,0),Vec3:Set(1,1,1) ";
    run_all(std::string(zero) + "kind:SetLinearMotor(2.9,-0.5,1,z,z,0.7,1,0.5,z,o,o)");
    ExpectScripts({{"kind.motor_linear_x", "2"}, {"kind.motor_linear_y", "0"}, {"kind.motor_linear_z", "1"}});
    EXPECT_NEAR(rest(2), 0.5f, 1e-4f);
    bullet_of(box)->setWorldTransform(btTransform(btQuaternion::getIdentity(), {0, 0, 5}));
    run_all("kind:SetOverridesERP(Vec3:Set(-1,-1,-1),Vec3:Set(0,0,0))");
    EXPECT_NEAR(rest(2), 0.5f, 1e-4f) << "in what replaces the constraint, too";
    run_all(std::string(zero) + "kind:SetAngularMotor(1,0,0,o,o,o,o,o,z,z,z,o)");
    EXPECT_NEAR(rest(2), 0.5f, 1e-4f) << "while a motor turns the wheel";
}

// Each hangs on a joint that lets it sink by a third, and is heavier than what the joint lifts, or lighter,
// or so light that the spring flings it up.
TEST_F(RigidConstraintTest, SpringsAndMotorsLiftWhatLiesAtALimit) {
    for (bool is_spring : {false, true}) {
        for (float mass : {0.8f, 1.2f, 0.001f}) {
            Object *box = add_box("box", {0, 0, 5}, {0.2f, 0.2f, 0.2f}, mass);
            auto *generic = join<GenericConstraint>(box);
            generic->linear_lower_limit = {0, 0, -0.3f};
            generic->linear_upper_limit = {0, 0, 0.3f};
            build(generic);
            RigidBodySetLinearVelocity(body_of(box), {0, 0, -10});
            step(1);
            EXPECT_NEAR(place_of(box).z, 4.7f, 0.01f);
            generic->motor_linear_z = is_spring ? kSpring : kEnabled;
            generic->motor_linear_target_velocity = {0, 0, 0.1f};
            generic->motor_linear_max_force = {0, 0, 9.8f};
            generic->motor_spring_linear_stiffness = {0, 0, 9.8f / 0.3f};
            RigidConstraintApply(generic);
            step(0.5f);
            EXPECT_EQ(place_of(box).z > 4.72f, mass < 1)
                << is_spring << ' ' << mass << ' ' << place_of(box).z;
            EXPECT_LT(place_of(box).z, 5.4f) << is_spring << ' ' << mass;
            ObjectFree(box);
        }
    }
}

static std::string kind_text(const RigidConstraint &constraint) {
    return WrittenText([&](LuaText *text) { rigid_kinds[constraint.data.type].write(constraint, text); });
}

TEST_F(RigidConstraintTest, WriteWhatTheyAreSetTo) {
    Object *box = add_box("box", {0, 0, 5}, {1, 1, 1}, 1);
    const std::string zero = "Vec3:Set(0.000000,0.000000,0.000000)",
                      one = "Vec3:Set(1.000000,1.000000,1.000000)";
    const std::string frames = "cst:SetFrames(" + zero + "," + zero + "," + zero + "," + zero + ")\n";
    const std::string fifth = "Vec3:Set(0.200000,0.200000,0.200000)",
                      turn = "Vec3:Set(180.000000,180.000000,180.000000)";
    const std::string texts[] = {
        "cst.pivotA=" + zero + "\ncst.pivotB=" + zero +
            "\ncst:SetSettings(0.300000,1.000000,0.000000)\ncst:SetOverrides(-0.100000,-0.100000)\n",
        frames,
        "cst.use_referenceFrameA=false\n" + frames +
            "cst.angular_only=false\ncst:SetLimits(-180.000000,180.000000,0.900000,0.300000,1.000000)\n"
            "cst:SetMotor(false,0.000000,0.000000)\ncst:SetOverrides(-0.100000,-0.100000,-0.100000)\n",
        frames + "cst:SetLimits(" + turn +
            ",1.000000,0.300000,1.000000,0.040000)\ncst:SetMotor(false,false," + zero +
            ",0.000000)\ncst:SetOverrides(0.000000,0.000000,0.700000)\n",
        frames + "cst.use_linear_referenceA=false\ncst:SetLimits(-1.000000,1.000000,-180.000000,180.000000)\n"
                 "cst:SetLinearMotor(false,0.000000,0.000000)\ncst:SetAngularMotor(false,0.000000,0.000000)\n"
                 "cst:SetOverridesCFM(0.000000,0.000000,0.000000,0.000000,0.000000,0.000000)\n"
                 "cst:SetOverridesERP(1.000000,1.000000,1.000000,1.000000)\n",
        frames + "cst:SetLimits(Vec3:Set(-1.000000,-1.000000,-1.000000)," + one +
            ",Vec3:Set(-180.000000,-180.000000,-180.000000)," + turn + ")\ncst:SetLinearMotor(0,0,0," + zero +
            "," + zero + ",0.700000,1.000000,0.500000," + zero + "," + zero + "," + one +
            ")\ncst:SetAngularMotor(0,0,0," + zero + "," + zero + "," + zero +
            ",Vec3:Set(0.500000,0.500000,0.500000)," + one + "," + zero + "," + zero + "," + zero + "," +
            one + ")\ncst:SetOverridesCFM(" + zero + "," + zero + "," + zero + "," + zero +
            ")\ncst:SetOverridesERP(" + fifth + "," + fifth + ")\n",
    };
    for (int type = kBall; type < kRigidKinds; ++type) {
        EXPECT_EQ(kind_text(*RigidBodyAddConstraint(body_of(box), "joint", type)), texts[type]);
    }
    EXPECT_EQ(RigidBodyAddConstraint(body_of(box), "joint", 9)->data.type, kBall);
}

// Two bodies and what ties them, in a scene's text.
TEST_F(RigidConstraintTest, ComeBackFromTheirText) {
    Object *box = add_box("box", {0, 0, 5}, {1, 1, 1}, 1), *other = add_box("other", {4, 0, 5}, {1, 1, 1}, 1);
    join<SliderConstraint>(box, other)->linear_upper_limit = 7;
    run_all("joint:Build()");
    join<BallConstraint>(box)->pivotB = {1, 2, 3};
    std::string world = WrittenText(RigidBodyWriteConstraints, *body_of(box));
    std::string ties = WrittenText(RigidBodyWriteTies, *body_of(box));
    EXPECT_THAT(world, testing::Not(testing::HasSubstr("slider")));
    EXPECT_THAT(ties, testing::Not(testing::HasSubstr("ball")));

    auto load = [&] {
        EXPECT_TRUE(RigidBodyRemoveConstraint(body_of(box), nullptr));
        run_all("App=App or {} local pob=scn:GetObject('box').physicobject " + world);
        run_all(ties);
    };
    load();
    EXPECT_EQ(WrittenText(RigidBodyWriteConstraints, *body_of(box)), world);
    EXPECT_EQ(WrittenText(RigidBodyWriteTies, *body_of(box)), ties);
    const RigidConstraint *slider = body_of(box)->constraints[1];
    EXPECT_EQ(&slider->constraint->getRigidBodyB(), bullet_of(other));

    ObjectFree(other);
    load();
    EXPECT_EQ(body_of(box)->constraints[1]->constraint, nullptr)
        << "not to the world in place of what is gone";
}

TEST_F(RigidConstraintTest, HoldTogetherWhatTouches) {
    add_box("floor", {0, 0, -1}, {10, 10, 1}, 0);
    Object *low = add_box("low", {0, 0, 0.49f}, {0.5f, 0.5f, 0.5f}, 1);
    Object *high = add_box("high", {0.2f, 0, 1.47f}, {0.5f, 0.5f, 0.5f}, 3);
    Object *plate = add_box("plate", {-0.99f, 0, 0.49f}, {0.5f, 0.5f, 0.5f}, 1);
    RigidBodySetKinematic(body_of(plate), true);
    auto glue = [&](Object *with, bool fixed, bool with_static) {
        return WorldGenerateConstraintsFromContacts(app_world, low, with, fixed, 100, 0, with_static);
    };
    EXPECT_EQ(glue(nullptr, true, true), 0) << "nobody has looked for contacts";
    WorldPerformDiscreteCollisionDetection(app_world);
    EXPECT_EQ(glue(low, true, false), 0) << "it has one body";
    EXPECT_EQ(glue(high, true, false), 1);
    EXPECT_EQ(glue(nullptr, true, false), 0) << "they are joined";
    auto joint_of = [&](Object *first, Object *second) {
        RigidBody *body = body_of(body_of(first)->constraints.count ? first : second);
        return body->constraints[body->constraints.count - 1];
    };
    const RigidConstraint *fixed = joint_of(low, high);
    EXPECT_EQ(fixed->data.type, kFixed);
    EXPECT_NEAR(fixed->breaking_impulse_threshold, 400, 0.1f);
    EXPECT_EQ(glue(plate, false, true), 1);

    move(plate, {-5, 0, 3});
    step(0.02f);
    step(0.5f);
    EXPECT_NEAR(place_of(low).x, -4, 0.2f) << "the plate carries both";
    EXPECT_NEAR(VecDistance(place_of(low), place_of(high)), 1, 0.2f);
}

TEST_F(RigidConstraintTest, TieTheCopiesOfTheirBodies) {
    Object *lamp = add_box("lamp", {0, 0, 5}, {0.2f, 0.2f, 0.2f}, 1);
    Object *shade = add_box("shade", {0, 0, 4}, {0.2f, 0.2f, 0.2f}, 1);
    ObjectAttach(shade, lamp);
    build(join<HingeConstraint>(lamp, shade));
    run_all("App={}");
    Object *copy = ObjectDuplicate(*lamp, fAttachments | fRoot | fPhysicsData | fPhysicsConstraints);
    ASSERT_TRUE(copy && copy->attachments.count);
    RigidConstraint *hinge = body_of(copy)->constraints[0];
    EXPECT_EQ(&hinge->constraint->getRigidBodyB(), bullet_of(copy->attachments[0]));
    EXPECT_NE(hinge->uid, 42u);
}
