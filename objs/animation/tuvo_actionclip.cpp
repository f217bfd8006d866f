#include "objs/animation/tuvo_actionclip.h"

#include "objs/animation/tuvo_actionlayer.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"

#include <algorithm>
#include <cmath>

static bool is_blend(const ActionClip &clip) { return clip.type >= kBlend1d && clip.type <= kBlendFree; }

ActionClip *ActionClipNew(ActionLayer *layer, const char *text, int type) {
    ActionClip *clip = new ActionClip;
    utils_parse_name_uid(clip, text);
    clip->actionlayer = layer;
    clip->type = type;
    clip->motions.resize(type == kSingle);
    return clip;
}

void ActionClipFree(ActionClip *clip) { RefFree(clip); }

void ActionClipSetName(ActionClip *clip, const char *name) {
    ListRename(clip, name, clip->actionlayer->actionclips);
}

int ActionClipAddMotion(ActionClip *clip) {
    size_t count = clip->motions.size();
    if (!is_blend(*clip) || count == UINT8_MAX) return -1;
    clip->motions.emplace_back();
    return int(count);
}

bool ActionClipRemoveMotion(ActionClip *clip, int index) {
    if (!is_blend(*clip)) return clip->type != kSingle;
    std::vector<Motion> *motions = &clip->motions;
    if (index < 0) {
        motions->clear();
        return true;
    }
    if (size_t(index) >= motions->size()) return false;
    motions->erase(motions->begin() + index);
    return true;
}

// Whatever is edited is tried again.
static Motion *edit_motion(ActionClip *clip, ClipType type, size_t index, const char *action, float speed) {
    if (clip->type != type || index >= clip->motions.size()) return nullptr;
    clip->flags &= ~kClipFailed;
    Motion *motion = &clip->motions[index];
    utils_copy_text(motion->action, action ? action : "");
    motion->speed = speed;
    return motion;
}

bool ActionClipSetMotion(ActionClip *clip, const char *action, float speed) {
    return edit_motion(clip, kSingle, 0, action, speed);
}

bool ActionClipSetMotion1d(ActionClip *clip, uint8_t index, float threshold, const char *action,
                           float speed) {
    Motion *motion = edit_motion(clip, kBlend1d, index, action, speed);
    if (motion) motion->place.x = threshold;
    return motion;
}

bool ActionClipSetMotion2d(ActionClip *clip, uint8_t index, float x, float y, const char *action,
                           float speed) {
    Motion *motion = edit_motion(clip, kBlend2d, index, action, speed);
    if (motion) motion->place = {x, y};
    return motion;
}

bool ActionClipSetMotionFree(ActionClip *clip, uint8_t index, uint32_t variable, const char *action,
                             float speed) {
    Motion *motion = edit_motion(clip, kBlendFree, index, action, speed);
    if (motion) motion->variable = {variable};
    return motion;
}

bool ActionClipSetVariableMotion1d(ActionClip *clip, uint32_t variable) {
    if (clip->type != kBlend1d) return false;
    clip->flags &= ~kClipFailed;
    clip->variable_x = {variable};
    return true;
}

bool ActionClipSetVariableMotion2d(ActionClip *clip, uint32_t x, uint32_t y, int mode) {
    if (clip->type != kBlend2d) return false;
    clip->flags &= ~kClipFailed;
    clip->variable_x = {x};
    clip->variable_y = {y};
    clip->mode_2d = mode;
    return true;
}

bool ActionClipSetExitState(ActionClip *clip, int strategy, uint32_t target) {
    if (clip->type != kExitState) return false;
    clip->exit_strategy = strategy;
    clip->exit_target = target;
    return true;
}

bool ActionClipSortMotions(ActionClip *clip) {
    if (clip->type != kBlend1d && clip->type != kBlend2d) return false;
    std::ranges::stable_sort(clip->motions, {}, [&](const Motion &motion) {
        return clip->type == kBlend1d ? motion.place.x : VecMagnitude(motion.place);
    });
    return true;
}

// The weights

// By the last motion that the value has reached, and the one after it.
bool ActionClipEvaluateMotion1dWeights(ActionClip *clip, float value) {
    if (clip->type != kBlend1d) return false;
    std::vector<Motion> &motions = clip->motions;
    if (motions.empty()) return true;
    size_t reached = motions.size();
    for (Motion &motion : motions) motion.weight = 0;
    while (reached > 0 && !(value >= motions[reached - 1].place.x)) --reached;
    if (reached == 0 || reached == motions.size()) {
        motions[reached ? reached - 1 : 0].weight = 1;
        return true;
    }
    Motion *from = &motions[reached - 1], *to = from + 1;
    to->weight = (value - from->place.x) / (to->place.x - from->place.x);
    from->weight = 1 - to->weight;
    return true;
}

static constexpr float kBandMargin = 0.001f;

// How far a point lies from one motion towards another: 1 at the first, 0 at the second.
static float cartesian_band(vec2 point, vec2 from, vec2 to) {
    return 1 - VecDot(point - from, to - from) / (VecSquaredLength(to - from) + kBandMargin);
}

// The origin lies in no direction.
static float angle_between(vec2 a, vec2 b) {
    float across = a.x * b.y - a.y * b.x, along = VecDot(a, b);
    return across != 0 || along != 0 ? std::atan2(across, along) : 0;
}

static float polar_band(vec2 point, vec2 from, vec2 to) {
    float length = VecMagnitude(from);
    float mean = 0.5f * (length + VecMagnitude(to)) + kBandMargin;
    vec2 way = {2 * angle_between(from, point), 2 * (VecMagnitude(point) - length) / mean};
    vec2 whole = {2 * angle_between(from, to), 2 * (VecMagnitude(to) - length) / mean};
    return 1 - VecDot(way, whole) / (VecSquaredLength(whole) + kBandMargin);
}

bool ActionClipEvaluateMotion2dWeights(ActionClip *clip, vec2 value) {
    if (clip->type != kBlend2d) return false;
    std::vector<Motion> &motions = clip->motions;
    if (motions.empty()) return true;
    auto band = clip->mode_2d ? polar_band : cartesian_band;
    float sum = 0;
    for (Motion &motion : motions) {
        motion.weight = 1;
        for (const Motion &other : motions) {
            if (&other == &motion) continue;
            motion.weight =
                std::min(motion.weight, MathClamp(band(value, motion.place, other.place), 0.0f, 1.0f));
        }
        sum += motion.weight;
    }
    if (sum > 0) {
        for (Motion &motion : motions) motion.weight /= sum;
        return true;
    }
    for (Motion &motion : motions) motion.weight = 0;
    std::ranges::min_element(motions, {}, [&](const Motion &motion) {
        return VecSquaredLength(motion.place - value);
    })->weight = 1;
    return true;
}

float ActionClipGetMotion2dWeightAt(ActionClip *clip, uint8_t index) {
    return clip->type == kBlend2d && index < clip->motions.size() ? clip->motions[index].weight : -1;
}

// The text

static void write_motion(const ActionClip &clip, size_t index, LuaText *text) {
    const Motion &motion = clip.motions[index];
    if (clip.type == kSingle) {
        LuaTextPrint(text, "acc:SetMotion(%q,%f)\n", motion.action, motion.speed);
        return;
    }
    LuaTextPrint(text, "acc:AddMotion()\n");
    if (clip.type == kBlend1d) {
        LuaTextPrint(text, "acc:SetMotion1d(%u,%f,%q,%f)\n", index, motion.place.x, motion.action,
                     motion.speed);
    } else if (clip.type == kBlend2d) {
        LuaTextPrint(text, "acc:SetMotion2d(%u,%f,%f,%q,%f)\n", index, motion.place.x, motion.place.y,
                     motion.action, motion.speed);
    } else {
        LuaTextPrint(text, "acc:SetMotionFree(%u,%u,%q,%f)\n", index, motion.variable.uid, motion.action,
                     motion.speed);
    }
}

void ActionClipWriteLua(const ActionClip &clip, LuaText *text) {
    LuaTextMembers(text, "acc", {{"flags", clip.flags}});
    if (clip.type == kBlend1d && clip.variable_x.uid)
        LuaTextPrint(text, "acc:SetVariableMotion1d(%u)\n", clip.variable_x.uid);
    if (clip.type == kBlend2d && (clip.variable_x.uid || clip.variable_y.uid || clip.mode_2d)) {
        LuaTextPrint(text, "acc:SetVariableMotion2d(%u,%u,%d)\n", clip.variable_x.uid, clip.variable_y.uid,
                     clip.mode_2d);
    }
    for (size_t i = 0; i < clip.motions.size(); ++i) write_motion(clip, i, text);
    if (clip.type == kExitState)
        LuaTextPrint(text, "acc:SetExitState(%d,%u)\n", clip.exit_strategy, clip.exit_target);
    LuaTextPrint(text, "--{{\nacc.location=%v\n--}}\n", clip.location);
}
