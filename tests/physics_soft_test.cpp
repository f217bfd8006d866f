#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_dynamicmesh.h"
#include "objs/mesh/tuvo_surface.h"
#include "objs/object/tuvo_presence.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softshape.h"
#include "objs/physics/tuvo_worldsettings.h"
#include "tests/physics_fixture.h"
#include "tests/scene_fixture.h"
#include "tests/written.h"

// A cloth of 9 x 9 points lies flat around its object's place, two wide. Each of its triangles has vertices
// of its own; so the mesh has seams everywhere. Scripts know the last one's soft body as "sbd".
struct SoftBodyTest : PhysicsTest {
    static constexpr uint32_t kPoints = 9, kSides = kPoints - 1;

    static Mesh *make_mesh() {
        Mesh *mesh = MeshNew(nullptr);
        Geometry *geometry = &mesh->geometry;
        uint32_t count = kSides * kSides * 6;
        GeometryAllocVertexArray(geometry, count, false, false, true, 0, false, 0);
        std::vector<uint32_t> elements;
        for (uint32_t i = 0; i < count; ++i) {
            static constexpr uint32_t kCorners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}};
            uint32_t x = i / 6 % kSides + kCorners[i % 6][0], y = i / 6 / kSides + kCorners[i % 6][1];
            geometry->vertices[i].position = vec3{float(x), float(y), 0} * (2.0f / kSides) - vec3{1, 1, 0};
            elements.push_back(i);
        }
        GeometryUpdateVertexConfig(geometry);
        GeometryBuildVertexData(geometry);
        GeometryCalculateLocalBounds(geometry);
        GeometryAllocPrimitives(geometry, 1, count);
        GeometrySetPrimitive(geometry, 0, "all", 4, count);
        geometry_set_elements(&geometry->lods[0], elements);
        return mesh;
    }
    SoftBody *add_cloth(const char *name, vec3 place) {
        Object *object = add(name, nullptr, ObjectType::kDynamicMesh);
        DynamicMeshSetMesh(ObjectGetData<DynamicMesh>(object), make_mesh());
        ObjectSetBasis(object, mat4_set_loc(mat4_identity(), place));
        ObjectUpdate(object, true);
        PhysicObject *physicobject = ObjectAddPhysics(object);
        physicobject->collisionlayer_mask = physicobject->collisionlayer_filter = 1;
        SoftBody *softbody = PhysicObjectAddSoftBody(physicobject);
        ScriptPush(lvm->state, softbody);
        lua_setglobal(lvm->state, "sbd");
        return softbody;
    }
    static void build(SoftBody *softbody) {
        PhysicObjectBuild(softbody->physicobject);
        WorldAddPhysicObject(app_world, softbody->physicobject);
    }
    static vec3 near(const SoftBody *softbody, vec3 place) {
        int32_t node = SoftBodyGetClosestNode(softbody, place, false);
        return SoftBodyGetNodeInfo(softbody, uint32_t(node)).location;
    }
    static void done(const std::string &code) { EXPECT_EQ(run(code + " return 'done'"), "done"); }
    void steps(float seconds) {
        for (int i = 0; i < int(seconds * 60); ++i) step(1 / 60.0f);
    }
    static void hold_corners() {
        done("for _, place in ipairs{{-1, -1}, {-1, 1}, {1, -1}, {1, 1}} do"
             " local pin = sbd:AddPinConstraint('corner')"
             " pin.data.pinconstraint.pivotA = Vec3:Set(place[1], place[2], 0) pin:Build() end");
    }
    static float lowest(const SoftBody *softbody) {
        float z = INFINITY;
        const auto &nodes = SoftBodyGetShape(softbody)->m_nodes;
        for (int i = 0; i < nodes.size(); ++i) z = std::min(z, nodes[i].m_x.z());
        return z;
    }
};

TEST_F(SoftBodyTest, ClothHangsFromItsPins) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    build(cloth);
    const SoftShape *shape = SoftBodyGetShape(cloth);
    EXPECT_EQ(shape->m_nodes.size(), 81);
    EXPECT_EQ(shape->m_links.size(), 2 * 72 + 64);
    EXPECT_EQ(shape->m_faces.size(), 128);
    hold_corners();
    done("sbd:RemoveConstraintAt(0) sbd:RemoveConstraintAt(1)"); // the lower ones
    steps(4);
    EXPECT_EQ(near(cloth, {1, 1, 5}), (vec3{1, 1, 5}));
    EXPECT_NEAR(lowest(cloth), 3, 0.4f);
    const Object &object = *cloth->physicobject->object;
    EXPECT_NEAR(object.bounds.max.z, 5 + cloth->margin, 0.01f);
    EXPECT_NEAR(object.model_matrix.r3.z, object.bounds.center.z, 0.01f);
}

// Whatever lies on it would sink in if it slept.
TEST_F(SoftBodyTest, ClothGivesWayAndHolds) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    build(cloth);
    hold_corners();
    steps(5);
    EXPECT_EQ(SoftBodyGetActivationState(cloth), kDeactivated);
    float before = lowest(cloth);
    Object *box = add_box("box", {0, 0, 5.5f}, {0.3f, 0.3f, 0.3f}, 0.5f);
    steps(4);
    EXPECT_EQ(SoftBodyGetActivationState(cloth), kActive);
    EXPECT_LT(lowest(cloth), before - 0.1f);
    EXPECT_GT(box->model_matrix.r3.z, lowest(cloth) + 0.3f);
    EXPECT_LT(box->model_matrix.r3.z, 5);
    ObjectRemovePhysics(box);
    steps(1);
    EXPECT_GT(lowest(cloth), before - 0.02f);
}

TEST_F(SoftBodyTest, SleepsUntilSomethingMoves) {
    Object *floor = add_box("floor", {0, 0, -1}, {5, 5, 1}, 0),
           *bump = add_box("bump", {0, 0, -9}, {0.5f, 0.5f, 0.5f}, 0);
    SoftBody *cloth = add_cloth("cloth", {0, 0, 0.5f});
    build(cloth);
    steps(4);
    EXPECT_EQ(SoftBodyGetActivationState(cloth), kDeactivated);
    EXPECT_NEAR(lowest(cloth), cloth->margin, 0.01f);
    move(bump, {0, 0, -0.4f});
    steps(1);
    EXPECT_EQ(SoftBodyGetActivationState(cloth), kActive);
    move(bump, {0, 0, -9});
    steps(4);
    EXPECT_EQ(SoftBodyGetActivationState(cloth), kDeactivated);
    add_box("box", {0, 0, 1}, {0.3f, 0.3f, 0.3f}, 0.5f);
    SoftBodySetActivationState(cloth, kDisableSimulation);
    steps(1);
    EXPECT_LE(SoftBodyGetShape(cloth)->m_rcontacts.size(), 81) << "one for each node";
    SoftBodyActivate(cloth, true);
    steps(1);
    EXPECT_EQ(SoftBodyGetActivationState(cloth), kActive);
    ObjectRemovePhysics(floor);
    steps(1);
    EXPECT_LT(lowest(cloth), -2);
}

// Bullet takes how far others have pushed it since it fell asleep for its speed.
TEST_F(SoftBodyTest, ClothPushesOneThatSleeps) {
    WorldSetGravity(app_world, {0, -10, 0});
    SoftBody *cloth = nullptr;
    for (float z : {5.0f, 5.3f}) {
        cloth = add_cloth("cloth", {0, 0, z});
        build(cloth);
        hold_corners();
        done("sbd:RemoveConstraintAt(0) sbd:RemoveConstraintAt(1)"); // the lower ones
    }
    steps(10);
    EXPECT_EQ(SoftBodyGetActivationState(cloth), kDeactivated);
    SoftBodySetVelocity(cloth, -1, {0, 0, -2});
    steps(3);
    EXPECT_LT(cloth->physicobject->object->bounds.radius, 2);
}

TEST_F(SoftBodyTest, AnchorsFollowTheirBody) {
    Object *pole = add_box("pole", {-1, 1.5f, 5}, {0.1f, 0.1f, 0.1f}, 0);
    PhysicObjectAddRigidBody(pole->physicobject);
    RigidBodySetKinematic(pole->physicobject->rigidbody, true);
    PhysicObjectBuild(pole->physicobject);
    ScriptPush(lvm->state, pole->physicobject->rigidbody);
    lua_setglobal(lvm->state, "pole");
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    build(cloth);
    done("anchor = sbd:AddAnchorConstraint('a').data.anchorconstraint anchor.pivotA = Vec3:Set(-1, 1, 0)"
         " anchor.rigidbodyB = pole anchor.pivotB = Vec3:Set(0, -.5, 0) anchor.softconstraint:Build()"
         " other = sbd:AddAnchorConstraint('b').data.anchorconstraint other.pivotA = Vec3:Set(1, 1, 0)"
         " other.pivotB = Vec3:Set(0, 0, 1) other.softconstraint:Build()");
    steps(1);
    EXPECT_EQ(near(cloth, {-1, 1, 5}), (vec3{-1, 1, 5}));
    EXPECT_EQ(near(cloth, {1, 1, 6}), (vec3{1, 1, 6}));
    EXPECT_EQ(run("return anchor:GetNodeInfo().mass"), "0");
    ObjectSetBasis(pole, mat4_set_loc(mat4_identity(), {-1, 1.5f, 5.5f}));
    steps(0.1f);
    EXPECT_EQ(near(cloth, {-1, 1, 5.5f}), (vec3{-1, 1, 5.5f}));
    done("other.influence = 0.1");
    steps(2);
    EXPECT_GT(VecDistance(near(cloth, {1, 1, 6}), {1, 1, 6}), 0.001f);
    ObjectRemovePhysics(pole);
    EXPECT_EQ(run("return tostring(anchor.rigidbodyB)"), "nil");
    steps(1);
    EXPECT_EQ(near(cloth, {-1, 1, 5.5f}), (vec3{-1, 1, 5.5f})) << "holds on where the pole was";
    done("sbd:RemoveConstraint(nil)");
    steps(1);
    EXPECT_LT(lowest(cloth), 0);
}

TEST_F(SoftBodyTest, TellsWhatItTouchesAndSticksToIt) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    build(cloth);
    Object *box = add_box("box", {0, 0, 4.5f}, {0.3f, 0.3f, 0.3f}, 10);
    PhysicObjectSetMaterialCallback(cloth->physicobject, true);
    static WorldContact told;
    ListAdd(&box->handler.callbacks, new EventCallback{kOnContact, [] { told = app_event.contact; }});
    steps(0.1f);
    EXPECT_FALSE(told.physicobject0);
    steps(1);
    bool is_first = told.physicobject0 == cloth->physicobject;
    EXPECT_EQ(is_first ? told.physicobject1 : told.physicobject0, box->physicobject);
    vec3 place = is_first ? told.local1 : told.local0; // on the box
    EXPECT_NEAR(std::max({std::abs(place.x), std::abs(place.y), std::abs(place.z)}), 0.3f, 0.1f);
    EXPECT_NEAR(VecMagnitude(told.normal), 1, 1e-3f);
    EXPECT_LT(told.distance, cloth->margin);
    Object *object = cloth->physicobject->object;
    int32_t made = WorldGenerateConstraintsFromContacts(app_world, object, box, false, 0, 1, false);
    EXPECT_GT(made, 1);
    EXPECT_EQ(cloth->constraints.count, made);
    EXPECT_EQ(WorldGenerateConstraintsFromContacts(app_world, object, nullptr, false, 0, 1, true), 0);
}

// A square of triangles, which tilts about the x axis.
static void become_ground(Object *object, Mesh *mesh, float angle) {
    PhysicObject *body = object->physicobject;
    PhysicObjectRemoveCollider(body, nullptr, false);
    *ColliderGetMesh(PhysicObjectAddCollider(body, "mesh", kTriangleMesh)) = mesh;
    ObjectSetBasis(object, mat4_rotate(object->transform.basis_matrix, angle, 1, 0, 0));
    PhysicObjectBuild(body);
}

TEST_F(SoftBodyTest, ClothLiesOnMeshesThatStandStillOrMove) {
    for (float mass : {0.0f, 1000.0f}) {
        Object *ground = add_box("ground", {mass, 0, 0}, {1, 1, 1}, mass);
        become_ground(ground, make_mesh(), 0);
        if (mass) RigidBodySetGravity(ground->physicobject->rigidbody, {0, 1e-6f, 0});
        SoftBody *cloth = add_cloth("cloth", {mass, 0, 0.3f});
        build(cloth);
        steps(1);
        EXPECT_NEAR(near(cloth, {mass, 0, 0}).z, 0.1f, 0.1f) << mass;
    }
    // Whoever parts looks through them all, once for each triangle.
    EXPECT_EQ(WorldGetSoftInfo().m_sparsesdf.ncells, 0) << "pairs share distances";
}

TEST_F(SoftBodyTest, ClothIsThrownByWhatSpringsUp) {
    WorldSetContinuous(app_world, true);
    SoftBody *cloth = add_cloth("cloth", {0, 0, 0.25f});
    build(cloth);
    Object *pad = add_box("pad", {}, {2, 2, 0.1f}, 1);
    RigidBodySetKinematic(pad->physicobject->rigidbody, true);
    step(1 / 60.0f);
    for (float height : {0.22f, 0.44f, 0.66f}) {
        move(pad, {0, 0, height});
        step(1 / 60.0f);
    }
    steps(0.5f);
    EXPECT_GT(lowest(cloth), 3);
}

// By nodes and faces, then by clusters; and what is gone leaves nothing behind.
TEST_F(SoftBodyTest, ClothLiesOnCloth) {
    for (bool by_clusters : {false, true}) {
        SoftBody *lower = add_cloth("lower", {0, 0, 5});
        lower->soft_collision = !by_clusters;
        lower->soft_clusters_collision = lower->clusters_self_collision = by_clusters;
        lower->clusters_generation = 40;
        build(lower);
        hold_corners();
        SoftBody *upper = add_cloth("upper", {0.1f, 0.1f, 5.5f});
        upper->soft_collision = !by_clusters;
        upper->soft_clusters_collision = by_clusters;
        upper->clusters_generation = 40;
        upper->mass = 0.2f;
        build(upper);
        steps(1);
        EXPECT_GT(lowest(upper), 3) << by_clusters;
        ObjectRemovePhysics(lower->physicobject->object);
        steps(1);
        EXPECT_LT(lowest(upper), 2) << by_clusters;
        ObjectRemovePhysics(upper->physicobject->object);
    }
}

// Bullet divides by what two held ends weigh.
TEST_F(SoftBodyTest, WhatCantMoveStaysFinite) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    cloth->mass = 0;
    cloth->velocity_solver = true;
    cloth->pressure_coefficient = 10;
    cloth->pose_frame = true;
    cloth->volume_pose_matching = 0.5f;
    build(cloth);
    done("for _, kind in ipairs{1, 2, 3} do local made = sbd:AddConstraint('c', kind)"
         " if kind == 1 then made.data.anchorconstraint.influence = .5 end made:Build() end");
    steps(0.1f);
    EXPECT_EQ(lowest(cloth), 5);
    done("sbd.mass = 1 sbd:RemoveConstraintAt(0)");
    steps(0.5f);
    EXPECT_LT(lowest(cloth), 4.9f);
}

TEST_F(SoftBodyTest, LinksKeepTheirLength) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    build(cloth);
    const SoftShape *shape = SoftBodyGetShape(cloth);
    auto length = [&] {
        float sum = 0;
        for (int i = 0; i < shape->m_links.size(); ++i) sum += shape->m_links[i].m_rl;
        return sum;
    };
    float before = length();
    hold_corners();
    steps(0.5f);
    for (const char *change :
         {"sbd.mass = 20", "sbd:GetConstraintAt(0).enabled = false", "sbd:SetPose(true, true)",
          "sbd:SetMass(3, 2)", "sbd.randomize_constraints = true"}) {
        done(change);
        steps(0.1f);
        EXPECT_NEAR(length(), before, 1e-3f) << change;
    }
}

// By area, points without faces weigh what others do on average.
TEST_F(SoftBodyTest, MassIsShared) {
    vec3 points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {5, 5, 5}, {-1, 0, 0}};
    uint32_t corners[] = {0, 1, 2, 0, 2, 4, 1, 1, 2, 0, 2, ~0u};
    uint16_t materials[] = {7, 0, 0, 0};
    SoftShape shape(nullptr, &WorldGetSoftInfo());
    SoftShapeBuild(&shape, points, corners, materials, 2);
    EXPECT_EQ(shape.m_faces.size(), 2);
    EXPECT_EQ(shape.m_links.size(), 5);
    SoftShapeSetMass(&shape, 10, true);
    const float masses[] = {2.5f, 1.25f, 2.5f, 1.875f, 1.25f}; // of a sum of 9.375
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(shape.getMass(i), masses[i] * 10 / 9.375f, 1e-4f);
    SoftShapeSetMass(&shape, 0, true);
    SoftShapeSetMass(&shape, 5, false);
    EXPECT_EQ(shape.getTotalMass(), 0); // held nodes stay held
    SoftShapeBend(&shape, 2);
    EXPECT_EQ(shape.m_links.size(), 6); // 1 to 4
    SoftShapeBend(&shape, 0);
    EXPECT_EQ(shape.m_links.size(), 5);
}

TEST_F(SoftBodyTest, ForcesReachNodesThatMove) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    EXPECT_EQ(run("return tostring(sbd.force) .. tostring(sbd:AddForce(-1, Vec3:Set(1, 0, 0))) .."
                  " sbd:GetClosestNode(Vec3:Set(0, 0, 0), true) .. sbd:GetNumConstraintLinks() .."
                  " sbd:GetNodeInfo(0).mass .. sbd:GetActivationState()"),
              "nilfalse-1-102");
    build(cloth);
    done("held, free, force = 7, 8, Vec3:Set(81, 0, 0) sbd:SetMass(held, 0)");
    const std::pair<const char *, const char *> cases[] = {
        {"sbd:AddForce(held, force), sbd:SetForce(held, force), sbd:SetForce(81, force)", "true false false"},
        {"sbd:SetForce(-1, force), sbd.force.x", "true 80"}, // the mean counts the held one
        {"(function() local f = sbd:GetForce(held) sbd:GetForce(free) return f.x end)()",
         "81"}, // both are the one that was read last
        {"sbd:GetForce(free).x, sbd:GetForce(99).x", "81 81"},
        {"sbd:GetNodeInfo(held).mass, sbd:GetNodeInfo(99).mass", "0 0"},
    };
    for (auto [code, expected] : cases) {
        EXPECT_EQ(run("local t = {" + std::string(code) +
                      "} for i = 1, #t do t[i] = tostring(t[i]) end"
                      " return table.concat(t, ' ')"),
                  expected)
            << code;
    }
    done("sbd.velocity.y = 3");
    EXPECT_EQ(run("return sbd:GetVelocity(free).y"), "3");
    EXPECT_EQ(run("sbd:ClearForces() return sbd.force.x"), "0");
}

// Clusters carry joints; whoever makes new ones doesn't lose them.
TEST_F(SoftBodyTest, JointsCarryWhatHangsFromClusters) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    cloth->rigid_collision_type = kRigidSoftClusters;
    cloth->clusters_generation = 4000000000;
    build(cloth);
    hold_corners();
    Object *box = add_box("box", {0, 0, 4}, {0.1f, 0.1f, 0.1f}, 0.1f);
    ScriptPush(lvm->state, box->physicobject);
    lua_setglobal(lvm->state, "box");
    done(
        "joint = sbd:AddLinearJointConstraint('j').data.linearjointconstraint joint.physicobjectB = box"
        " joint.pivotA = Vec3:Set(0, 0, -1) joint.collision_between_bodies = false joint.softconstraint:Build()");
    steps(1);
    EXPECT_NEAR(box->model_matrix.r3.z, 4, 0.01f); // below the held corners, which don't give way
    done("sbd:BuildClusters(3, 0)");
    steps(1);
    EXPECT_NEAR(box->model_matrix.r3.z, 4, 0.01f);
    done("joint.softconstraint.enabled = false");
    steps(1);
    EXPECT_LT(box->model_matrix.r3.z, 1);
    ObjectRemovePhysics(box);
    EXPECT_EQ(run("return tostring(joint.physicobjectB)"), "nil");
    done("sbd:SetRigidCollisionType(1)");
    steps(0.1f);
    EXPECT_EQ(SoftBodyGetShape(cloth)->m_clusters.size(), 0);
}

TEST_F(SoftBodyTest, SticksToWhatItTouches) {
    Object *box = add_box("box", {0, 0, 4}, {0.5f, 0.5f, 0.5f}, 1);
    RigidBodySetKinematic(box->physicobject->rigidbody, true);
    SoftBody *cloth = add_cloth("cloth", {0, 0, 4.6f});
    build(cloth);
    steps(0.3f);
    auto glue = [&](bool with_static) {
        return WorldGenerateConstraintsFromContacts(app_world, cloth->physicobject->object, box, false, 0, 1,
                                                    with_static);
    };
    EXPECT_EQ(glue(false), 0);
    EXPECT_GT(glue(true), 3);
    EXPECT_EQ(glue(true), 0);
    move(box, {0, 0, 9});
    steps(0.5f);
    EXPECT_NEAR(near(cloth, {0, 0, 9}).z, 9.5f, 0.2f);
}

// Whatever the frame rates of the game and the World. In a pause nothing adds up, and no single push gets
// lost.
TEST_F(SoftBodyTest, ForcesActByTheTimeThatPasses) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    cloth->weighted_mass = false;
    cloth->mass = 81; // one a point
    cloth->gravity = {0, 1e-6f, 0};
    build(cloth);
    RigidBody *box = add_box("box", {9, 0, 5}, {0.1f, 0.1f, 0.1f}, 1)->physicobject->rigidbody;
    RigidBodySetGravity(box, cloth->gravity);
    auto push = [&] {
        SoftBodyAddForce(cloth, -1, {0, 0, 6});
        RigidBodyApplyCentralForce(box, {0, 0, 6});
    };
    auto expect_gain = [&](float least, float most) { // since the last time
        for (vec3 velocity : {*SoftBodyGetVelocity(cloth, -1), *RigidBodyGetLinearVelocity(box)}) {
            EXPECT_GT(velocity.z, least);
            EXPECT_LT(velocity.z, most);
        }
        SoftBodyClearVelocities(cloth);
        RigidBodyClearVelocities(box);
    };
    for (uint8_t steps : {30, 60, 240}) {
        app_world->fps = steps;
        for (int frames : {10, 60, 500}) {
            SCOPED_TRACE(testing::Message() << frames << " frames, " << int(steps) << " steps");
            for (int i = 0; i < frames; ++i) push(), step(1.0f / float(frames));
            expect_gain(5.5f, 6.5f);
        }
    }
    app_world->fps = 10;
    step(0.1f);
    expect_gain(-1, 1);
    for (int i = 0; i < 100; ++i) push(), step(0);
    step(0.1f); // one step or two
    expect_gain(0.5f, 1.3f);
    push();
    for (int i = 0; i < 20; ++i) step(0.01f);
    expect_gain(0.5f, 0.7f);
}

// Scripts hear of contacts in the middle of a step.
TEST_F(SoftBodyTest, KeepsWhatAnEventGivesIt) {
    static SoftBodyTest *test;
    static std::vector<SoftBody *> cloths;
    test = this;
    cloths.clear();
    for (float y : {5.0f, 10.0f}) {
        cloths.push_back(add_cloth("cloth", {0, y, 50}));
        build(cloths.back());
    }
    add_box("floor", {0, 0, -1}, {1, 1, 1}, 0);
    Object *box = add_box("box", {0, 0, 3}, {0.5f, 0.5f, 0.5f}, 1);
    ListAdd(&box->handler.callbacks,
            new EventCallback{kOnCollide, [] {
                                  if (cloths.size() > 2) return;
                                  cloths.push_back(test->add_cloth("new", {0, 15, 50}));
                                  build(cloths.back());
                                  SoftBodySetVelocity(cloths[0], -1, {0, 0, 50});
                                  SoftBodySetVelocity(cloths[2], -1, {0, 0, 50});
                                  PhysicObjectResetTransform(cloths[1]->physicobject);
                              }});
    while (cloths.size() < 3) step(1 / 60.0f);
    steps(0.1f);
    EXPECT_GT(SoftBodyGetVelocity(cloths[0], -1)->z, 45);
    EXPECT_GT(SoftBodyGetVelocity(cloths[2], -1)->z, 45);
    EXPECT_NEAR(SoftBodyGetVelocity(cloths[1], -1)->z, -1, 0.3f); // it falls anew
    EXPECT_NEAR(lowest(cloths[1]), 50, 0.1f);
}

TEST_F(SoftBodyTest, ClothsInOnePlaneFallAlike) {
    std::vector<SoftBody *> cloths;
    for (vec3 place : {vec3{0, 0, 50}, vec3{2, 0, 50}, vec3{0.3f, 0.2f, 50}, vec3{0, 9, 50}}) {
        cloths.push_back(add_cloth("cloth", place));
        build(cloths.back());
    }
    steps(1);
    vec3 alone = *SoftBodyGetVelocity(cloths.back(), -1);
    EXPECT_LT(alone.z, -9);
    EXPECT_LT(cloths.back()->physicobject->object->transform.location.z, 46);
    for (SoftBody *cloth : cloths) EXPECT_LT(VecDistance(*SoftBodyGetVelocity(cloth, -1), alone), 0.01f);
}

// They are pinned once there are clusters, which weigh otherwise then.
TEST_F(SoftBodyTest, StiffPiecesHangFromTheirPins) {
    SoftBody *sign = add_cloth("sign", {0, 0, 50});
    sign->rigid_collision_type = kRigidSoftClusters;
    sign->clusters_generation = 4;
    sign->clusters.matching = 0.5f;
    build(sign);
    done("local pin = sbd:AddPinConstraint('corner').data.pinconstraint"
         " pin.pivotA = Vec3:Set(-1, -1, 0) pin.softconstraint:Build()");
    steps(4);
    EXPECT_EQ(near(sign, {-1, -1, 50}), (vec3{-1, -1, 50}));
    EXPECT_LT(lowest(sign), 48);
}

// What lies in one plane can be turned as well.
TEST_F(SoftBodyTest, CardsTumbleAndStayWhole) {
    SoftBody *card = add_cloth("card", {0, 0, 100});
    card->pose_frame = true;
    card->volume_pose_matching = 0.9f;
    build(card);
    const auto &nodes = SoftBodyGetShape(card)->m_nodes;
    for (int i = 0; i < nodes.size(); ++i) {
        vec3 way = {std::sin(i * 1.7f), std::sin(i * 2.3f), std::sin(i * 3.1f)};
        SoftBodySetVelocity(card, i, way * 8);
    }
    for (int i = 0; i < 20; ++i) {
        steps(0.1f);
        vec3 center = SoftShapeGetCenter(*SoftBodyGetShape(card));
        float reach = 0;
        for (int k = 0; k < nodes.size(); ++k)
            reach = std::max(reach, VecDistance(BulletToVec3(nodes[k].m_x), center));
        ASSERT_NEAR(reach, std::sqrt(2.0f), 0.3f) << i;
    }
}

// Nor does it reach what hangs on it.
TEST_F(SoftBodyTest, WhatIsNoNumberStaysWhereItWas) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 50});
    build(cloth);
    Object *box = add_box("box", {0, 0, 40}, {0.1f, 0.1f, 0.1f}, 1);
    auto *anchor = static_cast<AnchorConstraint *>(SoftBodyAddConstraint(cloth, "", kAnchor));
    AnchorConstraintSetRigidBodyB(anchor, box->physicobject->rigidbody);
    AnchorConstraintSetPivotB(anchor, {0, 0, 10});
    anchor->influence = 0.5f;
    SoftConstraintBuild(anchor);
    steps(0.1f);
    float before = lowest(cloth);
    SoftBodySetVelocity(cloth, -1, {NAN, 0, 0});
    steps(0.1f);
    AnchorConstraintSetPivotB(anchor, {0, 0, NAN});
    steps(0.1f);
    EXPECT_NEAR(lowest(cloth), before, 1);
    AnchorConstraintSetPivotB(anchor, {0, 0, 10});
    steps(1);
    EXPECT_LT(lowest(cloth), before - 3);
    EXPECT_LT(RigidBodyGetLinearVelocity(box->physicobject->rigidbody)->z, -5);
    EXPECT_LT(VecDistance(near(cloth, {0, 0, 45}), mat4_get_loc(box->model_matrix)), 12);
}

// Between steps, too, as the screen may be faster than the World.
TEST_F(SoftBodyTest, IsShownWhereWhatItHangsOnIs) {
    Object *kite = add_box("kite", {0, 0, 5}, {0.1f, 0.1f, 0.1f}, 1);
    RigidBodySetGravity(kite->physicobject->rigidbody, {0, 1e-6f, 0});
    SoftBody *tail = add_cloth("tail", {0, 0, 5});
    tail->gravity = {0, 1e-6f, 0};
    build(tail);
    for (vec3 corner : {vec3{-1, -1, 0}, vec3{1, 1, 0}}) {
        auto *anchor = static_cast<AnchorConstraint *>(SoftBodyAddConstraint(tail, "", kAnchor));
        AnchorConstraintSetRigidBodyB(anchor, kite->physicobject->rigidbody);
        anchor->pivotA = anchor->pivotB = corner;
        SoftConstraintBuild(anchor);
    }
    SoftBodySetVelocity(tail, -1, {20, 0, 0});
    RigidBodySetLinearVelocity(kite->physicobject->rigidbody, {20, 0, 0});
    for (int i = 0; i < 100; ++i) {
        float before = kite->model_matrix.r3.x;
        step(0.004f);
        if (i < 10) continue;
        EXPECT_GT(kite->model_matrix.r3.x, before + 0.01f);
        EXPECT_NEAR(tail->physicobject->object->model_matrix.r3.x, kite->model_matrix.r3.x, 0.05f);
    }
}

// What constraints show turned hangs as it was put, and doesn't turn further when it is shifted.
TEST_F(SoftBodyTest, HangsAsItWasPutBesideItsConstraints) {
    Object *object = add_cloth("cloth", {0, 0, 5})->physicobject->object;
    build(object->physicobject->softbody);
    done("turn = scn:GetObject('cloth'):AddConstraint('turn', Constraint.ConstraintType.kOffsetRotation)"
         " turn.enabled, turn.data.offset_rotation.offset.z = true, 10");
    for (int i = 0; i < 3; ++i) {
        steps(0.02f);
        object->transform.location.x += 1;
        ObjectUpdateBasis(object);
        EXPECT_EQ(object->transform.rotation.z, 0);
    }
}

TEST_F(SoftBodyTest, JointsPullTogetherAndLetRest) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    cloth->rigid_collision_type = kRigidSoftClusters;
    cloth->gravity = {0, 1e-6f, 0};
    build(cloth);
    Object *box = add_box("box", {0, 0, 2}, {0.1f, 0.1f, 0.1f}, 1);
    RigidBodySetGravity(box->physicobject->rigidbody, cloth->gravity);
    auto *joint = static_cast<JointConstraint *>(SoftBodyAddConstraint(cloth, "", kLinearJoint));
    joint->collision_between_bodies = false;
    JointConstraintSetPhysicobjectB(joint, box->physicobject);
    SoftConstraintBuild(joint);
    steps(1);
    EXPECT_NEAR(box->model_matrix.r3.z, 3.5f, 0.1f);
    EXPECT_NEAR(lowest(cloth), 3.5f, 0.1f);
    EXPECT_LT(VecMagnitude(*RigidBodyGetLinearVelocity(box->physicobject->rigidbody)), 0.01f);

    WorldRemovePhysicObject(app_world, box->physicobject);
    JointConstraintSetPivotB(joint, {0, 0, 1});
    JointConstraintSetPhysicobjectB(joint, nullptr);
    auto *axis = static_cast<JointConstraint *>(SoftBodyAddConstraint(cloth, "", kAngularJoint));
    JointConstraintSetPivotA(axis, {0, 0, 1});
    SoftConstraintBuild(axis);
    steps(1);
    EXPECT_NEAR(near(cloth, {1, 1, 3.5f}).z, 3.5f, 0.1f);
    EXPECT_NEAR(lowest(cloth), 3.5f, 0.1f);
}

TEST_F(SoftBodyTest, SavedTextMakesItAgain) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    std::string plain = WrittenText(SoftBodyWriteLua, cloth);
    done(
        "sbd.mass = 3 sbd.weighted_mass = false sbd.margin = .1 sbd.aero_model = 5 sbd.gravity = Vec3:Set(1, 2, 3)"
        " sbd:SetIterations(3, 4, true, 5, 6, .5) sbd:SetClusterSettings(-1, .1, .2, .3, .4, .5, 6)"
        " sbd:SetCoefficients(.1, .2, .3, .4) sbd:SetPose(true, false) sbd:SetVolumeSettings(.1, .2)"
        " sbd:SetRigidCollisionType(2) sbd:SetSoftCollisionType(false, true) sbd:BuildClusters(7, 8)"
        " sbd.bending_constraints = 4 sbd.randomize_constraints = false sbd.default_state = 4");
    std::string text = WrittenText(SoftBodyWriteLua, cloth);
    EXPECT_NE(text, plain);
    SoftBody *copy = add_cloth("copy", {0, 0, 5});
    EXPECT_EQ(WrittenText(SoftBodyWriteLua, copy), plain);
    done(text);
    EXPECT_EQ(WrittenText(SoftBodyWriteLua, copy), text);

    done("for kind = 0, 3 do sbd:AddConstraint('one@' .. kind + 5, kind) end");
    std::string constraints = WrittenText(SoftBodyWriteConstraints, *copy);
    ScriptPush(lvm->state, copy->physicobject);
    lua_setglobal(lvm->state, "pob");
    done("sbd:RemoveConstraint(nil) " + constraints);
    EXPECT_EQ(WrittenText(SoftBodyWriteConstraints, *copy), constraints);
}

TEST_F(SoftBodyTest, EndsWithItsMesh) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    build(cloth);
    hold_corners();
    steps(0.5f);
    Object *object = cloth->physicobject->object;
    DynamicMesh *mesh = ObjectGetData<DynamicMesh>(object);
    EXPECT_EQ(mesh->draped.size(), 81u);
    DynamicMeshSetMesh(mesh, nullptr);
    steps(0.1f);
    PhysicObjectBuild(cloth->physicobject);
    EXPECT_EQ(SoftBodyGetShape(cloth)->m_nodes.size(), 0);
    steps(0.1f);
    EXPECT_EQ(mesh->draped.size(), 0u);
    DynamicMeshSetMesh(mesh, make_mesh());
    EXPECT_EQ(object->physicobject, nullptr);
    steps(0.1f);
}

// Nobody knows where the new ones belong.
TEST_F(SoftBodyTest, IsShownAsItsMeshOnceThatHasOtherVertices) {
    for (uint32_t count : {3u, 3000u}) {
        SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
        build(cloth);
        steps(0.1f);
        DynamicMesh *mesh = ObjectGetData<DynamicMesh>(cloth->physicobject->object);
        EXPECT_EQ(mesh->draped.size(), 81u);
        GeometryClear(&mesh->mesh->geometry);
        GeometryAllocVertexArray(&mesh->mesh->geometry, count, false, false, true, 0, false, 0);
        GeometryBuildVertexData(&mesh->mesh->geometry);
        steps(0.1f);
        EXPECT_EQ(mesh->draped.size(), 0u) << count;
    }
}

TEST_F(SceneTest, ClothHangsTheSameOnceItIsLoaded) {
    app_run.stats.app_time = 0;
    ScriptPush(lvm->state, WorldNew());
    lua_setglobal(lvm->state, "wrl");
    run(R"(
        App = {world = wrl}
        Lib:AddAsset('silk', Asset.AssetType.kPhysicMaterial)
        silk = PhysicMaterial.New('silk') silk.linear_stiffness = .5
        Lib:AddAsset('sheet', Asset.AssetType.kMesh)
        local geo = Mesh.New('sheet').geometry
        geo:AllocVertexArray(16, false, false, true, 0, false, 0)
        local vertices, elements = geo.vertex_array, {}
        for i = 0, 15 do
            vertices[i + 1].position = Vec3:Set(i % 4, math.floor(i / 4), 0)
            if i % 4 < 3 and i < 12 then
                for _, corner in ipairs{i, i + 1, i + 5, i, i + 5, i + 4} do elements[#elements + 1] = corner end
            end
        end
        geo.vertex_array = vertices
        geo:AllocPrimitives(1, #elements)
        geo:SetPrimitive(0, 'all', 4, #elements)
        geo.element_array = elements
        geo:CalculateLocalBounds()
        geo:BuildVertexData()
        local function add(name, z)
            local msh = scn:AddDynamicMesh(name)
            msh:SetMesh(Lib:GetMesh('sheet'))
            msh.object.visible = true
            msh.object.location = Vec3:Set(0, 0, z)
            msh.object:Update(true, true)
            local pob = msh.object:AddPhysics()
            local sbd = pob:AddSoftBody()
            sbd:SetPhysicMaterial(0, silk)
            sbd:SetIterations(9, 1, false, 0, 0, 1)
            pob:Build()
            App.world:AddPhysicObject(pob)
            return sbd
        end
        local upper, lower = add('upper', 9), add('lower', 5)
        for x = 0, 3, 3 do
            local sbc = upper:AddPinConstraint('pin')
            sbc.data.pinconstraint.pivotA = Vec3:Set(x, 3, 0)
            sbc:Build()
        end
        local sbc = upper:AddLinearJointConstraint('tie')
        sbc.data.linearjointconstraint.physicobjectB = lower.physicobject
        sbc:Build())");
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    auto hang = [&] {
        for (int i = 0; i < 60; ++i) {
            app_run.stats.app_time += 1 / 60.0f;
            WorldUpdate(app_world);
            UpdatePass().update(scene->objects);
        }
        const Object *upper = SceneGetObject(*scene, "upper"), *lower = SceneGetObject(*scene, "lower");
        return std::pair(upper->bounds.min, lower->bounds.min);
    };
    auto before = hang();
    EXPECT_LT(before.first.z, 8);
    EXPECT_LT(before.second.z, 1);
    EXPECT_EQ(SceneFree(scene), nullptr);
    scene = LibGetScene("level");
    ASSERT_TRUE(scene) << log();
    SceneBegin(scene);
    EXPECT_EQ(SceneGetObject(*scene, "upper")->physicobject->softbody->constraints.count, 3);
    auto again = hang();
    EXPECT_LT(VecDistance(again.first, before.first) + VecDistance(again.second, before.second), 1e-3f);

    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
    WorldFree();
}
