#include "objs/physics/tuvo_collider.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kBoxCollider[] = {
    copy("size", &BoxCollider::size),
    copy("margin", &BoxCollider::margin),
};
static const ScriptMember kSphereCollider[] = {
    number("radius", &SphereCollider::radius),
    number("margin", &SphereCollider::margin),
};
static const ScriptMember kCylinderCollider[] = {
    number("height", &CylinderCollider::height),
    number("radius", &CylinderCollider::radius),
    copy("margin", &CylinderCollider::margin),
};
static const ScriptMember kCapsuleCollider[] = {
    number("height", &CapsuleCollider::height),
    number("radius", &CapsuleCollider::radius),
};
static const ScriptMember kConeCollider[] = {
    number("height", &ConeCollider::height),
    number("radius", &ConeCollider::radius),
};

template <class Record> static Geometry *get_geometry(Record *record) {
    Mesh *mesh = record->mesh;
    return mesh ? &mesh->geometry : nullptr;
}

static const ScriptMember kTriangleMeshCollider[] = {
    property("geometry", get_geometry<TriangleMeshCollider>),
    number("compression", &TriangleMeshCollider::compression),
};
static const ScriptMember kConvexHullCollider[] = {
    property("geometry", get_geometry<ConvexHullCollider>),
    number("reduction", &ConvexHullCollider::reduction),
};

template <int32_t Type> static bool is(const void *data) {
    return static_cast<const ColliderData *>(data)->type == Type;
}

static const ScriptMember kColliderData[] = {
    number("type", &ColliderData::type, kReadOnly),
    view("box", &ColliderData::box, kReadOnly).when(is<kBox>),
    view("sphere", &ColliderData::sphere, kReadOnly).when(is<kSphere>),
    view("cylinder", &ColliderData::cylinder, kReadOnly).when(is<kCylinder>),
    view("cone", &ColliderData::cone, kReadOnly).when(is<kCone>),
    view("capsule", &ColliderData::capsule, kReadOnly).when(is<kCapsule>),
    view("trianglemesh", &ColliderData::trianglemesh, kReadOnly).when(is<kTriangleMesh>),
    view("convexhull", &ColliderData::convexhull, kReadOnly).when(is<kConvexHull>),
};

static void note_work(Collider *collider) { physicobject_note_work(collider->physicobject); }

static const char *get_name(Collider *collider) { return collider->name; }

static PhysicMaterial *get_physicmaterial(Collider *collider, uint16_t index) {
    return index < collider->physicmaterials.size() ? collider->physicmaterials[index].record : nullptr;
}

static const ScriptMember kCollider[] = {
    reference("physicobject", &Collider::physicobject),
    view("data", &Collider::data, kReadOnly),
    count("physicmaterial_count", &Collider::physicmaterials),
    number("dynamic", &Collider::dynamic).then(note_work),
    property("name", "char *", get_name, ColliderSetName),
    number("margin", &Collider::margin).then(ColliderUpdate),
    view("local_matrix", &Collider::local_matrix).then(ColliderUpdate),
    number("uid", &Collider::uid, kReadOnly),
    method("SetPhysicMaterial", ColliderSetPhysicMaterial),
    method("GetPhysicMaterial", get_physicmaterial),
    method("SetGeometry", ColliderSetGeometry),
    method("Update", ColliderUpdate),
};

static const ScriptClass kClasses[] = {
    script_class<BoxCollider>("BoxCollider", kBoxCollider, kZeroIsFalse),
    script_class<SphereCollider>("SphereCollider", kSphereCollider, kZeroIsFalse),
    script_class<CylinderCollider>("CylinderCollider", kCylinderCollider, kZeroIsFalse),
    script_class<CapsuleCollider>("CapsuleCollider", kCapsuleCollider, kZeroIsFalse),
    script_class<ConeCollider>("ConeCollider", kConeCollider, kZeroIsFalse),
    script_class<TriangleMeshCollider>("TriangleMeshCollider", kTriangleMeshCollider, kZeroIsFalse),
    script_class<ConvexHullCollider>("ConvexHullCollider", kConvexHullCollider, kZeroIsFalse),
    script_class<ColliderData>("ColliderData", kColliderData, kZeroIsFalse),
    script_class<Collider>("Collider", kCollider, kZeroIsFalse),
};

static const ScriptConstant kCollisionBounds[] = {{"kBox", kBox},
                                                  {"kSphere", kSphere},
                                                  {"kCylinder", kCylinder},
                                                  {"kCapsule", kCapsule},
                                                  {"kCone", kCone},
                                                  {"kTriangleMesh", kTriangleMesh},
                                                  {"kConvexHull", kConvexHull}};
static const ScriptGroup kGroups[] = {{"_kCollisionBounds", "CollisionBounds", kCollisionBounds}};

extern const ScriptModule kColliderModule = {.name = "Collider", .classes = kClasses, .groups = kGroups};
