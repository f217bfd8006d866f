#include "objs/sound/tuvo_soundgroup.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/sound/tuvo_soundsource.h"
#include "wrap/tuvo_listed.h"

using Members = Listed<&SoundGroup::soundsources>;

static const char *get_name(SoundGroup *group) { return group->name; }

static SoundSource *find_member(SoundGroup *group, const char *name) {
    if (!name) return nullptr;
    for (size_t i = group->soundsources.count; i-- > 0;) {
        SoundSource *source = group->soundsources[i];
        if (source->object->name_hash == UtilsHash(name)) return source;
    }
    return nullptr;
}

// Scripts that hear of one may remove others, or the group.
template <bool (*Act)(SoundSource *)> static void each(SoundGroup *group) {
    RefHold hold;
    std::vector<RefOf<SoundSource>> members(group->soundsources.begin(), group->soundsources.end());
    for (size_t i = members.size(); i-- > 0;) {
        if (SoundSource *source = members[i]; source && source->group == group) Act(source);
    }
}

template <ObjectFlag Flag, bool On> static void mark_all(SoundGroup *group) {
    for (SoundSource *source : group->soundsources) {
        uint32_t *flags = &source->object->flags;
        *flags = On ? *flags | Flag : *flags & ~Flag;
    }
}

template <ObjectFlag Flag> static bool all_have(SoundGroup *group) {
    for (SoundSource *source : group->soundsources) {
        if (!(source->object->flags & Flag)) return false;
    }
    return true;
}

static void write_color(const SoundGroup *group, LuaText *text) {
    LuaTextPrint(text, "--{{\n");
    LuaTextMembers(text, "grp", {{"color", group->color}});
    LuaTextPrint(text, "--}}\n");
}

static const ScriptMember kSoundGroup[] = {
    reference("scene", &SoundGroup::scene),
    count("soundsource_count", &SoundGroup::soundsources),
    property("name", "char *", get_name, SoundGroupSetName),
    property("gain", "float", &SoundGroup::gain, SoundGroupSetGain).records(ScriptMember::kNever).saved(),
    flags("flags", &SoundGroup::flags).saved(),
    number("option", &SoundGroup::option).expects("PresetOption").saved(),
    view("color", &SoundGroup::color).saved(write_color),
    number("uid", &SoundGroup::uid, kReadOnly).records(ScriptMember::kNever),

    method("Play", each<SoundSourcePlay>),
    method("Pause", each<SoundSourcePause>),
    method("Stop", each<SoundSourceStop>),
    method("AddSoundSource", SoundGroupAddSoundSource),
    method("GetSoundSource", find_member),
    method("GetSoundSourceAt", Members::get),
    method("GetSoundSourceIndex", Members::index),
    method("RemoveSoundSource", SoundGroupRemoveSoundSource),
    method("RemoveSoundSourceAt", Members::remove<SoundGroupRemoveSoundSource>),
    method("SelectAll", mark_all<kObjectSelected, true>),
    method("DeselectAll", mark_all<kObjectSelected, false>),
    method("ShowAll", mark_all<kObjectVisible, true>),
    method("HideAll", mark_all<kObjectVisible, false>),
    method("IsSelected", all_have<kObjectSelected>),
    method("IsVisible", all_have<kObjectVisible>),
};

static const ScriptClass kClasses[] = {script_class<SoundGroup>("SoundGroup", kSoundGroup, kZeroIsFalse)};

static const ScriptConstant kPresetOption[] = {
    {"kNothing", kNothing},
    {"kMute", kMute},
    {"kSolo", kSolo},
    {"kBypass", kBypass},
};
static const ScriptGroup kGroups[] = {{"_kPresetOption", "PresetOption", kPresetOption}};

extern const ScriptModule kSoundGroupModule = {.name = "SoundGroup", .classes = kClasses, .groups = kGroups};
