#include "objs/navigation/tuvo_map.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/navigation/tuvo_connection.h"
#include "objs/navigation/tuvo_zone.h"
#include "wrap/tuvo_filled.h"
#include "wrap/tuvo_listed.h"

using Zones = Listed<&Map::zones>;
using Connections = Listed<&Map::connections>;

static const char *get_name(Map *map) { return map->name; }

using Numbers = std::array<float, 3>;
static std::vector<Numbers> as_numbers(const std::vector<vec3> &points) {
    std::vector<Numbers> numbers;
    for (vec3 point : points) numbers.push_back({point.x, point.y, point.z});
    return numbers;
}

static std::vector<Numbers> find_random_points(Map *map, int ability_mask, uint16_t count) {
    return as_numbers(MapFindRandomPoints(map, ability_mask, count));
}

static std::vector<Numbers> find_random_points_around(Map *map, vec3 center, float radius, int ability_mask,
                                                      uint16_t count) {
    return as_numbers(MapFindRandomPointsAround(map, center, radius, ability_mask, count));
}

static const ScriptMember kMap[] = {
    reference("navigation", &Map::navigation),
    number("cap", &Map::cap, kReadOnly),
    count("zone_count", &Map::zones),
    count("connection_count", &Map::connections),
    number("zone_revision", &Map::zone_revision, kReadOnly),
    number("obstacle_revision", &Map::obstacle_revision, kReadOnly),
    number("connection_revision", &Map::connection_revision, kReadOnly),
    number("cell_size", &Map::cell_size).saved(),
    number("cell_height", &Map::cell_height).saved(),
    number("walkable_slope_angle", &Map::walkable_slope_angle).saved(),
    number("tile_size", &Map::tile_size).saved(),
    number("tile_border", &Map::tile_border).saved(),
    number("walkable_height", &Map::walkable_height).saved(),
    number("walkable_radius", &Map::walkable_radius).saved(),
    number("walkable_ledge_height", &Map::walkable_ledge_height).saved(),
    number("min_region_area", &Map::min_region_area).saved(),
    number("merge_region_area", &Map::merge_region_area).saved(),
    number("max_edge_length", &Map::max_edge_length).saved(),
    number("max_simplification_error", &Map::max_simplification_error).saved(),
    number("max_verts_per_poly", &Map::max_verts_per_poly).saved(),
    number("detail_sample_dist", &Map::detail_sample_dist).saved(),
    number("detail_sample_max_error", &Map::detail_sample_max_error).saved(),
    view("color", &Map::color).saved(),
    flags("flags", &Map::flags).saved(),
    property("name", "char *", get_name, MapSetName),
    number("uid", &Map::uid, kReadOnly),

    method("Build", MapBuild),
    method("IsBuilt", [](Map *map) { return MapIsBuilt(*map); }),
    method("Update", MapUpdate),
    method("Clear", MapClear),
    method("AddZone", MapAddZone),
    method("GetZone", Zones::find),
    method("GetZoneAt", Zones::get),
    method("GetZoneAtLocation", MapGetZoneAtLocation),
    method("GetZoneByType", MapGetZoneByType),
    method("GetZoneIndex", Zones::index),
    method("RemoveZone", MapRemoveZone),
    method("RemoveZoneAt", Zones::remove<MapRemoveZone>),
    method("AddTile", MapAddTile),
    method("RemoveTile", MapRemoveTile),
    method("GetTileAt", MapGetTileAt),
    method("GetTileAtLocation", MapGetTileAtLocation),
    method("UpdateTile", MapUpdateTile),
    method("AddConnection", MapAddConnection),
    method("GetConnection", Connections::find),
    method("GetConnectionAt", Connections::get),
    method("GetConnectionAtLocation", MapGetConnectionAtLocation),
    method("GetConnectionIndex", Connections::index),
    method("RemoveConnection", MapRemoveConnection),
    method("RemoveConnectionAt", Connections::remove<MapRemoveConnection>),
    method("Raycast", MapRaycast),
    method("GetInfo", MapGetInfo),
    method("GetPath", MapGetPath).expects(",,,,MapPathOption const,"),
    method("GetNearestPoint", MapGetNearestPoint),
    method("GetHit", MapGetHit),
    method("GetWallHit", MapGetWallHit),
    method("FindRandomPoints", find_random_points).expects("int const,unsigned short const"),
    method("FindRandomPointsAround", find_random_points_around)
        .expects(",float const,int const,unsigned short const"),
};

static const ScriptMember kTile[] = {
    copy("header", &Tile::header, kReadOnly),
    copy("min", &Tile::min, kReadOnly),
    copy("max", &Tile::max, kReadOnly),
    number("vertex_count", &Tile::vertex_count, kReadOnly),
    number("polygon_count", &Tile::polygon_count, kReadOnly),
    number("walkable_height", &Tile::walkable_height, kReadOnly),
    number("walkable_radius", &Tile::walkable_radius, kReadOnly),
    number("walkable_ledge_height", &Tile::walkable_ledge_height, kReadOnly),
    number("mem_usage", &Tile::mem_usage, kReadOnly),
};

static const ScriptMember kMapPoint[] = {
    copy("point", &MapPoint::point, kReadOnly),
    copy("flags", &MapPoint::flags, kReadOnly),
    number("ability_mask", &MapPoint::ability_mask, kReadOnly),
};

static MapPoint get_point(const MapPath *path, uint16_t index) {
    return index < path->point_count ? path->points[index] : MapPoint();
}

static int32_t get_ability_mask(const MapPath *path, uint16_t index) {
    return index < path->point_count ? path->points[index].ability_mask : 0;
}

static const ScriptMember kMapPath[] = {
    number("point_count", &MapPath::point_count, kReadOnly),
    method("GetPoint", [](const MapPath *path, uint16_t index) { return get_point(path, index).point; }),
    method("GetFlags", [](const MapPath *path, uint16_t index) { return get_point(path, index).flags; }),
    method("GetAbilityMask", get_ability_mask),
    method("GetMapPoint", get_point),
};

static const ScriptMember kMapHit[] = {
    number("hit", &MapHit::hit, kReadOnly),
    copy("hit_point", &MapHit::hit_point, kReadOnly),
    copy("hit_normal", &MapHit::hit_normal, kReadOnly),
    number("hit_distance", &MapHit::hit_distance, kReadOnly),
};

static const ScriptMember kMapInfo[] = {
    number("tile_size", &MapInfo::tile_size, kReadOnly),
    number("cell_size", &MapInfo::cell_size, kReadOnly),
    number("cell_height", &MapInfo::cell_height, kReadOnly),
    number("grid_size_x", &MapInfo::grid_size_x, kReadOnly),
    number("grid_size_y", &MapInfo::grid_size_y, kReadOnly),
    number("tile_max", &MapInfo::tile_max, kReadOnly),
    number("polygon_max", &MapInfo::polygon_max, kReadOnly),
    number("raw_usage", &MapInfo::raw_usage, kReadOnly),
    number("mem_usage", &MapInfo::mem_usage, kReadOnly),
};

static const ScriptMember kMapRay[] = {
    number("hit", &MapRay::hit, kReadOnly),
    copy("hit_point", &MapRay::hit_point, kReadOnly),
    copy("hit_normal", &MapRay::hit_normal, kReadOnly),
    copy("tile_header", &MapRay::tile_header, kReadOnly),
    number("area_id", &MapRay::area_id, kReadOnly),
    number("poly_flags", &MapRay::poly_flags, kReadOnly),
    number("poly_type", &MapRay::poly_type, kReadOnly),
};

static const ScriptClass kClasses[] = {
    script_class<Map>("Map", kMap),
    script_class<Tile>("Tile", kTile),
    script_class<MapPoint>("MapPoint", kMapPoint),
    script_class<MapPath>("MapPath", kMapPath),
    script_class<MapHit>("MapHit", kMapHit),
    script_class<MapInfo>("MapInfo", kMapInfo),
    script_class<MapRay>("MapRay", kMapRay),
    script_class<MapPointFlags>("MapPointFlags", {}, kHeldOnly),
};

static const ScriptConstant kMapPathOption[] = {
    {"kStandard", kStandard}, {"kAreaCrossing", kAreaCrossing}, {"kAllCrossing", kAllCrossing}};
static const ScriptConstant kMapPointFlags[] = {
    {"fStart", fStart}, {"fFinish", fFinish}, {"fConnection", fConnection}};

static const ScriptGroup kGroups[] = {
    {"_kMapPathOption", "MapPathOption", kMapPathOption},
    {"_fMapPointFlags", "MapPointFlags", kMapPointFlags},
};

// The block says its own length.
static void set_data(Map *map, std::string_view data, uint32_t) { MapSetData(map, data); }

static const ScriptMember kFunctions[] = {method("SetData", Filled<set_data>::call)};

extern const ScriptModule kMapModule = {
    .name = "Map", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
