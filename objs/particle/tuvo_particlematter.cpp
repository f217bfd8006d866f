// Particles that carry objects. One with a body is launched at its birth; from then on the particle follows
// it.
#include "objs/object/tuvo_objectplace.h"
#include "objs/particle/tuvo_particleemitter.h"
#include "objs/physics/tuvo_rigidbody.h"
#include "objs/physics/tuvo_softbody.h"
#include "objs/physics/tuvo_world.h"

#include <bit>
#include <utility>

static void launch(PhysicObject *body, const mat4 &place, vec3 velocity) {
    PhysicObjectSetTransform(body, place, false);
    if (body->rigidbody) {
        RigidBodyClearForces(body->rigidbody);
        RigidBodyClearVelocities(body->rigidbody);
        RigidBodySetLinearVelocity(body->rigidbody, velocity);
    } else if (body->softbody) {
        SoftBodyClearForces(body->softbody);
        SoftBodyClearVelocities(body->softbody);
        SoftBodySetVelocity(body->softbody, -1, velocity);
        SoftBodyRestore(body->softbody);
    }
}

static void place(Object *object, const mat4 &world) {
    object->transform.basis_matrix = world;
    ObjectSetModel(object, world);
}

void ParticlesLaunchObjects(const ParticlePlay &play) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    std::span<const mat4> worlds = ParticlesGet<kWorldMatrixData>(*play.particles);
    std::span<const vec3> velocities = ParticlesGet<kVelocityData>(*play.particles);
    std::span<const float> lifetime = ParticlesGet<kLifetimeData>(*play.particles);
    for (uint32_t slot : play.particles->slots) {
        Object *object = objects[slot];
        if (!object || lifetime[slot] == 0) continue; // it may have been born without a life
        object->flags |= kObjectWasSeen; // scripts may have hidden it when another particle carried it
        if (play.particles->is_shown) ParticleShow(object);
        place(object, worlds[slot]);
        if (!object->physicobject) continue;
        vec3 velocity = velocities.empty() ? vec3() : velocities[slot];
        if (play.is_local) velocity = Vec3MulRot(velocity, play.object->model_matrix);
        launch(object->physicobject, worlds[slot], velocity);
    }
}

void ParticlesShowObjects(const ParticlePlay &play, bool shown) {
    if (std::exchange(play.particles->is_shown, shown) == shown) return;
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    if (objects.empty()) return;
    auto *show = shown ? ParticleShow : ParticleHide;
    for (const LiveParticle &live : ParticlesGetLive(*play.particles)) {
        if (objects[live.slot]) show(objects[live.slot]);
    }
}

// Also by one that is hidden, and waits outside of the World.
static bool is_led_by_body(const Object *object) {
    if (!object || !object->physicobject || !app_world) return false;
    return object->flags & kObjectWaiting || WorldHasPhysicObject(object->physicobject);
}

void ParticlesMoveObjects(const ParticlePlay &play) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    std::span<mat4> worlds = ParticlesGet<kWorldMatrixData>(*play.particles);
    if (objects.empty()) return;
    for (uint32_t slot : play.particles->slots) {
        Object *object = objects[slot];
        if (is_led_by_body(object)) {
            worlds[slot] = object->model_matrix;
        } else if (object) {
            place(object, worlds[slot]);
        }
    }
}

void ParticlesCarryObjects(const ParticlePlay &play) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    std::span<const mat4> places = ParticlesGet<kBasisMatrixData>(*play.particles);
    std::span<mat4> worlds = ParticlesGet<kWorldMatrixData>(*play.particles);
    std::span<const vec3> offsets = ParticlesGet<kOffsetData>(*play.particles);
    if (objects.empty()) return;
    for (uint32_t slot : play.particles->slots) {
        Object *object = objects[slot];
        // A script may have hung it elsewhere.
        if (!object || object->root || is_led_by_body(object)) continue;
        vec3 location = Vec3MulMat4(offsets.empty() ? vec3() : offsets[slot], places[slot]);
        if (play.is_local) location = Vec3MulMat4(location, play.object->model_matrix);
        if (location == mat4_get_loc(worlds[slot])) continue; // a script may walk what isn't carried on
        worlds[slot] = mat4_set_loc(worlds[slot], location);
        // Its own update takes it there, and knows how far it went.
        object->transform.basis_matrix = mat4_set_loc(object->transform.basis_matrix, location);
        object->transform.is_ahead = true;
    }
}

void ParticlesFollowBodies(const ParticlePlay &play) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    std::span<mat4> places = ParticlesGet<kBasisMatrixData>(*play.particles);
    if (objects.empty()) return;
    mat4 space = play.is_local ? mat4_inverse(play.object->model_matrix) : mat4_identity();
    if (!mat4_is_finite(space)) return;
    for (uint32_t slot : play.particles->slots) {
        const Object *object = objects[slot];
        if (is_led_by_body(object)) places[slot] = mat4_mul(space, object->model_matrix);
    }
}

// The last of the name, enabled or not.
static const ParticleModifier *find_modifier(const ParticleEmitter &emitter, const char *name) {
    for (size_t i = emitter.modifiers.count; i-- > 0;) {
        if (strcmp(emitter.modifiers[i]->name, name) == 0) return emitter.modifiers[i];
    }
    return nullptr;
}

static void publish(const Particles &particles, const ParticleModifier &modifier, uint32_t slot,
                    Variable *variable) {
    if (!modifier.kind->is_published) return;
    int type = std::countr_zero(ParticleModifierGetArrays(modifier));
    if (type > kLifetimeData && type < kParticleDataCount) {
        ParticleFloats data = ParticlesGetFloats(particles, type);
        if (!data.data) return;
        memcpy(&variable->_vec4.x, data.data + size_t(slot) * data.width, data.width * sizeof(float));
        if (type < kColor0Data || type >= kAlpha0Data) return;
        std::span<const float> alpha = ParticlesGetLayer<kAlpha0Data>(particles, type - kColor0Data);
        variable->_vec4.w = alpha.empty() ? 1 : alpha[slot];
    } else {
        variable->_vec2 = {ParticlesGet<kDurationData>(particles)[slot],
                           ParticlesGet<kLifetimeData>(particles)[slot]};
    }
}

void ParticlesPublish(const ParticlePlay &play) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    for (uint32_t slot : play.particles->slots) {
        const Object *object = objects.empty() ? nullptr : objects[slot];
        for (size_t i = object ? object->variables.count : 0; i-- > 0;) {
            Variable *variable = object->variables[i];
            if (const ParticleModifier *modifier = find_modifier(*play.emitter, variable->name))
                publish(*play.particles, *modifier, slot, variable);
        }
    }
}
