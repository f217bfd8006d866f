// Records that come in many kinds, each with settings of its own: a plain struct with its defaults, which
// several kinds may share. Scripts find them in the record's data, under the kind's name.
#pragma once

#include "objs/bind/tuvo_value.h"

struct SettingsClass {
    const ScriptType *type;
    size_t size;
    void *(*make)();
    void (*free)(void *settings);
    void (*copy)(void *settings, const void *from);
};

template <class Settings> inline constexpr SettingsClass settings_class = {
    &script_type<Settings>,
    sizeof(Settings),
    []() -> void * { return new Settings; },
    [](void *settings) { delete static_cast<Settings *>(settings); },
    [](void *settings, const void *from) {
        *static_cast<Settings *>(settings) = *static_cast<const Settings *>(from);
    },
};
