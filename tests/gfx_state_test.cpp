#include "tests/chaos.h"

#include <cmath>

struct Fact {
    const char *name;
    GLenum question;
    std::vector<double> stored;
};

// What the layer believes that GL holds.
static std::vector<Fact> stored_facts() {
    GfxState &state = gfx->state;
    auto [active, current, depth, blend, stencil, polygon] =
        std::tie(state.active.now(), state.current.now(), state.depth.now(), state.blend.now(),
                 state.stencil.now(), state.polygon.now());
    auto rectangle = [](quad q) {
        return std::vector<double>{double(q.x), double(q.y), double(q.width), double(q.height)};
    };
    const auto &color = blend.factors.first.value, &alpha = blend.factors.second.value;
    const auto &front = stencil.test.first.value, &back = stencil.test.second.value;
    const auto &front_ops = stencil.ops.first.value, &back_ops = stencil.ops.second.value;
    GfxColorFlags mask = current.color_mask;
    std::vector<Fact> facts = {
        {"depth mask", GL_DEPTH_WRITEMASK, {double((active.enabled & 32) != 0)}},
        {"program", GL_CURRENT_PROGRAM, {double(active.program)}},
        {"draw framebuffer", GL_DRAW_FRAMEBUFFER_BINDING, {double(active.framebuffers.draw)}},
        {"read framebuffer", GL_READ_FRAMEBUFFER_BINDING, {double(active.framebuffers.read)}},
        {"vertex array", GL_VERTEX_ARRAY_BINDING, {double(active.vertex_array)}},
        {"array buffer", GL_ARRAY_BUFFER_BINDING, {double(active.array_buffer)}},
        {"texture buffer", GL_TEXTURE_BUFFER_BINDING, {double(active.texture_buffer)}},
        {"texture unit", GL_ACTIVE_TEXTURE, {double(GL_TEXTURE0 + active.texture_unit)}},
        {"clear colour",
         GL_COLOR_CLEAR_VALUE,
         {current.clear_color.x, current.clear_color.y, current.clear_color.z, current.clear_color.w}},
        {"colour mask",
         GL_COLOR_WRITEMASK,
         {double(mask.red), double(mask.green), double(mask.blue), double(mask.alpha)}},
        {"viewport", GL_VIEWPORT,
         rectangle({current.viewport.x, current.viewport.y, current.viewport.width,
                    std::max(current.viewport.height, 0)})},
        {"scissor", GL_SCISSOR_BOX, rectangle(current.scissor)},
        {"clear depth", GL_DEPTH_CLEAR_VALUE, {depth.clear}},
        {"depth function", GL_DEPTH_FUNC, {double(depth.function.gl())}},
        {"depth range", GL_DEPTH_RANGE, {depth.range.x, depth.range.y}},
        {"colour equation", GL_BLEND_EQUATION_RGB, {double(blend.equation.first.value.gl())}},
        {"alpha equation", GL_BLEND_EQUATION_ALPHA, {double(blend.equation.second.value.gl())}},
        {"colour source", GL_BLEND_SRC_RGB, {double(color.source.gl())}},
        {"colour destination", GL_BLEND_DST_RGB, {double(color.destination.gl())}},
        {"alpha source", GL_BLEND_SRC_ALPHA, {double(alpha.source.gl())}},
        {"alpha destination", GL_BLEND_DST_ALPHA, {double(alpha.destination.gl())}},
        {"clear stencil", GL_STENCIL_CLEAR_VALUE, {double(stencil.clear)}},
        {"front function", GL_STENCIL_FUNC, {double(front.function.gl())}},
        {"front mask", GL_STENCIL_VALUE_MASK, {double(front.mask)}},
        {"front write mask", GL_STENCIL_WRITEMASK, {double(stencil.mask.first.value)}},
        {"front pass", GL_STENCIL_PASS_DEPTH_PASS, {double(front_ops.pass.gl())}},
        {"back function", GL_STENCIL_BACK_FUNC, {double(back.function.gl())}},
        {"back write mask", GL_STENCIL_BACK_WRITEMASK, {double(stencil.mask.second.value)}},
        {"back fail", GL_STENCIL_BACK_FAIL, {double(back_ops.fail.gl())}},
        {"back depth fail", GL_STENCIL_BACK_PASS_DEPTH_FAIL, {double(back_ops.depth_fail.gl())}},
        {"offset factor", GL_POLYGON_OFFSET_FACTOR, {polygon.offset.x}},
        {"offset units", GL_POLYGON_OFFSET_UNITS, {polygon.offset.y}},
        {"cull face", GL_CULL_FACE_MODE, {double(polygon.cull_face.gl())}},
        {"front face", GL_FRONT_FACE, {double(polygon.front_face.gl())}},
    };
    for (const GfxMember &capability : kEnableCap) {
        if (capability.gl)
            facts.push_back(
                {capability.name, capability.gl, {double((active.enabled & capability.value) != 0)}});
    }
    return facts;
}

// False names the first thing that GL holds otherwise.
static testing::AssertionResult is_true() {
    for (const Fact &fact : stored_facts()) {
        double values[4] = {};
        glGetDoublev(fact.question, values);
        for (size_t i = 0; i < fact.stored.size(); ++i) {
            // Masks of all ones may come back as -1.
            if (std::fmod(values[i] - fact.stored[i], 4294967296.0) != 0)
                return testing::AssertionFailure()
                       << fact.name << " is " << values[i] << ", not " << fact.stored[i];
        }
    }
    GfxTextureUnit unit = gfx->state.units[gfx->state.active.now().texture_unit];
    if (unit.texture && unit.texture != kGfxUnknown &&
        unit.texture != uint32_t(gfx_read(TextureTarget(int32_t(unit.target)).gl())))
        return testing::AssertionFailure() << "the texture isn't " << unit.texture;
    const GfxVertexInput &input = gfx_vertex_input();
    if (input.element_buffer != kGfxUnknown &&
        input.element_buffer != uint32_t(gfx_read(GL_ELEMENT_ARRAY_BUFFER_BINDING)))
        return testing::AssertionFailure() << "the element buffer isn't " << input.element_buffer;
    for (uint32_t i = 0; i < gfx->client_arrays.size(); ++i) {
        GLint enabled;
        glGetVertexAttribiv(i, GL_VERTEX_ATTRIB_ARRAY_ENABLED, &enabled);
        if (!(input.unknown >> i & 1) && enabled != int(input.enabled >> i & 1))
            return testing::AssertionFailure() << "attribute " << i << " is " << enabled;
    }
    return testing::AssertionSuccess();
}

TEST_F(GfxTest, GlHoldsWhatIsStored) {
    ASSERT_TRUE(is_true());
    Chaos chaos;
    for (int i = 0; i < 20000; ++i) {
        chaos.act();
        ASSERT_TRUE(is_true()) << "after " << i;
    }
}

TEST_F(GfxTest, EveryFrameBeginsLikeTheFirst) {
    Chaos start_up, frames;
    for (int i = 0; i < 300; ++i) start_up.act(); // also leaves groups pushed for good
    std::vector<Fact> first = stored_facts();
    GfxVertexInput input = gfx->state.active.now().input;
    int level = gfx->matrices[0].level;
    for (int frame = 0; frame < 100; ++frame) {
        GfxFrameBegin();
        for (int i = 0; i < 200; ++i) frames.act();
        GfxFrameEnd();
        ASSERT_TRUE(is_true()) << "in frame " << frame;
        std::vector<Fact> facts = stored_facts();
        ASSERT_EQ(gfx->state.active.now().input, input);
        ASSERT_EQ(gfx->matrices[0].level, level);
        for (size_t i = 0; i < facts.size(); ++i)
            ASSERT_EQ(facts[i].stored, first[i].stored) << facts[i].name;
    }
}
