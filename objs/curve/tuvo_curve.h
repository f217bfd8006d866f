// A number over time, given by keys: what channels play, and the shape of whatever else a game maker draws as
// a line. Curves lie inside the records that use them.
//
// The keys lie in one array, ascending by time once they are sorted; evaluation counts on that. References to
// a key follow it when the array changes, pointers don't.
#pragma once

#include "objs/base/tuvo_asset.h"

#include <string_view>
#include <vector>

enum class InterpolationType : int32_t {
    kConstant, // also what any other number means
    kLerp,
    kCosine,
    kBend,
    kParametric,
    kCubic,
    kBezier,
    kCatmull,
    kHermite,
};

// What a key's handle does when the other one is moved.
enum class HandleType : int32_t {
    kSmooth,  // becomes its mirror image
    kAligned, // turns opposite to it, and keeps its length
    kFree,
    kAuto, // both are computed when the keys are sorted
};

// What an editor has selected.
enum KeyframeState : int32_t {
    fNoSelection = 0,
    fKeySelected = 1,
    fLeftHandleSelected = 2,
    fRightHandleSelected = 4,
};

// What follows the last key. For any other number that is 0, and before the first key its segment goes on.
enum class CycleMode : int32_t {
    kHold,
    kLoop,
    kMirror,      // every other cycle backwards, segment by segment
    kExtrapolate, // repeats the time from 0 to the last key, each cycle higher by the last key's value
    kStandBy,     // as kHold; a channel stops there, and comes back at once when it is reversed
};

// Saved text holds its bytes.
struct Keyframe {
    uint32_t uid = 0;
    InterpolationType interpolation_type = {}; // of the segment that starts here
    HandleType handle_type = {};
    bez3 key; // x is a time, y a value
    float tension = 0, bias = 0;
    int32_t state = fNoSelection;
};
static_assert(sizeof(Keyframe) == 48);

enum CurveFlag : uint32_t {
    kCurveVisible = 1,
    kCurveReverse = 2,   // the channel's clock runs backwards
    kCurveNormalize = 4, // how the curve was baked last
    kCurveManual = 8,    // the channel's clock stands still unless it is sought
};

struct Curve {
    std::vector<Keyframe> keyframes;
    float speed = 1; // of the time that evaluation is asked for; keys' own times don't know it
    AssetUse<struct Texture> texture; // to bake into
    uint32_t flags;
    uint32_t revision = 0;       // counts the changes that come through functions
    mutable uint32_t recent = 1; // end of the segment that was evaluated last, where the next search begins

    explicit Curve(uint32_t initial_flags = kCurveManual) : flags(initial_flags) {}
    ~Curve();
    Curve(const Curve &) = delete;
    Curve &operator=(const Curve &) = delete;
};

void CurveClear(Curve *curve); // can be filled again

// Gives its index. Keys are added in the order of their times, or sorted afterwards.
uint32_t CurveAddKeyframe(Curve *curve, uint32_t uid, InterpolationType interpolation, HandleType handle,
                          bez3 key, float tension, float bias, int32_t state);
int64_t CurveGetKeyframeIndex(const Curve *curve, const Keyframe *keyframe); // -1 when absent
bool CurveRemoveKeyframe(Curve *curve, Keyframe *keyframe);                  // null removes all
void CurveSortKeyframes(Curve *curve); // shapes kAuto, too: by kBezier the curve is round then
// Replaces the keys by those that the bytes hold; what is less than a whole key at the end doesn't count.
void CurveSetData(Curve *curve, std::string_view bytes);

float CurveEvaluate(const Curve *curve, double time, CycleMode mode, bool normalize);
int32_t CurveEvaluateKeyframe(const Curve *curve, float time, CycleMode mode); // that starts the segment
float CurveGetCycleTime(const Curve *curve, float time, CycleMode mode);

// Over the keys' own times.
float CurveGetStartTime(const Curve *curve); // 0, like the end, of less than two keys
float CurveGetEndTime(const Curve *curve);
float CurveGetDuration(const Curve *curve); // -2e9 without keys
float CurveGetMin(const Curve *curve, uint16_t samples);
float CurveGetMax(const Curve *curve, uint16_t samples);

// What editors do. A handle has moved: the other one follows.
bool CurveAdjustKeyframeHandleLeft(Curve *curve, uint32_t index);
bool CurveAdjustKeyframeHandleRight(Curve *curve, uint32_t index);
bool CurveShiftSelection(Curve *curve, const mat4 &matrix); // and all that follows the first selected key
bool CurveTransformSelection(Curve *curve, const mat4 &matrix);
void CurveMirrorX(Curve *curve);
void CurveMirrorY(Curve *curve);
float CurveCleanup(Curve *curve, bool by_value, float threshold); // gives the part that was removed

// Baking: the texture becomes one row of samples. Defined with the textures.
bool CurveSetTexture(Curve *curve, Texture *texture);
bool CurveToTexture(Curve *curve, bool normalize);

void CurveWriteLua(const Curve *curve, LuaText *text); // for the variable "crv"
