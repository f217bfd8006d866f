#include "objs/sensor/tuvo_sceneray.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/fracture/tuvo_fracturedmesh.h"
#include "objs/math/tuvo_hit.h"
#include "objs/math/tuvo_sight.h"
#include "objs/mesh/tuvo_surface.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_scenetree.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_softbody.h"

// A cast under way.
struct Cast {
    vec3 start, end;
    vec3 inverse = vec3{1, 1, 1} / (end - start); // boxes are clipped in parts of the segment
    SceneRay nearest;
    float distance = 1e9f; // to the nearest hit

    bool is_nearer(vec3 point) {
        float to_point = VecDistance(start, point);
        if (!(to_point < distance)) return false;
        distance = to_point;
        return true;
    }
};

static bool is_included(const Object &object, uint32_t renderlayer_mask) {
    static constexpr uint32_t kTested = kObjectVisible | kObjectSpawned | kObjectHeld;
    return object.renderlayer_mask & renderlayer_mask && (object.flags & kTested) == kObjectVisible;
}

// From the last to the first: of hits at one distance the later object's counts. Meshes may run their side
// files for their triangles.
template <class Test> static void each_included(Scene *scene, const Cast &cast, int renderlayer_mask,
                                                int inclusion_mask, const char *filter, Test test) {
    RefHold hold;
    std::vector<Object *> objects = SceneFindOnWay(scene, cast.start, cast.end);
    for (size_t i = objects.size(); i-- > 0;) {
        bool counts = !objects[i]->freed && is_included(*objects[i], uint32_t(renderlayer_mask));
        if (counts && ObjectIsIncluded(*objects[i], uint32_t(inclusion_mask), filter)) test(objects[i]);
    }
}

static std::optional<float> find_entry(const Cast &cast, vec3 min, vec3 max) {
    return math_clip_segment(cast.start, cast.inverse, min, max);
}

struct BoundsHit {
    vec3 point, normal;
};

// At the point that faces the start or, from within, the end.
static std::optional<BoundsHit> hit_sphere(vec3 start, vec3 end, vec3 center, float radius) {
    if (MathPointInBSphere(start, center, radius)) std::swap(start, end);
    if (MathPointInBSphere(start, center, radius) || !MathHitBSphere(start, end, center, radius)) return {};
    vec3 normal = VecNormalize(start - end);
    return BoundsHit{center + normal * radius, normal};
}

static std::optional<BoundsHit> hit_bounds(const Cast &cast, const Bounds &bounds, int precision) {
    vec3 center = bounds.center, size = bounds.size;
    if (precision == kLow) return hit_sphere(cast.start, cast.end, center, bounds.radius);
    std::optional<float> entry = find_entry(cast, center - size, center + size);
    if (!entry || (precision != kMedium && precision != kHigh)) return {};
    Sight sight = SightAlong(cast.start, cast.end);
    // The upright box has its fronts outside, so that a flat one is met at the right side.
    bool met = precision == kHigh
                   ? SightMeetsBox(&sight, bounds.box, false)
                   : SightMeetsBox(&sight, BBoxTransform(center, -size, mat4_identity()), *entry > 0);
    if (!met) return {};
    return BoundsHit{SightPoint(sight), sight.normal};
}

static bool test_bounds(Cast *cast, Object *object, int precision) {
    std::optional<BoundsHit> hit = hit_bounds(*cast, object->bounds, precision);
    if (!hit || !cast->is_nearer(hit->point)) return false;
    cast->nearest = {true, hit->point, hit->normal, -1, -1, -1, object};
    return true;
}

static void test_part(Cast *cast, Object *object, int lod, size_t part, bool cull_face) {
    bool deformed = object->kind->deform && object->kind->deform(object->data.record);
    ShownPart shown = ObjectGetPart(*object, lod, part);
    if (!shown.geometry) return;
    const mat4 &place = shown.matrix ? *shown.matrix : object->model_matrix;
    GeometryRay ray = GeometryRaycast(shown.geometry, shown.level, place, cast->start, cast->end, cull_face,
                                      object->flags & kObjectMirror, deformed);
    if (!ray.hit || !cast->is_nearer(ray.hit_point)) return;
    cast->nearest = {true, ray.hit_point,       ray.hit_normal, ray.primitive_index,
                     lod,  ray.primitive_index, object,         shown.geometry};
    if (!shown.matrix) return;
    cast->nearest.lod_index = shown.level;
    cast->nearest.part_index = int32_t(part);
}

static void test_mesh(Cast *cast, Object *object, int lod, bool cull_face) {
    for (size_t part = ObjectCountParts(*object, lod); part-- > 0;)
        test_part(cast, object, lod, part, cull_face);
}

// Of the parts that rays meet whatever is shown; -1 when they meet what is.
static int get_hit_lod(const Object &object) {
    return object.kind->get_hit_lod ? object.kind->get_hit_lod(object.data.record) : -1;
}

// Particles always are met as boxes, one for each emitter. Parts that can be met closely are for quick rays.
static bool is_in_boxes(const Object &object, int precision) {
    if (!object.kind->get_box) return false;
    return !object.kind->get_part || (get_hit_lod(object) >= 0 && precision < kHigh);
}

static void test_boxes(Cast *cast, Object *object, int precision) {
    for (size_t part = ObjectCountParts(*object, get_hit_lod(*object)); part-- > 0;) {
        std::optional<LocalBounds> box = object->kind->get_box(object->data.record, part);
        if (!box) continue;
        Bounds bounds;
        BoundsSetExtent(&bounds, box->min, box->max);
        std::optional<BoundsHit> hit = hit_bounds(*cast, bounds, std::min<int>(precision, kMedium));
        if (!hit || !cast->is_nearer(hit->point)) continue;
        cast->nearest = {true, hit->point, hit->normal, -1, -1, int32_t(part), object};
    }
}

static void pick_object(Cast *cast, Object *object, const Camera &camera, bool cull_face) {
    SceneRay &ray = cast->nearest;
    if (object->kind->is_hit_by_bounds) {
        if (test_bounds(cast, object, kHigh)) ray.primitive_index = ray.lod_index = ray.part_index = 0;
    } else if (is_in_boxes(*object, kHigh)) {
        test_boxes(cast, object, kMedium);
        if (ray.object == object) ray.primitive_index = ray.lod_index = 0;
    } else if (find_entry(*cast, object->bounds.min, object->bounds.max)) {
        int lod = get_hit_lod(*object);
        test_mesh(cast, object, lod >= 0 ? lod : ObjectSelectLOD(*object, camera), cull_face);
    }
}

static const PhysicObject *get_physics(const SceneRay &ray) {
    const FracturedMesh *mesh = ObjectGetData<FracturedMesh>(ray.object);
    size_t part = size_t(ray.part_index);
    if (ray.object->physicobject || !mesh || part >= mesh->shards.count) return ray.object->physicobject;
    return mesh->shards[part]->physicobject;
}

// Which part of the object's physics lies there.
static void find_collider(SceneRay *ray) {
    const PhysicObject *physicobject = get_physics(*ray);
    if (!physicobject || ray->part_index < 0) return;
    size_t primitive = size_t(ray->primitive_index);
    if (const SoftBody *softbody = physicobject->softbody) {
        if (primitive < softbody->physicmaterials.size())
            ray->physicmaterial = softbody->physicmaterials[primitive].record;
        return;
    }
    int32_t index = PhysicObjectFindCollider(*physicobject, ray->hit_point);
    if (index < 0) return;
    ray->collider_index = index;
    ray->physicmaterial =
        ColliderGetMaterialOf(*physicobject->colliders[size_t(index)], ray->primitive_index);
}

SceneRay ScenePick(Scene *scene, const Camera *camera, const RenderLayer *layer, vec3 start, vec3 end,
                   int inclusion_mask, bool cull_face) {
    ProfilerZone zone("ScenePick");
    if (!camera || !layer) return {};
    Cast cast = {start, end};
    each_included(scene, cast, layer->cap, inclusion_mask, nullptr,
                  [&](Object *object) { pick_object(&cast, object, *camera, cull_face); });
    if (cast.nearest.hit) {
        find_collider(&cast.nearest);
    } else {
        cast.nearest.lod_index = cast.nearest.part_index = -1;
    }
    return cast.nearest;
}

SceneRay SceneRaycast(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask) {
    ProfilerZone zone("SceneRaycast");
    Cast cast = {start, end};
    each_included(scene, cast, renderlayer_mask, inclusion_mask, nullptr,
                  [&](Object *object) { test_bounds(&cast, object, object->bounds.clip_precision); });
    return cast.nearest;
}

SceneRay SceneRaycast2(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask,
                       int precision) {
    ProfilerZone zone("SceneRaycast2");
    Cast cast = {start, end};
    each_included(scene, cast, renderlayer_mask, inclusion_mask, nullptr,
                  [&](Object *object) { test_bounds(&cast, object, precision); });
    return cast.nearest;
}

// Of an object's levels, from the finest to the coarsest.
static int choose_lod(const Object &object, int precision) {
    if (int lod = get_hit_lod(object); lod >= 0) return lod;
    int count = ObjectCountLODs(object);
    if (precision == kLow) return count - 1;
    return precision == kMedium && count >= 4 ? count / 2 - 1 : 0;
}

SceneRay SceneRaycast3(Scene *scene, int renderlayer_mask, vec3 start, vec3 end, int inclusion_mask,
                       int precision, bool cull_face, const char *filter) {
    ProfilerZone zone("SceneRaycast3");
    Cast cast = {start, end};
    each_included(scene, cast, renderlayer_mask, inclusion_mask, filter, [&](Object *object) {
        if (!find_entry(cast, object->bounds.min, object->bounds.max)) return;
        bool by_bounds = object->data.type == ObjectType::kOccluder && precision != kHigh;
        if (is_in_boxes(*object, precision)) {
            test_boxes(&cast, object, precision);
        } else if (!object->kind->is_hit_by_bounds && !by_bounds) {
            test_mesh(&cast, object, choose_lod(*object, precision), cull_face);
        } else {
            test_bounds(&cast, object, precision);
        }
    });
    return cast.nearest;
}
