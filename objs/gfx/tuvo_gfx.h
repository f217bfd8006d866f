// The graphics layer: every OpenGL call of the engine goes through here.
//
// One record holds what is known of the context: what it offers, its state (tuvo_gfxstate.h), the matrices
// (tuvo_gfxmatrix.h) and the buffers for what lies in client memory (tuvo_gfxdraw.h). Only the thread that
// owns the context uses it.
#pragma once

#include "objs/base/tuvo_profiler.h"
#include "objs/gfx/tuvo_gfxdraw.h"
#include "objs/gfx/tuvo_gfxmatrix.h"
#include "objs/gfx/tuvo_gfxstate.h"

#include <string>
#include <vector>

// Kinds of context, as four letters that also read well in a memory dump.
constexpr uint32_t GfxCode(const char (&letters)[5]) {
    uint32_t code = 0;
    for (int i = 0; i < 4; ++i) code |= uint32_t(letters[i]) << 8 * i;
    return code;
}

// What scripts read of the context as Gfx.config.
struct GfxConfig {
    char vendor[128] = "";
    char renderer[128] = "";
    char version[128] = ""; // of OpenGL ES, whose level the engine shows to scripts and shaders
    char shading_language[128] = "";
    const char *extensions = nullptr; // names, each followed by a blank
    int32_t max_texture_size = 0;
    int32_t max_viewport_dims = 0;
    int32_t max_vertex_attribs = 0;
    int32_t max_vertex_uniform_vectors = 0; // this and the other two vectors: 0 on desktop contexts
    int32_t max_varying_vectors = 0;
    int32_t max_combined_texture_image_units = 0;
    int32_t max_texture_image_units = 0;
    int32_t max_fragment_uniform_vectors = 0;
    int32_t max_cube_map_texture_size = 0;
    int32_t max_renderbuffer_size = 0;
    int32_t max_color_attachments = 0;
    int32_t max_line_width = 0;
    int32_t max_point_size = 0;
    int32_t max_array_texture_layers = 0;
    quad backbuffer; // the window's picture
};

// A buffer that grows as needed and carries what lies in client memory to GL.
struct GfxScratch {
    uint32_t buffer = 0;
    uint32_t capacity = 0;
};

// Depths alone, for occlusion queries.
struct GfxDepthTarget {
    uint32_t framebuffer = 0, buffer = 0;
    int32_t width = 0, height = 0, samples = 0;
};

// Where an attribute lies in client memory.
struct GfxClientArray {
    uint32_t components = 0;
    uint32_t stride = 0;
    const char *data = nullptr;
};

struct _Gfx {
    uint32_t profile = 0; // what the context is: "GL21", "GL33", "GL41", "GL43" or one of the next
    uint32_t es_code = 0; // what it is shown as: "ES20", "ES30", "ES31" or "ES32"
    bool core = false;    // desktop 3.3 or later: no vertices from client memory, no vertex array 0
    GfxConfig config;
    std::string extensions;

    int32_t matrix_mode = 0;
    mat4 view_matrix; // of the camera that draws, and of the object that is drawn
    mat4 model_matrix;
    GfxMatrixStack matrices[2] = {{.last = 31}, {.last = 3}}; // by matrix mode

    GfxState state;
    uint32_t default_vertex_array = 0;
    std::vector<GfxClientArray> client_arrays;
    GfxScratch scratch_vertices, scratch_elements;
    uint32_t box_vertices = 0; // eight corners, for occlusion queries to fill
    uint32_t box_elements = 0; // a triangle strip over them
    GfxDepthTarget box_target;

    bool depth_textures = false;
    bool packed_depth_stencil = false;
    bool npot_textures = false;
    bool half_float_textures = false;
    bool float_textures = false;
    bool srgb = false;
    bool compute = false; // with image load and store
    bool etc2 = false;
    bool astc = false;
    int32_t max_anisotropy = 0;
};

extern _Gfx *gfx; // null before GfxInit and after GfxExit

// Bits of what the engine asks a context for, beyond what every context of the class has.
enum GfxExtensionMask : uint32_t {
    fDepthTexture = 0x001,
    fPackedDepthStencil = 0x002,
    fVertexArrayObject = 0x004,
    fDrawBuffers = 0x008,
    fOcclusionQuery = 0x010,
    fAnisotropicFilter = 0x020,
    fTextureNPOT = 0x040,
    fHalfFloat = 0x080,
    fFloatTexture = 0x100,
    fSRGB = 0x200,
    fNoClamp = 0x400, // keep every limit as the driver states it
};
extern uint32_t gfx_extension_mask;
inline uint32_t GfxGetExtensionMask() { return gfx_extension_mask; }

// Needs a current context. Without a usable OpenGL the process ends with a message.
void GfxInit();
void GfxExit();
void GfxResize(int32_t width, int32_t height); // whenever the window's picture has got a size

// Sizes of what is drawn into, in pixels or as parts of the window: at least a pixel, at most what OpenGL can
// or eight windows.
vec2 gfx_clamp_size(vec2 size, bool absolute);
void gfx_count_pixels(vec2 size, bool absolute, uint16_t *width, uint16_t *height);

uint32_t GfxBufferBits(int32_t buffers); // OpenGL's for the ClearBuffer bits
void GfxClear(int32_t buffers);          // ClearBuffer bits
void GfxReadBuffer(GLenum buffer);
void GfxDrawBuffer(GLenum buffer);

// 0 when the bound framebuffer can be drawn to. Otherwise GL's reason, which is also reported with the
// caller's place.
uint32_t GfxCheckFramebufferStatus(const char *file = __builtin_FILE(),
                                   const char *function = __builtin_FUNCTION(), int line = __builtin_LINE());
// The bytes that GL reads for an image whose rows follow each other without gaps; 0 for an unknown type.
uint64_t GfxGetTexImageSize(GLenum format, uint32_t width, uint32_t height, uint32_t depth, GLenum type);

int32_t gfx_read(GLenum what, int index = 0);
bool GfxHasExtension(const char *name); // also when it is only a part of a longer name
