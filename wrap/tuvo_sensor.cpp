#include "objs/sensor/tuvo_sensor.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kVolumeMembers[] = {
    number("scene", &Volume::scene, kReadOnly),
    reference("object", &Volume::object),
    number("distance", &Volume::distance, kReadOnly),
    number("lod_index", &Volume::lod_index, kReadOnly),
};

static const char *get_name(Sensor *sensor) { return sensor->name; }

// What is gone since it looked around doesn't count.
static uint32_t count_volumes(Sensor *sensor) {
    std::erase_if(sensor->volumes, [](const Volume &volume) { return !volume.object; });
    return uint32_t(sensor->volumes.size());
}

static void write_color(const Sensor *sensor, LuaText *text) {
    LuaTextPrint(text, "--{{\nsen.color=%v\n--}}\n", sensor->color);
}

static Volume get_volume_at(Sensor *sensor, uint32_t index) {
    return index < sensor->volumes.size() ? sensor->volumes[index] : Volume();
}

static const ScriptMember kSensor[] = {
    reference("object", &Sensor::object),
    property("volume_count", count_volumes),
    flags("flags", &Sensor::flags).saved(),
    number("fps", &Sensor::fps).saved(),
    number("radius", &Sensor::radius).saved(),
    copy("color", &Sensor::color).saved(write_color),
    number("sorting_method", &Sensor::sorting_method).expects("SortingMethod").saved(),
    number("sync_time", &Sensor::sync_time),
    property("name", "char *", get_name, SensorSetName),
    bit<kSensorEnabled>("enabled", &Sensor::flags),
    bit<kSensorGlobal>("global", &Sensor::flags),
    flags("inclusion_mask", &Sensor::inclusion_mask).expects("InclusionMask").saved(),
    text("filter", &Sensor::filter, kReadWrite).expects("char *").saved(),
    method("GetVolume", SensorGetVolume),
    method("GetVolumeAt", get_volume_at),
};

static const ScriptClass kClasses[] = {
    script_class<Volume>("Volume", kVolumeMembers),
    script_class<Sensor>("Sensor", kSensor),
};

static const ScriptConstant kSortingMethod[] = {
    {"kRenderList", kRenderList},
    {"kFrontToBack", kFrontToBack},
    {"kBackToFront", kBackToFront},
    {"kGeometricData", kGeometricData},
    {"kVolume", kVolume},
    {"kPriority", kPriority},
    {"kBlit", kBlit},
};
static const ScriptGroup kGroups[] = {{"_kSortingMethod", "SortingMethod", kSortingMethod}};

extern const ScriptModule kSensorModule = {.name = "Sensor", .classes = kClasses, .groups = kGroups};
