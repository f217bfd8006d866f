// Makes the slices from a fracture's settings. Every type places closed solids in the shell's space; what it
// chose is written back, so that scripts see it and it is saved.
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/fracture/tuvo_fracture.h"
#include "objs/fracture/tuvo_voronoi.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/math/tuvo_matrix.h"
#include "objs/math/tuvo_number.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/physics/tuvo_bullet.h"
#include "objs/physics/tuvo_collider.h"

#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/CollisionShapes/btShapeHull.h>

#include <algorithm>
#include <map>
#include <unordered_map>

// In which the solids are placed: as large as the shell's box times the scale, around its centre.
struct ShellBox {
    explicit ShellBox(const Fracture &fracture) {
        const LocalBounds &bounds = fracture.mesh->geometry.localbounds;
        float scale = fracture.settings.shell_scale;
        center = bounds.center;
        size = scale * bounds.max - scale * bounds.min;
        half = size * 0.5f;
    }

    vec3 center, size, half;
};

// A point with three random numbers in this order: the one drawn first for the axis named first.
static vec3 draw(float vec3::*first, float vec3::*second, float vec3::*third) {
    vec3 numbers;
    for (float vec3::*axis : {first, second, third}) numbers.*axis = MathRandomf();
    return numbers;
}

static vec3 place_randomly(const ShellBox &box, vec3 numbers) {
    return box.center + (numbers * box.size - box.half);
}

static void set_solid(Geometry *geometry, std::span<const vec3> points, std::span<const uint32_t> triangles) {
    std::vector<uint16_t> primitives(triangles.size() / 3);
    SideDataSetAll({{&geometry->convex_hull.points, geometry_bytes(points)},
                    {&geometry->triangle_mesh.indices, geometry_bytes(triangles)},
                    {&geometry->triangle_mesh.primitive_numbers, geometry_bytes(primitives)}});
    GeometryBuildTriangleEdges(geometry);
}

// A box that is divided more finely and made rough.
struct CutterSolid {
    std::vector<vec3> points;
    std::vector<uint32_t> triangles;
};

static CutterSolid make_box(vec3 half) {
    CutterSolid box;
    for (int i = 0; i < 8; ++i) {
        float x = (i + 1) & 2 ? half.x : -half.x, y = i & 2 ? half.y : -half.y, z = i & 4 ? half.z : -half.z;
        box.points.push_back({x, y, z});
    }
    box.triangles = {1, 2, 0, 2, 3, 0, 6, 2, 1, 1, 5, 6, 6, 5, 4, 4, 7, 6,
                     6, 3, 2, 7, 3, 6, 3, 7, 0, 7, 4, 0, 5, 1, 0, 4, 5, 0};
    return box;
}

// Every triangle becomes four.
static void divide(CutterSolid *solid) {
    std::unordered_map<uint64_t, uint32_t> middles; // by edge
    auto middle_of = [&](uint32_t a, uint32_t b) {
        auto [entry, is_new] =
            middles.insert({uint64_t(std::min(a, b)) << 32 | std::max(a, b), uint32_t(solid->points.size())});
        if (is_new) solid->points.push_back((solid->points[a] + solid->points[b]) * 0.5f);
        return entry->second;
    };
    std::vector<uint32_t> divided;
    for (size_t i = 0; i < solid->triangles.size(); i += 3) {
        uint32_t a = solid->triangles[i], b = solid->triangles[i + 1], c = solid->triangles[i + 2];
        uint32_t ab = middle_of(a, b), bc = middle_of(b, c), ca = middle_of(c, a);
        divided.insert(divided.end(), {a, ab, ca, b, bc, ab, c, ca, bc, ab, bc, ca});
    }
    solid->triangles = std::move(divided);
}

static float draw_noise(float noise) { return MathRandomf() * (noise + noise) - noise; }

// Both sides of a plane move together, so that it bends and stays as thin.
static void bend(std::vector<vec3> *points, float noise) {
    std::map<std::pair<float, float>, float> offsets;
    for (vec3 &point : *points) {
        auto [entry, is_new] = offsets.insert({{point.x, point.y}, 0});
        if (is_new) entry->second = draw_noise(noise);
        point.z += entry->second;
    }
}

static void roughen(CutterSolid *solid, float noise) {
    std::vector<vec3> normals(solid->points.size());
    for (size_t i = 0; i < solid->triangles.size(); i += 3) {
        const uint32_t *corners = &solid->triangles[i];
        vec3 a = solid->points[corners[0]], b = solid->points[corners[1]], c = solid->points[corners[2]];
        for (size_t k = 0; k < 3; ++k) normals[corners[k]] += Vec3Cross(b - a, c - a);
    }
    for (size_t i = 0; i < normals.size(); ++i)
        solid->points[i] += VecNormalize(normals[i]) * draw_noise(noise);
}

static void build_cutter(FractureSlice *slice, bool is_plane, float noise, uint8_t subdivisions) {
    CutterSolid solid = make_box({1, 1, is_plane ? 0.001f : 1});
    for (uint8_t i = 0; i < subdivisions; ++i) divide(&solid);
    if (noise != 0) is_plane ? bend(&solid.points, noise) : roughen(&solid, noise);
    set_solid(&slice->geometry, solid.points, solid.triangles);
}

// Evenly along each axis: planes between the parts of the box, chips as its parts.
static void distribute(FractureCutters *cutters, const ShellBox &box, bool are_planes) {
    struct Axis {
        float vec3::*name;
        vec3 rotation; // in which a plane faces along it
    };
    uint16_t index = 0;
    for (auto [axis, rotation] :
         {Axis{&vec3::z, {}}, Axis{&vec3::y, {90, 0, 0}}, Axis{&vec3::x, {90, 0, 90}}}) {
        uint16_t parts = NumberTo<uint16_t>(MathMax(cutters->distribution.*axis, 0));
        if (!parts) continue;
        float spacing = box.size.*axis / float(parts + are_planes);
        float place = (are_planes ? spacing : spacing * 0.5f) - box.half.*axis;
        for (uint16_t i = 0; i < parts && place < box.half.*axis && index < cutters->count; ++i) {
            FractureCutter *cutter = &cutters->all[index++];
            cutter->location = box.center;
            cutter->location.*axis += place;
            place += spacing;
            if (are_planes && !cutters->random_rotation) cutter->rotation = rotation;
            if (are_planes || cutters->random_scale) continue;
            cutter->scale = box.half;
            cutter->scale.*axis /= float(parts);
        }
    }
}

static void place_cutters(FractureCutters *cutters, const ShellBox &box, bool are_planes) {
    if (cutters->spread != 2) {
        vec3 range = cutters->rotation_range;
        for (uint16_t i = 0; i < cutters->count; ++i) {
            FractureCutter *cutter = &cutters->all[i];
            cutter->rotation = {};
            if (cutters->random_rotation) {
                vec3 numbers =
                    are_planes ? draw(&vec3::z, &vec3::y, &vec3::x) : draw(&vec3::x, &vec3::z, &vec3::y);
                cutter->rotation = numbers * (range * 2) - range;
            }
            if (are_planes) continue;
            cutter->scale = cutters->scale_range;
            if (cutters->random_scale)
                cutter->scale = draw(&vec3::z, &vec3::y, &vec3::x) * cutters->scale_range;
        }
    }
    if (cutters->spread == 1) distribute(cutters, box, are_planes);
    for (uint16_t i = 0; i < cutters->count && cutters->spread == 0; ++i)
        cutters->all[i].location = place_randomly(box, draw(&vec3::z, &vec3::y, &vec3::x));
}

enum { kTooMany = -2 };

static int32_t make_cutters(Fracture *fracture, bool are_planes) {
    FractureCutters *cutters = &fracture->settings.cutters;
    if (cutters->spread == 1) {
        vec3 parts = cutters->distribution;
        float count = parts.y + parts.x + parts.z;
        if (!(count < UINT16_MAX)) return kTooMany;
        FractureSetCutterCount(cutters, uint16_t(MathMax(count, 0)));
    }
    // Each subdivision makes four triangles of one.
    constexpr double kMostTriangles = 1 << 22;
    double triangles = 0;
    auto subdivisions_of = [&](uint16_t i) {
        return are_planes ? NumberTo<uint8_t>(cutters->all[i].param.y) : cutters->subdiv;
    };
    for (uint16_t i = 0; i < cutters->count; ++i) triangles += 12 * std::pow(4, subdivisions_of(i));
    if (triangles > kMostTriangles) {
        LogPrint(
            "The fracture's slices would have %.0f triangles, and %.0f is the most that there can be. Lower "
            "their number or their subdivisions.\n",
            triangles, kMostTriangles);
        return kTooMany;
    }
    place_cutters(cutters, ShellBox(*fracture), are_planes);
    FractureAllocSlices(fracture, cutters->count);
    for (uint16_t i = 0; i < cutters->count; ++i) {
        float noise = are_planes ? cutters->all[i].param.x : cutters->noise;
        build_cutter(fracture->slices[i], are_planes, noise, subdivisions_of(i));
        FractureMoveSlice(cutters, i);
    }
    return cutters->count;
}

static int32_t make_shapes(Fracture *fracture) {
    FractureCutters *cutters = &fracture->settings.cutters;
    FractureAllocSlices(fracture, cutters->count);
    for (uint16_t i = 0; i < cutters->count; ++i) {
        Mesh *mesh = LibGetMesh(std::to_string(cutters->all[i].shape).c_str());
        if (!mesh) continue;
        if (!mesh->geometry.cache.empty()) MeshRestore(mesh);
        if (!GeometryBuildTriangleMesh(&mesh->geometry)) continue;
        set_solid(&fracture->slices[i]->geometry,
                  SideDataItems<const vec3>(mesh->geometry.convex_hull.points),
                  SideDataItems<const uint32_t>(mesh->geometry.triangle_mesh.indices));
        FractureMoveSlice(cutters, i);
    }
    return cutters->count;
}

static void place_points(VoronoiFracture *voronoi, const ShellBox &box) {
    std::span points = std::span(voronoi->all).first(voronoi->count);
    if (voronoi->spread == 0) {
        for (vec3 &point : points) point = place_randomly(box, draw(&vec3::y, &vec3::z, &vec3::x));
    }
    if (voronoi->spread != 1 || points.empty()) return;
    vec3 cell = box.size * (1 / std::pow(float(voronoi->count), 0.333333f));
    size_t index = 0;
    for (float x = -box.half.x; x < box.half.x; x += cell.x) {
        for (float y = -box.half.y; y < box.half.y; y += cell.y) {
            for (float z = -box.half.z; z < box.half.z; z += cell.z) {
                if (index == points.size()) return;
                points[index++] = box.center + (cell * 0.5f + vec3{x, y, z});
            }
        }
    }
}

// A few points that enclose the shell: corners of its hull, moved outwards until the others lie between them.
static std::vector<vec3> enclose(std::span<const vec3> points) {
    btConvexHullShape shape(&points[0].x, int(points.size()), sizeof(vec3));
    btShapeHull hull(&shape);
    std::vector<vec3> corners(points.begin(), points.end());
    if (!hull.buildHull(0)) return corners;
    corners.clear();
    vec3 center;
    for (int i = 0; i < hull.numVertices(); ++i) {
        corners.push_back(BulletToVec3(hull.getVertexPointer()[i]));
        center += corners.back() * (1 / float(hull.numVertices()));
    }
    float scale = 1;
    for (int i = 0; i < hull.numIndices(); i += 3) {
        const unsigned *triangle = hull.getIndexPointer() + i;
        vec3 a = corners[triangle[0]], b = corners[triangle[1]], c = corners[triangle[2]];
        vec3 normal = Vec3Cross(b - a, c - a);
        float distance = VecDot(normal, a - center);
        if (distance == 0) continue;
        for (vec3 point : points) scale = MathMax(scale, VecDot(normal, point - center) / distance);
    }
    for (vec3 &corner : corners) corner = center + (corner - center) * scale;
    return corners;
}

static std::vector<vec3> find_limits(const Fracture &fracture) {
    Geometry *shell = &fracture.mesh->geometry;
    std::vector<vec3> corners;
    if (fracture.settings.voronoi.shell_bounds == kConvexHull && GeometryBuildConvexHull(shell)) {
        corners = enclose(SideDataItems<const vec3>(shell->convex_hull.points));
    } else {
        const LocalBounds &bounds = shell->localbounds;
        for (float x : {bounds.min.x, bounds.max.x}) {
            for (float y : {bounds.min.y, bounds.max.y}) {
                for (float z : {bounds.min.z, bounds.max.z}) corners.push_back({x, y, z});
            }
        }
    }
    for (vec3 &corner : corners) corner = corner * fracture.settings.shell_scale;
    return corners;
}

static int32_t make_cells(Fracture *fracture) {
    VoronoiFracture *voronoi = &fracture->settings.voronoi;
    place_points(voronoi, ShellBox(*fracture));
    std::vector<VoronoiCell> cells =
        VoronoiCells(std::span(voronoi->all).first(voronoi->count), find_limits(*fracture));
    FractureAllocSlices(fracture, uint16_t(cells.size()));
    for (size_t i = 0; i < cells.size(); ++i) {
        LocalBounds bounds;
        BoundsSetAround(&bounds, cells[i].points, [](vec3 point) { return point; });
        for (vec3 &point : cells[i].points) point -= bounds.center;
        fracture->slices[i]->local_matrix = mat4_set_loc(mat4_identity(), bounds.center);
        set_solid(&fracture->slices[i]->geometry, cells[i].points, cells[i].triangles);
    }
    return int32_t(cells.size());
}

int32_t FractureBuildSlices(Fracture *fracture) {
    if (!fracture->mesh) return -1;
    ProfilerZone zone("FractureBuildSlices");
    RefHold hold; // side files of meshes are scripts
    FractureClearSlices(fracture);
    FractureSettings *settings = &fracture->settings;
    int32_t type = settings->type;
    int32_t result = type == kVoronoi  ? make_cells(fracture)
                     : type == kManual ? make_shapes(fracture)
                                       : make_cutters(fracture, type == kPlanes);
    settings->selection_index = std::clamp<int32_t>(settings->selection_index, 0, fracture->slices.count);
    return result;
}

void FractureCleanSlices(Fracture *fracture) {
    FractureCutters *cutters = &fracture->settings.cutters;
    cutters->all.clear();
    FractureSetCutterCount(cutters, cutters->count);
    FractureBuildSlices(fracture);
}
