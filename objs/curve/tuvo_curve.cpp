#include "objs/curve/tuvo_curve.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_interpolation.h"

#include <algorithm>
#include <cstring>
#include <functional>

using Keys = std::vector<Keyframe>;

static size_t byte_count(const Keys &keys) { return keys.size() * sizeof(Keyframe); }

// Nothing refers to the keys any longer: they can be replaced.
static void forget_keys(const Curve *curve) {
    LvmInvalidatePointer(curve->keyframes.data(), byte_count(curve->keyframes));
}

Curve::~Curve() { forget_keys(this); }

void CurveClear(Curve *curve) {
    LvmInvalidate(curve);
    forget_keys(curve);
    Keys().swap(curve->keyframes);
    curve->texture.hold(nullptr);
    ++curve->revision;
}

uint32_t CurveAddKeyframe(Curve *curve, uint32_t uid, InterpolationType interpolation, HandleType handle,
                          bez3 key, float tension, float bias, int32_t state) {
    ProfilerZone zone("CurveAddKeyframe");
    Keys &keys = curve->keyframes;
    if (keys.size() == keys.capacity()) {
        Keys grown;
        grown.reserve(std::max<size_t>(4, keys.size() * 2));
        grown = keys;
        RefMove(keys.data(), byte_count(keys), grown.data());
        keys.swap(grown);
    }
    keys.push_back({uid ? uid : UtilsNewUid(), interpolation, handle, key, tension, bias, state});
    ++curve->revision;
    return uint32_t(keys.size() - 1);
}

int64_t CurveGetKeyframeIndex(const Curve *curve, const Keyframe *keyframe) {
    std::less<> before; // pointers into different arrays
    const Keys &keys = curve->keyframes;
    bool is_here = !before(keyframe, keys.data()) && before(keyframe, keys.data() + keys.size());
    return is_here ? keyframe - keys.data() : -1;
}

bool CurveRemoveKeyframe(Curve *curve, Keyframe *keyframe) {
    Keys &keys = curve->keyframes;
    if (!keyframe) {
        forget_keys(curve);
        curve->revision += uint32_t(keys.size());
        keys.clear();
        return true;
    }
    int64_t index = CurveGetKeyframeIndex(curve, keyframe);
    if (index < 0) return false;
    LvmInvalidate(keyframe);
    RefMove(keyframe + 1, byte_count(keys) - size_t(index + 1) * sizeof(Keyframe), keyframe);
    keys.erase(keys.begin() + index);
    ++curve->revision;
    return true;
}

void CurveSetData(Curve *curve, std::string_view bytes) {
    forget_keys(curve);
    curve->keyframes.resize(bytes.size() / sizeof(Keyframe));
    if (!curve->keyframes.empty())
        memcpy(curve->keyframes.data(), bytes.data(), byte_count(curve->keyframes));
}

void CurveWriteLua(const Curve *curve, LuaText *text) {
    ScriptSave(text, "crv", curve);
    if (uint32_t uid = curve->texture.uid()) LuaTextPrint(text, "crv:SetTexture(Lib:GetTexture(%u))\n", uid);
    std::string_view bytes(reinterpret_cast<const char *>(curve->keyframes.data()),
                           byte_count(curve->keyframes));
    LuaTextPrint(text, "Curve.SetData(crv,\"%s\",%u)\n", utils_escape_bytes(bytes), bytes.size());
}

// Brings a time at or past the last key back among the keys, and gives how many whole cycles lay before it.
// Those are none, and the time is the last key's, where the keys span no time that could be repeated.
static float take_cycles(const Keys &keys, CycleMode mode, double *time) {
    float last = keys.back().key.v.x, start = mode == CycleMode::kExtrapolate ? 0 : keys.front().key.v.x;
    double span = last - start, cycles = (*time - start) / span, whole = std::trunc(cycles);
    if (!(span > 0) || !std::isfinite(float(cycles))) {
        *time = last;
        return 0;
    }
    *time = std::min((cycles - whole) * span + start, double(last));
    return float(whole);
}

static bool repeats(CycleMode mode) {
    return mode == CycleMode::kLoop || mode == CycleMode::kMirror || mode == CycleMode::kExtrapolate;
}

// Where a time falls: on a key that is held, on the way between two, or nowhere.
struct Place {
    const Keyframe *from = nullptr, *to = nullptr;
    float way = 0; // 0 to 1
    float cycle = 0;
};

// The number of the first key but the very first that isn't before the time, or of all keys. It is looked for
// where the last search ended, then where it lies when all keys are as far apart, and then by halves.
static size_t find_end(const Keys &keys, size_t recent, float time) {
    auto is_before = [&](size_t i) { return !(time <= keys[i].key.v.x); };
    float start = keys.front().key.v.x, share = (time - start) / (keys.back().key.v.x - start);
    size_t proportional = share > 0 && share < 1 ? size_t(share * float(keys.size() - 1)) : 0;
    for (size_t guess : {recent, proportional}) {
        if (!guess || guess >= keys.size() || !is_before(guess - 1)) continue;
        for (size_t end = guess; end < std::min(keys.size(), guess + 4); ++end) {
            if (!is_before(end)) return end;
        }
    }
    size_t end = 1;
    for (size_t left = keys.size() - 1; left;) {
        size_t half = (left + 1) / 2;
        end += is_before(end + half - 1) * half;
        left -= half;
    }
    return end;
}

// What repeats may do so for days, of which a float couldn't tell the frames.
static Place find_place(const Curve *curve, double since_start, CycleMode mode) {
    const Keys &keys = curve->keyframes;
    Place place;
    if (mode >= CycleMode::kHold && mode <= CycleMode::kStandBy) {
        if (since_start <= keys.front().key.v.x) return {&keys.front()};
        if (since_start >= keys.back().key.v.x) {
            if (repeats(mode)) place.cycle = take_cycles(keys, mode, &since_start);
            if (!place.cycle) return {&keys.back()};
        }
    }
    float time = float(since_start);
    size_t end = find_end(keys, curve->recent, time);
    if (end == keys.size()) return {};
    curve->recent = uint32_t(end);

    place.from = &keys[end - 1];
    float from_time = place.from->key.v.x, to_time = keys[end].key.v.x;
    if (from_time == to_time) return place;
    place.to = &keys[end];
    place.way = (time - from_time) / (to_time - from_time);
    if (mode == CycleMode::kMirror && std::fmod(place.cycle, 2.0f) == 1) {
        place.from = &keys.back() - end;
        place.to = place.from + 1;
        place.way = 1 - place.way;
    }
    return place;
}

static float interpolate(const Keyframe &from, const Keyframe &to, float t) {
    float a = from.key.v.y, out = from.key.r.y, in = to.key.l.y, b = to.key.v.y;
    switch (from.interpolation_type) {
    case InterpolationType::kLerp:
        return InterpolationLinear(a, b, t);
    case InterpolationType::kCosine:
        return InterpolationCosine(a, b, t);
    case InterpolationType::kBend:
        return a + MathSmooth(t) * (b - a);
    case InterpolationType::kParametric:
        return MathLerp(a, b, t * t / (2 * (t * t - t) + 1));
    case InterpolationType::kCubic:
        return InterpolationCubic(a, out, in, b, t);
    case InterpolationType::kBezier:
        return InterpolationBezier(a, out, in, b, t);
    case InterpolationType::kCatmull:
        return InterpolationCatmull(a, out, in, b, t);
    case InterpolationType::kHermite:
        return InterpolationHermite(a, out, in, b, t, from.tension, from.bias);
    default:
        return a;
    }
}

struct Range {
    float low = 1e9f, high = -1e9f;
};

static Range range_of(const Curve *curve, float vec2::*axis) {
    Range range;
    for (const Keyframe &key : curve->keyframes) {
        range.low = MathMin(range.low, key.key.v.*axis);
        range.high = MathMax(range.high, key.key.v.*axis);
    }
    return range;
}

float CurveEvaluate(const Curve *curve, double time, CycleMode mode, bool normalize) {
    const Keys &keys = curve->keyframes;
    if (keys.size() < 2) return keys.empty() ? 0 : keys[0].key.v.y;
    ProfilerZone zone("CurveEvaluate");
    Place place = find_place(curve, time * curve->speed, mode);
    if (!place.from) return 0;
    float value = place.to ? interpolate(*place.from, *place.to, place.way) : place.from->key.v.y;
    if (mode == CycleMode::kExtrapolate) value += place.cycle * keys.back().key.v.y;
    if (!normalize) return value;
    Range range = range_of(curve, &vec2::y);
    return range.low == range.high ? value : value / (std::abs(range.low) + std::abs(range.high));
}

int32_t CurveEvaluateKeyframe(const Curve *curve, float time, CycleMode mode) {
    const Keys &keys = curve->keyframes;
    if (keys.size() < 2) return int32_t(keys.size()) - 1;
    ProfilerZone zone("CurveEvaluateKeyframe");
    Place place = find_place(curve, time * curve->speed, mode);
    return place.from ? int32_t(place.from - keys.data()) : 0;
}

float CurveGetCycleTime(const Curve *curve, float since_start, CycleMode mode) {
    double time = since_start * curve->speed;
    const Keys &keys = curve->keyframes;
    if (!keys.empty() && repeats(mode) && time >= keys.back().key.v.x) take_cycles(keys, mode, &time);
    return float(time);
}

float CurveGetStartTime(const Curve *curve) {
    return curve->keyframes.size() < 2 ? 0 : range_of(curve, &vec2::x).low;
}

float CurveGetEndTime(const Curve *curve) {
    return curve->keyframes.size() < 2 ? 0 : range_of(curve, &vec2::x).high;
}

float CurveGetDuration(const Curve *curve) {
    Range range = range_of(curve, &vec2::x);
    return range.high - range.low;
}

template <auto Pick> static float find_extreme(const Curve *curve, uint16_t samples) {
    float start = CurveGetStartTime(curve), duration = CurveGetDuration(curve);
    float extreme = CurveEvaluate(curve, start, CycleMode::kHold, false);
    for (int i = 1; i <= samples && duration > 0; ++i) {
        float time = start + duration * float(i) / samples;
        extreme = Pick(extreme, CurveEvaluate(curve, time, CycleMode::kHold, false));
    }
    return extreme;
}

float CurveGetMin(const Curve *curve, uint16_t samples) { return find_extreme<MathMin>(curve, samples); }
float CurveGetMax(const Curve *curve, uint16_t samples) { return find_extreme<MathMax>(curve, samples); }
