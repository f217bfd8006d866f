// The module functions through which saved text fills a record: Geometry.SetVertexData(geo,"...",64).
#pragma once

#include "objs/bind/tuvo_bind.h"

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
