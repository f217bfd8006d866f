// The cubemap asset: six square images of one size, seen from their middle. A static one joins textures that
// are assets; a dynamic one has faces of its own, which are drawn.
#pragma once

#include "objs/texture/tuvo_texture.h"

enum FaceType : int32_t {
    kPositiveX,
    kNegativeX,
    kPositiveY,
    kNegativeY,
    kPositiveZ,
    kNegativeZ,
    kFaceCount
};

struct Cubemap {
    Asset *asset = nullptr;
    UsageType usage = UsageType::kStatic;
    Sampler sampler;
    int32_t options = 0; // of a dynamic one's faces, from the next Generate on
    uint8_t byte = 0;    // channels of a texel, likewise
    AssetUse<Texture> faces[kFaceCount];
};

Cubemap *CubemapNew(const char *name, UsageType usage); // a name, or null; what isn't kDynamic gives kStatic
Cubemap *CubemapFree(Cubemap *cubemap);                 // null when it was freed
void CubemapWriteLua(const Cubemap *cubemap, LuaText *text);

// Of a static one; null empties the place. False where there is none, and for a texture with too many uses.
bool CubemapSetFace(Cubemap *cubemap, int face, Texture *texture);
Texture *CubemapGetFace(const Cubemap *cubemap, int face);

void CubemapUpdate(Cubemap *cubemap, bool rebuild); // makes what OpenGL needs, or all of it anew
// Makes room for the faces of a dynamic one. False for others.
bool CubemapGenerate(Cubemap *cubemap, uint16_t size, int32_t options, uint8_t byte);
