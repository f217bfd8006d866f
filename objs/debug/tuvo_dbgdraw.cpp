/*
 * Draws what the batches of dbg_state have gathered, and texts straight away, with the shaders and
 * the font that this state holds. DbgDrawBegin empties the batches and DbgDrawEnd sends them
 * through draw_batch, which picks a program and sets its uniform; DbgDrawText builds its own
 * corners. Both end in draw, which sets blending and takes the vertices straight from the caller's
 * vector. Depth writes and culling are switched only around the triangles.
 */
#include "objs/debug/tuvo_dbgdraw.h"

#include "objs/gfx/tuvo_gfx.h"
#include "objs/texture/tuvo_font.h"

vec4 dbg_action_paths;

template <auto Free, class Record> static void free_used(AssetUse<Record> *use) {
    // The pointer is read first, as hold(nullptr) lets go of it; the record is freed only after
    // the use has dropped it.
    Record *record = *use;
    use->hold(nullptr);
    if (record) Free(record);
}

void DbgFree() {
    if (!dbg_state) return;
    for (auto program : {&DbgState::point_program, &DbgState::line_program, &DbgState::text_program})
        free_used<ShaderFree>(&(dbg_state->*program));
    free_used<TextureFree>(&dbg_state->font);
    LvmInvalidate(dbg_state);
    delete dbg_state;
    dbg_state = nullptr;
}

void DbgDrawBegin() {
    for (auto batch : {&DbgState::triangles, &DbgState::lines, &DbgState::line_strip, &DbgState::points})
        (dbg_state->*batch).clear();
}

template <class Vertex> static void draw(Shader *shader, GLenum mode,
                                         std::span<const VertexAttribute> attributes,
                                         const std::vector<Vertex> &vertices) {
    ShaderSetBuiltInUniforms(shader);
    GfxEnable("kBlend");
    GfxBlendFunc("kBlendSrcAlpha", "kBlendOneMinusSrcAlpha");
    GfxBindVertexArray(0);
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    // With a buffer bound, GL would take the vertices' address for an offset into it.
    GfxBindBuffer(GL_ARRAY_BUFFER, 0);
    GfxApplyVertexLayout(sizeof(Vertex), attributes, vertices.data());
    GfxDrawArrays(mode, 0, uint32_t(vertices.size()));
}

static void draw_batch(GLenum mode, const std::vector<DbgVertex> &batch) {
    static constexpr VertexAttribute kAttributes[] = {
        {kPositionLocation, 3, offsetof(DbgVertex, position)},
        {kColorLocation, 4, offsetof(DbgVertex, color)},
    };
    const GfxCurrent &current = gfx->state.current.now();
    // With a core profile and a width of 3, lines need line_program; without it they aren't drawn,
    // as nothing falls back to point_program.
    bool is_wide = gfx->core && current.line_width > 1 && (mode == GL_LINES || mode == GL_LINE_STRIP);
    Shader *shader = is_wide ? dbg_state->line_program : dbg_state->point_program;
    if (batch.empty() || !shader || !shader->program) return;
    GfxUseProgram(shader->program);
    if (is_wide) {
        ShaderSetUniform(shader, "LINEWIDTH", current.line_width);
    } else {
        ShaderSetUniform(shader, "POINTSIZE", current.point_size);
    }
    draw(shader, mode, kAttributes, batch);
}

void DbgDrawEnd() {
    if (!dbg_state->triangles.empty()) {
        // Triangles show both sides and write no depth, so they can't hide the lines and points
        // drawn next. Both states end up on, whatever they were before.
        GfxDisable("kDepthMask");
        GfxDisable("kCullFace");
        draw_batch(GL_TRIANGLES, dbg_state->triangles);
        GfxEnable("kDepthMask");
        GfxEnable("kCullFace");
    }
    draw_batch(GL_LINES, dbg_state->lines);
    draw_batch(GL_LINE_STRIP, dbg_state->line_strip);
    draw_batch(GL_POINTS, dbg_state->points);
}

vec2 DbgDrawText(vec2 position, vec4 color, const char *text) {
    static constexpr VertexAttribute kAttributes[] = {
        {kPositionLocation, 2, offsetof(GlyphCorner, position)},
        {kTexcoordLocation, 2, offsetof(GlyphCorner, texcoord)},
    };
    Texture *texture = dbg_state->font;
    Font *font = TextureGetData<Font>(texture);
    if (!font) return {};
    // GL counts from the bottom: in a window 600 high, 20 from the top becomes 580.
    vec2 origin = {position.x, float(GfxGetViewport().height) - position.y};
    float end = 0;
    std::vector<GlyphCorner> corners;
    FontClearOffsets(font);
    for (const char *c = text ? text : "(null)"; *c; ++c) {
        if (origin.y + font->advance.y + font->ascender < 0) break; // the rest lies below the window
        GlyphQuad quad;
        if (!FontPlaceGlyph(font, *c, origin, quad)) continue;
        corners.insert(corners.end(), std::begin(quad), std::end(quad));
        // Characters that give no quad don't move the end, so trailing ones add no width to the
        // result.
        end = font->advance.x;
    }
    Shader *shader = dbg_state->text_program;
    if (!corners.empty() && shader && shader->program) {
        TextureUpdate(texture, false);
        GfxBindFramebuffer(GL_FRAMEBUFFER, 0);
        GfxUseProgram(shader->program);
        GfxBindTexture(1, texture->sampler.target, texture->sampler.texture_id);
        ShaderSetUniform(shader, "COLOR0", color);
        draw(shader, GL_TRIANGLES, kAttributes, corners);
    }
    return {end, font->advance.y};
}
