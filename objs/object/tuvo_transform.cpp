#include "objs/object/tuvo_transform.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_profiler.h"

#include <numbers>
#include <utility>
#include <vector>

// The axes after the rotation. More exact than what scripts have for this: a matrix may be taken apart and
// made again in every frame, and nobody shall see the object turn.
static mat3 get_axes(vec4 rotation, bool is_quaternion) {
    if (is_quaternion) {
        quat q = VecIsZero(rotation) ? quat() : VecNormalize(Vec4ToQuat(rotation));
        return {Vec3MulQuat({1, 0, 0}, q), Vec3MulQuat({0, 1, 0}, q), Vec3MulQuat({0, 0, 1}, q)};
    }
    auto turn = [](float degrees, vec3 axis) {
        double angle = degrees * (std::numbers::pi / 180);
        return Vec3AxisToMat3(axis, float(std::sin(angle)), float(std::cos(angle)));
    };
    mat3 y_and_z = mat3_mul(turn(rotation.z, {0, 0, 1}), turn(rotation.y, {0, 1, 0}));
    return mat3_mul(y_and_z, turn(rotation.x, {1, 0, 0}));
}

// With Y at a quarter turn, turns about X and Z come to the same: Z stays near what it was, X does the rest.
static vec3 get_angles(mat3 axes, vec3 before) {
    auto [x, y, z] = axes;
    float flat = std::hypot(x.x, x.y);
    if (flat > 0.016f) return mat3_get_rot_near(axes, before);
    float about_z = before.z / kDegreesPerRadian;
    if (flat > 1e-6f) {
        float side = std::cos(std::atan2(x.y, x.x) - about_z) < 0 ? -1 : 1;
        about_z = std::atan2(x.y * side, x.x * side);
    }
    float s = std::sin(about_z), c = std::cos(about_z);
    vec3 angles = {std::atan2(s * z.x - c * z.y, c * y.y - s * y.x), std::atan2(-x.z, c * x.x + s * x.y),
                   about_z};
    return angles * kDegreesPerRadian;
}

// Turns two axes in their plane until they lie along their rows as well as they can.
static void fit_pair(vec3 *a, vec3 *b, vec3 row_a, vec3 row_b) {
    vec2 turn =
        VecNormalize(vec2{VecDot(*a, row_a) + VecDot(*b, row_b), VecDot(*b, row_a) - VecDot(*a, row_b)});
    if (VecIsZero(turn)) return;
    vec3 turned = *a * turn.x + *b * turn.y;
    *b = *b * turn.x - *a * turn.y;
    *a = turned;
}

// The rotation nearest to the rows, of which longer ones count more. What they leave open stays as it is in
// the axes. Four rounds are enough for rows at right angles; sheared ones take more.
static mat3 fit_axes(mat3 axes, mat3 rows) {
    for (int round = 0; round < 8; ++round) {
        fit_pair(&axes.r0, &axes.r1, rows.r0, rows.r1);
        fit_pair(&axes.r1, &axes.r2, rows.r1, rows.r2);
        fit_pair(&axes.r2, &axes.r0, rows.r2, rows.r0);
    }
    return axes;
}

static mat3 transform_axes(Transform *transform, bool is_quaternion) {
    Transform::Turn turn = {transform->rotation, is_quaternion};
    if (!EqualBits(turn, transform->turn)) {
        transform->turn = turn;
        transform->axes = get_axes(turn.rotation, is_quaternion);
    }
    return transform->axes;
}

void TransformCompose(Transform *transform, bool is_quaternion) {
    auto [x, y, z] = transform->scale;
    mat3 axes = mat3_scale(transform_axes(transform, is_quaternion), x, y, z);
    transform->basis_matrix = mat3_to_mat4(axes, Vec3ToVec4(transform->location, 1));
    transform->is_waiting = false;
}

void TransformDecompose(Transform *transform, bool is_quaternion) {
    TransformFollow(transform, transform->basis_matrix, is_quaternion);
}

static bool is_same(mat3 a, mat3 b, float rounding) {
    auto is_near = [&](vec3 a, vec3 b) { return VecDistance(a, b) <= rounding * VecMagnitude(b); };
    return a == b || (is_near(a.r0, b.r0) && is_near(a.r1, b.r1) && is_near(a.r2, b.r2));
}

void TransformFollow(Transform *transform, const mat4 &matrix, bool is_quaternion, float rounding) {
    vec4 &rotation = transform->rotation;
    vec3 &scale = transform->scale;
    transform->is_waiting = false;
    if (is_quaternion && VecIsZero(rotation))
        rotation.w = 1; // turns nothing either, and can be turned further
    mat3 rows = mat4_get_mat3(matrix), axes = transform_axes(transform, is_quaternion);
    transform->location = mat4_get_loc(matrix);
    if (is_same(rows, mat3_scale(axes, scale.x, scale.y, scale.z), rounding)) return; // these make it already
    // Otherwise a sprite that looks to the left by its scale would lie on its back once it has turned.
    scale = mat3_get_scl_near(rows, scale);
    axes = fit_axes(axes, mat3_scale(rows, scale.x, scale.y, scale.z));
    rotation = is_quaternion ? QuatToVec4(mat3_to_quat_near(axes, Vec4ToQuat(rotation)))
                             : Vec3ToVec4(get_angles(axes, Vec4ToVec3(rotation)), 0);
}

// The nearest rotation to a matrix. What has no extent is turned as the other one. Blending takes thousands
// apart, which hardly ever are sheared.
static mat3 get_turn(mat3 rows, const mat3 *other) {
    vec3 scale = mat3_get_scl(rows);
    rows = mat3_scale(rows, scale.x, scale.y, scale.z);
    if (mat3_has_right_angles(rows)) return mat3_normalize(rows);
    return fit_axes(other ? get_turn(*other, nullptr) : mat3_identity(), rows);
}

// A matrix as a turn and what happens before it: scale, also mirroring, and shear.
struct Turned {
    quat turn;
    mat3 rest;

    Turned(mat3 rows, mat3 other) : turn(mat3_to_quat(get_turn(rows, &other))) {
        rest = mat3_mul(mat3_transpose(get_axes(QuatToVec4(turn), true)), rows);
    }
};

mat4 TransformBlend(const mat4 &from, const mat4 &to, float weight) {
    if (weight == 0) return from;
    if (weight == 1) return to;
    mat3 start = mat4_get_mat3(from), goal = mat4_get_mat3(to);
    Turned a(start, goal), b(goal, start);
    mat3 axes = get_axes(QuatToVec4(quat_blend(a.turn, b.turn, weight)), true);
    mat3 rest = {VecLerp(a.rest.r0, b.rest.r0, weight), VecLerp(a.rest.r1, b.rest.r1, weight),
                 VecLerp(a.rest.r2, b.rest.r2, weight)};
    return mat3_to_mat4(mat3_mul(axes, rest), VecLerp(from.r3, to.r3, weight));
}

struct TransformChange {
    Transform *transform;
    Ref owner;
    void (*compose)(void *owner);
};

static std::vector<TransformChange> queue;
static uint32_t pass_dispatches = UINT32_MAX; // the events that were under way when a pass began

TransformPass::TransformPass() : dispatches(&pass_dispatches, event_dispatches) {}

void TransformUpdate(Transform *transform, void *owner, void (*compose)(void *owner)) {
    if (pass_dispatches != event_dispatches) return compose(owner);
    if (std::exchange(transform->is_waiting, true)) return;
    if (RefGet(transform->owner) != owner) transform->owner = RefTo(owner);
    queue.push_back({transform, transform->owner, compose});
}

// The transforms of a crowd lie far apart, so memory is asked for each some time before its turn.
static void fetch(const Transform *transform) {
    for (size_t i = 0; i < sizeof *transform; i += 64) {
        __builtin_prefetch(reinterpret_cast<const char *>(transform) + i);
    }
}

// The last that came first.
template <class Visit> static void take_queue(Visit visit) {
    while (!queue.empty()) {
        if (queue.size() > 8) fetch(queue[queue.size() - 9].transform);
        TransformChange change = queue.back();
        queue.pop_back();
        void *owner = RefGet(change.owner);
        if (owner && change.transform->is_waiting) visit(change, owner);
    }
}

void AnmProcessQueue() {
    ProfilerZone zone("AnmProcessQueue");
    take_queue([](const TransformChange &change, void *owner) { change.compose(owner); });
}

void AnmClearQueue() {
    take_queue([](const TransformChange &change, void *) { change.transform->is_waiting = false; });
}
