#include "objs/skeleton/tuvo_armature.h"

#include "objs/lib/tuvo_lib.h"

#include <algorithm>

Armature *ArmatureNew(const char *name) {
    Armature *armature = new Armature;
    armature->asset = LibBindAsset(name, armature);
    return armature;
}

Armature *ArmatureFree(Armature *armature) {
    if (!AssetRelease(armature)) return armature;
    armature->skeleton = nullptr;
    RefRetire(armature);
    return nullptr;
}

bool ArmatureSetSkeleton(Armature *armature, Skeleton *skeleton) {
    if (armature->asset && armature->asset->links) return false;
    armature->skeleton = skeleton;
    armature->mask.assign(skeleton ? skeleton->joints.size() : 0, 0);
    return true;
}

void ArmatureSetMaskData(Armature *armature, std::string_view mask) {
    // Without the skeleton nobody knows how many joints there are, and the next saving keeps the mask.
    if (armature->skeleton.missing) armature->mask.resize(mask.size());
    std::copy_n(mask.begin(), std::min(mask.size(), armature->mask.size()), armature->mask.begin());
}

bool ArmatureSetMask(Armature *armature, uint16_t joint, bool is_in) {
    if (joint >= armature->mask.size()) return false;
    armature->mask[joint] = is_in;
    return true;
}

void ArmatureWriteLua(const Armature *armature, LuaText *text) {
    LuaTextLocal(text, "arm", "Armature.New(%q)", armature->asset->name);
    uint32_t uid = armature->skeleton.uid();
    if (!uid) return;
    LuaTextPrint(text, "arm:SetSkeleton(Lib:GetSkeleton(%u))\n", uid);
    LuaTextPrint(text, "Armature.SetMaskData(arm,\"%s\")\n",
                 utils_escape_bytes(geometry_bytes(armature->mask)));
}
