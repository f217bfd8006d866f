// The way of a tunnel field: a line of points, and how far around it things are carried.
#pragma once

#include "objs/particle/tuvo_energyfield.h"

struct TunnelPoint {
    vec3 place, direction; // to the next point; the last goes on as the one before
};

struct Tunnel {
    const EnergyField &field;
    std::vector<TunnelPoint> points; // none when the field has no way
};

Tunnel TunnelBuild(const EnergyField &field, const mat4 &frame); // in the field's frame
// Moves the place along for so many seconds. False when no part of the way is near, or only its end.
bool TunnelCarry(const Tunnel &tunnel, vec3 *place, float seconds);
