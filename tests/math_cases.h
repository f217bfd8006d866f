// Tables that hold for C++ and for scripts alike: a script's expression, what the function behind it gives,
// and the exact result, worked out apart from this code. Floats have nine digits, which tell every one from
// the next.
#pragma once

#include "objs/math/tuvo_types.h"
#include "tests/script.h"

#include <array>
#include <bit>
#include <cmath>
#include <gtest/gtest.h>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

inline std::string MathText(float value) {
    char text[32];
    std::snprintf(text, sizeof text, "%.9g", value);
    return std::isnan(value) ? "nan" : text;
}

template <class T> std::string MathText(const T &value) {
    if constexpr (std::same_as<T, std::string>) {
        return value;
    } else if constexpr (std::same_as<T, bool>) {
        return value ? "true" : "false";
    } else if constexpr (std::integral<T>) {
        return std::to_string(value);
    } else {
        using Part = std::conditional_t<std::same_as<T, quad>, int32_t, float>;
        std::string text;
        for (Part part : std::bit_cast<std::array<Part, sizeof value / sizeof(Part)>>(value)) {
            text += (text.empty() ? "" : " ") + MathText(part);
        }
        return text;
    }
}
// Scripts see a miss as zeros.
template <class T> std::string MathText(const std::optional<T> &value) {
    return MathText(value.value_or(T{}));
}

struct MathCase {
    std::string script, result, expected;
    std::string (*take)(lua_State *L); // what the script gave

    template <class T> MathCase(const char *script, const T &result, const char *expected)
        : script(script), result(MathText(result)), expected(expected), take(take_as<T>) {}

    template <class T> static std::string take_as(lua_State *L) {
        if constexpr (requires { typename T::value_type; } && !std::same_as<T, std::string>) {
            return take_as<typename T::value_type>(L);
        } else {
            std::conditional_t<std::same_as<T, std::string>, std::string_view, T> value;
            if (!ScriptPass<decltype(value)>::take(L, -1, 0, &value)) {
                return lua_isstring(L, -1) ? lua_tostring(L, -1) : luaL_typename(L, -1);
            }
            return MathText(T(value));
        }
    }
};

#define NAMED(...) #__VA_ARGS__, __VA_ARGS__

// A script state that knows the test's constants by their names.
struct MathScript : ScriptState {
    template <class... T> explicit MathScript(const char *names = "", const T &...constants) {
        lua_pushnumber(L, NAN);
        lua_setglobal(L, "NAN");
        std::istringstream stream(names);
        std::string name;
        ((std::getline(stream >> std::ws, name, ','), ScriptPushCopy(L, constants),
          lua_setglobal(L, name.c_str())),
         ...);
    }

    void expect(const std::vector<MathCase> &cases) {
        for (const MathCase &c : cases) {
            EXPECT_EQ(c.result, c.expected) << c.script;
            ASSERT_EQ(luaL_loadstring(L, ("return " + c.script).c_str()), 0) << c.script;
            lua_pcall(L, 0, 1, 0);
            EXPECT_EQ(c.take(L), c.expected) << c.script;
            lua_pop(L, 1);
        }
    }
};
