// The steps of an emitter's programme: each modifier bears particles, changes one kind of their data or ends
// them. A kind of modifier is one row of a table, in objs/particle/tuvo_modifierkinds.cpp; scripts, saved
// text, the layout of containers, sorting and the phases of an update all follow from it.
#pragma once

#include "objs/base/tuvo_column.h"
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_settingsclass.h"
#include "objs/particle/tuvo_particles.h"

#include <array>

struct Camera;

enum ParticlePhase : uint8_t {
    kRemovalPhase = 1,  // ends particles, or lets ended ones bear others
    kEmissionPhase = 2, // bears them
    kInitialPhase = 4,  // for those that are new
    kStepPhase = 8,     // for all
    kDrawPhase = 16,    // turns them to the camera, and sorts them
};

// The particles of one system that an emitter fills.
struct ParticlePlay {
    ParticleEmitter *emitter;
    Particles *particles;
    Particles *source; // whose particles these come from; null for none
    Object *object;    // of the system
    bool is_local;     // they live in the object's space, not in the world
    // Leads from the space of the source's particles into theirs.
    mat4 from_source = mat4_identity();
};

// What modifiers tell those that follow them in a phase.
struct ParticleNotes {
    bool takes_normals = false; // new particles move along the normals of their shape
    bool is_moved = false;      // particles have been moved already
    bool faces_camera = false;
    bool reports_contacts = false;
    int32_t collision_mask = -1, collision_filter = -1;
    std::vector<WorldContact> contacts; // that scripts hear of when the phase is over
};

// What a modifier works with: filled by the phase that calls it.
struct ParticlePass : ParticlePlay, ParticleNotes {
    // Scripts may take these away between phases.
    RefOf<ParticleEmitter> emitter_ref = emitter;
    RefOf<Particles> particles_ref = particles;
    RefOf<Object> object_ref = object;
    mat4 matrix; // of the emitter, in the space where its particles are
    ParticlePhase phase = kRemovalPhase;
    float time = 0; // at which distributions are evaluated; a particle's age instead where settings say so
    ParticleModifier *modifier = nullptr;
    ModifierRun *run = nullptr;

    const Camera *camera = nullptr; // while drawing

    bool is_over() const { return !emitter_ref || !particles_ref || !object_ref; }
    // Of the new particles, or of all that are alive.
    const SlotList &slots() const { return particles->slots; }
};

// What a modifier has come to lies in its ModifierRun, not in its settings.
struct ParticleModifierKind {
    char name[24] = "";   // of the enumeration's member, "kSpawn"
    char member[24] = ""; // of the settings in scripts, "spawn"; empty without settings
    const SettingsClass *settings = nullptr;
    void (*prepare)(void *settings) = nullptr; // when the class's defaults aren't the kind's
    uint8_t phases = 0;
    bool needs_source = false; // does nothing without one
    uint8_t sort_key = 255;
    uint64_t arrays = 0;       // that containers need; the first of the layers for a layered kind
    bool layered = false;      // its settings begin with the number of the layer
    bool is_published = false; // objects that particles carry may have a variable for its data
    uint32_t (*run)(ParticlePass *pass) = nullptr; // gives how many particles it bore
};

inline constexpr int kParticleModifierKinds = 79;
extern const std::array<ParticleModifierKind, kParticleModifierKinds> particle_modifier_kinds;

// The row of a modifier's function, which takes the pass and the settings if it needs them:
//     void ParticleModifierLifetime(ParticlePass *pass, const DataModifier *settings);
template <auto Function> uint32_t modifies(ParticlePass *pass);

enum class ParticleModifierType : int32_t {
    kSpan,
    kDelay,
    kSpawn,
    kSampleSpawn,
    kBurst,
    kConstantBurst,
    kSourceCreateBurst,
    kSourceDestroyBurst,
    kCombustion,
    kBranchSpawn,
    kInitialLifetime, // here begin eleven families of four
    kTransferVelocity = 54,
    kCentralVelocity,
    kDirectionalVelocity,
    kRenderLayer,
    kCollisionLayer,
    kCollisionCallback,
    kCollision,
    kGoal,
    kAtlas,
    kSourceUV,
    kStretchByVelocity,
    kDestroyOnSourceLoss,
    kAnimation,
    kArc,
    kOrbit,
    kInitialNoise,
    kNoise,
    kLookAt,
    kAlign,
    kAlignToVelocity,
    kBillboard,
    kSort,
    kDestroy,
    kNormalToVelocity,
    kAbsorb,
};

// What scripts see as the modifier's data.
struct ParticleModifierData {
    ParticleModifierType type = {};
    void *settings = nullptr; // of the kind's class
};

enum ParticleModifierFlag : uint32_t { kModifierEnabled = 1 };

struct ParticleModifier : Named {
    ParticleEmitter *particleemitter = nullptr; // owner
    uint32_t flags = 0;                         // as its maker left them: see ModifierRun::is_off
    ParticleModifierData data;
    const ParticleModifierKind *kind = nullptr;
    uint8_t sort_key = 0;

    ~ParticleModifier();
};

ParticleModifier *ParticleModifierNew(ParticleEmitter *emitter, const char *text, ParticleModifierType type);
void ParticleModifierFree(ParticleModifier *modifier);
void ParticleModifierCopy(ParticleModifier *modifier, const ParticleModifier &from); // of the same kind
int ParticleModifierGetLayer(const ParticleModifier &modifier);                      // 0 to 3
uint64_t ParticleModifierGetArrays(const ParticleModifier &modifier);
void ParticleModifierWriteLua(const ParticleModifier *modifier, LuaText *text); // as "mod"

template <auto Function> uint32_t modifies(ParticlePass *pass) {
    auto call = [&](auto... settings) -> uint32_t {
        if constexpr (std::is_void_v<decltype(Function(pass, settings...))>) {
            Function(pass, settings...);
            return 0;
        } else {
            return Function(pass, settings...);
        }
    };
    if constexpr (std::is_invocable_v<decltype(Function), ParticlePass *>) {
        return call();
    } else {
        return call(AnyRecord{pass->modifier->data.settings});
    }
}
