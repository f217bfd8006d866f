#include "objs/bind/tuvo_bind.h"
#include "objs/gfx/tuvo_gfxenum.h"

static const ScriptGroup kGroups[] = {
    {"_kMatrixMode", "MatrixMode", kScriptConstants<kMatrixMode>},
    {"_fClearBuffer", "ClearBuffer", kScriptConstants<fClearBuffer>},
    {"_kCullFaceMode", "CullFaceMode", kScriptConstants<kCullFaceMode>},
    {"_kFrontFaceDirection", "FrontFaceDirection", kScriptConstants<kFrontFaceDirection>},
    {"_kBeginMode", "BeginMode", kScriptConstants<kBeginMode>},
    {"_kBlendFunction", "BlendFunction", kScriptConstants<kBlendFunction>},
    {"_kBlendingFactor", "BlendingFactor", kScriptConstants<kBlendingFactor>},
    {"_kStencilFunction", "StencilFunction", kScriptConstants<kStencilFunction>},
    {"_kStencilOp", "StencilOp", kScriptConstants<kStencilOp>},
    {"_kEnableCap", "EnableCap", kScriptConstants<kEnableCap>},
    {"_kBufferObject", "BufferObject", kScriptConstants<kBufferObject>},
    {"_kAttribBit", "AttribBit", kScriptConstants<kAttribBit>},
    {"_kTextureTarget", "TextureTarget", kScriptConstants<kTextureTarget>},
};

extern const ScriptModule kGraphicsModule = {.name = "Graphics", .groups = kGroups};
