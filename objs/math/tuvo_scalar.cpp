#include "objs/math/tuvo_scalar.h"

#include "objs/math/tuvo_random.h"

float MathNormalizeFloat(float value, uint8_t digits) {
    float power = std::pow(10.0f, float(digits));
    return std::floor(power * value + 0.5f) / power;
}

float MathNormalizeAngle(float degrees) {
    if (degrees < 0) degrees = std::fmod(degrees, 360.0f) + 360;
    return std::fmod(degrees, 360.0f);
}

int32_t MathSnap(int32_t value, uint32_t step) {
    return int32_t(uint32_t(NumberToInt(std::floor(float(value) / float(step) + 0.5f))) * step);
}

uint32_t MathRandomui(uint32_t max) { return uint32_t(RandomNext()) % (max ? max : kRandomMax); }

float MathRandomf() { return float(RandomNext()) / kRandomMax; }

// Lattice values and index offsets at once.
static const int32_t math_noise_table[256] = {
    208, 34,  231, 213, 32,  248, 233, 56,  161, 78,  24,  140, 71,  48,  140, 254, // 0
    245, 255, 247, 247, 40,  185, 248, 251, 245, 28,  124, 204, 204, 76,  36,  1,   // 16
    107, 28,  234, 163, 202, 224, 245, 128, 167, 204, 9,   92,  217, 54,  239, 174, // 32
    173, 102, 193, 189, 190, 121, 100, 108, 167, 44,  43,  77,  180, 204, 8,   81,  // 48
    70,  223, 11,  38,  24,  254, 210, 210, 177, 32,  81,  195, 243, 125, 8,   169, // 64
    112, 32,  97,  53,  195, 13,  203, 9,   47,  104, 125, 117, 114, 124, 165, 203, // 80
    181, 235, 193, 206, 70,  180, 174, 0,   167, 181, 41,  164, 30,  116, 127, 198, // 96
    245, 146, 87,  224, 149, 206, 57,  4,   192, 210, 65,  210, 129, 240, 178, 105, // 112
    228, 108, 245, 148, 140, 40,  35,  195, 38,  58,  65,  207, 215, 253, 65,  85,  // 128
    208, 76,  62,  3,   237, 55,  89,  232, 50,  217, 64,  244, 157, 199, 121, 252, // 144
    90,  17,  212, 203, 149, 152, 140, 187, 234, 177, 73,  174, 193, 100, 192, 143, // 160
    97,  53,  145, 135, 19,  103, 13,  90,  135, 151, 199, 91,  239, 247, 33,  39,  // 176
    145, 101, 120, 99,  3,   186, 86,  99,  41,  237, 203, 111, 79,  220, 135, 158, // 192
    42,  30,  154, 120, 67,  87,  167, 135, 176, 183, 191, 253, 115, 184, 21,  233, // 208
    58,  129, 233, 142, 39,  128, 211, 118, 137, 139, 255, 114, 20,  218, 113, 154, // 224
    27,  127, 246, 250, 1,   8,   198, 250, 209, 92,  222, 173, 21,  88,  102, 219, // 240
};

struct NoiseCell {
    uint32_t index = 0;
    float fraction = 0;
};

// A coordinate beyond 32 bits counts as the lattice point 0: floats that large have no fraction left.
static NoiseCell noise_cell(float coordinate) {
    float cell = std::floor(coordinate);
    if (!(std::fabs(cell) < 0x1p31f)) return {};
    return {uint32_t(int32_t(cell)), coordinate - cell};
}

static float noise_lattice(uint32_t x, uint32_t y, int32_t seed) {
    int32_t offset = math_noise_table[(y + uint32_t(seed)) & 255];
    return float(math_noise_table[(x + uint32_t(offset)) & 255]);
}

static float noise_blend(float low, float high, float fraction) {
    return (high - low) * MathSmooth(fraction) + low;
}

// A weight of 0 ends it too: further octaves couldn't change the sum.
template <class Value> static float noise_octaves(float x, float y, int32_t octaves, Value value) {
    float sum = 0, total = 0;
    for (float weight = 1; octaves > 0 && weight > 0; --octaves, weight *= 0.5f, x *= 2, y *= 2) {
        total += 256 * weight;
        sum += value(noise_cell(x), noise_cell(y)) * weight;
    }
    return sum / total;
}

float MathPerlin1d(float x, int32_t seed, float frequency, int32_t octaves) {
    return noise_octaves(x * frequency, 0, octaves, [seed](NoiseCell x, NoiseCell) {
        return noise_blend(noise_lattice(x.index, x.index, seed),
                           noise_lattice(x.index + 1, x.index + 1, seed), x.fraction);
    });
}

float MathPerlin2d(float x, float y, int32_t seed, float frequency, int32_t octaves) {
    return noise_octaves(x * frequency, y * frequency, octaves, [seed](NoiseCell x, NoiseCell y) {
        auto row = [&](uint32_t y) {
            return noise_blend(noise_lattice(x.index, y, seed), noise_lattice(x.index + 1, y, seed),
                               x.fraction);
        };
        return noise_blend(row(y.index), row(y.index + 1), y.fraction);
    });
}
