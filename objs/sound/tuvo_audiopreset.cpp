#include "objs/sound/tuvo_audiopreset.h"

AudioPreset *SceneAddAudioPreset(Scene *scene, const char *name, int type) {
    AudioPreset *preset = new AudioPreset;
    utils_parse_name_uid(preset, name);
    preset->scene = scene;
    preset->type = type;
    if (ListAdd(&scene->audiopresets, preset)) return preset;
    RefFree(preset);
    return nullptr;
}

bool SceneRemoveAudioPreset(Scene *scene, AudioPreset *preset) {
    return ListFree(&scene->audiopresets, preset, RefFree<AudioPreset>);
}
