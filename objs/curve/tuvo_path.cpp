/*
 * Makes and frees path assets, fills them from raw bytes, measures them and writes them out as
 * Lua. The bytes that PathSetData takes are the vec3s as they lie in memory, and PathWriteLua
 * hands the same bytes to Path.SetData, so a script rebuilds the points. New points leave the
 * bounds as they were until PathCalculateLocalBounds runs.
 */
#include "objs/curve/tuvo_path.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"

Path *PathNew(const char *name) {
    Path *path = new Path;
    path->asset = LibBindAsset(name, path);
    return path;
}

Path *PathFree(Path *path) {
    if (!AssetRelease(path)) return path;
    RefRetire(path);
    return nullptr;
}

void PathSetData(Path *path, std::string_view bytes) {
    // Bytes left over after the last whole point are dropped.
    path->points.resize(bytes.size() / sizeof(vec3));
    if (!path->points.empty()) memcpy(path->points.data(), bytes.data(), path->points.size() * sizeof(vec3));
}

void PathCalculateLocalBounds(Path *path) {
    ProfilerZone zone("PathCalculateLocalBounds");
    BoundsSetAround(&path->localbounds, path->points, [](vec3 point) { return point; });
}

float PathGetLength(const Path *path, const mat4 &place) {
    ProfilerZone zone("PathGetLength");
    float length = 0;
    for (size_t i = 1; i < path->points.size(); ++i) {
        // Placed before measuring, since the matrix may scale.
        length += VecDistance(Vec3MulMat4(path->points[i - 1], place), Vec3MulMat4(path->points[i], place));
    }
    return length;
}

void PathWriteLua(const Path *path, LuaText *text) {
    LuaTextLocal(text, "pth", "Path.New(%q)", path->asset->name);
    LuaTextLocal(text, "bnd", "pth.localbounds");
    ScriptSave(text, "bnd", &path->localbounds);
    if (path->points.empty()) return;
    std::string_view bytes(reinterpret_cast<const char *>(path->points.data()),
                           path->points.size() * sizeof(vec3));
    LuaTextPrint(text, "Path.SetData(pth,\"%s\",%u)\n", utils_escape_bytes(bytes), bytes.size());
}
