// Writes the Lua text that rebuilds records when it is run. Whatever a name, a text or a number holds, the
// text loads again and means the same.
//
//     LuaTextLocal(&text, "thr", "hdl:AddThread(%q)", thread); // local thr=hdl:AddThread("Main@1234")
//     LuaTextMembers(&text, "thr", {{"enabled", thread->enabled}});             // thr.enabled=true
//     LuaTextPrint(&text, "thr:SetScript(Lib:GetScript(%u))\n", script->asset->uid);
#pragma once

#include "objs/base/tuvo_stream.h"
#include "objs/math/tuvo_types.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct LuaTextList;
struct Named;

struct LuaText {
    Stream *out = nullptr;
    std::vector<std::string> locals; // names that the text has declared; Lua allows 200 a chunk
    bool complete = true;            // until the Stream has no room for more
    LuaTextList *list = nullptr;     // that is being written
};

// A Lua function holds 262,144 different names, texts and numbers; longer ones don't load. While a
// LuaTextList is open, LuaTextItem stands before each of many items, however deep in the writers, and a text
// that gets too long goes on in functions of its own.
struct LuaTextList {
    explicit LuaTextList(LuaText *text);
    ~LuaTextList();
    LuaTextList(const LuaTextList &) = delete;
    LuaTextList &operator=(const LuaTextList &) = delete;

    LuaText *text;
    LuaTextList *outer;
    uint32_t start;         // of the function
    size_t outer_locals;    // declared before it
    bool is_inside = false; // of a function of the list's own
};

void LuaTextItem(LuaText *text);

enum LuaValueKind { kLuaSigned, kLuaUnsigned, kLuaFlag, kLuaNumber, kLuaVector, kLuaText, kLuaRecord };

// The namespace whose Set makes such a value in scripts.
template <class T> inline constexpr const char *luatext_vector = nullptr;
template <> inline constexpr const char *luatext_vector<vec2> = "Vec2";
template <> inline constexpr const char *luatext_vector<vec3> = "Vec3";
template <> inline constexpr const char *luatext_vector<vec4> = "Vec4";
template <> inline constexpr const char *luatext_vector<quat> = "Quat";
template <> inline constexpr const char *luatext_vector<mat4> = "Mat4";

template <class T> constexpr LuaValueKind luatext_kind() {
    if constexpr (luatext_vector<T> != nullptr) {
        return kLuaVector;
    } else if constexpr (std::is_same_v<T, bool>) {
        return kLuaFlag;
    } else if constexpr (std::is_enum_v<T>) {
        return luatext_kind<std::underlying_type_t<T>>();
    } else if constexpr (std::is_integral_v<T>) {
        return std::is_signed_v<T> ? kLuaSigned : kLuaUnsigned;
    } else if constexpr (std::is_floating_point_v<T>) {
        return kLuaNumber;
    } else {
        return std::is_convertible_v<T, std::string_view> ? kLuaText : kLuaRecord;
    }
}

struct LuaValue {
    LuaValueKind kind;
    int64_t integer = 0; // the uid of a record, how many floats a vector has
    double number = 0;
    const float *floats = nullptr;
    std::string_view text; // the name of a record, the namespace of a vector

    template <class T> LuaValue(const T &value) : kind(luatext_kind<T>()) {
        if constexpr (luatext_kind<T>() == kLuaVector) {
            integer = sizeof value / sizeof(float);
            floats = reinterpret_cast<const float *>(&value);
            text = luatext_vector<T>;
        } else if constexpr (luatext_kind<T>() == kLuaRecord) {
            integer = value->uid;
            text = value->name;
        } else if constexpr (luatext_kind<T>() == kLuaNumber) {
            number = value;
        } else if constexpr (luatext_kind<T>() != kLuaText) {
            integer = int64_t(value);
        } else if constexpr (std::is_pointer_v<T>) {
            text = value ? value : "";
        } else {
            text = value;
        }
    }
};

void luatext_format_does_not_match_the_values();

constexpr bool luatext_accepts(char conversion, LuaValueKind kind) {
    switch (conversion) {
    case 'd':
    case 'u':
        return kind == kLuaSigned || kind == kLuaUnsigned;
    case 'b':
        return kind == kLuaFlag;
    case 'v':
        return kind == kLuaVector;
    case 'f':
        return kind == kLuaNumber;
    case 's':
        return kind == kLuaText;
    case 'q':
        return kind == kLuaText || kind == kLuaRecord;
    default:
        return false;
    }
}

// A format that the compiler has checked against the values:
//   %d %u      an integer, written with the sign that its type gives it
//   %f %.2f    a float, with six decimals or with as many as the digit says
//   %b         a flag as true or false
//   %v         a vector, quaternion or matrix as the call that makes it
//   %s         text as it stands
//   %q         text as a quoted Lua string; for a pointer to a named record that is its "name@uid",
//              in which an '@' of the name becomes '_'
template <class... Values> struct LuaFormat {
    std::string_view text;

    consteval LuaFormat(const char *format) : text(format) {
        constexpr LuaValueKind kinds[] = {luatext_kind<Values>()..., kLuaSigned};
        size_t count = 0;
        for (const char *c = format; *c; ++c) {
            if (*c != '%') continue;
            ++c;
            if (*c == '.' && c[1] >= '0' && c[1] <= '9' && c[2] == 'f') c += 2;
            if (count == sizeof...(Values) || !luatext_accepts(*c, kinds[count])) {
                luatext_format_does_not_match_the_values();
            }
            ++count;
        }
        if (count != sizeof...(Values)) luatext_format_does_not_match_the_values();
    }
};

void luatext_print(LuaText *text, std::string_view format, const LuaValue *values);

template <class... Values>
void LuaTextPrint(LuaText *text, std::type_identity_t<LuaFormat<Values...>> format, const Values &...values) {
    const LuaValue list[] = {LuaValue(values)..., LuaValue(0)};
    luatext_print(text, format.text, list);
}

// Assigns the members of a record, each value in the form that its type has above.
struct LuaMember {
    std::string_view name;
    LuaValue value;
};
void LuaTextMembers(LuaText *text, std::string_view record, std::initializer_list<LuaMember> members);
// Calls a method of it: hinge:SetMotor(true,2.000000,1.000000)
void LuaTextCall(LuaText *text, std::string_view record, std::string_view method,
                 std::initializer_list<LuaValue> arguments);

// Assigns to a variable, with "local" the first time its name is used.
void luatext_local(LuaText *text, std::string_view variable);

template <class... Values> void LuaTextLocal(LuaText *text, std::string_view variable,
                                             std::type_identity_t<LuaFormat<Values...>> format,
                                             const Values &...values) {
    luatext_local(text, variable);
    LuaTextPrint(text, format, values...);
    LuaTextPrint(text, "\n");
}

// A named record that its owner makes, as "act=anm:AddAction("walk@7")", whatever its name holds. More
// arguments follow behind a ',': LuaTextAdd(text, "acc", "acl:AddActionClip", *clip, ",4").
void LuaTextAdd(LuaText *text, std::string_view variable, std::string_view method, const Named &record,
                std::string_view more = "");
