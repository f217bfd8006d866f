#include "objs/camera/tuvo_framebuffer.h"

#include "objs/base/tuvo_luatext.h"

#include <algorithm>
#include <utility>

FrameBuffer *FrameBufferNew(Camera *camera, bool cube_mode) {
    return new FrameBuffer{.camera = camera, .cube_mode = cube_mode};
}

static void delete_buffer(uint32_t *buffer) {
    if (*buffer) ProfilerCall("GfxDeleteRenderbuffer", glDeleteRenderbuffers, 1, buffer);
    *buffer = 0;
}

static void delete_gl_objects(FrameBuffer *target) {
    if (target->framebuffer_id) GfxDeleteFramebuffer(target->framebuffer_id);
    target->framebuffer_id = 0;
    for (uint32_t *buffer : {&target->colorbuffer_id, &target->depthbuffer_id, &target->stencilbuffer_id}) {
        delete_buffer(buffer);
    }
}

// What is drawn is never loaded from a file.
static void set_texture(FrameBufferAttachment *slot, Texture *texture) {
    if (Texture *former = slot->texture) --former->targets;
    if (texture) ++texture->targets;
    slot->texture = texture;
}

static void let_go(FrameBufferAttachment *slot) {
    set_texture(slot, nullptr);
    slot->cubemap = AssetUse<Cubemap>();
    slot->layer = 0;
}

void FrameBufferClear(FrameBuffer *target) {
    for (FrameBufferAttachment &slot : target->color) let_go(&slot);
    let_go(&target->depth);
    target->update = true;
    target->width = target->height = 0;
}

void FrameBufferSetMode(FrameBuffer *target, bool cube_mode) {
    FrameBufferClear(target);
    target->cube_mode = cube_mode;
    target->redraw = true;
}

void FrameBufferFree(FrameBuffer *target) {
    FrameBufferClear(target);
    delete_gl_objects(target);
    RefFree(target);
}

// A picture that has begun is finished first.
void FrameBufferRebuild(FrameBuffer *target) { target->update = true; }

void FrameBufferSetSize(FrameBuffer *target, float width, float height, bool absolute) {
    target->absolute = absolute;
    target->size = gfx_clamp_size({width, target->cube_mode ? width : height}, absolute);
}

void FrameBufferSetStorage(FrameBuffer *target, bool color, bool depth, bool stencil) {
    bool color_changes = std::exchange(target->color_buffer, color) != color;
    bool depth_changes = std::exchange(target->depth_buffer, depth) != depth;
    bool stencil_changes = std::exchange(target->stencil_buffer, stencil) != stencil;
    target->update |= color_changes || depth_changes || stencil_changes;
}

static const Texmap *get_texmap(const FrameBufferAttachment &slot) {
    if (const Cubemap *cubemap = slot.cubemap) return &cubemap->faces[0]->texmap;
    return slot.texture ? &slot.texture->texmap : nullptr;
}

static Sampler *get_sampler(const FrameBufferAttachment &slot) {
    if (slot.cubemap) return &slot.cubemap->sampler;
    return slot.texture ? &slot.texture->sampler : nullptr;
}

static GLenum depth_point(const Texmap &texmap) {
    return texmap.byte == kTexmapDepth ? GL_DEPTH_ATTACHMENT : GL_DEPTH_STENCIL_ATTACHMENT;
}

static size_t count_slots() {
    return size_t(std::clamp(gfx->config.max_color_attachments, 1, FrameBuffer::kSlots));
}

// Calls attach(point, slot) for whatever is attached.
template <class Target, class Attach> static void each_attachment(Target &target, Attach attach) {
    for (size_t i = 0; i < count_slots(); ++i) {
        if (get_texmap(target.color[i])) attach(GLenum(GL_COLOR_ATTACHMENT0 + i), target.color[i]);
    }
    if (const Texmap *depth = get_texmap(target.depth)) attach(depth_point(*depth), target.depth);
}

static void attach(GLenum point, FrameBufferAttachment &slot, int face) {
    const Sampler &sampler = *get_sampler(slot);
    slot.attached = sampler.texture_id;
    if (slot.texture && slot.texture->texmap.depth > 1) {
        ProfilerCall("GfxFramebufferTextureLayer", glFramebufferTextureLayer, GL_FRAMEBUFFER, point,
                     sampler.texture_id, 0, slot.layer);
    } else {
        GLenum part = slot.cubemap ? GLenum(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face) : sampler.target;
        ProfilerCall("GfxFramebufferTexture2D", glFramebufferTexture2D, GL_FRAMEBUFFER, point, part,
                     sampler.texture_id, 0);
    }
}

static void make_room(const FrameBuffer &target, const FrameBufferAttachment &slot) {
    const Texmap &texmap = *get_texmap(slot);
    bool fits = texmap.width == target.width && texmap.height == target.height;
    if (fits && get_sampler(slot)->texture_id) return;
    if (Cubemap *cubemap = slot.cubemap) {
        CubemapGenerate(cubemap, target.width, cubemap->options, cubemap->byte);
    } else {
        TextureMakeRoom(slot.texture, target.width, target.height);
    }
}

static bool is_srgb(const FrameBuffer &target) {
    return std::ranges::any_of(target.color, [](const FrameBufferAttachment &slot) {
        const Texmap *texmap = get_texmap(slot);
        return texmap && texmap->options & kTexmapSRGB;
    });
}

// Scripts change textures between passes, while the target is bound.
static void replace(FrameBuffer *target, FrameBufferAttachment *slot, GLenum point, Texture *texture,
                    uint16_t layer) {
    const Texture *former = slot->texture;
    bool has_place = former && texture && (slot != &target->depth || depth_point(former->texmap) == point);
    set_texture(slot, texture);
    slot->layer = layer;
    if (!has_place || !target->framebuffer_id || target->update) {
        target->update = true;
        return;
    }
    make_room(*target, *slot);
    GfxTarget outer = GfxGetTarget();
    GfxBindFramebuffer(GL_FRAMEBUFFER, target->framebuffer_id);
    attach(point, *slot, 0);
    if (outer.framebuffers.draw == target->framebuffer_id) outer.srgb = gfx->srgb && is_srgb(*target);
    GfxSetTarget(outer);
}

bool FrameBufferSetColorTexture(FrameBuffer *target, uint8_t slot, Texture *texture, uint16_t layer) {
    if (slot >= FrameBuffer::kSlots || target->cube_mode) return false;
    if (texture && texture->texmap.byte >= kTexmapDepth) return false;
    replace(target, &target->color[slot], GLenum(GL_COLOR_ATTACHMENT0 + slot), texture, layer);
    return true;
}

bool FrameBufferSetDepthTexture(FrameBuffer *target, Texture *texture, uint16_t layer) {
    if (target->cube_mode) return false;
    if (texture && (texture->type != TextureType::kAttachment || texture->texmap.byte < kTexmapDepth))
        return false;
    replace(target, &target->depth, texture ? depth_point(texture->texmap) : 0, texture, layer);
    return true;
}

static bool set_cubemap(FrameBuffer *target, FrameBufferAttachment *slot, Cubemap *cubemap) {
    bool is_depth = slot == &target->depth;
    if (!target->cube_mode) return false;
    if (cubemap && (cubemap->usage != UsageType::kDynamic || (cubemap->byte >= kTexmapDepth) != is_depth))
        return false;
    slot->cubemap = cubemap;
    return target->update = true;
}

bool FrameBufferSetColorCubemap(FrameBuffer *target, uint8_t slot, Cubemap *cubemap) {
    return slot < FrameBuffer::kSlots && set_cubemap(target, &target->color[slot], cubemap);
}

bool FrameBufferSetDepthCubemap(FrameBuffer *target, Cubemap *cubemap) {
    return set_cubemap(target, &target->depth, cubemap);
}

// Notices what has changed without a setter: the window's size, and textures that were made anew.
static void follow_changes(FrameBuffer *target) {
    each_attachment(*target, [&](GLenum, const FrameBufferAttachment &slot) {
        target->update |= get_sampler(slot)->texture_id != slot.attached;
    });
    uint16_t width, height;
    gfx_count_pixels(target->size, target->absolute, &width, &height);
    if (target->cube_mode) height = width;
    if (width == target->width && height == target->height) return;
    target->width = width;
    target->height = height;
    target->update = true;
}

bool FrameBufferIsWanted(FrameBuffer *target) {
    follow_changes(target);
    return target->update || target->redraw;
}

static uint32_t add_buffer(const FrameBuffer &target, GLenum format, GLenum point) {
    uint32_t buffer = 0;
    ProfilerCall("GfxGenRenderbuffer", glGenRenderbuffers, 1, &buffer);
    ProfilerCall("GfxBindRenderbuffer", glBindRenderbuffer, GL_RENDERBUFFER, buffer);
    ProfilerCall("GfxRenderbufferStorage", glRenderbufferStorage, GL_RENDERBUFFER, format, target.width,
                 target.height);
    ProfilerCall("GfxFramebufferRenderbuffer", glFramebufferRenderbuffer, GL_FRAMEBUFFER, point,
                 GL_RENDERBUFFER, buffer);
    return buffer;
}

static void add_buffers(FrameBuffer *target) {
    if (target->color_buffer) target->colorbuffer_id = add_buffer(*target, GL_RGBA8, GL_COLOR_ATTACHMENT0);
    // OpenGL takes depths and stencils from one buffer only.
    if (!target->depth_buffer || get_texmap(target->depth)) return;
    if (target->stencil_buffer && gfx->packed_depth_stencil) {
        target->stencilbuffer_id = add_buffer(*target, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
    } else {
        target->depthbuffer_id = add_buffer(*target, GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT);
    }
}

// OpenGL takes no buffers that aren't there, not even to leave them alone.
static void set_draw_buffers(const FrameBuffer &target) {
    GLenum buffers[FrameBuffer::kSlots] = {}, first = GL_NONE;
    for (size_t i = count_slots(); i-- > 0;) {
        bool is_there = get_texmap(target.color[i]) || (i == 0 && target.color_buffer);
        if (is_there) buffers[i] = first = GLenum(GL_COLOR_ATTACHMENT0 + i);
    }
    ProfilerCall("GfxDrawBuffers", glDrawBuffers, GLsizei(count_slots()), buffers);
    GfxReadBuffer(first);
}

static void build(FrameBuffer *target) {
    each_attachment(*target, [&](GLenum, const FrameBufferAttachment &slot) { make_room(*target, slot); });
    delete_gl_objects(target);
    ProfilerCall("GfxGenFramebuffer", glGenFramebuffers, 1, &target->framebuffer_id);
    GfxBindFramebuffer(GL_FRAMEBUFFER, target->framebuffer_id);
    add_buffers(target);
    FrameBufferAttachFace(target, 0);
    set_draw_buffers(*target);
    GfxCheckFramebufferStatus();
}

void FrameBufferAttachFace(FrameBuffer *target, int face) {
    each_attachment(*target, [&](GLenum point, FrameBufferAttachment &slot) { attach(point, slot, face); });
}

void FrameBufferBind(FrameBuffer *target) {
    follow_changes(target);
    if (std::exchange(target->update, false)) build(target);
    target->redraw = false;
    GfxFramebuffers own = {target->framebuffer_id, target->framebuffer_id};
    quad whole = {0, 0, target->width, target->height};
    GfxSetTarget({own, gfx->srgb && is_srgb(*target), whole, whole});
}

bool FrameBufferReadPixels(const FrameBuffer *target, Texture *texture) {
    if (!texture || !target->width) return false;
    Texmap &texmap = texture->texmap;
    if (texmap.byte >= kTexmapDepth || texmap.options & fMultiSample) return false;
    texmap.width = target->width;
    texmap.height = target->height;
    TexmapGenerate(&texmap, false);
    return TextureReadPixels(texture, [&](GLenum format, GLenum type, void *pixels) {
        ProfilerCall("GfxReadPixels", glReadPixels, 0, 0, target->width, target->height, format, type,
                     pixels);
    });
}

static void discard(const FrameBuffer &target) {
    std::vector<GLenum> points;
    each_attachment(target, [&](GLenum point, const FrameBufferAttachment &slot) {
        if (slot.discard) points.push_back(point);
    });
    if (points.empty()) return;
    ProfilerCall("GfxInvalidateFramebuffer", glInvalidateFramebuffer, GL_FRAMEBUFFER, GLsizei(points.size()),
                 points.data());
}

// The first texture comes last: scripts read it next.
void FrameBufferFinish(FrameBuffer *target) {
    for (size_t i = count_slots(); i-- > 0;) {
        const FrameBufferAttachment &slot = target->color[i];
        const Sampler *sampler = get_sampler(slot);
        if (!sampler) continue;
        if (sampler->filter_min > 1) {
            GfxBindTexture(0, sampler->target, sampler->texture_id);
            ProfilerCall("GfxGenerateMipmap", glGenerateMipmap, sampler->target);
        }
        if (!slot.read_pixels || !slot.texture) continue;
        GfxReadBuffer(GLenum(GL_COLOR_ATTACHMENT0 + i));
        FrameBufferReadPixels(target, slot.texture);
    }
    discard(*target);
}

bool FrameBufferBlitBegin(FrameBuffer *target) {
    target->outer = gfx->state.active.now().framebuffers.draw;
    return target->framebuffer_id;
}

static void blit(GLbitfield buffers, const quad &from, const quad &to, GLenum filter) {
    if (!buffers) return;
    ProfilerCall("GfxBlitFrameBuffer", glBlitFramebuffer, from.x, from.y, from.x + from.width,
                 from.y + from.height, to.x, to.y, to.x + to.width, to.y + to.height, buffers, filter);
}

static bool has_samples(uint32_t framebuffer) {
    GfxBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
    return gfx_read(GL_SAMPLES) > 0;
}

// OpenGL copies several samples a pixel to one only without scaling: a buffer of the source's size comes in
// between. The buffer is bound for reading then.
static void resolve(FrameBuffer *between, GLbitfield buffers, const quad &from) {
    uint32_t source = gfx->state.active.now().framebuffers.read;
    between->width = uint16_t(from.width);
    between->height = uint16_t(from.height);
    between->color_buffer = buffers & GL_COLOR_BUFFER_BIT;
    between->depth_buffer = between->stencil_buffer = buffers & ~GLbitfield(GL_COLOR_BUFFER_BIT);
    build(between);
    GfxBindFramebuffer(GL_READ_FRAMEBUFFER, source);
    blit(buffers, from, {0, 0, from.width, from.height}, GL_NEAREST);
    GfxBindFramebuffer(GL_READ_FRAMEBUFFER, between->framebuffer_id);
}

bool FrameBufferBlit(FrameBuffer *target, const FrameBuffer *source, int32_t buffers, uint8_t read_slot,
                     uint8_t draw_slot, bool linear) {
    if (!target->framebuffer_id || !buffers) return false;
    GLbitfield wanted = GfxBufferBits(buffers);
    quad from = source ? quad{0, 0, source->width, source->height} : GfxGetViewport();
    quad to = {0, 0, target->width, target->height};
    uint32_t id = source ? source->framebuffer_id : 0;
    bool is_scaled = from.width != to.width || from.height != to.height;
    bool needs_resolving = is_scaled && has_samples(id);
    GfxBindFramebuffer(GL_READ_FRAMEBUFFER, id);
    if (id && wanted & GL_COLOR_BUFFER_BIT) GfxReadBuffer(GLenum(GL_COLOR_ATTACHMENT0 + read_slot));
    FrameBuffer between;
    if (needs_resolving) {
        resolve(&between, wanted, from);
        from.x = from.y = 0;
    }
    GfxBindFramebuffer(GL_DRAW_FRAMEBUFFER, target->framebuffer_id);
    if (id && wanted & GL_COLOR_BUFFER_BIT) GfxDrawBuffer(GLenum(GL_COLOR_ATTACHMENT0 + draw_slot));
    blit(wanted & GL_COLOR_BUFFER_BIT, from, to, linear ? GL_LINEAR : GL_NEAREST);
    blit(wanted & ~GLbitfield(GL_COLOR_BUFFER_BIT), from, to, GL_NEAREST); // OpenGL filters colours only
    delete_gl_objects(&between);
    GfxBindFramebuffer(GL_READ_FRAMEBUFFER, id);
    return true;
}

void FrameBufferBlitEnd(FrameBuffer *target) {
    if (!target->framebuffer_id) return;
    GfxBindFramebuffer(GL_FRAMEBUFFER, target->framebuffer_id);
    set_draw_buffers(*target);
    if (target->outer) GfxBindFramebuffer(GL_FRAMEBUFFER, target->outer);
}

static void write_attachment(const FrameBufferAttachment &slot, const std::string &place, bool is_color,
                             LuaText *text) {
    std::string index = is_color ? place + "," : "", kind = is_color ? "Color" : "Depth";
    if (uint32_t uid = slot.cubemap.uid()) {
        LuaTextPrint(text, "fbo:Set%sCubemap(%sLib:GetCubemap(%u))\n", kind, index, uid);
    } else if (uint32_t uid = slot.texture.uid()) {
        LuaTextPrint(text, "fbo:Set%sTexture(%sLib:GetTexture(%u),%u)\n", kind, index, uid, slot.layer);
    } else {
        return;
    }
    if (slot.discard) LuaTextPrint(text, "fbo:Set%sDiscard(%s%b)\n", kind, index, true);
    if (slot.read_pixels) LuaTextPrint(text, "fbo:SetColorReadPixels(%s%b)\n", index, true);
}

void FrameBufferWriteLua(const FrameBuffer *target, LuaText *text) {
    LuaTextPrint(text, "fbo:SetStorage(%b,%b,%b)\n", target->color_buffer, target->depth_buffer,
                 target->stencil_buffer);
    LuaTextPrint(text, "fbo:SetSize(%f,%f,%b)\n", target->size.x, target->size.y, target->absolute);
    for (int i = 0; i < FrameBuffer::kSlots; ++i)
        write_attachment(target->color[i], std::to_string(i), true, text);
    write_attachment(target->depth, "", false, text);
}
