#include "objs/mesh/tuvo_materialslot.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectshape.h"
#include "objs/object/tuvo_objecttext.h"
#include "tests/object_fixture.h"

// Two kinds that show a mesh.
struct Shown {
    Mesh *mesh = nullptr;
    std::vector<MaterialSlot> materials = {};
};

struct ObjectShapeTest : ObjectTest {
    ObjectShapeTest() {
        for (ObjectKind *kind : {&first, &second}) {
            *kind = {.type = kind->type, .name = kind->name, .member = kind->member, .is_geometry = true};
            kind->make = [](Object *, int) -> void * { return new Shown; };
            kind->free = [](void *record) { delete static_cast<Shown *>(record); };
            kind->get_shape = [](void *record) {
                auto *shown = static_cast<Shown *>(record);
                return ObjectShape{shown->mesh, &shown->materials};
            };
            kind->set_shape = [](void *record, const ObjectShape &shape) {
                *static_cast<Shown *>(record) = {shape.mesh, *shape.materials};
            };
        }
    }
    ~ObjectShapeTest() override {
        while (scene.objects.count) ObjectFree(scene.objects[0]);
        first = kinds[0];
        second = kinds[1];
    }
    ObjectKind &first = ObjectGetKind(ObjectType::kOccluder);
    ObjectKind &second = ObjectGetKind(ObjectType::kAdaptiveMesh);
    ObjectKind kinds[2] = {first, second};
};

TEST_F(ObjectShapeTest, ConvertsBetweenKindsThatShowAMesh) {
    Mesh mesh;
    Object *object = add("wall", nullptr, first.type), *empty = add("empty");
    EXPECT_FALSE(ObjectConvert(object, second.type)); // nothing to show yet
    EXPECT_EQ(ObjectGetGeometry(object), nullptr);
    EXPECT_EQ(ObjectGetGeometry(empty), nullptr);

    auto *shown = static_cast<Shown *>(object->data.record);
    shown->mesh = &mesh;
    shown->materials.resize(2);
    EXPECT_FALSE(ObjectConvert(object, first.type));
    EXPECT_FALSE(ObjectConvert(object, ObjectType::kText));
    EXPECT_FALSE(ObjectConvert(object, ObjectType(12345)));
    EXPECT_FALSE(ObjectConvert(empty, first.type));
    EXPECT_TRUE(ObjectConvert(object, second.type));
    EXPECT_EQ(object->data.type, second.type);
    EXPECT_EQ(static_cast<Shown *>(object->data.record)->materials.size(), 2u);
    EXPECT_EQ(ObjectGetGeometry(object), &mesh.geometry);
}
