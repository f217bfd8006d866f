// Sound sources of a scene that are made louder, played and chosen together. A member is heard at its own
// gain times the group's.
#pragma once

#include "objs/object/tuvo_scene.h"

struct SoundSource;

// How an audio preset restores the gain of a group or a source.
enum PresetOption : int32_t { kNothing, kMute, kSolo, kBypass };

inline constexpr int32_t kSoundGroupInPreset = 0x20; // in its flags: audio presets take it in

struct SoundGroup : Named {
    Scene *scene = nullptr;
    vec4 color; // for tools
    float gain = 1;
    int32_t flags = 0;
    int32_t option = kNothing;
    List<SoundSource, uint16_t> soundsources;
};

SoundGroup *SceneAddSoundGroup(Scene *scene, const char *name); // null when there is no room
bool SceneRemoveSoundGroup(Scene *scene, SoundGroup *group);    // null removes all

void SoundGroupSetName(SoundGroup *group, const char *name);
void SoundGroupSetGain(SoundGroup *group, float gain);

// False for a source of another scene, or one that is in the group. It leaves the group that it was in.
bool SoundGroupAddSoundSource(SoundGroup *group, SoundSource *source);
bool SoundGroupRemoveSoundSource(SoundGroup *group, SoundSource *source); // null removes all
