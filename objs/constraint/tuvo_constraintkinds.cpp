// The kinds of constraint. Each is a function that gives the matrix its owner should have, and a row. What
// the function takes says the rest: its settings, and behind them the target, which is there when it is
// called.
#include "objs/constraint/tuvo_constraint.h"

#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/constraint/tuvo_constraintsettings.h"
#include "objs/constraint/tuvo_inversekinematics.h"
#include "objs/navigation/tuvo_route.h"
#include "objs/object/tuvo_objectgroup.h"

using Pass = ConstraintPass;

// Its rotation becomes the axes; scale and location stay.
static mat4 turn(const mat4 &matrix, const mat3 &axes) {
    return mat4_set_mat3(matrix, mat3_set_scl(axes, mat4_get_scl(matrix)));
}

// One more rotation, about the owner's own axes.
static mat4 turn_further(const mat4 &matrix, const mat3 &rotation) {
    return turn(matrix, mat3_mul(mat3_normalize(mat4_get_mat3(matrix)), rotation));
}

static vec3 as_vector(AxisFlags flags, vec3) { return {float(flags.x), float(flags.y), float(flags.z)}; }
static quat as_vector(AxisFlags flags, quat) {
    return {float(flags.x), float(flags.y), float(flags.z), float(flags.w)};
}

// The numbers that have their flag, and the others from elsewhere.
template <class Vector> static Vector choose(AxisFlags flags, Vector chosen, Vector other) {
    return VecMap([](float flag, float chosen, float other) { return flag != 0 ? chosen : other; },
                  as_vector(flags, chosen), chosen, other);
}

// Where limits cross, the upper one counts for the value that it is compared with.
template <class Vector>
static Vector clamp(Vector value, const ClampSettings<Vector> &limits, bool compares_risen) {
    auto rise = [](float lock, float value, float min) { return lock != 0 && value < min ? min : value; };
    auto sink = [](float lock, float value, float max, float risen) {
        return lock != 0 && value > max ? max : risen;
    };
    Vector risen = VecMap(rise, as_vector(limits.min_lock, value), value, limits.min);
    return VecMap(sink, as_vector(limits.max_lock, value), compares_risen ? risen : value, limits.max, risen);
}

// Something that isn't a number never gets better by itself.
template <class Vector> static bool is_known(Vector kept) {
    float square = VecSquaredLength(kept);
    return square > 0 && std::isfinite(square);
}

static Object *find_target(const Pass &pass, uint32_t uid) {
    const Scene *scene = pass.constraint->object->scene;
    return scene && uid ? SceneFindObject(*scene, uid) : nullptr;
}

// In the world, of a bone where one is named.
static std::optional<mat4> find_place(const Pass &pass, const ConstraintTarget &target) {
    const Object *object = find_target(pass, target.target);
    if (!object) return {};
    const Bone *bone = target.target_bone >= 0 && target.target_bone <= UINT16_MAX
                           ? ObjectGetBone(*object, uint16_t(target.target_bone))
                           : nullptr;
    return bone ? mat4_mul(object->model_matrix, bone->pose_matrix) : object->model_matrix;
}

// So little of a direction may come from rounding, and would turn things about from frame to frame.
static bool is_lost(vec3 part, vec3 direction) {
    return VecSquaredLength(part) <= 1e-8f * VecSquaredLength(direction);
}

// The minus of the owner's Z axis looks at the point, and its X axis stays level.
static mat4 look_at(const mat4 &matrix, vec3 point) {
    vec3 z = VecNormalizeFast(mat4_get_loc(matrix) - point);
    if (VecIsZero(z)) return matrix;
    vec3 x = {-z.y, z.x, 0};
    // Every one is level when it looks straight up or down.
    x = is_lost(x, z) ? vec3{1, 0, 0} : VecNormalizeFast(x);
    return turn(matrix, {x, Vec3Cross(z, x), z});
}

static bool is_axis(int32_t axis) { return axis >= 0 && axis <= 2; }

// Right-handed axes from two of them.
static mat3 complete(int32_t a, vec3 axis_a, int32_t b, vec3 axis_b) {
    std::array<vec3, 3> axes;
    axes[a] = axis_a;
    axes[b] = axis_b;
    axes[3 - a - b] = (b - a + 3) % 3 == 1 ? Vec3Cross(axis_a, axis_b) : Vec3Cross(axis_b, axis_a);
    return std::bit_cast<mat3>(axes);
}

static vec3 direction_to(const Pass &pass, const mat4 &target, bool invert) {
    vec3 way = mat4_get_loc(target) - mat4_get_loc(pass.matrix);
    return VecNormalizeFast(invert ? -way : way);
}

// The direction that is left of a vector without what lies along another one, or nothing.
static vec3 across(vec3 v, vec3 direction) {
    vec3 rest = v - direction * (VecDot(direction, v) / VecSquaredLength(direction));
    return is_lost(rest, v) ? vec3() : VecNormalizeFast(rest);
}

static mat4 track_to(const Pass &pass, const TrackToConstraint &settings, const mat4 &target) {
    if (!is_axis(settings.axis) || !is_axis(settings.up_axis) || settings.axis == settings.up_axis)
        return pass.matrix;
    vec3 aim = direction_to(pass, target, settings.invert);
    if (VecIsZero(aim)) aim.z = settings.invert ? 1 : -1;
    vec3 up = across(settings.target_z ? Vec4ToVec3(target.r2) : vec3{0, 0, 1}, aim);
    if (VecIsZero(up)) up = across({0, 1, 0}, aim);
    if (VecIsZero(up)) up.z = 1;
    return turn(pass.matrix, complete(settings.axis, aim, settings.up_axis, up));
}

// By the shortest turn of the world's axis.
static mat4 track_axis(const Pass &pass, const TrackAxisConstraint &settings, const mat4 &target) {
    vec3 axis = {float(settings.axis == 0), float(settings.axis == 1), float(settings.axis == 2)};
    if (settings.invert) axis = -axis;
    vec3 aim = VecNormalize(mat4_get_loc(target) - mat4_get_loc(pass.matrix));
    if (VecIsZero(axis) || VecIsZero(aim)) return pass.matrix;
    vec3 pivot = Vec3Cross(axis, aim);
    float sine = VecMagnitude(pivot), cosine = VecDot(axis, aim);
    if (cosine < 0 && is_lost(pivot, aim)) // right behind, where any turn is as short
        pivot = settings.axis == 2 ? vec3{1, 0, 0} : vec3{0, 0, 1};
    return turn(pass.matrix, Vec3AxisToMat3(VecNormalize(pivot), sine, cosine));
}

static mat4 track_lock(const Pass &pass, const TrackLockConstraint &settings, const mat4 &target) {
    int32_t axis = settings.axis, lock_axis = settings.lock_axis;
    if (!is_axis(axis) || !is_axis(lock_axis) || axis == lock_axis)
        return mat4_set_mat3(pass.matrix, mat3_identity());
    auto axes = std::bit_cast<std::array<vec3, 3>>(mat4_get_mat3(pass.matrix));
    vec3 lock = axes[lock_axis];
    if (VecIsZero(lock)) return pass.matrix;
    vec3 aim = across(direction_to(pass, target, settings.invert), lock);
    if (VecIsZero(aim)) aim = across(axes[axis], lock); // no turn brings it nearer
    if (VecIsZero(aim)) return pass.matrix;
    return mat4_set_mat3(pass.matrix, complete(lock_axis, VecNormalizeFast(lock), axis, aim));
}

static mat4 track_target(const Pass &pass, const TrackTargetConstraint &, const mat4 &target) {
    return look_at(pass.matrix, mat4_get_loc(target));
}

static float get_weight(const Object &object, TrackingMethod method) {
    if (method == TrackingMethod::kObjectBounds) return object.bounds.radius;
    return method == TrackingMethod::kObjectPriority ? object.priority : 0;
}

// The middle of a group, or to the left or the right of it, where more of the group's weight lies as the
// owner sees it.
static mat4 track_objectgroup(const Pass &pass, const TrackObjectGroupConstraint &settings) {
    const Object &owner = *pass.constraint->object;
    const ObjectGroup *group =
        settings.group && owner.scene ? ListFind(owner.scene->objectgroups, settings.group) : nullptr;
    if (!group || !group->objects.count) return pass.matrix;
    LocalBounds box;
    BoundsSetAround(&box, std::span(group->objects.items, group->objects.count),
                    [](const Object *object) { return object->bounds.center; });
    vec3 way = VecNormalizeFast(box.center - mat4_get_loc(owner.model_matrix));
    vec3 left = vec3{-way.y, way.x, 0} * VecHigh(box.size);
    float left_weight = 0, right_weight = 0;
    for (const Object *object : group->objects) {
        bool is_left = VecDot(object->bounds.center - box.center, left) > 0;
        (is_left ? left_weight : right_weight) += get_weight(*object, settings.tracking);
    }
    float all = left_weight + right_weight;
    float heavier = left_weight > right_weight ? left_weight : -right_weight;
    return look_at(pass.matrix, all > 0 ? box.center + left * (heavier / all) : box.center);
}

static mat4 clamp_location(const Pass &pass, const ClampConstraint &settings) {
    return mat4_set_loc(pass.matrix, clamp(mat4_get_loc(pass.matrix), settings, true));
}

static mat4 clamp_rotation(const Pass &pass, ClampRotationConstraint &settings) {
    const Constraint &constraint = *pass.constraint;
    vec3 own = constraint.bone ? constraint.bone->transform.scale : constraint.object->transform.scale;
    vec3 &last = settings.last_rotation, scl = mat3_get_scl_near(mat4_get_mat3(pass.matrix), own);
    mat3 axes = mat3_normalize(mat4_get_mat3(pass.matrix));
    auto sign = [](float x) { return std::copysign(1.0f, x); };
    axes = mat3_scale(axes, sign(scl.x), sign(scl.y), sign(scl.z));
    vec3 angles = mat3_get_rot_near(axes, is_known(last) ? last : vec3());
    last = clamp(angles, settings, false);
    if (last == angles) return pass.matrix;
    return mat4_set_mat3(pass.matrix, mat3_set_scl(mat3_set_rot(mat3_identity(), last), scl));
}

static mat4 clamp_quaternion(const Pass &pass, ClampQuaternionConstraint &settings) {
    quat &last = settings.last_quaternion;
    quat rotation = mat3_to_quat_near(mat4_get_axes(pass.matrix), last);
    last = clamp(rotation, settings, false);
    if (settings.normalize) last = VecNormalize(last);
    return last == rotation ? pass.matrix : mat4_set_quat(pass.matrix, last);
}

static mat4 clamp_scale(const Pass &pass, const ClampConstraint &settings) {
    return mat4_set_scl(pass.matrix, clamp(mat4_get_scl(pass.matrix), settings, true));
}

static mat4 clamp_distance(const Pass &pass, const ClampDistanceConstraint &settings, const mat4 &target) {
    vec3 center = mat4_get_loc(target), way = mat4_get_loc(pass.matrix) - center;
    float length = VecMagnitude(way), influence = pass.constraint->influence;
    float min = influence * settings.min_distance, max = influence * settings.max_distance;
    bool has_direction = VecSquaredLength(way) >= 0.001f;
    if (!has_direction || (min <= length && length <= max)) return pass.matrix;
    return mat4_set_loc(pass.matrix, center + VecNormalizeFast(way) * (min > length ? min : max));
}

static mat4 clamp_middle(const Pass &pass, const ClampMiddleConstraint &settings) {
    std::optional<mat4> place_a = find_place(pass, settings.a), place_b = find_place(pass, settings.b);
    if (!place_a || !place_b) return pass.matrix;
    vec3 a = mat4_get_loc(*place_a), b = mat4_get_loc(*place_b);
    vec3 shift = VecNormalizeFast(a - b) * (VecDistance(a, b) * 0.5f * settings.equilibrium);
    return mat4_set_loc(pass.matrix, VecMid(a, b) + shift);
}

static mat4 proportional(const Pass &pass, const ProportionalConstraint &settings) {
    vec3 scl = mat4_get_scl(pass.matrix);
    float all = settings.lowest ? VecLow(scl) : VecHigh(scl);
    return mat4_set_scl(pass.matrix, {all, all, all});
}

static mat4 set_location(const Pass &pass, const SetConstraint &settings) {
    vec3 others = mat4_get_loc(pass.matrix) * pass.constraint->influence;
    return mat4_set_loc(pass.matrix, choose(settings.axis, settings.vector, others));
}

static mat4 set_rotation(const Pass &pass, const SetConstraint &settings) {
    vec3 angles = settings.vector * pass.constraint->influence;
    return mat4_set_rot(pass.matrix, choose(settings.axis, angles, {}));
}

static mat4 set_quaternion(const Pass &pass, const SetQuaternionConstraint &settings) {
    quat rotation = settings.normalize ? VecNormalizeFast(settings.quaternion) : settings.quaternion;
    return mat4_set_quat(pass.matrix,
                         choose(settings.axis, rotation * pass.constraint->influence, {0, 0, 0, 0}));
}

static mat4 set_scale(const Pass &pass, const SetConstraint &settings) {
    return mat4_set_scl(pass.matrix, choose(settings.axis, settings.vector, mat4_get_scl(pass.matrix)));
}

static mat4 copy_location(const Pass &pass, const CopyConstraint &, const mat4 &target) {
    return mat4_set_loc(pass.matrix, mat4_get_loc(target));
}

static mat4 copy_rotation(const Pass &pass, const CopyConstraint &, const mat4 &target) {
    return turn(pass.matrix, mat3_normalize(mat4_get_mat3(target)));
}

static mat4 copy_quaternion(const Pass &pass, const CopyConstraint &, const mat4 &target) {
    return mat4_set_quat(pass.matrix, mat4_get_quat(target));
}

static mat4 copy_scale(const Pass &pass, const CopyConstraint &, const mat4 &target) {
    return mat4_set_scl(pass.matrix, mat4_get_scl(target));
}

static mat4 copy_transform(const Pass &, const CopyConstraint &, const mat4 &target) { return target; }

static mat4 offset_location(const Pass &pass, const OffsetConstraint &settings) {
    return mat4_set_loc(pass.matrix, mat4_get_loc(pass.matrix) + settings.offset);
}

static mat4 offset_rotation(const Pass &pass, const OffsetConstraint &settings) {
    return turn_further(pass.matrix, mat3_set_rot(mat3_identity(), settings.offset));
}

static mat4 offset_quaternion(const Pass &pass, const OffsetQuaternionConstraint &settings) {
    quat rotation = settings.normalize ? VecNormalizeFast(settings.offset) : settings.offset;
    return turn_further(pass.matrix, QuatToMat3(rotation));
}

static mat4 offset_scale(const Pass &pass, const OffsetConstraint &settings) {
    return mat4_set_scl(pass.matrix, mat4_get_scl(pass.matrix) + settings.offset);
}

static mat4 offset_direction(const Pass &pass, const OffsetDirectionConstraint &settings,
                             const mat4 &target) {
    vec3 way = Vec4ToVec3(target.r2) * (settings.distance * pass.constraint->influence);
    return mat4_set_loc(pass.matrix, mat4_get_loc(target) - way);
}

// The owner's Y axis lies along the direction, or along its shadow on the ground.
static mat4 align(const mat4 &matrix, vec3 direction, bool tilts, bool turns) {
    if (VecIsZero(direction)) return mat4_set_rot(matrix, {});
    turns &= !is_lost({direction.x, direction.y, 0}, direction);
    return mat4_set_rot(matrix, {tilts ? Vec3AngleX(direction) : 0, 0, turns ? Vec3AngleZ(direction) : 0});
}

static mat4 billboard_align(const Pass &pass, const BillboardAlignConstraint &settings, const mat4 &target) {
    return align(pass.matrix, mat4_get_loc(pass.matrix) - mat4_get_loc(target), settings.spherical, true);
}

// Steps are shorter the more frames there are.
static mat4 acceleration_align(const Pass &pass, const AccelerationAlignConstraint &settings) {
    vec3 way = pass.constraint->object->acceleration;
    float seconds = app_run.stats.delta_time, frames = seconds ? MathMin(seconds * 60, 1) : 1;
    if (VecSquaredLength(way) < 0.001f * frames * frames) return pass.matrix;
    return align(pass.matrix, way, settings.rotation_x, settings.rotation_z);
}

// The road may have grown since it was measured, or a point of its path moved.
static float get_length(Route *route) { return RouteGetLength(route, true); }

static mat4 follow_route(const Pass &pass, FollowRouteConstraint &settings, Route &route) {
    float length = get_length(&route);
    vec3 from = RouteEvaluate(&route, length, length * settings.last_interpolation).point;
    vec3 place = RouteEvaluate(&route, length, length * settings.interpolation).point;
    // Who stands still keeps looking where he went. Steps are shorter the more frames there are: they add up.
    if (VecSquaredLength(from - place) > 0.001f) {
        settings.last_step = from - place;
        settings.last_interpolation = settings.interpolation;
    }
    pass.constraint->object->acceleration = settings.last_step;
    return mat4_set_loc(pass.matrix, place);
}

// Nothing is closest of points that all lie in one place.
static vec3 get_closest(Route *route, vec3 location) {
    return get_length(route) > 0 ? RouteGetClosestPoint(route, location).point
                                 : RouteGetPointAt(route, 0).point;
}

static mat4 follow_rail(const Pass &pass, const FollowRailConstraint &, Route &route) {
    return mat4_set_loc(pass.matrix, get_closest(&route, mat4_get_loc(pass.matrix)));
}

static mat4 follow_limits(const Pass &pass, const FollowLimitsConstraint &settings, Route &route) {
    vec3 place = mat4_get_loc(pass.matrix), origin = mat4_get_loc(route.object->model_matrix);
    vec3 way = get_closest(&route, place) - origin;
    float square = VecSquaredLength(way);
    float part = square > 0 ? MathClamp(VecDot(place - origin, way) / square, 0.0f, 1.0f) : 0;
    place = VecLerp(place, origin + way * part, settings.weight);
    return mat4_set_loc(pass.matrix,
                        VecMax(RouteGetMinBounds(&route), VecMin(RouteGetMaxBounds(&route), place)));
}

// Moves what the constraint remembers towards the value, and no further, however long the frame has taken.
template <class Vector>
static Vector smooth(Vector *kept, Vector value, float rate, Vector (*lerp)(Vector, Vector, float)) {
    const AppStats &stats = app_run.stats;
    if (!is_known(*kept) || stats.app_time == 0) *kept = value;
    return *kept = lerp(*kept, value, rate != 0 ? MathMin(rate * stats.delta_time, 1) : 1);
}

static mat4 lerp_location(const Pass &pass, LerpConstraint &settings) {
    return mat4_set_loc(pass.matrix, smooth(&settings.smoothed_value, mat4_get_loc(pass.matrix),
                                            settings.interpolation, VecLerp));
}

static mat4 lerp_rotation(const Pass &pass, LerpRotationConstraint &settings) {
    return mat4_set_quat(pass.matrix,
                         smooth(&settings.smoothed_rotation, mat3_to_quat(mat4_get_axes(pass.matrix)),
                                settings.interpolation, quat_blend));
}

static mat4 lerp_scale(const Pass &pass, LerpConstraint &settings) {
    return mat4_set_scl(pass.matrix, smooth(&settings.smoothed_value, mat4_get_scl(pass.matrix),
                                            settings.interpolation, VecLerp));
}

static mat4 lerp_acceleration(const Pass &pass, LerpConstraint &settings) {
    vec3 &acceleration = pass.constraint->object->acceleration;
    acceleration = smooth(&settings.smoothed_value, acceleration, settings.interpolation, VecLerp);
    return pass.matrix;
}

static mat4 inverse_kinematics(const Pass &pass, InverseKinematicsConstraint &settings, const mat4 &target) {
    if (pass.constraint->bone) InverseKinematicsReach(*pass.constraint, &settings, target);
    return pass.matrix;
}

static mat4 elliptic(const Pass &pass, const Elliptic &settings, const mat4 &target) {
    float influence = pass.constraint->influence, distance = influence * settings.distance;
    float x = influence * settings.angle_x * kRadiansPerDegree;
    float z = influence * settings.angle_z * kRadiansPerDegree;
    vec3 way = {std::sin(z) * std::cos(x), -std::cos(z) * std::cos(x), std::sin(x)};
    return mat4_set_loc(pass.matrix, mat4_get_loc(target) + way * distance);
}

static mat4 ortho_anchor(const Pass &pass, const OrthoAnchor &settings, Camera &camera) {
    mat4 matrix = pass.constraint->object->model_matrix;
    auto move = [&](float *place, float border) {
        *place = settings.relative ? border * settings.value : border + settings.value;
    };
    const Ortho &ortho = camera.ortho;
    if (settings.anchor == 0) move(&matrix.r3.x, ortho.left);
    if (settings.anchor == 1) move(&matrix.r3.x, ortho.right);
    if (settings.anchor == 2) move(&matrix.r3.y, ortho.top);
    if (settings.anchor == 3) move(&matrix.r3.y, ortho.bottom);
    return matrix;
}

template <class Settings> static mat4 run(mat4 (*step)(const Pass &, Settings &), const Pass &pass) {
    return step(pass, *static_cast<Settings *>(pass.constraint->data.settings));
}

// Towards a place in the world.
template <class Settings>
static mat4 run(mat4 (*step)(const Pass &, Settings &, const mat4 &), const Pass &pass) {
    Settings &settings = *static_cast<Settings *>(pass.constraint->data.settings);
    std::optional<mat4> place = find_place(pass, settings);
    return place ? step(pass, settings, *place) : pass.matrix;
}

static bool is_usable(const Camera *camera) { return camera; }
static bool is_usable(const Route *route) { return route && RouteGetPointCount(route) > 1; }

// With an object of one kind.
template <class Settings, class Record>
static mat4 run(mat4 (*step)(const Pass &, Settings &, Record &), const Pass &pass) {
    Settings &settings = *static_cast<Settings *>(pass.constraint->data.settings);
    Record *record = ObjectGetData<Record>(find_target(pass, settings.target));
    return is_usable(record) ? step(pass, settings, *record) : pass.matrix;
}

template <class Settings, class... Target>
static constexpr ConstraintKind describe(mat4 (*)(const Pass &, Settings &, Target...)) {
    using Class = std::remove_const_t<Settings>;
    ConstraintKind kind;
    kind.settings = &settings_class<Class>;
    if constexpr (requires(Class settings) { settings.local_space; })
        kind.is_local = [](const void *settings) {
            return static_cast<const Class *>(settings)->local_space;
        };
    return kind;
}

template <auto Step> static constexpr ConstraintKind kind(const char *name, const char *member) {
    ConstraintKind kind = describe(Step);
    kind.name = name;
    kind.member = member;
    kind.step = [](const Pass &pass) { return run(Step, pass); };
    return kind;
}

constinit const std::array<ConstraintKind, kConstraintKinds> constraint_kinds = {
    kind<track_to>("kTrackTo", "track_to"),
    kind<track_axis>("kTrackAxis", "track_axis"),
    kind<track_lock>("kTrackLock", "track_lock"),
    kind<track_target>("kTrackTarget", "track_target"),
    kind<track_objectgroup>("kTrackObjectGroup", "track_objectgroup"),
    kind<clamp_location>("kClampLocation", "clamp_location"),
    kind<clamp_rotation>("kClampRotation", "clamp_rotation"),
    kind<clamp_quaternion>("kClampQuaternion", "clamp_quaternion"),
    kind<clamp_scale>("kClampScale", "clamp_scale"),
    kind<clamp_distance>("kClampDistance", "clamp_distance"),
    kind<clamp_middle>("kClampMiddle", "clamp_middle"),
    kind<proportional>("kProportional", "proportional"),
    kind<set_location>("kSetLocation", "set_location"),
    kind<set_rotation>("kSetRotation", "set_rotation"),
    kind<set_quaternion>("kSetQuaternion", "set_quaternion"),
    kind<set_scale>("kSetScale", "set_scale"),
    kind<copy_location>("kCopyLocation", "copy_location"),
    kind<copy_rotation>("kCopyRotation", "copy_rotation"),
    kind<copy_quaternion>("kCopyQuaternion", "copy_quaternion"),
    kind<copy_scale>("kCopyScale", "copy_scale"),
    kind<copy_transform>("kCopyTransform", "copy_transform"),
    kind<offset_location>("kOffsetLocation", "offset_location"),
    kind<offset_rotation>("kOffsetRotation", "offset_rotation"),
    kind<offset_quaternion>("kOffsetQuaternion", "offset_quaternion"),
    kind<offset_scale>("kOffsetScale", "offset_scale"),
    kind<offset_direction>("kOffsetDirection", "offset_direction"),
    kind<billboard_align>("kBillboardAlign", "billboard_align"),
    kind<acceleration_align>("kAccelerationAlign", "acceleration_align"),
    kind<follow_route>("kFollowRoute", "follow_route"),
    kind<follow_rail>("kFollowRail", "follow_rail"),
    kind<follow_limits>("kFollowLimits", "follow_limits"),
    kind<lerp_location>("kLerpLocation", "lerp_location"),
    kind<lerp_rotation>("kLerpRotation", "lerp_rotation"),
    kind<lerp_scale>("kLerpScale", "lerp_scale"),
    kind<lerp_acceleration>("kLerpAcceleration", "lerp_acceleration"),
    kind<inverse_kinematics>("kInverseKinematics", "inverse_kinematics"),
    kind<elliptic>("kElliptic", "elliptic"),
    kind<ortho_anchor>("kOrthoAnchor", "ortho_anchor"),
};
