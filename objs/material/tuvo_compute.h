// What a compute shader paints: up to eight storage textures of one size, a pixel by each of its runs. It is
// written like a fragment shader, and runs when its material draws.
#pragma once

#include "objs/material/tuvo_shader.h"
#include "objs/texture/tuvo_texture.h"

struct Compute {
    bool absolute = false; // the size counts pixels, not windows
    vec2 size = {1, 1};
    vec2 workgroup = {8, 8}; // the runs that the next build puts together
    AssetUse<Texture> storage[8];
    uint32_t read_back = 0;         // a bit for each texture whose image gets the pixels
    uint16_t width = 0, height = 0; // in pixels
};

// All give false for a shader that doesn't compute, or that has no such slot.
bool ShaderSetStorage(Shader *shader, uint8_t slot, Texture *texture, bool read_back);
bool ShaderSetStorageSize(Shader *shader, float width, float height, bool absolute);
Texture *ShaderGetStorage(const Shader *shader, uint8_t slot);

bool ComputeIsPossible(); // OpenGL has such shaders. Elsewhere they keep their settings and paint nothing
size_t ComputeCountSlots();
void ComputeWriteLua(const Compute *compute, LuaText *text); // of "sha"
// With the program and its uniforms in place.
void ComputeRun(Compute *compute, uint32_t program);
// Makes the textures fit. False when there is none.
bool ComputePrepare(Compute *compute);
