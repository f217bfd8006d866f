#include "objs/camera/tuvo_framebuffer.h"
#include "objs/bind/tuvo_bind.h"

static FrameBufferAttachment *get_slot(FrameBuffer *target, uint8_t slot) {
    return slot < FrameBuffer::kSlots ? &target->color[slot] : nullptr;
}

template <bool FrameBufferAttachment::*Setting>
static bool set_color(FrameBuffer *target, uint8_t slot, bool on) {
    if (FrameBufferAttachment *attachment = get_slot(target, slot)) return attachment->*Setting = on, true;
    return false;
}

template <bool FrameBufferAttachment::*Setting> static bool get_color(FrameBuffer *target, uint8_t slot) {
    const FrameBufferAttachment *attachment = get_slot(target, slot);
    return attachment && attachment->*Setting;
}

static int get_layer(const FrameBufferAttachment *slot) {
    return slot && (slot->texture || slot->cubemap) ? slot->layer : -1;
}

template <auto Member> static auto *get_attached(const FrameBufferAttachment *slot) {
    return slot ? +(slot->*Member) : nullptr;
}

template <auto Member> static auto *get_color_attached(FrameBuffer *target, uint8_t slot) {
    return get_attached<Member>(get_slot(target, slot));
}

template <auto Member> static auto *get_depth_attached(FrameBuffer *target) {
    return get_attached<Member>(&target->depth);
}

static void set_color_buffer(FrameBuffer *target, bool on) {
    FrameBufferSetStorage(target, on, target->depth_buffer, target->stencil_buffer);
}
static void set_depth_buffer(FrameBuffer *target, bool on) {
    FrameBufferSetStorage(target, target->color_buffer, on, target->stencil_buffer);
}
static void set_stencil_buffer(FrameBuffer *target, bool on) {
    FrameBufferSetStorage(target, target->color_buffer, target->depth_buffer, on);
}

static const ScriptMember kFrameBuffer[] = {
    reference("camera", &FrameBuffer::camera),
    copy("size", &FrameBuffer::size, kReadOnly),
    number("absolute", &FrameBuffer::absolute, kReadOnly),
    number("width", &FrameBuffer::width, kReadOnly),
    number("height", &FrameBuffer::height, kReadOnly),
    number("framebuffer_id", &FrameBuffer::framebuffer_id, kReadOnly),
    number("colorbuffer_id", &FrameBuffer::colorbuffer_id, kReadOnly),
    number("depthbuffer_id", &FrameBuffer::depthbuffer_id, kReadOnly),
    number("stencilbuffer_id", &FrameBuffer::stencilbuffer_id, kReadOnly),
    number("redraw", &FrameBuffer::redraw),
    number("update", &FrameBuffer::update),
    property("color_buffer", "bool", &FrameBuffer::color_buffer, set_color_buffer),
    property("depth_buffer", "bool", &FrameBuffer::depth_buffer, set_depth_buffer),
    property("stencil_buffer", "bool", &FrameBuffer::stencil_buffer, set_stencil_buffer),

    method("Clear", FrameBufferClear),
    method("Rebuild", FrameBufferRebuild),
    method("SetSize", FrameBufferSetSize),
    method("SetStorage", FrameBufferSetStorage),
    method("SetColorTexture", FrameBufferSetColorTexture),
    method("SetColorCubemap", FrameBufferSetColorCubemap),
    method("SetColorDiscard", set_color<&FrameBufferAttachment::discard>),
    method("IsColorDiscard", get_color<&FrameBufferAttachment::discard>),
    method("SetColorReadPixels", set_color<&FrameBufferAttachment::read_pixels>),
    method("IsColorReadPixels", get_color<&FrameBufferAttachment::read_pixels>),
    method("SetDepthTexture", FrameBufferSetDepthTexture),
    method("SetDepthCubemap", FrameBufferSetDepthCubemap),
    method("SetDepthDiscard", [](FrameBuffer *target, bool on) { target->depth.discard = on; }),
    method("IsDepthDiscard", [](FrameBuffer *target) { return target->depth.discard; }),
    method("BlitBegin", FrameBufferBlitBegin),
    method("Blit", FrameBufferBlit),
    method("BlitEnd", FrameBufferBlitEnd),
    method("GetColorTexture", get_color_attached<&FrameBufferAttachment::texture>),
    method("GetColorTextureLayer",
           [](FrameBuffer *target, uint8_t slot) { return get_layer(get_slot(target, slot)); }),
    method("GetColorCubemap", get_color_attached<&FrameBufferAttachment::cubemap>),
    method("GetDepthTexture", get_depth_attached<&FrameBufferAttachment::texture>),
    method("GetDepthTextureLayer", [](FrameBuffer *target) { return get_layer(&target->depth); }),
    method("GetDepthCubemap", get_depth_attached<&FrameBufferAttachment::cubemap>),
    method("ReadPixels", FrameBufferReadPixels),
};

static const ScriptClass kClasses[] = {script_class<FrameBuffer>("FrameBuffer", kFrameBuffer)};

static const ScriptConstant kUsageType[] = {{"kStatic", 0}, {"kDynamic", 1}, {"kExternal", 2}};

static const ScriptConstant kFaceType[] = {
    {"kPositiveX", 0}, {"kNegativeX", 1}, {"kPositiveY", 2},
    {"kNegativeY", 3}, {"kPositiveZ", 4}, {"kNegativeZ", 5},
};

static const ScriptGroup kGroups[] = {
    {"_kUsageType", "UsageType", kUsageType},
    {"_kFaceType", "FaceType", kFaceType},
};

extern const ScriptModule kFrameBufferModule = {
    .name = "FrameBuffer", .classes = kClasses, .groups = kGroups};
