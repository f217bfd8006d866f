#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidbody.h"
#include "objs/physics/tuvo_world.h"
#include "tests/skeleton_fixture.h"

struct PhysicBoneTest : SkeletonTest {
    PhysicBoneTest() {
        ScriptPush(lvm->state, WorldNew());
        lua_setglobal(lvm->state, "wrl");
    }
    ~PhysicBoneTest() override { WorldFree(); }

    void step(float seconds) {
        app_run.stats.app_time += seconds;
        WorldUpdate(app_world);
        SceneUpdate(scene);
    }
};

TEST_F(PhysicBoneTest, ABoneHasABodyOfItsOwn) {
    run(R"(
        arm = limb('a', 2, 0, red)
        arm.object:Update(true, true)
        bone = arm:GetBone('shoulder')
        body = bone:AddPhysics()
        body.collisionlayer_mask, body.collisionlayer_filter = 1, 1
        body:AddCollider('ball', 1).data.sphere.radius = 0.2
        body:AddRigidBody()
        body:Build()
        wrl:AddPhysicObject(body))");
    step(0.5f);
    EXPECT_LT(std::stof(run("result = bone.pose_matrix.r3.z")), -1);
    EXPECT_EQ(run("result = arm:GetBone('elbow').pose_matrix.r3.z == bone.pose_matrix.r3.z"), "true")
        << "hangs from it";
    EXPECT_EQ(run("result = bone:RemovePhysics() and bone:RemovePhysics()"), "false");
}

TEST_F(PhysicBoneTest, WhatHangsFromABodyKeepsItsConstraints) {
    run(R"(
        goal = scn:AddObject('goal@90', Object.ObjectType.kEmpty, 0)
        goal.visible, goal.location = true, Vec3:Set(3, 0, 0)
        arm = limb('a', 0, 0, red)
        shoulder, elbow = arm:GetBone('shoulder'), arm:GetBone('elbow')
        local reach = elbow:AddConstraint('reach', Constraint.ConstraintType.kCopyLocation)
        reach.enabled, reach.data.copy_location.target = true, 90
        body = shoulder:AddPhysics():AddRigidBody()
        body.kinematic = true
        body.physicobject:Build()
        wrl:AddPhysicObject(body.physicobject))");
    step(0.1f);
    EXPECT_EQ(run("result = elbow.pose_matrix.r3.x"), "3") << "beside a hitbox";
    run("body.kinematic = false body.physicobject:Build()");
    step(0.5f);
    EXPECT_LT(std::stof(run("result = shoulder.pose_matrix.r3.z")), -1);
    EXPECT_EQ(run("result = elbow.pose_matrix.r3.x"), "3") << "goes along with what falls";
}
