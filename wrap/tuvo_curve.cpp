#include "objs/curve/tuvo_curve.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/texture/tuvo_texture.h"

static const ScriptMember kKeyframe[] = {
    number("uid", &Keyframe::uid, kReadOnly),
    number("interpolation_type", &Keyframe::interpolation_type),
    number("handle_type", &Keyframe::handle_type),
    copy("key", &Keyframe::key),
    number("tension", &Keyframe::tension),
    number("bias", &Keyframe::bias),
    number("state", &Keyframe::state),
};

// The last key for which the condition holds.
template <class Holds> static Keyframe *find_key(Curve *curve, Holds holds) {
    for (size_t i = curve->keyframes.size(); i-- > 0;) {
        if (holds(curve->keyframes[i])) return &curve->keyframes[i];
    }
    return nullptr;
}

static Keyframe *get_key(Curve *curve, uint32_t uid) {
    return find_key(curve, [&](const Keyframe &key) { return key.uid == uid; });
}

static Keyframe *get_key_at(Curve *curve, uint32_t index) {
    return index < curve->keyframes.size() ? &curve->keyframes[index] : nullptr;
}

static Keyframe *get_key_at_location(Curve *curve, float time, float tolerance) {
    return find_key(curve, [&](const Keyframe &key) { return std::abs(key.key.v.x - time) <= tolerance; });
}

static bool remove_key_at(Curve *curve, int index) { // below 0 all
    if (index >= int64_t(curve->keyframes.size())) return false;
    return CurveRemoveKeyframe(curve, index < 0 ? nullptr : &curve->keyframes[size_t(index)]);
}

static const ScriptMember kCurve[] = {
    flags("flags", &Curve::flags).saved_without(0, kCurveVisible | kCurveManual),
    number("speed", &Curve::speed).saved(),
    count("keyframe_count", &Curve::keyframes),
    reference("texture", &Curve::texture),
    bit<kCurveVisible>("visible", &Curve::flags),
    bit<kCurveReverse>("reverse", &Curve::flags),
    bit<kCurveNormalize>("normalize", &Curve::flags),
    bit<kCurveManual>("manual", &Curve::flags),
    method("AddKeyframe", CurveAddKeyframe)
        .expects(",InterpolationType const,HandleType const,,,,KeyframeState"),
    method("GetKeyframe", get_key),
    method("GetKeyframeAt", get_key_at),
    method("GetKeyframeAtLocation", get_key_at_location),
    method("GetKeyframeIndex", CurveGetKeyframeIndex),
    method("RemoveKeyframe", CurveRemoveKeyframe),
    method("RemoveKeyframeAt", remove_key_at).expects("int const"),
    method("AdjustKeyframeHandleLeft", CurveAdjustKeyframeHandleLeft).expects("unsigned int const"),
    method("AdjustKeyframeHandleRight", CurveAdjustKeyframeHandleRight).expects("unsigned int const"),
    method("ShiftSelection", CurveShiftSelection),
    method("TransformSelection", CurveTransformSelection),
    method("SortKeyframes", CurveSortKeyframes),
    method("Cleanup", CurveCleanup),
    method("GetMin", CurveGetMin),
    method("GetMax", CurveGetMax),
    method("GetStartTime", CurveGetStartTime),
    method("GetEndTime", CurveGetEndTime),
    method("GetDuration", CurveGetDuration),
    method("GetCycleTime", CurveGetCycleTime).expects(",CycleMode const"),
    method("Evaluate", CurveEvaluate).expects(",CycleMode const"),
    method("EvaluateKeyframe", CurveEvaluateKeyframe).expects(",CycleMode const"),
    method("MirrorX", CurveMirrorX),
    method("MirrorY", CurveMirrorY),
    method("SetTexture", CurveSetTexture),
    method("ToTexture", CurveToTexture),
    method("ToTexture", [](Curve *curve) { return CurveToTexture(curve, curve->flags & kCurveNormalize); }),
    method("Update", [](Curve *curve) { ++curve->revision; }),
};

static const ScriptClass kClasses[] = {
    script_class<Curve>("Curve", kCurve),
    script_class<Keyframe>("Keyframe", kKeyframe),
};

static const ScriptConstant kInterpolationType[] = {
    {"kConstant", 0}, {"kLerp", 1},   {"kCosine", 2},  {"kBend", 3},    {"kParametric", 4},
    {"kCubic", 5},    {"kBezier", 6}, {"kCatmull", 7}, {"kHermite", 8},
};
static const ScriptConstant kHandleType[] = {{"kSmooth", 0}, {"kAligned", 1}, {"kFree", 2}, {"kAuto", 3}};
static const ScriptConstant kKeyframeState[] = {
    {"fNoSelection", fNoSelection},
    {"fKeySelected", fKeySelected},
    {"fLeftHandleSelected", fLeftHandleSelected},
    {"fRightHandleSelected", fRightHandleSelected},
};

static const ScriptGroup kGroups[] = {
    {"_kInterpolationType", "InterpolationType", kInterpolationType},
    {"_kHandleType", "HandleType", kHandleType},
    {"_fKeyframeState", "KeyframeState", kKeyframeState},
};

// An error ends the file that is loading, which is then never saved over: what is left of the keys stays.
static void set_data(Curve *curve, std::string_view bytes, uint32_t length) {
    if (!curve) ScriptRaise("There is no Curve to fill: the first argument is nil.");
    if (length > bytes.size()) ScriptRaise("The curve's keys are refused: they are shorter than stated.");
    CurveSetData(curve, bytes.substr(0, length));
}

static const ScriptMember kFunctions[] = {method("SetData", set_data)};

extern const ScriptModule kCurveModule = {
    .name = "Curve", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
