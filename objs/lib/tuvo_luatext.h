// Writes the Lua text that rebuilds records when it is run. Whatever a name, a text or a number holds, the
// text loads again and means the same.
//
//     LuaTextLocal(&text, "thr", "hdl:AddThread(%q)", thread_name);
//     LuaTextPrint(&text, "thr.enabled=%b\n", thread->enabled);
#pragma once

#include "objs/lib/tuvo_stream.h"

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct LuaText {
    Stream *out = nullptr;
    std::vector<std::string> locals; // names that the text has declared; Lua allows 200 a chunk
};

struct LuaValue {
    enum Kind { kSigned, kUnsigned, kNumber, kText } kind;
    int64_t integer = 0;
    double number = 0;
    std::string_view text;

    template <class T> LuaValue(T value) {
        if constexpr (std::is_convertible_v<T, std::string_view>) {
            kind = kText, text = value;
        } else if constexpr (std::is_floating_point_v<T>) {
            kind = kNumber, number = value;
        } else {
            kind = std::is_signed_v<T> ? kSigned : kUnsigned, integer = int64_t(value);
        }
    }
};

// %d and %u integers, %f a float with six decimals, %b a flag as true or false, %s text as it stands, %q text
// as a quoted Lua string.
void luatext_print(LuaText *text, std::string_view format, const LuaValue *values, size_t count);

template <class... Values> void LuaTextPrint(LuaText *text, std::string_view format, Values... values) {
    const LuaValue list[] = {LuaValue(0), LuaValue(values)...};
    luatext_print(text, format, list + 1, sizeof...(values));
}

// Assigns to a variable, with "local" the first time its name is used.
void luatext_local(LuaText *text, const char *variable);

template <class... Values>
void LuaTextLocal(LuaText *text, const char *variable, std::string_view format, Values... values) {
    luatext_local(text, variable);
    LuaTextPrint(text, format, values...);
    LuaTextPrint(text, "\n");
}
