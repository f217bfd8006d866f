#include "objs/fracture/tuvo_fracture.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_filled.h"

// What scripts see of the settings while the fracture has the type.
struct ManualFracture : FractureCutters {};
struct PlanesFracture : FractureCutters {};
struct ChipsFracture : FractureCutters {};

template <class Entries> static uint16_t get_count(Entries *entries) { return entries->count; }

template <class Type> static ScriptMember cutter_count(const char *name) {
    auto set_count = +[](Type *cutters, uint16_t count) { FractureSetCutterCount(cutters, count); };
    return property(name, "unsigned short", get_count<Type>, set_count).saved();
}

// The scale of a plane shows two components.
template <class Value, class Stored> static Value shown(Stored value) {
    if constexpr (std::is_same_v<Value, Stored>) {
        return value;
    } else {
        return {value.x, value.y};
    }
}

template <class Type, class Value, class Stored, Stored FractureCutter::*Field>
static Value get_part(Type *cutters, uint16_t index) {
    return index < cutters->count ? shown<Value>(cutters->all[index].*Field) : Value();
}

template <class Type, class Value, class Stored, Stored FractureCutter::*Field>
static bool set_part(Type *cutters, uint16_t index, Value value) {
    if (index >= cutters->count) return false;
    Stored *part = &(cutters->all[index].*Field);
    if constexpr (std::is_same_v<Value, Stored>) {
        *part = value;
    } else {
        *part = {value.x, value.y, part->z};
    }
    if (std::is_same_v<Stored, vec3>) FractureMoveSlice(cutters, index);
    return true;
}

template <class Type, class Scale> static void write_cutters(const Type *cutters, LuaText *text) {
    LuaTextList list(text);
    for (uint16_t i = 0; i < cutters->count; ++i) {
        const FractureCutter &cutter = cutters->all[i];
        LuaTextItem(text);
        if (std::is_same_v<Type, ManualFracture>)
            LuaTextPrint(text, "set:SetShape(%d,%u)\n", i, cutter.shape);
        LuaTextPrint(text, "set:SetLocation(%d,%v)\n", i, cutter.location);
        LuaTextPrint(text, "set:SetRotation(%d,%v)\n", i, cutter.rotation);
        LuaTextPrint(text, "set:SetScale(%d,%v)\n", i, shown<Scale>(cutter.scale));
        if (!std::is_same_v<Type, ManualFracture>)
            LuaTextPrint(text, "set:SetParam(%d,%v)\n", i, cutter.param);
    }
}

template <class Type, class Scale> static std::vector<ScriptMember> cutter_methods() {
    constexpr const char *kVector = ",vec3 const", *kPair = ",vec2 const";
    constexpr const char *kScale = std::is_same_v<Scale, vec2> ? kPair : kVector;
    return {
        method("GetLocation", get_part<Type, vec3, vec3, &FractureCutter::location>),
        method("SetLocation", set_part<Type, vec3, vec3, &FractureCutter::location>).expects(kVector),
        method("GetRotation", get_part<Type, vec3, vec3, &FractureCutter::rotation>),
        method("SetRotation", set_part<Type, vec3, vec3, &FractureCutter::rotation>).expects(kVector),
        method("GetScale", get_part<Type, Scale, vec3, &FractureCutter::scale>),
        method("SetScale", set_part<Type, Scale, vec3, &FractureCutter::scale>)
            .expects(kScale)
            .saved(write_cutters<Type, Scale>),
    };
}

// Planes and chips.
template <class Type, class Scale> static std::vector<ScriptMember>
made_cutters(const char *count, const char *spread, std::vector<ScriptMember> more) {
    std::vector<ScriptMember> rows = {
        cutter_count<Type>(count),
        number(spread, &Type::spread).saved(),
        copy("distribution", &Type::distribution).saved(),
        number("subdiv", &Type::subdiv).saved(),
        number("noise", &Type::noise).saved(),
        number("random_rotation", &Type::random_rotation).saved(),
        copy("rotation_range", &Type::rotation_range).saved(),
    };
    for (const ScriptMember &row : cutter_methods<Type, Scale>()) more.push_back(row);
    rows.insert(rows.end(), more.begin(), more.end());
    rows.push_back(method("GetParam", get_part<Type, vec2, vec2, &FractureCutter::param>));
    rows.push_back(
        method("SetParam", set_part<Type, vec2, vec2, &FractureCutter::param>).expects(",vec2 const"));
    return rows;
}

static bool set_shape(ManualFracture *cutters, uint16_t index, uint32_t uid) {
    if (index >= cutters->count) return false;
    cutters->all[index].shape = uid;
    return true;
}

static const std::vector<ScriptMember> kManualFracture = [] {
    std::vector<ScriptMember> rows = {cutter_count<ManualFracture>("shape_count"),
                                      method("SetShape", set_shape)};
    for (const ScriptMember &row : cutter_methods<ManualFracture, vec3>()) rows.push_back(row);
    return rows;
}();

static const std::vector<ScriptMember> kPlanesFracture =
    made_cutters<PlanesFracture, vec2>("plane_count", "plane_spread", {});

static const std::vector<ScriptMember> kChipsFracture =
    made_cutters<ChipsFracture, vec3>("chip_count", "chip_spread",
                                      {number("random_scale", &ChipsFracture::random_scale).saved(),
                                       copy("scale_range", &ChipsFracture::scale_range).saved()});

static void set_point_count(VoronoiFracture *voronoi, uint16_t count) {
    if (count > voronoi->all.size()) voronoi->all.resize(count);
    voronoi->count = count;
}

static vec3 get_point(VoronoiFracture *voronoi, uint16_t index) {
    return index < voronoi->count ? voronoi->all[index] : vec3();
}

static bool set_point(VoronoiFracture *voronoi, uint16_t index, vec3 point) {
    if (index >= voronoi->count) return false;
    voronoi->all[index] = point;
    return true;
}

static void write_points(const VoronoiFracture *voronoi, LuaText *text) {
    LuaTextList list(text);
    for (uint16_t i = 0; i < voronoi->count; ++i) {
        LuaTextItem(text);
        LuaTextPrint(text, "set:SetPoint(%d,%v)\n", i, voronoi->all[i]);
    }
}

static const ScriptMember kVoronoiFracture[] = {
    number("shell_bounds", &VoronoiFracture::shell_bounds).expects("CollisionBounds").saved(),
    property("point_count", "unsigned short", get_count<VoronoiFracture>, set_point_count).saved(),
    number("point_spread", &VoronoiFracture::spread).saved(),
    method("GetPoint", get_point),
    method("SetPoint", set_point).expects(",vec3 const").saved(write_points),
};

// The settings of one type: nil while the fracture has another.
template <int32_t Type, class View, class Field>
static ScriptMember settings_of(const char *name, Field FractureSettings::*field) {
    auto has_type = [](const void *settings) {
        return static_cast<const FractureSettings *>(settings)->type == Type;
    };
    ScriptMember row = view(name, ScriptPath<View>{script_offset(field)}, kReadOnly).when(has_type);
    row.save = [](const ScriptSaving &saving) {
        if (!saving.row->exists(saving.record)) return;
        LuaTextPrint(saving.text, "local set=fra.settings.%s\n", saving.row->name);
        ScriptSave(saving.text, "set", &saving.field<View>());
    };
    return row;
}

static const ScriptMember kFractureSettings[] = {
    number("shell_scale", &FractureSettings::shell_scale).saved(),
    number("core_mesh", &FractureSettings::core_mesh).saved(),
    copy("core_transform", &FractureSettings::core_transform).saved(),
    number("selection_index", &FractureSettings::selection_index).saved(),
    settings_of<kManual, ManualFracture>("manual", &FractureSettings::cutters),
    settings_of<kVoronoi, VoronoiFracture>("voronoi", &FractureSettings::voronoi),
    settings_of<kPlanes, PlanesFracture>("planes", &FractureSettings::cutters),
    settings_of<kChips, ChipsFracture>("chips", &FractureSettings::cutters),
};

static void write_settings(const Fracture *fracture, LuaText *text) {
    LuaTextLocal(text, "set", "fra.settings");
    ScriptSave(text, "set", &fracture->settings);
}

static uint16_t count_chunks(Fracture *fracture) { return uint16_t(FractureNeedChunks(fracture).size()); }

static void set_options(Fracture *fracture, uint32_t options) {
    if (options & fChunksChanged) FractureNeedChunks(fracture); // unread ones would count as cleared
    fracture->options = options;
}

static const ScriptMember kFracture[] = {
    reference("asset", &Fracture::asset),
    reference("mesh", &Fracture::mesh),
    property("chunk_count", count_chunks),
    number("revision", &Fracture::revision),
    property("fracture_type", "FractureType", at(&Fracture::settings, &FractureSettings::type),
             FractureSetType)
        .saved(),
    flags("options", &Fracture::options, set_options).saved_without(fChunksChanged),
    view("settings", &Fracture::settings, kReadOnly).saved(write_settings),
    method("SetMesh", FractureSetMesh),
    method("ClearSlices", FractureClearSlices),
    method("CleanSlices", FractureCleanSlices),
    method("BuildSlices", FractureBuildSlices),
    method("ClearChunks", FractureClearChunks),
    method("SetChunkOptions", FractureSetChunkOptions),
    method("GetChunkOptions", FractureGetChunkOptions),
    method("BuildChunks", FractureBuildChunks),
};

static const ScriptMember kFractureSlice[] = {
    copy("local_matrix", &FractureSlice::local_matrix).saved(),
    view("geometry", &FractureSlice::geometry, kReadOnly),
};

static Geometry *get_geometry(FractureChunk *chunk) { return &chunk->mesh->geometry; }

static const ScriptMember kFractureChunk[] = {
    property("geometry", get_geometry), copy("local_matrix", &FractureChunk::local_matrix).saved(),
    flags("options", &FractureChunk::options).saved_without(1u << 31), // a negative number clears bits
};

static const ScriptClass kClasses[] = {
    script_class<Fracture>("Fracture", kFracture),
    script_class<FractureSettings>("FractureSettings", kFractureSettings),
    script_class<ManualFracture>("ManualFracture", kManualFracture),
    script_class<VoronoiFracture>("VoronoiFracture", kVoronoiFracture),
    script_class<PlanesFracture>("PlanesFracture", kPlanesFracture),
    script_class<ChipsFracture>("ChipsFracture", kChipsFracture),
    script_class<FractureSlice>("FractureSlice", kFractureSlice),
    script_class<FractureChunk>("FractureChunk", kFractureChunk),
};

static const ScriptConstant kFractureOptions[] = {{"fDisplayChunks", fDisplayChunks},
                                                  {"fDisplayCore", fDisplayCore},
                                                  {"fResolveHoles", fResolveHoles},
                                                  {"fImproveTriangulation", fImproveTriangulation}};
static const ScriptConstant kFractureChunkOptions[] = {
    {"fDestructable", fDestructable}, {"fSupport", fSupport}, {"fHole", fHole}};
static const ScriptConstant kFractureType[] = {
    {"kManual", kManual}, {"kVoronoi", kVoronoi}, {"kPlanes", kPlanes}, {"kChips", kChips}};
static const ScriptGroup kGroups[] = {
    {"_fFractureOptions", "FractureOptions", kFractureOptions},
    {"_fFractureChunkOptions", "FractureChunkOptions", kFractureChunkOptions},
    {"_kFractureType", "FractureType", kFractureType},
};

static const ScriptMember kFunctions[] = {
    method("New", FractureNew),
    method("AllocSlices", Filled<FractureAllocSlices>::call),
    method("GetSlice", Filled<FractureGetSlice>::call),
    method("AllocChunks", Filled<FractureAllocChunks>::call),
    method("GetChunk", Filled<FractureGetChunk>::call),
};

extern const ScriptModule kFractureModule = {
    .name = "Fracture", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
