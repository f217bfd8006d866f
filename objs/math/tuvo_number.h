// How a script's number becomes a C++ one. Every number converts to something defined: what doesn't fit gives
// the value that x86 conversion instructions give, which stored projects rely on.
#pragma once

#include <cstdint>

// Truncates toward zero; NaN and what 32 bits can't hold give -2147483648.
inline int32_t NumberToInt(double number) {
    return number > -2147483649.0 && number < 2147483648.0 ? int32_t(number) : INT32_MIN;
}

// Truncates toward zero and keeps the low 32 bits; NaN and what 64 bits can't hold give 0.
inline uint32_t NumberToUnsigned(double number) {
    return number > -9223372036854775809.0 && number < 9223372036854775808.0 ? uint32_t(int64_t(number)) : 0;
}

template <class T> T NumberTo(double number) {
    if constexpr (T(0.5) != T(0)) { // floats and bool
        return T(number);
    } else if constexpr (sizeof(T) == 8) {
        return number >= -9223372036854775808.0 && number < 9223372036854775808.0 ? T(int64_t(number))
                                                                                  : T(INT64_MIN);
    } else if constexpr (sizeof(T) == 4 && T(-1) > T(0)) {
        return NumberToUnsigned(number);
    } else {
        return T(NumberToInt(number)); // the narrow types keep the low bits
    }
}
