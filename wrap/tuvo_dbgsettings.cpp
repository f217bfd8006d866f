// What tools let people set of the overlays that they draw: colours, and a few numbers and switches. They all
// begin at zero, and no project keeps them.
#include "objs/bind/tuvo_bind.h"
#include "objs/debug/tuvo_dbgdraw.h"

#include <deque>

template <class T> static T *keep() {
    static std::deque<T> kept;
    return &kept.emplace_back();
}

struct Setting : ScriptMember {
    Setting(const char *name, vec4 *color = keep<vec4>()) : ScriptMember(view(name, color)) {}
    template <class T> Setting(const char *name, T *value) : ScriptMember(number(name, value)) {}
};

struct Settings {
    const char *name; // of the class: "_CameraSettings" for the variable CameraSettings
    std::vector<Setting> settings;
    std::vector<ScriptMember> rows{settings.begin(), settings.end()};
    ScriptType type = {};
};

// clang-format off
static Settings kSettings[] = {
    {"_GenericSettings",
     {{"line_width", keep<int32_t>()}, {"smooth_lines", keep<bool>()}, {"point_size", keep<int32_t>()},
      {"resolution", keep<int32_t>()}, "play", "pause", "stop"}},
    {"_ManipulatorSettings",
     {{"size", keep<int32_t>()}, {"axis_plane_alpha", keep<float>()}, "axis_selected", "axis_selected_light",
      "axis_x", "axis_y", "axis_z", "axis_selected_x", "axis_selected_y", "axis_selected_z", "rotate_clip",
      "scale_XYZ"}},
    {"_MiscSettings",
     {"empty", "text", "wireframes", "constraint_relation", {"action_paths", &dbg_action_paths}}},
    {"_ObjectSettings",
     {"center", "aabb", "bbox", "bsphere", "clip_bounds", "pivot", "relation", "constraint", "selection"}},
    {"_CameraSettings", {"POV", "LOS", "clip_planes", "clip_start", "clip_end"}},
    {"_OccluderSettings", {"color", "occluded"}},
    {"_FracturedMeshSettings", {"shards", "shard_selection"}},
    {"_SkeletalMeshSettings",
     {"bones", "bone_selection", "disabled", "joints", {"joints_size", keep<float>()}, "ik_base",
      "ik_base_line", "ik_solved", "ik_solved_line"}},
    {"_SoundSourceSettings", {"reference", "distance", "cone_inner", "cone_outer"}},
    {"_LightSourceSettings", {"color", "POV"}},
    {"_NavigationSettings",
     {"map_tile_aabb", "map_tile_outline", "offmesh_start", "offmesh_end", {"obstacle_alpha", keep<float>()},
      "obstacle_remove", "obstacle_remove_outline", "obstacle_update", "obstacle_update_outline",
      {"zone_alpha", keep<float>()}, {"connection_alpha", keep<float>()}, "connection_remove",
      "connection_remove_outline", "connection_update", "connection_update_outline"}},
};
// clang-format on

template <class Row, class Make> static std::vector<Row> make_rows(Make make) {
    std::vector<Row> rows;
    for (Settings &settings : kSettings) rows.push_back(make(settings));
    return rows;
}

static const auto kClasses = make_rows<ScriptClass>([](Settings &settings) {
    return ScriptClass{settings.name, &settings.type, settings.rows};
});
static const auto kVariables = make_rows<ScriptVariable>([](Settings &settings) {
    return ScriptVariable{settings.name + 1, &settings.type};
});

extern const ScriptModule kDbgSettingsModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
