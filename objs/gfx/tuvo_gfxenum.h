// The numbers with which scripts and the engine drive the graphics layer. Each enumeration is one table: the
// names that scripts use, in the order in which they list them, the engine's number and OpenGL's.
#pragma once

#include <GL/glew.h>
#include <cstdint>
#include <string_view>

struct GfxMember {
    const char *name;
    int32_t value;
    GLenum gl; // 0 where OpenGL has no such thing
};

// A number that is meant for an enumeration. Scripts may pass any; the engine names a member, and a wrong
// name doesn't compile: GfxEnable("kBlend").
template <const auto &Members> struct GfxNumber {
    int32_t value = 0;

    GfxNumber() = default;
    constexpr GfxNumber(int32_t number) : value(number) {}
    consteval GfxNumber(const char *name) : value(find(name)) {}
    bool operator==(const GfxNumber &) const = default;

    // 0 for a number that is no member. As a blending factor or a stencil operation that means GL_ZERO;
    // everywhere else OpenGL refuses it.
    constexpr GLenum gl() const {
        for (const GfxMember &member : Members) {
            if (member.value == value) return member.gl;
        }
        return 0;
    }

private:
    static consteval int32_t find(std::string_view name) {
        for (const GfxMember &member : Members) {
            if (name == member.name) return member.value;
        }
        throw "the enumeration has no member of this name";
    }
};

inline constexpr GfxMember kMatrixMode[] = {
    {"kModelViewMatrix", 0},
    {"kProjectionMatrix", 1},
};
using MatrixMode = GfxNumber<kMatrixMode>;

inline constexpr GfxMember fClearBuffer[] = {
    {"fColorBufferBit", 1, GL_COLOR_BUFFER_BIT},
    {"fDepthBufferBit", 2, GL_DEPTH_BUFFER_BIT},
    {"fStencilBufferBit", 4, GL_STENCIL_BUFFER_BIT},
};

// Also the faces that a stencil setting is for.
inline constexpr GfxMember kCullFaceMode[] = {
    {"kFront", 0, GL_FRONT},
    {"kBack", 1, GL_BACK},
    {"kFrontAndBack", 2, GL_FRONT_AND_BACK},
};
using CullFaceMode = GfxNumber<kCullFaceMode>;

inline constexpr GfxMember kFrontFaceDirection[] = {
    {"kClockwise", 0, GL_CW},
    {"kCounterClockwise", 1, GL_CCW},
};
using FrontFaceDirection = GfxNumber<kFrontFaceDirection>;

// Primitives and texture targets are OpenGL's own numbers everywhere in the engine.
inline constexpr GfxMember kBeginMode[] = {
    {"kPoints", GL_POINTS},
    {"kLines", GL_LINES},
    {"kLineStrip", GL_LINE_STRIP},
    {"kLineLoop", GL_LINE_LOOP},
    {"kTriangles", GL_TRIANGLES},
    {"kTriangleStrip", GL_TRIANGLE_STRIP},
    {"kTriangleFan", GL_TRIANGLE_FAN},
};

inline constexpr GfxMember kBlendFunction[] = {
    {"kAdd", 0, GL_FUNC_ADD},
    {"kSubtract", 1, GL_FUNC_SUBTRACT},
    {"kReverseSubtract", 2, GL_FUNC_REVERSE_SUBTRACT},
    {"kMin", 3, GL_MIN},
    {"kMax", 4, GL_MAX},
};
using BlendFunction = GfxNumber<kBlendFunction>;

inline constexpr GfxMember kBlendingFactor[] = {
    {"kBlendZero", 0, GL_ZERO},
    {"kBlendOne", 1, GL_ONE},
    {"kBlendSrcColor", 2, GL_SRC_COLOR},
    {"kBlendOneMinusSrcColor", 3, GL_ONE_MINUS_SRC_COLOR},
    {"kBlendDstColor", 4, GL_DST_COLOR},
    {"kBlendOneMinusDstColor", 5, GL_ONE_MINUS_DST_COLOR},
    {"kBlendSrcAlpha", 6, GL_SRC_ALPHA},
    {"kBlendOneMinusSrcAlpha", 7, GL_ONE_MINUS_SRC_ALPHA},
    {"kBlendDstAlpha", 8, GL_DST_ALPHA},
    {"kBlendOneMinusDstAlpha", 9, GL_ONE_MINUS_DST_ALPHA},
    {"kBlendConstantColor", 10, GL_CONSTANT_COLOR},
    {"kBlendOneMinusConstantColor", 11, GL_ONE_MINUS_CONSTANT_COLOR},
    {"kBlendConstantAlpha", 12, GL_CONSTANT_ALPHA},
    {"kBlendOneMinusConstantAlpha", 13, GL_ONE_MINUS_CONSTANT_ALPHA},
    {"kBlendSrcAlphaSaturate", 14, GL_SRC_ALPHA_SATURATE},
};
using BlendingFactor = GfxNumber<kBlendingFactor>;

// Also how depths compare, and how saved conditions do: the order isn't OpenGL's.
inline constexpr GfxMember kStencilFunction[] = {
    {"kNever", 0, GL_NEVER},       {"kLess", 1, GL_LESS},       {"kEqual", 2, GL_EQUAL},
    {"kLequal", 3, GL_LEQUAL},     {"kGreater", 4, GL_GREATER}, {"kGequal", 5, GL_GEQUAL},
    {"kNotEqual", 6, GL_NOTEQUAL}, {"kAlways", 7, GL_ALWAYS},
};
using StencilFunction = GfxNumber<kStencilFunction>;

inline constexpr GfxMember kStencilOp[] = {
    {"kZero", 0, GL_ZERO},          {"kKeep", 1, GL_KEEP},          {"kReplace", 2, GL_REPLACE},
    {"kIncr", 3, GL_INCR},          {"kDecr", 4, GL_DECR},          {"kInvert", 5, GL_INVERT},
    {"kIncrWrap", 6, GL_INCR_WRAP}, {"kDecrWrap", 7, GL_DECR_WRAP},
};
using StencilOp = GfxNumber<kStencilOp>;

inline constexpr GfxMember kEnableCap[] = {
    {"kCullFace", 1, GL_CULL_FACE},
    {"kBlend", 2, GL_BLEND},
    {"kDither", 4, GL_DITHER},
    {"kStencilTest", 8, GL_STENCIL_TEST},
    {"kDepthTest", 16, GL_DEPTH_TEST},
    {"kDepthMask", 32}, // glDepthMask, which is no capability in OpenGL
    {"kScissorTest", 64, GL_SCISSOR_TEST},
    {"kPolygonOffsetFill", 128, GL_POLYGON_OFFSET_FILL},
    {"kSmoothLines", 256, GL_LINE_SMOOTH},
    {"kMultiSample", 512, GL_MULTISAMPLE},
};
using EnableCap = GfxNumber<kEnableCap>;

inline constexpr GfxMember kBufferObject[] = {
    {"kArrayBuffer", 0, GL_ARRAY_BUFFER},
    {"kElementArrayBuffer", 1, GL_ELEMENT_ARRAY_BUFFER},
};

inline constexpr GfxMember kAttribBit[] = {
    {"fActive", 1},   // capabilities, program, bindings, the active texture unit
    {"fCurrent", 2},  // clear colour, colour mask, line width, point size, scissor, viewport
    {"fDepth", 4},    // clear depth, comparison, range
    {"fBlend", 8},    // equation, factors
    {"fStencil", 16}, // clear value, test, mask, operations
    {"fPolygon", 32}, // cull face, front face, polygon offset
    {"fAllBits", -1},
};
using AttribBit = GfxNumber<kAttribBit>;

// Each with the question of which texture is bound there.
inline constexpr GfxMember kTextureTarget[] = {
    {"kTexture2D", GL_TEXTURE_2D, GL_TEXTURE_BINDING_2D},
    {"kTexture3D", GL_TEXTURE_3D, GL_TEXTURE_BINDING_3D},
    {"kTextureBufferEXT", GL_TEXTURE_BUFFER, GL_TEXTURE_BINDING_BUFFER},
    {"kTexture2DArrayEXT", GL_TEXTURE_2D_ARRAY, GL_TEXTURE_BINDING_2D_ARRAY},
    {"kTexture2DMultisample", GL_TEXTURE_2D_MULTISAMPLE, GL_TEXTURE_BINDING_2D_MULTISAMPLE},
    {"kTextureCubemap", GL_TEXTURE_CUBE_MAP, GL_TEXTURE_BINDING_CUBE_MAP},
};
using TextureTarget = GfxNumber<kTextureTarget>;
