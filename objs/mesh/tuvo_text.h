// An object that shows a text: a quad for each letter, cut out of a font's picture.
#pragma once

#include "objs/mesh/tuvo_materialslot.h"
#include "objs/object/tuvo_object.h"

#include <optional>

struct DrawCall;

// By its place in the text, not by its letter: it outlives a change of the text.
struct TextChar {
    vec2 offset;
    vec4 color = {1, 1, 1, 1};
    bool operator==(const TextChar &) const = default;
};

enum TextJustify : uint32_t { kLeft, kRight, kCentered };
enum TextFlag : uint32_t { kTextDoubleSided = 1, kTextCharsChanged = 2 };

struct Text {
    Object *object = nullptr;  // owner
    AssetUse<Texture> texture; // a font
    std::optional<std::string> string;
    std::vector<TextChar> chars; // at least as many as the text has
    int32_t display_count = -1;  // of letters, from the first one; below 0 all are shown
    uint32_t justify = kLeft;
    uint32_t flags = 0;
    MaterialSlots materials; // 255 at most
    vec2 size;               // of the laid out text
    vec2 low, high;          // around it and its letters, wherever they were moved
    uint32_t vertex_array = 0, vertex_buffer = 0;
    uint32_t vertex_count = 0;
};

Text *TextNew(Object *object);
void TextFree(Text *text);

bool TextSetTexture(Text *text, Texture *texture);  // false for what is no font
void TextSetString(Text *text, const char *string); // does nothing before there is a font
void TextBuildMesh(Text *text, uint32_t justify);

// False beyond the end of the text. They take effect with the object's next update.
bool TextSetCharOffset(Text *text, uint32_t position, vec2 offset);
bool TextSetCharColor(Text *text, uint32_t position, vec4 color);

void TextSetMaterial(Text *text, int32_t key, Material *material);
Material *TextGetMaterial(const Text *text, int32_t key);
bool TextCopyMaterials(Text *text, int32_t from, int32_t to);

void TextWriteLua(const Text *text, LuaText *out); // for the variable "txt"

// As the table of kinds asks for it.
void TextUpdateBounds(Text *text, Object *object);
void TextUpdate(Text *text);
int TextSelectLOD(const Text *text, const Camera &camera);
void TextDraw(Text *text, const DrawCall &call);
