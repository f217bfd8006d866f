// The track asset: a curve that any number of channels play.
#pragma once

#include "objs/curve/tuvo_curve.h"

struct Track {
    Asset *asset = nullptr;
    Curve curve{kCurveVisible}; // its speed and flags are everybody's, too
};

Track *TrackNew(const char *name); // a name, or null
Track *TrackFree(Track *track);    // null when it was freed
void TrackWriteLua(const Track *track, LuaText *text);
