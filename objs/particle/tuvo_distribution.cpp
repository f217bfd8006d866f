#include "objs/particle/tuvo_distribution.h"

template <int Axes> DistributionEnd<Axes>::DistributionEnd() {
    for (Curve &curve : curves) curve.flags = 0;
}

static void clear(Curve *curve) {
    CurveClear(curve);
    curve->speed = 1;
    curve->flags = 0;
}

template <int Axes> static void copy_end(DistributionEnd<Axes> *to, const DistributionEnd<Axes> &from) {
    to->value = from.value;
    for (int i = 0; i < Axes; ++i) {
        to->cycle_modes[i] = from.cycle_modes[i];
        to->colors[i] = from.colors[i];
        clear(&to->curves[i]);
        to->curves[i].keyframes = from.curves[i].keyframes;
        to->curves[i].speed = from.curves[i].speed;
        to->curves[i].flags = from.curves[i].flags;
    }
}

template <int Axes> Distribution<Axes> &Distribution<Axes>::operator=(const Distribution &other) {
    if (this == &other) return *this;
    type = other.type;
    proportional = other.proportional;
    copy_end(&lower, other.lower);
    copy_end(&upper, other.upper);
    return *this;
}

template <int Axes> void DistributionSetType(Distribution<Axes> *distribution, DistributionType type) {
    bool proportional = distribution->proportional;
    *distribution = Distribution<Axes>();
    distribution->type = type;
    distribution->proportional = proportional;
}

// The order in which the axes draw their random numbers is a part of what effects look like.
template <int Axes> static constexpr int kRandomOrder[Axes] = {};
template <> constexpr int kRandomOrder<2>[] = {1, 0};
template <> constexpr int kRandomOrder<3>[] = {2, 1, 0};
template <int Axes> static constexpr int kUniformOrder[Axes] = {};
template <> constexpr int kUniformOrder<2>[] = {1, 0};
template <> constexpr int kUniformOrder<3>[] = {0, 2, 1};

// For an upper end below 0 the range reaches up to its magnitude: effects are tuned to it.
static float draw(float lower, float upper) { return lower + (std::fabs(upper) - lower) * MathRandomf(); }

template <int Axes>
DistributionValue<Axes> DistributionEvaluate(const Distribution<Axes> &distribution, float x) {
    const DistributionEnd<Axes> &lower = distribution.lower, &upper = distribution.upper;
    DistributionValue<Axes> value = {};
    auto axis = [](auto &of, int i) -> auto & {
        return reinterpret_cast<float *>(const_cast<DistributionValue<Axes> *>(&of))[i];
    };
    auto curve = [&](const DistributionEnd<Axes> &end, int i) {
        return CurveEvaluate(&end.curves[i], x, end.cycle_modes[i], false);
    };
    switch (distribution.type) {
    case DistributionType::kImmutable:
        value = lower.value;
        break;
    case DistributionType::kRandom:
        for (int i : kRandomOrder<Axes>) axis(value, i) = draw(axis(lower.value, i), axis(upper.value, i));
        break;
    case DistributionType::kUniform:
        for (int i : kUniformOrder<Axes>) axis(value, i) = draw(curve(lower, i), curve(upper, i));
        break;
    case DistributionType::kInterpolate:
        value = (1 - x) * lower.value + x * upper.value;
        break;
    case DistributionType::kDriver:
        for (int i = 0; i < Axes; ++i) axis(value, i) = curve(lower, i);
        break;
    }
    if constexpr (Axes > 1) {
        if (distribution.proportional) {
            for (int i = 1; i < Axes; ++i) axis(value, i) = value.x;
        }
    }
    return value;
}

template struct DistributionEnd<1>;
template struct DistributionEnd<2>;
template struct DistributionEnd<3>;
template struct Distribution<1>;
template struct Distribution<2>;
template struct Distribution<3>;
template void DistributionSetType(NumberDistribution *, DistributionType);
template void DistributionSetType(PointDistribution *, DistributionType);
template void DistributionSetType(VectorDistribution *, DistributionType);
template float DistributionEvaluate(const NumberDistribution &, float);
template vec2 DistributionEvaluate(const PointDistribution &, float);
template vec3 DistributionEvaluate(const VectorDistribution &, float);
