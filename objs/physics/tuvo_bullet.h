// Between the engine's values and Bullet's. Bullet's transforms hold no scale, and their matrices transform
// column vectors.
#pragma once

#include "objs/math/tuvo_matrix.h"

#include <LinearMath/btAlignedObjectArray.h>
#include <LinearMath/btTransform.h>

inline btVector3 BulletVector(vec3 v) { return {v.x, v.y, v.z}; }
inline vec3 BulletToVec3(const btVector3 &v) { return {v.x(), v.y(), v.z()}; }

// A placement without its scale, which mat4_get_scl gives. Mirrored, flat and sheared ones have a true
// rotation too.
btTransform BulletPlace(const mat4 &place);
mat4 BulletToMat4(const btTransform &place, vec3 scale);

// The others don't keep their order.
template <class T, class Condition>
void bullet_remove_if(btAlignedObjectArray<T> *items, Condition condition) {
    for (int i = items->size(); i-- > 0;) {
        if (!condition((*items)[i])) continue;
        items->swap(i, items->size() - 1);
        items->pop_back();
    }
}
