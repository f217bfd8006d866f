#include "objs/sound/tuvo_soundsource.h"

#include "objs/object/tuvo_objectplace.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/sound/tuvo_sfx.h"

#include <algorithm>

SoundSource *SoundSourceNew(Object *object, int speaker_type) {
    SoundSource *source = new SoundSource{.object = object};
    SfxGenSources(1, &source->source_id);
    SoundSourceSetSpeakerType(source, speaker_type);
    SoundSourceSetDistanceModel(source, source->distance_model);
    return source;
}

void SoundSourceFree(SoundSource *source) {
    SoundSourceSetSoundBuffer(source, nullptr);
    SoundSourceDisableStreaming(source);
    source->direct_filter.filter = nullptr; // the record may outlast the script that runs
    for (AttachedFilter &send : source->sends) send.filter = nullptr;
    SfxDeleteSources(1, &source->source_id);
    RefFree(source);
}

static void send_vector(const SoundSource &source, ALenum name, vec3 value) {
    ProfilerCall("SfxSourcefv", alSourcefv, source.source_id, name, &value.x);
}

// What means nothing to the speaker type mustn't be heard.
static void send_parameter(const SoundSource &source, const SourceParameter &parameter) {
    bool is_used = source.object->data.subkind >= parameter.least_type;
    float value = is_used ? source.parameters.*parameter.field : parameter.neutral;
    if (parameter.al == AL_GAIN && source.group) value *= source.group->gain;
    ProfilerCall("SfxSourcef", alSourcef, source.source_id, parameter.al, value);
}

void SoundSourceSetSpeakerType(SoundSource *source, int type) {
    bool is_placed = type == kPositional || type == kDirectional;
    source->object->data.subkind = is_placed ? type : kAmbient;
    if (!is_placed) {
        source->priority = 255;
    } else if (source->priority == 255) {
        source->priority = 127;
    }
    ProfilerCall("SfxSourcei", alSourcei, source->source_id, AL_SOURCE_RELATIVE, !is_placed);
    for (const SourceParameter &parameter : kSourceParameters) send_parameter(*source, parameter);
    source->velocity = source->last_position = {};
    for (ALenum name : {AL_POSITION, AL_DIRECTION, AL_VELOCITY}) send_vector(*source, name, {});
}

void SoundSourceSetParameter(SoundSource *source, const SourceParameter &parameter, float value) {
    source->parameters.*parameter.field = value;
    if (source->object->data.subkind >= parameter.least_type) send_parameter(*source, parameter);
}

void SoundSourceSetParameters(SoundSource *source, const SourceParameters &values) {
    for (const SourceParameter &parameter : kSourceParameters) {
        float value = values.*parameter.field;
        if (source->parameters.*parameter.field != value) SoundSourceSetParameter(source, parameter, value);
    }
}

static constexpr const SourceParameter &kGain = kSourceParameters[1];
static_assert(kGain.al == AL_GAIN);

void SoundSourceSetGain(SoundSource *source, float gain) { SoundSourceSetParameter(source, kGain, gain); }
void SoundSourceSendGain(SoundSource *source) { send_parameter(*source, kGain); }

void SoundSourceSetDistanceModel(SoundSource *source, int model) {
    source->distance_model = model;
    bool has_own = model >= kNoDistanceAttenuation && model <= kExponentDistanceClamped;
    ALenum name = sfx_distance_model(has_own ? model : sfx->soundsettings.distance_model);
    ProfilerCall("SfxSourcei", alSourcei, source->source_id, AL_DISTANCE_MODEL, name);
}

void SoundSourceSetVelocity(SoundSource *source, vec3 velocity) {
    source->velocity = velocity;
    if (source->object->data.subkind != kAmbient) send_vector(*source, AL_VELOCITY, velocity);
}

static ALint take_filter(AttachedFilter *attached) {
    const AudioFilter *filter = attached->filter;
    attached->revision = filter ? filter->revision : 0;
    return filter ? ALint(filter->filter_id) : AL_FILTER_NULL;
}

static void send_direct_filter(SoundSource *source) {
    ProfilerCall("SfxSourcei", alSourcei, source->source_id, AL_DIRECT_FILTER,
                 take_filter(&source->direct_filter));
}

static void connect_sends(SoundSource *source) {
    source->sends_revision = sfx->sends_revision;
    for (int i = 0; i < int(kEffectSlotCount); ++i) {
        bool is_on = source->effectslot_mask & 1u << i;
        ALint slot = is_on ? ALint(sfx->effect_slots[i].slot_id) : AL_EFFECTSLOT_NULL;
        ALint filter = is_on ? take_filter(&source->sends[i]) : AL_FILTER_NULL;
        alSource3i(source->source_id, AL_AUXILIARY_SEND_FILTER, slot, i, filter);
    }
}

void SoundSourceSetAudioFilter(SoundSource *source, AudioFilter *filter) {
    source->direct_filter.filter = filter;
    send_direct_filter(source);
}

bool SoundSourceSetEffectSlotAudioFilter(SoundSource *source, uint8_t slot, AudioFilter *filter) {
    if (slot >= kEffectSlotCount) return false;
    source->sends[slot].filter = filter;
    connect_sends(source);
    return true;
}

void SoundSourceSetEffectSlotMask(SoundSource *source, uint32_t mask) {
    source->effectslot_mask = mask;
    connect_sends(source);
}

static bool has_changed(const AttachedFilter &attached) {
    const AudioFilter *filter = attached.filter;
    return attached.revision != (filter ? filter->revision : 0);
}

void SoundSourceSync(SoundSource *source) {
    ProfilerZone zone("SoundSourceSync");
    if (has_changed(source->direct_filter)) send_direct_filter(source);
    bool is_connected = source->sends_revision == sfx->sends_revision;
    bool is_sending = source->effectslot_mask;
    if (!is_connected || (is_sending && std::ranges::any_of(source->sends, has_changed))) {
        connect_sends(source);
    }
}

void SoundPlaceHidden(Object *object) {
    if (!(object->flags & kObjectVisible)) ObjectSetModel(object, ObjectFindPlace(*object));
}

vec3 SoundGetDirection(const Object &object) { return VecNormalizeFast(-Vec4ToVec3(object.model_matrix.r2)); }

static bool hangs_on_free_body(const Object *object) {
    while (object && !(object->physicobject && PhysicObjectIsFree(object->physicobject)))
        object = object->root;
    return object;
}

vec3 SoundGetVelocity(const Object &object, vec3 position, float seconds) {
    if (object.physicobject) return PhysicObjectGetVelocity(object.physicobject);
    if (position == vec3()) return {};
    // Bodies move after the objects, so that these have come as far as the frame before was long.
    if (hangs_on_free_body(object.root)) seconds = sfx->last_delta;
    vec3 velocity = (mat4_get_loc(object.model_matrix) - position) / seconds;
    float limit = sfx->soundsettings.speed_of_sound; // what is faster has been put elsewhere
    return VecSquaredLength(velocity) < limit * limit ? velocity : vec3();
}

void SoundSourceSendPlace(SoundSource *source) {
    int speaker_type = source->object->data.subkind;
    if (speaker_type == kAmbient) return;
    vec3 place = mat4_get_loc(source->object->model_matrix);
    send_vector(*source, AL_POSITION, place);
    if (speaker_type == kDirectional) {
        return send_vector(*source, AL_DIRECTION, SoundGetDirection(*source->object));
    }
    if (source->flags & kSoundAutoVelocity) {
        float seconds = app_run.stats.delta_time;
        SoundSourceSetVelocity(source, SoundGetVelocity(*source->object, source->last_position, seconds));
        source->last_position = place;
    }
}

void SoundSourceLeaveGroup(SoundSource *source) {
    if (source->group) SoundGroupRemoveSoundSource(source->group, source);
}

void SoundSourceUpdateBounds(SoundSource *source, Object *object) {
    if (object->data.subkind == kAmbient) return ObjectSetScaleBox(object);
    float reach = std::max(source->parameters.reference_distance, source->parameters.max_distance);
    ObjectSetRange(object, {reach, reach, reach}, {});
}
