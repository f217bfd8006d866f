#include "objs/texture/tuvo_font.h"
#include "objs/texture/tuvo_texture.h"
#include "wrap/tuvo_filled.h"

static float move_over(Font *font, const char *text) { return text ? FontGetAsciiQuad(font, *text) : 0; }

static const ScriptMember kFont[] = {
    reference("texture", &Font::texture),
    copy("advance", &Font::advance, kReadOnly),
    number("size", &Font::size).saved(),
    number("ascii_start", &Font::ascii_start).saved(),
    number("ascii_count", &Font::ascii_count).saved(),
    number("tab_spaces", &Font::tab_spaces).saved(),
    number("ascender", &Font::ascender).saved(),
    method("GetStringSize", FontGetStringSize),
    method("ClearOffsets", FontClearOffsets),
    method("GetAsciiQuad", move_over).expects("char const"),
};

static const ScriptClass kClasses[] = {script_class<Font>("Font", kFont)};

static const ScriptMember kFunctions[] = {method("SetData", Filled<FontSetData>::call)};

extern const ScriptModule kFontModule = {.name = "Font", .classes = kClasses, .functions = kFunctions};
