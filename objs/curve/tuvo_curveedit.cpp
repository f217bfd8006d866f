// What editors do to a curve's keys.
#include "objs/base/tuvo_profiler.h"
#include "objs/curve/tuvo_curve.h"
#include "objs/math/tuvo_matrix.h"

#include <algorithm>
#include <compare>
#include <numeric>

using Keys = std::vector<Keyframe>;

// Keeps the keys with these numbers, in this order.
static void keep_keys(Curve *curve, const std::vector<uint32_t> &kept) {
    Keys keys;
    // Reserved up front, so that no push moves keys whose new address RefMove has already been
    // given.
    keys.reserve(kept.size());
    for (uint32_t index : kept) {
        keys.push_back(curve->keyframes[index]);
        RefMove(&curve->keyframes[index], sizeof(Keyframe), &keys.back());
    }
    curve->keyframes.swap(keys);
    // After the swap these are the old keys, whose storage goes when the function ends.
    LvmInvalidatePointer(keys.data(), keys.size() * sizeof(Keyframe));
}

// The handles that leave all keys but the last on the smooth Bézier spline through the keys, times and values
// alike: a system of equations of which each holds three neighbours, solved forwards and then backwards.
static std::vector<vec2> solve_spline(const Keys &keys) {
    auto knot = [&](size_t i) { return keys[i].key.v; };
    // Needs at least two keys, or the subtraction wraps.
    size_t last = keys.size() - 2;
    if (!last) return {(2 * knot(0) + knot(1)) * 0.33333334f};

    // Keys at 0, 3 and 6 give 3 and (15 - 3) / 3 = 4 forwards, then 3 - 0.5 * 4 = 1 backwards:
    // handles a third along each stretch. The first weight only fills its place.
    std::vector<vec2> points = {(knot(0) + 2 * knot(1)) * 0.5f};
    std::vector<float> weights = {0};
    float divisor = 2;
    for (size_t i = 1; i <= last; ++i) {
        vec2 right = i < last ? 4 * knot(i) + 2 * knot(i + 1) : (8 * knot(i) + knot(i + 1)) * 0.5f;
        weights.push_back(1 / divisor);
        divisor = (i < last ? 4 : 3.5f) - weights[i];
        points.push_back((right - points[i - 1]) * (1 / divisor));
    }
    for (size_t i = last; i-- > 0;) points[i] = points[i] - weights[i + 1] * points[i + 1];
    return points;
}

// The spline runs through every key, but only kAuto keys take handles from it. The first key's
// left handle and the last key's right one stay as they are.
static void place_auto_handles(Keys &keys) {
    auto is_auto = [](const Keyframe &key) { return key.handle_type == HandleType::kAuto; };
    if (keys.size() < 2 || std::ranges::none_of(keys, is_auto)) return;
    std::vector<vec2> points = solve_spline(keys);
    for (size_t i = 0; i < points.size(); ++i) {
        if (is_auto(keys[i])) keys[i].key.r = points[i];
    }
    for (size_t i = 1; i < keys.size(); ++i) {
        if (!is_auto(keys[i])) continue;
        const bez3 &before = keys[i - 1].key;
        bez3 &key = keys[i].key;
        // An inner key mirrors its right handle, set above. For two automatic keys at 0 and 3, the
        // first's right handle is 1 and the last's left one 2 * 1 - 0 = 2.
        key.l = i < points.size() ? 2 * key.v - key.r
                : i == 1          ? 2 * before.r - before.v
                                  : (before.r + key.v) * 0.5f;
    }
}

void CurveSortKeyframes(Curve *curve) {
    ProfilerZone zone("CurveSortKeyframes");
    const Keys &keys = curve->keyframes;
    // A plain < is no valid sorting order once a NaN is among the times; weak_order ranks NaNs
    // too.
    auto is_before = [&](uint32_t a, uint32_t b) { // scripts and files may have set what is no number
        return std::weak_order(keys[a].key.v.x, keys[b].key.v.x) < 0;
    };
    std::vector<uint32_t> order(keys.size());
    std::iota(order.begin(), order.end(), 0u);
    // Numbers are sorted, not keys, so that keep_keys can tell RefMove where each one went. Keys
    // of equal time keep their order.
    if (!std::ranges::is_sorted(order, is_before)) {
        std::ranges::stable_sort(order, is_before);
        keep_keys(curve, order);
    }
    place_auto_handles(curve->keyframes);
    ++curve->revision;
}

static bool align_handle(Curve *curve, uint32_t index, vec2 bez3::*moved, vec2 bez3::*other) {
    if (index >= curve->keyframes.size()) return false;
    Keyframe &keyframe = curve->keyframes[index];
    bez3 &key = keyframe.key;
    // With the key at (4, 1) and the moved handle at (2, 1), opposite is (2, 0): a smooth key puts
    // the other handle at (6, 1), an aligned one whose other handle was 3 away puts it at (7, 1).
    vec2 opposite = key.v - key.*moved;
    if (keyframe.handle_type == HandleType::kSmooth) {
        key.*other = key.v + opposite;
    } else if (keyframe.handle_type == HandleType::kAligned) {
        key.*other = key.v + VecNormalize(opposite) * VecDistance(key.v, key.*other);
    } else {
        return false;
    }
    ++curve->revision;
    return true;
}

bool CurveAdjustKeyframeHandleLeft(Curve *curve, uint32_t index) {
    return align_handle(curve, index, &bez3::l, &bez3::r);
}

bool CurveAdjustKeyframeHandleRight(Curve *curve, uint32_t index) {
    return align_handle(curve, index, &bez3::r, &bez3::l);
}

static void transform(vec2 *point, const mat4 &matrix) {
    vec3 moved = Vec3MulMat4({point->x, point->y, 0}, matrix);
    *point = {moved.x, moved.y};
}

static void transform(bez3 *key, const mat4 &matrix) {
    for (vec2 *point : {&key->l, &key->v, &key->r}) transform(point, matrix);
}

// Selected keys keep their place in the array even when they pass a neighbour in time, so key
// numbers stay good.
bool CurveShiftSelection(Curve *curve, const mat4 &matrix) {
    auto is_selected = [](const Keyframe &key) { return key.state & fKeySelected; };
    auto key = std::ranges::find_if(curve->keyframes, is_selected), end = curve->keyframes.end();
    if (key == end) return false;
    for (; key != end; ++key) transform(&key->key, matrix);
    return true;
}

bool CurveTransformSelection(Curve *curve, const mat4 &matrix) {
    bool any_key = false, any_handle = false;
    for (uint32_t i = 0; i < curve->keyframes.size(); ++i) {
        Keyframe &key = curve->keyframes[i];
        if (key.state & fKeySelected) {
            transform(&key.key, matrix);
            any_key = true;
            // The handles have already moved with their key; their own flags would move them
            // twice.
            continue;
        }
        if (key.state & fLeftHandleSelected) {
            transform(&key.key.l, matrix);
            CurveAdjustKeyframeHandleLeft(curve, i);
        }
        if (key.state & fRightHandleSelected) {
            transform(&key.key.r, matrix);
            CurveAdjustKeyframeHandleRight(curve, i);
        }
        any_handle |= key.state & (fLeftHandleSelected | fRightHandleSelected);
    }
    // Waits for the end of the loop, which goes by key numbers.
    if (any_key) CurveSortKeyframes(curve);
    ++curve->revision;
    return any_key || any_handle;
}

void CurveMirrorX(Curve *curve) {
    float duration = CurveGetDuration(curve);
    for (Keyframe &key : curve->keyframes) {
        // With a duration of 5, a key at 1 shifts by 3 to 4. Its handles shift by as much and so
        // keep their offsets from it.
        float shift = duration - 2 * key.key.v.x;
        for (vec2 *point : {&key.key.l, &key.key.v, &key.key.r}) point->x += shift;
    }
    CurveSortKeyframes(curve);
}

void CurveMirrorY(Curve *curve) {
    for (Keyframe &key : curve->keyframes) {
        for (vec2 *point : {&key.key.l, &key.key.v, &key.key.r}) point->y = -point->y;
    }
    CurveSortKeyframes(curve);
}

float CurveCleanup(Curve *curve, bool by_value, float threshold) {
    const Keys &keys = curve->keyframes;
    uint32_t last = uint32_t(keys.size()) - 1;
    if (keys.size() < 3) return 0;
    auto differ = [&, axis = by_value ? &vec2::y : &vec2::x](uint32_t a, uint32_t b) {
        return std::abs(keys[a].key.v.*axis - keys[b].key.v.*axis) > threshold;
    };
    std::vector<uint32_t> kept = {0};
    for (uint32_t i = 1; i < last; ++i) {
        // Each key is compared with the one before it, kept or not, so a slow drift goes: values
        // 0, 0.25, 0.5 and 0.75 with a threshold of 0.5 lose both inner keys. The ends differ by
        // 0.75, so the last stays and the result is 1 - 2 / 4 = 0.5, the share removed. Had they
        // not differed, one key would remain.
        if (differ(i - 1, i)) kept.push_back(i);
    }
    if (kept.size() > 1 || differ(0, last)) kept.push_back(last);
    keep_keys(curve, kept);
    ++curve->revision;
    return 1 - float(kept.size()) / float(last + 1);
}
