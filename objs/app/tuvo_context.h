// What a native script extension gets of the engine. It reads the fields where they lie, so their order
// stays.
#pragma once

#include <cstdint>

struct _App;
struct DbgState;
struct _Gfx;
struct _Lib;
struct _Lvm;
struct _Sfx;

struct Context {
    _App *App;
    _Lib *Lib;
    _Gfx *Gfx;
    _Sfx *Sfx;
    DbgState *Dbg; // null unless a tool draws
    _Lvm *Lvm;
    float release;
    uint32_t build;
};
