// OpenGL's state as the engine knows it. A setter calls GL only when that changes something, and answers
// whether it did. The state lies in six groups, which are saved and restored as wholes.
//
// What is stored is what GL holds: the initial values are GL's own, whatever else a call overwrites is stored
// with it, and what GL refuses isn't.
#pragma once

#include "objs/gfx/tuvo_gfxenum.h"
#include "objs/math/tuvo_types.h"

#include <bit>
#include <unordered_map>
#include <vector>

// Two values that are set as one or apart: for colours and for alpha, or for front and back faces. Each knows
// how it was asked for, and asking in another way always reaches GL.
template <class T> struct GfxPair {
    static constexpr int32_t kAsOne = -1, kApart = 0; // otherwise the CullFaceMode that the value came with
    struct Part {
        T value;
        int32_t asked;
        bool operator==(const Part &) const = default;
    };
    Part first, second;

    GfxPair(T both = {}) : first{both, kAsOne}, second{both, kAsOne} {}
    GfxPair(T one, T other) : first{one, kApart}, second{other, kApart} {}
    bool operator==(const GfxPair &) const = default;
};

// Colours compare bit by bit, so that -0 isn't 0 and NaN is itself.
struct GfxColor : vec4 {
    bool operator==(const GfxColor &other) const {
        auto same = [](float a, float b) { return std::bit_cast<uint32_t>(a) == std::bit_cast<uint32_t>(b); };
        return same(x, other.x) && same(y, other.y) && same(z, other.z) && same(w, other.w);
    }
};

struct GfxColorFlags {
    bool red = true, green = true, blue = true, alpha = true;
    bool operator==(const GfxColorFlags &) const = default;
};

struct GfxFramebuffers {
    uint32_t draw = 0, read = 0;
    bool operator==(const GfxFramebuffers &) const = default;
};

// What belongs to a vertex array object: binding another one changes all of it.
struct GfxVertexInput {
    uint32_t element_buffer = 0;
    uint32_t enabled = 0; // a bit for each attribute
    uint32_t unknown = 0; // attributes of which it isn't known whether they are enabled
    bool operator==(const GfxVertexInput &) const = default;
};

inline constexpr uint32_t kGfxUnknown = ~0u; // an object of which it isn't known which one it is

struct GfxActive {
    uint32_t enabled = 0; // EnableCap bits
    uint32_t program = 0;
    GfxFramebuffers framebuffers;
    bool srgb = false;    // colours are written as sRGB where the target's texture holds them so
    GfxVertexInput input; // of the default vertex array, bound or not
    uint32_t vertex_array = 0;
    uint32_t array_buffer = 0;
    uint32_t texture_buffer = 0;
    uint8_t texture_unit = 0;
};

struct GfxCurrent {
    GfxColor clear_color;
    GfxColorFlags color_mask;
    float line_width = 0; // as asked for; 0 until a script asks
    float point_size = 0; // for shaders; GL isn't told
    quad viewport;        // both as asked for: GfxGetViewport and GfxGetScissor give them within the limits
    quad scissor;
};

struct GfxDepth {
    float clear = 1;
    StencilFunction function = "kLess";
    vec2 range = {0, 1};
};

struct GfxBlendFactors {
    BlendingFactor source = "kBlendOne";
    BlendingFactor destination = "kBlendZero";
    bool operator==(const GfxBlendFactors &) const = default;
};

struct GfxBlend {
    GfxPair<BlendFunction> equation; // of colours, of alpha
    GfxPair<GfxBlendFactors> factors;
};

struct GfxStencilTest {
    StencilFunction function = "kAlways";
    int32_t reference = 0;
    uint32_t mask = ~0u;
    bool operator==(const GfxStencilTest &) const = default;
};

struct GfxStencilOps {
    StencilOp fail = "kKeep", depth_fail = "kKeep", pass = "kKeep";
    bool operator==(const GfxStencilOps &) const = default;
};

struct GfxStencil {
    int32_t clear = 0;
    GfxPair<GfxStencilTest> test; // of front faces, of back faces
    GfxPair<uint32_t> mask = ~0u;
    GfxPair<GfxStencilOps> ops;
};

struct GfxPolygon {
    vec2 offset; // factor, units
    CullFaceMode cull_face = "kBack";
    FrontFaceDirection front_face = "kCounterClockwise";
};

// The levels of a group; the setters work on the one in force.
template <class Record> struct GfxLevels {
    static constexpr uint8_t kLast = 3, kFrames = 2;

    uint8_t level = 0;
    uint8_t frame_level[kFrames] = {};
    Record records[kLast + 1 + kFrames]; // behind the levels stands what each frame began with

    Record &now() { return records[level]; }
    Record &frame(size_t index) { return records[kLast + 1 + index]; }
};

// What is drawn into, and where.
struct GfxTarget {
    GfxFramebuffers framebuffers;
    bool srgb = false;
    quad viewport, scissor;
};

// Belongs to no group: textures stay bound.
struct GfxTextureUnit {
    GLenum target = 0;
    uint32_t texture = 0;
};

struct GfxState {
    GfxLevels<GfxActive> active;
    GfxLevels<GfxCurrent> current;
    GfxLevels<GfxDepth> depth;
    GfxLevels<GfxBlend> blend;
    GfxLevels<GfxStencil> stencil;
    GfxLevels<GfxPolygon> polygon;
    uint8_t frames = 0;   // that have begun, one inside the other
    GfxVertexInput input; // of the bound vertex array when it isn't the default one
    std::vector<GfxTextureUnit> units;
    std::unordered_map<uint32_t, GLenum> textures; // the target of each that was ever bound
};

bool GfxEnable(EnableCap capability);
bool GfxDisable(EnableCap capability);
bool GfxUseProgram(uint32_t program);
bool GfxBindFramebuffer(GLenum target, uint32_t framebuffer);
void GfxBindFramebuffers(GfxFramebuffers framebuffers);
bool GfxWriteSRGB(bool on);
GfxTarget GfxGetTarget();
void GfxSetTarget(const GfxTarget &target);
bool GfxBindVertexArray(uint32_t vertex_array);          // 0 stands for the default one
bool GfxBindBuffer(GLenum target, uint32_t buffer);      // of vertices, elements or a texture
GfxVertexInput &gfx_vertex_input();                      // of the bound vertex array
void GfxEnableOnlyVertexAttribArray(uint32_t locations); // a bit for each
bool GfxDisableVertexAttribArray(uint32_t location);
bool GfxActiveTexture(uint8_t unit);
// Selects the unit, even when it holds the texture already. 0 empties it, whatever the target.
bool GfxBindTexture(uint8_t unit, GLenum target, uint32_t texture);
bool GfxClearActiveTexture(uint8_t unit); // unbinds what the unit holds
bool GfxIsActiveTexture(uint8_t unit);    // whether it holds a texture, arrays of textures apart

bool GfxClearColor(vec4 color);
bool GfxColorMask(bool red, bool green, bool blue, bool alpha);
bool GfxLineWidth(float width);
bool GfxViewport(int32_t x, int32_t y, int32_t width, int32_t height);
bool GfxScissor(int32_t x, int32_t y, int32_t width, int32_t height);
quad GfxGetViewport();
quad GfxGetScissor();

bool GfxClearDepth(float depth);
bool GfxDepthFunc(StencilFunction function);
bool GfxDepthRange(float near, float far);

bool GfxBlendEquation(BlendFunction mode);
bool GfxBlendEquationSeparate(BlendFunction color, BlendFunction alpha);
bool GfxBlendFunc(BlendingFactor source, BlendingFactor destination);
bool GfxBlendFuncSeparate(BlendingFactor source, BlendingFactor destination, BlendingFactor source_alpha,
                          BlendingFactor destination_alpha);

bool GfxClearStencil(int32_t value);
bool GfxStencilFunc(StencilFunction function, int32_t reference, uint32_t mask);
bool GfxStencilFuncSeparate(CullFaceMode face, StencilFunction function, int32_t reference, uint32_t mask);
bool GfxStencilMask(uint32_t mask);
bool GfxStencilMaskSeparate(CullFaceMode face, uint32_t mask);
bool GfxStencilOp(StencilOp fail, StencilOp depth_fail, StencilOp pass);
bool GfxStencilOpSeparate(CullFaceMode face, StencilOp fail, StencilOp depth_fail, StencilOp pass);

bool GfxPolygonOffset(float factor, float units);
bool GfxCullFace(CullFaceMode mode);
bool GfxFrontFace(FrontFaceDirection direction);

// Saves the groups, one level each; false at the first that is full, with those before it saved.
bool GfxPushAttribs(AttribBit groups);
void GfxPopAttribs(AttribBit groups);

void gfx_init_state(); // takes over what the context has and sets the rest to the initial values

// Around a frame: whatever scripts change or leave pushed in between, the next one begins like this one. So
// does the rest of a frame in which another one is drawn for a picture.
void GfxFrameBegin();
void GfxFrameEnd();

// GL drops a deleted object from where it is bound, and may give its name to a new one.
void GfxDeleteBuffers(uint32_t count, const uint32_t *buffers);
void GfxDeleteVertexArrays(uint32_t count, const uint32_t *vertex_arrays);
void GfxDeleteFramebuffer(uint32_t framebuffer);
void GfxDeleteProgram(uint32_t program);
void GfxDeleteTexture(uint32_t texture);
