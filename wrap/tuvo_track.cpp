#include "objs/curve/tuvo_track.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kTrack[] = {
    reference("asset", &Track::asset),
    view("curve", &Track::curve, kReadOnly),
};

static const ScriptClass kClasses[] = {script_class<Track>("Track", kTrack)};
static const ScriptMember kFunctions[] = {method("New", TrackNew)};

extern const ScriptModule kTrackModule = {.name = "Track", .classes = kClasses, .functions = kFunctions};
