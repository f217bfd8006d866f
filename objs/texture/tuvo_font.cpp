#include "objs/texture/tuvo_font.h"

#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_bind.h"

#include <algorithm>
#include <cmath>
#include <cstring>

static bool is_line_break(char character) { return character == '\n' || character == '\r'; }

// Characters beyond the glyphs are as wide as a space, like those before them.
static const Glyph *find_glyph(const Font &font, char character) {
    int index = uint8_t(character) - font.ascii_start;
    bool is_there = index >= 0 && index < font.ascii_count && size_t(index) < font.glyphs.size();
    return is_there ? &font.glyphs[size_t(index)] : nullptr;
}

float FontGetAsciiQuad(Font *font, char character) {
    vec2 &pen = font->advance;
    if (is_line_break(character)) {
        pen = {0, pen.y - font->size};
        return 0;
    }
    float space = std::round(font->size * 0.5f), start = pen.x;
    const Glyph *glyph = find_glyph(*font, character);
    pen.x += character == '\t' ? font->tab_spaces * space : glyph ? std::round(glyph->advance) : space;
    return pen.x - start;
}

void FontClearOffsets(Font *font) { font->advance = {}; }

vec2 FontGetStringSize(Font *font, const char *text) {
    if (!font) return {};
    FontClearOffsets(font);
    float widest = 0;
    for (const char *c = text; c && *c; ++c) {
        if (is_line_break(*c)) widest = std::max(widest, font->advance.x);
        FontGetAsciiQuad(font, *c);
    }
    return {std::max(widest, font->advance.x), font->size - font->advance.y};
}

bool FontPlaceGlyph(Font *font, char character, vec2 origin, GlyphQuad quad) {
    vec2 pen = font->advance;
    const Glyph *glyph = find_glyph(*font, character);
    if (FontGetAsciiQuad(font, character) == 0 || !glyph || glyph == font->glyphs.data()) return false;

    // Pixels of the texture fall on whole pixels of the text.
    float x = std::trunc(pen.x + origin.x);
    float baseline = std::trunc(pen.y + origin.y - font->size + font->ascender);
    float x0 = x + float(glyph->x0), y0 = baseline + float(glyph->y0);
    float x1 = x + float(glyph->x1), y1 = baseline + float(glyph->y1);
    GlyphCorner start = {{x0, y0}, {glyph->s0, glyph->t0}}, end = {{x1, y1}, {glyph->s1, glyph->t1}};
    const GlyphCorner corners[] = {end,   {{x1, y0}, {glyph->s1, glyph->t0}}, start,
                                   start, {{x0, y1}, {glyph->s0, glyph->t1}}, end};
    std::ranges::copy(corners, quad);
    return true;
}

void FontSetData(Font *font, std::string_view glyphs, uint32_t length) {
    font->glyphs.resize(std::min<size_t>(length, glyphs.size()) / sizeof(Glyph));
    if (!font->glyphs.empty())
        memcpy(font->glyphs.data(), glyphs.data(), font->glyphs.size() * sizeof(Glyph));
}

void FontWriteLua(const Font *font, LuaText *text) {
    ScriptSave(text, "fnt", font);
    size_t size = std::min<size_t>(font->ascii_count, font->glyphs.size()) * sizeof(Glyph);
    if (!size) return;
    std::string_view glyphs(reinterpret_cast<const char *>(font->glyphs.data()), size);
    LuaTextPrint(text, "Font.SetData(fnt,\"%s\",%u)\n", utils_escape_bytes(glyphs), size);
}
