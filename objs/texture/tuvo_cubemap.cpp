#include "objs/texture/tuvo_cubemap.h"

#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"

#include <algorithm>

Cubemap *CubemapNew(const char *name, UsageType usage) {
    Cubemap *cubemap = new Cubemap;
    if (usage == UsageType::kDynamic) {
        cubemap->usage = usage;
        for (int face = 0; face < kFaceCount; ++face) {
            Texture *texture = TextureNew(nullptr, TextureType::kAttachment);
            texture->texmap.byte = 3;
            texture->sampler.target = GLenum(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face);
            cubemap->faces[face] = texture;
        }
    }
    Sampler &sampler = cubemap->sampler;
    sampler.target = GL_TEXTURE_CUBE_MAP;
    sampler.wrap_r = sampler.wrap_s = sampler.wrap_t = GfxNumber<kWrapMode>("kClampToEdge").value;
    sampler.cubemap = cubemap;
    cubemap->asset = LibBindAsset(name, cubemap);
    return cubemap;
}

static void release_face(Cubemap *cubemap, int face) {
    Texture *texture = cubemap->faces[face];
    if (cubemap->usage == UsageType::kDynamic) {
        cubemap->faces[face] = nullptr;
        if (texture) TextureFree(texture);
    } else {
        CubemapSetFace(cubemap, face, nullptr);
    }
}

Cubemap *CubemapFree(Cubemap *cubemap) {
    if (!AssetRelease(cubemap)) return cubemap;
    for (int face = 0; face < kFaceCount; ++face) release_face(cubemap, face);
    SamplerDeleteId(&cubemap->sampler);
    RefRetire(cubemap);
    return nullptr;
}

bool CubemapSetFace(Cubemap *cubemap, int face, Texture *texture) {
    if (cubemap->usage == UsageType::kDynamic || face < 0 || face >= kFaceCount) return false;
    AssetUse<Texture> &place = cubemap->faces[face];
    if (texture && texture != place && texture->cubemaps.size() == UINT8_MAX) return false;
    if (Texture *former = place) {
        auto &uses = former->cubemaps;
        // One that is being freed reads as null already.
        auto use = std::ranges::find_if(uses, [&](Cubemap *user) { return !user || user == cubemap; });
        if (use != uses.end()) uses.erase(use);
    }
    if (texture) texture->cubemaps.push_back(cubemap);
    place = texture;
    return true;
}

Texture *CubemapGetFace(const Cubemap *cubemap, int face) {
    return face >= 0 && face < kFaceCount ? +cubemap->faces[face] : nullptr;
}

void CubemapUpdate(Cubemap *cubemap, bool rebuild) {
    if (!gfx) return;
    RefHold hold; // side files run
    if (rebuild) SamplerDeleteId(&cubemap->sampler);
    if (!cubemap->sampler.texture_id) SamplerGenTextureCubemap(&cubemap->sampler, cubemap->faces);
}

bool CubemapGenerate(Cubemap *cubemap, uint16_t size, int32_t options, uint8_t byte) {
    if (cubemap->usage != UsageType::kDynamic) return false;
    cubemap->options = options;
    cubemap->byte = byte;
    for (Texture *face : cubemap->faces) {
        Texmap &texmap = face->texmap;
        texmap.width = texmap.height = size;
        texmap.options = options;
        texmap.byte = byte ? byte : 3;
        SideDataFree(&texmap.pixels);
    }
    CubemapUpdate(cubemap, true);
    return true;
}

void CubemapWriteLua(const Cubemap *cubemap, LuaText *text) {
    LuaTextLocal(text, "cub", "Cubemap.New(%q,%d)", cubemap->asset->name, cubemap->usage);
    LuaTextLocal(text, "smp", "cub.sampler");
    ScriptSave(text, "smp", &cubemap->sampler);
    if (cubemap->usage == UsageType::kDynamic)
        return LuaTextMembers(text, "cub", {{"options", cubemap->options}, {"byte", cubemap->byte}});
    for (int face = 0; face < kFaceCount; ++face) {
        if (uint32_t uid = cubemap->faces[face].uid())
            LuaTextPrint(text, "cub:SetFace(%d,Lib:GetTexture(%u))\n", face, uid);
    }
}
