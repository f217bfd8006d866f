#include "objs/scene/tuvo_sceneray.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/math/tuvo_hit.h"
#include "objs/mesh/tuvo_surface.h"
#include "objs/object/tuvo_objectkind.h"

// A cast under way.
struct Cast {
    vec3 start, end;
    SceneRay nearest;
    float distance = 1e9f; // to the nearest hit

    bool is_nearer(vec3 point) {
        float to_point = VecDistance(start, point);
        if (!(to_point < distance)) return false;
        distance = to_point;
        return true;
    }
};

static bool is_included(const Object &object, uint32_t renderlayer_mask, uint32_t inclusion_mask) {
    static constexpr uint32_t kTested = kObjectVisible | kObjectSpawned | kObjectHeld;
    return object.renderlayer_mask & renderlayer_mask && (object.flags & kTested) == kObjectVisible &&
           object.kind->mask & inclusion_mask;
}

// From the last to the first: of hits at one distance the later object's counts.
template <class Test>
static void each_included(Scene *scene, uint32_t renderlayer_mask, uint32_t inclusion_mask, Test test) {
    for (size_t i = scene->objects.count; i-- > 0;) {
        Object *object = scene->objects[i];
        if (is_included(*object, renderlayer_mask, inclusion_mask)) test(object);
    }
}

static std::optional<vec3> hit_bounds(const Bounds &bounds, vec3 start, vec3 end, int precision) {
    switch (precision) {
    case kLow:
        return MathHitBSphere2(start, end, bounds.center, bounds.radius);
    case kMedium:
        return MathHitAABB2(start, end, bounds.center - bounds.size, bounds.center + bounds.size);
    case kHigh: { // asked for the whole line
        std::optional<vec3> point = MathHitBBox(bounds.box, start, end);
        return point && VecDistance(start, *point) <= VecDistance(start, end) ? point : std::nullopt;
    }
    default:
        return {};
    }
}

static vec3 get_bounds_normal(const Bounds &bounds, vec3 point, vec3 start, vec3 end, int precision) {
    switch (precision) {
    case kLow:
        return VecNormalizeFast(point - bounds.center);
    case kMedium:
        return MathHitAABBNormal(point, bounds.center - bounds.size, bounds.center + bounds.size);
    default:
        return MathHitBBoxNormal(bounds.box, point, start, end);
    }
}

static bool test_bounds(Cast *cast, Object *object, int precision) {
    std::optional<vec3> point = hit_bounds(object->bounds, cast->start, cast->end, precision);
    if (!point || !cast->is_nearer(*point)) return false;
    vec3 normal = get_bounds_normal(object->bounds, *point, cast->start, cast->end, precision);
    cast->nearest = {true, *point, normal, -1, -1, -1, object};
    return true;
}

static bool may_hit(const Cast &cast, const Bounds &bounds) {
    return MathHitAABB(cast.start, cast.end, bounds.min, bounds.max).has_value();
}

static bool test_part(Cast *cast, Object *object, int lod, size_t part, bool cull_face) {
    ShownPart shown = ObjectGetPart(*object, lod, part);
    if (!shown.geometry) return false;
    const mat4 &place = shown.matrix ? *shown.matrix : object->model_matrix;
    GeometryRay ray = GeometryRaycast(shown.geometry, shown.level, place, cast->start, cast->end, cull_face);
    if (!ray.hit || !cast->is_nearer(ray.hit_point)) return false;
    int32_t index = shown.matrix ? int32_t(part) : ray.primitive_index;
    cast->nearest = {true, ray.hit_point, ray.hit_normal, ray.primitive_index,
                     lod,  index,         object,         shown.geometry};
    return true;
}

static bool test_mesh(Cast *cast, Object *object, int lod, bool cull_face) {
    bool is_hit = false;
    for (size_t part = ObjectCountParts(*object, lod); part-- > 0;)
        is_hit |= test_part(cast, object, lod, part, cull_face);
    return is_hit;
}

static void pick_object(Cast *cast, Object *object, const Camera &camera, bool cull_face) {
    SceneRay &ray = cast->nearest;
    if (object->kind->is_hit_by_bounds) {
        if (test_bounds(cast, object, kHigh)) ray.primitive_index = ray.lod_index = ray.part_index = 0;
    } else if (may_hit(*cast, object->bounds) &&
               test_mesh(cast, object, ObjectSelectLOD(*object, camera), cull_face)) {
        if (object->flags & kObjectMirror) ray.hit_normal = -ray.hit_normal;
    }
}

SceneRay ScenePick(Scene *scene, const Camera *camera, const RenderLayer *layer, vec3 start, vec3 end,
                   int inclusion_mask, bool cull_face) {
    ProfilerZone zone("ScenePick");
    if (!camera || !layer) return {};
    Cast cast = {start, end};
    each_included(scene, uint32_t(layer->cap), uint32_t(inclusion_mask),
                  [&](Object *object) { pick_object(&cast, object, *camera, cull_face); });
    if (!cast.nearest.hit) cast.nearest.lod_index = cast.nearest.part_index = -1;
    return cast.nearest;
}

SceneRay SceneRaycast(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask) {
    ProfilerZone zone("SceneRaycast");
    Cast cast = {start, end};
    each_included(scene, uint32_t(renderlayer_mask), uint32_t(inclusion_mask),
                  [&](Object *object) { test_bounds(&cast, object, object->bounds.clip_precision); });
    return cast.nearest;
}

SceneRay SceneRaycast2(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask,
                       int precision) {
    ProfilerZone zone("SceneRaycast2");
    Cast cast = {start, end};
    each_included(scene, uint32_t(renderlayer_mask), uint32_t(inclusion_mask),
                  [&](Object *object) { test_bounds(&cast, object, precision); });
    return cast.nearest;
}

// Of an object's levels, from the finest to the coarsest.
static int choose_lod(const Object &object, int precision) {
    int count = ObjectCountLODs(object);
    if (precision == kLow) return count - 1;
    return precision == kMedium && count >= 4 ? count / 2 - 1 : 0;
}

SceneRay SceneRaycast3(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask,
                       int precision, bool cull_face, const char *filter) {
    ProfilerZone zone("SceneRaycast3");
    Cast cast = {start, end};
    bool keeps_matches = !(uint32_t(inclusion_mask) & fNotEqual);
    each_included(scene, uint32_t(renderlayer_mask), uint32_t(inclusion_mask), [&](Object *object) {
        if (filter && *filter && utils_match_any(filter, object->name) != keeps_matches) return;
        if (!may_hit(cast, object->bounds)) return;
        bool by_bounds = object->data.type == ObjectType::kOccluder && precision != kHigh;
        if (!object->kind->is_hit_by_bounds && !by_bounds) {
            test_mesh(&cast, object, choose_lod(*object, precision), cull_face);
        } else {
            test_bounds(&cast, object, precision);
        }
    });
    return cast.nearest;
}
