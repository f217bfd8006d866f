// A part of the shape that a PhysicObject has for others. Whoever changes the settings of its kind calls
// ColliderUpdate, or builds the PhysicObject.
#pragma once

#include "objs/mesh/tuvo_mesh.h"
#include "objs/physics/tuvo_physicmaterial.h"
#include "objs/physics/tuvo_physicobject.h"

class btCollisionShape;
struct ColliderMesh;

enum CollisionBounds : int32_t { kBox, kSphere, kCylinder, kCone, kCapsule, kTriangleMesh, kConvexHull };

// Sizes and heights are halves, a capsule's with its caps; long shapes lie along Z. Colliders have one margin
// for all kinds, which lies around cylinders and cones, and leave those of the kinds alone.
struct BoxCollider {
    vec3 size, margin;
};
struct SphereCollider {
    float radius = 0, margin = 0;
};
struct CylinderCollider {
    float height = 0, radius = 0;
    vec2 margin;
};
struct ConeCollider {
    float height = 0, radius = 0;
};
struct CapsuleCollider {
    float height = 0, radius = 0;
};
struct TriangleMeshCollider {
    AssetUse<Mesh> mesh;
    bool compression = false; // of the tree that finds triangles
};
struct ConvexHullCollider {
    AssetUse<Mesh> mesh;
    bool reduction = false; // to fewer points
};

// Only the kind's own settings count.
struct ColliderData {
    int32_t type = kBox; // other numbers have no shape
    BoxCollider box;
    SphereCollider sphere;
    CylinderCollider cylinder;
    ConeCollider cone;
    CapsuleCollider capsule;
    TriangleMeshCollider trianglemesh;
    ConvexHullCollider convexhull;
};

// The settings of its kind, of the record that the variable holds.
void ColliderDataWriteLua(const ColliderData &data, const std::string &variable, LuaText *text);

// What a dynamic collider has its shape from.
struct ColliderSource {
    vec3 scale, bounds;       // its owner's; with a mesh the bounds don't count
    std::vector<vec3> points; // the mesh's
};

struct Collider : Named {
    PhysicObject *physicobject = nullptr; // owner
    ColliderData data;
    mat4 local_matrix = mat4_identity(); // within the owner; its scale counts for meshes only
    bool dynamic = false;                // follows its owner's bounds, or its mesh
    float margin = 0.04f;
    std::vector<AssetUse<PhysicMaterial>> physicmaterials; // one for each primitive of a triangle mesh
    btCollisionShape *shape = nullptr;                     // from the first building on
    ColliderMesh *mesh = nullptr;                          // the triangles of such a shape
    ColliderSource source;                                 // none before it first follows
};

Collider *ColliderNew(PhysicObject *physicobject, const char *text, int32_t type);
void ColliderFree(Collider *collider); // not out of its owner's list

void ColliderSetName(Collider *collider, const char *name);
bool ColliderSetGeometry(Collider *collider, const char *mesh); // by name or uid; false for kinds without one
bool ColliderSetMesh(Collider *collider, Mesh *mesh); // likewise; one without a library entry isn't saved
bool ColliderSetPhysicMaterial(Collider *collider, uint16_t index, PhysicMaterial *physicmaterial);

void ColliderStretch(Collider *collider, vec3 scale); // its own sizes, which meshes don't have

AssetUse<Mesh> *ColliderGetMesh(Collider *collider); // null for kinds without one

// The shape, and its place in the owner's compound, as the settings ask for them.
void ColliderBuild(Collider *collider);
void ColliderUpdate(Collider *collider); // follows changed settings, once it is built
void ColliderFreeShape(Collider *collider);
void ColliderSetTraversalMode(Collider *collider); // from physic_traversal_mode
void ColliderDynamicUpdate(Collider *collider); // to the owner's bounds, or to where the mesh has its points

// The last of the colliders whose ball, as large as its shape, holds the place in the world; -1 for none.
int32_t PhysicObjectFindCollider(const PhysicObject &physicobject, vec3 place);
// Of one of its mesh's primitives, or of the whole collider if it has none.
PhysicMaterial *ColliderGetMaterialOf(const Collider &collider, int32_t primitive);
// That a contact with the shape's part of this number meets, or null.
PhysicMaterial *ColliderFindMaterial(const Collider *collider, int32_t index);
