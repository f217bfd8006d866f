// Rows of settings that hold a distribution or a curve. Scripts get a view of it; saved text puts it into a
// variable of its own, "dis" or "crv", before it sets it.
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/particle/tuvo_distribution.h"

template <class Where> ScriptMember curve(const char *name, Where where) {
    ScriptMember row = view(name, where, kReadOnly);
    row.save = [](const ScriptSaving &saving) {
        LuaTextLocal(saving.text, "crv", "%s.%s", saving.variable, saving.row->name);
        CurveWriteLua(&saving.field<Curve>(), saving.text);
    };
    return row;
}

template <class Where> ScriptMember distribution(const char *name, Where where) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = view(name, where, kReadOnly);
    row.save = [](const ScriptSaving &saving) {
        LuaTextLocal(saving.text, "dis", "%s.%s", saving.variable, saving.row->name);
        ScriptSave(saving.text, "dis", &saving.field<Field>());
    };
    return row;
}
