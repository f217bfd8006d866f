// The settings of the kinds of modifier, each as it begins.
#pragma once

#include "objs/particle/tuvo_distribution.h"

// How long an emitter's cycle takes: a whole number of seconds between the two unless they are equal.
struct SpanModifier {
    bool loop = false; // otherwise it bears nothing more after the first
    float min_time = 1, max_time = 1;
};

// How long an emitter waits before its time begins, likewise.
struct DelayModifier {
    float min_time = 1, max_time = 1;
};

struct SpawnModifier {
    NumberDistribution speed = 1; // of the time that counts for the rate
    NumberDistribution rate = 20; // particles a second, whole ones
    NumberDistribution lifetime = 1;
};

// The families of kinds that change one array of data. They begin with the same fields, whether scripts see
// them or not.
struct DataModifier {
    int32_t layer_index = 0;
    int32_t source = 0; // a ParticleDataType
    int32_t operation = 0;
    bool relative = false; // the distribution follows each particle's age
};

template <int Axes, bool IsLayered, bool IsInitial> struct DataModifierOf : DataModifier {
    Distribution<Axes> value;
};
using InitialData1fModifier = DataModifierOf<1, false, true>;
using InitialData1f1iModifier = DataModifierOf<1, true, true>;
using InitialData2fModifier = DataModifierOf<2, false, true>;
using InitialData3fModifier = DataModifierOf<3, false, true>;
using InitialData3f1iModifier = DataModifierOf<3, true, true>;
using Data1fModifier = DataModifierOf<1, false, false>;
using Data1f1iModifier = DataModifierOf<1, true, false>;
using Data2fModifier = DataModifierOf<2, false, false>;
using Data3fModifier = DataModifierOf<3, false, false>;
using Data3f1iModifier = DataModifierOf<3, true, false>;
