// Parts of a map where walking costs something else or needs other abilities: mud, doors, private ground.
#pragma once

#include "objs/navigation/tuvo_map.h"

// An upright prism. Its points are collected, then outlined, then built into the map. All lies in the maps'
// space.
struct Sector {
    std::vector<vec3> points; // the outline once there is one
    float low = 0, high = 0;  // of all points that were ever collected
    vec3 min, max;            // with the height offset
    float height_offset = 0;
    std::vector<TileHeader> tiles; // that hold its mark
};

struct Zone : Named {
    Map *map = nullptr; // owner
    uint8_t type = 0;   // the area's number, unique in its map
    int32_t ability_mask = 0;
    uint8_t cost = 0;
    bool junction = false; // ways to other maps lead through it
    List<Sector> sectors;
    vec4 color;
};

// Type 0, and one that is taken, stand for the lowest that is free; 63, that of other ground, comes last.
// Null when there is no room.
Zone *MapAddZone(Map *map, const char *text, uint8_t type, int ability_mask);
bool MapRemoveZone(Map *map, Zone *zone); // null removes all
Zone *MapGetZoneByType(Map *map, uint8_t type);
Zone *MapGetZoneAtLocation(Map *map, vec3 location); // within a cell's height

void ZoneSetName(Zone *zone, const char *name);
void ZoneSetCost(Zone *zone, uint8_t cost);
void ZoneSetAbilityMask(Zone *zone, int ability_mask);

int ZoneAddSector(Zone *zone);                     // gives its index, -1 when there is no room
bool ZoneRemoveSector(Zone *zone, Sector *sector); // null removes all
Sector *ZoneGetSectorAtLocation(Zone *zone, vec3 location);
bool ZoneAddPoint(Zone *zone, uint8_t sector, vec3 point);
bool ZoneClearPoints(Zone *zone, uint8_t sector);                        // only before it is built
bool ZoneUpdateOutline(Zone *zone, uint8_t sector, float height_offset); // around the points
bool ZoneCreateOutline(Zone *zone, uint8_t sector);                      // around the selected objects
bool ZoneBuildSector(Zone *zone, uint8_t sector);

bool ZoneSetData(Zone *zone, uint8_t sector, std::string_view points, uint32_t points_length,
                 std::string_view bounds, std::string_view tiles, uint32_t tiles_length);
void ZoneWriteLua(const Zone *zone, LuaText *text); // as "zon"
