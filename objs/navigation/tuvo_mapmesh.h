// The mesh in which ways are searched. Each of its tiles is built from a layer, the obstacles that stand
// there and the connections that begin or end there.
#pragma once

#include "objs/navigation/tuvo_maptiles.h"

// Gives why the tile stays as it was, or null.
const char *map_build_mesh(Map *map, const TileHeader &tile, const TileLayer &layer);
bool map_remove_tile(MapTiles *tiles, const TileHeader &tile); // from the mesh

// The ground nearest to a place, of all that is tried. Of ground above or below the place, that within a step
// counts as nearest.
struct NearestGround : dtPolyQuery {
    NearestGround(const MapTiles &tiles, vec3 place, vec3 extent, float radius = INFINITY)
        : query(*tiles.query), place(place), extent(extent), radius(radius) {}
    void process(const dtMeshTile *tile, dtPoly **, dtPolyRef *polygons, int count) override;

    const dtNavMeshQuery &query;
    vec3 place, extent; // ground counts when it reaches into this box
    float radius;       // and comes as near as this, seen from above
    dtPolyRef polygon = 0;
    vec3 point;
    float distance = INFINITY; // squared
};
