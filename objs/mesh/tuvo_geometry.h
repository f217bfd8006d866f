// The data of a mesh: vertices, the packed form that OpenGL draws, and the elements of every level of detail.
// It is a part of the record that owns it, most often of a Mesh, whose side files hold the bulk of it.
#pragma once

#include "objs/gfx/tuvo_gfxdraw.h"
#include "objs/lib/tuvo_sidedata.h"
#include "objs/math/tuvo_bounds.h"

#include <vector>

enum GeometryFlag : uint32_t {
    fKeepData = 1,       // the data stays in memory once OpenGL has it
    fRebuildBuffers = 2, // OpenGL has an older state
    fLocked = 4,         // drawn at level 0, and from what OpenGL has
    fResident = 16,      // the data lies in memory only
};

struct Vertex {
    vec3 position;
    uint32_t weight_index = 0; // of its first weight
    uint32_t weight_count = 0;
    float point_size = 0;
    vec3 normal;
    struct {
        vec2 texcoord;
        vec4 tangent; // handedness in w
        vec3 bitangent;
    } layers[4];
    vec4 colors[4];
};

struct Weight {
    uint16_t joint_index = 0;
    float influence = 0;
};

// Which attributes the packed vertices carry, and the layout that follows from it.
struct VertexConfig {
    bool weights = false;
    bool point_sizes = false;
    bool normals = false;
    uint8_t uv_layer = 0;
    int32_t tangents = 0; // a bit for each uv layer
    uint8_t color_layer = 0;

    uint32_t stride = 0; // 0 until the layout was derived
    std::vector<VertexAttribute> attributes;
};

struct PrimitiveData {
    uint32_t mode = GL_TRIANGLES;
    uint32_t indice_count = 0;
    uint32_t indice_offset = 0; // in bytes of 32-bit indices
};

struct GeometryLOD {
    vec3 center, half_size;
    float error = 0; // how far it departs from the full mesh
    std::vector<PrimitiveData> primitives;
    SideData elements;       // 32-bit indices of all primitives
    uint32_t index_size = 4; // as OpenGL got them
};

struct Geometry {
    Asset *asset = nullptr;       // of the owner; names the side files
    std::vector<Vertex> vertices; // may be absent while only the packed ones are there
    std::vector<Weight> weights;
    VertexConfig vertexconfig;
    SideData packed;
    std::vector<GeometryLOD> lods; // 255 at most; every one has the same primitives
    float lod_details = 0, lod_outline = 0;
    LocalBounds localbounds;
    uint32_t flags = 0;
};
