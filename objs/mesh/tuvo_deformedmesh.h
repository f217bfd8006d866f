// What all objects have that show a mesh in a shape of their own: bent by bones, or drawn towards other
// meshes. Their records begin with it.
//
// Such objects take turns with the geometry's packed vertices. Whoever needs its shape writes it there, from
// what the geometry's cache holds, and gives it to OpenGL at once:
//
//     if (has_moved || DeformedMeshIsOutdated(*mesh)) {
//         MeshBuildCache(mesh->mesh); // the vertices are the mesh's own again
//         bend(&mesh->mesh->geometry);
//         DeformedMeshUpload(mesh);
//     }
//
// Until then the mesh is shown as it is. When a script asks for the shape, the geometry's is_posed lets it
// read the vertices.
#pragma once

#include "objs/mesh/tuvo_materialslot.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_objectkind.h"

struct DeformedMesh {
    Object *object = nullptr; // owner
    AssetUse<Mesh> mesh;
    MaterialSlots material_slots;        // for the levels of the geometry
    uint32_t vertex_buffer = 0;          // 0 while the mesh is shown as it is
    std::vector<uint32_t> vertex_arrays; // one a level of detail, 0 until it is drawn
    uint32_t generation = 0;             // of the geometry's data that the buffer was made from
};

void DeformedMeshSetMesh(DeformedMesh *mesh, Mesh *shown); // null lets go of everything
void DeformedMeshShow(DeformedMesh *mesh, Mesh *shown);    // in the same materials
bool DeformedMeshIsOutdated(const DeformedMesh &mesh);     // its geometry has changed
void DeformedMeshUpload(DeformedMesh *mesh);
void DeformedMeshRestore(DeformedMesh *mesh); // shows the mesh as it is from now on

bool DeformedMeshSetMaterial(DeformedMesh *mesh, uint8_t lod, uint32_t key, uint16_t primitive,
                             Material *material);
Material *DeformedMeshGetMaterial(const DeformedMesh &mesh, uint8_t lod, uint32_t key, size_t primitive);
bool DeformedMeshCopyMaterials(DeformedMesh *mesh, uint8_t lod, uint32_t from, uint32_t to);
void DeformedMeshTakeMaterials(DeformedMesh *mesh, const MaterialSlots &others); // on every level
void DeformedMeshWriteMaterials(const DeformedMesh &mesh, LuaText *text);        // for the variable "msh"

void DeformedMeshSetBounds(Object *object, LocalBounds shape); // the box's corners from the lowest on
void DeformedMeshUpdateBounds(const DeformedMesh *mesh, Object *object); // of the mesh as it is

// As the table of kinds asks for it.
int DeformedMeshCountLODs(const DeformedMesh *mesh);
int DeformedMeshSelectLOD(const DeformedMesh *mesh, const Camera &camera);
ShownPart DeformedMeshGetPart(const DeformedMesh *mesh, int lod, size_t part);
void DeformedMeshBindPart(DeformedMesh *mesh, int lod, size_t part); // what is uploaded
Material *DeformedMeshGetPartMaterial(const DeformedMesh *mesh, int lod, size_t part, uint32_t key,
                                      size_t primitive);
ObjectShape DeformedMeshGetShape(const DeformedMesh *mesh);
