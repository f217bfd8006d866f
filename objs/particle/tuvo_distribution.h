// Where a setting of a particle effect gets its value from: a number that stays, a random one, a curve. One
// record serves numbers, points and vectors.
//
// A distribution has two ends, and its type says what they mean. Scripts see the ends as the parts of each
// type. A part that a script still holds after a change of type so shows fields of the same kind.
#pragma once

#include "objs/curve/tuvo_curve.h"
#include "objs/math/tuvo_vector.h"

#include <type_traits>

enum class DistributionType : int32_t {
    kImmutable,   // the lower end's value
    kRandom,      // between the values
    kUniform,     // between the curves
    kInterpolate, // from the lower value to the upper one
    kDriver,      // the lower end's curve
};

template <int Axes> using DistributionValue =
    std::conditional_t<Axes == 1, float, std::conditional_t<Axes == 2, vec2, vec3>>;

template <int Axes> struct DistributionEnd {
    DistributionValue<Axes> value = {};
    CycleMode cycle_modes[Axes] = {};
    vec4 colors[Axes]; // of the curves, for editors
    Curve curves[Axes];

    DistributionEnd();
};

template <int Axes> struct Distribution {
    DistributionType type = DistributionType::kImmutable;
    bool proportional = false; // all axes have the first one's value
    DistributionEnd<Axes> lower, upper;

    Distribution(DistributionValue<Axes> constant = {}) { lower.value = constant; }
    Distribution(const Distribution &other) { *this = other; }
    Distribution &operator=(const Distribution &other); // with the curves' keys
};

using NumberDistribution = Distribution<1>;
using PointDistribution = Distribution<2>;
using VectorDistribution = Distribution<3>;

// Also clears it.
template <int Axes> void DistributionSetType(Distribution<Axes> *distribution, DistributionType type);

// For a time or an age. Random types draw a number for every axis, whether it counts or not.
template <int Axes>
DistributionValue<Axes> DistributionEvaluate(const Distribution<Axes> &distribution, float x);
