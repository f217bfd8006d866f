// A camera's target: textures, or in cube mode the faces of cubemaps, that get its picture in the place of
// the window.
//
// Setters only mark what has changed, and the next picture begins with building it anew. Only a texture that
// takes the place of another is attached at once: scripts swap them between passes.
#pragma once

#include "objs/gfx/tuvo_gfx.h"
#include "objs/texture/tuvo_cubemap.h"

struct Camera;

struct FrameBufferAttachment {
    AssetUse<Texture> texture;
    AssetUse<Cubemap> cubemap; // in cube mode
    uint32_t attached = 0;     // OpenGL's texture: another one when a script has made it anew
    uint16_t layer = 0;        // of an array texture
    bool discard = false;      // nobody needs what it holds once the picture is finished
    bool read_pixels = false;  // the texture's image gets it then
};

struct FrameBuffer {
    static constexpr int kSlots = 8;

    Camera *camera = nullptr; // owner
    bool cube_mode = false;
    bool update = false;  // it has to be built anew
    bool redraw = false;  // one more picture is wanted
    uint32_t drawing = 0; // of the camera's scene: the latest that it was drawn in
    vec2 size = {1, 1};
    bool absolute = false;          // the size counts pixels, not windows
    uint16_t width = 0, height = 0; // in pixels, as it was built
    bool color_buffer = false, depth_buffer = false, stencil_buffer = false; // buffers of its own
    uint32_t framebuffer_id = 0, colorbuffer_id = 0, depthbuffer_id = 0, stencilbuffer_id = 0;
    FrameBufferAttachment color[kSlots], depth;
    uint32_t outer = 0; // that was bound when a script began to copy
};

FrameBuffer *FrameBufferNew(Camera *camera, bool cube_mode);
void FrameBufferFree(FrameBuffer *target);
void FrameBufferSetMode(FrameBuffer *target, bool cube_mode);       // and lets go of all attachments
void FrameBufferClear(FrameBuffer *target);                         // lets go of all attachments
void FrameBufferRebuild(FrameBuffer *target);                       // from the next picture on
void FrameBufferWriteLua(const FrameBuffer *target, LuaText *text); // as "fbo"

// Absolute sizes are at least a pixel, others at most eight windows. Faces of cubes are as high as wide.
void FrameBufferSetSize(FrameBuffer *target, float width, float height, bool absolute);
void FrameBufferSetStorage(FrameBuffer *target, bool color, bool depth, bool stencil);
// Null empties the slot. False, with nothing changed, for what can't be attached there.
bool FrameBufferSetColorTexture(FrameBuffer *target, uint8_t slot, Texture *texture, uint16_t layer);
bool FrameBufferSetColorCubemap(FrameBuffer *target, uint8_t slot, Cubemap *cubemap);
bool FrameBufferSetDepthTexture(FrameBuffer *target, Texture *texture, uint16_t layer);
bool FrameBufferSetDepthCubemap(FrameBuffer *target, Cubemap *cubemap);

bool FrameBufferIsWanted(FrameBuffer *target);             // another picture, or one of another size
void FrameBufferBind(FrameBuffer *target);                 // the whole of it, built if need be
void FrameBufferAttachFace(FrameBuffer *target, int face); // of its cubemaps, while it is bound
// Once the picture is drawn, with the target still bound.
void FrameBufferFinish(FrameBuffer *target);
// The pixels of what is bound, in the target's size, as the texture's image. False for kinds of image that
// can't hold them.
bool FrameBufferReadPixels(const FrameBuffer *target, Texture *texture);

// Copies from another target, or from the window for null. The end leaves the target bound when the window
// was bound at the beginning: a script may read its pixels next.
bool FrameBufferBlitBegin(FrameBuffer *target);
bool FrameBufferBlit(FrameBuffer *target, const FrameBuffer *source, int32_t buffers, uint8_t read_slot,
                     uint8_t draw_slot, bool linear);
void FrameBufferBlitEnd(FrameBuffer *target);
