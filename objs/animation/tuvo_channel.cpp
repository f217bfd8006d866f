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

// Where a playback time lies in the curve's cycles, in the channel's own seconds.
struct ChannelCycle {
    ChannelCycle(const Curve *curve, float time, CycleMode mode) : mirrored(mode == CycleMode::kMirror) {
        float speed = curve->speed != 0 ? curve->speed : 1;
        place = CurveGetCycleTime(curve, time, mode) / speed;
        first = mode == CycleMode::kExtrapolate ? 0 : CurveGetStartTime(curve) / speed;
        length = CurveGetEndTime(curve) / speed - first;
        start = time - place;
        is_backwards = mirrored && std::fmod(std::trunc((time - first) / length), 2.0f) != 0;
    }
    float place_of(float playback_time, bool backwards) const {
        return backwards ? first * 2 + length - playback_time : playback_time;
    }

    bool mirrored, is_backwards;
    float start, place;  // of this cycle; how far the time is in it
    float first, length; // of each: where it begins, and how long it is
};

static bool repeats(const Channel *channel, const ChannelActuator &actuator, const Curve *curve) {
    CycleMode mode = channel->drive->cycle_mode;
    return actuator.flags & kActuatorRecursive && curve->keyframes.size() > 1 &&
           (mode == CycleMode::kLoop || mode == CycleMode::kMirror || mode == CycleMode::kExtrapolate);
}

// When a cycle reaches the actuator next, if that isn't before the given place in this one.
static float next_time(const ChannelActuator &actuator, const ChannelCycle &cycle, float earliest) {
    float place = cycle.place_of(actuator.playback_time, cycle.is_backwards);
    if (place >= earliest) return cycle.start + place;
    bool turns_back = cycle.mirrored && !cycle.is_backwards;
    return cycle.start + cycle.length + cycle.place_of(actuator.playback_time, turns_back);
}

void ChannelSeek(Channel *channel, float time) {
    set_clock(channel->drive, time);
    const Curve *curve = ChannelGetCurve(channel);
    for (ChannelActuator &actuator : channel->actuators) {
        if (!(actuator.next_time >= time)) continue;
        actuator.flags &= ~kActuatorFired;
        if (!repeats(channel, actuator, curve)) continue;
        ChannelCycle cycle(curve, time, channel->drive->cycle_mode);
        actuator.next_time = next_time(actuator, cycle, cycle.place);
    }
}

void ChannelEvaluateActuators(Channel *channel, const Curve *curve, float time, bool backwards) {
    if (channel->actuators.empty() || !HandlerCanDispatchEvent(channel->handler, kOnActuator)) return;
    ProfilerZone zone("ChannelEvaluateActuators");
    RefHold hold;
    for (size_t i = 0; channel->drive && i < channel->actuators.size(); ++i) {
        ChannelActuator &actuator = channel->actuators[i];
        if ((actuator.flags & (kActuatorEnabled | kActuatorFired)) != kActuatorEnabled) continue;
        if (!(backwards ? time <= actuator.next_time : time >= actuator.next_time)) continue;
        if (!backwards && repeats(channel, actuator, curve)) {
            // Rounding may put the time just before the actuator that it has reached.
            ChannelCycle cycle(curve, time, channel->drive->cycle_mode);
            actuator.next_time = next_time(actuator, cycle, cycle.place + (1 + time) * 1e-6f);
        } else {
            actuator.flags |= kActuatorFired;
        }
        EventRaise(channel->handler, kOnActuator, kThisChannel, [&] {
            app_event.action = channel->action;
            app_event.channel = channel;
            app_event.actuator_index = int32_t(i);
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

// A game may put the App's clock back. What began later then begins anew rather than wait for that time.
// Where time runs backwards instead, or a tool goes through it while the App stands, everything is found
// where it was.
static bool is_put_back(double seconds) {
    return seconds < 0 && AppIsRunning() && app_run.stats.delta_time >= 0;
}

static void pass_time(ChannelDrive *drive, const Curve &curve, double seconds) {
    bool has_begun = drive->playback_time >= 0;
    drive->playback_time += curve.flags & kCurveReverse ? -seconds : seconds;
    if (is_put_back(seconds) && has_begun && drive->playback_time < 0) drive->playback_time = 0;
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
    if (drive->has_handler) ChannelEvaluateActuators(drive->channel, curve, drive->playback_time);
    return has_changed;
}

void ChannelAddActuator(Channel *channel, float time, bool enabled, bool recursive) {
    if (channel->actuators.size() == 255) {
        LogPrint("The channel \"%s\" has 255 actuators, as many as fit.\n", channel->name);
        return;
    }
    uint32_t flags = (enabled ? kActuatorEnabled : 0u) | (recursive ? kActuatorRecursive : 0u);
    channel->actuators.push_back({time, time, flags});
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
