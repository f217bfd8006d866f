// The data of records that come in kinds, for scripts: the kind's number, and for each kind a member that
// holds its settings, which is nil in records of other kinds. Kinds are rows of a table with the fields
// "name", "member" and "settings"; see objs/bind/tuvo_settingsclass.h.
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/bind/tuvo_settingsclass.h"

template <class Data, const auto &Kinds> std::vector<ScriptMember> kind_data() {
    std::vector<ScriptMember> rows = {number("type", &Data::type, kReadOnly)};
    for (const auto &kind : Kinds) {
        if (!kind.settings) continue;
        ScriptMember row = {.name = kind.member, .access = kReadOnly, .type = kind.settings->type};
        row.read = [](const ScriptAccessCall &call) {
            auto *data = static_cast<const Data *>(call.record);
            size_t type = size_t(data->type);
            bool is_kind = type < Kinds.size() && Kinds[type].member == call.row->name;
            script_push_record(call.L, call.row->type, is_kind ? data->settings : nullptr);
        };
        rows.push_back(row);
    }
    return rows;
}

template <const auto &Kinds> std::vector<ScriptConstant> kind_constants() {
    std::vector<ScriptConstant> constants;
    for (const auto &kind : Kinds) constants.push_back({kind.name, int32_t(constants.size())});
    return constants;
}
