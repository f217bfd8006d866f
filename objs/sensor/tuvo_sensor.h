// What an object notices: others of certain kinds and names within a radius, as a list that is made anew so
// many times a second. Render layers may draw that list.
#pragma once

#include "objs/camera/tuvo_sorting.h"
#include "objs/object/tuvo_scene.h"

struct Geometry;

enum SensorFlag : uint32_t { // of regions, too
    kSensorEnabled = 1,
    kSensorGlobal = 2, // looks into all scenes that play, not only its own
};

// An object found.
struct Volume {
    uint32_t scene = 0; // the uid of its asset
    RefOf<Object> object;
    float distance = 0;    // to the centre of the object's bounds
    int32_t lod_index = 0; // -1 for what has no levels of detail
    RefOf<Geometry> geometry;
};

struct Sensor : Named {
    Object *object = nullptr; // owner
    uint32_t flags = 0;
    uint8_t fps = 0;
    double sync_time = 0; // of the App, when it looked around last
    float radius = 0;
    vec4 color; // for tools
    int32_t sorting_method = kRenderList;
    uint32_t inclusion_mask = 0;
    char filter[32] = ""; // parts of names, separated by '|'; empty for all
    std::vector<Volume> volumes;
    uint32_t list_hash = 0; // of what it found last, if anything
    uint64_t pass = 0;      // the latest update that asked it
};

Sensor *ObjectAddSensor(Object *object, const char *text);     // "name@uid"; null when there is no room
bool ObjectRemoveSensor(Object *object, Sensor *sensor);       // null removes all
void SensorSetName(Sensor *sensor, const char *name);          // to the nearest that is free
bool SensorEvaluate(Sensor *sensor);                           // whether it has noticed a change
Volume SensorGetVolume(const Sensor *sensor, const char *key); // the last of that name or uid
void ObjectUpdateSensors(Object *object, uint64_t pass);       // once in each, and tells the object's scripts

// Whether sensors and regions of the one object may notice the other, if it shares a render layer of the
// mask.
bool SensorMayNotice(const Object &owner, const Object &object, uint32_t renderlayer_mask);
// Whether what they noticed in the scene of that uid is still there.
bool SensorKeepsSight(const Object &owner, const Object *object, uint32_t scene);
