// The module functions through which saved text fills a record: Geometry.SetVertexData(geo,"...",64).
#pragma once

#include "objs/bind/tuvo_refuse.h"

template <auto Set> struct Filled;
template <class Result, class Record, class... Data, Result (*Set)(Record *, Data...)> struct Filled<Set> {
    static Result call(Record *record, Data... data) {
        if (!record) {
            std::string type = script_type<Record>.name;
            ScriptRaise(("There is no " + type + " to fill: the first argument is nil.").c_str());
        }
        return Set(record, data...);
    }
};

// A SetData whose refusal also names the one of another class. Scripts may know the message.
template <auto Set, const auto &Prototypes> ScriptMember overloaded_set_data() {
    static const ScriptMember fill = method("SetData", Filled<Set>::call);
    ScriptMember row = fill;
    row.call = [](lua_State *L, const ScriptMethod *method) {
        if (!script_fits(L, method, true)) {
            std::string message = "Wrong arguments for overloaded function 'SetData'\n"
                                  "  Possible C/C++ prototypes are:\n";
            ScriptRaise((message + Prototypes).c_str());
        }
        return fill.call(L, method);
    };
    return row;
}
