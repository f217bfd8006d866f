#include "objs/lvm/tuvo_fault.h"
lua_State *fault_state;
