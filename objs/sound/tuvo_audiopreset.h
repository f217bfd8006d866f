// A scene's audio preset: a mix that comes back on demand. It knows what it took in by uids only.
//
// Two edges hold what the four effect slots and whole sound sources were like. Restoring sets them to the
// first edge, or to a blend of both, and follows every change of gain and transition: so scripts fade from
// one mix to another.
#pragma once

#include "objs/sound/tuvo_soundgroup.h"
#include "objs/sound/tuvo_soundsource.h"

enum AudioPresetType : int32_t { kSounds, kEffects, kSoundsAndEffects };

// Saved text holds these records as they lie in memory.
struct GainSnapshot { // of a sound group or a source
    uint32_t uid;     // the object's when it is a source
    float gain;
    int32_t option;
};

struct EffectSlotSnapshot {
    uint32_t uid = 0; // of the effect's asset
    float gain = 0;
    EffectData data;
};

struct FilterSnapshot {
    uint32_t uid; // of the filter's asset
    FilterGains gains;
};

struct SoundSourceSnapshot {
    uint32_t uid; // the object's
    SourceParameters parameters;
    uint32_t effectslot_mask;
    FilterSnapshot direct_filter;
    FilterSnapshot sends[kEffectSlotCount];
    int32_t option;
};

static_assert(sizeof(GainSnapshot) == 12 && sizeof(EffectSlotSnapshot) == 128 &&
              sizeof(SoundSourceSnapshot) == 144);

struct AudioPresetEdge {
    EffectSlotSnapshot slots[kEffectSlotCount];
    std::vector<SoundSourceSnapshot> sounds;
};

struct AudioPreset : Named {
    Scene *scene = nullptr;
    int32_t type = kSounds;
    bool interpolate = false; // between the edges
    float gain = 1;           // of all that is restored, but for what its option says
    float transition = 1;     // from 0, the first edge, to 1, the second
    std::vector<GainSnapshot> soundgroups, soundsources;
    AudioPresetEdge edges[2];
};

AudioPreset *SceneAddAudioPreset(Scene *scene, const char *name, int32_t type); // null when there is no room
bool SceneRemoveAudioPreset(Scene *scene, AudioPreset *preset);                 // null removes all

void AudioPresetSetName(AudioPreset *preset, const char *name);
void AudioPresetSetGain(AudioPreset *preset, float gain); // these two restore at once
void AudioPresetSetTransition(AudioPreset *preset, float transition);

// An edge is the first for false, the second for true.
bool AudioPresetClearSnapshot(AudioPreset *preset, bool edge);
// Takes in the groups whose flags have 0x20, and sources: with 0x60 all parameters, with 0x20 their gain
// only, which doesn't fade from edge to edge.
void AudioPresetSaveSnapshot(AudioPreset *preset, bool edge);
void AudioPresetClearInterpolation(AudioPreset *preset);
void AudioPresetRestoreSnapshot(AudioPreset *preset);
void AudioPresetCleanup(AudioPreset *preset); // forgets what there is no more

void AudioPresetWriteLua(const AudioPreset *preset, LuaText *text); // as "set"

// What saved text gives back: the records as bytes, of which only whole ones count. The second edge turns
// interpolation on, the first one off.
void AudioPresetSetSoundGroupSnapshots(AudioPreset *preset, uint8_t count, std::string_view data);
void AudioPresetSetSoundSourceSnapshots(AudioPreset *preset, uint32_t count, std::string_view data);
void AudioPresetSetEffectEdges(AudioPreset *preset, uint8_t edge, std::string_view data);
void AudioPresetSetSoundEdges(AudioPreset *preset, uint8_t edge, uint32_t count, std::string_view data);
