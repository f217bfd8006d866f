#include "objs/mesh/tuvo_text.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/gfx/tuvo_gfxmatrix.h"
#include "objs/material/tuvo_drawpass.h"
#include "objs/mesh/tuvo_geometry.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/texture/tuvo_font.h"
#include "objs/texture/tuvo_texture.h"

struct TextVertex {
    vec2 position, texcoord;
    vec4 color;
};

static constexpr VertexAttribute kAttributes[] = {
    {kPositionLocation, 2, offsetof(TextVertex, position)},
    {kTexcoordLocation, 2, offsetof(TextVertex, texcoord)},
    {kColorLocation, 4, offsetof(TextVertex, color)},
};
static constexpr uint32_t kLetterVertices = 6;

Text *TextNew(Object *object) { return new Text{.object = object}; }

static void clear_mesh(Text *text) {
    if (text->vertex_buffer) GfxDeleteBuffers(1, &text->vertex_buffer);
    if (text->vertex_array) GfxDeleteVertexArrays(1, &text->vertex_array);
    text->vertex_buffer = text->vertex_array = text->vertex_count = 0;
    text->size = {};
}

void TextFree(Text *text) {
    clear_mesh(text);
    text->texture.hold(nullptr);
    text->materials.clear();
    RefFree(text);
}

bool TextSetTexture(Text *text, Texture *texture) {
    if (texture && texture->type != TextureType::kFont) return false;
    ProfilerZone zone("TextSetTexture");
    text->texture = texture;
    if (texture) {
        TextureUpdate(texture, false);
        TextBuildMesh(text, text->justify);
    } else {
        clear_mesh(text);
    }
    return true;
}

// What stands for a font that couldn't be loaded keeps its text.
void TextSetString(Text *text, const char *string) {
    ProfilerZone zone("TextSetString");
    if (!string || !*string) {
        if (text->string || string) text->string = ""; // to which scripts add letters
        clear_mesh(text);
    } else if (text->texture || text->texture.missing) {
        text->string = string;
        if (text->chars.size() < text->string->size()) text->chars.resize(text->string->size());
        TextBuildMesh(text, text->justify);
    }
}

static void upload(Text *text, std::span<const TextVertex> vertices) {
    text->vertex_count = uint32_t(vertices.size());
    if (!gfx || vertices.empty()) return;
    bool is_new = !text->vertex_buffer;
    if (is_new) {
        text->vertex_array = GfxGenVertexArray();
        text->vertex_buffer = GfxGenBuffer();
    }
    GfxBindVertexArray(text->vertex_array);
    GfxBindBuffer(GL_ARRAY_BUFFER, text->vertex_buffer);
    GfxBufferData(GL_ARRAY_BUFFER, uint32_t(vertices.size_bytes()), vertices.data(), GL_DYNAMIC_DRAW);
    if (is_new && text->vertex_array) GfxApplyVertexLayout(sizeof(TextVertex), kAttributes);
    GfxBindVertexArray(0);
}

void TextBuildMesh(Text *text, uint32_t justify) {
    text->justify = justify;
    Font *font = TextureGetData<Font>(text->texture);
    if (!font || !text->string) return;
    text->flags &= ~kTextCharsChanged;

    const std::string &string = *text->string;
    std::vector<TextVertex> vertices;
    vertices.reserve(string.size() * kLetterVertices);
    FontClearOffsets(font);
    for (size_t i = 0; i < string.size(); ++i) {
        GlyphQuad quad;
        if (!FontPlaceGlyph(font, string[i], {}, quad)) continue;
        const TextChar &place = text->chars[i];
        for (const GlyphCorner &corner : quad)
            vertices.push_back({corner.position + place.offset, corner.texcoord, place.color});
    }
    text->size = FontGetStringSize(font, string.c_str());

    vec2 shift;
    if (justify == kRight) shift.x = -text->size.x;
    if (justify == kCentered) shift = {-text->size.x * 0.5f, text->size.y * 0.5f};
    text->low = shift - vec2{0, text->size.y};
    text->high = shift + vec2{text->size.x, 0};
    for (TextVertex &vertex : vertices) {
        vertex.position += shift;
        text->low = VecMin(text->low, vertex.position);
        text->high = VecMax(text->high, vertex.position);
    }
    upload(text, vertices);
}

static TextChar *find_char(Text *text, uint32_t position) {
    if (!text->string || position >= text->string->size()) return nullptr;
    text->flags |= kTextCharsChanged;
    return &text->chars[position];
}

bool TextSetCharOffset(Text *text, uint32_t position, vec2 offset) {
    TextChar *place = find_char(text, position);
    if (place) place->offset = offset;
    return place;
}

bool TextSetCharColor(Text *text, uint32_t position, vec4 color) {
    TextChar *place = find_char(text, position);
    if (place) place->color = color;
    return place;
}

static constexpr size_t kMostSlots = 255;

void TextSetMaterial(Text *text, int32_t key, Material *material) {
    MaterialSlotsSet(&text->materials, 0, uint32_t(key), 0, material, 1, kMostSlots);
}

Material *TextGetMaterial(const Text *text, int32_t key) {
    const MaterialSlot *slot = MaterialSlotsFind(text->materials, 0, uint32_t(key));
    return slot ? MaterialSlotGet(*slot, 0) : nullptr;
}

bool TextCopyMaterials(Text *text, int32_t from, int32_t to) {
    return MaterialSlotsCopy(&text->materials, 0, uint32_t(from), uint32_t(to), kMostSlots);
}

void TextWriteLua(const Text *text, LuaText *out) {
    if (uint32_t uid = text->texture.uid()) LuaTextPrint(out, "txt:SetTexture(Lib:GetTexture(%u))\n", uid);
    for (const MaterialSlot &slot : text->materials) {
        uint32_t uid = slot.materials[0].uid();
        if (uid) LuaTextPrint(out, "txt:SetMaterial(%d,Lib:GetMaterial(%u))\n", int32_t(slot.key), uid);
    }
    ScriptSave(out, "txt", text);
    if (!text->string) return;
    LuaTextPrint(out, "txt.string=%q\n", *text->string);
    for (size_t i = 0; i < text->string->size(); ++i) {
        const TextChar &place = text->chars[i];
        if (place == TextChar()) continue;
        LuaTextPrint(out, "txt:SetCharOffset(%d,%v)\n", i, place.offset);
        LuaTextPrint(out, "txt:SetCharColor(%d,%v)\n", i, place.color);
    }
}

void TextUpdateBounds(Text *text, Object *object) {
    TextUpdate(text);
    if (!text->vertex_count) return ObjectSetScaleBox(object);
    LocalBounds shape;
    BoundsSetExtent(&shape, Vec2ToVec3(text->low, 0), Vec2ToVec3(text->high, 0));
    ObjectSetShape(object, shape);
}

void TextUpdate(Text *text) {
    if (text->flags & kTextCharsChanged) TextBuildMesh(text, text->justify);
}

int TextSelectLOD(const Text *text, const Camera &) { return text->texture && text->vertex_count ? 0 : -1; }

// Scripts may change or remove it before every pass.
static void draw(const Text &text, Material *material, const DrawView &view) {
    uint32_t count = text.vertex_count;
    if (text.display_count >= 0)
        count = uint32_t(std::min<uint64_t>(uint64_t(text.display_count) * kLetterVertices, count));
    if (!text.vertex_buffer) return;
    GfxBindVertexArray(text.vertex_array);
    GfxBindBuffer(GL_ARRAY_BUFFER, text.vertex_buffer);
    MaterialDrawInput input = {.object = text.object, .view = &view};
    input.layout = {sizeof(TextVertex), kAttributes};
    if (MaterialDraw(material, input)) GfxDrawArrays(GL_TRIANGLES, 0, count);
}

void TextDraw(Text *text, const DrawCall &call) {
    Material *material = TextGetMaterial(text, call.layer.cap);
    if (!MaterialIsUsable(material)) return;
    GfxPlaceScope place(text->object->model_matrix);
    bool was_culled = text->flags & kTextDoubleSided && GfxDisable("kCullFace");
    MaterialDrawPasses(material, text->object, [&] { draw(*text, material, call.view); });
    if (was_culled) GfxEnable("kCullFace");
}
