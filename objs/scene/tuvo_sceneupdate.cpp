// What happens to a scene in a frame.
#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_view.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_objectupdate.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_rendertimes.h"

void SceneUpdate(Scene *scene) {
    ProfilerZone zone("SceneUpdate");
    RefHold hold;
    if (scene->flags & kSceneNeedsPurge) SceneFlush(scene);
    app_event.scene = scene;
    UpdatePass().update(scene->objects);
    SceneRaise(scene, kOnUpdate);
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

void SceneDraw(Scene *scene) {
    ProfilerZone zone("SceneDraw");
    RefHold hold;
    if (!app_view.is_capture) ++scene->drawings;
    app_event.scene = scene;
    app_event.renderlayer = nullptr;
    SceneRaise(scene, kOnDraw);
    ListWalk walk(&scene->renderlayers);
    while (RenderLayer *layer = walk.next()) {
        if (!(layer->cap & (app_view.is_capture ? app_view.layers : scene->renderlayer_mask))) {
            if (!app_view.is_capture) layer->times = {.query = layer->times.query};
            continue;
        }
        app_event.renderlayer = layer;
        SceneRaise(scene, kOnBegin);
        (app_view.is_capture ? RenderLayerDraw : RenderTimesDrawLayer)(layer);
        SceneRaise(scene, kOnEnd);
    }
    SceneRaise(scene, kOnDisplay);
}
