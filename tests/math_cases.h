// Tables that hold for C++ and for scripts alike: a script's expression, what the function behind it gives,
// and the exact result, worked out apart from this code. Floats have nine digits, which tell every one from
// the next.
#pragma once

#include "objs/math/tuvo_types.h"

#include <array>
#include <bit>
#include <cmath>
#include <gtest/gtest.h>
#include <optional>
#include <string>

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
    template <class T> MathCase(const char *script, const T &result, const char *expected)
        : script(script), result(MathText(result)), expected(expected) {}
};

template <size_t N> void ExpectMathCases(const MathCase (&cases)[N]) {
    for (const MathCase &c : cases) EXPECT_EQ(c.result, c.expected) << c.script;
}
