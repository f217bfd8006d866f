// What bodies meet. While Bullet looks for contacts, it calls back for every pair that is near enough and
// for every point of those that follow their materials. What somebody listens to is noted then, and told once
// Bullet is through: so scripts may change the World as they like.
//
//     OnOverlap    to both sides of a pair, before its contacts
//     OnContact    of each point at which they touch, if one of them has its material callback on
//     OnCollide    after the contacts
//
// What stands still and is struck may break: its owner hears of it in the same way.
#pragma once

#include "objs/base/tuvo_event.h"

#include <vector>

class btCollisionDispatcher;
struct btBroadphasePair;
struct btDispatcherInfo;

struct WorldMeeting {
    EventType event;
    bool is_heard[2];       // by the side's object
    bool is_strike = false; // between the last two: for the side's owner, in the place of an event
    WorldContact contact;
};

struct WorldMeetings {
    uint32_t pass = 1;          // that comes next
    bool with_sleepers = false; // which usually touch what they touched when they fell asleep
    std::vector<WorldMeeting> noted;
    bool is_telling = false; // a pass that a script asks for meanwhile tells nothing
};

void WorldListen(btCollisionDispatcher *dispatcher, WorldMeetings *meetings);
void WorldTellMeetings(WorldMeetings *meetings);
bool world_touches(const btBroadphasePair &pair); // of rigid bodies

// Of a PhysicObject's touching points, the latest pair's first. -1 while physics is off.
int32_t PhysicObjectGetContactCount(const PhysicObject *physicobject);
WorldContact PhysicObjectGetContactAt(const PhysicObject *physicobject, uint32_t index); // it is side 0
