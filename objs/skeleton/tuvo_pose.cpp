#include "objs/skeleton/tuvo_pose.h"

#include "objs/object/tuvo_transform.h"

#include <algorithm>

bool PoseBlend(Pose *pose, const Pose *other, float factor) {
    if (!other || pose->matrices.size() != other->matrices.size()) return false;
    if (!(factor > 0)) return true;
    for (size_t i = 0; i < pose->matrices.size(); ++i)
        pose->matrices[i] = TransformBlend(pose->matrices[i], other->matrices[i], std::min(factor, 1.0f));
    return true;
}
