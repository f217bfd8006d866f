// The kind of object that watches a volume: it tells its scripts who comes in, who stays and who leaves.
// While an actor of a certain kind and name is inside, the region's scenes are loaded; when none is, they go.
#pragma once

#include "objs/base/tuvo_run.h"
#include "objs/object/tuvo_scene.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/sensor/tuvo_sensor.h"

enum class ActorState : int32_t { kEnter, kLeave, kOverlay, kOutside };

// Somebody inside. Scripts may keep it: it reads as nil when it has left.
struct Actor {
    uint32_t scene = 0; // the uid of its asset
    RefOf<Object> object;
    ActorState state = ActorState::kEnter;
    double time_stamp = 0; // of the App, when it came
    bool interior = false; // within the margin, too
    bool isinside = false;
    bool is_told = false; // scripts have heard that it came
};

struct Region {
    Object *object = nullptr; // owner
    uint32_t flags = kSensorEnabled;
    vec4 color; // for tools
    // A box, which turns with the object, a ball or an upright cylinder. Here sizes are whole, and margins
    // count from the surface inwards. The object's scale changes nothing.
    ColliderData shape;
    uint32_t inclusion_mask = 0;
    char filter[32] = ""; // parts of names, separated by '|'; empty for all
    uint8_t fps = 0;
    double sync_time = kNoTime; // of the App, when it looked last
    List<Actor, uint32_t> actors;
    char actor_filter[32] = ""; // parts of the names of those who keep the scenes loaded; empty for all
    ObjectType actor_type = ObjectType::kEmpty;
    List<SubScene> scene_streams;
    bool is_looking = false;
};

Region *RegionNew(Object *object, int bounds_type);
void RegionFree(Region *region);
void RegionSetBoundsType(Region *region, int type); // of the size that new ones have
void RegionUpdateBounds(Region *region, Object *object);
void RegionRewind(Region *region);

uint32_t RegionCountActors(Region *region); // without those who are gone since it looked
uint32_t RegionEvaluate(Region *region);    // the number of actors, like the next
uint32_t RegionClear(Region *region);       // before; nobody hears of it
int64_t RegionGetActorIndex(const Region *region, const Object *object); // -1 for none
