#include "objs/node/tuvo_comment.h"

#include "objs/base/tuvo_ref.h"
#include "objs/base/tuvo_utils.h"

Comment *CommentNew(const char *text, vec4 bounds, vec4 color) {
    Comment *comment = new Comment{.bounds = bounds, .color = color};
    utils_copy_text(comment->string, text ? text : "");
    return comment;
}

void CommentFree(Comment *comment) { RefFree(comment); }

void CommentWriteLua(const Comment &comment, const char *owner, LuaText *text) {
    LuaTextPrint(text, "%s:AddComment(%q,%v,%v)\n", owner, comment.string, comment.bounds, comment.color);
}
