// A note that a maker leaves beside what he edits. It has no effect on what runs.
#pragma once

#include "objs/base/tuvo_luatext.h"

struct Comment {
    char string[128] = "";
    vec4 bounds, color;
};

Comment *CommentNew(const char *text, vec4 bounds, vec4 color);
void CommentFree(Comment *comment);
void CommentWriteLua(const Comment &comment, const char *owner, LuaText *text);
