// The mesh asset: a geometry and what OpenGL holds of it, made level by level when something first draws
// them.
#pragma once

#include "objs/mesh/tuvo_geometry.h"

struct Mesh {
    Asset *asset = nullptr;
    Geometry geometry;
    uint32_t vertex_buffer = 0;
    std::vector<uint32_t> vertex_arrays;   // one a level of detail, 0 until it is drawn
    std::vector<uint32_t> element_buffers; // likewise
    std::vector<uint8_t> cache;            // the packed vertices as they were saved, for what deforms them
};

Mesh *MeshNew(const char *name); // a name, or null
Mesh *MeshFree(Mesh *mesh);      // null when it was freed

// Makes sure that OpenGL has the level and leaves the chosen objects bound. Gives the vertex buffer.
uint32_t MeshSetLOD(Mesh *mesh, uint8_t lod, bool use_vertex_array, bool bind_vertex_buffer,
                    bool bind_element_buffer);
void MeshRestore(Mesh *mesh); // puts back what deformers changed
