// What happens to a scene in a frame.
#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_view.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_objectgroup.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_presence.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "objs/scene/tuvo_rendertimes.h"
#include "objs/sensor/tuvo_sensor.h"

#include <algorithm>
#include <cassert>

static bool is_whole(const Object &object) {
    auto belongs = [&](const auto *part) { return part->object == &object; };
    auto hangs_here = [&](const Object *child) { return child->root == &object; };
    const Object *root = object.root;
    return object.kind->type == object.data.type &&
           (!root || (root->scene == object.scene && ListIndex(root->attachments, &object) >= 0)) &&
           (!object.group || ListIndex(object.group->objects, &object) >= 0) &&
           (!object.physicobject || belongs(object.physicobject)) &&
           std::ranges::all_of(object.attachments, hangs_here) &&
           std::ranges::all_of(object.constraints, belongs) && std::ranges::all_of(object.sensors, belongs);
}

// What holds between updates, whatever scripts have done. An object whose last event is under way is whole,
// too.
[[maybe_unused]] static bool is_whole(const Scene &scene) {
    return std::ranges::all_of(scene.objects, [&](const Object *object) {
        return object->scene == &scene && IndexFind(scene.objects_by_uid, object->uid) && is_whole(*object);
    });
}

void SceneUpdate(Scene *scene) {
    ProfilerZone zone("SceneUpdate");
    RefHold hold;
    if (scene->is_waiting) SceneBegin(scene); // a script updates it by hand
    if (scene->flags & kSceneNeedsPurge) SceneFlush(scene);
    assert(is_whole(*scene));
    app_event.scene = scene;
    scene->unplaced.clear();
    UpdatePass().update(scene->objects);
    SceneRaise(scene, kOnUpdate);
    assert(is_whole(*scene));
}

void SceneUpdateBounds(Scene *scene) {
    vec3 min = {1e9f, 1e9f, 1e9f}, max = -min;
    for (const Object *object : scene->objects) {
        if (!(object->flags & kObjectVisible)) continue;
        min = VecMin(min, object->bounds.min);
        max = VecMax(max, object->bounds.max);
    }
    BoundsSetExtent(&scene->localbounds, min, max);
}

// Before a layer with a view of its own, the one of those before it may still be open. What scripts set and
// clear now is for the new layer, and not for the film that the others make.
static void raise_begin(Scene *scene, const RenderLayer &layer) {
    bool goes_on = !layer.material && (!layer.camera || layer.camera == app_view.asked);
    if (goes_on || !app_view.outer) return SceneRaise(scene, kOnBegin);
    GfxTarget film = GfxGetTarget();
    GfxSetTarget(*app_view.outer);
    SceneRaise(scene, kOnBegin);
    if (!app_view.outer) return;
    app_view.outer = GfxGetTarget();
    if (!ViewIsLost()) GfxSetTarget(film);
}

void SceneDraw(Scene *scene) {
    ProfilerZone zone("SceneDraw");
    RefHold hold;
    if (!app_view.is_capture) ++scene->drawings;
    app_event.scene = scene;
    app_event.renderlayer = nullptr;
    SceneRaise(scene, kOnDraw);
    if (!app_view.is_capture) ScenePlaceShown(scene);
    ListWalk walk(&scene->renderlayers);
    while (RenderLayer *layer = walk.next()) {
        if (!(layer->cap & (app_view.is_capture ? app_view.layers : scene->renderlayer_mask))) {
            if (!app_view.is_capture) layer->times = {.query = layer->times.query};
            continue;
        }
        app_event.renderlayer = layer;
        raise_begin(scene, *layer);
        (app_view.is_capture ? RenderLayerDraw : RenderTimesDrawLayer)(layer);
        SceneRaise(scene, kOnEnd);
    }
    SceneRaise(scene, kOnDisplay);
}
