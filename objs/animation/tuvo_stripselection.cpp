// What editors do with the selected strips of a group: they move, stay longer than nothing, and mind their
// neighbours.
#include "objs/animation/tuvo_stripgroup.h"

#include <algorithm>
#include <cmath>

using Strips = List<Strip, uint16_t>;

static bool has_start(const Strip &strip) { return strip.state & fStartTimeSelected; }
static bool has_end(const Strip &strip) { return strip.state & fEndTimeSelected; }
static bool is_selected(const Strip &strip) { return strip.state & fRangeSelected; }

static Strip *before(const Strips &strips, size_t index) { return index > 0 ? strips[index - 1] : nullptr; }
static Strip *after(const Strips &strips, size_t index) {
    return index + 1 < strips.count ? strips[index + 1] : nullptr;
}

bool StripGroupIsSelected(StripGroup *group) {
    return !(group->flags & kStripGroupLocked) &&
           std::ranges::any_of(group->strips, [](const Strip *strip) { return strip->state != 0; });
}

uint16_t StripGroupIsRangeSelected(StripGroup *group) {
    if (group->flags & kStripGroupLocked) return 0;
    return uint16_t(std::ranges::count(group->strips, int32_t(fRangeSelected), &Strip::state));
}

void StripGroupShiftSelection(StripGroup *group, float offset) {
    bool shifts = false;
    for (Strip *strip : group->strips) {
        shifts |= strip->state == fRangeSelected;
        if (!shifts) continue;
        strip->start_time += offset;
        strip->end_time += offset;
    }
}

// Moving and asking whether that can be differ in little: the least length, and what has no length of its own
// moves as a whole.
struct StripMoving {
    const StripGroup &group;
    const StripMove &move;
    bool is_test;

    bool takes_part(const Strip &strip) const {
        if (!is_selected(strip) || is_test) return is_selected(strip);
        const auto *trigger = StripGetData<StripTrigger>(&strip);
        bool is_whole =
            group.data.type == kSubSequence || (trigger && !(trigger->flags & kTriggerContinuous));
        return !is_whole || (strip.state != fStartTimeSelected && strip.state != fEndTimeSelected);
    }
    bool is_attached(const Strip *neighbour, float gap) const {
        if (!neighbour || is_selected(*neighbour)) return false;
        return move.drag_neighbours || (move.snap_neighbours && std::fabs(gap) < move.threshold);
    }
    bool is_before_attached(const Strip &strip, const Strip *neighbour) const {
        return has_start(strip) && neighbour &&
               is_attached(neighbour, neighbour->end_time - strip.start_time);
    }
    bool is_after_attached(const Strip &strip, const Strip *neighbour) const {
        return has_end(strip) && neighbour && is_attached(neighbour, neighbour->start_time - strip.end_time);
    }
};

static void keep_length(const StripMoving &moving, const Strip &strip, float *offset) {
    float a = moving.move.offset, least = moving.is_test ? 1 / 60.0f : moving.move.threshold;
    auto exceeds = [&](float x, float y) { return x > y || (moving.is_test && x == y); };
    float length = strip.end_time - strip.start_time;
    if (has_start(strip) && !has_end(strip) && exceeds(strip.start_time + a, strip.end_time - least))
        *offset = length - least;
    if (has_end(strip) && !has_start(strip) && exceeds(strip.start_time + least, strip.end_time + a))
        *offset = least - length;
}

// The nearest neighbours whose facing ends stay.
static void keep_clear(const StripMoving &moving, size_t index, float *offset) {
    const Strips &strips = moving.group.strips;
    const Strip &strip = *strips[index];
    float a = moving.move.offset;
    size_t left = index, right = index + 1;
    while (left > 0 && has_end(*strips[left - 1])) --left;
    while (right < strips.count && has_start(*strips[right])) ++right;
    if (left > 0 && a < 0 && has_start(strip) && strips[index - 1]->end_time <= strip.start_time &&
        strips[left - 1]->end_time > strip.start_time + a)
        *offset = strips[left - 1]->end_time - strip.start_time;
    if (right < strips.count && a > 0 && has_end(strip) && strip.end_time <= strips[index + 1]->start_time &&
        strip.end_time + a > strips[right]->start_time)
        *offset = std::fabs(strips[right]->start_time - strip.end_time);
}

// What follows keeps a length, too.
static void keep_followers(const StripMoving &moving, size_t index, float *offset) {
    const Strips &strips = moving.group.strips;
    float a = moving.move.offset, least = moving.move.threshold;
    const Strip *left = before(strips, index), *right = after(strips, index);
    if (moving.is_before_attached(*strips[index], left) && left->start_time + least > left->end_time + a)
        *offset = left->start_time - left->end_time + least;
    if (moving.is_after_attached(*strips[index], right) && right->start_time + a > right->end_time - least)
        *offset = right->end_time - right->start_time - least;
}

// The rule that applies last wins.
static float get_offset(const StripMoving &moving) {
    const Strips &strips = moving.group.strips;
    float offset = moving.move.offset;
    for (size_t i = strips.count; i-- > 0;) {
        if (!moving.takes_part(*strips[i])) continue;
        keep_length(moving, *strips[i], &offset);
        if (moving.move.clamp_neighbours) keep_clear(moving, i, &offset);
    }
    for (size_t i = strips.count; i-- > 0;) {
        if (moving.takes_part(*strips[i])) keep_followers(moving, i, &offset);
    }
    return offset;
}

bool StripGroupCanTransform(const StripGroup &group, const StripMove &move) {
    return get_offset({group, move, true}) != 0;
}

void StripGroupTransformSelection(StripGroup *group, const StripMove &move) {
    StripMoving moving = {*group, move, false};
    float offset = get_offset(moving);
    for (size_t i = 0; i < group->strips.count; ++i) {
        Strip *strip = group->strips[i], *left = before(group->strips, i), *right = after(group->strips, i);
        if (!moving.takes_part(*strip)) continue;
        bool moves_left = moving.is_before_attached(*strip, left);
        if (has_start(*strip)) strip->start_time += offset;
        if (moves_left) left->end_time = move.snap_neighbours ? strip->start_time : left->end_time + offset;
        bool moves_right = moving.is_after_attached(*strip, right);
        if (has_end(*strip)) strip->end_time += offset;
        if (moves_right)
            right->start_time = move.snap_neighbours ? strip->end_time : right->start_time + offset;
        if (strip->start_time > strip->end_time) std::swap(strip->start_time, strip->end_time);
    }
}

static float get_half(const Strip &strip) { return (strip.end_time - strip.start_time) * 0.5f; }
static float limit(float blend, float half) { return blend < 0 ? 0 : std::min(half, blend); }

// Both sides of an overlap blend over it.
static void blend_overlap(Strip *left, Strip *right, const Strip *selected) {
    if (!left || !right || !(left->end_time > right->start_time)) return;
    float overlap = left->end_time - right->start_time;
    if (left->auto_blend) left->blend_out = left == selected ? overlap : limit(overlap, get_half(*left));
    if (right->auto_blend) right->blend_in = right == selected ? overlap : limit(overlap, get_half(*right));
}

void StripGroupAutoBlendSelection(StripGroup *group) {
    for (size_t i = 0; i < group->strips.count; ++i) {
        Strip *strip = group->strips[i];
        if (!is_selected(*strip)) continue;
        blend_overlap(before(group->strips, i), strip, strip);
        blend_overlap(strip, after(group->strips, i), strip);
        strip->blend_in = limit(strip->blend_in, get_half(*strip));
        strip->blend_out = limit(strip->blend_out, get_half(*strip));
    }
}
