#include "objs/bind/tuvo_bind.h"

static const ScriptConstant kUsageType[] = {{"kStatic", 0}, {"kDynamic", 1}, {"kExternal", 2}};

static const ScriptConstant kFaceType[] = {
    {"kPositiveX", 0}, {"kNegativeX", 1}, {"kPositiveY", 2},
    {"kNegativeY", 3}, {"kPositiveZ", 4}, {"kNegativeZ", 5},
};

static const ScriptGroup kGroups[] = {
    {"_kUsageType", "UsageType", kUsageType},
    {"_kFaceType", "FaceType", kFaceType},
};

extern const ScriptModule kFrameBufferModule = {.name = "FrameBuffer", .groups = kGroups};
