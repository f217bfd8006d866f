#include "objs/sound/tuvo_soundgroup.h"

#include "objs/base/tuvo_rename.h"
#include "objs/sound/tuvo_soundsource.h"

static void free_group(SoundGroup *group) {
    SoundGroupRemoveSoundSource(group, nullptr);
    RefFree(group);
}

SoundGroup *SceneAddSoundGroup(Scene *scene, const char *name) {
    return ListAddNamed(&scene->soundgroups, name, &SoundGroup::scene, scene, free_group);
}

bool SceneRemoveSoundGroup(Scene *scene, SoundGroup *group) {
    return ListFree(&scene->soundgroups, group, free_group);
}

void SoundGroupSetName(SoundGroup *group, const char *name) {
    ListRename(group, name, group->scene->soundgroups);
}

void SoundGroupSetGain(SoundGroup *group, float gain) {
    group->gain = gain;
    for (SoundSource *source : group->soundsources) SoundSourceSendGain(source);
}

static void join(SoundSource *source, SoundGroup *group) {
    source->group = group;
    SoundSourceSendGain(source);
}

bool SoundGroupAddSoundSource(SoundGroup *group, SoundSource *source) {
    if (!source || source->group == group || source->object->scene != group->scene) return false;
    if (!ListAdd(&group->soundsources, source)) return false;
    if (source->group) SoundGroupRemoveSoundSource(source->group, source);
    join(source, group);
    return true;
}

bool SoundGroupRemoveSoundSource(SoundGroup *group, SoundSource *source) {
    if (!source) {
        for (SoundSource *member : group->soundsources) join(member, nullptr);
        group->soundsources.count = 0;
        return true;
    }
    if (!ListSwapRemove(&group->soundsources, source)) return false;
    join(source, nullptr);
    return true;
}
