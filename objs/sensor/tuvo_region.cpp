#include "objs/sensor/tuvo_region.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_scope.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/math/tuvo_colorspace.h"
#include "objs/math/tuvo_hit.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scenetree.h"

#include <algorithm>

Region *RegionNew(Object *object, int bounds_type) {
    Region *region = new Region{.object = object, .color = colorspace_gen_srgba(0.5f)};
    RegionSetBoundsType(region, bounds_type);
    return region;
}

void RegionFree(Region *region) {
    RegionClear(region);
    while (region->scene_streams.count) {
        RefRetire(region->scene_streams[0]);
        ListRemoveAt(&region->scene_streams, 0);
    }
    RefFree(region);
}

void RegionSetBoundsType(Region *region, int type) {
    ColliderData *shape = &region->shape;
    shape->type = type == kBox || type == kCylinder ? type : kSphere;
    if (type == kBox) {
        shape->box = {.size = {1, 1, 1}};
    } else if (type == kCylinder) {
        shape->cylinder = {.height = 1, .radius = 1};
    } else {
        shape->sphere = {.radius = 1};
    }
}

void RegionUpdateBounds(Region *region, Object *object) {
    ProfilerZone zone("RegionUpdateBounds");
    const ColliderData &shape = region->shape;
    const CylinderCollider &cylinder = shape.cylinder;
    vec3 size = vec3{1, 1, 1} * shape.sphere.radius;
    if (shape.type == kBox) size = shape.box.size * 0.5f;
    if (shape.type == kCylinder) size = {cylinder.radius, cylinder.radius, cylinder.height * 0.5f};
    ObjectSetRange(object, size, {});
}

void RegionRewind(Region *region) { region->sync_time = kNoTime; }

// Within the volume, or in it by the whole margin.
static bool holds(const Region &region, vec3 place, float margin) {
    const ColliderData &shape = region.shape;
    const mat4 &model = region.object->model_matrix;
    if (shape.type == kBox)
        return MathPointInBBox(place, shape.box.size - margin * shape.box.margin, mat4_normalize(model));
    vec3 offset = place - mat4_get_loc(model);
    if (shape.type == kSphere)
        return VecMagnitude(offset) <= shape.sphere.radius - margin * shape.sphere.margin;
    // Below 0 when the margin leaves nothing.
    auto narrow = [&](float size, float by) { return size < 0 ? margin * by - size : size - margin * by; };
    const CylinderCollider &cylinder = shape.cylinder;
    return 2 * std::fabs(offset.z) <= narrow(cylinder.height, cylinder.margin.x) &&
           std::hypot(offset.x, offset.y) <= narrow(cylinder.radius, cylinder.margin.y);
}

// As far as places in it lie from the origin along the world's axes. Margins may be negative.
static vec3 get_reach(const Region &region) {
    auto get_farthest = [](float size, float margin) {
        return std::max(std::fabs(size), std::fabs(size - margin));
    };
    const ColliderData &shape = region.shape;
    if (shape.type == kBox) {
        vec3 half = VecMap(get_farthest, shape.box.size, shape.box.margin) * 0.5f;
        mat4 axes = mat4_normalize(region.object->model_matrix);
        auto sum = [&](float a, float b, float c) {
            return std::fabs(a) * half.x + std::fabs(b) * half.y + std::fabs(c) * half.z;
        };
        return {sum(axes.r0.x, axes.r1.x, axes.r2.x), sum(axes.r0.y, axes.r1.y, axes.r2.y),
                sum(axes.r0.z, axes.r1.z, axes.r2.z)};
    }
    if (shape.type == kSphere) return vec3{1, 1, 1} * get_farthest(shape.sphere.radius, shape.sphere.margin);
    float radius = get_farthest(shape.cylinder.radius, shape.cylinder.margin.y);
    return {radius, radius, get_farthest(shape.cylinder.height, shape.cylinder.margin.x) * 0.5f};
}

// Somebody to look at, with what the region knows of him.
struct Visitor {
    Object *object;
    Actor *actor;
};

static bool comes_before(const Visitor &a, const Visitor &b) {
    return a.object->tree_place.order < b.object->tree_place.order;
}

// Who may be inside now, and who was. In the scene's order.
static void gather(const Region &region, Scene *scene, std::vector<Visitor> *visitors) {
    vec3 place = mat4_get_loc(region.object->model_matrix), reach = get_reach(region);
    std::vector<Visitor> near, actors;
    for (Object *object : SceneFindInBox(scene, place - reach, place + reach))
        near.push_back({object, nullptr});
    for (Actor *actor : region.actors) {
        if (actor->object->scene == scene) actors.push_back({actor->object, actor});
    }
    std::ranges::sort(actors, comes_before);
    std::ranges::set_union(actors, near, std::back_inserter(*visitors), comes_before);
}

// Whether scripts have left the region at work, and the object there.
static bool goes_on(const Region &region, const Object &object) {
    return region.is_looking && region.flags & kSensorEnabled && !(object.flags & kObjectRemoved) &&
           !object.freed;
}

static void tell(Region *region, Actor *actor, ActorState state, int event) {
    actor->state = state;
    EventRaise(&region->object->handler, event, kThisObject, [&] {
        app_event.object = RefSelf(region->object);
        app_event.actor = actor;
    });
}

static void look_at(Region *region, const Visitor &visitor) {
    Object *object = visitor.object;
    vec3 place = mat4_get_loc(object->model_matrix);
    bool is_inside = holds(*region, place, 0), is_interior = holds(*region, place, 1);
    Actor *actor = visitor.actor;
    if (!actor) {
        if (!is_inside && !is_interior) return;
        uint32_t scene = object->scene->asset ? object->scene->asset->uid : 0;
        actor = new Actor{.scene = scene, .object = object, .time_stamp = app_run.stats.app_time};
        ListAdd(&region->actors, actor);
    }
    actor->isinside = is_inside;
    actor->interior = is_interior;
    if (!actor->is_told) {
        // While it waits for its first update, the region's object hears of nothing.
        actor->is_told = !region->object->handler.hold;
        tell(region, actor, ActorState::kEnter, kOnEnter);
        if (!goes_on(*region, *object)) return;
    }
    if (is_inside || is_interior) return tell(region, actor, ActorState::kOverlay, kOnOverlay);
    tell(region, actor, ActorState::kLeave, kOnLeave);
    actor->state = ActorState::kOutside;
}

template <class Gone> static void remove_actors(Region *region, Gone gone) {
    Actor **end = std::stable_partition(region->actors.begin(), region->actors.end(),
                                        [&](const Actor *actor) { return !gone(*actor); });
    size_t count = size_t(end - region->actors.begin());
    while (region->actors.count > count) {
        Actor *actor = region->actors[region->actors.count - 1];
        ListRemoveAt(&region->actors, region->actors.count - 1);
        RefFree(actor);
    }
}

static bool is_due(const Region &region) {
    return region.object->flags & kObjectVisible && region.flags & kSensorEnabled &&
           AppIsDue(region.fps, region.sync_time);
}

// Scripts may clear the region, switch it off or free it: that ends the look around.
static void look_around(Region *region) {
    Holding looking(&region->is_looking, true);
    const Object &owner = *region->object;
    region->sync_time = app_run.stats.app_time;
    std::vector<Visitor> visitors;
    if (region->flags & kSensorGlobal) {
        for (Scene *scene : AppGetScenes()) gather(*region, scene, &visitors);
    } else {
        gather(*region, owner.scene, &visitors);
    }
    for (const Visitor &visitor : visitors) {
        const Object &object = *visitor.object;
        if (!goes_on(*region, object) || !SensorMayNotice(owner, object, owner.renderlayer_mask)) continue;
        if (ObjectIsIncluded(object, region->inclusion_mask, region->filter)) look_at(region, visitor);
    }
    remove_actors(region, [](const Actor &actor) { return actor.state == ActorState::kOutside; });
}

static bool is_wanted(const Region &region) {
    return std::ranges::any_of(region.actors, [&](const Actor *actor) {
        const Object *object = actor->object;
        return actor->isinside && object && object->data.type == region.actor_type &&
               (!*region.actor_filter || utils_match_any(region.actor_filter, object->name));
    });
}

// The App unloads afterwards what some region wants gone and none wants to keep.
static void stream_scenes(Region *region) {
    bool is_kept = is_wanted(*region);
    ListWalk walk(&region->scene_streams);
    while (const SubScene *slot = walk.next()) {
        Asset *asset = slot->asset;
        if (is_kept && asset) AppLoadSubScene(asset, true);
        Scene *scene = AssetGetRecord<Scene>(asset);
        if (!scene) continue;
        asset->flags |= kAssetUnloadCandidate;
        if (is_kept) scene->flags |= kSceneKeep;
    }
}

uint32_t RegionEvaluate(Region *region) {
    if (region->is_looking) return region->actors.count;
    ProfilerZone zone("RegionEvaluate");
    RefHold hold;
    remove_actors(region, [&](const Actor &actor) {
        return !SensorKeepsSight(*region->object, actor.object, actor.scene);
    });
    if (is_due(*region)) look_around(region);
    if (!region->object->freed) stream_scenes(region);
    return region->actors.count;
}

uint32_t RegionCountActors(Region *region) {
    remove_actors(region, [](const Actor &actor) { return !actor.object; });
    return region->actors.count;
}

uint32_t RegionClear(Region *region) {
    uint32_t count = region->actors.count;
    region->is_looking = false;
    region->sync_time = app_run.stats.app_time;
    remove_actors(region, [](const Actor &) { return true; });
    return count;
}

int64_t RegionGetActorIndex(const Region *region, const Object *object) {
    for (int64_t i = region->actors.count; object && i-- > 0;) {
        if (region->actors[size_t(i)]->object == object) return i;
    }
    return -1;
}
