#include "objs/mesh/tuvo_refinement.h"

#include "objs/math/tuvo_vector.h"

#include <algorithm>
#include <cmath>

// Refines the tree from its root wherever it is asked to, and notes the vertex that stands for each.
template <class Refines>
static void cut(const Reduction &tree, Refines refines, std::vector<uint32_t> *stand_ins) {
    stand_ins->resize(tree.vertices.size());
    const ReductionNode *nodes = tree.nodes.data();
    for (uint32_t i = 0, next; i < tree.nodes.size() - 1; i = next) {
        const ReductionNode &node = nodes[i];
        next = node.end > i + 1 && refines(node) ? i + 1 : node.end;
        bool is_whole = next == i + 1; // the node's own vertices aren't joined with others: seams stay seams
        for (uint32_t j = node.first_vertex; j < nodes[next].first_vertex; ++j)
            (*stand_ins)[tree.vertices[j]] = is_whole ? tree.vertices[j] : node.representative;
    }
}

// Keeps the triangles of level 0 whose corners are still three, and all that is no triangle. Gives the
// number of elements, which the list may be longer than.
static uint32_t extract(const Geometry &geometry, const std::vector<uint32_t> &stand_ins,
                        std::vector<PrimitiveData> *primitives, std::vector<uint32_t> *elements) {
    const GeometryLOD &full = geometry.lods[0];
    std::span from = geometry_elements(full, stand_ins.size());
    if (elements->size() < from.size()) elements->resize(from.size());
    uint32_t *to = elements->data();
    *primitives = full.primitives;
    for (PrimitiveData &primitive : *primitives) {
        const uint32_t *corner = from.data() + primitive.indice_offset / 4,
                       *end = corner + primitive.indice_count;
        uint32_t *first = to;
        if (primitive.mode != GL_TRIANGLES) {
            to = std::copy(corner, end, to);
            corner = end;
        }
        for (; end - corner >= 3; corner += 3) {
            uint32_t a = to[0] = stand_ins[corner[0]];
            uint32_t b = to[1] = stand_ins[corner[1]];
            uint32_t c = to[2] = stand_ins[corner[2]];
            bool is_flat = (a == b) | (b == c) | (c == a);
            to += is_flat ? 0 : 3;
        }
        primitive.indice_offset = uint32_t(first - elements->data()) * 4;
        primitive.indice_count = uint32_t(to - first);
    }
    return uint32_t(to - elements->data());
}

// How far the middles of a level's triangles lie from the origin, as a mean for each primitive.
static float measure_error(const Geometry &geometry, const std::vector<PrimitiveData> &primitives,
                           std::span<const uint32_t> elements) {
    float error = 0;
    for (const PrimitiveData &primitive : primitives) {
        std::span corners = elements.subspan(primitive.indice_offset / 4, primitive.indice_count);
        float sum = 0;
        for (size_t i = 0; i + 2 < corners.size(); i += 3) {
            vec3 middle;
            for (size_t j = i; j < i + 3; ++j) middle += geometry_packed_position(geometry, corners[j]);
            sum += VecMagnitude(middle * 0.333333f);
        }
        if (!corners.empty()) error += sum / float(corners.size());
    }
    return error;
}

int GeometryGenerateLODs(Geometry *geometry, uint8_t count) {
    if (count < 2 || !geometry_need_reduction(geometry)) return -1;
    GeometryClearLODs(geometry, 1);
    const Reduction &tree = geometry->reduction;
    std::vector<uint32_t> stand_ins, elements;
    float error = 0;
    for (int step = 1; step < count; ++step) {
        float fraction = float(step) / float(count - 1);
        float smallest = geometry->lod_outline * 10000 * fraction * fraction * tree.scale;
        cut(
            tree, [&](const ReductionNode &node) { return node.radius >= smallest; }, &stand_ins);
        GeometryLOD lod;
        elements.resize(extract(*geometry, stand_ins, &lod.primitives, &elements));
        error += measure_error(*geometry, lod.primitives, elements);
        if (elements.empty()) break;
        if (elements.size() == geometry->lods.back().elements.size / sizeof(uint32_t)) continue;
        LocalBounds box;
        BoundsSetAround(&box, elements,
                        [&](uint32_t vertex) { return geometry_packed_position(*geometry, vertex); });
        lod.center = box.center;
        lod.half_size = box.size;
        lod.error = error;
        if (!geometry_set_elements(&lod, elements)) break;
        geometry->lods.push_back(std::move(lod));
    }
    geometry->flags |= fKeepData | fRebuildBuffers;
    return int(geometry->lods.size());
}

// A view as clusters are tested, in the geometry's own space: there their spheres are spheres, and normals
// turn to the eye or away from it as they do in the world.
struct ClusterView {
    std::array<vec4, 4> sides; // of a pyramid twice as wide as the view: what turns into it is there already
    vec4 depth;                // of a place, in the world
    bool is_parallel;
    vec3 eye, direction; // parallel views have a direction alone
    float near, details, outline;

    explicit ClusterView(const AdaptView &view);
    bool refines(const ReductionNode &node) const;
    int facing(const ReductionNode &node) const;
};

static float distance(vec4 plane, vec3 place) { return VecDot(Vec4ToVec3(plane), place) + plane.w; }

ClusterView::ClusterView(const AdaptView &view) {
    mat4 wide = view.projection;
    for (vec4 *row : {&wide.r0, &wide.r1, &wide.r2, &wide.r3}) {
        row->x *= 0.5f;
        row->y *= 0.5f;
    }
    clip planes = clip_build(mat4_mul(wide, view.model_view));
    sides = {planes.p0, planes.p1, planes.p2, planes.p3};
    const mat4 &place = view.model_view;
    depth = -vec4{place.r0.z, place.r1.z, place.r2.z, place.r3.z};
    is_parallel = view.projection.r2.w == 0;
    mat4 inverse = mat4_inverse(place);
    eye = mat4_get_loc(inverse);
    direction = -VecNormalize(Vec4ToVec3(inverse.r2));
    near = view.near;
    details = view.details;
    outline = view.outline;
}

// 1 when every triangle shows its front, -1 for their backs.
int ClusterView::facing(const ReductionNode &node) const {
    vec3 way = is_parallel ? direction : node.center - eye;
    float length = VecMagnitude(way), reach = is_parallel ? 0 : node.radius;
    float turn = reduction_angle(VecDot(way, node.cone_axis) / length);
    float spread = reduction_angle(length / std::sqrt(length * length + reach * reach)) + node.cone_angle;
    return turn - spread > 1.570796f ? 1 : turn + spread < 1.570796f ? -1 : 0;
}

bool ClusterView::refines(const ReductionNode &node) const {
    static constexpr float kReach = 1.27f; // of the farthest point, in radii
    for (vec4 side : sides) {
        if (distance(side, node.center) < -node.radius * kReach) return false;
    }
    float shrinks = is_parallel ? 1 : near / (distance(depth, node.center) - near);
    float area = node.radius * node.radius * 3.141592f * shrinks * shrinks * 1000000;
    if (area < std::min(details, outline)) return false;
    int side = facing(node);
    return side >= 0 && area >= (side ? details : outline);
}

bool GeometryAdapt(Geometry *geometry, const AdaptView &view, AdaptedMesh *adapted) {
    if (geometry->flags & fLocked || !geometry_need_reduction(geometry)) return false;
    ClusterView clusters(view);
    cut(
        geometry->reduction, [&](const ReductionNode &node) { return clusters.refines(node); },
        &adapted->stand_ins);
    adapted->element_count =
        extract(*geometry, adapted->stand_ins, &adapted->lod.primitives, &adapted->elements);
    geometry->flags |= fKeepData; // the next view needs it all again
    return true;
}
