// Particles that meet the World's bodies without having bodies of their own: a ray looks ahead of each.
#include "objs/base/tuvo_profiler.h"
#include "objs/object/tuvo_object.h"
#include "objs/particle/tuvo_modifiers.h"
#include "objs/particle/tuvo_particleemitter.h"
#include "objs/physics/tuvo_world.h"
#include "objs/physics/tuvo_worldray.h"

static void set_layers(const ParticlePass &pass, const CollisionLayerModifier &settings) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*pass.particles);
    if (objects.empty()) return;
    for (uint32_t slot : pass.slots()) {
        PhysicObject *body = objects[slot] ? objects[slot]->physicobject : nullptr;
        if (!body) continue;
        body->collisionlayer_mask = settings.mask;
        body->collisionlayer_filter = settings.filter;
        WorldNoteChange(body);
    }
}

void ParticleModifierCollisionLayer(ParticlePass *pass, const CollisionLayerModifier *settings) {
    ProfilerZone zone("ParticleModifierCollisionLayer");
    if (pass->phase == kInitialPhase) return set_layers(*pass, *settings);
    pass->collision_mask = settings->mask;
    pass->collision_filter = settings->filter;
}

void ParticleModifierCollisionCallback(ParticlePass *pass) { pass->reports_contacts = true; }

// Particles may live in the space of an object. Rays don't.
struct ParticleSpace {
    mat4 world, inverse;

    explicit ParticleSpace(const ParticlePlay &play)
        : world(play.is_local ? play.object->model_matrix : mat4_identity()), inverse(mat4_inverse(world)) {}
};

// One step of all particles.
struct Collisions {
    ParticlePass &pass;
    const CollisionModifier &settings;
    ParticleSpace space{pass};
    float step = pass.particles->step;
    AgeOrTime at{*pass.particles};
    std::span<float> duration = ParticlesGet<kDurationData>(*pass.particles);
    std::span<vec3> velocity = ParticlesGet<kVelocityData>(*pass.particles);
    std::span<vec3> force = ParticlesGet<kForceData>(*pass.particles);
    std::span<mat4> places = ParticlesGet<kBasisMatrixData>(*pass.particles);
    std::span<const mat4> worlds = ParticlesGet<kWorldMatrixData>(*pass.particles);

    void move(uint32_t slot) {
        if (!force.empty()) velocity[slot] += force[slot] * step;
        vec3 way = Vec3MulRot(velocity[slot] * step, space.world);
        if (!meet(slot, mat4_get_loc(worlds[slot]), way)) shift(slot, way);
    }

    void shift(uint32_t slot, vec3 way) { places[slot].r3 += Vec3ToVec4(Vec3MulRot(way, space.inverse), 0); }

    // False when nothing is near enough on its way.
    bool meet(uint32_t slot, vec3 start, vec3 way) {
        vec3 direction = VecNormalizeFast(way), end = start + way;
        vec3 sight = end + direction * (float(settings.steps) * settings.margin);
        WorldRay ray =
            WorldSingleRaycast(app_world, start, sight, pass.collision_mask, pass.collision_filter, false);
        if (!ray.hit_count) return false;
        const WorldRayHit &hit = ray.hits[0];
        vec3 rest = hit.point - direction * settings.margin;
        if (VecDot(rest - start, direction) > VecMagnitude(way) * 2) return false;
        if (settings.destroy != 0 && settings.destroy >= MathRandomf()) {
            duration[slot] = at.lifetime[slot];
            return true;
        }
        shift(slot, rest - start);
        if (bounce(slot, hit.normal) && pass.reports_contacts) report(hit, VecDistance(end, hit.point));
        return true;
    }

    // It comes to rest when it is no faster than a step of its force drives it back. False when nobody hears
    // it: it is slow, or lies there already, and only its force has moved it.
    bool bounce(uint32_t slot, vec3 normal) {
        static constexpr float kSlowest = 0.005f; // its square
        float back = force.empty() ? 0 : -VecDot(Vec3MulRot(force[slot] * step, space.world), normal);
        back = MathMax(back, 0);
        vec3 speed = Vec3MulRot(velocity[slot], space.world);
        bool has_come = -VecDot(speed, normal) > back * 1.01f;
        speed = Vec3Reflect(speed, normal) * at.get(settings.restitution, settings.relative, slot);
        float square = VecSquaredLength(speed);
        bool moves = square >= MathMax(kSlowest, back * back);
        velocity[slot] = moves ? Vec3MulRot(speed, space.inverse) : vec3();
        if (!moves && !force.empty()) force[slot] = {};
        return moves || (has_come && square >= kSlowest);
    }

    void report(const WorldRayHit &hit, float distance) {
        WorldContact *contact = &pass.contacts.emplace_back();
        contact->physicobject1 = hit.physicobject;
        contact->point = hit.point;
        contact->normal = hit.normal;
        contact->distance = distance;
    }
};

void ParticleModifierCollision(ParticlePass *pass, const CollisionModifier *settings) {
    ProfilerZone zone("ParticleModifierCollision");
    if (!app_world) return;
    Collisions collisions{*pass, *settings};
    if (!mat4_is_finite(collisions.space.inverse)) return;
    pass->is_moved = true;
    ParticlesPlace(*pass);
    for (uint32_t slot : pass->slots()) collisions.move(slot);
}
