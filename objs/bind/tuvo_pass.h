// How each C++ type passes between scripts and the engine: what is accepted, how it converts, what is pushed.
#pragma once

#include "objs/bind/tuvo_value.h"
#include "objs/math/tuvo_number.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// What messages and the ordered checks know of an argument.
struct ScriptArgument {
    enum Kind : uint8_t { kNumber, kUnsigned, kFlag, kText, kTable, kRecord, kCopy } kind;
    const char *text;       // "float"; of a record what follows its type's name; null for a copy
    const ScriptType *type; // of a record or a copy
    bool is_whole = false;  // a number without a fraction
};

// take() gives false for whatever isn't accepted; which error that is gets worked out only then.
template <class T> struct ScriptPass {
    static_assert(std::is_class_v<T>, "no rule for passing this type to scripts");
    static constexpr ScriptArgument kArgument = {ScriptArgument::kCopy, nullptr, &script_type<T>};

    static bool take(lua_State *L, int index, uint32_t, T *out) {
        const ScriptValue *value = ScriptGetValue(L, index);
        if (!value || !ScriptTypeIs(value->type, &script_type<T>)) return false;
        const void *address = ScriptAddress(value);
        if (address) *out = *static_cast<const T *>(address);
        return address;
    }
    static void push(lua_State *L, const T &value) { ScriptPushCopy(L, value); }
};

template <class T>
requires std::is_arithmetic_v<T> || std::is_enum_v<T>
struct ScriptPass<T> {
    static constexpr const char *text() {
        if (std::is_floating_point_v<T>) return "float"; // whose precision is no matter of the scripts
        if (std::is_same_v<T, uint8_t>) return "unsigned char";
        if (std::is_same_v<T, uint16_t>) return "unsigned short";
        return std::is_unsigned_v<T> ? "unsigned int" : "int";
    }
    static constexpr ScriptArgument kArgument = {std::is_unsigned_v<T> ? ScriptArgument::kUnsigned
                                                                       : ScriptArgument::kNumber,
                                                 text(), nullptr, !std::is_floating_point_v<T>};

    static bool take(lua_State *L, int index, uint32_t, T *out) {
        double number = lua_tonumber(L, index); // 0 for what isn't a number
        if (number == 0 && !lua_isnumber(L, index)) return false;
        if (std::is_unsigned_v<T> && !(number >= 0)) return false;
        if constexpr (std::is_enum_v<T>) {
            *out = T(NumberToInt(number));
        } else {
            *out = NumberTo<T>(number);
        }
        return true;
    }
    static void push(lua_State *L, T value) { lua_pushnumber(L, lua_Number(value)); }
};

inline constexpr uint32_t kScriptZeroIsFalse = 8; // the class option, which flags need to know

template <> struct ScriptPass<bool> {
    static constexpr ScriptArgument kArgument = {ScriptArgument::kFlag, "bool", nullptr};

    static bool take(lua_State *L, int index, uint32_t options, bool *out) {
        if (lua_type(L, index) == LUA_TBOOLEAN) {
            *out = lua_toboolean(L, index);
        } else if (lua_isnumber(L, index)) {
            *out = !(options & kScriptZeroIsFalse) || lua_tonumber(L, index) != 0;
        } else {
            return false;
        }
        return true;
    }
    static void push(lua_State *L, bool value) { lua_pushboolean(L, value); }
};

// Text: a string, a number as its text, or nil as an absent text, whose data is null.
template <> struct ScriptPass<std::string_view> {
    static constexpr ScriptArgument kArgument = {ScriptArgument::kText, "char const *", nullptr};

    static bool take(lua_State *L, int index, uint32_t, std::string_view *out) {
        size_t length = 0;
        const char *text = lua_tolstring(L, index, &length);
        *out = {text, length};
        return text || lua_isnil(L, index);
    }
    static void push(lua_State *L, std::string_view value) { lua_pushlstring(L, value.data(), value.size()); }
};

template <> struct ScriptPass<const char *> {
    static constexpr ScriptArgument kArgument = ScriptPass<std::string_view>::kArgument;

    static bool take(lua_State *L, int index, uint32_t, const char **out) {
        *out = lua_tostring(L, index);
        return *out || lua_isnil(L, index);
    }
    static void push(lua_State *L, const char *value) { lua_pushstring(L, value); } // nil for null
};

template <> struct ScriptPass<std::string> {
    static void push(lua_State *L, const std::string &value) {
        lua_pushlstring(L, value.data(), value.size());
    }
};

// A record, or nil for none.
template <class T>
requires std::is_class_v<T>
struct ScriptPass<T *> {
    using Record = std::remove_const_t<T>;
    static constexpr ScriptArgument kArgument = {
        ScriptArgument::kRecord, std::is_const_v<T> ? " const *" : " *", &script_type<Record>};

    static bool take(lua_State *L, int index, uint32_t, T **out) {
        const ScriptValue *value = ScriptGetValue(L, index);
        if (!value) {
            *out = nullptr;
            return lua_isnil(L, index);
        }
        *out = static_cast<T *>(ScriptAddress(value));
        return *out && ScriptTypeIs(value->type, &script_type<Record>);
    }
    static void push(lua_State *L, T *record) { script_push_record(L, &script_type<Record>, record); }
};

template <class T> struct ScriptPass<RefOf<T>> {
    static void push(lua_State *L, T *record) { script_push_record(L, &script_type<T>, record); }
};

template <class T> struct ScriptPass<std::optional<T>> { // nil for none
    static void push(lua_State *L, const std::optional<T> &value) {
        if (value) {
            ScriptPass<T>::push(L, *value);
        } else {
            lua_pushnil(L);
        }
    }
};

// Results with many values become a table with the keys 1, 2, 3 ...
template <class T> struct ScriptPass<std::span<T>> {
    static void push(lua_State *L, std::span<T> values) {
        lua_createtable(L, int(values.size()), 0);
        for (size_t i = 0; i < values.size(); ++i) {
            ScriptPass<std::remove_const_t<T>>::push(L, values[i]);
            lua_rawseti(L, -2, int(i + 1));
        }
    }
};

template <class T, size_t N> struct ScriptPass<std::array<T, N>> {
    static void push(lua_State *L, const std::array<T, N> &values) {
        ScriptPass<std::span<const T>>::push(L, values);
    }
};

[[noreturn]] void ScriptRaise(const char *message);
// For the value on top of the stack, which comes from a table and isn't what is expected.
[[noreturn]] void script_refuse_item(lua_State *L, const ScriptArgument &expected);

// As an argument a table, of which the values with the keys 1 to its length count.
template <class T> struct ScriptPass<std::vector<T>> {
    static constexpr ScriptArgument kArgument = {ScriptArgument::kTable, "table", nullptr};

    static bool take(lua_State *L, int index, uint32_t options, std::vector<T> *out) {
        if (!lua_istable(L, index)) return false;
        out->resize(lua_objlen(L, index));
        for (size_t i = 0; i < out->size(); ++i) {
            lua_rawgeti(L, index, int(i + 1));
            if (!ScriptPass<T>::take(L, -1, options, &(*out)[i]))
                script_refuse_item(L, ScriptPass<T>::kArgument);
            lua_pop(L, 1);
        }
        return true;
    }
    static void push(lua_State *L, const std::vector<T> &values) {
        ScriptPass<std::span<const T>>::push(L, values);
    }
};

// A const T & reads the script's value where it lies; everything else is taken by value.
template <class T> struct ScriptInPlace {
    const T *place = nullptr;
    operator const T &() const { return *place; }
};

template <class T> struct ScriptPass<ScriptInPlace<T>> {
    static constexpr ScriptArgument kArgument = ScriptPass<T>::kArgument;

    static bool take(lua_State *L, int index, uint32_t, ScriptInPlace<T> *out) {
        const ScriptValue *value = ScriptGetValue(L, index);
        if (!value || !ScriptTypeIs(value->type, &script_type<T>)) return false;
        out->place = static_cast<const T *>(ScriptAddress(value));
        return out->place;
    }
};

template <class Argument> struct script_slot { using type = std::remove_cvref_t<Argument>; };
template <class T>
requires std::is_class_v<T>
struct script_slot<const T &> {
    using type = ScriptInPlace<T>;
};
template <class Argument> using ScriptSlot = typename script_slot<Argument>::type;

template <class... Arguments> std::span<const ScriptArgument> script_arguments() {
    if constexpr (sizeof...(Arguments) == 0) {
        return {};
    } else {
        static constexpr ScriptArgument kArguments[] = {
            ScriptPass<std::remove_cvref_t<Arguments>>::kArgument...};
        return kArguments;
    }
}
