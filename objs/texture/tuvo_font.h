// A font baked into a picture: the data of a texture of the type kFont. The texture's image holds the glyphs,
// the font says where each of them lies, how it stands on its line and how far it moves the pen.
//
// A line is as high as the font's size. Text begins in its upper left corner, and y grows upwards, so every
// further line lies lower by the size.
#pragma once

#include "objs/base/tuvo_luatext.h"

struct Texture;

// Saved text holds its bytes. The corner (x0, y0) has the texture coordinates (s0, t0). Its front is seen
// when y0 is the upper edge.
struct Glyph {
    int32_t x0, y0, x1, y1; // its box, in pixels from the pen and above the baseline
    float s0, s1, t0, t1;   // and where that lies in the texture
    float advance;          // of the pen, in pixels
};
static_assert(sizeof(Glyph) == 36);

struct Font {
    Texture *texture;
    float size = 0;          // the height of a line; half of it is a space
    uint8_t ascii_start = 0; // the character of the first glyph, which moves the pen but is never drawn
    uint8_t ascii_count = 0;
    uint8_t tab_spaces = 0;
    vec2 advance;       // the pen, where the last call left it
    float ascender = 0; // from the lower edge of a line up to its baseline
    std::vector<Glyph> glyphs;

    explicit Font(Texture *owner) : texture(owner) {}
};

vec2 FontGetStringSize(Font *font, const char *text); // (0, 0) without a font
float FontGetAsciiQuad(Font *font, char character);   // moves the pen; gives how far along the line
void FontClearOffsets(Font *font);

// A glyph's picture as two triangles.
struct GlyphCorner {
    vec2 position, texcoord;
};
using GlyphQuad = GlyphCorner[6];
// Moves the pen over a character of a text whose upper left corner lies at the origin. False when there is
// nothing to be drawn.
bool FontPlaceGlyph(Font *font, char character, vec2 origin, GlyphQuad quad);

void FontSetData(Font *font, std::string_view glyphs, uint32_t length);
void FontWriteLua(const Font *font, LuaText *text); // for the variable "fnt"
