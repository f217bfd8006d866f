// The kind of object that acts on others: a region of space that pushes, turns or carries the bodies and the
// particles in it. What it does is its field type, the object's subkind.
//
// While the App runs, every draw of a render layer lets the fields in its view act on what else is there.
#pragma once

#include "objs/curve/tuvo_track.h"
#include "objs/object/tuvo_object.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/sound/tuvo_sfx.h"

enum FieldType : int32_t {
    kPower,      // away from the field, or to it
    kWind,       // along its axis, -Z
    kSwirl,      // around the axis
    kSpin,       // likewise, by turning places instead of pushing
    kDrag,       // against the movement
    kReflect,    // mirrors the movement
    kTurbulence, // anywhere
    kTunnel,     // along a way that three tracks give
};

struct EnergyField {
    Object *object = nullptr; // owner
    bool enabled = true;
    uint32_t inclusion_mask = 0; // kinds of objects that it acts on; fParticles for those of particle systems
    float strength = 1;          // the force on a particle, on a body or on each corner of a cloth
    float influence = 1;
    uint16_t tunnel_resolution = 20; // points that the way is made of
    // One of the first four kinds. Here sizes are whole, and what isn't a ball lies behind the origin, on -Z.
    ColliderData shape;
    int32_t distance_model = kNoDistanceAttenuation; // how the strength changes from place to place
    AssetUse<Track> distance_model_track;
    mat4 local_matrix = mat4_identity(); // within the object
    AssetUse<Track> tunnel_tracks[3];    // x, y and z
    char filter[32] = ""; // parts of names, of objects or emitters, separated by '|'; empty for all
};

EnergyField *EnergyFieldNew(Object *object, int field_type);
void EnergyFieldFree(EnergyField *field);

void EnergyFieldSetFieldType(EnergyField *field, int type);      // what is no field type gives kPower
void EnergyFieldSetBoundsType(EnergyField *field, int type);     // what is none gives kSphere; sizes stay
void EnergyFieldSetDistanceModel(EnergyField *field, int model); // what is none gives kNoDistanceAttenuation
void EnergyFieldSetDistanceModelTrack(EnergyField *field, Track *track);
bool EnergyFieldSetTunnelTrack(EnergyField *field, uint8_t axis, Track *track); // only of a tunnel

vec3 EnergyFieldGetSizes(const EnergyField &field); // a box's; else the height or a ball's radius, the radius
void EnergyFieldUpdateBounds(EnergyField *field, Object *object);

// Acts on the object, or on the particles that it plays. False for what the field leaves alone wherever it
// is.
bool EnergyFieldEvaluate(const EnergyField *field, Object *object);

float energyfield_falloff(const EnergyField &field, float t);                         // 1 is near, 0 far
float energyfield_attenuation(const EnergyField &field, vec3 offset, float distance); // of a place in it
