// Everything that GL remembers is a row: where it is stored, and the call that sets it. The setters go
// through the rows, and so does restoring a group.
#include "objs/gfx/tuvo_gfx.h"

#include <algorithm>
#include <bit>
#include <tuple>

// Ties a field of a group's record to the call that tells GL about it. held() looks up the level
// in force at each call, so a row stays right after pushes and pops; held(record) reads the same
// field from a saved record, for gfx_restore.
template <auto Group, auto Field, class Send> struct GfxRow {
    ProfilerZoneName name;
    Send send; // called while the old value is still stored
    ProfilerCounter counter;

    static auto &held(auto &record) { return record.*Field; }
    static auto &held() { return held((gfx->state.*Group).now()); }
};

template <auto Group, auto Field, class Send> constexpr GfxRow<Group, Field, Send>
gfx_row(ProfilerZoneName name, Send send, ProfilerCounter counter = kCountState) {
    return {name, send, counter};
}

// Whether GL takes a value. Factors and stencil operations that are no member mean GL_ZERO.
static bool gfx_takes(const auto &) { return true; }
template <const auto &Members> static bool gfx_takes(const GfxNumber<Members> &number) { return number.gl(); }
static bool gfx_takes(const GfxStencilTest &test) { return gfx_takes(test.function); }
template <class T> static bool gfx_takes(const GfxPair<T> &pair) {
    return gfx_takes(pair.first.value) && gfx_takes(pair.second.value);
}

// Sends first and stores afterwards, as a sender may compare with the old value. A refused request
// answers false, just like one that changes nothing.
template <class Value, class Send> static bool gfx_request(ProfilerZoneName name, ProfilerCounter counter,
                                                           Value &held, const Value &wanted, Send send) {
    ProfilerZone zone(name);
    // Compared again because gfx_change lets equal values through while pro is set. A NaN in a
    // plain float, such as a line width, equals nothing and is sent each time.
    bool changes = !(held == wanted) && gfx_takes(wanted);
    if (changes) {
        send(wanted);
        held = wanted;
    }
    ProfilerCount(counter, changes);
    return changes;
}

// The one way in which anything stored changes. Most requests change nothing, and this has to cost less than
// the call to GL that it saves.
template <class Value, class Send>
[[gnu::always_inline]] static inline bool gfx_change(ProfilerZoneName name, ProfilerCounter counter,
                                                     Value &held, const std::type_identity_t<Value> &wanted,
                                                     Send send) {
    // One comparison settles the common case. With pro set, equal values go on too, so that the
    // zone and the counter also see requests that change nothing.
    if (held == wanted && !pro) return false;
    return gfx_request(name, counter, held, wanted, send);
}

// Requests that differ from the row only in their name give it.
template <class Row, class Value> [[gnu::always_inline]] static inline bool
gfx_set(const Row &row, const Value &wanted, ProfilerZoneName name) {
    return gfx_change(name, row.counter, row.held(), wanted, row.send);
}
template <class Row, class Value>
[[gnu::always_inline]] static inline bool gfx_set(const Row &row, const Value &wanted) {
    return gfx_set(row, wanted, row.name);
}

// Calls GL for the bits in which the wanted set differs from the stored one, which therefore still
// has to be the old one. With 0101 stored and 0110 wanted, changed is 0011: the lowest capability
// goes off, the next one on, the third isn't touched.
static void gfx_send_enabled(uint32_t wanted) {
    uint32_t changed = wanted ^ gfx->state.active.now().enabled;
    for (const GfxMember &capability : kEnableCap) {
        if (!(changed & uint32_t(capability.value))) continue;
        bool on = wanted & uint32_t(capability.value);
        if (capability.gl) {
            (on ? glEnable : glDisable)(capability.gl);
        } else {
            // The member without a GL constant stands for depth writes, which have a call of their
            // own.
            glDepthMask(on);
        }
    }
}

static void gfx_send_framebuffers(GfxFramebuffers wanted) {
    if (wanted.draw == wanted.read) {
        glBindFramebuffer(GL_FRAMEBUFFER, wanted.draw);
    } else {
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, wanted.draw);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, wanted.read);
    }
}

static void gfx_send_vertex_array(uint32_t wanted) {
    if (!glBindVertexArray) return; // then there is none but 0
    glBindVertexArray(wanted);
    // Nothing is known about the array now bound, so its element buffer and attributes are marked
    // to reach GL when next asked for. With 16 client arrays the shift leaves 0xFFFF; their count
    // has to be 1 to 32. state.input is written directly, since gfx_vertex_input() still goes by
    // the array that was bound before.
    gfx->state.input = {.element_buffer = kGfxUnknown, .unknown = ~0u >> (32 - gfx->client_arrays.size())};
}

// The default vertex array takes part in the frame's state; the others are objects with a state of their own.
static void gfx_send_default_input(const GfxVertexInput &wanted) {
    GfxBindVertexArray(0);
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, wanted.element_buffer);
    GfxEnableOnlyVertexAttribArray(wanted.enabled);
}

static constexpr auto kEnabled =
    gfx_row<&GfxState::active, &GfxActive::enabled>("GfxEnable", gfx_send_enabled);
static constexpr auto kProgram = gfx_row<&GfxState::active, &GfxActive::program>(
    "GfxUseProgram", [](uint32_t program) { glUseProgram(program); }, kCountProgram);
static constexpr auto kFramebuffers =
    gfx_row<&GfxState::active, &GfxActive::framebuffers>("GfxBindFramebuffer", gfx_send_framebuffers);
static constexpr auto kSRGB = gfx_row<&GfxState::active, &GfxActive::srgb>(
    "GfxEnable", [](bool on) { (on ? glEnable : glDisable)(GL_FRAMEBUFFER_SRGB); });
static constexpr auto kDefaultInput = gfx_row<&GfxState::active, &GfxActive::input>(
    "GfxBindVertexArray", gfx_send_default_input, kCountBufferBind);
static constexpr auto kVertexArray = gfx_row<&GfxState::active, &GfxActive::vertex_array>(
    "GfxBindVertexArray", gfx_send_vertex_array, kCountBufferBind);
static constexpr auto kArrayBuffer = gfx_row<&GfxState::active, &GfxActive::array_buffer>(
    "GfxBindBuffer", [](uint32_t buffer) { glBindBuffer(GL_ARRAY_BUFFER, buffer); }, kCountBufferBind);
static constexpr auto kTextureBuffer = gfx_row<&GfxState::active, &GfxActive::texture_buffer>(
    "GfxBindBuffer", [](uint32_t buffer) { glBindBuffer(GL_TEXTURE_BUFFER, buffer); }, kCountBufferBind);
static constexpr auto kTextureUnit = gfx_row<&GfxState::active, &GfxActive::texture_unit>(
    "GfxActiveTexture", [](uint8_t unit) { glActiveTexture(GL_TEXTURE0 + unit); });

// The order matters to gfx_restore: the row of the default input may leave the default vertex
// array bound, so the row that binds the saved array has to follow it.
static constexpr auto gfx_rows(const GfxActive &) {
    return std::tuple(kEnabled, kProgram, kFramebuffers, kSRGB, kDefaultInput, kVertexArray, kArrayBuffer,
                      kTextureBuffer, kTextureUnit);
}

// Accepts a single bit, no higher than that of the last row in kEnableCap, which has to be the
// highest. 8 & 7 is 0 and passes; 6 & 5 is 4, so two bits at once are refused, as is 0.
static bool is_capability(EnableCap capability) {
    uint32_t bit = uint32_t(capability.value);
    return bit && !(bit & (bit - 1)) && bit <= uint32_t(std::end(kEnableCap)[-1].value);
}

bool GfxEnable(EnableCap capability) {
    return is_capability(capability) && gfx_set(kEnabled, kEnabled.held() | uint32_t(capability.value));
}

bool GfxDisable(EnableCap capability) {
    return is_capability(capability) &&
           gfx_set(kEnabled, kEnabled.held() & ~uint32_t(capability.value), "GfxDisable");
}

bool GfxUseProgram(uint32_t program) { return gfx_set(kProgram, program); }

bool GfxBindFramebuffer(GLenum target, uint32_t framebuffer) {
    // Starts from both stored names and replaces those that the target covers; GL_FRAMEBUFFER
    // passes both tests. With 5 bound for both, binding 7 to GL_READ_FRAMEBUFFER asks for draw 5
    // and read 7.
    GfxFramebuffers wanted = kFramebuffers.held();
    if (target != GL_READ_FRAMEBUFFER) wanted.draw = framebuffer;
    if (target != GL_DRAW_FRAMEBUFFER) wanted.read = framebuffer;
    return gfx_set(kFramebuffers, wanted);
}

void GfxBindFramebuffers(GfxFramebuffers framebuffers) { gfx_set(kFramebuffers, framebuffers); }
bool GfxWriteSRGB(bool on) { return gfx_set(kSRGB, on); }

bool GfxBindVertexArray(uint32_t vertex_array) {
    // 0 is translated before it is compared and stored, so that gfx_vertex_input() can recognise
    // the default array by its name.
    return gfx_set(kVertexArray, vertex_array ? vertex_array : gfx->default_vertex_array);
}

// The default array's input lies in the group's record and is saved with it; the other arrays
// share state.input, which describes just the bound one. The reference holds until another array
// is bound or the level changes.
GfxVertexInput &gfx_vertex_input() {
    GfxActive &active = gfx->state.active.now();
    return active.vertex_array == gfx->default_vertex_array ? active.input : gfx->state.input;
}

bool GfxBindBuffer(GLenum target, uint32_t buffer) {
    if (target == GL_ARRAY_BUFFER) return gfx_set(kArrayBuffer, buffer);
    if (target == GL_TEXTURE_BUFFER) return gfx_set(kTextureBuffer, buffer);
    // Targets other than the two above are taken for the element buffer. It belongs to the bound
    // vertex array, so the value to compare with is looked up there and not through a row.
    return gfx_change("GfxBindBuffer", kCountBufferBind, gfx_vertex_input().element_buffer, buffer,
                      [](uint32_t buffer) { glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer); });
}

static bool gfx_set_attribute(ProfilerZoneName name, uint32_t location, bool on) {
    GfxVertexInput &input = gfx_vertex_input();
    uint32_t bit = 1u << location;
    // -1 equals neither 0 nor 1, so an attribute whose state isn't known reaches GL either way.
    // held is a local copy, which is why the bits are written below. The location has to be less
    // than 32.
    int held = input.unknown & bit ? -1 : (input.enabled & bit) != 0;
    bool changes = gfx_change(name, kCountState, held, on, [&](int) {
        (on ? glEnableVertexAttribArray : glDisableVertexAttribArray)(location);
    });
    input.unknown &= ~bit;
    input.enabled = on ? input.enabled | bit : input.enabled & ~bit;
    return changes;
}

bool GfxDisableVertexAttribArray(uint32_t location) {
    return gfx_set_attribute("GfxDisableVertexAttribArray", location, false);
}

void GfxEnableOnlyVertexAttribArray(uint32_t locations) {
    const GfxVertexInput &input = gfx_vertex_input();
    // Visits the attributes that differ or aren't known, lowest first; changed &= changed - 1
    // clears the bit just handled. With 0011 enabled and 0110 wanted, changed is 0101: location 0
    // is disabled, 2 enabled, and 1 left alone.
    for (uint32_t changed = (input.enabled ^ locations) | input.unknown; changed; changed &= changed - 1) {
        uint32_t location = uint32_t(std::countr_zero(changed));
        if (locations >> location & 1) {
            gfx_set_attribute("GfxEnableVertexAttribArray", location, true);
        } else {
            GfxDisableVertexAttribArray(location);
        }
    }
}

bool GfxActiveTexture(uint8_t unit) { return unit < gfx->state.units.size() && gfx_set(kTextureUnit, unit); }

// Textures of other targets are bound anew each time.
static bool is_remembered(GLenum target) {
    return target == GL_TEXTURE_2D || target == GL_TEXTURE_3D || target == GL_TEXTURE_CUBE_MAP ||
           target == GL_TEXTURE_BUFFER || target == GL_TEXTURE_2D_ARRAY;
}

// GL takes only names that it has given out, and a texture only as what it was when it was first bound. So
// that is when it is asked.
static bool gfx_takes_texture(GLenum target, uint32_t texture) {
    auto [known, is_new] = gfx->state.textures.try_emplace(texture, target);
    if (!is_new) return known->second == target;
    glBindTexture(target, texture);
    // A refused binding leaves the former texture in place, so reading it back tells whether GL
    // took the name. This happens on the active unit, which GfxBindTexture selects beforehand.
    // After a refusal the entry goes, so that the name can be tried again.
    if (uint32_t(gfx_read(TextureTarget(int32_t(target)).gl())) == texture) return true;
    gfx->state.textures.erase(known);
    return false;
}

bool GfxBindTexture(uint8_t unit, GLenum target, uint32_t texture) {
    if (unit >= gfx->state.units.size()) return false;
    GfxActiveTexture(unit);
    GfxTextureUnit &held = gfx->state.units[unit];
    // Emptying uses the target that the unit was last bound with, as that is where GL holds the
    // texture. A texture that the unit holds already was checked when it was bound.
    if (!texture) {
        target = held.target;
    } else if (texture != held.texture && !gfx_takes_texture(target, texture)) {
        return false;
    }
    bool changes = gfx_change("GfxBindTexture", kCountTextureBind, held.texture, texture, [&](uint32_t) {
        glBindTexture(target, texture);
        held.target = target;
    });
    // kGfxUnknown differs from the next request, even one for the same texture, so that reaches
    // GL. It isn't 0 either, so GfxClearActiveTexture still finds something to unbind, at the
    // target kept here.
    if (texture && !is_remembered(held.target)) held.texture = kGfxUnknown;
    return changes;
}

bool GfxClearActiveTexture(uint8_t unit) {
    if (unit >= gfx->state.units.size() || !gfx->state.units[unit].texture) return false;
    ProfilerZone zone("GfxClearActiveTexture");
    return GfxBindTexture(unit, gfx->state.units[unit].target, 0);
}

bool GfxIsActiveTexture(uint8_t unit) {
    if (unit >= gfx->state.units.size()) return false;
    GfxTextureUnit held = gfx->state.units[unit];
    return held.texture && held.target != GL_TEXTURE_2D_ARRAY && is_remembered(held.target);
}

static void gfx_send_line_width(float width) {
    float limit = gfx->core ? 1 : 1e9f;
    // GL refuses widths of 0 and below, and with gfx->core set wider lines are cut to 1. The width
    // is stored as asked for: there, 3 and then 5 are two changes, and GL is told 1 both times.
    glLineWidth(width > 0 ? std::min(width, limit) : 1); // 0 until somebody asks for a width
}

static constexpr auto kClearColor = gfx_row<&GfxState::current, &GfxCurrent::clear_color>(
    "GfxClearColor", [](const GfxColor &c) { glClearColor(c.x, c.y, c.z, c.w); });
static constexpr auto kLineWidth =
    gfx_row<&GfxState::current, &GfxCurrent::line_width>("GfxLineWidth", gfx_send_line_width);
// GL refuses negative sizes, so a width of -5 is sent as 0, though it is remembered as -5.
static constexpr auto kViewport = gfx_row<&GfxState::current, &GfxCurrent::viewport>(
    "GfxViewport", [](quad q) { glViewport(q.x, q.y, std::max(q.width, 0), std::max(q.height, 0)); });
static constexpr auto kScissor = gfx_row<&GfxState::current, &GfxCurrent::scissor>(
    "GfxScissor", [](quad q) { glScissor(q.x, q.y, std::max(q.width, 0), std::max(q.height, 0)); });
static constexpr auto kColorMask = gfx_row<&GfxState::current, &GfxCurrent::color_mask>(
    "GfxColorMask", [](GfxColorFlags mask) { glColorMask(mask.red, mask.green, mask.blue, mask.alpha); });

static constexpr auto gfx_rows(const GfxCurrent &) {
    // point_size has no row, so gfx_restore passes over it. It comes back with the lower level on
    // a pop, and with the copied record in GfxFrameEnd.
    return std::tuple(kClearColor, kLineWidth, kViewport, kScissor, kColorMask);
}

bool GfxClearColor(vec4 color) { return gfx_set(kClearColor, GfxColor{color}); }
bool GfxLineWidth(float width) { return gfx_set(kLineWidth, width); }
bool GfxViewport(int32_t x, int32_t y, int32_t width, int32_t height) {
    return gfx_set(kViewport, quad{x, y, width, height});
}
bool GfxScissor(int32_t x, int32_t y, int32_t width, int32_t height) {
    return gfx_set(kScissor, quad{x, y, width, height});
}
bool GfxColorMask(bool red, bool green, bool blue, bool alpha) {
    return gfx_set(kColorMask, GfxColorFlags{red, green, blue, alpha});
}

// With a limit of 4096, {-10, 0, 5000, 300} becomes {0, 0, 4096, 300}; what is stored stays as it
// was.
static quad gfx_within_limits(quad q) {
    auto limit = [](int32_t value) { return std::clamp(value, 0, gfx->config.max_viewport_dims); };
    return {limit(q.x), limit(q.y), limit(q.width), limit(q.height)};
}
quad GfxGetViewport() { return gfx_within_limits(kViewport.held()); }
quad GfxGetScissor() { return gfx_within_limits(kScissor.held()); }

static constexpr auto kClearDepth =
    gfx_row<&GfxState::depth, &GfxDepth::clear>("GfxClearDepth", [](float depth) { glClearDepth(depth); });
static constexpr auto kDepthFunc = gfx_row<&GfxState::depth, &GfxDepth::function>(
    "GfxDepthFunc", [](StencilFunction function) { glDepthFunc(function.gl()); });
static constexpr auto kDepthRange = gfx_row<&GfxState::depth, &GfxDepth::range>(
    "GfxDepthRange", [](vec2 range) { glDepthRange(range.x, range.y); });

static constexpr auto gfx_rows(const GfxDepth &) { return std::tuple(kClearDepth, kDepthFunc, kDepthRange); }

bool GfxClearDepth(float depth) { return gfx_set(kClearDepth, depth); }
bool GfxDepthFunc(StencilFunction function) { return gfx_set(kDepthFunc, function); }
bool GfxDepthRange(float near, float far) { return gfx_set(kDepthRange, vec2{near, far}); }

static constexpr auto kBlendEquation = gfx_row<&GfxState::blend, &GfxBlend::equation>(
    "GfxBlendEquation", [](const GfxPair<BlendFunction> &mode) {
        glBlendEquationSeparate(mode.first.value.gl(), mode.second.value.gl());
    });
static constexpr auto kBlendFunc = gfx_row<&GfxState::blend, &GfxBlend::factors>(
    "GfxBlendFunc", [](const GfxPair<GfxBlendFactors> &factors) {
        const GfxBlendFactors &color = factors.first.value, &alpha = factors.second.value;
        glBlendFuncSeparate(color.source.gl(), color.destination.gl(), alpha.source.gl(),
                            alpha.destination.gl());
    });

static constexpr auto gfx_rows(const GfxBlend &) { return std::tuple(kBlendEquation, kBlendFunc); }

bool GfxBlendEquation(BlendFunction mode) { return gfx_set(kBlendEquation, GfxPair(mode)); }
// After GfxBlendEquation(m), asking for m twice here still differs from what is stored, as asked
// goes from -1 to 0. So GL is called and the answer is true.
bool GfxBlendEquationSeparate(BlendFunction color, BlendFunction alpha) {
    return gfx_set(kBlendEquation, GfxPair(color, alpha), "GfxBlendEquationSeparate");
}
bool GfxBlendFunc(BlendingFactor source, BlendingFactor destination) {
    return gfx_set(kBlendFunc, GfxPair(GfxBlendFactors{source, destination}));
}
bool GfxBlendFuncSeparate(BlendingFactor source, BlendingFactor destination, BlendingFactor source_alpha,
                          BlendingFactor destination_alpha) {
    GfxBlendFactors color = {source, destination}, alpha = {source_alpha, destination_alpha};
    return gfx_set(kBlendFunc, GfxPair(color, alpha), "GfxBlendFuncSeparate");
}

// Compares the values and not how they were asked for, so equal faces take one call even when they
// were set separately.
template <class T, class Send> static void gfx_send_faces(const GfxPair<T> &pair, Send send) {
    const T &front = pair.first.value, &back = pair.second.value;
    if (front == back) {
        send(GL_FRONT_AND_BACK, front);
    } else {
        send(GL_FRONT, front);
        send(GL_BACK, back);
    }
}

static constexpr auto kClearStencil = gfx_row<&GfxState::stencil, &GfxStencil::clear>(
    "GfxClearStencil", [](int32_t value) { glClearStencil(value); });
static constexpr auto kStencilFunc = gfx_row<&GfxState::stencil, &GfxStencil::test>(
    "GfxStencilFunc", [](const GfxPair<GfxStencilTest> &tests) {
        gfx_send_faces(tests, [](GLenum face, const GfxStencilTest &test) {
            glStencilFuncSeparate(face, test.function.gl(), test.reference, test.mask);
        });
    });
static constexpr auto kStencilMask =
    gfx_row<&GfxState::stencil, &GfxStencil::mask>("GfxStencilMask", [](const GfxPair<uint32_t> &masks) {
        gfx_send_faces(masks, [](GLenum face, uint32_t mask) { glStencilMaskSeparate(face, mask); });
    });
static constexpr auto kStencilOps =
    gfx_row<&GfxState::stencil, &GfxStencil::ops>("GfxStencilOp", [](const GfxPair<GfxStencilOps> &ops) {
        gfx_send_faces(ops, [](GLenum face, const GfxStencilOps &op) {
            glStencilOpSeparate(face, op.fail.gl(), op.depth_fail.gl(), op.pass.gl());
        });
    });

static constexpr auto gfx_rows(const GfxStencil &) {
    return std::tuple(kClearStencil, kStencilFunc, kStencilMask, kStencilOps);
}

template <class Row, class Value>
static bool gfx_set_face(ProfilerZoneName name, const Row &row, CullFaceMode face, const Value &value) {
    // Without this test a number that is no face would pass both comparisons below and replace
    // both sides.
    if (!face.gl()) return false;
    // Starting from the stored pair lets the other face keep its value and its asked. kFront
    // changes first, kBack changes second, and both faces together change both.
    GfxPair<Value> wanted = row.held();
    if (face != CullFaceMode("kBack")) wanted.first = {value, face.value};
    if (face != CullFaceMode("kFront")) wanted.second = {value, face.value};
    return gfx_set(row, wanted, name);
}

bool GfxClearStencil(int32_t value) { return gfx_set(kClearStencil, value); }
bool GfxStencilFunc(StencilFunction function, int32_t reference, uint32_t mask) {
    return gfx_set(kStencilFunc, GfxPair(GfxStencilTest{function, reference, mask}));
}
bool GfxStencilFuncSeparate(CullFaceMode face, StencilFunction function, int32_t reference, uint32_t mask) {
    return gfx_set_face("GfxStencilFuncSeparate", kStencilFunc, face,
                        GfxStencilTest{function, reference, mask});
}
bool GfxStencilMask(uint32_t mask) { return gfx_set(kStencilMask, GfxPair(mask)); }
bool GfxStencilMaskSeparate(CullFaceMode face, uint32_t mask) {
    return gfx_set_face("GfxStencilMaskSeparate", kStencilMask, face, mask);
}
bool GfxStencilOp(StencilOp fail, StencilOp depth_fail, StencilOp pass) {
    return gfx_set(kStencilOps, GfxPair(GfxStencilOps{fail, depth_fail, pass}));
}
bool GfxStencilOpSeparate(CullFaceMode face, StencilOp fail, StencilOp depth_fail, StencilOp pass) {
    return gfx_set_face("GfxStencilOpSeparate", kStencilOps, face, GfxStencilOps{fail, depth_fail, pass});
}

static constexpr auto kPolygonOffset = gfx_row<&GfxState::polygon, &GfxPolygon::offset>(
    "GfxPolygonOffset", [](vec2 offset) { glPolygonOffset(offset.x, offset.y); });
static constexpr auto kCullFace = gfx_row<&GfxState::polygon, &GfxPolygon::cull_face>(
    "GfxCullFace", [](CullFaceMode mode) { glCullFace(mode.gl()); });
static constexpr auto kFrontFace = gfx_row<&GfxState::polygon, &GfxPolygon::front_face>(
    "GfxFrontFace", [](FrontFaceDirection direction) { glFrontFace(direction.gl()); });

static constexpr auto gfx_rows(const GfxPolygon &) {
    return std::tuple(kPolygonOffset, kCullFace, kFrontFace);
}

bool GfxPolygonOffset(float factor, float units) { return gfx_set(kPolygonOffset, vec2{factor, units}); }
bool GfxCullFace(CullFaceMode mode) { return gfx_set(kCullFace, mode); }
bool GfxFrontFace(FrontFaceDirection direction) { return gfx_set(kFrontFace, direction); }

// Takes the viewport and the scissor as stored, not within the limits, so that GfxSetTarget can
// ask for exactly the same again.
GfxTarget GfxGetTarget() {
    const GfxActive &active = gfx->state.active.now();
    const GfxCurrent &current = gfx->state.current.now();
    return {active.framebuffers, active.srgb, current.viewport, current.scissor};
}

void GfxSetTarget(const GfxTarget &target) {
    GfxBindFramebuffers(target.framebuffers);
    GfxWriteSRGB(target.srgb);
    const quad &view = target.viewport, &scissor = target.scissor;
    GfxViewport(view.x, view.y, view.width, view.height);
    GfxScissor(scissor.x, scissor.y, scissor.width, scissor.height);
}

// Goes through the chosen groups until one answers false.
template <class Each> static bool gfx_each_group(AttribBit groups, Each each) {
    // The bits are used up from the lowest, in the order of the chain below: 000101 means active
    // and depth. A group that isn't chosen counts as true, so that the chain goes on.
    int bits = groups.value;
    auto chosen = [&](auto &group) {
        bool is_chosen = bits & 1;
        bits >>= 1;
        return !is_chosen || each(group);
    };
    GfxState &state = gfx->state;
    return chosen(state.active) && chosen(state.current) && chosen(state.depth) && chosen(state.blend) &&
           chosen(state.stencil) && chosen(state.polygon);
}

template <class Record> static void gfx_restore(const Record &saved) {
    // Asks for the saved values in the tuple's order. They are compared with the level in force,
    // which has to match GL at this point, and just the differences are sent.
    std::apply([&](const auto &...row) { (gfx_set(row, row.held(saved)), ...); }, gfx_rows(saved));
}

bool GfxPushAttribs(AttribBit groups) {
    ProfilerZone zone("GfxPushAttribs");
    return gfx_each_group(groups, [](auto &group) {
        // kLast is 3, so three pushes fit above level 0 and a fourth answers false. The copy
        // equals what GL has, so nothing is sent.
        if (group.level == group.kLast) return false;
        group.records[group.level + 1] = group.now();
        ++group.level;
        return true;
    });
}

void GfxPopAttribs(AttribBit groups) {
    ProfilerZone zone("GfxPopAttribs");
    gfx_each_group(groups, [](auto &group) {
        if (group.level > 0) {
            // Restored before the level goes down, because the setters compare with the level in
            // force, and that has to be the one GL follows. Were it lowered first, the saved
            // record would be compared with itself and nothing sent.
            gfx_restore(group.records[group.level - 1]);
            --group.level;
        }
        return true;
    });
}

// Of the frame that began last; the first one's when none has.
static size_t gfx_frame() { return size_t(std::max(gfx->state.frames, uint8_t(1)) - 1); }

void GfxFrameBegin() {
    // Counted first, as gfx_frame() makes the index from the count: the first frame gets 0, one
    // inside it 1.
    if (gfx->state.frames < GfxLevels<GfxActive>::kFrames) ++gfx->state.frames;
    gfx_each_group("fAllBits", [frame = gfx_frame()](auto &group) {
        group.frame_level[frame] = group.level;
        // A copy apart from the levels, since scripts that pop more than they push can reach the
        // level that the frame began at and change it.
        group.frame(frame) = group.now();
        return true;
    });
    for (GfxMatrixStack &stack : gfx->matrices) stack.frame_level = stack.level;
    GfxPushAttribs("fAllBits");
}

void GfxFrameEnd() {
    gfx_each_group("fAllBits", [frame = gfx_frame()](auto &group) {
        // As in GfxPopAttribs, restoring comes first, while the level that GL follows is in force.
        // Then the level goes back, and the copy replaces whatever scripts left there, fields
        // without a row included; otherwise the stored values could differ from those just sent.
        gfx_restore(group.frame(frame));
        group.level = group.frame_level[frame];
        group.now() = group.frame(frame);
        return true;
    });
    if (gfx->state.frames) --gfx->state.frames;
    // Drops what was pushed since, but doesn't raise a level: for a stack that began at 2, 5
    // becomes 2 and 1 stays 1.
    for (GfxMatrixStack &stack : gfx->matrices) stack.level = std::min(stack.level, stack.frame_level);
}

static uint32_t gfx_read_enabled() {
    uint32_t enabled = 0;
    for (const GfxMember &capability : kEnableCap) {
        GLboolean on = GL_FALSE;
        if (capability.gl) {
            on = glIsEnabled(capability.gl);
        } else {
            glGetBooleanv(GL_DEPTH_WRITEMASK, &on);
        }
        if (on) enabled |= uint32_t(capability.value);
    }
    return enabled;
}

void gfx_init_state() {
    GfxActive &active = gfx->state.active.now();
    GfxCurrent &current = gfx->state.current.now();
    active.enabled = gfx_read_enabled();
    active.framebuffers = {uint32_t(gfx_read(GL_DRAW_FRAMEBUFFER_BINDING)),
                           uint32_t(gfx_read(GL_READ_FRAMEBUFFER_BINDING))};
    // GL writes four integers from the address of x on, so quad has to hold x, y, width and height
    // one after the other in this order.
    glGetIntegerv(GL_VIEWPORT, &current.viewport.x);
    glGetIntegerv(GL_SCISSOR_BOX, &current.scissor.x);
    // Calls the senders directly, since the setters would find the stored values equal to
    // themselves and send nothing. The enabled bits were just read, so their sender finds no
    // difference. default_vertex_array and client_arrays have to be set before, as the senders of
    // the vertex arrays use them.
    gfx_each_group("fAllBits", [](auto &group) {
        std::apply([](const auto &...row) { (row.send(row.held()), ...); }, gfx_rows(group.now()));
        return true;
    });
    // GL has dithering on from the start; an ordinary request turns it off and stores that too.
    GfxDisable("kDither");
}

// Whatever level remembers the object as bound remembers the other one from now on.
template <class Names> static void gfx_forget(uint32_t object, uint32_t replacement, Names names) {
    // The records include the copies that frames began with, so neither a pop nor GfxFrameEnd
    // binds a name that is gone. This corrects what is stored and doesn't call GL.
    for (GfxActive &record : gfx->state.active.records) {
        for (uint32_t *name : names(record)) {
            if (*name == object) *name = replacement;
        }
    }
}

void GfxDeleteBuffers(uint32_t count, const uint32_t *buffers) {
    ProfilerZone zone("GfxDeleteBuffers");
    // A vertex array loses a deleted buffer only while it is bound.
    uint32_t vertex_array = kVertexArray.held();
    GfxBindVertexArray(0);
    for (uint32_t i = 0; i < count; ++i) {
        gfx_forget(buffers[i], 0, [](GfxActive &record) {
            return std::array{&record.array_buffer, &record.texture_buffer, &record.input.element_buffer};
        });
    }
    glDeleteBuffers(GLsizei(count), buffers);
    // Binding an array other than the default one marks its input as unknown, so a deleted element
    // buffer isn't taken for bound afterwards.
    GfxBindVertexArray(vertex_array);
}

void GfxDeleteVertexArrays(uint32_t count, const uint32_t *vertex_arrays) {
    if (!glDeleteVertexArrays) return;
    ProfilerZone zone("GfxDeleteVertexArrays");
    for (uint32_t i = 0; i < count; ++i) {
        // Done before the deletion, because GL would fall back to 0, which needn't be
        // default_vertex_array. gfx_forget then corrects the other levels.
        if (kVertexArray.held() == vertex_arrays[i]) GfxBindVertexArray(0);
        gfx_forget(vertex_arrays[i], gfx->default_vertex_array,
                   [](GfxActive &record) { return std::array{&record.vertex_array}; });
    }
    glDeleteVertexArrays(GLsizei(count), vertex_arrays);
}

void GfxDeleteFramebuffer(uint32_t framebuffer) {
    ProfilerZone zone("GfxDeleteFramebuffer");
    // GL goes back to framebuffer 0 when a bound one is deleted, so storing 0 is enough, even for
    // the level in force.
    gfx_forget(framebuffer, 0, [](GfxActive &record) {
        return std::array{&record.framebuffers.draw, &record.framebuffers.read};
    });
    glDeleteFramebuffers(1, &framebuffer);
}

// GL keeps a deleted program alive while it is in use.
void GfxDeleteProgram(uint32_t program) {
    ProfilerZone zone("GfxDeleteProgram");
    if (kProgram.held() == program) GfxUseProgram(0);
    gfx_forget(program, 0, [](GfxActive &record) { return std::array{&record.program}; });
    glDeleteProgram(program);
}

void GfxDeleteTexture(uint32_t texture) {
    ProfilerZone zone("GfxDeleteTexture");
    // GL empties the units that hold a deleted texture, and this follows it. A unit marked
    // kGfxUnknown needs no change, as its next request reaches GL anyway.
    for (GfxTextureUnit &unit : gfx->state.units) {
        if (unit.texture == texture) unit = {};
    }
    // The name may come back for a texture with another target, which gfx_takes_texture would
    // refuse if the old entry stayed.
    gfx->state.textures.erase(texture);
    glDeleteTextures(1, &texture);
}
