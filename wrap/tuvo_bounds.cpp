// The bounds that objects and assets hand out.
#include "objs/math/tuvo_bounds.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kLocalBounds[] = {
    copy("min", &LocalBounds::min).saved(),         copy("max", &LocalBounds::max).saved(),
    copy("size", &LocalBounds::size).saved(),       copy("center", &LocalBounds::center).saved(),
    number("radius", &LocalBounds::radius).saved(),
};

static bool clips_by_distance(const Bounds *bounds) { return bounds->clip_precision > kHigh; }

static const ScriptMember kBounds[] = {
    copy("min", &Bounds::min, kReadOnly),
    copy("max", &Bounds::max, kReadOnly),
    copy("size", &Bounds::size, kReadOnly),
    copy("center", &Bounds::center, kReadOnly),
    copy("box", &Bounds::box, kReadOnly),
    number("radius", &Bounds::radius, kReadOnly),
    number("clip_precision", &Bounds::clip_precision).expects("Precision").saved(),
    number("distance", &Bounds::distance).saved(clips_by_distance),
};

static const ScriptConstant kPrecision[] = {{"kLow", kLow}, {"kMedium", kMedium}, {"kHigh", kHigh}};
static const ScriptGroup kGroups[] = {{"_kPrecision", "Precision", kPrecision}};
static const ScriptClass kClasses[] = {
    script_class<LocalBounds>("LocalBounds", kLocalBounds, kQuiet),
    script_class<Bounds>("Bounds", kBounds, kQuiet),
};

extern const ScriptModule kBoundsModule = {.name = "Geometry", .classes = kClasses, .groups = kGroups};
