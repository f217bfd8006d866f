// Finding the way in a scene: the ground that its maps are built from, and what the maps share. See
// tuvo_map.h for the maps.
//
// Abilities are bits. The ground carries those that may walk it, a search those that the walker has.
#pragma once

#include "objs/base/tuvo_rename.h"
#include "objs/mesh/tuvo_geometry.h"
#include "objs/navigation/tuvo_chunkymesh.h"

#include <optional>

struct Map;
struct Navigation;
struct Scene;

struct Ability : Named {
    Navigation *navigation = nullptr;
    int32_t cap = 0;
};

// An upright cylinder that bars the way in the maps whose cap shares a bit with its mask.
struct Obstacle : Named {
    Navigation *navigation = nullptr;
    int32_t map_mask = 0;
    vec3 location; // the middle of its base
    vec3 normal;   // what it means, and the next two, is the game's matter
    uint8_t state = 0;
    vec4 color;
    float radius = 0, height = 0;
};

struct Navigation {
    Scene *scene = nullptr; // owner
    Geometry geometry;      // the ground, in the world; its localbounds are those of the maps' space
    float cell_size = 0, cell_height = 0, walkable_slope_angle = 0; // what maps are built with
    List<Ability> abilities;
    Ability *ability_default = nullptr; // that ground without a zone asks for
    List<Map> maps;
    List<Obstacle, uint32_t> obstacles;
    float display_offset = 0; // for tools
    int32_t draw_mode = 0;
    std::optional<ChunkyMesh> chunky_mesh; // the ground for the maps, made by the first that needs it
};

Navigation *SceneAddNavigation(Scene *scene); // the scene's own, made when there is none
bool SceneRemoveNavigation(Scene *scene);

// Takes the selected objects that have a mesh for the ground. Maps stay as they are until they are built.
void NavigationBuild(Navigation *navigation);
void NavigationClear(Navigation *navigation);                    // what only builds need
const ChunkyMesh *navigation_get_ground(Navigation *navigation); // null when there is none

// Texts are "name" or "name@uid", and a cap of -1 a bit that no other has. Null when there is no room. What
// removes a record removes all for null.
Ability *NavigationAddAbility(Navigation *navigation, const char *text, int cap);
bool NavigationRemoveAbility(Navigation *navigation, Ability *ability);
bool NavigationSetDefaultAbility(Navigation *navigation, Ability *ability);
void AbilitySetName(Ability *ability, const char *name);

Map *NavigationAddMap(Navigation *navigation, const char *text, int cap);
bool NavigationRemoveMap(Navigation *navigation, Map *map);
Map *NavigationFindMap(const Scene *scene, uint32_t uid);

Obstacle *NavigationAddObstacle(Navigation *navigation, const char *text, vec3 location, float height,
                                float radius, int map_mask);
Obstacle *NavigationGetObstacleAtLocation(Navigation *navigation, vec3 location);
bool NavigationRemoveObstacle(Navigation *navigation, Obstacle *obstacle);
void NavigationUpdateObstacles(Navigation *navigation);

// After a change the maps know of the obstacle at once; their tiles follow with the updates.
void ObstacleUpdate(Obstacle *obstacle);
void ObstacleSetName(Obstacle *obstacle, const char *name);
void ObstacleSetLocation(Obstacle *obstacle, vec3 location);
void ObstacleSetRadius(Obstacle *obstacle, float radius);
void ObstacleSetHeight(Obstacle *obstacle, float height);
void ObstacleSetMapMask(Obstacle *obstacle, int mask);

void NavigationUpdate(Navigation *navigation); // one waiting tile of each map, every frame
void NavigationSync(Navigation *navigation);   // all of them

void NavigationWriteLua(Navigation *navigation, LuaText *text); // as "nav"

// The objects that are selected and have a mesh, as they stand in the world at the moment.
struct NavigationShape {
    std::vector<vec3> points;
    std::vector<uint32_t> triangles; // three points each, some of them kNoPoint
    bool mirrored = false;
};
std::vector<NavigationShape> navigation_get_shapes(const Scene &scene);

// Text that makes a record can't hold every name. The others follow it.
void navigation_write_name(const Named &record, const char *variable, LuaText *text);
