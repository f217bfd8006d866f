// Links between places of a map that the ground doesn't join: ladders, ferries, jumps.
#pragma once

#include "objs/navigation/tuvo_map.h"

struct Connection : Named {
    Map *map = nullptr;
    vec3 start_point, end_point; // in the world
    float radius = 0;            // within which the ends find ground
    bool bidirectional = false;
    int32_t ability_mask = 0;
    uint8_t state = 0; // 1 takes it out of the tiles that are built from then on
    vec4 color;
    uint32_t number = 0; // by which the tiles know it, and from where
    vec3 known_ends[2];
    float known_radius = 0;
};

Connection *MapAddConnection(Map *map, const char *text, vec3 start, vec3 end, float radius,
                             bool bidirectional, int ability_mask);
bool MapRemoveConnection(Map *map, Connection *connection);            // null removes all
Connection *MapGetConnectionAtLocation(const Map *map, vec3 location); // with an end there

void ConnectionSetName(Connection *connection, const char *name);
void ConnectionSetStartPoint(Connection *connection, vec3 point);
void ConnectionSetEndPoint(Connection *connection, vec3 point);
void ConnectionSetRadius(Connection *connection, float radius);
void ConnectionSetBidirectional(Connection *connection, bool bidirectional);
void ConnectionSetAbilityMask(Connection *connection, int ability_mask);

void ConnectionWriteLua(const Connection *connection, LuaText *text); // as "con"
