// The armature asset: which joints of a skeleton an action moves.
#pragma once

#include "objs/skeleton/tuvo_skeleton.h"

struct Armature {
    Asset *asset = nullptr;
    AssetUse<Skeleton> skeleton;
    std::vector<uint8_t> mask; // one a joint, 0 for those that are left out
};

Armature *ArmatureNew(const char *name);    // a name, or null
Armature *ArmatureFree(Armature *armature); // null when it was freed

// Leaves out all joints, or takes the skeleton away for null. False while something uses the armature.
bool ArmatureSetSkeleton(Armature *armature, Skeleton *skeleton);
void ArmatureSetMaskData(Armature *armature, std::string_view mask); // joints that it lacks are left out

// Joints that the skeleton got later are left out.
inline bool ArmatureGetMask(const Armature &armature, size_t joint) {
    return joint < armature.mask.size() && armature.mask[joint];
}
bool ArmatureSetMask(Armature *armature, uint16_t joint, bool is_in); // false when there is no such joint

void ArmatureWriteLua(const Armature *armature, LuaText *text);
