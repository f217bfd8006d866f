// The path asset: a line through points, in the space of the route that follows it.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/math/tuvo_bounds.h"

struct Path {
    Asset *asset = nullptr;
    std::vector<vec3> points;
    LocalBounds localbounds; // as they were last calculated; scripts may write them, too
};

Path *PathNew(const char *name); // a name, or null
Path *PathFree(Path *path);      // null when it was freed
void PathSetData(Path *path, std::string_view bytes);
void PathCalculateLocalBounds(Path *path);
float PathGetLength(const Path *path, const mat4 &place); // in the world, of a path that stands there
void PathWriteLua(const Path *path, LuaText *text);
