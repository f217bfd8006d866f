#include "objs/math/tuvo_sight.h"

#include "objs/math/tuvo_hit.h"

Sight SightAlong(vec3 start, vec3 end) {
    vec3 z = VecNormalize(end - start), x = VecNormalize(Vec3Ortho(z));
    return {start, {x, Vec3Cross(z, x), z}, VecDistance(start, end)};
}

mat4 SightView(const Sight &sight, const mat4 &matrix) {
    mat4 from_start = mat4_set_loc(matrix, mat4_get_loc(matrix) - sight.start);
    return mat4_mul(mat3_to_mat4(mat3_transpose(sight.axes), {}), from_start);
}

// A segment that runs along a surface doesn't meet it, though rounding may take it through.
bool sight_meets_at(Sight *sight, float along, vec3 across) {
    if (std::fabs(across.z) <= 1e-5f * VecMagnitude(across)) return false;
    sight->nearest = along;
    sight->normal = VecNormalize(Vec3MulMat3(across, sight->axes));
    return true;
}

bool SightMeetsBox(Sight *sight, const bbox &box, bool cull) {
    auto corners = std::bit_cast<std::array<vec3, 8>>(box);
    mat3 view = mat3_transpose(sight->axes);
    for (vec3 &corner : corners) corner = Vec3MulMat3(corner - sight->start, view);
    bool met = false;
    for (auto [a, b, c] : kBBoxTriangles) met |= SightMeets(sight, corners[a], corners[b], corners[c], cull);
    return met;
}
