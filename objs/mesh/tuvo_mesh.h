// The mesh asset: a geometry and what OpenGL holds of it, made level by level when something first draws
// them. The data leaves memory once OpenGL has it, and comes back from the side files when the engine itself
// needs it.
#pragma once

#include "objs/mesh/tuvo_geometry.h"

struct Camera;
struct Object;
struct ShownPart;

struct Mesh {
    Asset *asset = nullptr;
    Geometry geometry;
    uint32_t vertex_buffer = 0;
    std::vector<uint32_t> vertex_arrays;   // one a level of detail, 0 until it is drawn
    std::vector<uint32_t> element_buffers; // likewise
    uint32_t generation = 0;               // of the geometry's data that these hold
};

Mesh *MeshNew(const char *name); // a name, or null
Mesh *MeshFree(Mesh *mesh);      // null when it was freed

// Makes sure that OpenGL has the level and leaves the chosen objects bound. Gives the vertex buffer.
uint32_t MeshSetLOD(Mesh *mesh, uint8_t lod, bool use_vertex_array, bool bind_vertex_buffer,
                    bool bind_element_buffer);
void MeshBindLOD(Mesh *mesh, uint8_t lod); // all that a draw needs
// The same with vertices in a buffer of their own, which has a vertex array for each level too.
void MeshBindLOD(Mesh *mesh, uint8_t lod, uint32_t vertex_buffer, std::vector<uint32_t> *vertex_arrays);
// What the kinds of object answer that show a whole mesh, and null while they have none.
int MeshCountLODs(const Mesh *mesh);
int MeshSelectLOD(const Mesh *mesh, const Object &object, const Camera &camera); // by its own lod_details
int MeshSelectLOD(const Mesh *mesh, const Object &object, const Camera &camera, float threshold);
ShownPart MeshGetPart(Mesh *mesh, int lod);
void MeshUpdateBounds(const Mesh *mesh, Object *object);
// Draws one of the level's primitives from what is bound.
void GeometryDrawPrimitive(const GeometryLOD &lod, size_t primitive);
void MeshUpdateVertexBuffer(Mesh *mesh); // when there is one

// Whoever deforms the packed vertices first builds the cache, which holds them as they were, and starts from
// it. Restoring undoes the deformation.
void MeshBuildCache(Mesh *mesh);
void MeshRestore(Mesh *mesh);

void MeshWriteLua(Mesh *mesh, LuaText *text);
