// What constraints make of their owner. Every kind stands in one table: an owner, a target and what becomes
// of the owner, worked out apart from this code.
#include "objs/base/tuvo_run.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/object/tuvo_objectgroup.h"
#include "objs/object/tuvo_objecttext.h"
#include "tests/object_fixture.h"
#include "tests/written.h"

#include <regex>

static std::string member_list() {
    std::string text = "constraint_members={";
    for (const ConstraintKind &kind : constraint_kinds) text += std::string("'") + kind.member + "',";
    return text + '}';
}

struct ConstraintTest : ObjectTest {
    ConstraintTest() {
        owner = add("owner@1"), target = add("target@2");
        run(member_list() + R"(
            owner, target = scn:GetObject('1'), scn:GetObject('2')
            -- adds an enabled one, of the kind whose settings have the name, and gives its settings, too
            function constrain(object, member)
                for number, each in ipairs(constraint_members) do
                    if each == member then
                        local constraint = object:AddConstraint(member, number - 1)
                        constraint.enabled = true
                        return constraint, constraint.data[member]
                    end
                end
            end return 1)");
    }
    ~ConstraintTest() override { app_run.stats = {}; }

    static mat4 place(const std::array<vec3, 4> &rows) {
        return {Vec3ToVec4(rows[0], 0), Vec3ToVec4(rows[1], 0), Vec3ToVec4(rows[2], 0),
                Vec3ToVec4(rows[3], 1)};
    }
    static void put(Object *object, const std::array<vec3, 4> &rows) { object->model_matrix = place(rows); }

    Object *owner, *target;
};

static void ExpectNear(const mat4 &matrix, const std::array<vec3, 4> &rows, float tolerance = 4e-3f) {
    auto given = std::bit_cast<std::array<vec4, 4>>(matrix);
    for (size_t i = 0; i < 4; ++i) {
        vec3 row = Vec4ToVec3(given[i]);
        EXPECT_TRUE(VecDistance(row, rows[i]) <= tolerance * (1 + VecMagnitude(rows[i])))
            << "row " << i << " is " << row.x << ' ' << row.y << ' ' << row.z << ", not " << rows[i].x << ' '
            << rows[i].y << ' ' << rows[i].z;
    }
}

using Rows = std::array<vec3, 4>;
static constexpr Rows kPlain = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}}};
static constexpr Rows kScaled = {{{2, 0, 0}, {0, 3, 0}, {0, 0, 4}, {5, 6, 7}}};
static constexpr Rows kTurned = {{{0, 2, 0}, {-3, 0, 0}, {0, 0, 4}, {5, 6, 7}}}; // by 90 degrees about Z
static constexpr Rows kMirrored = {{{-2, 0, 0}, {0, 3, 0}, {0, 0, 4}, {5, 6, 7}}};
static constexpr Rows kSheared = {{{1, 0, 0}, {1, 1, 0}, {0, 0, 1}, {}}};
static constexpr Rows kFar = {{{0, 5, 0}, {-6, 0, 0}, {0, 0, 7}, {11, 12, 13}}};

static constexpr Rows moved(Rows rows, vec3 location) {
    rows[3] = location;
    return rows;
}

struct StepCase {
    const char *member;
    const char *settings; // of "it"; "cst" is the constraint
    Rows owner, target, result;
};

TEST_F(ConstraintTest, EveryKindPlacesItsOwner) {
    static const StepCase kCases[] = {
        // Y looks at the target, and Z leans upwards.
        {"track_to", "", kPlain, moved(kPlain, {10, 0, 0}), {{{0, -1, 0}, {1, 0, 0}, {0, 0, 1}, {}}}},
        {"track_to",
         "it.invert = true",
         kPlain,
         moved(kPlain, {10, 0, 0}),
         {{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {}}}},
        {"track_to", "", kPlain, kPlain, {{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {}}}},
        {"track_to", "", kPlain, moved(kPlain, {0, 0, 9}), {{{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {}}}},
        {"track_to", "it.up_axis = 1", kScaled, kFar, kScaled},
        {"track_to", "it.axis = 7", kScaled, kFar, kScaled},
        {"track_to",
         "it.axis, it.up_axis = 0, 1",
         kMirrored,
         moved(kPlain, {5, 9, 7}),
         {{{0, -2, 0}, {0, 0, -3}, {-4, 0, 0}, {5, 6, 7}}}},
        {"track_axis",
         "",
         kTurned,
         moved(kPlain, {9, 6, 7}),
         {{{0, -2, 0}, {3, 0, 0}, {0, 0, 4}, {5, 6, 7}}}},
        {"track_axis", "", kPlain, moved(kPlain, {0, 9, 0}), kPlain},
        {"track_axis",
         "it.invert = true",
         kPlain,
         moved(kPlain, {0, 9, 0}),
         {{{-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {}}}},
        {"track_axis", "", kTurned, moved(kPlain, {5, 6, 7}), kTurned},
        {"track_lock",
         "it.axis, it.lock_axis = 1, 2",
         kScaled,
         moved(kPlain, {9, 6, 99}),
         {{{0, -1, 0}, {1, 0, 0}, {0, 0, 1}, {5, 6, 7}}}},
        {"track_lock", "", kTurned, kFar, moved(kPlain, {5, 6, 7})},
        {"track_lock", "it.axis, it.lock_axis = 1, 2", kScaled, moved(kPlain, {5, 6, 99}),
         moved(kPlain, {5, 6, 7})},
        {"track_target", "", kPlain, moved(kPlain, {10, 0, 0}), {{{0, -1, 0}, {0, 0, 1}, {-1, 0, 0}, {}}}},
        {"track_target", "", kTurned, moved(kPlain, {5, 6, 0}), kScaled},
        {"track_target", "", kTurned, moved(kPlain, {5, 6, 7}), kTurned},

        {"clamp_location", "it.min_lock_x, it.min.x, it.max_lock_y, it.max.y = 1, 6, 1, -4",
         moved(kScaled, {5, -3, 2}), kPlain, moved(kScaled, {6, -4, 2})},
        {"clamp_location", "it.min_lock_x, it.min.x, it.max_lock_x, it.max.x = 1, 3, 1, 1", kPlain, kPlain,
         moved(kPlain, {1, 0, 0})},
        {"clamp_rotation", "it.min_lock_z, it.min.z = 1, 90", kScaled, kPlain, kTurned},
        {"clamp_rotation", "it.max_lock_z, it.max.z = 1, 0", kTurned, kPlain, kScaled},
        {"clamp_rotation", "", kMirrored, kPlain, kMirrored},
        {"clamp_quaternion",
         "it.max_lock_z, it.max.z, it.normalize = 1, 0.5, 1",
         moved({{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}}, {}),
         kPlain,
         {{{0.333334f, 0.9428082f, 0}, {-0.9428082f, 0.333334f, 0}, {0, 0, 1}, {}}}},
        {"clamp_scale",
         "it.min_lock_x, it.min.x, it.max_lock_z, it.max.z = 1, 2.5, 1, 3.5",
         kTurned,
         kPlain,
         {{{0, 2.5f, 0}, {-3, 0, 0}, {0, 0, 3.5f}, {5, 6, 7}}}},
        {"clamp_scale", "", kMirrored, kPlain, {{{2, 0, 0}, {0, -3, 0}, {0, 0, -4}, {5, 6, 7}}}},
        {"clamp_distance", "it.min_distance, it.max_distance = 2, 4", moved(kPlain, {3, 4, 0}), kPlain,
         moved(kPlain, {2.39628f, 3.19504f, 0})},
        {"clamp_distance", "it.min_distance, it.max_distance = 10, 20", moved(kPlain, {3, 4, 0}), kPlain,
         moved(kPlain, {5.99069f, 7.98759f, 0})},
        {"clamp_middle", "it.targetA, it.targetB = 2, 3", kScaled, moved(kPlain, {10, 0, 0}),
         moved(kScaled, {5, 0, 1})},
        {"clamp_middle", "it.targetA, it.targetB, it.equilibrium = 2, 3, 2", kScaled,
         moved(kPlain, {10, 0, 0}), moved(kScaled, {14.98398f, 0, -0.9968f})},
        {"clamp_middle", "it.targetA = 2", kScaled, moved(kPlain, {10, 0, 0}), kScaled},
        {"proportional",
         "it.lowest = true",
         kTurned,
         kPlain,
         {{{0, 2, 0}, {-2, 0, 0}, {0, 0, 2}, {5, 6, 7}}}},
        {"proportional", "", kTurned, kPlain, {{{0, 4, 0}, {-4, 0, 0}, {0, 0, 4}, {5, 6, 7}}}},

        {"set_location", "it.axis_x, it.vector = 1, Vec3:Set(10, 20, 30)", kScaled, kPlain,
         moved(kScaled, {10, 6, 7})},
        {"set_location", "it.axis_x, it.vector, cst.influence = 1, Vec3:Set(10, 0, 0), 0.5",
         moved(kPlain, {2, 4, 6}), kPlain, moved(kPlain, {6, 3, 4.5f})},
        {"set_rotation",
         "it.axis_x, it.axis_y, it.axis_z, it.vector = 1, 1, 1, Vec3:Set(30, 40, 50)",
         kScaled,
         kPlain,
         {{{0.98483f, 1.17365f, -1.28556f},
           {-1.37047f, 2.40862f, 1.14906f},
           {2.96334f, 0.42012f, 2.6537f},
           {5, 6, 7}}}},
        {"set_rotation", "", kTurned, kPlain, kScaled},
        {"set_quaternion",
         "it.axis_z, it.axis_w, it.quaternion, it.normalize = 1, 1, Quat:Set(0, 0, 5, 5), 1", kScaled, kPlain,
         kTurned},
        {"set_scale",
         "it.axis_x, it.axis_z, it.vector = 1, 1, Vec3:Set(7, 8, 9)",
         kTurned,
         kPlain,
         {{{0, 7, 0}, {-3, 0, 0}, {0, 0, 9}, {5, 6, 7}}}},

        {"copy_location", "", kScaled, kFar, moved(kScaled, {11, 12, 13})},
        {"copy_rotation", "", kScaled, kFar, kTurned},
        {"copy_rotation", "", kScaled, kMirrored, {{{-2, 0, 0}, {0, 3, 0}, {0, 0, 4}, {5, 6, 7}}}},
        {"copy_quaternion", "", kScaled, kFar, kTurned},
        {"copy_quaternion", "", kScaled, kMirrored, kScaled},
        {"copy_scale", "", kScaled, kFar, {{{5, 0, 0}, {0, 6, 0}, {0, 0, 7}, {5, 6, 7}}}},
        {"copy_transform", "", kScaled, kFar, kFar},

        {"offset_location", "it.offset = Vec3:Set(1, 2, 3)", kTurned, kPlain, moved(kTurned, {6, 8, 10})},
        {"offset_location",
         "",
         kSheared,
         kPlain,
         {{{0.92979f, -0.3681f, 0}, {0.52057f, 1.31492f, 0}, {0, 0, 1}, {}}}},
        {"offset_rotation",
         "it.offset = Vec3:Set(90, 90, 0)",
         kPlain,
         kPlain,
         {{{0, 0, -1}, {1, 0, 0}, {0, -1, 0}, {}}}},
        {"offset_rotation", "it.offset = Vec3:Set(0, 0, 90)", kScaled, kPlain, kTurned},
        {"offset_quaternion", "it.offset, it.normalize = Quat:Set(0, 0, 1, 1), 1", kScaled, kPlain, kTurned},
        {"offset_scale",
         "it.offset = Vec3:Set(1, -1, 0.5)",
         kTurned,
         kPlain,
         {{{0, 3, 0}, {-2, 0, 0}, {0, 0, 4.5f}, {5, 6, 7}}}},
        {"offset_direction", "it.distance = 3", kTurned, kFar, moved(kTurned, {11, 12, -8})},

        {"billboard_align",
         "",
         kTurned,
         moved(kPlain, {5, 10, 7}),
         {{{-2, 0, 0}, {0, -3, 0}, {0, 0, 4}, {5, 6, 7}}}},
        {"billboard_align",
         "it.spherical = true",
         kPlain,
         moved(kPlain, {0, -1, 1}),
         {{{1, 0, 0}, {0, 0.7071f, -0.7071f}, {0, 0.7071f, 0.7071f}, {}}}},
        {"billboard_align", "it.spherical = true", kTurned, moved(kPlain, {5, 6, 7}), kScaled},
        {"acceleration_align",
         "owner.acceleration = Vec3:Set(1, 0, 1)",
         kPlain,
         kPlain,
         {{{0, -1, 0}, {0.7071f, 0, 0.7071f}, {-0.7071f, 0, 0.7071f}, {}}}},
        {"acceleration_align", "owner.acceleration = Vec3:Set(0.0316, 0, 0)", kTurned, kPlain, kTurned},

        {"elliptic", "it.angle_x, it.angle_z, it.distance = 30, 90, 10", kScaled, moved(kPlain, {1, 2, 3}),
         moved(kScaled, {9.6603f, 1.99977f, 7.99992f})},
        {"elliptic", "it.distance = 10", kScaled, moved(kPlain, {1, 2, 3}), moved(kScaled, {1, -8, 3})},
        {"ortho_anchor", "it.target, it.value = 4, 0.5", kScaled, kPlain, moved(kScaled, {-7.5f, 6, 7})},
        {"ortho_anchor", "it.target, it.anchor, it.value, it.relative = 4, 3, 0.5, true", kScaled, kPlain,
         moved(kScaled, {5, -2.25f, 7})},
        {"ortho_anchor", "it.value = 0.5", kScaled, kPlain, kScaled},
    };
    put(add("other@3"), moved(kPlain, {0, 0, 2}));
    add("lens@4", nullptr, ObjectType::kCamera);
    run("local ortho = scn:GetObject('4').data.camera.ortho"
        " ortho.left, ortho.right, ortho.top, ortho.bottom = -8, 8, 4.5, -4.5 return 1");
    for (const StepCase &each : kCases) {
        SCOPED_TRACE(std::string(each.member) + ": " + each.settings);
        put(owner, each.owner);
        put(target, each.target);
        owner->acceleration = {};
        std::string code = std::string("cst, it = constrain(owner, '") + each.member + "')";
        if (code.find("ortho") == code.npos && code.find("middle") == code.npos)
            code += " pcall(function() it.target = 2 end) ";
        EXPECT_EQ(run(code + each.settings + " return 1"), "1");
        mat4 result = ConstraintEvaluate(owner->constraints[0]);
        ExpectNear(result, each.result);
        EXPECT_EQ(result, owner->model_matrix);
        ObjectRemoveConstraint(owner, nullptr);
    }
}

// What aims finds its target in line with the axis that the rest of its rotation depends on. It stays whole,
// and doesn't turn about when the target trembles.
TEST_F(ConstraintTest, HoldStillWhenTheirTargetIsInLine) {
    struct {
        const char *member, *settings;
        bool is_below;
    } static const kCases[] = {
        {"track_lock", "it.axis, it.lock_axis = 0, 2", false},
        {"track_to", "it.target_z = true", false},
        {"track_to", "", true},
        {"track_axis", "it.axis = 2", true},
        {"track_target", "", true},
        {"billboard_align", "", true},
        {"billboard_align", "it.spherical = true", true},
    };
    for (auto [member, settings, is_below] : kCases) {
        SCOPED_TRACE(std::string(member) + ": " + settings);
        run(std::string("cst, it = constrain(owner, '") + member + "') it.target = 2 " + settings +
            " return 1");
        for (int i = 1; i < 100; ++i) {
            vec3 angles = vec3{37, 61, 83} * (is_below ? 0 : float(i)), place = {3, 0.1f * float(i), -7};
            mat4 start = mat4_set_loc_rot_scl(place, angles, {1, 1, 1});
            auto aim = [&](vec3 tremble) {
                owner->model_matrix = start;
                vec3 way = Vec4ToVec3(start.r2) * -6;
                target->model_matrix = mat4_set_loc(start, place + way + tremble);
                return mat4_get_mat3(ConstraintEvaluate(owner->constraints[0]));
            };
            mat3 still = aim({}), trembling = aim({1e-6f, -2e-6f, 1e-6f});
            ASSERT_NEAR(VecDot(Vec3Cross(still.r0, still.r1), still.r2), 1, 0.02f) << i;
            ASSERT_LT(VecDistance(still.r0, trembling.r0), 0.01f) << i;
            ASSERT_LT(VecDistance(still.r1, trembling.r1), 0.01f) << i;
        }
        ObjectRemoveConstraint(owner, nullptr);
    }
}

// Three things before the owner, of which two lie to its left.
TEST_F(ConstraintTest, LooksAtGroups) {
    run("group = scn:AddObjectGroup('group') cst, it = constrain(owner, 'track_objectgroup') it.group = group.uid"
        " return 1");
    ExpectNear(ConstraintEvaluate(owner->constraints[0]), kPlain);
    ObjectGroup *group = scene.objectgroups[0];
    struct {
        float y, radius;
        uint16_t priority;
    } static const kThings[] = {{-5, 1, 1}, {5, 1, 3}, {1, 2, 1}};
    for (auto [y, radius, priority] : kThings) {
        Object *thing = add("thing");
        thing->bounds.center = {10, y, 0};
        thing->bounds.radius = radius;
        thing->priority = priority;
        ObjectGroupAddObject(group, thing);
    }
    auto expect_aim = [&](int tracking, float y) {
        run("it.tracking = " + std::to_string(tracking) + " return 1");
        vec3 z = Vec4ToVec3(ConstraintEvaluate(owner->constraints[0]).r2);
        EXPECT_NEAR(z.y / z.x, y / 10, 1e-3f) << tracking;
        EXPECT_LT(z.x, 0);
    };
    for (auto [tracking, y] : {std::pair(0, 0.0f), {1, 3.75f}, {2, 4.0f}, {5, 0.0f}}) expect_aim(tracking, y);
    for (Object *thing : group->objects) thing->priority = 0;
    expect_aim(2, 0);
    SceneRemoveObjectGroup(&scene, nullptr);
}

// By 10 degrees about Z at first, and then half the way to each of the others.
TEST_F(ConstraintTest, BlendsByItsInfluence) {
    auto turned = [](float angle) { return mat4_rotate(mat4_identity(), angle, 0, 0, 1); };
    run("cst, it = constrain(owner, 'copy_transform') it.target, cst.influence = 2, 0.5 return 1");
    for (auto [to, result] : {std::pair(100, 55), {200, -75}, {10, 10}}) {
        owner->model_matrix = mat4_scale(turned(10), 1, 2, 3);
        target->model_matrix = mat4_set_loc(mat4_scale(turned(float(to)), 3, 2, 1), {4, 0, 0});
        mat4 wanted = mat4_set_loc(mat4_scale(turned(float(result)), 2, 2, 2), {2, 0, 0});
        ExpectNear(ConstraintEvaluate(owner->constraints[0]),
                   {Vec4ToVec3(wanted.r0), Vec4ToVec3(wanted.r1), Vec4ToVec3(wanted.r2), {2, 0, 0}});
    }
    // What stays as it is isn't turned inside out meanwhile.
    put(owner, kMirrored);
    put(target, moved(kMirrored, {7, 8, 9}));
    ExpectNear(ConstraintEvaluate(owner->constraints[0]), moved(kMirrored, {6, 7, 8}));
    run("cst.influence = 0 return 1");
    ExpectNear(ConstraintEvaluate(owner->constraints[0]), moved(kMirrored, {6, 7, 8}));
}

TEST_F(ConstraintTest, SmoothsOverTime) {
    struct Case {
        const char *member;
        Rows first, then, result;
    };
    static const Case kCases[] = {
        {"lerp_location", moved(kTurned, {1, 1, 1}), kTurned, moved(kTurned, {2, 2.25f, 2.5f})},
        {"lerp_rotation",
         kScaled,
         kTurned,
         {{{1.847759f, 0.765366f, 0}, {-1.148049f, 2.771639f, 0}, {0, 0, 4}, {5, 6, 7}}}},
        {"lerp_rotation", kMirrored, kMirrored, kMirrored},
        {"lerp_scale",
         moved(kPlain, {5, 6, 7}),
         kTurned,
         {{{0, 1.25f, 0}, {-1.5f, 0, 0}, {0, 0, 1.75f}, {5, 6, 7}}}},
    };
    app_run.stats.app_time = 3;
    app_run.stats.delta_time = 0.5f;
    for (const Case &each : kCases) {
        SCOPED_TRACE(each.member);
        run(std::string("cst, it = constrain(owner, '") + each.member + "') it.interpolation = 0.5 return 1");
        Constraint *constraint = owner->constraints[0];
        put(owner, each.first);
        ExpectNear(ConstraintEvaluate(constraint), each.first);
        put(owner, each.then);
        ExpectNear(ConstraintEvaluate(constraint), each.result);
        app_run.stats.delta_time = 9; // a hitch leads no further than to the goal
        put(owner, each.then);
        ExpectNear(ConstraintEvaluate(constraint), each.then);
        app_run.stats.delta_time = 0.5f;
        // One frame without a place isn't remembered.
        owner->model_matrix.r0.x = owner->model_matrix.r3.x = NAN;
        ConstraintEvaluate(constraint);
        put(owner, each.then);
        ExpectNear(ConstraintEvaluate(constraint), each.then);
        ObjectRemoveConstraint(owner, nullptr);
    }
    run("cst, it = constrain(owner, 'lerp_acceleration') it.interpolation = 0.5 return 1");
    for (auto [given, result] :
         {std::pair(vec3{1, 1, 1}, vec3{1, 1, 1}), {{4, 0, 0}, {1.75f, 0.75f, 0.75f}}}) {
        owner->acceleration = given;
        ConstraintEvaluate(owner->constraints[0]);
        EXPECT_EQ(owner->acceleration, result);
    }
}

TEST_F(ConstraintTest, WorksInUpdates) {
    Object *child = add("child@5", owner);
    move(owner, {10, 0, 0});
    move(child, {1, 0, 0});
    run(R"(
        child = scn:GetObject('5')
        a, first = constrain(child, 'offset_location')
        b, second = constrain(child, 'clamp_location')
        first.offset, first.local_space, second.min_lock_x, second.min.x = Vec3:Set(0, 1, 0), true, true, 12
        return 1)");
    auto update = [&] {
        ObjectUpdate(owner, true);
        return mat4_get_loc(child->model_matrix);
    };
    EXPECT_EQ(update(), (vec3{12, 1, 0}));
    EXPECT_EQ(update(), (vec3{12, 1, 0})); // not once more from there
    run("b.influence = 0.5 return 1");
    EXPECT_EQ(update(), (vec3{11.5f, 1, 0}));
    run("a.flags = 4 return 1"); // the last to work now, and it begins with the basis again
    EXPECT_EQ(update(), (vec3{11, 1, 0}));
    run("a.enabled, b.enabled = false, false return 1");
    EXPECT_EQ(update(), (vec3{11, 0, 0}));
    // One that looks for an object that is gone rests.
    run("cst, it = constrain(child, 'copy_location') it.target = 2 return 1");
    move(target, {7, 7, 7});
    ObjectUpdate(target, true);
    EXPECT_EQ(update(), (vec3{7, 7, 7}));
    ObjectFree(target);
    EXPECT_EQ(update(), (vec3{11, 0, 0}));
}

TEST_F(ConstraintTest, LimitWhatIsMirroredOnOneAxis) {
    run("cst, it = constrain(owner, 'clamp_rotation') it.max_lock_z, it.max.z = true, 30"
        " owner.scale = Vec3:Set(1, 1, -2) return 1");
    for (float turn : {0.0f, 50.0f}) {
        owner->transform.rotation.z = turn;
        ObjectUpdateBasis(owner);
        ObjectUpdate(owner, true);
        mat4 wanted = mat4_set_loc_rot_scl({}, {0, 0, std::min(turn, 30.0f)}, {1, 1, -2});
        EXPECT_NEAR(VecDistance(owner->model_matrix.r0, wanted.r0), 0, 1e-3f) << turn;
        EXPECT_NEAR(VecDistance(owner->model_matrix.r2, wanted.r2), 0, 1e-3f) << turn;
    }
}

// However short the steps are that the frames cut its way into.
TEST_F(ConstraintTest, TurnItsOwnerTheWayItGoes) {
    run("constrain(owner, 'acceleration_align') return 1");
    app_run.stats.delta_time = 0.005f;
    for (int step = 0; step < 9; ++step) {
        move(owner, {0.01f * float(step), 0, 0});
        ObjectUpdate(owner, true);
    }
    EXPECT_NEAR(owner->model_matrix.r1.x, 1, 1e-3f);
}

// What they add is no part of the place that their owner takes along.
TEST_F(ConstraintTest, AddOnceWhereverTheirOwnerHangs) {
    run("cst, it = constrain(owner, 'offset_location') it.offset = Vec3:Set(0, 0, 1) return 1");
    auto height = [](Object *object) {
        ObjectUpdate(object, true);
        return object->model_matrix.r3.z;
    };
    EXPECT_EQ(height(owner), 1);
    ObjectAttach(owner, target);
    EXPECT_EQ(height(owner), 1);
    EXPECT_EQ(height(ObjectDuplicate(*owner, fConstraints)), 1);
    EXPECT_EQ(height(ObjectDuplicate(*owner, 0)), 1); // where it was seen
    ObjectDetach(owner);
    EXPECT_EQ(height(owner), 1);
    run("cst, it = constrain(owner, 'copy_location') it.target, cst.influence = 2, 0.5 return 1");
    float half = height(owner);
    Object *other = add("other");
    ObjectAttach(owner, other);
    EXPECT_EQ(height(owner), half);
    // Nor does it shrink by being handed on.
    run("cst, it = constrain(owner, 'track_target') it.target = 2 return 1");
    for (int i = 0; i < 99; ++i) {
        height(owner);
        ObjectAttach(owner, other);
    }
    EXPECT_NEAR(mat4_get_scl(owner->model_matrix).x, 1, 1e-3f);
}

// A hand holds a sword by its grip, and lets go before or after the sword has left its knight.
TEST_F(ConstraintTest, LeaveWhatTheyHeldWhereItIsPutDown) {
    auto lift = [&](float height) {
        move(target, {0, 0, height});
        ObjectUpdate(target, true);
    };
    for (bool lets_go_first : {true, false}) {
        lift(5);
        ObjectAttach(owner, add("knight"));
        run(R"(
            cst, it = constrain(owner, 'copy_location') it.target = 2
            cst, it = constrain(owner, 'offset_location') it.offset = Vec3:Set(0, 0, 1)
            cst, it = constrain(owner, 'offset_rotation') it.offset = Vec3:Set(90, 0, 0) return 1)");
        ObjectUpdate(owner, true);
        lift(7); // the sword's turn hasn't come yet
        if (lets_go_first) ObjectRemoveConstraint(owner, nullptr);
        ObjectDetach(owner);
        ObjectRemoveConstraint(owner, nullptr);
        ObjectUpdate(owner, true);
        EXPECT_EQ(owner->model_matrix.r3.z, 6);
        move(owner, {});
    }
}

TEST_F(ConstraintTest, LeaveWhatTheyHeldWhenItsParentWalksOrIsPutDown) {
    Object *knight = add("knight"), *gem = add("gem");
    run("cst, it = constrain(owner, 'offset_location') it.offset = Vec3:Set(0, 0, 5) return 1");
    ObjectAttach(owner, knight);
    ObjectAttach(knight, target);
    ObjectUpdate(target, true);
    ObjectAttach(gem, owner);
    ObjectUpdate(target, true);
    ObjectDetach(knight);
    ObjectDetach(gem);
    EXPECT_EQ(gem->transform.basis_matrix.r3.z, 0);

    move(knight, {1, 0, 0});
    ObjectRemoveConstraint(owner, nullptr);
    ObjectDetach(owner);
    EXPECT_EQ(mat4_get_loc(owner->transform.basis_matrix), (vec3{1, 0, 5}));
}

TEST_F(ConstraintTest, LeaveWhatTheyOnlyTurnWithItsParent) {
    Object *plane = add("plane");
    ObjectAttach(owner, plane);
    run("cst, it = constrain(owner, 'track_target') it.target = 2 return 1");
    ObjectUpdate(plane, true);
    move(plane, {100, 0, 0});
    ObjectPlace(plane); // the owner's turn hasn't come yet
    ObjectDetach(owner);
    EXPECT_EQ(owner->transform.basis_matrix.r3.x, 100);
}

// Between two updates, when what they look at has been moved, and in a pause.
TEST_F(ConstraintTest, LeaveTheirOwnerWhereAScriptHasPutIt) {
    Object *parent = add("parent"), *other = add("other");
    add("eye@4", nullptr, ObjectType::kCamera);
    auto place = [&] {
        ObjectUpdate(other, true);
        ObjectUpdate(owner, true);
        ObjectRemoveConstraint(owner, nullptr);
        return mat4_get_loc(owner->model_matrix);
    };
    run("cst, it = constrain(owner, 'ortho_anchor') it.target = 4 return 1");
    move(owner, {0, 3, 0});
    ObjectAttach(owner, other);
    EXPECT_EQ(place().y, 3);

    ObjectAttach(owner, parent);
    for (vec3 scale : {vec3{1, 1, 1}, vec3{}}) {
        parent->transform.scale = scale;
        move(parent, {});
        ObjectUpdate(parent, true);
        run("cst, it = constrain(owner, 'clamp_location') it.local_space, it.max_lock_x, it.max.x = 1, 1, 1 return 1");
        move(parent, {9, 0, 0});
        ObjectDetach(owner);
        ObjectRemoveConstraint(owner, nullptr);
        EXPECT_EQ(place().x, 9);
        move(owner, {});
        ObjectAttach(owner, parent);
    }

    ObjectDetach(owner);
    app_run.stats.app_time = 1;
    app_run.stats.delta_time = 0.1f;
    run("cst, it = constrain(owner, 'lerp_location') it.interpolation = 1 return 1");
    for (float x : {1, 11}) {
        move(owner, {x, 0, 0});
        ObjectUpdate(owner, true);
    }
    EXPECT_EQ(owner->model_matrix.r3.x, 2);
    app_run.stats.delta_time = 0;
    ObjectAttach(owner, other);
    EXPECT_EQ(place().x, 2);
    EXPECT_EQ(owner->transform.basis_matrix.r3.x, 11);
}

TEST_F(ConstraintTest, ScriptsHaveLists) {
    ExpectScripts({
        {"owner:AddConstraint('Look@77', 0).uid", "77"},
        {"owner:AddConstraint('Look', 10).name", "Look"},
        {"owner.constraint_count", "2"},
        {"owner:GetConstraint('77').data.type", "0"},
        {"owner:GetConstraint('Look').data.type", "10"},
        {"owner:GetConstraintAt(0).influence..owner:GetConstraintAt(0).flags", "10"},
        {"owner:GetConstraintAt(0).part_index..owner:GetConstraintAt(0).object.name", "-1owner"},
        {"owner:GetConstraintAt(2)", "nil"},
        {"Constraint.ConstraintType.kOrthoAnchor", "37"},
        {"Constraint.TrackingMethod.kObjectPriority", "2"},
        {"owner:GetConstraintAt(0).data.clamp_middle", "nil"},
        {"owner:GetConstraintAt(1).data.clamp_middle.target_boneB", "-1"},
        {"owner:SwapConstraints(0, 1) and owner:GetConstraintIndex(owner:GetConstraint('77'))", "1"},
        {"owner:SetConstraintIndex(owner:GetConstraint('77'), 0)", "true"},
        {"target:RemoveConstraint(owner:GetConstraintAt(0))", "false"},
    });
    run("cst = owner:GetConstraintAt(0) dat = cst.data it = dat.track_to return 1");
    ExpectScripts({
        {"return (function() cst.enabled = 0 cst.flags = 4 cst.flags = -1 return cst.flags end)()", "4"},
        {"return (function() it.target_z = 0 return it.target_z end)()", "true"},
        {"return (function() it.target = -1 end)()", "[string \"test\"]:1: number must not be negative"},
        {"return (function() cst.name = 'Look' return cst.name end)()", "Look"},
        {"return (function() cst.name = 'Look1.5' return cst.name end)()", "Look1.5"},
        {"return (function() owner:GetConstraintAt(1).name = 'Look1.5' return owner:GetConstraintAt(1).name end)()",
         "Look0"},
        {"owner:GetConstraintAt(0):Evaluate().r3.w", "1"},
        {"owner:RemoveConstraintAt(7)", "false"},
        {"owner:RemoveConstraintAt(-1)", "true"},
        {"return pcall(function() return cst.name end)", "false"},
        {"return pcall(function() return dat.type end)", "false"},
        {"return pcall(function() return it.axis end)", "false"},
        // No kind: nothing happens.
        {"owner:AddConstraint('none', 99):Evaluate().r3.w", "1"},
        {"owner:AddConstraint('none', -1).data.track_to", "nil"},
    });
    for (int i = 2; i < 255; ++i) EXPECT_TRUE(ObjectAddConstraint(owner, "more", {}));
    EXPECT_FALSE(ObjectAddConstraint(owner, "more", {}));
    EXPECT_EQ(owner->constraints.count, 255);
}

// Gives each number of all kinds a value of its own, and compares what is saved of copies.
TEST_F(ConstraintTest, CopiesSayTheSame) {
    run(R"(
        for number, member in ipairs(constraint_members) do
            local cst, it = constrain(owner, member)
            cst.influence = number / 64
            for _, name in ipairs{'axis', 'up_axis', 'lock_axis', 'tracking', 'min_distance', 'max_distance', 'target_boneA',
                'target_boneB', 'equilibrium', 'distance', 'interpolation', 'weight', 'chain_length', 'max_iterations',
                'position_weight', 'rotation_weight', 'angle_x', 'angle_z', 'anchor', 'value', 'target_bone'} do
                pcall(function() it[name] = #name + number end)
            end
            for _, name in ipairs{'target', 'targetA', 'targetB'} do pcall(function() it[name] = 2 end) end
            for _, name in ipairs{'invert', 'target_z', 'min_lock_x', 'min_lock_z', 'max_lock_y', 'max_lock_w', 'local_space', 'normalize',
                'lowest', 'axis_y', 'axis_w', 'spherical', 'generic_solver', 'continuous', 'weight_nlerp', 'stretch_node', 'rotate_node',
                'align_node', 'relative'} do
                pcall(function() it[name] = true end)
            end
            for _, name in ipairs{'rotation_x', 'joint_rotations'} do pcall(function() it[name] = false end) end
            for i, name in ipairs{'min', 'max', 'vector', 'quaternion', 'offset'} do
                pcall(function() it[name].x, it[name].y, it[name].z = i, number, i + number end)
                pcall(function() it[name].w = number * 2 end)
            end
        end return 1)");
    ObjectAttach(target, owner);
    auto saved = [](const Object &object) {
        std::string text =
            WrittenText([&](LuaText *text) { ConstraintsWriteLua(object.constraints, "obj", text); });
        return std::regex_replace(text, std::regex("@[0-9]+"), "");
    };
    std::string text = saved(*owner);
    EXPECT_TRUE(text.starts_with("local cst=obj:AddConstraint(\"track_to\",0)\n"
                                 "cst.flags=1\n"
                                 "cst.influence=0.015625\n"
                                 "local dat=cst.data.track_to\n"
                                 "dat.target=2\n"
                                 "dat.target_bone=12\n"
                                 "dat.axis=5\n"
                                 "dat.invert=true\n"
                                 "dat.up_axis=8\n"
                                 "dat.target_z=true\n"
                                 "cst=obj:AddConstraint(\"track_axis\",1)\n"))
        << text.substr(0, 400);
    Object *copy = ObjectDuplicate(*owner, fConstraints | fAttachments | fRoot);
    ASSERT_TRUE(copy && copy->attachments.count == 1);
    // The copies look at the copy of the target.
    std::string uid = std::to_string(copy->attachments[0]->uid);
    EXPECT_EQ(saved(*copy),
              std::regex_replace(text, std::regex("(dat.target[AB]?)=2\n"), "$1=" + uid + "\n"));
    EXPECT_EQ(ObjectDuplicate(*owner, fAttachments)->constraints.count, 0);
}
