#include "objs/bind/tuvo_bind.h"
#include "objs/navigation/tuvo_map.h"
#include "objs/object/tuvo_scene.h"
#include "wrap/tuvo_listed.h"

using Abilities = Listed<&Navigation::abilities>;
using Maps = Listed<&Navigation::maps>;
using Obstacles = Listed<&Navigation::obstacles>;

static bool set_default_ability(Navigation *navigation, uint8_t index) {
    Ability *ability = Abilities::get(navigation, index);
    return ability && NavigationSetDefaultAbility(navigation, ability);
}

static const ScriptMember kNavigation[] = {
    count("ability_count", &Navigation::abilities),
    count("map_count", &Navigation::maps),
    count("obstacle_count", &Navigation::obstacles),
    reference("scene", &Navigation::scene),
    view("geometry", &Navigation::geometry, kReadOnly),
    reference("ability_default", &Navigation::ability_default),
    number("cell_size", &Navigation::cell_size).saved(),
    number("cell_height", &Navigation::cell_height).saved(),
    number("walkable_slope_angle", &Navigation::walkable_slope_angle).saved(),
    number("display_offset", &Navigation::display_offset).saved(),
    flags("draw_mode", &Navigation::draw_mode).expects("DrawMode").saved(),

    method("Build", NavigationBuild),
    method("Clear", NavigationClear),
    method("AddAbility", NavigationAddAbility),
    method("GetAbility", Abilities::find),
    method("GetAbilityAt", Abilities::get),
    method("GetAbilityIndex", Abilities::index),
    method("RemoveAbility", NavigationRemoveAbility),
    method("RemoveAbilityAt", Abilities::remove<NavigationRemoveAbility>),
    method("SetDefaultAbility", NavigationSetDefaultAbility),
    method("SetDefaultAbilityAt", set_default_ability),
    method("AddMap", NavigationAddMap),
    method("GetMap", Maps::find),
    method("GetMapAt", Maps::get),
    method("GetMapIndex", Maps::index),
    method("RemoveMap", NavigationRemoveMap),
    method("RemoveMapAt", Maps::remove<NavigationRemoveMap>),
    method("SwapMap", Maps::swap),
    method("AddObstacle", NavigationAddObstacle),
    method("GetObstacle", Obstacles::find),
    method("GetObstacleAt", Obstacles::get),
    method("GetObstacleAtLocation", NavigationGetObstacleAtLocation),
    method("GetObstacleIndex", Obstacles::index),
    method("RemoveObstacle", NavigationRemoveObstacle),
    method("RemoveObstacleAt", Obstacles::remove<NavigationRemoveObstacle>),
    method("Sync", NavigationSync),
    method("Update", NavigationUpdate),
    method("UpdateObstacles", NavigationUpdateObstacles),
};

static const ScriptClass kClasses[] = {script_class<Navigation>("Navigation", kNavigation)};

static const ScriptConstant kDrawMode[] = {
    {"fDrawMesh", 1},
    {"fDrawMaps", 2},
    {"fDrawZones", 4},
    {"fDrawObstacles", 8},
    {"fDrawConnections", 16},
    {"fDrawZonesNames", 32},
    {"fDrawObstaclesNames", 64},
    {"fDrawConnectionsNames", 128},
    {"fDrawEnabled", 512},
};
static const ScriptGroup kGroups[] = {{"_fDrawMode", "DrawMode", kDrawMode}};

extern const ScriptModule kNavigationModule = {.name = "Navigation", .classes = kClasses, .groups = kGroups};

template <class Record> static const char *get_name(Record *record) { return record->name; }

static const ScriptMember kAbility[] = {
    reference("navigation", &Ability::navigation),
    number("cap", &Ability::cap, kReadOnly),
    property("name", "char *", get_name<Ability>, AbilitySetName),
    number("uid", &Ability::uid, kReadOnly),
};

static const ScriptClass kAbilityClasses[] = {script_class<Ability>("Ability", kAbility)};

extern const ScriptModule kAbilityModule = {.name = "Ability", .classes = kAbilityClasses};

static const ScriptMember kObstacle[] = {
    reference("navigation", &Obstacle::navigation),
    number("state", &Obstacle::state),
    property("name", "char *", get_name<Obstacle>, ObstacleSetName),
    flags("map_mask", &Obstacle::map_mask, ObstacleSetMapMask),
    view("color", &Obstacle::color),
    property("radius", "float", &Obstacle::radius, ObstacleSetRadius),
    property("height", "float", &Obstacle::height, ObstacleSetHeight),
    live("location", "obstacle_location", &Obstacle::location, ObstacleSetLocation),
    copy("normal", &Obstacle::normal),
    number("uid", &Obstacle::uid, kReadOnly),
};

static const ScriptClass kObstacleClasses[] = {script_class<Obstacle>("Obstacle", kObstacle)};

extern const ScriptModule kObstacleModule = {.name = "Obstacle", .classes = kObstacleClasses};
