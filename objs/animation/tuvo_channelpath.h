// Where a channel's path leads. The path is the game maker's code and may do anything.
#pragma once

#include "objs/animation/tuvo_action.h"

#include <lua.hpp>

// Finds the number that the path names, for updates that write straight to it. False when that fails; a path
// that ends in something else leads to nothing.
bool ChannelBind(Channel *channel);

// Assigns the value as a script would, through a function that is compiled once. Raises the path's errors.
void ChannelAssign(lua_State *L, Channel *channel);
void channel_release_assignment(ChannelDrive *drive);
