#include "objs/gfx/tuvo_gfx.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_ref.h"
#include "objs/base/tuvo_run.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>

_Gfx *gfx;
uint32_t gfx_extension_mask = 0x1FF;

int32_t gfx_read(GLenum what, int index) {
    int32_t values[4] = {}; // stay 0 when the context doesn't know the question
    ProfilerCall("GfxGetIntegerv", glGetIntegerv, what, values);
    return values[index];
}

static bool gfx_is_es() { return gfx->profile == gfx->es_code; }

struct GfxClass {
    int version, es_version; // of desktop contexts from this one on, and of exactly this OpenGL ES
    uint32_t profile, es_code;
    const char *text, *shading_text;
    int32_t max_size; // of textures and everything drawn to
};

static constexpr GfxClass kClasses[] = {
    {43, 32, GfxCode("GL43"), GfxCode("ES32"), "OpenGL ES 3.2", "OpenGL ES GLSL ES 3.20", 16384},
    {41, 31, GfxCode("GL41"), GfxCode("ES31"), "OpenGL ES 3.1", "OpenGL ES GLSL ES 3.10", 16384},
    {33, 30, GfxCode("GL33"), GfxCode("ES30"), "OpenGL ES 3.0", "OpenGL ES GLSL ES 3.00", 8192},
    {0, 0, GfxCode("GL21"), GfxCode("ES20"), "OpenGL ES 2.0", "OpenGL ES GLSL ES 1.00", 4096},
};

static const GfxClass &gfx_find_class(const char *version_text, bool is_es) {
    const char *digits = version_text + strcspn(version_text, "0123456789");
    double number = 0;
    std::from_chars(digits, digits + strlen(digits), number);
    int version = int(number * 10);
    const GfxClass *row = kClasses;
    while (row->version && (is_es ? version != row->es_version : version < row->version)) ++row;
    return *row;
}

static const char *gfx_read_text(GLenum what) {
    auto *text = reinterpret_cast<const char *>(glGetString(what));
    return text ? text : "";
}

static const GfxClass &gfx_classify() {
    GfxConfig &config = gfx->config;
    utils_copy_text(config.vendor, gfx_read_text(GL_VENDOR));
    utils_copy_text(config.renderer, gfx_read_text(GL_RENDERER));
    LogPrint("GL_VENDOR: %s\n", config.vendor);
    LogPrint("GL_RENDERER: %s\n", config.renderer);

    const char *version = gfx_read_text(GL_VERSION);
    const char *shading_language = gfx_read_text(GL_SHADING_LANGUAGE_VERSION);
    bool is_es = strstr(version, " ES ");
    const GfxClass &context = gfx_find_class(version, is_es);
    gfx->profile = is_es ? context.es_code : context.profile;
    gfx->es_code = context.es_code;
    gfx->core = !is_es && context.version >= 33;
    utils_copy_text(config.version, context.text);
    utils_copy_text(config.shading_language, context.shading_text);
    if (is_es) {
        LogPrint("GL_VERSION: %s\n", config.version);
        LogPrint("GL_SHADING_LANGUAGE_VERSION: %s\n", config.shading_language);
    } else {
        LogPrint("GL_VERSION: %s (Host: %s)\n", config.version, version);
        LogPrint("GL_SHADING_LANGUAGE_VERSION: %s (Host:%s)\n", config.shading_language, shading_language);
    }
    return context;
}

static void gfx_read_extensions() {
    gfx->extensions = gfx_read_text(GL_EXTENSIONS);
    if (gfx->extensions.empty()) {
        glGetError(); // contexts that list them one by one refuse the question
        for (int32_t i = 0, count = gfx_read(GL_NUM_EXTENSIONS); i < count; ++i) {
            gfx->extensions += reinterpret_cast<const char *>(glGetStringi(GL_EXTENSIONS, GLuint(i)));
            gfx->extensions += ' ';
        }
    }
    if (!gfx->extensions.empty()) gfx->config.extensions = gfx->extensions.c_str();
}

bool GfxHasExtension(const char *name) {
    return name && gfx->config.extensions && strstr(gfx->config.extensions, name);
}

// Contexts of the lowest class have only what was asked for and is in their list.
static bool gfx_offers(uint32_t requested, const char *extension) {
    return gfx_extension_mask & requested && GfxHasExtension(extension);
}

template <class... Functions> static void gfx_drop(Functions &...functions) { ((functions = nullptr), ...); }

static void gfx_detect_old_features() {
    bool is_es = gfx_is_es();
    gfx->depth_textures = gfx_offers(fDepthTexture, "depth_texture");
    gfx->packed_depth_stencil = gfx_offers(fPackedDepthStencil, "packed_depth_stencil");
    gfx->npot_textures = gfx_offers(fTextureNPOT, is_es ? "texture_npot" : "texture_non_power_of_two");
    gfx->float_textures = gfx_offers(fFloatTexture, "_float");
    gfx->half_float_textures = gfx_offers(fHalfFloat, "half_float");
    gfx->srgb = is_es ? gfx_offers(fSRGB, "sRGB")
                      : gfx_offers(fSRGB, "framebuffer_sRGB") && gfx_offers(fSRGB, "texture_sRGB");

    if (!glGenerateMipmap) glGenerateMipmap = glGenerateMipmapEXT;
    if (!gfx_offers(fVertexArrayObject, "vertex_array_object"))
        gfx_drop(glGenVertexArrays, glBindVertexArray, glDeleteVertexArrays);
    if (!gfx_offers(fOcclusionQuery, "occlusion_query"))
        gfx_drop(glGenQueries, glDeleteQueries, glBeginQuery, glEndQuery, glGetQueryObjectuiv);
    if (!gfx_offers(fDrawBuffers, "draw_buffers")) gfx_drop(glDrawBuffers);
    gfx_drop(glTexStorage2D, glTexStorage3D, glTexImage3D, glTexSubImage3D, glBindImageTexture,
             glDispatchCompute, glMemoryBarrier, glTexBuffer, glFramebufferTextureLayer,
             glCompressedTexImage3D, glCompressedTexSubImage3D, glTexStorage2DMultisample);
}

static void gfx_detect_compressed_formats() {
    std::vector<int32_t> formats(size_t(std::max(gfx_read(GL_NUM_COMPRESSED_TEXTURE_FORMATS), 0)));
    if (!formats.empty()) glGetIntegerv(GL_COMPRESSED_TEXTURE_FORMATS, formats.data());
    auto count = [&](auto belongs) { return std::count_if(formats.begin(), formats.end(), belongs); };
    gfx->etc2 = count([](int32_t format) {
                    return format == GL_COMPRESSED_R11_EAC || format == GL_COMPRESSED_RG11_EAC ||
                           format == GL_COMPRESSED_RGB8_ETC2 || format == GL_COMPRESSED_RGBA8_ETC2_EAC;
                }) >= 4;
    gfx->astc =
        count([](int32_t format) {
            return format >= GL_COMPRESSED_RGBA_ASTC_4x4_KHR && format <= GL_COMPRESSED_RGBA_ASTC_12x12_KHR;
        }) >= 14;
}

// Reports a limit and lowers it to what the engine works with.
static int32_t gfx_limit(const char *name, GLenum what, int32_t lowest, int32_t highest) {
    int32_t value = gfx_read(what);
    bool clamps = !(gfx_extension_mask & fNoClamp);
    char suffix[32] = "";
    if (clamps && value > highest) snprintf(suffix, sizeof suffix, "(Clamped: %d)", highest);
    LogPrint("%s: %d %s\n", name, value, suffix);
    return clamps ? std::clamp(value, lowest, highest) : value;
}

static void gfx_detect_extensions() {
    if (gfx->es_code == GfxCode("ES20")) {
        gfx_detect_old_features();
    } else {
        gfx->depth_textures = gfx->packed_depth_stencil = gfx->npot_textures = true;
        gfx->half_float_textures = gfx->float_textures = gfx->srgb = true;
        gfx->compute = gfx->es_code != GfxCode("ES30") && glTexStorage2D && glMemoryBarrier &&
                       glBindImageTexture && glDispatchCompute;
    }
    gfx_detect_compressed_formats();
    if (gfx_offers(fAnisotropicFilter, "texture_filter_anisotropic")) {
        gfx->max_anisotropy =
            gfx_limit("GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT", GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, 0, 16);
    } else {
        gfx->max_anisotropy = gfx->core ? 16 : 0;
    }
    int32_t most_attachments = !glDrawBuffers ? 1 : gfx->es_code == GfxCode("ES20") ? 4 : 8;
    gfx->config.max_color_attachments =
        gfx_limit("GL_MAX_COLOR_ATTACHMENTS", GL_MAX_COLOR_ATTACHMENTS, 0, most_attachments);
}

static void gfx_read_limits(int32_t max_size) {
    GfxConfig &config = gfx->config;
    config.max_texture_size = gfx_limit("GL_MAX_TEXTURE_SIZE", GL_MAX_TEXTURE_SIZE, 1, max_size);
    config.max_viewport_dims = gfx_limit("GL_MAX_VIEWPORT_DIMS", GL_MAX_VIEWPORT_DIMS, 1, max_size);
    config.max_cube_map_texture_size =
        gfx_limit("GL_MAX_CUBE_MAP_TEXTURE_SIZE", GL_MAX_CUBE_MAP_TEXTURE_SIZE, 1, max_size);
    config.max_renderbuffer_size =
        gfx_limit("GL_MAX_RENDERBUFFER_SIZE", GL_MAX_RENDERBUFFER_SIZE, 1, max_size);
    config.max_texture_image_units = gfx_limit("GL_MAX_TEXTURE_IMAGE_UNITS", GL_MAX_TEXTURE_IMAGE_UNITS, 0,
                                               gfx->es_code == GfxCode("ES20") ? 8 : 16);
    config.max_array_texture_layers =
        gfx_limit("GL_MAX_ARRAY_TEXTURE_LAYERS", GL_MAX_ARRAY_TEXTURE_LAYERS, 1, 64);

    config.max_vertex_attribs = gfx_read(GL_MAX_VERTEX_ATTRIBS);
    config.max_combined_texture_image_units = gfx_read(GL_MAX_COMBINED_TEXTURE_IMAGE_UNITS);
    config.max_line_width = gfx_read(GL_ALIASED_LINE_WIDTH_RANGE, 1);
    config.max_point_size = gfx_read(GL_ALIASED_POINT_SIZE_RANGE, 1);
    if (gfx_is_es()) {
        config.max_vertex_uniform_vectors = gfx_read(GL_MAX_VERTEX_UNIFORM_VECTORS);
        config.max_varying_vectors = gfx_read(GL_MAX_VARYING_VECTORS);
        config.max_fragment_uniform_vectors = gfx_read(GL_MAX_FRAGMENT_UNIFORM_VECTORS);
    }
    gfx->state.units.resize(size_t(config.max_texture_image_units));
    gfx->client_arrays.resize(size_t(std::clamp(config.max_vertex_attribs, 1, 32)));
}

static void gfx_make_boxes() {
    static constexpr uint16_t kStrip[] = {7, 6, 3, 2, 0, 6, 4, 7, 5, 3, 1, 0, 5, 4};
    gfx->box_vertices = GfxGenBuffer();
    GfxBindBuffer(GL_ARRAY_BUFFER, gfx->box_vertices);
    GfxBufferData(GL_ARRAY_BUFFER, 8 * sizeof(vec3), nullptr, GL_DYNAMIC_DRAW);
    gfx->box_elements = GfxGenBuffer();
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, gfx->box_elements);
    GfxBufferData(GL_ELEMENT_ARRAY_BUFFER, sizeof kStrip, kStrip, GL_DYNAMIC_DRAW);
}

void GfxInit() {
    GLenum error = glewInit();
    // Without a GLX display GLEW has loaded the functions all the same.
    if (error != GLEW_OK && error != GLEW_ERROR_NO_GLX_DISPLAY) {
        LogPrint("OpenGL can't be used: %s. Check that the graphics driver offers OpenGL 3.3.\n",
                 reinterpret_cast<const char *>(glewGetErrorString(error)));
        exit(EXIT_FAILURE);
    }
    GfxExit();
    gfx = new _Gfx;
    const GfxClass &context = gfx_classify();
    gfx_read_extensions();
    gfx_detect_extensions();
    gfx_read_limits(context.max_size);

    gfx_init_state();
    gfx->config.backbuffer = gfx->state.current.now().viewport;
    if (gfx->core) {
        gfx->default_vertex_array = GfxGenVertexArray();
        GfxBindVertexArray(0);
    }
    for (GLenum hint : {GL_LINE_SMOOTH_HINT, GL_GENERATE_MIPMAP_HINT, GL_FRAGMENT_SHADER_DERIVATIVE_HINT})
        glHint(hint, GL_NICEST);
    for (GLenum capability : {GL_POINT_SPRITE, GL_VERTEX_PROGRAM_POINT_SIZE, GL_TEXTURE_CUBE_MAP_SEAMLESS})
        glEnable(capability);
    glGetError(); // no class of context knows all of these
    LogPrint("GL_EXTENSIONS: %s\n\n", gfx->extensions.c_str());
    gfx_make_boxes();
}

void GfxExit() {
    if (!gfx) return;
    const uint32_t buffers[] = {gfx->scratch_elements.buffer, gfx->scratch_vertices.buffer, gfx->box_vertices,
                                gfx->box_elements};
    GfxDeleteBuffers(std::size(buffers), buffers);
    GfxDeleteVertexArrays(1, &gfx->default_vertex_array);
    if (gfx_is_es()) ProfilerCall("GfxReleaseShaderCompiler", glReleaseShaderCompiler);
    LvmInvalidate(gfx);
    delete gfx;
    gfx = nullptr;
}

void GfxResize(int32_t width, int32_t height) {
    gfx->config.backbuffer = {0, 0, width, height};
    GfxViewport(0, 0, width, height);
    GfxScissor(0, 0, width, height);
}

// A size that is no number is the least.
static float clamp_side(float side, float least, float most) {
    return side > least ? std::min(side, most) : least;
}

// Without a window sizes are still kept, for saving.
static int32_t longest_side() { return gfx ? gfx->config.max_renderbuffer_size : 16384; }

vec2 gfx_clamp_size(vec2 size, bool absolute) {
    float least = absolute ? 1 : 0, most = absolute ? float(longest_side()) : 8;
    return {clamp_side(size.x, least, most), clamp_side(size.y, least, most)};
}

void gfx_count_pixels(vec2 size, bool absolute, uint16_t *width, uint16_t *height) {
    quad window = gfx ? gfx->config.backbuffer : quad();
    vec2 whole = absolute ? vec2{1, 1} : vec2{float(window.width), float(window.height)};
    float most = float(std::min(longest_side(), UINT16_MAX));
    *width = uint16_t(clamp_side(size.x * whole.x, 1, most));
    *height = uint16_t(clamp_side(size.y * whole.y, 1, most));
}

uint32_t GfxBufferBits(int32_t buffers) {
    GLbitfield mask = 0;
    for (const GfxMember &buffer : fClearBuffer) {
        if (buffers & buffer.value) mask |= buffer.gl;
    }
    return mask;
}

void GfxClear(int32_t buffers) {
    GLbitfield mask = GfxBufferBits(buffers);
    // While nothing plays, a transparent clear colour keeps the picture.
    if (!AppIsRunning() && gfx->state.current.now().clear_color.w == 0)
        mask &= ~GLbitfield(GL_COLOR_BUFFER_BIT);
    ProfilerCall("GfxClear", glClear, mask);
}

static GLenum gfx_buffer(GLenum buffer) {
    return gfx->es_code == GfxCode("ES20") ? GL_COLOR_ATTACHMENT0 : buffer;
}

void GfxReadBuffer(GLenum buffer) { ProfilerCall("GfxReadBuffer", glReadBuffer, gfx_buffer(buffer)); }

void GfxDrawBuffer(GLenum buffer) {
    buffer = gfx_buffer(buffer);
    ProfilerCall("GfxDrawBuffer", glDrawBuffers, 1, &buffer);
}

uint32_t GfxCheckFramebufferStatus(const char *file, const char *function, int line) {
    static constexpr GfxMember kProblems[] = {
        {"GL_FRAMEBUFFER_UNDEFINED", GL_FRAMEBUFFER_UNDEFINED},
        {"GL_FRAMEBUFFER_INCOMPLETE_ATTACHMENT", GL_FRAMEBUFFER_INCOMPLETE_ATTACHMENT},
        {"GL_FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT", GL_FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT},
        {"GL_FRAMEBUFFER_INCOMPLETE_DIMENSIONS", GL_FRAMEBUFFER_INCOMPLETE_DIMENSIONS_EXT},
        {"GL_FRAMEBUFFER_INCOMPLETE_DRAW_BUFFER", GL_FRAMEBUFFER_INCOMPLETE_DRAW_BUFFER},
        {"GL_FRAMEBUFFER_INCOMPLETE_READ_BUFFER", GL_FRAMEBUFFER_INCOMPLETE_READ_BUFFER},
        {"GL_FRAMEBUFFER_UNSUPPORTED", GL_FRAMEBUFFER_UNSUPPORTED},
        {"GL_FRAMEBUFFER_INCOMPLETE_MULTISAMPLE", GL_FRAMEBUFFER_INCOMPLETE_MULTISAMPLE},
    };
    GLenum status = ProfilerCall("GfxCheckFramebufferStatus", glCheckFramebufferStatus, GL_FRAMEBUFFER);
    if (status == GL_FRAMEBUFFER_COMPLETE) return 0;
    const char *problem = "";
    for (const GfxMember &known : kProblems) {
        if (GLenum(known.value) == status) problem = known.name;
    }
    LogPrint("%s:%s(%d):%s\n", problem, file, line, function);
    return status;
}

static uint32_t channels_of(GLenum format) {
    switch (format) {
    case GL_RED:
    case GL_RED_INTEGER:
    case GL_ALPHA:
    case GL_LUMINANCE:
    case GL_DEPTH_COMPONENT:
        return 1;
    case GL_RG:
    case GL_RG_INTEGER:
    case GL_LUMINANCE_ALPHA:
        return 2;
    case GL_RGB:
    case GL_RGB_INTEGER:
    case GL_BGR:
        return 3;
    default:
        return 4; // no format has more
    }
}

static uint32_t texel_size(GLenum format, GLenum type) {
    switch (type) {
    case GL_BYTE:
    case GL_UNSIGNED_BYTE:
        return channels_of(format);
    case GL_SHORT:
    case GL_UNSIGNED_SHORT:
    case GL_HALF_FLOAT:
        return channels_of(format) * 2;
    case GL_INT:
    case GL_UNSIGNED_INT:
    case GL_FLOAT:
        return channels_of(format) * 4;
    case GL_UNSIGNED_SHORT_5_6_5:
    case GL_UNSIGNED_SHORT_4_4_4_4:
    case GL_UNSIGNED_SHORT_5_5_5_1:
        return 2;
    case GL_UNSIGNED_INT_8_8_8_8:
    case GL_UNSIGNED_INT_8_8_8_8_REV:
    case GL_UNSIGNED_INT_2_10_10_10_REV:
    case GL_UNSIGNED_INT_10F_11F_11F_REV:
    case GL_UNSIGNED_INT_5_9_9_9_REV:
    case GL_UNSIGNED_INT_24_8:
        return 4;
    default:
        return 0;
    }
}

uint64_t GfxGetTexImageSize(GLenum format, uint32_t width, uint32_t height, uint32_t depth, GLenum type) {
    return uint64_t(texel_size(format, type)) * width * height * depth;
}
