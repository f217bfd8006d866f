#include "objs/particle/tuvo_energyfield.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/object/tuvo_objectplace.h"

EnergyField *EnergyFieldNew(Object *object, int field_type) {
    EnergyField *field = new EnergyField{.object = object};
    field->shape.box.size = {1, 1, 1};
    EnergyFieldSetBoundsType(field, kSphere);
    EnergyFieldSetFieldType(field, field_type);
    return field;
}

void EnergyFieldFree(EnergyField *field) { RefFree(field); }

void EnergyFieldSetFieldType(EnergyField *field, int type) {
    int32_t *current = &field->object->data.subkind;
    if (type == kTunnel) {
        if (*current == kTunnel) {
            for (AssetUse<Track> &track : field->tunnel_tracks) track = AssetUse<Track>();
        }
        EnergyFieldSetBoundsType(field, kSphere);
    }
    *current = type > kPower && type <= kTunnel ? type : int(kPower);
}

vec3 EnergyFieldGetSizes(const EnergyField &field) {
    const ColliderData &shape = field.shape;
    vec3 sizes = shape.box.size;
    switch (shape.type) {
    case kSphere:
        return {shape.sphere.radius, sizes.y, sizes.z};
    case kCylinder:
        return {shape.cylinder.height, shape.cylinder.radius, sizes.z};
    case kCone:
        return {shape.cone.height, shape.cone.radius, sizes.z};
    default:
        return sizes;
    }
}

void EnergyFieldSetBoundsType(EnergyField *field, int type) {
    vec3 sizes = EnergyFieldGetSizes(*field);
    ColliderData *shape = &field->shape;
    shape->type = type == kBox || type == kCylinder || type == kCone ? type : int(kSphere);
    shape->box.size = sizes;
    shape->sphere.radius = shape->cylinder.height = shape->cone.height = sizes.x;
    shape->cylinder.radius = shape->cone.radius = sizes.y;
}

void EnergyFieldSetDistanceModel(EnergyField *field, int model) {
    if (field->distance_model == kCustomCurve) field->distance_model_track = AssetUse<Track>();
    bool is_known = model > kNoDistanceAttenuation && model <= kCustomCurve && model != kDefaultAttenuation;
    field->distance_model = is_known ? model : int(kNoDistanceAttenuation);
}

void EnergyFieldSetDistanceModelTrack(EnergyField *field, Track *track) {
    field->distance_model_track = track;
}

bool EnergyFieldSetTunnelTrack(EnergyField *field, uint8_t axis, Track *track) {
    if (field->object->data.subkind != kTunnel || axis >= std::size(field->tunnel_tracks)) return false;
    field->tunnel_tracks[axis] = track;
    return true;
}

static LocalBounds get_tunnel_box(const EnergyField &field) {
    float low[3] = {}, high[3] = {}, reach = EnergyFieldGetSizes(field).x;
    for (int axis = 0; axis < 3; ++axis) {
        const Track *track = field.tunnel_tracks[axis];
        if (!track) continue;
        low[axis] = CurveGetMin(&track->curve, field.tunnel_resolution);
        high[axis] = CurveGetMax(&track->curve, field.tunnel_resolution);
    }
    vec3 margin = {reach, reach, reach};
    LocalBounds box;
    BoundsSetExtent(&box, vec3{low[0], low[1], low[2]} - margin, vec3{high[0], high[1], high[2]} + margin);
    return box;
}

static LocalBounds get_box(const EnergyField &field) {
    vec3 sizes = EnergyFieldGetSizes(field), min, max;
    if (field.shape.type == kSphere) {
        max = {sizes.x, sizes.x, sizes.x};
        min = -max;
    } else {
        bool is_box = field.shape.type == kBox;
        max = is_box ? vec3{sizes.x / 2, sizes.y / 2, 0} : vec3{sizes.y, sizes.y, 0};
        min = {-max.x, -max.y, is_box ? -sizes.z : -sizes.x};
    }
    LocalBounds box;
    BoundsSetExtent(&box, min, max);
    return box;
}

// Only a tunnel grows with its object.
void EnergyFieldUpdateBounds(EnergyField *field, Object *object) {
    ProfilerZone zone("EnergyFieldUpdateBounds");
    bool is_tunnel = object->data.subkind == kTunnel;
    mat4 place = is_tunnel ? object->model_matrix : mat4_normalize(object->model_matrix);
    ObjectSetPlacedBox(object, is_tunnel ? get_tunnel_box(*field) : get_box(*field),
                       mat4_mul(place, field->local_matrix));
}

// Where a number has no inverse, the field does nothing.
static float invert(float number) { return number == 0 ? 0 : 1 / number; }

static float get_custom(const EnergyField &field, float t) {
    const Track *track = field.distance_model_track;
    return track ? CurveEvaluate(&track->curve, t, CycleMode::kHold, false) : t;
}

float energyfield_falloff(const EnergyField &field, float t) {
    auto clamp = [](float number) { return MathClamp(number, 0.0f, 1.0f); };
    switch (field.distance_model) {
    case kInverseDistance:
        return 1 - t;
    case kInverseDistanceClamped:
        return 1 - clamp(1 - t);
    case kLinearDistance:
        return t;
    case kLinearDistanceClamped:
        return clamp(t);
    case kExponentDistance:
        return invert(t);
    case kExponentDistanceClamped:
        return invert(clamp(t));
    case kInverseExponentDistance:
        return invert(1 - t);
    case kInverseExponentDistanceClamped:
        return get_custom(field, t == 1 ? 1 : clamp(1 / (1 - t)));
    case kCustomCurve:
        return get_custom(field, t);
    default:
        return 1;
    }
}

// In a ball it is the same everywhere.
float energyfield_attenuation(const EnergyField &field, vec3 offset, float distance) {
    vec3 sizes = EnergyFieldGetSizes(field);
    float part = 0;
    if (field.shape.type == kBox) {
        part = distance / std::bit_cast<std::array<float, 3>>(sizes)[size_t(Vec3GetDominantAxis(offset))];
    } else if (field.shape.type != kSphere) {
        part = distance / sizes.x;
    }
    return energyfield_falloff(field, 1 - part);
}
