// What energy fields do: one test of whether a place lies in the field, then one effect on what is there.
// Nothing but the place, the velocity and the kind of push differs between bodies and particles.
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_utils.h"
#include "objs/math/tuvo_random.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/particle/tuvo_particlesystem.h"
#include "objs/particle/tuvo_tunnel.h"
#include "objs/physics/tuvo_softbody.h"

static vec3 get_axis(const mat4 &frame) { return -Vec4ToVec3(frame.r2); }

// Cones open from their tip at one end to the other.
enum ConeTip { kTipBehind, kTipAtOrigin };

// The field's shape at its place.
struct FieldVolume {
    int32_t type;
    vec3 sizes;
    mat4 inverse; // of a box's frame
    vec3 start;   // a ball's middle; else a long shape's end
    vec3 axis;    // from there to the other end; a cone's has unit length
};

static FieldVolume place_volume(const EnergyField &field, const mat4 &frame, ConeTip tip) {
    FieldVolume volume = {field.shape.type, EnergyFieldGetSizes(field), {}, mat4_get_loc(frame), {}};
    if (volume.type == kBox) volume.inverse = mat4_inverse(frame);
    if (volume.type != kCylinder && volume.type != kCone) return volume;
    vec3 way = get_axis(frame) * volume.sizes.x;
    if (volume.type == kCylinder || tip == kTipBehind) {
        volume.start += way;
        way = -way;
    }
    volume.axis = volume.type == kCone ? VecNormalizeFast(way) : way;
    return volume;
}

// What has no size, or no inverse, makes no comparison true.
static bool holds(const FieldVolume &volume, vec3 place) {
    vec3 sizes = volume.sizes, way = place - volume.start;
    float height = sizes.x, radius = sizes.y, along = VecDot(way, volume.axis);
    switch (volume.type) {
    case kBox: {
        vec3 local = Vec3MulMat4(place, volume.inverse);
        return std::fabs(local.x) < sizes.x / 2 && std::fabs(local.y) < sizes.y / 2 && local.z > -sizes.z &&
               local.z < 0;
    }
    case kSphere:
        return VecMagnitude(way) <= sizes.x;
    case kCylinder: {
        float square = height * height;
        return along >= 0 && along <= square &&
               VecSquaredLength(way) - along * along / square <= radius * radius;
    }
    default: // round at its tip, more of a bowl than a cone
        return along >= 0 && along <= height &&
               VecSquaredLength(way - along * volume.axis) < 2 * radius * along / height;
    }
}

static vec3 get_turbulence(float force) {
    if (force == 0) return {};
    auto draw = [force] { return 2 * force * float(RandomNext()) / kRandomMax - force; };
    float z = draw(), y = draw(), x = draw();
    return {x, y, z};
}

// Of what is so far from the field's origin and moves like this.
static vec3 get_push(const EnergyField &field, vec3 axis, vec3 offset, vec3 velocity) {
    float force = energyfield_attenuation(field, offset, VecMagnitude(offset)) * field.strength;
    auto get_direction = [&] {
        switch (field.object->data.subkind) {
        case kWind:
            return axis;
        case kSwirl:
            return VecNormalizeFast(Vec3Cross(axis, offset));
        case kDrag:
            return -velocity;
        case kReflect:
            return Vec3Reflect(VecNormalizeFast(velocity), axis);
        default:
            return VecNormalizeFast(offset);
        }
    };
    bool is_random = field.object->data.subkind == kTurbulence;
    return (is_random ? get_turbulence(force) : get_direction() * force) * field.influence;
}

// The new offset of what a spinning field turns.
static vec3 get_spun(const EnergyField &field, vec3 axis, vec3 offset) {
    float speed = energyfield_attenuation(field, offset, VecMagnitude(offset)) * field.strength;
    if (!VecIsZero(axis)) offset = Vec3MulQuat(offset, QuatRotate(speed * app_run.stats.delta_time, axis));
    return offset * field.influence;
}

static void wake(const PhysicObject &body) {
    int32_t state = PhysicObjectGetActivationState(&body);
    if (state != kDeactivated && state != kDisableSimulation) return;
    if (body.softbody) {
        SoftBodyActivate(body.softbody, true);
    } else {
        RigidBodyActivate(body.rigidbody, true);
    }
}

static vec3 get_velocity(const PhysicObject &body) {
    const vec3 *velocity =
        body.softbody ? SoftBodyGetVelocity(body.softbody, -1) : RigidBodyGetLinearVelocity(body.rigidbody);
    return velocity ? *velocity : vec3();
}

static void push_body(const PhysicObject &body, vec3 force) {
    if (body.softbody) {
        SoftBodyAddForce(body.softbody, -1, force);
    } else {
        RigidBodyApplyCentralForce(body.rigidbody, force);
    }
}

// The shape that finds bodies stands where the object is; only what the field does follows its local matrix.
static void act_on_body(const EnergyField &field, Object *object) {
    ProfilerZone zone("energyfield_evaluate_object");
    int32_t type = field.object->data.subkind;
    const mat4 &origin = field.object->model_matrix;
    mat4 matrix = ObjectFindPlace(*object);
    vec3 place = mat4_get_loc(matrix), offset = place - mat4_get_loc(origin);
    if (type != kTunnel && !holds(place_volume(field, origin, kTipBehind), place)) return;

    PhysicObject *body = object->physicobject;
    wake(*body);
    mat4 frame = mat4_mul(origin, field.local_matrix);
    vec3 axis = get_axis(frame);
    if (type == kTunnel) {
        if (!TunnelCarry(TunnelBuild(field, frame), &place, app_run.stats.delta_time)) return;
    } else if (type == kSpin) {
        place = mat4_get_loc(frame) + get_spun(field, axis, offset);
    } else {
        vec3 velocity = get_velocity(*body);
        if (type == kDrag) velocity = VecNormalizeFast(velocity); // the same force at any speed
        return push_body(*body, get_push(field, axis, offset, velocity));
    }
    PhysicObjectPut(body, mat4_set_loc(matrix, place), false);
}

static void carry_particles(const EnergyField &field, const mat4 &frame, const Particles &particles) {
    Tunnel tunnel = TunnelBuild(field, frame);
    std::span<mat4> places = ParticlesGet<kBasisMatrixData>(particles);
    std::span<vec3> velocities = ParticlesGet<kVelocityData>(particles);
    std::span<vec3> forces = ParticlesGet<kForceData>(particles);
    for (LiveParticle live : ParticlesGetLive(particles)) {
        vec3 place = mat4_get_loc(places[live.slot]);
        if (!TunnelCarry(tunnel, &place, app_run.stats.delta_time)) continue;
        places[live.slot] = mat4_set_loc(places[live.slot], place);
        velocities[live.slot] = {};
        if (!forces.empty()) forces[live.slot] = {};
    }
}

// In the order of their slots, as random draws follow it.
static void push_particles(const EnergyField &field, const mat4 &frame, const Particles &particles) {
    static constexpr uint32_t kOpensAtOrigin = 1 << kWind | 1 << kDrag | 1 << kReflect | 1 << kTurbulence;
    int32_t type = field.object->data.subkind;
    FieldVolume volume = place_volume(field, frame, kOpensAtOrigin & 1u << type ? kTipAtOrigin : kTipBehind);
    vec3 origin = mat4_get_loc(frame), axis = get_axis(frame);
    std::span<mat4> places = ParticlesGet<kBasisMatrixData>(particles);
    std::span<vec3> velocities = ParticlesGet<kVelocityData>(particles);
    std::span<const LiveParticle> live = ParticlesGetLive(particles);
    for (size_t i = live.size(); i-- > 0;) {
        mat4 *place = &places[live[i].slot];
        vec3 *velocity = &velocities[live[i].slot], offset = mat4_get_loc(*place) - origin;
        if (!holds(volume, mat4_get_loc(*place))) continue;
        if (type == kSpin) {
            *place = mat4_set_loc(*place, origin + get_spun(field, axis, offset));
        } else {
            *velocity += get_push(field, axis, offset, *velocity) * app_run.stats.delta_time;
        }
    }
}

static void act_on_particles(const EnergyField &field, const ParticleSystem &system) {
    ProfilerZone zone("energyfield_evaluate_particlesystem_particles");
    const ParticleNetwork *network = ParticleSystemGetNetwork(system);
    mat4 world = mat4_mul(field.object->model_matrix, field.local_matrix);
    for (size_t i = network ? network->particleemitters.count : 0; i-- > 0;) {
        if (*field.filter && !utils_match_any(field.filter, network->particleemitters[i]->name)) continue;
        ParticlePlay play = ParticleSystemGetPlay(system, i);
        if (!play.particles || ParticlesGet<kVelocityData>(*play.particles).empty()) continue;
        play.particles->sums |= ParticleDataBit(kVelocityData);
        mat4 frame = play.is_local ? mat4_mul(mat4_inverse(system.object->model_matrix), world) : world;
        bool is_tunnel = field.object->data.subkind == kTunnel;
        (is_tunnel ? carry_particles : push_particles)(field, frame, *play.particles);
    }
}

bool EnergyFieldEvaluate(const EnergyField *field, Object *object) {
    if (!object) return false;
    const ParticleSystem *system = ObjectGetData<ParticleSystem>(object);
    if (system && field->inclusion_mask & fParticles) {
        act_on_particles(*field, *system);
        return true;
    }
    if (!object->physicobject || PhysicObjectIsStatic(object->physicobject)) return false;
    if (!ObjectIsIncluded(*object, field->inclusion_mask, field->filter)) return false;
    act_on_body(*field, object);
    return true;
}
