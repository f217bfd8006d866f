#include "objs/constraint/tuvo_inversekinematics.h"

#include <algorithm>
#include <numbers>
#include <span>

// In the object's space. A chain runs from its base to its end.
struct ChainLink {
    Bone *bone;
    mat4 start; // as the animation has it
    mat4 pose;
};
using ChainLinks = std::span<ChainLink>;

static vec3 get_place(const ChainLink &joint) { return mat4_get_loc(joint.pose); }

// The shortest one that takes a direction to another.
static quat get_turn(vec3 from, vec3 to) {
    from = VecNormalize(from), to = VecNormalize(to);
    if (VecIsZero(from) || VecIsZero(to)) return {};
    auto [x, y, z] = Vec3Cross(from, to);
    quat turn = {x, y, z, 1 + VecDot(from, to)};
    if (VecSquaredLength(turn) > 1e-10f) return VecNormalize(turn);
    auto [a, b, c] = VecNormalize(Vec3Ortho(from));
    return {a, b, c, 0};
}

static void turn_axes(mat4 *pose, quat turn) {
    auto turned = [&](vec4 axis) { return Vec3ToVec4(Vec3MulQuat(Vec4ToVec3(axis), turn), axis.w); };
    *pose = {turned(pose->r0), turned(pose->r1), turned(pose->r2), pose->r3};
}

static void swing(ChainLinks chain, vec3 goal) {
    vec3 base = get_place(chain.front());
    quat turn = get_turn(get_place(chain.back()) - base, goal - base);
    for (ChainLink &joint : chain) {
        vec3 place = base + Vec3MulQuat(get_place(joint) - base, turn);
        turn_axes(&joint.pose, turn);
        joint.pose = mat4_set_loc(joint.pose, place);
    }
}

// A chain that is being bent.
struct ChainBend {
    std::vector<vec3> places;   // of the joints
    std::vector<float> lengths; // of the links behind them
    float length;
    vec3 direction; // from the base to the goal
    float distance;
    vec3 side; // where the joints lie, seen from that line
    bool is_straight;
};

static void begin_bend(ChainBend *begun, ChainLinks chain, vec3 goal, std::span<const vec3> start) {
    ChainBend &bend = *begun;
    bend.places.clear();
    bend.lengths.clear();
    bend.length = 0;
    bend.side = {};
    vec3 base = get_place(chain.front());
    for (const ChainLink &joint : chain) {
        vec3 place = get_place(joint);
        if (!bend.places.empty()) bend.lengths.push_back(VecDistance(place, bend.places.back()));
        bend.places.push_back(place);
    }
    for (float length : bend.lengths) bend.length += length;
    if (start.size() == chain.size())
        std::ranges::transform(start, bend.places.begin(),
                               [&](vec3 place) { return base + place - start[0]; });
    bool is_at_base = goal == base; // any direction does
    bend.direction = VecNormalize(is_at_base ? bend.places.back() - base : goal - base);
    bend.distance = VecDistance(goal, base);

    auto across = [&](vec3 v) { return v - bend.direction * VecDot(v, bend.direction); };
    for (vec3 place : bend.places) {
        vec3 side = across(place - base);
        if (VecSquaredLength(side) > VecSquaredLength(bend.side)) bend.side = side;
    }
    bend.is_straight = VecMagnitude(bend.side) < bend.length * 1e-3f;
    if (bend.is_straight) {
        bend.side = across(VecNormalize(Vec4ToVec3(chain[1].pose.r2)));
        if (VecMagnitude(bend.side) < 0.3f) bend.side = across(VecNormalize(Vec4ToVec3(chain[1].pose.r0)));
    }
    bend.side = VecNormalize(bend.side);
}

static void fold_two(ChainBend *bend) {
    float a = bend->lengths[0], b = bend->lengths[1];
    float distance = MathClamp(bend->distance, std::fabs(a - b), a + b);
    float along = distance > 0 ? (a * a - b * b + distance * distance) / (2 * distance) : 0;
    float aside = std::sqrt(std::max(a * a - along * along, 0.0f));
    bend->places[1] = bend->places[0] + bend->direction * along + bend->side * aside;
    bend->places[2] = bend->places[0] + bend->direction * distance;
}

// Puts each joint at the length of its link from the one before it.
template <class Place, class Length> static void pull(Place place, Place end, Length length) {
    for (Place before = place++; place != end; before = place++, ++length)
        *place = *before + VecNormalize(*place - *before) * *length;
}

static void fold_many(ChainBend *bend, int32_t iterations) {
    static constexpr float kTolerance = 1e-4f; // of the chain's length
    std::vector<vec3> &places = bend->places;
    vec3 base = places[0], goal = base + bend->direction * bend->distance;
    float slack = bend->length * bend->length - bend->distance * bend->distance;
    if (slack <= 0) {
        for (size_t i = 1; i < places.size(); ++i)
            places[i] = places[i - 1] + bend->direction * bend->lengths[i - 1];
        return;
    }
    // Joints in one line would never leave it.
    for (size_t i = 1; i < places.size() && bend->is_straight; ++i) {
        float part = std::numbers::pi_v<float> * float(i) / float(bend->lengths.size());
        places[i] += bend->side * (std::sqrt(slack) * 0.5f * std::sin(part));
    }
    for (int32_t i = std::min(iterations, 1000); i > 0; --i) {
        if (VecDistance(places.back(), goal) < bend->length * kTolerance) return;
        places.back() = goal;
        pull(places.rbegin(), places.rend(), bend->lengths.rbegin());
        places[0] = base;
        pull(places.begin(), places.end(), bend->lengths.begin());
    }
}

// Until the end is at the goal, or as near as it gets.
static void reach(ChainLinks chain, vec3 goal, const InverseKinematicsConstraint &settings,
                  std::span<const vec3> start = {}) {
    size_t links = chain.size() - 1;
    bool is_simple = links <= 2 && !settings.generic_solver;
    if (!links || (!is_simple && settings.max_iterations <= 0)) return;
    swing(chain, goal);
    if (links == 1) return;
    static ChainBend bend; // keeps its memory
    begin_bend(&bend, chain, goal, start);
    if (is_simple) {
        fold_two(&bend);
    } else {
        fold_many(&bend, settings.max_iterations);
    }
    quat turn;
    for (size_t i = 0; i < chain.size(); ++i) {
        if (i < links)
            turn =
                get_turn(get_place(chain[i + 1]) - get_place(chain[i]), bend.places[i + 1] - bend.places[i]);
        turn_axes(&chain[i].pose, turn);
        chain[i].pose = mat4_set_loc(chain[i].pose, bend.places[i]);
    }
}

// The last link takes on the target's rotation, and the others bring it where its end is at the goal again.
static void turn_last_link(ChainLinks chain, vec3 goal, quat rotation,
                           const InverseKinematicsConstraint &settings) {
    ChainLink &end = chain.back(), &last = chain[chain.size() - 2];
    quat before = mat3_to_quat(mat4_get_axes(last.pose));
    quat after = VecNormalize(quat_blend(before, rotation, settings.rotation_weight));
    quat turn = QuatMul(after, QuatConjugate(before));
    vec3 link = Vec3MulQuat(get_place(end) - get_place(last), turn);
    reach(chain.first(chain.size() - 1), goal - link, settings);
    last.pose = mat4_set_quat(last.pose, after);
    turn_axes(&end.pose, turn);
    end.pose = mat4_set_loc(end.pose, get_place(last) + link);
}

static vec3 get_goal(ChainLinks chain, vec3 target, const InverseKinematicsConstraint &settings) {
    vec3 base = get_place(chain.front()), end = get_place(chain.back());
    float weight = settings.position_weight;
    if (!settings.weight_nlerp) return VecLerp(end, target, weight);
    vec3 direction = VecLerp(VecNormalize(end - base), VecNormalize(target - base), weight);
    float distance = VecDistance(end, base) * (1 - weight) + VecDistance(target, base) * weight;
    return base + VecNormalize(direction) * distance;
}

static void collect(Bone *bone, int32_t links, std::vector<ChainLink> *chain) {
    chain->clear();
    for (; bone && int64_t(chain->size()) <= std::max(links, 0); bone = BoneGetParent(*bone))
        chain->push_back({bone, {}, {}});
    std::ranges::reverse(*chain);
    const Bone *root = BoneGetParent(*chain->front().bone);
    mat4 pose = root ? root->pose_matrix : mat4_identity();
    for (ChainLink &joint : *chain)
        joint.pose = joint.start = pose = mat4_mul(pose, joint.bone->transform.basis_matrix);
}

static void place_bone(const ChainLink &joint, const Constraint &constraint, const mat4 &target,
                       const InverseKinematicsConstraint &settings) {
    Bone *bone = joint.bone;
    bool is_end = bone == constraint.bone;
    mat4 pose = bone->pose_matrix; // where its parent has taken it
    // Links that turn take along what hangs from them, and keep their lengths while the chain is faded in.
    if (is_end ? settings.stretch_node : !settings.joint_rotations) pose.r3 = joint.pose.r3;
    if (is_end && settings.rotate_node && settings.align_node) {
        pose = mat4_set_quat(pose, mat3_to_quat(mat4_get_axes(target)));
    } else if (!is_end || settings.rotate_node) {
        pose = mat4_set_mat3(pose, mat4_get_mat3(settings.joint_rotations ? joint.pose : joint.start));
    }
    bone->pose_matrix = constraint_blend(bone->pose_matrix, pose, constraint.influence);
    bone->flags |= kBoneSolved;
    for (Constraint *other : bone->constraints) {
        if (other->flags & kConstraintEnabled && other->data.type != ConstraintType::kInverseKinematics)
            ConstraintEvaluate(other);
    }
    BonePoseChildren(bone);
}

void InverseKinematicsReach(const Constraint &constraint, InverseKinematicsConstraint *settings,
                            const mat4 &target) {
    static std::vector<ChainLink> chain; // keeps its memory
    mat4 local = mat4_mul(mat4_inverse(constraint.object->model_matrix), target);
    if (!mat4_is_finite(local)) return; // the object has shrunk to nothing
    collect(constraint.bone, settings->chain_length, &chain);
    vec3 goal = get_goal(chain, mat4_get_loc(local), *settings);
    reach(chain, goal, *settings, settings->solution);
    if (settings->rotation_weight > 0 && chain.size() > 1)
        turn_last_link(chain, goal, mat3_to_quat(mat4_get_axes(local)), *settings);
    settings->solution.clear();
    auto is_finite = [](const ChainLink &joint) { return mat4_is_finite(joint.pose); };
    if (settings->continuous && std::ranges::all_of(chain, is_finite))
        std::ranges::transform(chain, std::back_inserter(settings->solution), get_place);
    for (const ChainLink &joint : chain) place_bone(joint, constraint, local, *settings);
}
