#include "objs/navigation/tuvo_connection.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/navigation/tuvo_maptiles.h"

#include <algorithm>

// The tiles in which an end may find ground, on every storey.
static void add_tiles(const Connection &connection, std::vector<TileHeader> *tiles) {
    vec3 side = {connection.known_radius, 0, connection.known_radius};
    for (vec3 end : connection.known_ends) {
        for (const TileHeader &tile : map_tiles_under(*connection.map->tiles, end - side, end + side)) {
            if (std::ranges::find(*tiles, tile) == tiles->end()) tiles->push_back(tile);
        }
    }
}

// After a change: builds the tiles where the connection was as well as those where it is.
static void update(Connection *connection) {
    ProfilerZone zone("connection_update");
    Map *map = connection->map;
    std::vector<TileHeader> tiles;
    if (map->tiles) add_tiles(*connection, &tiles);
    connection->known_ends[0] = map_from_world(connection->start_point);
    connection->known_ends[1] = map_from_world(connection->end_point);
    connection->known_radius = connection->radius;
    if (map->tiles) add_tiles(*connection, &tiles);
    ++map->connection_revision;
    if (map->tiles) map_build_tiles(map, tiles);
}

template <auto Member, class Value> static void set(Connection *connection, Value value) {
    connection->*Member = value;
    update(connection);
}

void ConnectionSetStartPoint(Connection *connection, vec3 point) {
    set<&Connection::start_point>(connection, point);
}
void ConnectionSetEndPoint(Connection *connection, vec3 point) {
    set<&Connection::end_point>(connection, point);
}
void ConnectionSetRadius(Connection *connection, float radius) {
    set<&Connection::radius>(connection, radius);
}
void ConnectionSetBidirectional(Connection *connection, bool bidirectional) {
    set<&Connection::bidirectional>(connection, bidirectional);
}
void ConnectionSetAbilityMask(Connection *connection, int ability_mask) {
    set<&Connection::ability_mask>(connection, ability_mask);
}

void ConnectionSetName(Connection *connection, const char *name) {
    ListRenameAnew(connection, name, connection->map->connections);
}

Connection *MapAddConnection(Map *map, const char *text, vec3 start, vec3 end, float radius,
                             bool bidirectional, int ability_mask) {
    ProfilerZone zone("MapAddConnection");
    static uint32_t latest;
    Connection *connection = new Connection{.map = map,
                                            .start_point = start,
                                            .end_point = end,
                                            .radius = radius,
                                            .bidirectional = bidirectional,
                                            .number = ++latest};
    connection->known_ends[0] = connection->known_ends[1] = map_from_world(start);
    utils_parse_name_uid(connection, text);
    ListAdd(&map->connections, connection);
    ConnectionSetAbilityMask(connection, ability_mask);
    return connection;
}

bool MapRemoveConnection(Map *map, Connection *connection) {
    if (!connection) {
        while (map->connections.count) MapRemoveConnection(map, map->connections[map->connections.count - 1]);
        return true;
    }
    if (!ListSwapRemove(&map->connections, connection)) return false;
    update(connection);
    RefFree(connection);
    return true;
}

Connection *MapGetConnectionAtLocation(const Map *map, vec3 location) {
    ProfilerZone zone("MapGetConnectionAtLocation");
    for (size_t i = map->connections.count; i-- > 0;) {
        Connection *connection = map->connections[i];
        if (VecDistance(connection->start_point, location) <= connection->radius ||
            VecDistance(connection->end_point, location) <= connection->radius)
            return connection;
    }
    return nullptr;
}

void ConnectionWriteLua(const Connection *connection, LuaText *text) {
    Named shown = utils_text_name(*connection);
    LuaTextLocal(text, "con", "map:AddConnection(%q,%v,%v,%f,%b,%d)", &shown, connection->start_point,
                 connection->end_point, connection->radius, connection->bidirectional,
                 connection->ability_mask);
    navigation_write_name(*connection, "con", text);
    LuaTextPrint(text, "--{{\n");
    LuaTextMembers(text, "con", {{"color", connection->color}});
    LuaTextPrint(text, "--}}\n");
}
