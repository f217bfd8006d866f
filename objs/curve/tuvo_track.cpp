/*
 * Makes, frees and writes out track assets; the curve is cleared only once AssetRelease lets the
 * track go, and an empty curve leaves just the Track.New line in the script.
 */
#include "objs/curve/tuvo_track.h"

#include "objs/lib/tuvo_lib.h"

Track *TrackNew(const char *name) {
    Track *track = new Track;
    track->asset = LibBindAsset(name, track);
    return track;
}

Track *TrackFree(Track *track) {
    if (!AssetRelease(track)) return track;
    CurveClear(&track->curve);
    RefRetire(track);
    return nullptr;
}

void TrackWriteLua(const Track *track, LuaText *text) {
    LuaTextLocal(text, "trk", "Track.New(%q)", track->asset->name);
    if (track->curve.keyframes.empty()) return;
    LuaTextLocal(text, "crv", "trk.curve");
    CurveWriteLua(&track->curve, text);
}
