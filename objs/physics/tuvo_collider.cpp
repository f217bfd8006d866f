#include "objs/physics/tuvo_collider.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectshape.h"
#include "objs/physics/tuvo_bullet.h"
#include "objs/physics/tuvo_rigidbody.h"
#include "objs/physics/tuvo_world.h"

#include <BulletCollision/CollisionShapes/btShapeHull.h>
#include <BulletCollision/Gimpact/btGImpactShape.h>
#include <btBulletCollisionCommon.h>

// Copies, which nobody changes while Bullet reads them.
struct ColliderMesh {
    std::vector<vec3> points;
    std::vector<uint32_t> triangles;  // three points each
    std::vector<uint16_t> primitives; // that each triangle belongs to
    btTriangleIndexVertexArray array;
};

AssetUse<Mesh> *ColliderGetMesh(Collider *collider) {
    ColliderData *data = &collider->data;
    return data->type == kTriangleMesh ? &data->trianglemesh.mesh
           : data->type == kConvexHull ? &data->convexhull.mesh
                                       : nullptr;
}

Collider *ColliderNew(PhysicObject *physicobject, const char *text, int32_t type) {
    Collider *collider = new Collider;
    utils_parse_name_uid(collider, text);
    collider->physicobject = physicobject;
    collider->data.type = type;
    collider->physicmaterials.resize(1);
    return collider;
}

static vec3 vec_abs(vec3 v) { return VecMax(v, -v); }

// Half the size along each axis, of the kinds that are no mesh.
static vec3 get_size(const ColliderData &data) {
    switch (data.type) {
    case kBox:
        return data.box.size;
    case kSphere:
        return {data.sphere.radius, data.sphere.radius, data.sphere.radius};
    case kCylinder:
        return {data.cylinder.radius, data.cylinder.radius, data.cylinder.height};
    case kCone:
        return {data.cone.radius, data.cone.radius, data.cone.height};
    default:
        return {data.capsule.radius, data.capsule.radius, data.capsule.height};
    }
}

void ColliderStretch(Collider *collider, vec3 scale) {
    scale = vec_abs(scale);
    auto stretch = [scale](auto *sizes) {
        sizes->radius *= scale.x;
        sizes->height *= scale.z;
    };
    ColliderData &data = collider->data;
    data.box.size = data.box.size * scale;
    data.sphere.radius *= scale.x;
    stretch(&data.cylinder);
    stretch(&data.cone);
    stretch(&data.capsule);
}

// The owner's bounds at present, in its own space.
static vec3 get_bounds(const Object &object) {
    const bbox &box = object.bounds.box;
    vec3 size = {VecDistance(box.p0, box.p1), VecDistance(box.p0, box.p4), VecDistance(box.p1, box.p2)};
    return size * 0.5f / VecMax(vec_abs(mat4_get_scl(object.model_matrix)), {1e-4f, 1e-4f, 1e-4f});
}

static btCollisionShape *make_box(vec3 half, float margin) {
    btBoxShape *box = new btBoxShape(BulletVector(half));
    box->setMargin(MathMin(margin, 0.1f * MathMin(half.x, MathMin(half.y, half.z))));
    return box;
}

static btCollisionShape *make_cylinder(vec3 half, float margin) {
    btCylinderShapeZ *cylinder = new btCylinderShapeZ(BulletVector(half));
    cylinder->setMargin(margin);
    cylinder->setImplicitShapeDimensions(BulletVector(half));
    return cylinder;
}

static btCollisionShape *make_cone(vec3 half, float margin) {
    btConeShapeZ *cone = new btConeShapeZ(half.x, 2 * half.z);
    cone->setMargin(margin);
    return cone;
}

static btCollisionShape *make_simple(int32_t type, vec3 half, float margin) {
    switch (type) {
    case kBox:
        return make_box(half, margin);
    case kSphere:
        return new btSphereShape(half.x);
    case kCylinder:
        return make_cylinder(half, margin);
    case kCone:
        return make_cone(half, margin);
    case kCapsule: // up to its caps
        return new btCapsuleShapeZ(half.x, 2 * MathMax(half.z - half.x, 0));
    default:
        return nullptr;
    }
}

// The points of the mesh; as its owner deforms it, if the collider follows that.
static std::span<const vec3> read_points(Collider *collider, Geometry *geometry) {
    if (!GeometryBuildConvexHull(geometry)) return {};
    Object *object = collider->physicobject->object;
    bool is_deformed = collider->dynamic && object->kind->deform && ObjectGetGeometry(object) == geometry &&
                       object->kind->deform(object->data.record);
    GeometryUpdateConvexHull(geometry, is_deformed);
    return SideDataItems<const vec3>(geometry->convex_hull.points);
}

static std::span<const vec3> get_points(Collider *collider, Geometry *geometry) {
    std::span<const vec3> points = collider->source.points;
    return points.empty() ? read_points(collider, geometry) : points;
}

static btCollisionShape *make_hull(Collider *collider, Geometry *geometry, const btVector3 &scale) {
    std::span<const vec3> points = get_points(collider, geometry);
    if (points.empty()) return nullptr;
    btConvexHullShape *hull = new btConvexHullShape(&points[0].x, int(points.size()), sizeof(vec3));
    if (collider->data.convexhull.reduction) {
        hull->setMargin(0); // or the reduced hull would take it in
        btShapeHull reduced(hull);
        if (reduced.buildHull(0)) {
            delete hull;
            hull = new btConvexHullShape(&reduced.getVertexPointer()->x(), reduced.numVertices());
        }
    }
    hull->setMargin(collider->margin);
    hull->setLocalScaling(scale);
    return hull;
}

static bool is_whole(std::span<const uint32_t> triangle, std::span<const vec3> points) {
    for (uint32_t point : triangle) {
        if (point >= points.size() || VecDot(points[point], vec3()) != 0) return false;
    }
    return triangle[0] != triangle[1] && triangle[1] != triangle[2] && triangle[2] != triangle[0];
}

// Mirrored ones go around their corners the other way, or rays would take the outside for the inside.
static ColliderMesh *copy_mesh(Collider *collider, Geometry *geometry, bool is_mirrored) {
    const TriangleMeshData *data = GeometryBuildTriangleMesh(geometry);
    if (!data) return nullptr;
    std::span<const vec3> points = get_points(collider, geometry);
    std::span<const uint32_t> triangles = SideDataItems<const uint32_t>(data->indices);
    std::span<const uint16_t> primitives = SideDataItems<const uint16_t>(data->primitive_numbers);
    ColliderMesh *mesh = new ColliderMesh;
    mesh->points.assign(points.begin(), points.end());
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        std::span<const uint32_t> triangle = triangles.subspan(i, 3);
        if (!is_whole(triangle, points)) continue;
        mesh->triangles.insert(mesh->triangles.end(), triangle.begin(), triangle.end());
        if (is_mirrored) std::swap(mesh->triangles.back(), mesh->triangles.end()[-2]);
        mesh->primitives.push_back(i / 3 < primitives.size() ? primitives[i / 3] : 0);
    }
    if (mesh->triangles.empty()) {
        delete mesh;
        return nullptr;
    }
    btIndexedMesh indexed;
    indexed.m_numTriangles = int(mesh->primitives.size());
    indexed.m_triangleIndexBase = reinterpret_cast<const unsigned char *>(mesh->triangles.data());
    indexed.m_triangleIndexStride = 3 * sizeof(uint32_t);
    indexed.m_numVertices = int(mesh->points.size());
    indexed.m_vertexBase = reinterpret_cast<const unsigned char *>(mesh->points.data());
    indexed.m_vertexStride = sizeof(vec3);
    mesh->array.addIndexedMesh(indexed);
    return mesh;
}

// Bullet has trees of triangles only for what no force moves.
static btCollisionShape *make_trianglemesh(const Collider &collider, ColliderMesh *mesh,
                                           const btVector3 &scale) {
    mesh->array.setScaling(scale);
    const RigidBody *rigidbody = collider.physicobject->rigidbody;
    btCollisionShape *shape;
    if (rigidbody && RigidBodyMoves(*rigidbody)) {
        btGImpactMeshShape *moving = new btGImpactMeshShape(&mesh->array);
        moving->setLocalScaling(scale);
        moving->updateBound();
        shape = moving;
    } else {
        shape = new btBvhTriangleMeshShape(&mesh->array, collider.data.trianglemesh.compression);
    }
    shape->setMargin(collider.margin);
    return shape;
}

// Bullet can't do with no size at all.
static vec3 get_scale(const PhysicObject &physicobject) {
    return VecMap([](float s) { return std::fabs(s) < 1e-4f ? std::copysign(1e-4f, s) : s; },
                  physicobject.scale);
}

static btTransform get_place(const Collider &collider) {
    const PhysicObject &physicobject = *collider.physicobject;
    btTransform place = BulletPlace(collider.local_matrix);
    place.setOrigin(place.getOrigin() * BulletVector(physicobject.scale));
    bool is_upside_down = mat4_get_scl(collider.local_matrix).x * physicobject.scale.x < 0;
    if (collider.data.type == kCone && is_upside_down)
        place.setBasis(place.getBasis() * btMatrix3x3(1, 0, 0, 0, -1, 0, 0, 0, -1));
    return place;
}

static int find_child(const btCompoundShape &compound, const btCollisionShape *shape) {
    for (int i = compound.getNumChildShapes(); i-- > 0;) {
        if (compound.getChildShape(i) == shape) return i;
    }
    return -1;
}

// Puts another shape, or none, in the place of the one that there is: the one road on which a body's shape
// changes.
static void replace_shape(Collider *collider, btCollisionShape *shape, ColliderMesh *mesh) {
    if (collider->shape) world_forget_shape(collider->shape);
    btCollisionShape *old = std::exchange(collider->shape, shape);
    ColliderMesh *old_mesh = std::exchange(collider->mesh, mesh);
    if (shape) shape->setUserPointer(collider);
    PhysicObject *physicobject = collider->physicobject;
    if (btCompoundShape *compound = physicobject->compound_shape) {
        int child = old ? find_child(*compound, old) : -1;
        if (child >= 0 && shape) {
            btCompoundShapeChild &entry = compound->getChildList()[child];
            entry.m_childShape = shape;
            entry.m_childShapeType = shape->getShapeType();
            entry.m_childMargin = shape->getMargin();
            compound->updateChildTransform(child, get_place(*collider));
        } else if (child >= 0) {
            compound->removeChildShapeByIndex(child);
        } else if (shape) {
            compound->addChildShape(get_place(*collider), shape);
        }
        physicobject_reshape(physicobject);
    }
    delete old;
    delete old_mesh;
}

void ColliderFreeShape(Collider *collider) { replace_shape(collider, nullptr, nullptr); }

static void make_shape(Collider *collider, bool follows_bounds) {
    const PhysicObject &physicobject = *collider->physicobject;
    vec3 scale = get_scale(physicobject);
    AssetUse<Mesh> *use = ColliderGetMesh(collider);
    if (!use) {
        vec3 size = follows_bounds ? get_bounds(*physicobject.object) : get_size(collider->data);
        if (follows_bounds && collider->data.type == kSphere)
            size.x = MathMax(size.x, MathMax(size.y, size.z));
        size = vec_abs(size * scale);
        return replace_shape(collider, make_simple(collider->data.type, size, collider->margin), nullptr);
    }
    if (!*use) return replace_shape(collider, nullptr, nullptr);
    Geometry *geometry = &(*use)->geometry;
    btVector3 stretch = BulletVector(scale * mat4_get_scl(collider->local_matrix));
    if (collider->data.type == kConvexHull)
        return replace_shape(collider, make_hull(collider, geometry, stretch), nullptr);
    ColliderMesh *mesh = copy_mesh(collider, geometry, stretch.x() < 0);
    replace_shape(collider, mesh ? make_trianglemesh(*collider, mesh, stretch) : nullptr, mesh);
    ColliderSetTraversalMode(collider);
}

void ColliderBuild(Collider *collider) {
    collider->source = {};
    make_shape(collider, false);
}

void ColliderSetTraversalMode(Collider *collider) {
    btCollisionShape *shape = collider->shape;
    if (!shape || shape->getShapeType() != TRIANGLE_MESH_SHAPE_PROXYTYPE) return;
    static_cast<btBvhTriangleMeshShape *>(shape)->getOptimizedBvh()->setTraversalMode(
        btQuantizedBvh::btTraversalMode(physic_traversal_mode));
}

void ColliderUpdate(Collider *collider) {
    if (!collider->shape) return;
    ProfilerZone zone("ColliderUpdate");
    ColliderBuild(collider);
}

static ColliderSource find_source(Collider *collider, AssetUse<Mesh> *use) {
    const PhysicObject &physicobject = *collider->physicobject;
    ColliderSource source = {.scale = get_scale(physicobject)};
    if (!use) source.bounds = get_bounds(*physicobject.object);
    if (use && *use) {
        std::span<const vec3> points = read_points(collider, &(*use)->geometry);
        source.points.assign(points.begin(), points.end());
    }
    return source;
}

static bool are_near(const ColliderSource &a, const ColliderSource &b, float tolerance) {
    auto is_near = [=](vec3 p, vec3 q) {
        return VecDistance(p, q) <= tolerance * MathMin(VecMagnitude(q), 4); // long ones may be thin
    };
    return is_near(a.scale, b.scale) && is_near(a.bounds, b.bounds) &&
           std::ranges::equal(a.points, b.points, is_near);
}

// Another shape ends all contacts and wakes who lies there, so there is one only when something has changed.
void ColliderDynamicUpdate(Collider *collider) {
    if (!collider->shape) return;
    ProfilerZone zone("ColliderDynamicUpdate");
    const Object *object = collider->physicobject->object;
    AssetUse<Mesh> *use = ColliderGetMesh(collider);
    bool has_skin = object->data.type == ObjectType::kSkeletalMesh && ObjectGetGeometry(object);
    if (use && *use && has_skin && ObjectGetGeometry(object) != &(*use)->geometry) {
        collider->dynamic = false; // nothing moves its points
        return;
    }
    ColliderSource source = find_source(collider, use);
    // The bounds of what turns are never quite the same, the less so the farther it is from the origin.
    if (are_near(source, collider->source, use ? 1e-5f : 1e-3f)) return;
    collider->source = std::move(source);
    make_shape(collider, true);
}

void ColliderFree(Collider *collider) {
    ColliderFreeShape(collider);
    RefFree(collider);
}

void ColliderSetName(Collider *collider, const char *name) {
    ListRenameAnew(collider, name, collider->physicobject->colliders);
}

bool ColliderSetGeometry(Collider *collider, const char *name) {
    return ColliderGetMesh(collider) && ColliderSetMesh(collider, LibGetMesh(name));
}

bool ColliderSetMesh(Collider *collider, Mesh *mesh) {
    AssetUse<Mesh> *use = ColliderGetMesh(collider);
    if (!use) return false;
    *use = mesh;
    bool has_slots = collider->data.type == kTriangleMesh && *use;
    collider->physicmaterials.clear();
    collider->physicmaterials.resize(has_slots ? (*use)->geometry.primitive_names.size() : 1);
    ColliderFreeShape(collider);
    return true;
}

bool ColliderSetPhysicMaterial(Collider *collider, uint16_t index, PhysicMaterial *physicmaterial) {
    bool has_slots = collider->data.type == kTriangleMesh;
    const AssetUse<Mesh> &mesh = collider->data.trianglemesh.mesh;
    if (has_slots && mesh.missing && index >= collider->physicmaterials.size())
        collider->physicmaterials.resize(index + size_t(1)); // nobody knows how many it had
    bool has_mesh = mesh || mesh.missing;
    if (has_slots && (!has_mesh || index >= collider->physicmaterials.size())) return false;
    collider->physicmaterials[has_slots ? index : 0] = physicmaterial;
    WorldNoteChange(collider->physicobject);
    return true;
}

int32_t PhysicObjectFindCollider(const PhysicObject &physicobject, vec3 place) {
    for (int32_t i = physicobject.colliders.count; i-- > 0;) {
        const btCollisionShape *shape = physicobject.colliders[size_t(i)]->shape;
        if (!shape || !physicobject.collision_object) continue;
        btVector3 center;
        btScalar radius;
        shape->getBoundingSphere(center, radius);
        int child = find_child(*physicobject.compound_shape, shape);
        btTransform where = physicobject.collision_object->getWorldTransform() *
                            physicobject.compound_shape->getChildTransform(child);
        if ((where * center).distance(BulletVector(place)) < radius) return i;
    }
    return -1;
}

PhysicMaterial *ColliderGetMaterialOf(const Collider &collider, int32_t primitive) {
    size_t slot = collider.data.type == kTriangleMesh ? size_t(primitive) : 0;
    return slot < collider.physicmaterials.size() ? collider.physicmaterials[slot].record : nullptr;
}

PhysicMaterial *ColliderFindMaterial(const Collider *collider, int32_t index) {
    if (!collider || index < 0) return nullptr;
    if (collider->data.type != kTriangleMesh) return ColliderGetMaterialOf(*collider, 0);
    if (!collider->mesh || size_t(index) >= collider->mesh->primitives.size()) return nullptr;
    return ColliderGetMaterialOf(*collider, collider->mesh->primitives[size_t(index)]);
}
