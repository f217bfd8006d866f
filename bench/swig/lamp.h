// What both bindings wrap.
#pragma once

struct LampColor {
    float x, y, z;
};

struct Lamp {
    float power;
    LampColor color;
};

struct Lamps {
    LampColor Mix(LampColor a, LampColor b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    Lamp *Get();
};

Lamps *GetLamps();
