#include "objs/material/tuvo_compute.h"

#include <algorithm>

bool ComputeIsPossible() { return gfx && gfx->compute; }

size_t ComputeCountSlots() {
    int most = int(std::size(Compute().storage));
    return size_t(ComputeIsPossible() ? std::clamp(gfx->config.max_color_attachments, 0, most) : most);
}

bool ShaderSetStorage(Shader *shader, uint8_t slot, Texture *texture, bool read_back) {
    Compute *compute = shader->compute;
    if (!compute || slot >= ComputeCountSlots()) return false;
    bool fits = !texture || (texture->type == TextureType::kStorage && texture->texmap.byte <= 4 &&
                             texture->texmap.depth < 2);
    if (!fits) return false;
    compute->storage[slot] = texture;
    uint32_t bit = 1u << slot;
    compute->read_back = read_back ? compute->read_back | bit : compute->read_back & ~bit;
    return true;
}

Texture *ShaderGetStorage(const Shader *shader, uint8_t slot) {
    return shader->compute && slot < ComputeCountSlots() ? +shader->compute->storage[slot] : nullptr;
}

static void follow_size(Compute *compute) {
    gfx_count_pixels(compute->size, compute->absolute, &compute->width, &compute->height);
}

bool ShaderSetStorageSize(Shader *shader, float width, float height, bool absolute) {
    Compute *compute = shader->compute;
    if (!compute) return false;
    compute->absolute = absolute;
    compute->size = gfx_clamp_size({width, height}, absolute);
    follow_size(compute);
    return true;
}

void ComputeWriteLua(const Compute *compute, LuaText *text) {
    LuaTextPrint(text, "sha:SetStorageSize(%f,%f,%b)\n", compute->size.x, compute->size.y, compute->absolute);
    LuaTextPrint(text, "sha.compute.workgroup=%v\n", compute->workgroup);
    for (size_t slot = 0; slot < std::size(compute->storage); ++slot) {
        if (uint32_t uid = compute->storage[slot].uid())
            LuaTextPrint(text, "sha:SetStorage(%u,Lib:GetTexture(%u),%b)\n", slot, uid,
                         bool(compute->read_back >> slot & 1));
    }
}

bool ComputePrepare(Compute *compute) {
    if (!ComputeIsPossible()) return false;
    follow_size(compute);
    bool has_some = false;
    for (Texture *texture : compute->storage) {
        if (!texture) continue;
        has_some = true;
        const Texmap &texmap = texture->texmap;
        bool fits = texmap.width == compute->width && texmap.height == compute->height;
        if (!fits || !texture->sampler.texture_id) TextureMakeRoom(texture, compute->width, compute->height);
    }
    return has_some;
}

static void read_back(Texture *texture) {
    TextureReadPixels(texture, [&](GLenum format, GLenum type, void *pixels) {
        const Sampler &sampler = texture->sampler;
        GfxBindTexture(0, sampler.target, sampler.texture_id);
        GLint width = 0, height = 0; // scripts may have changed the image's since
        glGetTexLevelParameteriv(sampler.target, 0, GL_TEXTURE_WIDTH, &width);
        glGetTexLevelParameteriv(sampler.target, 0, GL_TEXTURE_HEIGHT, &height);
        bool fits = width == texture->texmap.width && height == texture->texmap.height;
        if (!fits || sampler.target != GL_TEXTURE_2D) return;
        ProfilerCall("GfxGetTexImage", glGetTexImage, sampler.target, 0, format, type, pixels);
    });
}

void ComputeRun(Compute *compute, uint32_t program) {
    for (size_t slot = 0; slot < ComputeCountSlots(); ++slot) {
        if (const Texture *texture = compute->storage[slot])
            ProfilerCall("GfxBindImageTexture", glBindImageTexture, GLuint(slot), texture->sampler.texture_id,
                         0, GLboolean(GL_FALSE), 0, GL_WRITE_ONLY, texture->sampler.internal_format);
    }
    GLint group[3]; // as it was built: the shader may ask for another one since
    glGetProgramiv(program, GL_COMPUTE_WORK_GROUP_SIZE, group);
    auto count = [](uint16_t pixels, GLint size) { return GLuint((pixels + size - 1) / size); };
    ProfilerCall("GfxDispatchCompute", glDispatchCompute, count(compute->width, group[0]),
                 count(compute->height, group[1]), 1u);
    ProfilerCall("GfxMemoryBarrier", glMemoryBarrier, GL_ALL_BARRIER_BITS);
    for (size_t slot = 0; slot < ComputeCountSlots(); ++slot) {
        if (compute->storage[slot] && compute->read_back >> slot & 1) read_back(compute->storage[slot]);
    }
}
