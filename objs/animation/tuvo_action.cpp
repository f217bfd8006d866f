#include "objs/animation/tuvo_action.h"

#include "objs/animation/tuvo_anm.h"
#include "objs/animation/tuvo_channelpath.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_object.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"

#include <algorithm>

Action *ActionNew(Animation *animation, const char *text) {
    Action *action = new Action;
    utils_parse_name_uid(action, text);
    action->animation = animation;
    action->handler.type = AssetTag(".act");
    return action;
}

void ActionFree(Action *action) {
    ActionRemoveChannel(action, nullptr);
    HandlerClear(&action->handler);
    action->armature.hold(nullptr);
    RefFree(action);
}

void ActionSetName(Action *action, const char *name) { ListRename(action, name, action->animation->actions); }

// The drives from the first one on lay elsewhere before.
static void place_drives(Action *action, size_t first, const ChannelDrive *before) {
    std::span<ChannelDrive> moved = std::span(action->drives).subspan(first);
    RefMove(before, moved.size_bytes(), moved.data());
    for (ChannelDrive &drive : moved) drive.channel->drive = &drive;
}

Channel *ActionAddChannel(Action *action, const char *text, const char *code, int type) {
    Channel *channel = ChannelNew(action, text, code, type);
    if (!ListAdd(&action->channels, channel)) {
        ChannelFree(channel);
        return nullptr;
    }
    std::vector<ChannelDrive> &drives = action->drives;
    if (drives.size() == drives.capacity()) {
        const ChannelDrive *before = drives.data();
        drives.reserve(drives.size() * 2 + 1);
        place_drives(action, 0, before);
    }
    channel->drive = &drives.emplace_back(ChannelDrive{channel, &channel->curve});
    action->flags &= ~kActionBuilt;
    ++anm.revision;
    return channel;
}

static void free_channel(Channel *channel) {
    Action *action = channel->action;
    ChannelDrive *drive = std::exchange(channel->drive, nullptr);
    LvmInvalidate(drive);
    channel_release_assignment(drive);
    size_t place = size_t(drive - action->drives.data());
    action->drives.erase(action->drives.begin() + ptrdiff_t(place));
    place_drives(action, place, drive + 1);
    ++anm.revision;
    ChannelFree(channel);
}

bool ActionRemoveChannel(Action *action, Channel *channel) {
    return ListFree(&action->channels, channel, free_channel);
}

bool ActionSwapChannels(Action *action, uint16_t a, uint16_t b) {
    List<Channel, uint16_t> &channels = action->channels;
    if (a >= channels.count || b >= channels.count) return false;
    ChannelDrive *drives = action->drives.data(), other = drives[a];
    std::swap(channels.items[a], channels.items[b]);
    std::swap(drives[a], drives[b]);
    RefMove(&drives[a], sizeof other, &other);
    RefMove(&drives[b], sizeof other, &drives[a]);
    RefMove(&other, sizeof other, &drives[b]);
    for (uint16_t i : {a, b}) channels[i]->drive = &drives[i];
    ++anm.revision;
    return true;
}

int ActionCleanup(Action *action) {
    int removed = 0;
    for (size_t i = action->channels.count; i-- > 0;) {
        Channel *channel = action->channels[i];
        if (!(channel->drive->flags & kChannelFailed) && !ChannelGetCurve(channel)->keyframes.empty())
            continue;
        ActionRemoveChannel(action, channel);
        ++removed;
    }
    return removed;
}

void ActionRaise(Action *action, int event) {
    EventRaise(&action->handler, event, kThisAction, [&] { app_event.action = action; });
}

// Whoever sets the state of an action that rests out of view decides what becomes of it.
static bool change_state(Action *action, int state) {
    action->flags &= ~kActionCulled;
    return std::exchange(action->state, state) != state;
}

bool ActionPlay(Action *action) {
    int event = action->state == kPause ? kOnResume : kOnPlay;
    if (!change_state(action, kPlay)) return false;
    ProfilerZone zone("ActionPlay");
    RefHold hold;
    ActionRaise(action, event);
    for (ChannelDrive &drive : action->drives) drive.clock_time = app_run.stats.app_time;
    return true;
}

bool ActionPause(Action *action) {
    if (!change_state(action, kPause)) return false;
    ProfilerZone zone("ActionPause");
    ActionRaise(action, kOnPause);
    return true;
}

bool ActionStop(Action *action) {
    if (!change_state(action, kStop)) return false;
    ProfilerZone zone("ActionStop");
    for (Channel *channel : action->channels) ChannelSeek(channel, 0);
    ActionRaise(action, kOnStop);
    return true;
}

void ActionSetState(Action *action, int state) {
    if (state == kStop) ActionStop(action);
    if (state == kPlay) ActionPlay(action);
    if (state == kPause) ActionPause(action);
}

bool ActionSeek(Action *action, float time) {
    for (Channel *channel : action->channels) {
        if (channel->drive->state == kPlay) ChannelSeek(channel, time);
    }
    return action->channels.count;
}

void ActionSetSpeed(Action *action, float speed) {
    for (Channel *channel : action->channels) {
        ChannelGetCurve(channel)->speed = speed;
        channel->drive->playback_time *= speed;
    }
}

void ActionSetReverse(Action *action, bool reverse) {
    for (Channel *channel : action->channels) {
        uint32_t *flags = &ChannelGetCurve(channel)->flags;
        *flags = reverse ? *flags | kCurveReverse : *flags & ~kCurveReverse;
    }
}

float ActionGetDuration(Action *action) {
    float duration = 0;
    for (Channel *channel : action->channels) duration = std::max(duration, ChannelGetDuration(channel));
    return duration;
}

bool ActionSetArmature(Action *action, Armature *armature) {
    const auto *mesh = ObjectGetData<SkeletalMesh>(action->animation->object);
    bool fits = armature && mesh && armature->skeleton == mesh->skeleton;
    action->armature = fits ? armature : nullptr;
    return fits;
}

void ActionUnbind(Action *action, ChannelDrive *drive) {
    channel_release_assignment(drive);
    drive->flags &= ~(kChannelBound | kChannelFailed);
    action->flags &= ~kActionBuilt;
}

static void unbind_all(Action *action) {
    action->flags &= ~kActionBuilt;
    for (ChannelDrive &drive : action->drives) ActionUnbind(action, &drive);
}

void ActionSetBuild(Action *action, bool build) {
    action->flags = build ? action->flags | kActionBuild : action->flags & ~kActionBuild;
    unbind_all(action);
}

// The paths are assigned what they hold, which is no reason to make a matrix anew.
bool ActionBuild(Action *action) {
    bool complete = true;
    AnmProcessQueue();
    TransformPass pass;
    ListWalk walk(&action->channels);
    while (Channel *channel = walk.next()) {
        if (!(channel->drive->flags & kChannelBound)) complete &= ChannelBind(channel);
    }
    AnmClearQueue();
    action->duration = ActionGetDuration(action);
    action->flags |= kActionBuilt;
    return complete;
}

bool ActionRebuild(Action *action) {
    if (!(action->flags & kActionBuild)) return false;
    unbind_all(action);
    ActionBuild(action);
    return true;
}

static void write_channels(const Action &action, LuaText *text) {
    for (const Channel *channel : action.channels) {
        Named shown = utils_text_name(*channel);
        LuaTextLocal(text, "cha", "act:AddChannel(%q,%q,%d)", &shown, UidMapTranslate(channel->code),
                     channel->type);
        if (*channel->name != *shown.name) LuaTextPrint(text, "cha.name=%q\n", channel->name);
        ChannelWriteLua(channel, text);
    }
}

void ActionWriteLua(const Action *action, LuaText *text) {
    ScriptSave(text, "act", action);
    write_channels(*action, text);
    if (uint32_t uid = action->armature.uid())
        LuaTextPrint(text, "act:SetArmature(Lib:GetArmature(%u))\n", uid);
    HandlerWriteLuaOf(action->handler, "act", text);
}
