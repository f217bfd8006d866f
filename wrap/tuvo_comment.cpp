#include "wrap/tuvo_comments.h"

static const ScriptMember kComment[] = {
    copy("bounds", &Comment::bounds),
    text("string", &Comment::string, kReadWrite),
    KeptColor<&Comment::color>::row(),
};

static const ScriptClass kClasses[] = {script_class<Comment>("Comment", kComment)};

extern const ScriptModule kCommentModule = {.name = "Comment", .classes = kClasses};
