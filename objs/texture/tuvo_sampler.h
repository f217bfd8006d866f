// An OpenGL texture and how it is sampled. Materials hold the sampler of a texture or of a cubemap in their
// slots.
#pragma once

#include "objs/gfx/tuvo_gfx.h"
#include "objs/lib/tuvo_asset.h"

struct Sampler {
    Asset *asset = nullptr; // of the texture or cubemap that this is a part of
    uint32_t target = GL_TEXTURE_2D;
    uint32_t texture_id = 0;
};
