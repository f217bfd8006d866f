#include "objs/scene/tuvo_renderlist.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_lightsource.h"
#include "objs/camera/tuvo_view.h"
#include "objs/mesh/tuvo_occluder.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_scene.h"
#include "objs/particle/tuvo_energyfield.h"
#include "objs/scene/tuvo_occlusion.h"
#include "objs/sensor/tuvo_sensor.h"

#include <algorithm>

// Without perspective, what stands at the picture's edge isn't farther away than what stands in the middle.
// What isn't clipped has the distance that a script gave it.
static float get_depth(const Bounds &bounds, const Camera &camera) {
    bool is_parallel = CameraGetLensType(&camera) == kOrthographic;
    if (!is_parallel || bounds.clip_precision > kHigh) return bounds.distance;
    return VecDot(CameraGetWay(camera, bounds.center), camera.direction);
}

// Items of one rank keep the scene's order.
static void sort(RenderLayer *layer, const Camera &camera) {
    if (layer->sensor || layer->sorting_method <= kRenderList || layer->sorting_method >= kBlit) return;
    ProfilerZone zone("renderlayer_sort_objects");
    uint32_t place = 0;
    for (RenderItem &item : layer->renderlist) {
        const Object &object = *item.object;
        float depth = get_depth(object.bounds, camera);
        uint32_t rank = SortingGetRank(layer->sorting_method, object, item.lod, depth);
        item.rank = uint64_t(rank) << 32 | place++;
    }
    std::ranges::sort(layer->renderlist, {}, &RenderItem::rank);
}

// Fields reach into the view from anywhere in front of the camera.
static float get_distance(const Object &object, const Camera &camera) {
    float distance = BoundsClip(object.bounds, camera.frustum, camera.position);
    if (distance != 0 || object.data.type != ObjectType::kEnergyField) return distance;
    vec3 way = object.bounds.center - camera.position;
    return VecDot(way, camera.direction) < 0 ? VecMagnitude(way) : 0;
}

// An object that no longer is in view keeps the distance to the camera that saw it in this drawing, if one
// did: actions rest while no layer shows what they move.
static bool is_in_view(Object *object, const Camera &camera) {
    float distance = get_distance(*object, camera);
    if (distance != 0) {
        object->seen = object->scene->drawings;
    } else if (object->seen == object->scene->drawings) {
        return false;
    }
    object->bounds.distance = distance;
    return distance != 0;
}

// Fields in the view, and all there that can be moved by them.
struct FieldView {
    std::vector<const EnergyField *> fields;
    std::vector<Object *> targets;

    void add(Object *object) {
        const EnergyField *field = ObjectGetData<EnergyField>(object);
        if (field && field->enabled) fields.push_back(field);
        bool can_move = object->physicobject || object->data.type == ObjectType::kParticleSystem;
        if (can_move && !(object->flags & kObjectSticky)) targets.push_back(object);
    }
};

static bool is_tested(const RenderLayer &layer) {
    return layer.occlusion_mask & ObjectGetKind(ObjectType::kOccluder).mask && glBeginQuery &&
           glRenderbufferStorageMultisample;
}

static bool belongs_to(const RenderLayer &layer, const Object &object) {
    static constexpr uint32_t kTested = kObjectVisible | kObjectCreated | kObjectRemoved;
    return object.renderlayer_mask & uint32_t(layer.cap) &&
           (object.flags & kTested) == (kObjectVisible | kObjectCreated);
}

static void consider(RenderLayer *layer, Object *object, const Camera &camera, FieldView *field_view,
                     std::vector<Object *> *occluders) {
    if (!belongs_to(*layer, *object)) return;
    bool is_shown = is_in_view(object, camera);
    if (auto *light = ObjectGetData<LightSource>(object)) LightSourceUpdateView(light, camera.view_matrix);
    if (is_shown) field_view->add(object);
    if (const Occluder *occluder = ObjectGetData<Occluder>(object)) {
        if (occluder->mesh) occluders->push_back(object);
        return;
    }
    int lod = is_shown ? ObjectSelectLOD(*object, camera) : -1;
    if (lod >= 0) layer->renderlist.push_back({object, lod, 0});
}

static void gather(RenderLayer *layer, const Camera &camera, FieldView *field_view,
                   std::vector<Object *> *occluders) {
    ProfilerZone zone("renderlayer_clip_object");
    if (const Sensor *sensor = layer->sensor) {
        for (const Volume &volume : sensor->volumes) {
            Object *object = volume.object;
            if (object && object->scene) consider(layer, object, camera, field_view, occluders);
        }
    } else {
        for (Object *object : layer->scene->objects) consider(layer, object, camera, field_view, occluders);
    }
}

// While the App stands still, pushes would add up until it goes on.
static void let_fields_act(const FieldView &view) {
    if (view.fields.empty() || !AppIsRunning() || app_view.is_capture) return;
    for (Object *target : view.targets) {
        for (size_t i = view.fields.size(); i-- > 0;) {
            const EnergyField *field = view.fields[i];
            const Bounds &reach = field->object->bounds, &bounds = target->bounds;
            float corners = VecMagnitude(reach.size) + VecMagnitude(bounds.size);
            bool is_near = VecDistance(reach.center, bounds.center) <= corners;
            if (is_near && field->object != target) EnergyFieldEvaluate(field, target);
        }
    }
}

// Scripts may hear of it.
static void prepare(Object *object, const Camera &camera) {
    if (!object->freed && object->kind->prepare) object->kind->prepare(object->data.record, camera);
}

static void prepare(const RenderLayer &layer, const Camera &camera) {
    for (size_t i = 0; i < layer.renderlist.size(); ++i) prepare(layer.renderlist[i].object, camera);
}

// Tools ask for what isn't seen, too, by both of these flags.
static void prepare_hidden(const RenderLayer &layer, const Camera &camera) {
    static constexpr int32_t kDrawMisc = 0x01, kDrawOccluded = 0x10, kBoth = kDrawMisc | kDrawOccluded;
    if ((layer.scene->debug_misc & kBoth) != kBoth) return;
    ListWalk walk(&layer.scene->objects);
    while (Object *object = walk.next()) {
        if (belongs_to(layer, *object) && object->bounds.distance <= 0) prepare(object, camera);
    }
}

// The answers are about what the layer shows in the frame, not in the pictures that are taken meanwhile.
static void leave_out_hidden(RenderLayer *layer, const Camera &camera, std::span<Object *const> occluders) {
    if (app_view.is_capture) return;
    ++layer->lists;
    if (is_tested(*layer) && !occluders.empty()) OcclusionHide(layer, camera, occluders);
    RenderLayerForgetQueries(layer);
}

static void copy_from_layer_before(RenderLayer *layer) {
    int64_t index = ListIndex(layer->scene->renderlayers, layer);
    if (index > 0) layer->renderlist = layer->scene->renderlayers[size_t(index - 1)]->renderlist;
}

void RenderListBuild(RenderLayer *layer, const Camera &camera) {
    if (layer->sorting_method == kBlit) return copy_from_layer_before(layer);
    layer->renderlist.clear();
    FieldView field_view;
    std::vector<Object *> occluders;
    gather(layer, camera, &field_view, &occluders);
    sort(layer, camera);
    leave_out_hidden(layer, camera, occluders);
    let_fields_act(field_view);
    prepare(*layer, camera);
    prepare_hidden(*layer, camera);
}
