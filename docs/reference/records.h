// What a fresh record of each class says of itself, before anybody changes it.
#pragma once

#include "docs/reference/tables.h"

#include <map>
#include <set>

struct FirstValues {
    // By the class and the member's name: "0.5", "true", "0, 0, 0"; empty for records, missing for what
    // differs from one to the next.
    std::map<std::pair<const ScriptType *, std::string>, std::string> values;
    std::set<const ScriptType *> seen;
    std::set<std::string> exempt; // classes that the script gives the names of, since it can't make them
};

// The script makes the records and shows them, calling see(record).
FirstValues RecordsRead(lua_State *L, const Tables &tables, const std::string &script);
