#include "objs/animation/tuvo_anm.h"

#include "objs/animation/tuvo_actioncontroller.h"
#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/object/tuvo_presence.h"

_Anm anm;

void AnmFree() { anm = {}; }

void AnmAddAnimation(Animation *animation) {
    animation->index = int32_t(anm.animations.count);
    ListAdd(&anm.animations, animation);
    ++anm.revision;
}

bool AnmRemoveAnimation(Animation *animation) {
    int32_t index = std::exchange(animation->index, -1);
    if (index < 0) return false;
    Animation *last = anm.animations[--anm.animations.count];
    if (last != animation) {
        anm.animations.items[index] = last;
        last->index = index;
    }
    ++anm.revision;
    return true;
}

static Animation *hand_out(Animation *animation) {
    if (!animation || animation->index < 0) return nullptr;
    const Scene *scene = animation->object ? animation->object->scene : animation->scene;
    if (scene && scene->asset) lib_touch(scene->asset);
    return animation;
}

Animation *AnmGetAnimationAt(uint32_t index) {
    return index < anm.animations.count ? hand_out(anm.animations[index]) : nullptr;
}

Animation *AnmGetObjectAnimation(Object *object) { return object ? hand_out(&object->animation) : nullptr; }
Animation *AnmGetSceneAnimation(Scene *scene) { return scene ? hand_out(&scene->animation) : nullptr; }
int AnmGetAnimationIndex(const Animation *animation) { return animation ? animation->index : -1; }

static bool has_selection(const Scene &scene) {
    for (const Object *object : scene.objects) {
        if (object->flags & kObjectSelected) return true;
    }
    return false;
}

static bool is_loading(const Object &object) { return ObjectGetPresence(object) == Presence::kLoading; }

static void update_scene(Scene *scene, bool selected_only) {
    if (!selected_only || !has_selection(*scene)) AnimationActionsUpdate(&scene->animation);
    ListWalk walk(&scene->objects);
    while (Object *object = walk.next()) {
        if (is_loading(*object) || (selected_only && !(object->flags & kObjectSelected))) continue;
        if (object->animation.actions.count) AnimationActionsUpdate(&object->animation);
    }
}

// Scenes direct before objects do, wherever those came from: the last word is theirs.
static bool directs_before(const Animation &a, const Animation &b) {
    return !a.object == !b.object ? a.index < b.index : !a.object;
}

void anm_follow_direction(Animation *animation) {
    bool is_listed = ListIndex(anm.directed, animation) >= 0;
    bool is_directed = animation->actioncontrollers.count || animation->sequences.count;
    if (is_directed && !is_listed) {
        size_t place = anm.directed.count;
        while (place > 0 && directs_before(*animation, *anm.directed[place - 1])) --place;
        ListAdd(&anm.directed, animation);
        ListMove(&anm.directed, animation, place);
    }
    if (!is_directed && is_listed) ListRemove(&anm.directed, animation);
}

static bool is_selected(const Animation &animation) {
    return animation.object ? animation.object->flags & kObjectSelected : !has_selection(*animation.scene);
}

// What others add to a scene that is being freed would never go.
static bool is_shown(const Animation &animation, const List<Scene> &scenes) {
    if (animation.object && is_loading(*animation.object)) return false;
    const Scene *scene = animation.object ? animation.object->scene : animation.scene;
    return scene && scene->end == Scene::kNone && ListIndex(scenes, scene) >= 0;
}

static void direct(const List<Scene> &scenes, bool selected_only) {
    ListWalk walk(&anm.directed);
    while (Animation *animation = walk.next()) {
        if (!is_shown(*animation, scenes) || (selected_only && !is_selected(*animation))) continue;
        AnimationActionControllersUpdate(animation);
        AnimationSequencesUpdate(animation);
    }
}

void AnmUpdate(List<Scene> *scenes, bool selected_only) {
    if (anm.update_time == app_run.stats.app_time) return;
    anm.update_time = app_run.stats.app_time;
    ProfilerZone zone("AnmUpdate");
    RefHold hold;
    AnmProcessQueue(); // what was left waiting outside of a pass
    ListWalk walk(scenes);
    while (Scene *scene = walk.next()) update_scene(scene, selected_only);
    AnmProcessQueue();
    direct(*scenes, selected_only);
}

void AnmBegin(Animation *animation) {
    double now = app_run.stats.app_time;
    for (Action *action : animation->actions) {
        for (ChannelDrive &drive : action->drives) drive.clock_time = now;
    }
    for (ActionController *aco : animation->actioncontrollers) aco->sync_time = 0;
    for (Sequence *sequence : animation->sequences) {
        sequence->clock_time = now;
        sequence->sync_time = kNoTime;
    }
}

void AnmRewind() {
    for (Animation *animation : anm.animations) {
        for (Action *action : animation->actions) {
            action->sync_time = kNoTime;
            for (Channel *channel : action->channels) ChannelSeek(channel, 0);
        }
        for (Sequence *sequence : animation->sequences) SequenceSeek(sequence, 0);
    }
}
