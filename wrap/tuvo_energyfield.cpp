#include "objs/particle/tuvo_energyfield.h"
#include "objs/bind/tuvo_bind.h"

static int get_field_type(EnergyField *field) { return field->object->data.subkind; }

template <int Axis> static Track *get_tunnel_track(EnergyField *field) { return field->tunnel_tracks[Axis]; }

static void write_tunnel(const EnergyField *field, LuaText *text) {
    if (field->object->data.subkind != kTunnel) return;
    for (size_t axis = std::size(field->tunnel_tracks); axis-- > 0;) {
        if (uint32_t uid = field->tunnel_tracks[axis].uid())
            LuaTextPrint(text, "efd:SetTunnelTrack(%d,Lib:GetTrack(%u))\n", axis, uid);
    }
}

static void write_shape(const EnergyField *field, LuaText *text) {
    LuaTextPrint(text, "efd:SetBoundsType(%d)\n", field->shape.type);
    ColliderDataWriteLua(field->shape, "efd.shape", text);
}

static void write_distance_model_track(const EnergyField *field, LuaText *text) {
    bool has_use =
        field->distance_model == kCustomCurve || field->distance_model == kInverseExponentDistanceClamped;
    uint32_t uid = field->distance_model_track.uid();
    if (has_use && uid) LuaTextPrint(text, "efd:SetDistanceModelTrack(Lib:GetTrack(%u))\n", uid);
}

static const ScriptMember kEnergyField[] = {
    reference("object", &EnergyField::object),
    number("enabled", &EnergyField::enabled).saved(),
    flags("inclusion_mask", &EnergyField::inclusion_mask).saved(),
    number("strength", &EnergyField::strength).saved(),
    number("influence", &EnergyField::influence).saved(),
    number("tunnel_resolution", &EnergyField::tunnel_resolution).saved(),
    text("filter", &EnergyField::filter, kReadWrite).expects("char *").saved(),
    method("SetTunnelTrack", EnergyFieldSetTunnelTrack).expects("unsigned char const,").saved(write_tunnel),
    method("SetBoundsType", EnergyFieldSetBoundsType).expects("CollisionBounds const").saved(write_shape),
    view("shape", &EnergyField::shape, kReadOnly),
    property("distance_model", "DistanceModel", &EnergyField::distance_model, EnergyFieldSetDistanceModel)
        .saved(),
    method("SetDistanceModelTrack", EnergyFieldSetDistanceModelTrack).saved(write_distance_model_track),
    copy("local_matrix", &EnergyField::local_matrix).saved(),
    property("tunnel_track_x", get_tunnel_track<0>),
    property("tunnel_track_y", get_tunnel_track<1>),
    property("tunnel_track_z", get_tunnel_track<2>),
    reference("distance_model_track", &EnergyField::distance_model_track),
    property("field_type", "FieldType", get_field_type, EnergyFieldSetFieldType),
    method("Evaluate", EnergyFieldEvaluate),
};

static const ScriptClass kClasses[] = {script_class<EnergyField>("EnergyField", kEnergyField)};

static const ScriptConstant kFieldType[] = {
    {"kPower", kPower}, {"kWind", kWind},       {"kSwirl", kSwirl},           {"kSpin", kSpin},
    {"kDrag", kDrag},   {"kReflect", kReflect}, {"kTurbulence", kTurbulence}, {"kTunnel", kTunnel},
};
static const ScriptGroup kGroups[] = {{"_kFieldType", "FieldType", kFieldType}};

extern const ScriptModule kEnergyFieldModule = {
    .name = "EnergyField", .classes = kClasses, .groups = kGroups};
