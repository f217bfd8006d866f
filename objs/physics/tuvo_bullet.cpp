#include "objs/physics/tuvo_bullet.h"

// Axes that a flat placement lacks follow from the others.
static mat3 get_axes(const mat4 &place) {
    auto [x, y, z] = mat3_normalize(mat4_get_mat3(place));
    if (VecDot(Vec3Cross(x, y), z) < 0) x = -x, y = -y, z = -z;
    if (VecIsZero(x)) x = VecNormalize(Vec3Cross(y, z));
    if (VecIsZero(y)) y = VecNormalize(Vec3Cross(z, x));
    z = VecNormalize(Vec3Cross(x, y));
    if (VecIsZero(z)) return mat3_identity();
    return {x, Vec3Cross(z, x), z};
}

btTransform BulletPlace(const mat4 &place) {
    auto [x, y, z] = get_axes(place);
    return btTransform({x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z}, BulletVector(mat4_get_loc(place)));
}

mat4 BulletToMat4(const btTransform &place, vec3 scale) {
    const btMatrix3x3 &axes = place.getBasis();
    auto row = [&](int axis, float length) {
        return vec4{axes[0][axis] * length, axes[1][axis] * length, axes[2][axis] * length, 0};
    };
    return {row(0, scale.x), row(1, scale.y), row(2, scale.z),
            Vec3ToVec4(BulletToVec3(place.getOrigin()), 1)};
}
