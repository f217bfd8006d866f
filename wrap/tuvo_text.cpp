#include "objs/mesh/tuvo_text.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/texture/tuvo_texture.h"

static const char *get_string(Text *text) { return text->string ? text->string->c_str() : nullptr; }

static const ScriptMember kText[] = {
    reference("object", &Text::object),
    reference("texture", &Text::texture),
    copy("size", &Text::size, kReadOnly),
    property("justify", "Justify", &Text::justify, TextBuildMesh).saved(),
    number("display_count", &Text::display_count).saved(),
    bit<kTextDoubleSided>("double_sided", &Text::flags).saved(),
    property("string", "char *", get_string, TextSetString),
    method("SetTexture", TextSetTexture),
    method("SetMaterial", TextSetMaterial),
    method("CopyMaterials", TextCopyMaterials),
    method("GetMaterial", TextGetMaterial),
    method("SetCharOffset", TextSetCharOffset),
    method("SetCharColor", TextSetCharColor),
};

static const ScriptConstant kJustify[] = {{"kLeft", kLeft}, {"kRight", kRight}, {"kCentered", kCentered}};
static const ScriptGroup kGroups[] = {{"_kJustify", "Justify", kJustify}};
static const ScriptClass kClasses[] = {script_class<Text>("Text", kText)};

extern const ScriptModule kTextModule = {.name = "Text", .classes = kClasses, .groups = kGroups};
