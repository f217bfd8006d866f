#include "objs/node/tuvo_comment.h"
#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_bind.h"

static void set_string(Comment *comment, const char *string) {
    utils_copy_text(comment->string, string ? string : "");
}

static const ScriptMember kComment[] = {
    copy("bounds", &Comment::bounds),
    script_with_setter(text("string", &Comment::string), set_string),
    view("color", &Comment::color),
};

static const ScriptClass kClasses[] = {script_class<Comment>("Comment", kComment)};

extern const ScriptModule kCommentModule = {.name = "Comment", .classes = kClasses};
