// What hides objects: a mesh, mostly a few large triangles inside a wall or a hill. Layers that test for
// occlusion don't draw what lies behind it; see objs/scene/tuvo_occlusion.h.
#pragma once

#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_objectkind.h"

struct Occluder {
    Object *object = nullptr; // owner
    AssetUse<Mesh> mesh;
    bool double_sided = false; // hides from behind, too
};

Occluder *OccluderNew(Object *object);
void OccluderFree(Occluder *occluder);
void OccluderSetMesh(Occluder *occluder, Mesh *mesh);
void OccluderWriteMesh(const Occluder *occluder, LuaText *text); // as "occ"

// As the table of kinds asks for it.
void OccluderUpdateBounds(Occluder *occluder, Object *object);
int OccluderCountLODs(const Occluder *occluder);
int OccluderSelectLOD(const Occluder *occluder, const Camera &camera);
ShownPart OccluderGetPart(const Occluder *occluder, int lod, size_t part);
ObjectShape OccluderGetShape(const Occluder *occluder);
void OccluderSetShape(Occluder *occluder, const ObjectShape &shape);
