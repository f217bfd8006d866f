/*
 * Bends vertices on the processor: each one is moved by the sum of its bones' skin matrices,
 * scaled by their influences. The bones' matrices are gathered once, then every vertex is blended,
 * transformed and written back over its source while the box grows around the places. A second
 * call without fresh packed vertices would therefore bend them twice.
 */
#include "objs/skeleton/tuvo_skin.h"

#include <algorithm>
#include <cstring>

// Four floats that are computed with at once.
using Row = float __attribute__((vector_size(4 * sizeof(float))));

// Laid out like mat4, so that matrices can be copied in whole: r0 to r2 scale x, y and z, and r3
// is the translation.
struct Rows {
    Row r0, r1, r2, r3;
};
static_assert(sizeof(Rows) == sizeof(mat4));

// A last one without any effect stands for the bones that weights name in vain.
static std::span<const Rows> gather(const List<Bone, uint16_t> &bones) {
    // Kept between calls to reuse its memory. The span that is given out holds until the next
    // call, so two calls must not overlap.
    static std::vector<Rows> matrices;
    matrices.assign(bones.count + size_t(1), Rows());
    for (size_t i = 0; i < bones.count; ++i) memcpy(&matrices[i], &bones[i]->skin_matrix, sizeof(mat4));
    return matrices;
}

// Each vertex moves by one matrix, so its weights cost the same however much it carries.
static Rows blend(std::span<const Rows> matrices, std::span<const Weight> weights) {
    Rows blend = {};
    for (const Weight &weight : weights) {
        // With 20 bones, an index of 70 is brought down to 20, the matrix of zeros at the end. The
        // influences aren't scaled up to make good for the lost share.
        const Rows &matrix = matrices[std::min<size_t>(weight.joint_index, matrices.size() - 1)];
        blend.r0 += matrix.r0 * weight.influence;
        blend.r1 += matrix.r1 * weight.influence;
        blend.r2 += matrix.r2 * weight.influence;
        blend.r3 += matrix.r3 * weight.influence;
    }
    return blend;
}

// The copy is needed because a vertex's bytes needn't be aligned for floats. Places start from the
// translation, directions from zero, as moving doesn't turn them.
static Row transform(const uint8_t *vector, const Rows &matrix, Row start) {
    float v[3];
    memcpy(v, vector, sizeof v);
    return start + v[0] * matrix.r0 + v[1] * matrix.r1 + v[2] * matrix.r2;
}

// Writes three of the four floats; the fourth would overwrite whatever follows in the vertex.
static void store(uint8_t *vector, Row row) { memcpy(vector, &row, sizeof(vec3)); }

static std::vector<uint32_t> find_directions(const VertexConfig &config) {
    std::vector<uint32_t> offsets;
    for (int location : {+kNormalLocation, +kTangentLocation, kTangentLocation + 3, kTangentLocation + 6,
                         kTangentLocation + 9}) {
        if (const VertexAttribute *direction = VertexConfigFind(config, location))
            offsets.push_back(direction->offset);
    }
    return offsets;
}

std::optional<LocalBounds> SkinVertices(Geometry *geometry, const List<Bone, uint16_t> &bones) {
    const VertexConfig &config = geometry->vertexconfig;
    const VertexAttribute *weight_run = VertexConfigFind(config, kWeightLocation);
    std::span<const Weight> weights = SideDataItems<const Weight>(geometry->weights);
    uint32_t count = geometry->packed.data ? GeometryGetVertexCount(*geometry) : 0;
    if (!weight_run || weights.empty() || !count) return {};

    std::span<const Rows> matrices = gather(bones);
    std::vector<uint32_t> directions = find_directions(config);
    Row min = Row() + 1e9f, max = -min;
    uint8_t *vertex = geometry->packed.data;
    for (uint32_t i = 0; i < count; ++i, vertex += config.stride) {
        uint32_t run[2]; // the first weight and their number
        memcpy(run, vertex + weight_run->offset, sizeof run);
        // Added in 64 bits, because a first weight near the top of 32 bits could wrap round and
        // seem to fit. A run that doesn't fit counts as empty, which gives a matrix of zeros and
        // puts the vertex at the origin.
        bool is_whole = uint64_t(run[0]) + run[1] <= weights.size();
        Rows matrix = blend(matrices, is_whole ? weights.subspan(run[0], run[1]) : weights.first(0));
        Row place = transform(vertex, matrix, matrix.r3);
        // Compares and picks each coordinate by itself: (1, 5, 2) and (3, 4, 2) give (1, 4, 2).
        min = min < place ? min : place;
        max = max > place ? max : place;
        store(vertex, place);
        for (uint32_t offset : directions) store(vertex + offset, transform(vertex + offset, matrix, Row()));
    }
    LocalBounds box;
    BoundsSetExtent(&box, {min[0], min[1], min[2]}, {max[0], max[1], max[2]});
    return box;
}
