#include "objs/navigation/tuvo_navigation.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_hit.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_geometrydata.h"
#include "objs/navigation/tuvo_connection.h"
#include "objs/navigation/tuvo_maptiles.h"
#include "objs/navigation/tuvo_zone.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectshape.h"
#include "objs/object/tuvo_scene.h"

static constexpr uint32_t kTrianglesPerChunk = 512;

Navigation *SceneAddNavigation(Scene *scene) {
    if (!scene->navigation) scene->navigation = new Navigation{.scene = scene};
    return scene->navigation;
}

bool SceneRemoveNavigation(Scene *scene) {
    Navigation *navigation = std::exchange(scene->navigation, nullptr);
    if (!navigation) return false;
    NavigationRemoveMap(navigation, nullptr);
    NavigationRemoveObstacle(navigation, nullptr);
    NavigationRemoveAbility(navigation, nullptr);
    RefFree(navigation);
    return true;
}

std::vector<NavigationShape> navigation_get_shapes(const Scene &scene) {
    RefHold hold; // the meshes' side files are scripts
    std::vector<Object *> objects(scene.objects.begin(), scene.objects.end());
    std::vector<NavigationShape> shapes;
    for (size_t i = objects.size(); i-- > 0;) {
        const Object &object = *objects[i];
        if ((object.flags & (kObjectSelected | kObjectSpawned)) != kObjectSelected || object.freed) continue;
        Geometry *geometry = ObjectGetGeometry(&object);
        if (!geometry || !GeometryBuildTriangleMesh(geometry)) continue;
        bool deformed = object.kind->deform && object.kind->deform(object.data.record);
        std::string_view vertices = geometry_need_vertices(geometry, deformed);
        std::span triangles = SideDataItems<const uint32_t>(geometry->triangle_mesh.indices);
        shapes.push_back({geometry_hull_points(*geometry, vertices),
                          {triangles.begin(), triangles.end()},
                          bool(object.flags & kObjectMirror)});
        for (vec3 &point : shapes.back().points) point = Vec3MulMat4(point, object.model_matrix);
    }
    return shapes;
}

struct GroundVertex {
    vec3 position, normal;
};

void NavigationBuild(Navigation *navigation) {
    std::vector<GroundVertex> vertices;
    std::vector<uint32_t> elements;
    for (const NavigationShape &shape : navigation_get_shapes(*navigation->scene)) {
        for (size_t i = 0; i + 2 < shape.triangles.size(); i += 3) {
            std::span corners = std::span(shape.triangles).subspan(i, 3);
            if (std::ranges::max(corners) >= shape.points.size()) continue;
            vec3 a = shape.points[corners[0]], b = shape.points[corners[1]], c = shape.points[corners[2]];
            vec3 normal = VecNormalizeFast(Vec3Cross(a - b, a - c));
            if (shape.mirrored) normal = -normal;
            uint32_t first = uint32_t(vertices.size());
            for (vec3 corner : {a, b, c}) vertices.push_back({corner, normal});
            for (uint32_t corner : {0, 1, 2})
                elements.push_back(first + (shape.mirrored ? 2 - corner : corner));
        }
    }

    Geometry *ground = &navigation->geometry;
    LvmInvalidate(ground);
    GeometryCleanup(ground);
    ground->localbounds = {};
    navigation->chunky_mesh.reset();
    if (elements.empty()) return;
    GeometryAllocVertexArray(ground, 0, false, false, true, 0, false, 0);
    GeometryUpdateVertexConfig(ground);
    SideDataSet(&ground->packed, geometry_bytes(vertices));
    GeometryAllocPrimitives(ground, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(ground, 0, "", GL_TRIANGLES, uint32_t(elements.size()));
    geometry_set_elements(&ground->lods[0], elements);
    GeometryBuildTriangleMesh(ground);
}

void NavigationClear(Navigation *navigation) { geometry_free_convex_hull(&navigation->geometry); }

const ChunkyMesh *navigation_get_ground(Navigation *navigation) {
    std::optional<ChunkyMesh> *mesh = &navigation->chunky_mesh;
    Geometry *ground = &navigation->geometry;
    std::span triangles = SideDataItems<const uint32_t>(ground->triangle_mesh.indices);
    if (!*mesh && !triangles.empty()) {
        std::vector<vec3> points;
        for (vec3 point : SideDataItems<vec3>(ground->convex_hull.points))
            points.push_back(map_from_world(point));
        *mesh = chunkymesh_create(std::move(points), triangles, kTrianglesPerChunk);
        vec3 min = (*mesh)->min, max = (*mesh)->max;
        ground->localbounds = {min, max, (max - min) * 0.5f, VecMid(min, max), ground->localbounds.radius};
    }
    return *mesh && !(*mesh)->nodes.empty() ? &**mesh : nullptr;
}

Ability *NavigationAddAbility(Navigation *navigation, const char *text, int cap) {
    int32_t own = cap == -1 ? ListFreeBit(navigation->abilities) : cap;
    Ability *ability =
        ListAddNamed(&navigation->abilities, text, &Ability::navigation, navigation, RefFree<Ability>);
    if (!ability) return nullptr;
    ability->cap = own;
    if (cap == -1 && !uint16_t(own))
        LogPrint("Ability \"%s\" is of no use: ground and ways know 16 at most. Remove one.\n",
                 ability->name);
    return ability;
}

// Nothing asks for the ability any more.
static void free_ability(Ability *ability) {
    for (Map *map : ability->navigation->maps) {
        for (Zone *zone : map->zones) {
            if (zone->ability_mask & ability->cap)
                ZoneSetAbilityMask(zone, zone->ability_mask & ~ability->cap);
        }
        for (Connection *connection : map->connections) {
            if (connection->ability_mask & ability->cap)
                ConnectionSetAbilityMask(connection, connection->ability_mask & ~ability->cap);
        }
    }
    RefFree(ability);
}

bool NavigationRemoveAbility(Navigation *navigation, Ability *ability) {
    List<Ability> *abilities = &navigation->abilities;
    int64_t index = ListIndex(*abilities, ability);
    if (!ListFree(abilities, ability, free_ability)) return false;
    if (!abilities->count) {
        navigation->ability_default = nullptr;
    } else if (navigation->ability_default == ability) { // the next one takes its part
        navigation->ability_default = (*abilities)[index < abilities->count ? size_t(index) : 0];
    }
    return true;
}

bool NavigationSetDefaultAbility(Navigation *navigation, Ability *ability) {
    if (ability && ListIndex(navigation->abilities, ability) < 0) return false;
    navigation->ability_default = ability;
    return true;
}

void AbilitySetName(Ability *ability, const char *name) {
    ListRename(ability, name, ability->navigation->abilities);
}

Map *NavigationAddMap(Navigation *navigation, const char *text, int cap) {
    Map *map = MapNew(navigation, text);
    map->cap = cap == -1 ? ListFreeBit(navigation->maps) : cap;
    return ListAddOwned(&navigation->maps, map, MapFree);
}

bool NavigationRemoveMap(Navigation *navigation, Map *map) {
    return ListFree(&navigation->maps, map, MapFree);
}

Map *NavigationFindMap(const Scene *scene, uint32_t uid) {
    return scene && scene->navigation ? ListFind(scene->navigation->maps, uid) : nullptr;
}

static void place(Obstacle *obstacle) {
    for (Map *map : obstacle->navigation->maps) {
        if (map->cap & obstacle->map_mask) map_add_obstacle(map, *obstacle);
    }
}

static void withdraw(Obstacle *obstacle) {
    for (Map *map : obstacle->navigation->maps) map_remove_obstacle(map, *obstacle);
}

Obstacle *NavigationAddObstacle(Navigation *navigation, const char *text, vec3 location, float height,
                                float radius, int map_mask) {
    ProfilerZone zone("NavigationAddObstacle");
    Obstacle *obstacle =
        ListAddNamed(&navigation->obstacles, text, &Obstacle::navigation, navigation, RefFree<Obstacle>);
    if (!obstacle) return nullptr;
    obstacle->location = location;
    obstacle->height = height;
    obstacle->radius = radius;
    obstacle->map_mask = map_mask;
    place(obstacle);
    return obstacle;
}

bool NavigationRemoveObstacle(Navigation *navigation, Obstacle *obstacle) {
    ProfilerZone zone("NavigationRemoveObstacle");
    List<Obstacle, uint32_t> *obstacles = &navigation->obstacles;
    if (!obstacle) {
        while (obstacles->count) NavigationRemoveObstacle(navigation, (*obstacles)[obstacles->count - 1]);
        return true;
    }
    if (!ListSwapRemove(obstacles, obstacle)) return false;
    withdraw(obstacle);
    RefFree(obstacle);
    return true;
}

// Its footprint counts as a square.
Obstacle *NavigationGetObstacleAtLocation(Navigation *navigation, vec3 location) {
    ProfilerZone zone("NavigationGetObstacleAtLocation");
    for (size_t i = navigation->obstacles.count; i-- > 0;) {
        Obstacle *obstacle = navigation->obstacles[i];
        vec3 side = {obstacle->radius, obstacle->radius, 0}, top = {0, 0, obstacle->height};
        if (MathPointInAABB(location, obstacle->location - side, obstacle->location + side + top))
            return obstacle;
    }
    return nullptr;
}

void NavigationUpdateObstacles(Navigation *navigation) {
    ProfilerZone zone("NavigationUpdateObstacles");
    for (Obstacle *obstacle : navigation->obstacles) ObstacleUpdate(obstacle);
}

void ObstacleUpdate(Obstacle *obstacle) {
    ProfilerZone zone("ObstacleUpdate");
    withdraw(obstacle);
    place(obstacle);
}

void ObstacleSetName(Obstacle *obstacle, const char *name) {
    ListRenameAnew(obstacle, name, obstacle->navigation->obstacles);
}

template <auto Member, class Value> static void set(Obstacle *obstacle, Value value) {
    obstacle->*Member = value;
    ObstacleUpdate(obstacle);
}

void ObstacleSetLocation(Obstacle *obstacle, vec3 location) { set<&Obstacle::location>(obstacle, location); }
void ObstacleSetRadius(Obstacle *obstacle, float radius) { set<&Obstacle::radius>(obstacle, radius); }
void ObstacleSetHeight(Obstacle *obstacle, float height) { set<&Obstacle::height>(obstacle, height); }
void ObstacleSetMapMask(Obstacle *obstacle, int mask) { set<&Obstacle::map_mask>(obstacle, mask); }

void NavigationUpdate(Navigation *navigation) {
    ProfilerZone zone("NavigationUpdate");
    for (Map *map : navigation->maps) MapUpdate(map);
}

void NavigationSync(Navigation *navigation) {
    ProfilerZone zone("NavigationSync");
    for (Map *map : navigation->maps) MapSync(map);
}

void navigation_write_name(const Named &record, const char *variable, LuaText *text) {
    if (*record.name != *utils_text_name(record).name)
        LuaTextMembers(text, variable, {{"name", std::string_view(record.name)}});
}

static void write_obstacle(const Obstacle &obstacle, LuaText *text) {
    Named shown = utils_text_name(obstacle);
    LuaTextLocal(text, "obs", "nav:AddObstacle(%q,%v,%f,%f,%d)", &shown, obstacle.location, obstacle.height,
                 obstacle.radius, obstacle.map_mask);
    navigation_write_name(obstacle, "obs", text);
    LuaTextPrint(text, "--{{\n");
    LuaTextMembers(text, "obs", {{"normal", obstacle.normal}, {"color", obstacle.color}});
    LuaTextPrint(text, "--}}\n");
}

void NavigationWriteLua(Navigation *navigation, LuaText *text) {
    LuaTextList list(text);
    LuaTextPrint(text, "--{{\n");
    ScriptSave(text, "nav", navigation);
    LuaTextPrint(text, "--}}\n");
    LuaTextLocal(text, "geo", "nav.geometry");
    GeometryWriteLua(&navigation->geometry, text);
    for (const Ability *ability : navigation->abilities) {
        Named shown = utils_text_name(*ability);
        LuaTextLocal(text, "abl", "nav:AddAbility(%q,%d)", &shown, ability->cap);
        navigation_write_name(*ability, "abl", text);
        if (ability == navigation->ability_default) LuaTextPrint(text, "nav:SetDefaultAbility(abl)\n");
    }
    for (const Map *map : navigation->maps) {
        LuaTextItem(text);
        Named shown = utils_text_name(*map);
        LuaTextLocal(text, "map", "nav:AddMap(%q,%d)", &shown, map->cap);
        navigation_write_name(*map, "map", text);
        MapWriteLua(map, text);
    }
    for (size_t i = navigation->obstacles.count; i-- > 0;) {
        LuaTextItem(text);
        write_obstacle(*navigation->obstacles[i], text);
    }
    LuaTextPrint(text, "nav:Sync()\n");
}
