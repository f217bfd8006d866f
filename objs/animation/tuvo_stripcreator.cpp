// Puts a copy of an entity into the scene for as long as the time is within the strip.
#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/math/tuvo_random.h"
#include "objs/navigation/tuvo_route.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_presence.h"
#include "objs/sensor/tuvo_region.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"

#include <optional>

static Bone *find_bone(const Object &target, int32_t index) {
    const auto *mesh = ObjectGetData<SkeletalMesh>(&target);
    return mesh && index && uint16_t(index) < mesh->bones.count ? mesh->bones[uint16_t(index)] : nullptr;
}

// Only regions and routes have places to distribute instances to.
static void fit_placement(StripCreator *creator, const Object &target) {
    bool has_places = target.data.type == ObjectType::kRegion || target.data.type == ObjectType::kRoute;
    if (creator->placement > kAttach && !has_places) creator->placement = kPivot;
}

static vec3 draw_place(const ColliderData &shape) {
    static constexpr float kTurn = 6.283184f;
    if (shape.type == kBox) {
        float z = MathRandomf() - 0.5f, y = MathRandomf() - 0.5f, x = MathRandomf() - 0.5f;
        return vec3{x, y, z} * shape.box.size;
    }
    float height = shape.type == kSphere ? 2 * MathRandomf() - 1 : 0, angle = MathRandomf() * kTurn;
    float sine = std::sin(angle), cosine = std::cos(angle);
    if (shape.type == kSphere) {
        float width = std::sqrt(1 - height * height);
        return vec3{height, width * sine, width * cosine} * (MathRandomf() * shape.sphere.radius);
    }
    float distance = MathRandomf() * shape.cylinder.radius;
    return {distance * sine, distance * cosine, shape.cylinder.height * (2 * MathRandomf() - 1)};
}

// In the target's own space: anywhere in a region, at a point of a route but its last.
static std::optional<vec3> find_place(const Object &target, int32_t placement) {
    if (const auto *region = ObjectGetData<Region>(&target)) return draw_place(region->shape);
    const auto *route = ObjectGetData<Route>(&target);
    if (!route || !route->path || route->path->points.empty() || placement != kDistribute) return {};
    const std::vector<vec3> &points = route->path->points;
    return points[points.size() > 1 ? size_t(RandomNext()) % (points.size() - 1) : 0];
}

static void place_root(Object *root, int32_t placement, const mat4 &place, Object *target, Bone *bone) {
    if (placement != kTransform && placement != kAttach) return; // it was placed as a whole
    mat4 position = mat4_identity();
    position.r3 = place.r3;
    ObjectSetBasis(root, position);
    if (placement != kAttach) return;
    ObjectPlace(root);
    ObjectAttach(root, target, bone);
}

void strip_creator_update(Strip *strip) {
    auto *creator = StripGetData<StripCreator>(strip);
    Scene *scene = StripGroupGetScene(strip->data.group);
    if (!StripHoldsTime(*strip, strip->data.group->playback_time) || creator->has_created) return;
    if (!scene || !creator->entity || !creator->target) return;
    RefOf<Object> target = SceneFindObject(*scene, creator->target);
    if (!target) return;
    ProfilerZone zone("strip_creator_update");
    fit_placement(creator, *target);
    int32_t placement = creator->placement;
    Bone *bone = find_bone(*target, creator->target_bone);
    mat4 place = bone ? mat4_mul(target->model_matrix, bone->pose_matrix) : target->model_matrix;
    if (auto offset = find_place(*target, placement))
        place = mat4_set_loc(place, Vec3MulMat4(*offset, place));

    creator->has_created = true; // scripts of the new objects may update the sequence
    RefOf<Strip> self = strip;
    SceneBuildNow build(scene);
    ListWalk added(&scene->objects);
    added.cursor.next = scene->objects.count;
    RefOf<Object> root = SceneAddEntity(scene, *creator->entity, place);
    if (root && target) place_root(root, placement, place, target, find_bone(*target, creator->target_bone));
    while (Object *object = added.next()) {
        object->flags |= kObjectSpawned;
        if (self) creator->objects.push_back(object);
    }
}

void strip_creator_pass(Strip *strip) {
    if (StripHoldsTime(*strip, strip->data.group->playback_time)) return;
    auto *creator = StripGetData<StripCreator>(strip);
    creator->has_created = false;
    for (Object *object : std::exchange(creator->objects, {})) {
        if (object) ObjectFree(object);
    }
}
