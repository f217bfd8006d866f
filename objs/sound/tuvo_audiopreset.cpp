/*
 * Stores how a scene's sounds and the effect slots are set and puts that back later. A preset has
 * two edges: the first is the plain snapshot, and with interpolation on, the transition leads from
 * it to the second. Snapshots name things by uid, and restoring passes over objects, groups and
 * effects that are gone. Marks in the flags of groups and sources choose what saving takes;
 * restoring clears them all and marks what the preset holds. Setting the gain or the transition
 * restores at once, and saved text carries the records as raw bytes.
 */
#include "objs/sound/tuvo_audiopreset.h"

#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/object/tuvo_presence.h"
#include "objs/sound/tuvo_sfx.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

// A type that is neither kEffects nor kSoundsAndEffects becomes kSounds, so has_effects and
// has_sounds can each test for one value. Null is given back when the list adds nothing.
AudioPreset *SceneAddAudioPreset(Scene *scene, const char *name, int32_t type) {
    AudioPreset *preset =
        ListAddNamed(&scene->audiopresets, name, &AudioPreset::scene, scene, RefFree<AudioPreset>);
    if (preset) preset->type = type == kEffects || type == kSoundsAndEffects ? type : kSounds;
    return preset;
}

bool SceneRemoveAudioPreset(Scene *scene, AudioPreset *preset) {
    return ListFree(&scene->audiopresets, preset, RefFree<AudioPreset>);
}

void AudioPresetSetName(AudioPreset *preset, const char *name) {
    ListRename(preset, name, preset->scene->audiopresets);
}

static bool has_effects(const AudioPreset &preset) { return preset.type != kSounds; }
static bool has_sounds(const AudioPreset &preset) { return preset.type != kEffects; }

bool AudioPresetClearSnapshot(AudioPreset *preset, bool edge) {
    if (has_effects(*preset)) std::ranges::fill(preset->edges[edge].slots, EffectSlotSnapshot());
    if (!has_sounds(*preset)) return true;
    preset->edges[edge].sounds.clear();
    // The gains of groups and of sources without a full snapshot are stored once, with the first
    // edge. Clearing the second must leave them alone.
    if (!edge) {
        preset->soundgroups.clear();
        preset->soundsources.clear();
    }
    return true;
}

// The second edge's slots keep their contents; restoring and writing use them only while
// interpolate is set.
void AudioPresetClearInterpolation(AudioPreset *preset) {
    preset->interpolate = false;
    preset->transition = 1;
    preset->edges[1].sounds.clear();
}

// Uid 0 stands for none throughout the snapshots.
static uint32_t asset_uid(const Asset *asset) { return asset ? asset->uid : 0; }

// The gains are kept beside the uid because the filter is a shared asset that may change after the
// snapshot.
static FilterSnapshot save_filter(const AudioFilter *filter) {
    return filter ? FilterSnapshot{asset_uid(filter->asset), filter->gains} : FilterSnapshot();
}

static SoundSourceSnapshot save_source(const SoundSource &source) {
    SoundSourceSnapshot saved = {
        .uid = source.object->uid,
        .parameters = source.parameters,
        .effectslot_mask = source.effectslot_mask,
        .direct_filter = save_filter(source.direct_filter.filter),
        .option = source.option,
    };
    for (size_t i = 0; i < kEffectSlotCount; ++i) saved.sends[i] = save_filter(source.sends[i].filter);
    return saved;
}

static void save_sounds(AudioPreset *preset, bool edge) {
    // Groups have no second edge, so their gains aren't blended.
    if (!edge) {
        for (const SoundGroup *group : preset->scene->soundgroups) {
            if (group->flags & kSoundGroupInPreset)
                preset->soundgroups.push_back({group->uid, group->gain, group->option});
        }
    }
    for (const Object *object : preset->scene->objects) {
        const SoundSource *source = ObjectGetData<SoundSource>(object);
        if (!source) continue;
        // A marked group brings in all its sources, whether or not they are marked themselves.
        bool is_in_group = source->group && source->group->flags & kSoundGroupInPreset;
        if (!is_in_group && !(source->flags & kSoundInPreset)) continue;
        // A source marked for a full preset is stored whole and for either edge. Any other gives
        // its gain and option to the first edge, and nothing to the second.
        if (source->flags & kSoundFullPreset) {
            preset->edges[edge].sounds.push_back(save_source(*source));
        } else if (!edge) {
            preset->soundsources.push_back({object->uid, source->parameters.gain, source->option});
        }
    }
}

void AudioPresetSaveSnapshot(AudioPreset *preset, bool edge) {
    // Needed first, since save_sounds appends to the lists: saving twice would otherwise store
    // everything twice.
    AudioPresetClearSnapshot(preset, edge);
    // Saving the second edge turns interpolation on; saving the first leaves it as it is.
    preset->interpolate |= edge;
    if (has_effects(*preset)) {
        for (size_t i = 0; i < kEffectSlotCount; ++i) {
            const SfxEffectSlot &slot = sfx->effect_slots[i];
            EffectSlotSnapshot *saved = &preset->edges[edge].slots[i];
            saved->gain = slot.gain;
            // The uid stays 0, and restore_slot passes over such a slot.
            if (!slot.effect) continue;
            saved->uid = asset_uid(slot.effect->asset);
            saved->data = slot.effect->data;
        }
    }
    if (has_sounds(*preset)) save_sounds(preset, edge);
}

static void clear_marks(Scene *scene) {
    for (SoundGroup *group : scene->soundgroups) group->flags &= ~kSoundGroupInPreset;
    for (Object *object : scene->objects) {
        if (SoundSource *source = ObjectGetData<SoundSource>(object))
            source->flags &= ~(kSoundInPreset | kSoundFullPreset);
    }
}

// An unknown option leaves the gain as it is.
static float get_gain(const AudioPreset &preset, int32_t option, float saved, float now) {
    // A saved gain of 0.8 under a preset gain of 0.5 becomes 0.4 with kNothing, 0 with kMute, 1
    // with kSolo and 0.8 with kBypass.
    switch (option) {
    case kNothing:
        return saved * preset.gain;
    case kMute:
        return 0;
    case kSolo:
        return 1;
    case kBypass:
        return saved;
    default:
        return now;
    }
}

static void restore_slot(const AudioPreset &preset, uint8_t index) {
    const EffectSlotSnapshot &from = preset.edges[0].slots[index], &to = preset.edges[1].slots[index];
    AudioEffect *effect = from.uid ? LibGetAudioEffect(std::to_string(from.uid).c_str()) : nullptr;
    if (!effect) return;
    SfxSetAudioEffect(index, effect);
    SfxSetAudioEffectGain(index, from.gain * preset.gain);
    // Values are blended when both edges hold the same effect in this slot. The slot's gain comes
    // from the first edge alone.
    if (preset.interpolate && to.uid == from.uid)
        AudioEffectBlend(effect, from.data, to.data, preset.transition);
}

// Each end stays as it is, also beside an endless distance.
static float blend(float from, float to, float transition) {
    // From 10 to an infinite distance at transition 0, the plain formula would give 10 + 0 *
    // infinity, which is not a number.
    return transition == 0 ? from : transition == 1 ? to : MathLerp(from, to, transition);
}

static SoundSource *find_source(const Scene &scene, uint32_t uid) {
    return ObjectGetData<SoundSource>(SceneFindObject(scene, uid));
}

// Two snapshots with different filters leave the source the one that it has.
template <class Attach> static void restore_filter(const AssetUse<AudioFilter> &attached,
                                                   const FilterSnapshot &from, const FilterSnapshot &to,
                                                   float transition, Attach attach) {
    if (from.uid != to.uid) return;
    // Uid 0 means that the source had no filter, so null takes the present one off. The library is
    // searched only when the attached filter isn't the wanted one.
    AudioFilter *filter = !from.uid                    ? nullptr
                          : attached.uid() == from.uid ? attached
                                                       : LibGetAudioFilter(std::to_string(from.uid).c_str());
    FilterGains gains = {blend(from.gains.gain, to.gains.gain, transition),
                         blend(from.gains.gain_lf, to.gains.gain_lf, transition),
                         blend(from.gains.gain_hf, to.gains.gain_hf, transition)};
    // Many sources may share it, and each would have to attach it again.
    if (filter && filter->gains != gains) AudioFilterSetGains(filter, gains);
    // Attaches just on a change of filter. New gains are noticed through the filter's revision,
    // which AudioFilterSetGains has raised.
    if (filter != attached) attach(filter);
}

static void restore_source(const AudioPreset &preset, const SoundSourceSnapshot &from,
                           const SoundSourceSnapshot &to, float transition) {
    SoundSource *source = find_source(*preset.scene, from.uid);
    if (!source) return;
    SourceParameters blended;
    for (const SourceParameter &row : kSourceParameters) {
        blended.*row.field = blend(from.parameters.*row.field, to.parameters.*row.field, transition);
    }
    // Must follow the loop, as it starts from the blended gain: 0.4 under a preset gain of 0.5
    // becomes 0.2 with kNothing. The option comes from the first edge, as does the slot mask
    // below.
    blended.gain = get_gain(preset, from.option, blended.gain, source->parameters.gain);
    SoundSourceSetParameters(source, blended);
    source->flags |= kSoundInPreset | kSoundFullPreset;
    source->option = from.option;
    restore_filter(source->direct_filter.filter, from.direct_filter, to.direct_filter, transition,
                   [&](AudioFilter *filter) { SoundSourceSetAudioFilter(source, filter); });
    for (uint8_t i = 0; i < kEffectSlotCount; ++i) {
        restore_filter(source->sends[i].filter, from.sends[i], to.sends[i], transition,
                       [&](AudioFilter *filter) { SoundSourceSetEffectSlotAudioFilter(source, i, filter); });
    }
    if (source->effectslot_mask != from.effectslot_mask)
        SoundSourceSetEffectSlotMask(source, from.effectslot_mask);
    // Comes last, when parameters, filters and mask are all in place.
    SoundSourceSync(source);
}

// Between the edges only for what stands in both.
static void restore_sources(const AudioPreset &preset) {
    // Finds each source's end by uid without searching the list every time. The pointers lead into
    // the second edge's list, which must not change meanwhile.
    std::unordered_map<uint32_t, const SoundSourceSnapshot *> ends;
    if (preset.interpolate) {
        for (const SoundSourceSnapshot &to : preset.edges[1].sounds) ends[to.uid] = &to;
    }
    for (const SoundSourceSnapshot &from : preset.edges[0].sounds) {
        if (!preset.interpolate) {
            // Both ends are the same snapshot and the transition is 0, so the stored values come
            // back exactly.
            restore_source(preset, from, from, 0);
        } else if (auto end = ends.find(from.uid); end != ends.end()) {
            // A source that the second edge lacks is passed over and stays without the marks that
            // restore_source sets.
            restore_source(preset, from, *end->second, preset.transition);
        }
    }
}

void AudioPresetRestoreSnapshot(AudioPreset *preset) {
    Scene *scene = preset->scene;
    // Before everything else, because the steps below set the marks again for what they restore.
    clear_marks(scene);
    for (uint8_t i = 0; has_effects(*preset) && i < kEffectSlotCount; ++i) restore_slot(*preset, i);
    for (const GainSnapshot &saved : preset->soundgroups) {
        SoundGroup *group = has_sounds(*preset) ? ListFind(scene->soundgroups, saved.uid) : nullptr;
        if (!group) continue;
        // The group's present gain goes along for the case of an unknown option, which keeps it.
        SoundGroupSetGain(group, get_gain(*preset, saved.option, saved.gain, group->gain));
        group->flags |= kSoundGroupInPreset;
        group->option = saved.option;
    }
    for (const GainSnapshot &saved : preset->soundsources) {
        SoundSource *source = find_source(*scene, saved.uid);
        if (!source) continue;
        SoundSourceSetGain(source, get_gain(*preset, saved.option, saved.gain, source->parameters.gain));
        source->flags |= kSoundInPreset;
        source->option = saved.option;
    }
    restore_sources(*preset);
}

// Drops the records of groups and objects that the scene no longer has, from both edges.
void AudioPresetCleanup(AudioPreset *preset) {
    const Scene &scene = *preset->scene;
    auto has_no_object = [&](const auto &saved) { return !SceneFindObject(scene, saved.uid); };
    std::erase_if(preset->soundgroups,
                  [&](const GainSnapshot &saved) { return !ListFind(scene.soundgroups, saved.uid); });
    std::erase_if(preset->soundsources, has_no_object);
    for (AudioPresetEdge &edge : preset->edges) {
        std::erase_if(edge.sounds, has_no_object);
        for (EffectSlotSnapshot &slot : edge.slots) {
            // A slot is known by its index, so its record is emptied instead of erased; erasing
            // would shift the others.
            if (slot.uid && !LibGetAudioEffect(std::to_string(slot.uid).c_str())) slot.uid = 0;
        }
    }
}

// A scene's text has set the marks of its sounds already.
static void restore_unless_loading(AudioPreset *preset) {
    // While the scene's text runs, a restore would wipe those marks through clear_marks. It is
    // done even then if lvm_hears_events() says so.
    if (!SceneTextRuns(*preset->scene) || lvm_hears_events()) AudioPresetRestoreSnapshot(preset);
}

void AudioPresetSetGain(AudioPreset *preset, float gain) {
    preset->gain = gain;
    restore_unless_loading(preset);
}

// At 0 the first edge is heard and at 1 the second. Without interpolation the value is stored, but
// the first edge is restored as it is.
void AudioPresetSetTransition(AudioPreset *preset, float transition) {
    preset->transition = transition;
    restore_unless_loading(preset);
}

// Writes the records' memory as it is, so their layout is the saved format, and get_records must
// read the same structs. Takes lists as well as the fixed array of slots.
template <class List> static std::string escape(const List &records) {
    std::span items(records);
    return utils_escape_bytes({reinterpret_cast<const char *>(items.data()), items.size_bytes()});
}

// The first edge stands before the second, which turns interpolation on even when it is empty.
static void write_edge(const AudioPreset &preset, int index, LuaText *text) {
    const AudioPresetEdge &edge = preset.edges[index];
    if (has_effects(preset))
        LuaTextPrint(text, "AudioPreset.SetEffectEdges(set,%d,\"%s\")\n", index, escape(edge.slots));
    if (has_sounds(preset) && (index || !edge.sounds.empty()))
        LuaTextPrint(text, "AudioPreset.SetSoundEdges(set,%d,%u,\"%s\")\n", index, edge.sounds.size(),
                     escape(edge.sounds));
}

void AudioPresetWriteLua(const AudioPreset *preset, LuaText *text) {
    ScriptSave(text, "set", preset);
    if (!preset->soundgroups.empty())
        LuaTextPrint(text, "AudioPreset.SetSoundGroupSnapshots(set,%u,\"%s\")\n", preset->soundgroups.size(),
                     escape(preset->soundgroups));
    if (!preset->soundsources.empty())
        LuaTextPrint(text, "AudioPreset.SetSoundSourceSnapshots(set,%u,\"%s\")\n",
                     preset->soundsources.size(), escape(preset->soundsources));
    // The order matters: the functions that read an edge set interpolate to its index, so the
    // first written last would turn it off again.
    write_edge(*preset, 0, text);
    if (preset->interpolate) write_edge(*preset, 1, text);
}

// As many as the text states, as far as it has them whole.
template <class Record> static std::vector<Record> get_records(uint32_t count, std::string_view data) {
    // A count of 5 with bytes for three and a half records gives 3.
    std::vector<Record> records(std::min<size_t>(count, data.size() / sizeof(Record)));
    if (!records.empty())
        memcpy(static_cast<void *>(records.data()), data.data(), records.size() * sizeof(Record));
    return records;
}

void AudioPresetSetSoundGroupSnapshots(AudioPreset *preset, uint8_t count, std::string_view data) {
    preset->soundgroups = get_records<GainSnapshot>(count, data);
}

void AudioPresetSetSoundSourceSnapshots(AudioPreset *preset, uint32_t count, std::string_view data) {
    preset->soundsources = get_records<GainSnapshot>(count, data);
}

void AudioPresetSetEffectEdges(AudioPreset *preset, uint8_t edge, std::string_view data) {
    if (edge > 1) return;
    // Reading the first edge turns interpolation off, reading the second turns it on.
    preset->interpolate = edge;
    // With fewer records than slots, the remaining slots keep what they had.
    std::ranges::copy(get_records<EffectSlotSnapshot>(kEffectSlotCount, data), preset->edges[edge].slots);
}

// Replaces the edge's whole list, unlike the slots above. An edge other than 0 or 1 changes
// nothing.
void AudioPresetSetSoundEdges(AudioPreset *preset, uint8_t edge, uint32_t count, std::string_view data) {
    if (edge > 1) return;
    preset->interpolate = edge;
    preset->edges[edge].sounds = get_records<SoundSourceSnapshot>(count, data);
}
