// The methods for comments, for whatever owns some:
//     static const std::vector<ScriptMember> kNodeTree = script_rows({
//         {the class's own rows},
//         comment_methods<&NodeTree::comments, NodeTreeAddComment, NodeTreeRemoveComment>(),
//     });
#pragma once

#include "objs/node/tuvo_comment.h"
#include "wrap/tuvo_listed.h"
#include "wrap/tuvo_settings.h"

// Nil leaves the colour as it is.
template <auto Field> struct KeptColor;
template <class Record, vec4 Record::*Field> struct KeptColor<Field> {
    static void set(Record *record, vec4 *color) {
        if (color) record->*Field = *color;
    }
    static ScriptMember row() { return script_with_setter(view("color", Field), set); }
};

template <auto Add> struct AddWhite;
template <class Owner, Comment *(*Add)(Owner *, const char *, vec4, vec4)> struct AddWhite<Add> {
    static Comment *call(Owner *owner, const char *text, vec4 bounds) {
        return Add(owner, text, bounds, {1, 1, 1, 1});
    }
};

template <auto Comments, auto Add, auto Remove> std::vector<ScriptMember> comment_methods() {
    using Rows = Listed<Comments>;
    return {
        method("AddComment", AddWhite<Add>::call), method("AddComment", Add),
        method("GetCommentAt", Rows::get),         method("GetCommentIndex", Rows::index),
        method("RemoveComment", Remove),           method("RemoveCommentAt", Rows::template remove<Remove>),
    };
}
