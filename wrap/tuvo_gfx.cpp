#include "objs/gfx/tuvo_gfx.h"
#include "objs/bind/tuvo_bind.h"

// Scripts pass the members of an enumeration as plain numbers.
template <const auto &Members> struct ScriptPass<GfxNumber<Members>> : ScriptPass<int32_t> {
    static bool take(lua_State *L, int index, uint32_t options, GfxNumber<Members> *out) {
        return ScriptPass<int32_t>::take(L, index, options, &out->value);
    }
};

// One pixel of the bound framebuffer, each part from 0 to 255.
static vec4 read_pixel(int32_t x, int32_t y) {
    uint8_t pixel[4] = {};
    // Places that no framebuffer has make some drivers read anywhere.
    bool can_be = x >= 0 && y >= 0 && x <= UINT16_MAX && y <= UINT16_MAX;
    if (can_be) ProfilerCall("GfxReadPixels", glReadPixels, x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
    return {float(pixel[0]), float(pixel[1]), float(pixel[2]), float(pixel[3])};
}

static const ScriptMember kConfig[] = {
    number("max_texture_size", &GfxConfig::max_texture_size, kReadOnly),
    number("max_viewport_dims", &GfxConfig::max_viewport_dims, kReadOnly),
    number("max_vertex_attribs", &GfxConfig::max_vertex_attribs, kReadOnly),
    number("max_vertex_uniform_vectors", &GfxConfig::max_vertex_uniform_vectors, kReadOnly),
    number("max_varying_vectors", &GfxConfig::max_varying_vectors, kReadOnly),
    number("max_combined_texture_image_units", &GfxConfig::max_combined_texture_image_units, kReadOnly),
    number("max_texture_image_units", &GfxConfig::max_texture_image_units, kReadOnly),
    number("max_fragment_uniform_vectors", &GfxConfig::max_fragment_uniform_vectors, kReadOnly),
    number("max_cube_map_texture_size", &GfxConfig::max_cube_map_texture_size, kReadOnly),
    number("max_renderbuffer_size", &GfxConfig::max_renderbuffer_size, kReadOnly),
    number("max_color_attachments", &GfxConfig::max_color_attachments, kReadOnly),
    view("backbuffer", &GfxConfig::backbuffer, kReadOnly),
    text("vendor", &GfxConfig::vendor),
    text("renderer", &GfxConfig::renderer),
    text("version", &GfxConfig::version),
    text("shading_language", &GfxConfig::shading_language),
    property(
        "extensions", +[](GfxConfig *config) { return config->extensions; }),
};

static const ScriptMember kGfx[] = {
    number("matrix_mode", &_Gfx::matrix_mode, kReadOnly),
    view("config", &_Gfx::config, kReadOnly),

    method("LoadIdentity", GfxLoadIdentity),
    method("PushMatrix", GfxPushMatrix),
    method("PopMatrix", GfxPopMatrix),
    method("LoadMatrix", GfxLoadMatrix),
    method("MultiplyMatrix", GfxMultiplyMatrix),
    method("Translate", GfxTranslate),
    method("Rotate", GfxRotate),
    method("Scale", GfxScale),
    method("Enable", GfxEnable).expects("EnableCap const"),
    method("Disable", GfxDisable).expects("EnableCap const"),
    method("BlendEquation", GfxBlendEquation).expects("BlendFunction"),
    method("BlendEquationSeparate", GfxBlendEquationSeparate).expects("BlendFunction,BlendFunction"),
    method("BlendFunc", GfxBlendFunc).expects("BlendingFactor,BlendingFactor"),
    method("BlendFuncSeparate", GfxBlendFuncSeparate)
        .expects("BlendingFactor,BlendingFactor,BlendingFactor,BlendingFactor"),
    method("CullFace", GfxCullFace).expects("CullFaceMode"),
    method("StencilFuncSeparate", GfxStencilFuncSeparate).expects("CullFaceMode,StencilFunction"),
    method("StencilMaskSeparate", GfxStencilMaskSeparate).expects("CullFaceMode"),
    method("StencilOp", GfxStencilOp).expects("StencilOp,StencilOp,StencilOp"),
    method("StencilOpSeparate", GfxStencilOpSeparate).expects("CullFaceMode,StencilOp,StencilOp,StencilOp"),
    method("PushAttribs", GfxPushAttribs).expects("AttribBit"),
    method("PopAttribs", GfxPopAttribs).expects("AttribBit"),
    method("FrontFace", GfxFrontFace).expects("FrontFaceDirection"),
    method("ActiveTexture", GfxActiveTexture),
    method("BindTexture", [](uint8_t unit, int32_t target,
                             uint32_t texture) { return GfxBindTexture(unit, GLenum(target), texture); })
        .expects(",TextureTarget const"),
    method("IsActiveTexture", GfxIsActiveTexture),
    method("MatrixMode", [](int32_t mode) { gfx->matrix_mode = mode; }).expects("MatrixMode"),
    method("GetViewMatrix", [] { return gfx->view_matrix; }),
    method("GetModelMatrix", [] { return gfx->model_matrix; }),
    method("GetModelViewMatrix", [] { return gfx->matrices[0].top(); }),
    method("GetProjectionMatrix", [] { return gfx->matrices[1].top(); }),
    method("GetModelViewProjectionMatrix", GfxGetModelViewProjectionMatrix),
    method("GetNormalMatrix", GfxGetNormalMatrix),
    method("GetViewport", GfxGetViewport),
    method("GetFrustum", GfxGetFrustum),
    method("GetScissor", GfxGetScissor),
    method(
        "IsEnabled",
        [](int32_t capabilities) { return (gfx->state.active.now().enabled & uint32_t(capabilities)) != 0; })
        .expects("EnableCap const"),
    method("LineWidth", GfxLineWidth),
    method("GetLineWidth", [] { return gfx->state.current.now().line_width; }),
    method("PointSize", [](float size) { gfx->state.current.now().point_size = size; }),
    method("GetPointSize", [] { return gfx->state.current.now().point_size; }),
    method("Scissor", GfxScissor),
    method("Viewport", GfxViewport),
    method("ClearDepth", GfxClearDepth),
    method("DepthFunc", GfxDepthFunc).expects("StencilFunction"),
    method("DepthRange", GfxDepthRange),
    method("ClearStencil", GfxClearStencil),
    method("StencilFunc", GfxStencilFunc).expects("StencilFunction"),
    method("StencilMask", GfxStencilMask),
    method("PolygonOffset", GfxPolygonOffset),
    method("Clear", GfxClear).expects("ClearBuffer const"),
    method("ClearColor", GfxClearColor),
    method("ColorMask", GfxColorMask),
    method("GetExtension", GfxHasExtension),
    method("ReadPixels", read_pixel),
};

static const ScriptClass kClasses[] = {
    script_class<GfxConfig>("GfxConfig", kConfig),
    script_class<_Gfx>("_Gfx", kGfx, kSingleton | kZeroIsFalse),
};

static const ScriptVariable kVariables[] = {singleton<gfx>("Gfx")};

extern const ScriptModule kGfxModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
