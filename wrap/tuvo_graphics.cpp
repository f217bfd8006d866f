#include "objs/bind/tuvo_bind.h"
#include "objs/gfx/tuvo_gfxenum.h"

template <const auto &Members> static constexpr auto kConstants = [] {
    std::array<ScriptConstant, std::size(Members)> constants{};
    for (size_t i = 0; i < constants.size(); ++i) constants[i] = {Members[i].name, Members[i].value};
    return constants;
}();

static const ScriptGroup kGroups[] = {
    {"_kMatrixMode", "MatrixMode", kConstants<kMatrixMode>},
    {"_fClearBuffer", "ClearBuffer", kConstants<fClearBuffer>},
    {"_kCullFaceMode", "CullFaceMode", kConstants<kCullFaceMode>},
    {"_kFrontFaceDirection", "FrontFaceDirection", kConstants<kFrontFaceDirection>},
    {"_kBeginMode", "BeginMode", kConstants<kBeginMode>},
    {"_kBlendFunction", "BlendFunction", kConstants<kBlendFunction>},
    {"_kBlendingFactor", "BlendingFactor", kConstants<kBlendingFactor>},
    {"_kStencilFunction", "StencilFunction", kConstants<kStencilFunction>},
    {"_kStencilOp", "StencilOp", kConstants<kStencilOp>},
    {"_kEnableCap", "EnableCap", kConstants<kEnableCap>},
    {"_kBufferObject", "BufferObject", kConstants<kBufferObject>},
    {"_kAttribBit", "AttribBit", kConstants<kAttribBit>},
    {"_kTextureTarget", "TextureTarget", kConstants<kTextureTarget>},
};

extern const ScriptModule kGraphicsModule = {.name = "Graphics", .groups = kGroups};
