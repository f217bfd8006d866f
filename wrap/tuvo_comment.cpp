#include "objs/node/tuvo_comment.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kComment[] = {
    copy("bounds", &Comment::bounds),
    text("string", &Comment::string, kReadWrite),
    view("color", &Comment::color),
};

static const ScriptClass kClasses[] = {script_class<Comment>("Comment", kComment)};

extern const ScriptModule kCommentModule = {.name = "Comment", .classes = kClasses};
