#include "objs/sound/tuvo_soundgroup.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/sound/tuvo_soundsource.h"
#include "wrap/tuvo_group.h"

using Members = Grouped<&SoundGroup::soundsources>;

static const char *get_name(SoundGroup *group) { return group->name; }

// Scripts that hear of one may remove others, or the group.
template <bool (*Act)(SoundSource *)> static void each(SoundGroup *group) {
    RefHold hold;
    std::vector<RefOf<SoundSource>> members(group->soundsources.begin(), group->soundsources.end());
    for (size_t i = members.size(); i-- > 0;) {
        if (SoundSource *source = members[i]; source && source->group == group) Act(source);
    }
}

static const ScriptMember kSoundGroup[] = {
    reference("scene", &SoundGroup::scene),
    count("soundsource_count", &SoundGroup::soundsources),
    property("name", "char *", get_name, SoundGroupSetName),
    property("gain", "float", &SoundGroup::gain, SoundGroupSetGain).saved(),
    flags("flags", &SoundGroup::flags).saved(),
    number("option", &SoundGroup::option).expects("PresetOption").saved(),
    view("color", &SoundGroup::color).saved(Members::write_color),
    number("uid", &SoundGroup::uid, kReadOnly),

    method("Play", each<SoundSourcePlay>),
    method("Pause", each<SoundSourcePause>),
    method("Stop", each<SoundSourceStop>),
    method("AddSoundSource", SoundGroupAddSoundSource),
    method("GetSoundSource", Members::find),
    method("GetSoundSourceAt", Members::get),
    method("GetSoundSourceIndex", Members::index),
    method("RemoveSoundSource", SoundGroupRemoveSoundSource),
    method("RemoveSoundSourceAt", Members::remove<SoundGroupRemoveSoundSource>),
    method("SelectAll", Members::mark<kObjectSelected, true>),
    method("DeselectAll", Members::mark<kObjectSelected, false>),
    method("ShowAll", Members::mark<kObjectVisible, true>),
    method("HideAll", Members::mark<kObjectVisible, false>),
    method("IsSelected", Members::all_have<kObjectSelected>),
    method("IsVisible", Members::all_have<kObjectVisible>),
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
