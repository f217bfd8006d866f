// A piece that breaks out of a fracture's shell. Whoever shows or simulates it holds it, so that a fracture
// can get new chunks at any time, and all objects that break alike draw from the same OpenGL buffers.
#pragma once

#include "objs/mesh/tuvo_mesh.h"

#include <memory>

enum FractureChunkOption : int32_t {
    fDestructable = 1, // can be set free
    fSupport = 2,      // and then all others are
    fHole = 4,         // an opening: the piece is gone from the start
};

struct FractureChunk {
    // Without a library entry, centred on its origin. Its last primitive, which has no name, is the inside.
    Mesh *mesh = nullptr;
    mat4 local_matrix = {}; // to the shell's space
    int32_t options = 0;
};

using ChunkUse = std::shared_ptr<FractureChunk>;

ChunkUse FractureChunkNew();
