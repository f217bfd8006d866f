// The utility asset: code for tools, which nothing compiles or runs by itself.
#pragma once

#include "objs/lvm/tuvo_code.h"

struct Utility : Code {};

Utility *UtilityNew(const char *name); // a name, or null
void UtilityFree(Utility *utility);
void UtilityWriteLua(const Utility *utility, LuaText *text);
