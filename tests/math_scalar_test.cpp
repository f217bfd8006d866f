/*
 * Runs the scalar math functions from script text and directly in C++, and holds both against one
 * expected text. A row has the script expression, the value of the C++ call and the text, so a
 * change in a function's rounding shows up in its row. The random numbers are tested apart, in C++
 * and from a set seed.
 */
#include "objs/math/tuvo_random.h"
#include "objs/math/tuvo_scalar.h"
#include "tests/math_cases.h"

TEST(MathScalar, Functions) {
    MathScript script;
    // Where the two calls differ, the C++ argument is what the script's number turns into: 256
    // decimals become 0, and -0.9 loses its fraction. Wrapping jumps to the opposite end instead
    // of keeping the excess, so -0.1 in 0 to 1 gives 1, not 0.9.
    script.expect({
        {"Math:NormalizeFloat(2.25, 1)", MathNormalizeFloat(2.25f, 1), "2.29999995"},
        {"Math:NormalizeFloat(-1.25, 1)", MathNormalizeFloat(-1.25f, 1), "-1.20000005"},
        {"Math:NormalizeFloat(3.14159, 256)", MathNormalizeFloat(3.14159f, 0), "3"},
        {"Math:NormalizeAngle(-360)", MathNormalizeAngle(-360), "0"},
        {"Math:NormalizeAngle(-90.5)", MathNormalizeAngle(-90.5f), "269.5"},
        {"Math:NormalizeAngle(725)", MathNormalizeAngle(725), "5"},
        {"Math:ValueInRange(1, 1, 2)", MathValueInRange(1, 1, 2), "false"},
        {"Math:ValueInRange(1.5, 1, 2)", MathValueInRange(1.5f, 1, 2), "true"},
        {"Math:Wrapf(-0.1, 0, 1)", MathWrap(-0.1f, 0.0f, 1.0f), "1"},
        {"Math:Wrapi(11, 0, 10)", MathWrap(11, 0, 10), "0"},
        {"Math:Clampf(NAN, 0, 1)", MathClamp(NAN, 0.0f, 1.0f), "nan"},
        {"Math:Clampi(-0.9, 0, 5)", MathClamp(0, 0, 5), "0"},
        {"Math:Smoothstep(1, 0, 0.25)", MathSmoothstep(1, 0, 0.25f), "0.84375"},
        {"Math:Smoothstep(0, 1, 0.3)", MathSmoothstep(0, 1, 0.3f), "0.216000021"},
        {"Math:Snap(7, 5)", MathSnap(7, 5), "5"},
        {"Math:Snap(15, 10)", MathSnap(15, 10), "20"},
        {"Math:Snap(-7, 5)", MathSnap(-7, 5), "-5"},
        {"Math:Snap(5, 0)", MathSnap(5, 0), "0"},
        {"Math:InverseSqrtf(4)", MathInverseSqrt(4), "0.499153584"},
        {"Math:InverseSqrtf(0)", MathInverseSqrt(0), "1.98177537e+19"},
        {"Math:Perlin1d(0.5, 0, 1, 1)", MathPerlin1d(0.5f, 0, 1, 1), "0.400390625"},
        {"Math:Perlin1d(12.3, 7, 0.9, 4)", MathPerlin1d(12.3f, 7, 0.9f, 4), "0.78414607"},
        {"Math:Perlin1d(-12.3, 7 + 256, 0.9, 4)", MathPerlin1d(-12.3f, 7 + 256, 0.9f, 4), "0.260419637"},
        {"Math:Perlin2d(0, 0, 0, 1, 1)", MathPerlin2d(0, 0, 0, 1, 1), "0.1640625"},
        {"Math:Perlin2d(300.7, -3.2, -5, 1.1, 5)", MathPerlin2d(300.7f, -3.2f, -5, 1.1f, 5), "0.777282834"},
    });
    EXPECT_EQ(MathPerlin1d(1.5f, 0, 1, INT32_MAX), MathPerlin1d(1.5f, 0, 1, 200)); // ends, and within range
}

TEST(MathScalar, RandomNumbersStayBelowTheirEnd) {
    RandomSeed(5);
    uint32_t most = 0;
    // The set seed makes the greatest number repeatable, and 200000 draws are about six times as
    // many as there are numbers up to 32766.
    for (int i = 0; i < 200000; ++i) most = std::max(most, MathRandomui(0));
    EXPECT_EQ(most, 32766u);
    EXPECT_EQ(MathRandomui(1), 0u);
}
