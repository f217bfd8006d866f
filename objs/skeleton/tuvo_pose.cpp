#include "objs/skeleton/tuvo_pose.h"

#include "objs/object/tuvo_transform.h"

bool PoseBlend(Pose *pose, const Pose *other, float factor) {
    if (!other || pose->matrices.size() != other->matrices.size()) return false;
    if (!(factor > 0)) return true;
    for (size_t i = 0; i < pose->matrices.size(); ++i) {
        mat4 *matrix = &pose->matrices[i], goal = other->matrices[i];
        *matrix = factor < 1 ? TransformBlend(*matrix, goal, factor) : goal;
    }
    return true;
}
