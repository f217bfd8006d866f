#include "objs/animation/tuvo_channel.h"

#include "objs/animation/tuvo_action.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_raise.h"

#include <algorithm>
#include <cmath>

Channel *ChannelNew(Action *action, const char *text, const char *code, int type) {
    Channel *channel = new Channel;
    utils_parse_name_uid(channel, text);
    channel->action = action;
    channel->code = UidMapTranslate(std::string_view(code ? code : "").substr(0, 255));
    channel->type = type;
    return channel;
}

void ChannelFree(Channel *channel) {
    channel->track.hold(nullptr);
    CurveClear(&channel->curve);
    if (channel->handler) {
        HandlerClear(channel->handler);
        RefRetire(channel->handler);
    }
    RefFree(channel);
}

Handler *ChannelGetHandler(Channel *channel) {
    if (!channel->handler) {
        channel->handler = new Handler;
        channel->handler->type = AssetTag(".cha");
        channel->drive->has_handler = true;
    }
    return channel->handler;
}

void ChannelSetName(Channel *channel, const char *name) {
    ListRename(channel, name, channel->action->channels);
}

void channel_set_code(Channel *channel, std::string code) {
    channel->code.swap(code);
    ActionUnbind(channel->action, channel->drive);
}

void ChannelSetCode(Channel *channel, const char *code) {
    if (code) channel_set_code(channel, std::string(std::string_view(code).substr(0, 127)));
}

void ChannelSetTrack(Channel *channel, Track *track) {
    channel->track = track;
    channel->drive->curve = ChannelGetCurve(channel);
}

Curve *ChannelGetCurve(Channel *channel) { return channel->track ? &channel->track->curve : &channel->curve; }

void ChannelRaise(Channel *channel, int event) {
    if (!channel->handler) return;
    EventRaise(channel->handler, event, kThisChannel, [&] {
        app_event.action = channel->action;
        app_event.channel = channel;
    });
}

static void set_clock(ChannelDrive *drive, float time) {
    drive->playback_time = time;
    drive->clock_time = app_run.stats.app_time;
}

bool ChannelPlay(Channel *channel) {
    ChannelDrive *drive = channel->drive;
    if (drive->state == kPlay) return false;
    ProfilerZone zone("ChannelPlay");
    int event = drive->state == kPause ? kOnResume : kOnPlay;
    drive->state = kPlay;
    set_clock(drive, drive->playback_time);
    // Its script may mend what the channel failed at.
    if (channel->handler && HandlerCanDispatchEvent(channel->handler, event)) drive->flags &= ~kChannelFailed;
    ChannelRaise(channel, event);
    return true;
}

bool ChannelPause(Channel *channel) {
    if (channel->drive->state == kPause) return false;
    ProfilerZone zone("ChannelPause");
    channel->drive->state = kPause;
    ChannelRaise(channel, kOnPause);
    return true;
}

bool ChannelStop(Channel *channel) {
    if (channel->drive->state == kStop || channel->drive->state == kRecord) return false;
    ProfilerZone zone("ChannelStop");
    channel->drive->state = kStop;
    ChannelSeek(channel, 0);
    ChannelRaise(channel, kOnStop);
    return true;
}

bool ChannelRecord(Channel *channel) {
    if (AppIsRunning() || !channel->track) return false;
    channel->drive->state = kRecord;
    return true;
}

float ChannelGetDuration(Channel *channel) {
    const Curve *curve = ChannelGetCurve(channel);
    float last = 0;
    for (const Keyframe &keyframe : curve->keyframes) last = std::max(last, keyframe.key.v.x);
    return 1 / curve->speed * last;
}

// In how many places an actuator stands before a time, or up to it: it runs whenever that changes. A
// recursive one stands in every cycle of the curve, of which none begins at the end of a round.
static double count_places(Channel *channel, const ChannelActuator &actuator, double time, bool inclusive,
                           double round_end = INFINITY) {
    const Curve *curve = ChannelGetCurve(channel);
    CycleMode mode = channel->drive->cycle_mode;
    bool repeats = mode == CycleMode::kLoop || mode == CycleMode::kMirror || mode == CycleMode::kExtrapolate;
    double place = actuator.playback_time, period = 0;
    auto count_from = [&](double first) {
        if (!(period > 0)) return double(inclusive ? time >= first : time > first);
        double cycles = (time - first) / period;
        return std::max(0.0, inclusive ? std::floor(cycles) + 1 : std::ceil(cycles));
    };
    if (!(actuator.flags & kActuatorRecursive) || !repeats || curve->keyframes.empty())
        return count_from(place);
    double speed = curve->speed != 0 ? curve->speed : 1, end = curve->keyframes.back().key.v.x / speed;
    double start = mode == CycleMode::kExtrapolate ? 0 : curve->keyframes.front().key.v.x / speed;
    if (time == round_end && place == start) inclusive = false;
    period = mode == CycleMode::kMirror ? 2 * (end - start) : end - start;
    return count_from(place) + (mode == CycleMode::kMirror ? count_from(2 * end - place) : 0);
}

void ChannelSeek(Channel *channel, float time) {
    set_clock(channel->drive, time);
    for (ChannelActuator &actuator : channel->actuators)
        actuator.passings = std::min(actuator.passings, count_places(channel, actuator, time, false));
}

// Scripts that hear of it may change the actuators, or free the channel.
template <class IsDue> static void run_actuators(Channel *channel, bool backwards, IsDue is_due) {
    if (channel->actuators.empty() || !HandlerCanDispatchEvent(channel->handler, kOnActuator)) return;
    ProfilerZone zone("ChannelEvaluateActuators");
    RefHold hold;
    for (size_t passed = 0; channel->drive && passed < channel->actuators.size(); ++passed) {
        size_t i = backwards ? channel->actuators.size() - 1 - passed : passed;
        ChannelActuator &actuator = channel->actuators[i];
        if (!(actuator.flags & kActuatorEnabled) || !is_due(actuator)) continue;
        EventRaise(channel->handler, kOnActuator, kThisChannel, [&] {
            app_event.action = channel->action;
            app_event.channel = channel;
            app_event.actuator_index = int32_t(i);
        });
    }
}

// The channel's own clock runs them as soon as it reaches them, also those that it went past unheard.
static void reach_actuators(Channel *channel) {
    float time = float(channel->drive->playback_time);
    run_actuators(channel, false, [&](ChannelActuator &actuator) {
        double passings = count_places(channel, actuator, time, true);
        double before = std::exchange(actuator.passings, passings);
        if (!(actuator.flags & kActuatorRecursive)) actuator.passings = std::max(passings, before);
        return passings > before;
    });
}

void ChannelEvaluateActuators(Channel *channel, const Played &played) {
    const Round &before = played.before, &now = played.now;
    bool ascends = played.end >= played.start, same = now.number == before.number;
    bool forwards = same ? now.time >= before.time : (now.number > before.number) == ascends;
    for (bool ended : {true, false}) { // first those of a round that has ended
        run_actuators(channel, !forwards, [&](const ChannelActuator &actuator) {
            double place = actuator.playback_time;
            if ((forwards ? place > now.time : place < now.time) != ended) return false;
            auto count = [&](double time, bool inclusive) {
                return count_places(channel, actuator, time, inclusive, played.end);
            };
            double in_each = count(played.end, ascends) - count(played.start, !ascends);
            double passed = count(now.time, forwards) - count(before.time, forwards != played.begins);
            return passed + (now.number - before.number) * in_each != 0;
        });
    }
}

// Keeps the time between the first key and the last. False once the channel has arrived there.
static bool stand_by(ChannelDrive *drive, const Curve *curve, double time_before) {
    float first = curve->keyframes.front().key.v.x, last = curve->keyframes.back().key.v.x;
    double speed = curve->speed, time = speed * drive->playback_time;
    if (curve->keyframes.size() == 1 || speed == 0 || !(time < first || time > last)) return true;
    drive->playback_time = std::max(first / speed, std::min(last / speed, drive->playback_time));
    return drive->flags & kChannelContinuous || drive->playback_time != time_before;
}

// What repeats does so backwards, too: before its first round comes another one. There it has passed all
// actuators already, and those that run once don't do so again.
static void go_round(ChannelDrive *drive, const Curve &curve) {
    bool mirrors = drive->cycle_mode == CycleMode::kMirror;
    if (!mirrors && drive->cycle_mode != CycleMode::kLoop) return;
    double start = curve.keyframes.front().key.v.x / curve.speed;
    double period = (curve.keyframes.back().key.v.x / curve.speed - start) * (mirrors ? 2 : 1);
    if (!(period > 0) || !(drive->playback_time < start)) return;
    drive->playback_time += std::ceil((start - drive->playback_time) / period) * period;
    for (ChannelActuator &actuator : drive->channel->actuators) {
        double least = actuator.flags & kActuatorRecursive ? 0 : actuator.passings;
        double passings = count_places(drive->channel, actuator, float(drive->playback_time), true);
        actuator.passings = std::max(least, passings);
    }
}

static void pass_time(ChannelDrive *drive, const Curve &curve, double seconds) {
    bool has_begun = drive->playback_time >= 0;
    drive->playback_time += curve.flags & kCurveReverse ? -seconds : seconds;
    if (curve.flags & kCurveReverse) go_round(drive, curve);
    if (AppWasPutBack(seconds) && has_begun && drive->playback_time < 0) ChannelSeek(drive->channel, 0);
}

bool ChannelUpdate(ChannelDrive *drive) {
    ProfilerZone zone("ChannelUpdate");
    const Curve *curve = drive->curve;
    if (!curve) curve = drive->curve = &drive->channel->curve;
    if (curve->keyframes.empty()) return false;
    double now = app_run.stats.app_time, passed = now - std::exchange(drive->clock_time, now);
    double time_before = drive->playback_time;
    float value_before = drive->value;
    if (!(curve->flags & kCurveManual)) pass_time(drive, *curve, passed);
    if (drive->cycle_mode == CycleMode::kStandBy && !stand_by(drive, curve, time_before)) return false;

    drive->value =
        CurveEvaluate(curve, drive->playback_time, drive->cycle_mode, drive->flags & kChannelNormalize);
    bool has_changed = drive->flags & kChannelContinuous || drive->value != value_before;
    if (drive->has_handler) reach_actuators(drive->channel);
    return has_changed;
}

void ChannelAddActuator(Channel *channel, float time, bool enabled, bool recursive) {
    if (channel->actuators.size() == 255) {
        LogPrint("The channel \"%s\" has 255 actuators, as many as fit.\n", channel->name);
        return;
    }
    uint32_t flags = (enabled ? kActuatorEnabled : 0u) | (recursive ? kActuatorRecursive : 0u);
    channel->actuators.push_back({time, flags});
}

static bool is_near(const ChannelActuator &actuator, float time, float tolerance) {
    return tolerance >= std::fabs(actuator.playback_time - time);
}

bool ChannelRemoveActuator(Channel *channel, float time, float tolerance) {
    std::vector<ChannelActuator> &actuators = channel->actuators;
    if (time < 0) actuators.clear();
    for (ChannelActuator &actuator : actuators) {
        if (!is_near(actuator, time, tolerance)) continue;
        actuator = actuators.back();
        actuators.pop_back();
        return true;
    }
    return false;
}

int ChannelHaveActuator(Channel *channel, float time, float tolerance) {
    int i = int(channel->actuators.size()) - 1;
    while (i >= 0 && !is_near(channel->actuators[size_t(i)], time, std::fabs(tolerance))) --i;
    return i;
}

void ChannelSortActuators(Channel *channel) {
    std::ranges::sort(channel->actuators, {}, &ChannelActuator::playback_time);
}

static void write_actuators(const Channel &channel, LuaText *text) {
    for (const ChannelActuator &actuator : channel.actuators) {
        LuaTextPrint(text, "cha:AddActuator(%f,%b,%b)\n", actuator.playback_time,
                     bool(actuator.flags & kActuatorEnabled), bool(actuator.flags & kActuatorRecursive));
    }
}

void ChannelWriteLua(const Channel *channel, LuaText *text) {
    ScriptSave(text, "cha", channel);
    write_actuators(*channel, text);
    if (!channel->curve.keyframes.empty()) {
        LuaTextLocal(text, "crv", "cha.curve");
        CurveWriteLua(&channel->curve, text);
    }
    if (uint32_t uid = channel->track.uid()) LuaTextPrint(text, "cha:SetTrack(Lib:GetTrack(%u))\n", uid);
    if (channel->handler) HandlerWriteLuaOf(*channel->handler, "cha", text);
}
