#include "objs/navigation/tuvo_zone.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/math/tuvo_hit.h"
#include "objs/navigation/tuvo_maptiles.h"

#include <algorithm>
#include <cstring>

Zone *MapGetZoneByType(Map *map, uint8_t type) {
    for (Zone *zone : map->zones) {
        if (zone->type == type) return zone;
    }
    return nullptr;
}

static uint8_t find_free_type(Map *map) {
    for (int type = 1; type <= UINT8_MAX; ++type) {
        if (type != kWalkableArea && !MapGetZoneByType(map, uint8_t(type))) return uint8_t(type);
    }
    return kWalkableArea;
}

Zone *MapAddZone(Map *map, const char *text, uint8_t type, int ability_mask) {
    ProfilerZone profiled("MapAddZone");
    if (map->zones.count == UINT8_MAX) return nullptr;
    Zone *zone = new Zone{.map = map, .ability_mask = ability_mask};
    utils_parse_name_uid(zone, text);
    zone->type = !type || MapGetZoneByType(map, type) ? find_free_type(map) : type;
    ListAdd(&map->zones, zone);
    return zone;
}

bool MapRemoveZone(Map *map, Zone *zone) {
    if (!zone) {
        while (map->zones.count) MapRemoveZone(map, map->zones[map->zones.count - 1]);
        return true;
    }
    if (!ListSwapRemove(&map->zones, zone)) return false;
    ZoneRemoveSector(zone, nullptr);
    ZoneSetCost(zone, 0); // for the next one of its type
    RefFree(zone);
    return true;
}

// A box in the maps' space that holds the location; its faces don't.
static bool holds(const Sector &sector, vec3 location, float margin) {
    vec3 height = {0, margin, 0};
    return MathPointInAABB(map_from_world(location), sector.min - height, sector.max + height);
}

static Sector *find_sector(const Zone &zone, vec3 location, float margin) {
    for (size_t i = zone.sectors.count; i-- > 0;) {
        if (holds(*zone.sectors[i], location, margin)) return zone.sectors[i];
    }
    return nullptr;
}

Zone *MapGetZoneAtLocation(Map *map, vec3 location) {
    ProfilerZone profiled("MapGetZoneAtLocation");
    for (size_t i = map->zones.count; i-- > 0;) {
        if (find_sector(*map->zones[i], location, map->navigation->cell_height)) return map->zones[i];
    }
    return nullptr;
}

Sector *ZoneGetSectorAtLocation(Zone *zone, vec3 location) {
    ProfilerZone profiled("ZoneGetSectorAtLocation");
    return find_sector(*zone, location, 0);
}

void ZoneSetName(Zone *zone, const char *name) { ListRenameAnew(zone, name, zone->map->zones); }

void ZoneSetCost(Zone *zone, uint8_t cost) {
    if (zone->type < kAreaCount) zone->map->area_costs[zone->type] = cost;
    zone->cost = cost;
}

static void set_flags(dtNavMesh *mesh, const TileHeader &header, const Zone &zone) {
    const dtMeshTile *tile = mesh->getTileAt(header.x, header.y, header.layer);
    for (int i = 0; tile && i < tile->header->polyCount; ++i) {
        const dtPoly &polygon = tile->polys[i];
        if (polygon.getType() == DT_POLYTYPE_GROUND && polygon.getArea() == zone.type)
            mesh->setPolyFlags(mesh->getPolyRefBase(tile) | uint32_t(i), uint16_t(zone.ability_mask));
    }
}

void ZoneSetAbilityMask(Zone *zone, int ability_mask) {
    ProfilerZone profiled("ZoneSetAbilityMask");
    zone->ability_mask = ability_mask;
    MapTiles *tiles = zone->map->tiles;
    if (!tiles || zone->type == kWalkableArea) return; // ground of that type has the default ability
    tiles->usable.clear();
    for (const Sector *sector : zone->sectors) {
        if (zone->type < kAreaCount) {
            for (const TileHeader &tile : sector->tiles) set_flags(tiles->mesh.get(), tile, *zone);
        } else {
            map_build_tiles(zone->map, sector->tiles); // whose mesh doesn't tell such types apart
        }
    }
}

int ZoneAddSector(Zone *zone) {
    Sector *sector = new Sector;
    if (ListAdd(&zone->sectors, sector)) return zone->sectors.count - 1;
    delete sector;
    return -1;
}

bool ZoneRemoveSector(Zone *zone, Sector *sector) {
    if (!sector) {
        while (zone->sectors.count) ZoneRemoveSector(zone, zone->sectors[zone->sectors.count - 1]);
        return true;
    }
    if (!ListSwapRemove(&zone->sectors, sector)) return false;
    map_draw_zones(zone->map, sector->tiles);
    ++zone->map->zone_revision;
    RefFree(sector);
    return true;
}

static Sector *get_sector(Zone *zone, uint8_t index) {
    return index < zone->sectors.count ? zone->sectors[index] : nullptr;
}

static void add_point(Sector *sector, vec3 point) {
    sector->low = sector->points.empty() ? point.y : MathMin(sector->low, point.y);
    sector->high = sector->points.empty() ? point.y : MathMax(sector->high, point.y);
    sector->points.push_back(point);
}

bool ZoneAddPoint(Zone *zone, uint8_t index, vec3 point) {
    Sector *sector = get_sector(zone, index);
    if (sector) add_point(sector, map_from_world(point));
    return sector;
}

bool ZoneClearPoints(Zone *zone, uint8_t index) {
    Sector *sector = get_sector(zone, index);
    if (!sector || !sector->tiles.empty() || sector->points.empty()) return false;
    sector->points.clear();
    return true;
}

// The corners of the outline as seen from above, counter-clockwise from the leftmost.
static std::vector<vec3> get_outline(std::vector<vec3> points) {
    std::erase_if(points, [](vec3 point) { return !std::isfinite(VecSum(point)); });
    std::ranges::stable_sort(points, {}, [](vec3 point) { return std::pair(point.x, point.z); });
    auto is_same = [](vec3 a, vec3 b) { return a.x == b.x && a.z == b.z; };
    points.erase(std::unique(points.begin(), points.end(), is_same), points.end());
    if (points.size() < 3) return points;

    std::vector<vec3> outline;
    auto walk = [&](auto first, auto last) {
        size_t start = outline.size();
        for (; first != last; ++first) {
            while (outline.size() > start + 1) {
                vec3 a = outline[outline.size() - 2], way = outline.back() - a, next = *first - a;
                if (way.x * next.z - way.z * next.x > 0) break;
                outline.pop_back();
            }
            outline.push_back(*first);
        }
        outline.pop_back(); // where the way back begins
    };
    walk(points.begin(), points.end());
    walk(points.rbegin(), points.rend());
    return outline;
}

static void update_outline(Sector *sector, float height_offset) {
    sector->points = get_outline(std::move(sector->points));
    sector->height_offset = height_offset;
    if (sector->points.empty()) return;
    sector->min = sector->max = sector->points[0];
    for (vec3 point : sector->points) {
        sector->min = VecMin(sector->min, point);
        sector->max = VecMax(sector->max, point);
    }
    sector->min.y = sector->low - std::fabs(height_offset);
    sector->max.y = sector->high + std::fabs(height_offset);
}

bool ZoneUpdateOutline(Zone *zone, uint8_t index, float height_offset) {
    Sector *sector = get_sector(zone, index);
    if (!sector || sector->points.empty()) return false;
    ProfilerZone profiled("ZoneUpdateOutline");
    update_outline(sector, height_offset);
    return true;
}

bool ZoneCreateOutline(Zone *zone, uint8_t index) {
    Sector *sector = get_sector(zone, index);
    if (!sector) return false;
    ProfilerZone profiled("ZoneCreateOutline");
    std::vector<NavigationShape> shapes = navigation_get_shapes(*zone->map->navigation->scene);
    sector->points.clear();
    for (const NavigationShape &shape : shapes) {
        for (vec3 point : shape.points) add_point(sector, map_from_world(point));
    }
    if (!sector->points.empty()) update_outline(sector, 0);
    return true;
}

// What the sector leaves changes as well as what it comes to.
bool ZoneBuildSector(Zone *zone, uint8_t index) {
    Sector *sector = get_sector(zone, index);
    if (!sector) return false;
    std::vector<TileHeader> changed = std::exchange(sector->tiles, {});
    MapTiles *tiles = zone->map->tiles;
    if (tiles) {
        for (const TileHeader &tile : map_tiles_under(*tiles, sector->min, sector->max)) {
            auto [low, high] = map_tile_heights(*tiles, tile);
            float margin = 1.01f * tiles->params.cell_height; // the mesh lies up to a cell above the ground
            if (sector->min.y > high + margin || sector->max.y < low - margin) continue;
            if (std::ranges::find(changed, tile) == changed.end()) changed.push_back(tile);
        }
        map_draw_zones(zone->map, changed);
    }
    ++zone->map->zone_revision;
    return true;
}

template <class T> static bool take(std::string_view bytes, uint32_t length, std::vector<T> *items) {
    if (length > bytes.size() || length % sizeof(T)) return false;
    items->resize(length / sizeof(T));
    if (length) memcpy(static_cast<void *>(items->data()), bytes.data(), length);
    return true;
}

bool ZoneSetData(Zone *zone, uint8_t index, std::string_view points, uint32_t points_length,
                 std::string_view bounds, std::string_view tiles, uint32_t tiles_length) {
    Sector *sector = get_sector(zone, index);
    std::vector<vec3> outline;
    std::vector<float> heights;
    std::vector<TileHeader> marked;
    if (!sector || !take(points, points_length, &outline) || !take(bounds, 28, &heights) ||
        !take(tiles, tiles_length, &marked))
        return false;
    sector->points = std::move(outline);
    sector->min = {heights[0], heights[1], heights[2]};
    sector->max = {heights[3], heights[4], heights[5]};
    sector->height_offset = heights[6];
    sector->low = sector->min.y + std::fabs(sector->height_offset);
    sector->high = sector->max.y - std::fabs(sector->height_offset);
    if (!marked.empty()) sector->tiles = std::move(marked);
    return true;
}

static std::string escaped(const void *bytes, size_t size) {
    return utils_escape_bytes({static_cast<const char *>(bytes), size});
}

static void write_sector(const Sector &sector, LuaText *text) {
    const float bounds[] = {sector.min.x, sector.min.y, sector.min.z,        sector.max.x,
                            sector.max.y, sector.max.z, sector.height_offset};
    size_t points_size = sector.points.size() * sizeof(vec3);
    size_t tiles_size = sector.tiles.size() * sizeof(TileHeader);
    LuaTextLocal(text, "sec", "zon:AddSector()");
    LuaTextPrint(text, "Zone.SetData(zon,sec,\"%s\",%d,\"%s\",\"%s\",%d)\n",
                 escaped(sector.points.data(), points_size), points_size, escaped(bounds, sizeof bounds),
                 escaped(sector.tiles.data(), tiles_size), tiles_size);
}

void ZoneWriteLua(const Zone *zone, LuaText *text) {
    Named shown = utils_text_name(*zone);
    LuaTextLocal(text, "zon", "map:AddZone(%q,%d,%d)", &shown, zone->type, zone->ability_mask);
    navigation_write_name(*zone, "zon", text);
    LuaTextMembers(text, "zon", {{"cost", zone->cost}, {"junction", zone->junction}});
    LuaTextPrint(text, "--{{\n");
    LuaTextMembers(text, "zon", {{"color", zone->color}});
    LuaTextPrint(text, "--}}\n");
    for (const Sector *sector : zone->sectors) write_sector(*sector, text);
}
