#include "objs/animation/tuvo_anm.h"

#include "objs/animation/tuvo_action.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/lib/tuvo_lib.h"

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

static void update_scene(Scene *scene, bool selected_only) {
    if (!selected_only || !has_selection(*scene)) AnimationActionsUpdate(&scene->animation);
    ListWalk walk(&scene->objects);
    while (Object *object = walk.next()) {
        if (selected_only && !(object->flags & kObjectSelected)) continue;
        if (object->animation.actions.count) AnimationActionsUpdate(&object->animation);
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
}

void AnmRewind() {
    for (Animation *animation : anm.animations) {
        for (Action *action : animation->actions) {
            action->sync_time = -1e9f;
            for (Channel *channel : action->channels) ChannelSeek(channel, 0);
        }
    }
}
