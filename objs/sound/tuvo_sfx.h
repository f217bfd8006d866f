// The audio layer: the device, its settings and the sounds that play.
//
// Where there is no device to open, a loopback device takes its place: each sound pass mixes what the frame
// would have been heard as. So sounds end, loop and lose their voices on every machine.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/sound/tuvo_effectslot.h"
#include "objs/sound/tuvo_openal.h"

#include <span>
#include <vector>

struct SoundSource;

// What the device is opened with.
struct SfxConfig {
    uint32_t frequency = 44100; // Hz, from 8000 to 192000
    uint32_t stereo_sources = 1;
    uint32_t auxiliary_sends = 4; // of each source
    bool hrtf = true;

    bool operator==(const SfxConfig &) const = default;
};

enum DistanceModel : int32_t {
    kNoDistanceAttenuation,
    kInverseDistance,
    kInverseDistanceClamped,
    kLinearDistance,
    kLinearDistanceClamped,
    kExponentDistance,
    kExponentDistanceClamped,
    kInverseExponentDistance, // this and the following are for energy fields only
    kInverseExponentDistanceClamped,
    kDefaultAttenuation,
    kCustomCurve,
};

// OpenAL's name of it; it refuses those for energy fields.
inline ALenum sfx_distance_model(int32_t model) {
    return model ? ALenum(uint32_t(AL_DISTANCE_MODEL) + uint32_t(model)) : AL_NONE;
}

struct SfxSettings {
    int32_t distance_model = kInverseDistanceClamped;
    bool source_model = false; // each source has a model of its own
    float speed_of_sound = 343.3f;
    float doppler_factor = 1;
    float doppler_velocity = 1;
};

struct _Sfx {
    char device_specifier[128] = "";
    char capture_device_specifier[128] = "";
    ALCdevice *device = nullptr;
    ALCcontext *context = nullptr;
    bool is_loopback = false;
    bool is_lost = false; // it was there when the game began
    SfxConfig soundconfig;
    SfxSettings soundsettings;

    uint32_t buffer_count = 0, source_count = 0; // OpenAL's
    int32_t mono_sources = 0;                    // voices that OpenAL mixes
    List<SoundSource, uint16_t> mono_list;       // what plays, with a voice or without
    List<SoundSource, uint16_t> stereo_list;     // likewise; each has a voice
    List<SoundSource, uint16_t> waiting_list;    // what will play once it is there and has a place

    uint32_t effectslot_mask = 15; // a bit for each slot that is enabled
    SfxEffectSlot effect_slots[kEffectSlotCount];
    uint32_t sends_revision = 1; // raised when sources have to connect to the slots again

    std::vector<int16_t> heard; // the latest pass, left and right in turn; the loopback device's only
    double unheard = 0;         // the part of a sample that is left of its frame
    float last_delta = 0;       // seconds of the frame that the latest pass was for
};

// Before SfxInit and after SfxExit it has no device, and nothing is heard.
extern _Sfx *const sfx;

// Again for another configuration: what plays goes on, the settings and the effect slots start anew.
void SfxInit(const SfxConfig &config = {});
void SfxExit();
bool SfxIsConnected(); // false for good once the device is gone, as headphones that were pulled out
void SfxSendSettings();
float SfxLimitUnit(float meters); // to the longest one in which sound is no faster than in air

void SfxGenBuffers(uint32_t count, uint32_t *names);
void SfxDeleteBuffers(uint32_t count, const uint32_t *names);
void SfxGenSources(uint32_t count, uint32_t *names);
void SfxDeleteSources(uint32_t count, const uint32_t *names);
void SfxBufferData(uint32_t buffer, std::span<const int16_t> samples, int channels, int rate);

void SfxRender(float seconds); // mixes into what is heard; for a loopback device only

void SfxWriteLua(LuaText *text);
