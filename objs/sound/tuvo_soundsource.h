// The kind of object that is heard: a sound, where it stands and how it carries.
//
// Each has an OpenAL source of its own, but only as many as OpenAL has voices are heard. What plays is listed
// by the audio layer, whose pass hands out the voices in every frame; see tuvo_soundpass.cpp. The speaker
// type is the object's subkind.
#pragma once

#include "objs/base/tuvo_run.h"
#include "objs/object/tuvo_object.h"
#include "objs/sound/tuvo_audiofilter.h"
#include "objs/sound/tuvo_sfx.h"
#include "objs/sound/tuvo_soundgroup.h"

struct SoundBuffer;
struct SoundStream;

enum SpeakerType : int32_t {
    kAmbient,     // heard everywhere alike
    kPositional,  // from where the object stands
    kDirectional, // likewise, and along its -Z axis
};

enum SoundSourceFlag : uint32_t {
    kSoundAutoPlay = 0x1, // once it has a sound, and when the App starts
    kSoundAutoLoop = 0x2,
    kSoundAutoVelocity = 0x4, // follows from how the object moves
    kSoundAutoDelete = 0x8,   // its object leaves the scene with the end of the sound
    kSoundRandomWarmstart = 0x10,
    kSoundInPreset = 0x20,   // audio presets take it in,
    kSoundFullPreset = 0x40, // with all its parameters
};

// In the order in which audio presets store them.
struct SourceParameters {
    float pitch = 1;
    float gain = 1;
    float air_absorption = 0;
    float min_gain = 0;
    float max_gain = 1;
    float rolloff_factor = 1;
    float room_rolloff_factor = 0;
    float max_distance = 1;
    float reference_distance = 0.1f;
    float cone_outer_gain = 0;
    float cone_outer_gain_hf = 1;
    float cone_inner_angle = 360; // in degrees
    float cone_outer_angle = 360;
};

struct SourceParameter {
    const char *name;
    float SourceParameters::*field;
    ALenum al;
    int32_t least_type; // the first speaker type that it means something to,
    float neutral;      // and what OpenAL gets for those before
};

inline constexpr SourceParameter kSourceParameters[] = {
    {"pitch", &SourceParameters::pitch, AL_PITCH, kAmbient},
    {"gain", &SourceParameters::gain, AL_GAIN, kAmbient},
    {"air_absorption", &SourceParameters::air_absorption, AL_AIR_ABSORPTION_FACTOR, kAmbient},
    {"min_gain", &SourceParameters::min_gain, AL_MIN_GAIN, kPositional, 0},
    {"max_gain", &SourceParameters::max_gain, AL_MAX_GAIN, kPositional, 1},
    {"rolloff_factor", &SourceParameters::rolloff_factor, AL_ROLLOFF_FACTOR, kPositional, 0},
    {"room_rolloff_factor", &SourceParameters::room_rolloff_factor, AL_ROOM_ROLLOFF_FACTOR, kAmbient},
    {"max_distance", &SourceParameters::max_distance, AL_MAX_DISTANCE, kPositional, 1},
    {"reference_distance", &SourceParameters::reference_distance, AL_REFERENCE_DISTANCE, kPositional, 1},
    {"cone_outer_gain", &SourceParameters::cone_outer_gain, AL_CONE_OUTER_GAIN, kDirectional, 0},
    {"cone_outer_gain_hf", &SourceParameters::cone_outer_gain_hf, AL_CONE_OUTER_GAINHF, kDirectional, 1},
    {"cone_inner_angle", &SourceParameters::cone_inner_angle, AL_CONE_INNER_ANGLE, kDirectional, 360},
    {"cone_outer_angle", &SourceParameters::cone_outer_angle, AL_CONE_OUTER_ANGLE, kDirectional, 360},
};

// A filter and the revision of it that OpenAL has.
struct AttachedFilter {
    AssetUse<AudioFilter> filter;
    uint32_t revision = 0;
};

enum SoundVoice : uint8_t {
    kSoundWaits,  // for the next sound pass
    kSoundHeard,  // OpenAL plays it
    kSoundVirtual // it goes on unheard: others have the voices
};

// The fields that every sound pass reads come first.
struct SoundSource {
    Object *object = nullptr; // owner
    uint32_t flags = 0;
    uint8_t priority = 0; // who gets a voice first
    SoundVoice voice = kSoundWaits;
    uint16_t place = 0;                              // in the audio layer's list
    List<SoundSource, uint16_t> *playlist = nullptr; // that it is in while it plays
    float position = 0;                              // seconds into its sound, when OpenAL doesn't know
    bool must_seek = false;                          // its stream has yet to go there
    bool is_held_by_app = false;                     // until the App plays again
    AssetUse<SoundBuffer> soundbuffer;
    SourceParameters parameters;
    int32_t distance_model = kDefaultAttenuation; // what is no model of OpenAL's means the audio layer's
    float warmstart = 0;                          // seconds into the sound where playing begins
    vec3 velocity;
    vec3 last_position; // from which the velocity follows; all 0 when there is none yet
    int32_t option = kNothing;
    SoundGroup *group = nullptr;

    SoundStream *stream = nullptr; // null while it plays its sound whole
    uint32_t source_id = 0;        // OpenAL's

    uint32_t effectslot_mask = 0;           // the slots that it sends to,
    AttachedFilter sends[kEffectSlotCount]; // and what is on the way there
    uint32_t sends_revision = 0;            // the audio layer's, when they were connected
    AttachedFilter direct_filter;
};

SoundSource *SoundSourceNew(Object *object, int speaker_type);
void SoundSourceFree(SoundSource *source);
void SoundSourceSetSpeakerType(SoundSource *source, int type); // what is no speaker type gives kAmbient

// What plays is heard from the next sound pass on, and what isn't there yet once it is. False without a
// sound, or when there is no room; scripts of the object hear of it all the same.
bool SoundSourcePlay(SoundSource *source);
bool SoundSourcePause(SoundSource *source);
bool SoundSourceStop(SoundSource *source);
void SoundSourceAutoPlay(SoundSource *source); // if it is to play by itself, which waits for room
void SoundSourceBegin(SoundSource *source);    // likewise, with the next sound pass
void SoundSourcesPlayWaiting();
RunState SoundSourceGetState(const SoundSource &source); // as OpenAL has it: what waits or is virtual stands
void SoundSourceSeek(SoundSource *source, float time);
float SoundSourceGetPlaybackTime(const SoundSource &source);
float SoundSourceGetStart(const SoundSource &source); // seconds into its sound where a loop begins anew
void SoundSourceHalt(SoundSource *source);            // at the start of its sound, and nobody hears of it
void SoundSourceSendPosition(SoundSource *source);    // to OpenAL, of a sound that is played whole
void SoundSourceUpdate(SoundSource *source);          // fills its stream again
void SoundSourceRelist(SoundSource *source, List<SoundSource, uint16_t> *playlist); // null: it plays no more

void SoundSourceSetSoundBuffer(SoundSource *source, SoundBuffer *buffer);
void SoundSourceSetLoop(SoundSource *source, bool loops);
// In pieces of so many bytes. Each gives false when it has nothing to change.
bool SoundSourceEnableStreaming(SoundSource *source, uint8_t count, uint16_t size);
bool SoundSourceSetStreamingBuffers(SoundSource *source, uint8_t count, uint16_t size);
bool SoundSourceDisableStreaming(SoundSource *source);

// What is hidden is heard, and hears, all the same, and no update places it.
void SoundPlaceHidden(Object *object);
vec3 SoundGetDirection(const Object &object); // its -Z axis
// Of its body, or else since it was at the position, so many seconds ago; (0, 0, 0) when that is nowhere.
vec3 SoundGetVelocity(const Object &object, vec3 position, float seconds);
void SoundSourceSendPlace(SoundSource *source); // to OpenAL, with its velocity
void SoundSourcesUpdate(vec3 listener);         // the sound pass
// Takes in what OpenAL has stopped since the last pass. False for what doesn't play, or no more.
bool SoundSourceCatchUp(SoundSource *source);

void SoundSourceSetParameter(SoundSource *source, const SourceParameter &parameter, float value);
void SoundSourceSetParameters(SoundSource *source, const SourceParameters &values);
void SoundSourceSetGain(SoundSource *source, float gain);
void SoundSourceSendGain(SoundSource *source); // after its group's has changed
void SoundSourceSetDistanceModel(SoundSource *source, int model);
void SoundSourceSetVelocity(SoundSource *source, vec3 velocity);

void SoundSourceSetAudioFilter(SoundSource *source, AudioFilter *filter);
bool SoundSourceSetEffectSlotAudioFilter(SoundSource *source, uint8_t slot, AudioFilter *filter);
void SoundSourceSetEffectSlotMask(SoundSource *source, uint32_t mask);
// Attaches filters again that have changed. The sound pass does it for all that is heard.
void SoundSourceSync(SoundSource *source);

void SoundSourceLeaveGroup(SoundSource *source);
void SoundSourceUpdateBounds(SoundSource *source, Object *object);
