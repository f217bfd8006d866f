// Built-in instrumentation. Substantial functions open a zone named after themselves; while no profiler runs
// that costs one test of a pointer.
#pragma once

#include "objs/app/tuvo_utils.h"

struct _Pro;
extern _Pro *pro; // null while no profiler runs

void ProfilerZoneBegin(uint32_t id, const char *name);
void ProfilerZoneEnd();

struct ProfilerZoneName {
    const char *text;
    uint32_t id;
    consteval ProfilerZoneName(const char *name) : text(name), id(UtilsHash(name)) {}
};

// Opens the zone for the rest of the block: ProfilerZone zone("AppUpdate");
struct ProfilerZone {
    explicit ProfilerZone(ProfilerZoneName name) {
        if (pro) ProfilerZoneBegin(name.id, name.text);
    }
    ~ProfilerZone() {
        if (pro) ProfilerZoneEnd();
    }
    ProfilerZone(const ProfilerZone &) = delete;
    ProfilerZone &operator=(const ProfilerZone &) = delete;
};
