// Cuts a fracture's shell by its slices and makes meshes of the pieces. Until then pieces remember only which
// face each of their triangles is a part of: normals, texture coordinates and colours follow from it.
#include "objs/base/tuvo_log.h"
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
    double unit = 0; // 0 until there is a mesh
};

// What triangles of solids are a part of.
struct Face {
    uint32_t corners[3]; // vertices; kNoPoint for what slices have cut
    uint32_t primitive;
    vec3 normal;
};

static bool is_cut(const Face &face) { return face.corners[0] == kNoPoint; }

// What a build works with.
struct Cutting {
    explicit Cutting(const Geometry &shell) : shell(shell) {}

    Solid add_mesh(Geometry *geometry, const mat4 &matrix);
    std::optional<Solid> add_slice(const FractureSlice &slice);
    std::vector<SolidCutter> make_cutters(Solid solid, float allowance) const;

    double thinnest_of(const Solid &piece) const;
    std::optional<std::vector<Solid>> divide(const Solid &piece, const SolidCutter &cutter,
                                             bool keeps_inside) const;
    void cut(std::vector<Solid> *pieces, const SolidCutter &cutter, bool keeps_inside) const;
    int32_t cut_by_slices(const Fracture &fracture, Solid base, std::vector<Solid> *pieces);
    int32_t cut_by_cells(const Fracture &fracture, const Solid &base, std::vector<Solid> *pieces);

    uint32_t add_vertex(std::vector<Vertex> *chunk, const Face &face, bool is_turned, vec3 place);
    ChunkUse make_chunk(const Solid &piece);

    // The primitive of the cut faces, behind the shell's.
    uint32_t inside() const { return std::min(uint32_t(shell.primitive_names.size()), UINT16_MAX - 1u); }

    const Geometry &shell;
    Grid grid = {};
    std::vector<Vertex> vertices; // of the shell and the core, in the shell's space
    std::vector<Face> faces;      // a solid's source is twice the number
    std::optional<vec3> core_center;

    struct Copy {
        uint32_t chunk = 0, vertex = 0;
    };
    std::vector<Copy> copies;  // of each vertex in the chunk that was made last of those with it
    uint32_t chunk_number = 0; // of the one being made, from 1 on
};

// The vertices of a geometry, from which scripts may have taken them.
static std::vector<Vertex> take_vertices(Geometry *geometry) {
    geometry_need_elements(geometry, 0);
    if (!geometry->vertices.empty()) return geometry->vertices;
    GeometryRestoreVertexArray(geometry, false);
    return std::exchange(geometry->vertices, {});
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

// Vertices at one place are one point. Empty when one lies beyond the grid, which the first mesh decides.
Solid Cutting::add_mesh(Geometry *geometry, const mat4 &matrix) {
    std::vector<Vertex> added = take_vertices(geometry);
    for (Vertex &vertex : added) {
        vertex.position = Vec3MulMat4(vertex.position, matrix);
        vertex.normal = VecNormalize(Vec3MulRot(vertex.normal, matrix));
        vertex.weight_index = vertex.weight_count = 0; // chunks have none
        vertex.point_size = 0;
    }
    auto place_of = [&](uint32_t i) { return added[i].position; };
    if (!grid.unit) {
        LocalBounds bounds;
        BoundsSetAround(&bounds, added, [](const Vertex &vertex) { return vertex.position; });
        grid = {bounds.center, double(MathMax(bounds.radius, kAllowance)) / (1 << 28)};
    }
    uint32_t count = uint32_t(added.size()), first = uint32_t(vertices.size());
    VertexGroups groups = geometry_group(count, place_of);
    std::vector<uint32_t> point_of = geometry_group_of(groups.vertices, groups.ranges, count);
    std::vector<SolidPoint> points;
    for (HullPoint range : groups.ranges) {
        vec3 place = place_of(groups.vertices[range.first]);
        if (!grid.reaches(place)) return {};
        points.push_back(grid.enter(place));
    }
    std::vector<SolidTriangle> triangles;
    if (!geometry->lods.empty()) faces.reserve(faces.size() + GeometryCountTriangles(geometry->lods[0]));
    each_triangle(*geometry, count, [&](uint32_t primitive, std::array<uint32_t, 3> corners) {
        auto [a, b, c] = corners;
        uint32_t i = point_of[a], j = point_of[b], k = point_of[c];
        if (i == j || j == k || k == i) return;
        triangles.push_back({{i, j, k}, uint32_t(2 * faces.size())});
        faces.push_back(
            {{first + a, first + b, first + c}, primitive, normal_of(place_of(a), place_of(b), place_of(c))});
    });
    if (vertices.empty()) {
        vertices = std::move(added);
    } else {
        vertices.insert(vertices.end(), added.begin(), added.end());
    }
    return SolidMake(points, std::move(triangles));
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
        faces.push_back(
            {{kNoPoint, kNoPoint, kNoPoint}, inside(), normal_of(places[a], places[b], places[c])});
    }
    return SolidMake(points, triangles);
}

// What a face has at a place in it.
static Vertex blend(const Vertex &a, const Vertex &b, const Vertex &c, vec3 place) {
    vec3 u = b.position - a.position, v = c.position - a.position, w = place - a.position;
    float uu = VecDot(u, u), uv = VecDot(u, v), vv = VecDot(v, v), wu = VecDot(w, u), wv = VecDot(w, v);
    float area = uu * vv - uv * uv;
    float of_b = area > 0 ? (vv * wu - uv * wv) / area : 0, of_c = area > 0 ? (uu * wv - uv * wu) / area : 0;
    auto mix = [&](auto get) { return get(a) * (1 - of_b - of_c) + get(b) * of_b + get(c) * of_c; };
    Vertex vertex;
    vertex.normal = VecNormalize(mix([](const Vertex &corner) { return corner.normal; }));
    for (size_t i = 0; i < 4; ++i) {
        vertex.layers[i].texcoord = mix([i](const Vertex &corner) { return corner.layers[i].texcoord; });
        vertex.colors[i] = mix([i](const Vertex &corner) { return corner.colors[i]; });
    }
    return vertex;
}

// The vertex of a chunk at a place in a face. Neighbours share those that the face had before.
uint32_t Cutting::add_vertex(std::vector<Vertex> *chunk, const Face &face, bool is_turned, vec3 place) {
    uint32_t number = uint32_t(chunk->size());
    Vertex vertex;
    if (is_cut(face)) {
        vertex.normal = face.normal;
    } else {
        auto lies_there = [&](uint32_t corner) {
            vec3 offset = vertices[corner].position - place;
            return double(VecDot(offset, offset)) < 9 * grid.unit * grid.unit;
        };
        auto corner = std::ranges::find_if(face.corners, lies_there);
        if (corner != std::end(face.corners)) {
            Copy *copy = &copies[*corner];
            if (copy->chunk == chunk_number) return copy->vertex;
            *copy = {chunk_number, number};
            vertex = vertices[*corner];
            place = vertex.position;
        } else {
            vertex =
                blend(vertices[face.corners[0]], vertices[face.corners[1]], vertices[face.corners[2]], place);
        }
    }
    if (is_turned) vertex.normal = -vertex.normal;
    vertex.position = place;
    chunk->push_back(vertex);
    return number;
}

// Cut faces get the texture as it lies around the shell's origin, along the axis that they face most.
static vec2 project_texcoord(vec3 normal, vec3 place) {
    vec3 size = VecMax(normal, -normal), way = VecNormalizeFast(place) * 0.5f + vec3{0.5f, 0.5f, 0.5f};
    if (size.z >= size.x && size.z >= size.y) return {way.x, way.y};
    return size.y >= size.x ? vec2{way.x, way.z} : vec2{way.y, way.z};
}

static void add_texcoords(Vertex *corners, vec3 normal) {
    vec2 first = project_texcoord(normal, corners[0].position);
    vec2 whole = {std::floor(first.x), std::floor(first.y)};
    for (Vertex *corner = corners; corner < corners + 3; ++corner) {
        for (VertexLayer &layer : corner->layers)
            layer.texcoord = project_texcoord(normal, corner->position) - whole;
    }
}

static void build_geometry(Geometry *geometry, const Geometry &shell, std::vector<Vertex> vertices,
                           const std::vector<std::vector<uint32_t>> &parts) {
    const VertexSwitches &switches = shell.vertexconfig.switches;
    geometry->vertexconfig.switches = switches;
    geometry->vertices = std::move(vertices);
    std::vector<uint32_t> elements;
    for (const std::vector<uint32_t> &part : parts) elements.insert(elements.end(), part.begin(), part.end());
    GeometryAllocPrimitives(geometry, uint16_t(parts.size()), uint32_t(elements.size()));
    geometry_set_elements(&geometry->lods[0], elements);
    for (uint16_t i = 0; i < parts.size(); ++i) {
        const char *name = i < shell.primitive_names.size() ? shell.primitive_names[i].c_str() : "";
        GeometrySetPrimitive(geometry, i, name, GL_TRIANGLES, uint32_t(parts[i].size()));
    }
    geometry_weld_vertices(geometry);
    for (uint8_t i = 0; i < switches.uv_layer && switches.tangents; ++i)
        GeometryCalculateTangents(geometry, i, true);
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
}

ChunkUse Cutting::make_chunk(const Solid &piece) {
    ++chunk_number;
    copies.resize(vertices.size());
    std::vector<Vertex> corners;
    corners.reserve(piece.points.size() + piece.points.size() / 4);
    std::vector<std::vector<uint32_t>> parts(inside() + 1);
    for (const SolidTriangle &triangle : piece.triangles) {
        const Face &face = faces[triangle.source / 2];
        bool is_turned = triangle.source % 2;
        vec3 normal = is_turned ? -face.normal : face.normal, places[3];
        for (size_t i = 0; i < 3; ++i) places[i] = grid.leave(piece.points[triangle.corners[i]]);
        std::vector<uint32_t> *part = &parts[std::min(face.primitive, inside())];
        if (core_center) { // all that faces it counts as inside
            LocalBounds bounds;
            BoundsSetAround(&bounds, places, [](vec3 place) { return place; });
            if (VecDot(*core_center - bounds.center, normal) > 0) part = &parts[inside()];
        }
        for (vec3 place : places) part->push_back(add_vertex(&corners, face, is_turned, place));
        if (is_cut(face)) add_texcoords(&corners.back() - 2, normal);
    }

    ChunkUse chunk = FractureChunkNew();
    Geometry *geometry = &chunk->mesh->geometry;
    build_geometry(geometry, shell, std::move(corners), parts);
    GeometryCalculateLocalBounds(geometry);
    vec3 center = geometry->localbounds.center;
    GeometryTransformPivot(geometry, mat4_set_loc(mat4_identity(), -center), true);
    GeometryCalculateLocalBounds(geometry);
    geometry_resize_vertices(geometry, 0);
    GeometryBuildConvexHull(geometry);
    chunk->local_matrix = mat4_set_loc(mat4_identity(), center);
    chunk->options = fDestructable;
    return chunk;
}

static std::vector<Solid> bodies_of(const std::vector<SolidPoint> &points,
                                    const std::vector<SolidTriangle> &triangles, double thinnest) {
    std::vector<Solid> bodies = SolidSeparate(points, triangles);
    std::erase_if(bodies, [&](const Solid &body) { return SolidThickness(body) < thinnest; });
    return bodies;
}

// Films that are left over are no pieces. Walls may be as thin, though.
double Cutting::thinnest_of(const Solid &piece) const {
    return std::min(kFilm / grid.unit, SolidThickness(piece) / 2);
}

// A solid as what it cuts with: its bodies one by one, for they may overlap.
std::vector<SolidCutter> Cutting::make_cutters(Solid solid, float allowance) const {
    if (solid.volume < 0) SolidTurn(&solid);
    std::vector<SolidCutter> cutters;
    for (Solid &body : SolidSeparate(solid.points, solid.triangles)) {
        SolidGrow(&body, allowance / grid.unit);
        cutters.emplace_back(std::move(body));
    }
    return cutters;
}

// What a cutter makes of a piece; nothing when that stays as it is.
std::optional<std::vector<Solid>> Cutting::divide(const Solid &piece, const SolidCutter &cutter,
                                                  bool keeps_inside) const {
    if (!SolidIsNear(piece, cutter)) return {};
    auto parts = SolidSplit(piece, cutter, keeps_inside ? kInside | kOutside : kOutside);
    if (!parts || (keeps_inside && parts->inside.empty())) return {};
    double thinnest = thinnest_of(piece);
    std::vector<Solid> bodies = bodies_of(parts->points, parts->outside, thinnest);
    if (!keeps_inside) {
        // A slab that goes where another one went takes nothing away.
        double taken = piece.volume, least = kAllowance / 100 / grid.unit * piece.surface;
        for (const Solid &body : bodies) taken -= body.volume;
        if (bodies.size() == 1 && taken < least) return {};
        return bodies;
    }
    std::vector<Solid> inside = bodies_of(parts->points, parts->inside, thinnest);
    if (bodies.empty() || inside.empty()) return {};
    std::move(inside.begin(), inside.end(), std::back_inserter(bodies));
    return bodies;
}

void Cutting::cut(std::vector<Solid> *pieces, const SolidCutter &cutter, bool keeps_inside) const {
    std::vector<Solid> next;
    for (size_t i = 0; i < pieces->size(); ++i) {
        size_t others = next.size() + pieces->size() - i - 1;
        auto parts = divide((*pieces)[i], cutter, keeps_inside);
        if (parts && others + parts->size() <= UINT16_MAX) {
            std::move(parts->begin(), parts->end(), std::back_inserter(next));
        } else {
            next.push_back(std::move((*pieces)[i]));
        }
    }
    *pieces = std::move(next);
}

// Each slice cuts all that the ones before it have left.
int32_t Cutting::cut_by_slices(const Fracture &fracture, Solid base, std::vector<Solid> *pieces) {
    bool are_planes = fracture.settings.type == kPlanes;
    if (fracture.slices.count) {
        *pieces = SolidSeparate(base.points, base.triangles);
    } else if (!base.triangles.empty()) {
        pieces->push_back(std::move(base));
    }
    size_t bodies = pieces->size();
    for (const FractureSlice *slice : fracture.slices) {
        if (pieces->size() == UINT16_MAX) break; // there can't be more
        std::optional<Solid> solid = add_slice(*slice);
        if (!solid || !SolidIsClosed(*solid)) return kSliceIsOpen;
        for (const SolidCutter &cutter : make_cutters(std::move(*solid), are_planes ? 0 : kAllowance))
            cut(pieces, cutter, !are_planes);
    }
    if (fracture.slices.count && pieces->size() == bodies) {
        LogPrint(
            "The fracture \"%s\" stays whole: none of its slices goes through its mesh. Planes are 2.2 wide "
            "at first; give them a larger scale for a larger mesh.\n",
            fracture.asset ? fracture.asset->name : "");
    }
    return 0;
}

// Each slice is a cell, in which a piece lies.
int32_t Cutting::cut_by_cells(const Fracture &fracture, const Solid &base, std::vector<Solid> *pieces) {
    if (base.triangles.empty()) return 0;
    for (const FractureSlice *slice : fracture.slices) {
        std::optional<Solid> solid = add_slice(*slice);
        if (!solid || !SolidIsClosed(*solid)) return kCellFailed;
        for (const SolidCutter &cutter : make_cutters(std::move(*solid), kAllowance)) {
            auto parts = SolidSplit(base, cutter, kInside);
            if (!parts) return kCellFailed;
            Solid piece = SolidMake(parts->points, std::move(parts->inside));
            if (SolidThickness(piece) >= thinnest_of(base)) pieces->push_back(std::move(piece));
        }
    }
    return 0;
}

static int32_t build_chunks(Fracture *fracture) {
    const FractureSettings &settings = fracture->settings;
    Mesh *core = settings.core_mesh ? LibGetMesh(std::to_string(settings.core_mesh).c_str()) : nullptr;
    if (!fracture->mesh) return kShellIsOpen;
    Geometry *shell = &fracture->mesh->geometry;
    Cutting cutting(*shell);
    Solid base = cutting.add_mesh(shell, mat4_identity());
    if (base.triangles.empty() || !SolidIsClosed(base)) return kShellIsOpen;
    Solid hollow;
    if (core) {
        hollow = cutting.add_mesh(&core->geometry, settings.core_transform);
        if (hollow.triangles.empty() || !SolidIsClosed(hollow)) return kCoreIsOpen;
        Bounds bounds;
        BoundsTransform(&bounds, core->geometry.localbounds, settings.core_transform);
        cutting.core_center = bounds.center;
    }

    FractureAllocChunks(fracture, 0); // which marks them as changed, too
    for (const SolidCutter &cutter : cutting.make_cutters(std::move(hollow), kAllowance)) {
        auto parts = SolidSplit(base, cutter, kOutside);
        if (!parts) return kCoreFailed;
        base = SolidMake(parts->points, std::move(parts->outside));
    }
    std::vector<Solid> pieces;
    int32_t fault = settings.type == kVoronoi ? cutting.cut_by_cells(*fracture, base, &pieces)
                                              : cutting.cut_by_slices(*fracture, std::move(base), &pieces);
    if (fault) return fault;
    for (const Solid &piece : pieces) fracture->chunks.push_back(cutting.make_chunk(piece));
    return int32_t(pieces.size());
}

int32_t FractureBuildChunks(Fracture *fracture) {
    ProfilerZone zone("FractureBuildChunks");
    RefHold hold; // files of meshes are scripts
    int32_t result = build_chunks(fracture);
    ++fracture->revision;
    return result;
}
