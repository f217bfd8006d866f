#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_dynamicmesh.h"
#include "objs/mesh/tuvo_surface.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softshape.h"
#include "tests/physics_fixture.h"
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
    static vec3 at(const SoftBody *softbody, vec3 local) {
        int32_t node = SoftBodyGetClosestNode(softbody, local, true);
        return SoftBodyGetNodeInfo(softbody, uint32_t(node)).location;
    }
    static void done(const std::string &code) { EXPECT_EQ(run(code + " return 'done'"), "done"); }
    void steps(float seconds) {
        for (int i = 0; i < int(seconds * 60); ++i) step(1 / 60.0f);
    }
};

TEST_F(SoftBodyTest, ClothHangsFromItsPins) {
    SoftBody *cloth = add_cloth("cloth", {0, 0, 5});
    build(cloth);
    const SoftShape *shape = SoftBodyGetShape(cloth);
    EXPECT_EQ(shape->m_nodes.size(), 81);
    EXPECT_EQ(shape->m_links.size(), 2 * 72 + 64);
    EXPECT_EQ(shape->m_faces.size(), 128);
    done("for _, x in ipairs{-1, 1} do local pin = sbd:AddPinConstraint('corner')"
         " pin.data.pinconstraint.pivotA = Vec3:Set(x, 1, 0) pin:Build() end");
    steps(4);
    vec3 held = at(cloth, {0, 0, 0});
    EXPECT_LT(held.z, 4.5f);
    float lowest = 5, highest = 0;
    for (int i = 0; i < 81; ++i) {
        lowest = std::min(lowest, shape->m_nodes[i].m_x.z());
        highest = std::max(highest, shape->m_nodes[i].m_x.z());
    }
    EXPECT_EQ(highest, 5);
    EXPECT_NEAR(lowest, 3, 0.4f);
}
