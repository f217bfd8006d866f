#include "objs/particle/tuvo_emission.h"

#include "objs/math/tuvo_random.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/object/tuvo_bone.h"
#include "objs/object/tuvo_scene.h"
#include "objs/particle/tuvo_particleemitter.h"

WireEmission::WireEmission() {
    axes[0].color = {1, 0, 0, 1};
    axes[1].color = {0, 1, 0, 1};
    axes[2].color = {0, 0, 1, 1};
}

static void copy_curve(Curve *curve, const Curve &from) {
    CurveClear(curve);
    curve->keyframes = from.keyframes;
    curve->speed = from.speed;
    curve->flags = from.flags;
}

static void set_wire(WireEmission *wire, const WireEmission &from) {
    wire->resolution = from.resolution;
    wire->relative = from.relative;
    for (int i = 0; i < 3; ++i) {
        wire->axes[i].cycle_mode = from.axes[i].cycle_mode;
        wire->axes[i].color = from.axes[i].color;
        wire->axes[i].track = from.axes[i].track;
        copy_curve(&wire->axes[i].curve, from.axes[i].curve);
    }
}

void EmissionSetType(EmissionData *emission, EmissionType type) {
    if (emission->type == EmissionType::kWire) {
        for (WireAxis &axis : emission->wire.axes) LvmInvalidate(&axis.curve);
    }
    emission->type =
        type < EmissionType::kCentral || type > EmissionType::kMotion ? EmissionType::kCentral : type;
    emission->cylinder = {};
    emission->cone = {};
    emission->sector = {};
    emission->cube = {};
    emission->sphere = {};
    emission->shape = {};
    emission->source = {};
    emission->motion = {};
    set_wire(&emission->wire, WireEmission());
}

void EmissionCopy(EmissionData *emission, const EmissionData &from) {
    EmissionSetType(emission, from.type);
    emission->warmstart = from.warmstart;
    emission->randomize = from.randomize;
    emission->cylinder = from.cylinder;
    emission->cone = from.cone;
    emission->sector = from.sector;
    emission->cube = from.cube;
    emission->sphere = from.sphere;
    emission->shape = from.shape;
    emission->motion = from.motion;
    set_wire(&emission->wire, from.wire);
}

float EmissionGetWarmstart(const EmissionData &emission) {
    return emission.randomize ? MathRandomf() * emission.warmstart : emission.warmstart;
}

void EmissionBeginStep(const EmissionData &emission, Particles *particles) {
    if (emission.type == EmissionType::kCylindrical)
        particles->emission_angle += emission.cylinder.step * particles->step;
    Mesh *mesh = emission.shape.mesh;
    if (!mesh || !emission.shape.restore || mesh->geometry.cache.empty()) return;
    MeshRestore(mesh);
    GeometryUpdateConvexHull(&mesh->geometry, false);
}

// Around the emitter. A random distance is for those that fill their shape.
struct Draw {
    bool is_volumetric;

    float fill() const { return is_volumetric ? MathRandomf() : 1; }
};

static constexpr float kTurn = 6.283184f, kHalfTurn = 3.141592f, kQuarterTurn = 1.570796f;

static vec3 find_place(const CylindricalEmission &cylinder, Draw draw, Particles *particles) {
    float angle = cylinder.step == 0 ? MathRandomf() * kTurn : particles->emission_angle * kRadiansPerDegree;
    particles->emission_angle += particles->step * cylinder.step;
    float radius = cylinder.radius * draw.fill();
    float height = -cylinder.height * MathRandomf() + (cylinder.centered ? cylinder.height / 2 : 0);
    return {radius * std::sin(angle), radius * std::cos(angle), height};
}

static vec3 find_place(const ConicalEmission &cone, Draw draw) {
    float angle = MathRandomf() * 360 * kRadiansPerDegree;
    float part = MathRandomf();
    float radius = draw.fill() * cone.radius * part;
    return {-radius * std::sin(angle), -radius * std::cos(angle), -part * cone.height};
}

static vec3 find_place(const SectorialEmission &sector, Draw draw) {
    float angle = (MathRandomf() * sector.angle - sector.angle / 2) * kRadiansPerDegree;
    float distance = sector.distance * draw.fill();
    float height = sector.height * MathRandomf() - sector.height / 2;
    return {-distance * std::sin(angle), height, -distance * std::cos(angle)};
}

static vec3 find_place(const CubicalEmission &cube, Draw draw) {
    float z = MathRandomf() - 0.5f, y = MathRandomf() - 0.5f, x = MathRandomf() - 0.5f;
    vec3 place = {x, y, z};
    if (draw.is_volumetric) return place * cube.size;
    float farthest = VecHigh(VecMap([](float a) { return std::fabs(a); }, place));
    return farthest == 0 ? vec3() : place * (0.5f / farthest) * cube.size;
}

static vec3 find_place(const SphericalEmission &sphere, Draw draw) {
    float x = 2 * MathRandomf() - 1, side = std::sqrt(1 - x * x);
    float angle = sphere.hemi ? MathRandomf() * kHalfTurn + kQuarterTurn : MathRandomf() * kTurn;
    float radius = sphere.radius * draw.fill();
    return vec3{x, side * std::sin(angle), side * std::cos(angle)} * radius;
}

static vec3 find_place(const WireEmission &wire, Particles *particles) {
    uint32_t *point = &particles->emission_point;
    float time = particles->playback_time;
    if (wire.relative) time = wire.resolution > 1 ? float(*point) / float(wire.resolution - 1) : 0;
    float place[3];
    for (int i = 3; i-- > 0;) {
        const Curve &curve = wire.axes[i].shown();
        bool is_scaled = wire.relative && !curve.keyframes.empty();
        float scale = is_scaled ? CurveGetDuration(&curve) : 1;
        place[i] = CurveEvaluate(&curve, time * scale, wire.axes[i].cycle_mode, false);
    }
    if (++*point >= wire.resolution) *point = 0;
    return {place[0], place[1], place[2]};
}

// One draw has only so many results.
static uint32_t choose(size_t count) {
    static constexpr uint32_t kDraws = kRandomMax + 1;
    uint32_t number = uint32_t(RandomNext());
    if (count > kDraws) number = number * kDraws + uint32_t(RandomNext());
    return uint32_t(number % count);
}

static std::optional<vec3> get_normal(Geometry *geometry, uint32_t point) {
    std::string_view vertices = geometry_need_vertices(geometry, false);
    const VertexAttribute *normal = VertexConfigFind(geometry->vertexconfig, kNormalLocation);
    std::span ranges = SideDataItems<HullPoint>(geometry->convex_hull.ranges);
    if (!normal || point >= ranges.size() || !ranges[point].count) return {};
    uint32_t vertex = SideDataItems<uint32_t>(geometry->convex_hull.indices)[ranges[point].first];
    size_t place = size_t(vertex) * geometry->vertexconfig.stride + normal->offset;
    if (place + sizeof(vec3) > vertices.size()) return {};
    return *reinterpret_cast<const vec3 *>(vertices.data() + place);
}

static std::optional<vec3> find_place(ParticlePass *pass, const ShapeEmission &shape, uint32_t slot) {
    if (!shape.mesh) return {};
    Geometry *geometry = &shape.mesh->geometry;
    std::span points = SideDataItems<vec3>(geometry->convex_hull.points);
    if (points.empty()) return {};
    uint32_t index = choose(points.size());
    vec3 place = points[index];
    std::span<vec3> velocity = ParticlesGet<kVelocityData>(*pass->particles);
    if (!pass->takes_normals || velocity.empty()) return place;
    std::optional<vec3> normal = get_normal(geometry, index);
    mat4 inverse = mat4_inverse(pass->matrix);
    if (normal && mat4_is_finite(inverse))
        velocity[slot] = VecNormalize(Vec3MulRot(*normal, mat4_transpose(inverse)));
    return place;
}

std::optional<vec3> ParticleFindTarget(const Object &object, uint32_t target, int32_t bone) {
    const Object *found = target ? SceneFindObject(*object.scene, target) : nullptr;
    if (!found) return {};
    const Bone *aimed = bone ? ObjectGetBone(*found, uint16_t(bone)) : nullptr;
    if (!aimed) return mat4_get_loc(found->model_matrix);
    return Vec4ToVec3(Vec4MulMat4(aimed->pose_matrix.r3, found->model_matrix));
}

// Halfway to the target.
static std::optional<vec3> find_place(const ParticlePass &pass, const MotionEmission &motion, uint32_t slot) {
    mat4 emitter = mat4_mul(pass.object->model_matrix, pass.emitter->local_matrix);
    mat4 inverse = mat4_inverse(emitter);
    if (!mat4_is_finite(inverse)) return {};
    vec3 start = mat4_get_loc(emitter);
    vec3 target = ParticleFindTarget(*pass.object, motion.target, motion.target_bone).value_or(start);
    vec3 middle = VecMid(start, target);
    ParticlesGet<kMotionData>(*pass.particles)[slot] = start - middle;
    return Vec3MulMat4(middle, inverse);
}

static bool follow_source(ParticlePass *pass, uint32_t slot) {
    if (!pass->source || !pass->source->active) return false;
    const LiveParticle &chosen = ParticlesGetLive(*pass->source)[choose(pass->source->active)];
    ParticlesGet<kBasisMatrixData>(*pass->particles)[slot] = ParticlePassFindSource(*pass, chosen.slot);
    ParticlesGet<kBirthData>(*pass->particles)[slot] = {
        pass->emitter->emission.count++, chosen.slot,
        ParticlesGet<kBirthData>(*pass->source)[chosen.slot].serial};
    ParticlesForget(*pass->particles, slot);
    return true;
}

static std::optional<vec3> find_place(ParticlePass *pass, uint32_t slot) {
    EmissionData *emission = &pass->emitter->emission;
    Draw draw = {(pass->emitter->flags & kEmitterVolumetric) != 0};
    switch (emission->type) {
    case EmissionType::kCylindrical:
        return find_place(emission->cylinder, draw, pass->particles);
    case EmissionType::kConical:
        return find_place(emission->cone, draw);
    case EmissionType::kSectorial:
        return find_place(emission->sector, draw);
    case EmissionType::kCubical:
        return find_place(emission->cube, draw);
    case EmissionType::kSpherical:
        return find_place(emission->sphere, draw);
    case EmissionType::kShape:
        return find_place(pass, emission->shape, slot);
    case EmissionType::kWire:
        return find_place(emission->wire, pass->particles);
    case EmissionType::kMotion:
        return find_place(*pass, emission->motion, slot);
    default:
        return vec3();
    }
}

bool ParticleEmitterEmit(ParticlePass *pass, uint32_t slot) {
    EmissionData *emission = &pass->emitter->emission;
    if (emission->type == EmissionType::kSource) return follow_source(pass, slot);
    ParticlesForget(*pass->particles, slot); // the place may come with a velocity
    std::optional<vec3> place = find_place(pass, slot);
    if (!place) return false;
    mat4 *matrix = &ParticlesGet<kBasisMatrixData>(*pass->particles)[slot];
    *matrix = mat4_translate(pass->matrix, place->x, place->y, place->z);
    ParticlesGet<kBirthData>(*pass->particles)[slot] = {emission->count++};
    return true;
}

// How far a sector of more than half a turn reaches forward.
static float get_front(const SectorialEmission &sector) {
    float angle = std::fmod(sector.angle, 360.0f);
    if (angle < 0) angle += 360;
    return angle > 180 ? angle / 360 * sector.distance : 0;
}

static std::pair<vec3, vec3> get_box(const EmissionData &emission) {
    auto upright = [](float radius, float bottom, float top) {
        return std::pair<vec3, vec3>({-radius, -radius, bottom}, {radius, radius, top});
    };
    switch (emission.type) {
    case EmissionType::kCylindrical: {
        auto [radius, height, centered, step] = emission.cylinder;
        return upright(radius, centered ? -height / 2 : -height, centered ? height / 2 : 0);
    }
    case EmissionType::kConical:
        return upright(emission.cone.radius, -emission.cone.height, 0);
    case EmissionType::kSectorial: {
        float side = emission.sector.distance * 0.75f, height = emission.sector.height / 2;
        return {{-side, -height, -emission.sector.distance}, {side, height, get_front(emission.sector)}};
    }
    case EmissionType::kCubical:
        return {emission.cube.size * -0.5f, emission.cube.size * 0.5f};
    case EmissionType::kSpherical:
        return upright(emission.sphere.radius, -emission.sphere.radius,
                       emission.sphere.hemi ? 0 : emission.sphere.radius);
    case EmissionType::kShape: {
        if (!emission.shape.mesh) break;
        const LocalBounds &bounds = emission.shape.mesh->geometry.localbounds;
        return {bounds.min, bounds.max};
    }
    case EmissionType::kWire: {
        vec3 low, high;
        uint16_t samples = uint16_t(emission.wire.resolution);
        for (int i = 0; i < 3; ++i) {
            const Curve &curve = emission.wire.axes[i].shown();
            if (curve.keyframes.empty()) continue;
            (&low.x)[i] = CurveGetMin(&curve, samples);
            (&high.x)[i] = CurveGetMax(&curve, samples);
        }
        return {low, high};
    }
    default:
        break;
    }
    return upright(1, -1, 1);
}

LocalBounds EmissionGetBounds(const EmissionData &emission) {
    auto [min, max] = get_box(emission);
    LocalBounds bounds;
    BoundsSetExtent(&bounds, min, max);
    return bounds;
}
