// Cuts a fracture's shell by its slices and makes meshes of the pieces. Until then pieces remember only which
// face each of their triangles is a part of: normals, texture coordinates and colours follow from it.
#include "objs/base/tuvo_profiler.h"
#include "objs/fracture/tuvo_fracture.h"
#include "objs/fracture/tuvo_solid.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/math/tuvo_matrix.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_surface.h"

#include <algorithm>
#include <cmath>
#include <numeric>

// A cutter counts as that much larger all round: where its surface lies on the shell's, the shell's stays.
static constexpr float kAllowance = 0.001f;
// What is left over where cutters nearly meet.
static constexpr double kFilm = 2.5 * kAllowance;

// Between the shell's space and the grid of solids. Cutters may be a thousand times as large as the shell.
struct Grid {
    SolidPoint enter(vec3 place) const {
        auto round = [&](float from, float to) { return std::llround((double(to) - double(from)) / unit); };
        return {round(center.x, place.x), round(center.y, place.y), round(center.z, place.z)};
    }
    vec3 leave(const SolidPoint &point) const {
        return {float(center.x + double(point.x) * unit), float(center.y + double(point.y) * unit),
                float(center.z + double(point.z) * unit)};
    }
    bool reaches(vec3 place) const {
        vec3 offset = place - center;
        double reach = 0.9 * double(kSolidReach) * unit;
        return std::fabs(offset.x) < reach && std::fabs(offset.y) < reach && std::fabs(offset.z) < reach;
    }

    vec3 center;
    double unit = 0; // 0 for a shell without extent
};

// What triangles of solids are a part of.
struct Face {
    const Vertex *vertices = nullptr; // in the shell's space; null for what slices have cut
    uint32_t corners[3] = {};
    uint32_t primitive = 0;
    vec3 normal;
};

// What a build works with.
struct Cutting {
    Cutting(const Geometry &shell, Grid grid) : shell(shell), grid(grid) {}

    Solid add_mesh(const std::vector<Vertex> &vertices, const Geometry &geometry);
    std::optional<Solid> add_slice(const FractureSlice &slice);
    SolidCutter make_cutter(Solid solid, float allowance) const;

    double thinnest_of(const Solid &piece) const;
    std::optional<std::vector<Solid>> divide(const Solid &piece, const SolidCutter &cutter,
                                             bool keeps_inside) const;
    int32_t cut_by_slices(const Fracture &fracture, Solid base, std::vector<Solid> *pieces);
    int32_t cut_by_cells(const Fracture &fracture, const Solid &base, std::vector<Solid> *pieces);

    Vertex vertex_at(const Face &face, bool is_turned, vec3 place) const;
    ChunkUse make_chunk(const Solid &piece, bool has_core) const;

    // The primitive of the cut faces, behind the shell's.
    uint32_t inside() const { return uint32_t(shell.primitive_names.size()); }

    const Geometry &shell;
    Grid grid;
    std::vector<Face> faces; // a solid's source is twice the number
    vec3 core_center;
};

static Grid find_grid(const std::vector<Vertex> &vertices) {
    LocalBounds bounds;
    BoundsSetAround(&bounds, vertices, [](const Vertex &vertex) { return vertex.position; });
    return {bounds.center, double(bounds.radius > 0 ? bounds.radius : 1) / (1 << 28)};
}

// Calls visit(primitive, corners) for each triangle of level 0.
template <class Visit> static void each_triangle(const Geometry &geometry, size_t vertex_count, Visit visit) {
    if (geometry.lods.empty()) return;
    const GeometryLOD &lod = geometry.lods[0];
    std::span elements = geometry_elements(lod, vertex_count);
    for (uint32_t i = 0; i < lod.primitives.size() && !elements.empty(); ++i) {
        const PrimitiveData &primitive = lod.primitives[i];
        const uint32_t *first = elements.data() + primitive.indice_offset / 4;
        bool is_strip = primitive.mode == GL_TRIANGLE_STRIP;
        if (!is_strip && primitive.mode != GL_TRIANGLES) continue;
        for (uint32_t k = 2; k < primitive.indice_count; k += is_strip ? 1 : 3) {
            bool is_turned = is_strip && k % 2;
            visit(i, std::array{first[k - 2], first[is_turned ? k : k - 1], first[is_turned ? k - 1 : k]});
        }
    }
}

static vec3 normal_of(vec3 a, vec3 b, vec3 c) { return VecNormalize(Vec3Cross(b - a, c - a)); }

// Vertices at one place are one point. Empty when one lies beyond the grid.
Solid Cutting::add_mesh(const std::vector<Vertex> &vertices, const Geometry &geometry) {
    uint32_t count = uint32_t(vertices.size());
    VertexGroups groups = geometry_group(count, [&](uint32_t i) { return vertices[i].position; });
    std::vector<uint32_t> point_of = geometry_group_of(groups.vertices, groups.ranges, count);
    std::vector<SolidPoint> points;
    for (HullPoint range : groups.ranges) {
        vec3 place = vertices[groups.vertices[range.first]].position;
        if (!grid.reaches(place)) return {};
        points.push_back(grid.enter(place));
    }
    std::vector<SolidTriangle> triangles;
    each_triangle(geometry, count, [&](uint32_t primitive, std::array<uint32_t, 3> corners) {
        auto [a, b, c] = corners;
        triangles.push_back({{point_of[a], point_of[b], point_of[c]}, uint32_t(2 * faces.size())});
        vec3 normal = normal_of(vertices[a].position, vertices[b].position, vertices[c].position);
        faces.push_back({vertices.data(), {a, b, c}, primitive, normal});
    });
    return SolidMake(points, triangles);
}

// Nothing when it reaches further than the grid.
std::optional<Solid> Cutting::add_slice(const FractureSlice &slice) {
    std::vector<vec3> places;
    std::vector<SolidPoint> points;
    for (vec3 point : SideDataItems<const vec3>(slice.geometry.convex_hull.points)) {
        places.push_back(Vec3MulMat4(point, slice.local_matrix));
        if (!grid.reaches(places.back())) return {};
        points.push_back(grid.enter(places.back()));
    }
    std::vector<SolidTriangle> triangles;
    std::span corners = SideDataItems<const uint32_t>(slice.geometry.triangle_mesh.indices);
    for (size_t i = 0; i + 2 < corners.size(); i += 3) {
        uint32_t a = corners[i], b = corners[i + 1], c = corners[i + 2];
        if (MathMax(a, MathMax(b, c)) >= points.size()) return {};
        triangles.push_back({{a, b, c}, uint32_t(2 * faces.size())});
        faces.push_back({nullptr, {}, inside(), normal_of(places[a], places[b], places[c])});
    }
    return SolidMake(points, triangles);
}

// What a face has at a place in it.
Vertex Cutting::vertex_at(const Face &face, bool is_turned, vec3 place) const {
    Vertex vertex;
    if (face.vertices) {
        const Vertex &a = face.vertices[face.corners[0]], &b = face.vertices[face.corners[1]],
                     &c = face.vertices[face.corners[2]];
        vec3 u = b.position - a.position, v = c.position - a.position, w = place - a.position;
        float uu = VecDot(u, u), uv = VecDot(u, v), vv = VecDot(v, v), wu = VecDot(w, u), wv = VecDot(w, v);
        float area = uu * vv - uv * uv;
        float of_b = area > 0 ? (vv * wu - uv * wv) / area : 0,
              of_c = area > 0 ? (uu * wv - uv * wu) / area : 0;
        auto blend = [&](auto get) { return get(a) * (1 - of_b - of_c) + get(b) * of_b + get(c) * of_c; };
        vertex.normal = VecNormalize(blend([](const Vertex &corner) { return corner.normal; }));
        for (size_t i = 0; i < 4; ++i) {
            vertex.layers[i].texcoord =
                blend([i](const Vertex &corner) { return corner.layers[i].texcoord; });
            vertex.colors[i] = blend([i](const Vertex &corner) { return corner.colors[i]; });
        }
    } else {
        vertex.normal = face.normal;
    }
    if (is_turned) vertex.normal = -vertex.normal;
    vertex.position = place;
    return vertex;
}

// Cut faces get the texture as it lies around the shell's origin, along the axis that they face most.
static vec2 project_texcoord(vec3 normal, vec3 place) {
    vec3 size = VecMax(normal, -normal), way = VecNormalizeFast(place) * 0.5f + vec3{0.5f, 0.5f, 0.5f};
    if (size.z >= size.x && size.z >= size.y) return {way.x, way.y};
    return size.y >= size.x ? vec2{way.x, way.z} : vec2{way.y, way.z};
}

ChunkUse Cutting::make_chunk(const Solid &piece, bool has_core) const {
    std::vector<std::vector<Vertex>> parts(inside() + 1);
    for (const SolidTriangle &triangle : piece.triangles) {
        const Face &face = faces[triangle.source / 2];
        bool is_turned = triangle.source % 2;
        vec3 normal = is_turned ? -face.normal : face.normal, places[3];
        for (size_t i = 0; i < 3; ++i) places[i] = grid.leave(piece.points[triangle.corners[i]]);
        LocalBounds bounds;
        BoundsSetAround(&bounds, places, [](vec3 place) { return place; });
        bool faces_core = has_core && VecDot(core_center - bounds.center, normal) > 0;
        std::vector<Vertex> *part = &parts[faces_core ? inside() : std::min(face.primitive, inside())];
        for (vec3 place : places) part->push_back(vertex_at(face, is_turned, place));
        if (face.vertices) continue;
        vec2 whole;
        for (size_t i = 3; i > 0; --i) {
            Vertex *corner = &(*part)[part->size() - i];
            vec2 texcoord = project_texcoord(normal, corner->position);
            if (i == 3) whole = {std::floor(texcoord.x), std::floor(texcoord.y)};
            for (VertexLayer &layer : corner->layers) layer.texcoord = texcoord - whole;
        }
    }

    ChunkUse chunk = FractureChunkNew();
    chunk->options = fDestructable;
    Geometry *geometry = &chunk->mesh->geometry;
    uint32_t count = uint32_t(piece.triangles.size() * 3);
    const VertexSwitches &switches = shell.vertexconfig.switches;
    GeometryAllocVertexArray(geometry, count, switches.weights, switches.point_sizes, switches.normals,
                             switches.uv_layer, false, switches.color_layer);
    GeometryAllocPrimitives(geometry, uint16_t(parts.size()), count);
    std::vector<uint32_t> elements(count);
    std::iota(elements.begin(), elements.end(), 0u);
    geometry_set_elements(&geometry->lods[0], elements);
    auto vertex = geometry->vertices.begin();
    for (uint16_t i = 0; i < parts.size(); ++i) {
        const char *name = i < inside() ? shell.primitive_names[i].c_str() : "";
        GeometrySetPrimitive(geometry, i, name, GL_TRIANGLES, uint32_t(parts[i].size()));
        vertex = std::copy(parts[i].begin(), parts[i].end(), vertex);
    }
    geometry_weld_vertices(geometry);
    for (uint8_t i = 0; i < switches.uv_layer && switches.tangents; ++i)
        GeometryCalculateTangents(geometry, i, true);
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    GeometryCalculateLocalBounds(geometry);
    vec3 center = geometry->localbounds.center;
    chunk->local_matrix = mat4_set_loc(mat4_identity(), center);
    GeometryTransformPivot(geometry, mat4_set_loc(mat4_identity(), -center), true);
    GeometryCalculateLocalBounds(geometry);
    geometry_resize_vertices(geometry, 0);
    GeometryBuildConvexHull(geometry);
    return chunk;
}

static std::vector<Solid> bodies_of(const Solid &solid, double thinnest) {
    std::vector<Solid> bodies = SolidSeparate(solid);
    std::erase_if(bodies, [&](const Solid &body) { return SolidThickness(body) < thinnest; });
    return bodies;
}

// Films that are left over are no pieces. Walls may be as thin, though.
double Cutting::thinnest_of(const Solid &piece) const {
    return std::min(kFilm / grid.unit, SolidThickness(piece) / 2);
}

SolidCutter Cutting::make_cutter(Solid solid, float allowance) const {
    if (SolidVolume(solid) < 0) SolidTurn(&solid);
    SolidGrow(&solid, allowance / grid.unit);
    return SolidCutter(std::move(solid));
}

// What a cutter makes of a piece; nothing when that stays as it is.
std::optional<std::vector<Solid>> Cutting::divide(const Solid &piece, const SolidCutter &cutter,
                                                  bool keeps_inside) const {
    std::optional<SolidParts> parts = SolidSplit(piece, cutter);
    if (!parts || parts->inside.triangles.empty()) return {};
    double thinnest = thinnest_of(piece);
    std::vector<Solid> bodies = bodies_of(parts->outside, thinnest);
    if (!keeps_inside) return bodies;
    std::vector<Solid> inside = bodies_of(parts->inside, thinnest);
    if (bodies.empty() || inside.empty()) return {};
    std::move(inside.begin(), inside.end(), std::back_inserter(bodies));
    return bodies;
}

// Each slice cuts all that the ones before it have left.
int32_t Cutting::cut_by_slices(const Fracture &fracture, Solid base, std::vector<Solid> *pieces) {
    bool are_planes = fracture.settings.type == kPlanes;
    if (fracture.slices.count) {
        *pieces = SolidSeparate(base);
    } else if (!base.triangles.empty()) {
        pieces->push_back(std::move(base));
    }
    for (const FractureSlice *slice : fracture.slices) {
        if (!slice->geometry.triangle_mesh.indices.data) continue;
        std::optional<Solid> solid = add_slice(*slice);
        if (!solid || !SolidIsClosed(*solid)) return kSliceIsOpen;
        SolidCutter cutter = make_cutter(std::move(*solid), are_planes ? 0 : kAllowance);
        std::vector<Solid> next;
        for (size_t i = 0; i < pieces->size(); ++i) {
            size_t others = next.size() + pieces->size() - i - 1;
            auto parts = divide((*pieces)[i], cutter, !are_planes);
            if (parts && others + parts->size() <= UINT16_MAX) {
                std::move(parts->begin(), parts->end(), std::back_inserter(next));
            } else {
                next.push_back(std::move((*pieces)[i]));
            }
        }
        *pieces = std::move(next);
    }
    return 0;
}

// Each slice is a cell, in which a piece lies.
int32_t Cutting::cut_by_cells(const Fracture &fracture, const Solid &base, std::vector<Solid> *pieces) {
    for (const FractureSlice *slice : fracture.slices) {
        std::optional<Solid> solid = add_slice(*slice);
        if (!solid || !SolidIsClosed(*solid)) return kCellFailed;
        if (solid->triangles.empty() || base.triangles.empty()) continue;
        std::optional<SolidParts> parts = SolidSplit(base, make_cutter(std::move(*solid), kAllowance));
        if (!parts) return kCellFailed;
        if (SolidThickness(parts->inside) >= thinnest_of(base)) pieces->push_back(std::move(parts->inside));
    }
    return 0;
}

// The vertices with their places, and normals, as the matrix puts them into the shell's space.
static std::vector<Vertex> take_vertices(Geometry *geometry, const mat4 &matrix) {
    geometry_need_elements(geometry, 0);
    bool were_absent = geometry->vertices.empty();
    if (were_absent) GeometryRestoreVertexArray(geometry, false);
    std::vector<Vertex> vertices = geometry->vertices;
    if (were_absent) geometry_resize_vertices(geometry, 0);
    for (Vertex &vertex : vertices) {
        vertex.position = Vec3MulMat4(vertex.position, matrix);
        vertex.normal = VecNormalize(Vec3MulRot(vertex.normal, matrix));
    }
    return vertices;
}

static int32_t build_chunks(Fracture *fracture) {
    if (!fracture->mesh) return kShellIsOpen;
    RefHold hold; // side files of meshes are scripts
    Geometry *shell = &fracture->mesh->geometry;
    const std::vector<Vertex> vertices = take_vertices(shell, mat4_identity());
    Cutting cutting(*shell, find_grid(vertices));
    Solid base = cutting.add_mesh(vertices, *shell);
    if (base.triangles.empty() || !SolidIsClosed(base)) return kShellIsOpen;

    std::vector<Vertex> core_vertices;
    std::optional<SolidCutter> core;
    uint32_t core_uid = fracture->settings.core_mesh;
    if (Mesh *mesh = core_uid ? LibGetMesh(std::to_string(core_uid).c_str()) : nullptr) {
        Bounds bounds;
        BoundsTransform(&bounds, mesh->geometry.localbounds, fracture->settings.core_transform);
        cutting.core_center = bounds.center;
        core_vertices = take_vertices(&mesh->geometry, fracture->settings.core_transform);
        Solid solid = cutting.add_mesh(core_vertices, mesh->geometry);
        if (solid.triangles.empty() || !SolidIsClosed(solid)) return kCoreIsOpen;
        core = cutting.make_cutter(std::move(solid), kAllowance);
    }

    FractureClearChunks(fracture);
    fracture->options |= fChunksChanged;
    if (core) {
        std::optional<SolidParts> parts = SolidSplit(base, *core);
        if (!parts) return kCoreFailed;
        base = std::move(parts->outside);
    }
    std::vector<Solid> pieces;
    int32_t fault = fracture->settings.type == kVoronoi
                        ? cutting.cut_by_cells(*fracture, base, &pieces)
                        : cutting.cut_by_slices(*fracture, std::move(base), &pieces);
    if (fault) return fault;
    for (const Solid &piece : pieces) fracture->chunks.push_back(cutting.make_chunk(piece, core.has_value()));
    return int32_t(pieces.size());
}

int32_t FractureBuildChunks(Fracture *fracture) {
    ProfilerZone zone("FractureBuildChunks");
    int32_t result = build_chunks(fracture);
    ++fracture->revision;
    return result;
}
