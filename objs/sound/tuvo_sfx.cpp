#include "objs/sound/tuvo_sfx.h"

#include "objs/base/tuvo_log.h"
#include "objs/bind/tuvo_bind.h"

#include <algorithm>
#include <limits>

static _Sfx layer;
_Sfx *const sfx = &layer;

// OpenAL makes no more sources than it is asked for, and every sound object has one. Those that don't play
// cost nothing.
static constexpr ALCint kMostSources = 65000;

// OpenAL takes any number, and mixes for as long or as much as the machine can't.
static ALCint limit_frequency(uint32_t frequency) {
    static constexpr uint32_t kLowest = 8000, kHighest = 192000;
    uint32_t limited = std::clamp(frequency, kLowest, kHighest);
    if (limited != frequency) {
        LogPrint("Sounds are mixed at %u to %u Hz: App.soundconfig.frequency is %u and counts as %u.\n",
                 kLowest, kHighest, frequency, limited);
    }
    return ALCint(limited);
}

static std::vector<ALCint> get_attributes(const SfxConfig &config) {
    bool has_hrtf = config.frequency == 44100 || config.frequency == 48000; // there are tables for these two
    std::vector<ALCint> attributes = {
        ALC_FREQUENCY,
        limit_frequency(config.frequency),
        ALC_MONO_SOURCES,
        kMostSources,
        ALC_STEREO_SOURCES,
        ALCint(config.stereo_sources),
        ALC_MAX_AUXILIARY_SENDS,
        ALCint(config.auxiliary_sends),
        ALC_HRTF_SOFT,
        config.hrtf && has_hrtf,
        ALC_HRTF_ID_SOFT,
        config.frequency != 44100,
        ALC_SYNC,
        ALC_TRUE,
    };
    if (sfx->is_loopback) {
        attributes.insert(attributes.end(),
                          {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT});
    }
    attributes.push_back(0);
    return attributes;
}

static ALCint get_integer(ALCenum what) {
    ALCint value = 0;
    alcGetIntegerv(sfx->device, what, 1, &value);
    return value;
}

static const char *get_flag(ALCenum what) { return get_integer(what) ? "AL_TRUE" : "AL_FALSE"; }
static const char *or_empty(const char *text) { return text ? text : ""; }
static const char *get_text(ALCenum what) { return or_empty(alcGetString(sfx->device, what)); }

static void report() {
    LogPrint("ALC_VERSION: %d.%d\n", get_integer(ALC_MAJOR_VERSION), get_integer(ALC_MINOR_VERSION));
    LogPrint("ALC_DEVICE_SPECIFIER: %s\n", sfx->device_specifier);
    LogPrint("ALC_CAPTURE_DEVICE_SPECIFIER: %s\n", sfx->capture_device_specifier);
    LogPrint("ALC_FREQUENCY: %dhz\n", get_integer(ALC_FREQUENCY));
    LogPrint("ALC_REFRESH: %dhz\n", get_integer(ALC_REFRESH));
    LogPrint("ALC_SYNC: %s\n", get_flag(ALC_SYNC));
    LogPrint("ALC_MONO_SOURCES: %d\n", sfx->mono_sources);
    LogPrint("ALC_STEREO_SOURCES: %d\n", get_integer(ALC_STEREO_SOURCES));
    LogPrint("ALC_MAX_AUXILIARY_SENDS: %d\n", get_integer(ALC_MAX_AUXILIARY_SENDS));
    LogPrint("ALC_HRTF_SOFT: %s\n", get_flag(ALC_HRTF_SOFT));
    LogPrint("ALC_HRTF_STATUS_SOFT: %d\n", get_integer(ALC_HRTF_STATUS_SOFT));
    LogPrint("ALC_EXTENSIONS: %s\n\n", get_text(ALC_EXTENSIONS));
    LogPrint("ALC_EFX_RENDERER: ALC_EXT_EFX\n");
    LogPrint("ALC_EFX_VERSION: %d.%d\n\n", get_integer(ALC_EFX_MAJOR_VERSION),
             get_integer(ALC_EFX_MINOR_VERSION));
    LogPrint("AL_RENDERER: %s\n", or_empty(alGetString(AL_RENDERER)));
    LogPrint("AL_VERSION: %s\n", or_empty(alGetString(AL_VERSION)));
    LogPrint("AL_EXTENSIONS: %s\n\n", or_empty(alGetString(AL_EXTENSIONS)));
}

static void close_device() {
    if (!sfx->device) return;
    alcMakeContextCurrent(nullptr);
    if (sfx->context) alcDestroyContext(sfx->context);
    alcCloseDevice(sfx->device);
    sfx->context = nullptr;
    sfx->device = nullptr;
}

// Scripts may end the process at any time, of which OpenAL would complain.
static const struct LastCall {
    ~LastCall() { close_device(); }
} last_call;

static bool use_device(ALCdevice *device, bool is_loopback, const SfxConfig &config) {
    sfx->device = device;
    sfx->is_loopback = is_loopback;
    sfx->mono_sources = get_integer(ALC_MONO_SOURCES); // it will only repeat what it is asked for
    if (device) sfx->context = alcCreateContext(device, get_attributes(config).data());
    if (!sfx->context) close_device();
    return sfx->context;
}

bool SfxIsConnected() {
    if (!sfx->is_lost && !get_integer(ALC_CONNECTED)) {
        sfx->is_lost = true;
        LogPrint(
            "The sound device is gone: all goes on, but nothing is heard until the game is started again.\n");
    }
    return !sfx->is_lost;
}

static void open_device(const SfxConfig &config) {
    sfx->is_lost = false;
    if (!use_device(alcOpenDevice(nullptr), false, config)) {
        use_device(alcLoopbackOpenDeviceSOFT(nullptr), true, config);
        LogPrint("There is no sound device to play on: all goes on, but nothing is heard.\n");
    }
    alcMakeContextCurrent(sfx->context);
    utils_copy_text(sfx->device_specifier, get_text(ALC_DEVICE_SPECIFIER));
    utils_copy_text(sfx->capture_device_specifier, get_text(ALC_CAPTURE_DEVICE_SPECIFIER));
    sfx_open_slots();
}

void SfxInit(const SfxConfig &config) {
    if (!sfx->device) {
        open_device(config);
    } else {
        alcResetDeviceSOFT(sfx->device, get_attributes(config).data());
        ++sfx->sends_revision;
        LvmInvalidate(&sfx->soundconfig);
        LvmInvalidate(&sfx->soundsettings);
    }
    sfx->soundconfig = config;
    sfx->soundsettings = {};
    SfxSendSettings();
    sfx_reset_slots();
    report();
}

void SfxExit() {
    if (!sfx->device) return;
    sfx_close_slots();
    close_device();
    LvmInvalidate(sfx);
}

// OpenAL's reverb takes the speed of sound for metres a second and ends the process when that is far too
// fast, as it is in worlds of centimetres. Doppler's shift stays the same when less of all speeds counts.
static constexpr double kFastest = 343.3;
static double get_speed(const SfxSettings &settings) {
    return double(settings.speed_of_sound) * settings.doppler_velocity;
}
// For a number that it refuses OpenAL keeps the one before, which may be too fast: the usual one counts then.
static SfxSettings get_settings() {
    static constexpr float kMost = std::numeric_limits<float>::max(); // also for what is infinite
    SfxSettings settings = sfx->soundsettings, usual;
    float &speed = settings.speed_of_sound, &velocity = settings.doppler_velocity;
    speed = speed > 0 ? std::min(speed, kMost) : usual.speed_of_sound;
    velocity = velocity >= 0 ? std::min(velocity, kMost) : usual.doppler_velocity;
    return settings;
}
static double doppler_scale(const SfxSettings &settings) {
    return std::min(kFastest / get_speed(settings), 1.0);
}

float SfxLimitUnit(float meters) {
    double speed = std::min(get_speed(get_settings()), kFastest);
    return speed * meters > kFastest ? float(kFastest / speed) : meters;
}

void SfxSendSettings() {
    SfxSettings settings = get_settings();
    double scale = doppler_scale(settings);
    // All count at once. The listener's unit was for the speed before, and its next update sends it anew.
    alcSuspendContext(sfx->context);
    alListenerf(AL_METERS_PER_UNIT, 1);
    ProfilerCall("SfxSetDistanceModel", alDistanceModel, sfx_distance_model(settings.distance_model));
    (settings.source_model ? alEnable : alDisable)(AL_SOURCE_DISTANCE_MODEL);
    ProfilerCall("SfxSetSpeedOfSound", alSpeedOfSound, float(settings.speed_of_sound * scale));
    ProfilerCall("SfxSetDopplerFactor", alDopplerFactor, float(settings.doppler_factor * scale));
    ProfilerCall("SfxSetDopplerVelocity", alDopplerVelocity, settings.doppler_velocity);
    alcProcessContext(sfx->context);
}

void SfxGenBuffers(uint32_t count, uint32_t *names) {
    ProfilerCall("SfxGenBuffers", alGenBuffers, ALsizei(count), names);
    sfx->buffer_count += count;
}

void SfxDeleteBuffers(uint32_t count, const uint32_t *names) {
    ProfilerCall("SfxDeleteBuffers", alDeleteBuffers, ALsizei(count), names);
    sfx->buffer_count -= count;
}

void SfxGenSources(uint32_t count, uint32_t *names) {
    ProfilerCall("SfxGenSources", alGenSources, ALsizei(count), names);
    sfx->source_count += count;
}

void SfxDeleteSources(uint32_t count, const uint32_t *names) {
    ProfilerCall("SfxDeleteSources", alDeleteSources, ALsizei(count), names);
    sfx->source_count -= count;
}

void SfxBufferData(uint32_t buffer, std::span<const int16_t> samples, int channels, int rate) {
    ProfilerZone zone("SfxBufferData");
    ALenum format = channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16;
    alBufferData(buffer, format, samples.data(), ALsizei(samples.size_bytes()), rate);
    ProfilerCount(kCountSoundStream, uint32_t(samples.size_bytes()));
}

void SfxRender(float seconds) {
    // After a long halt, as in a debugger, nobody has to hear all of it.
    static constexpr double kMostSeconds = 5;
    if (!sfx->is_loopback) return;
    sfx->unheard += std::clamp(double(seconds), 0.0, kMostSeconds) * get_integer(ALC_FREQUENCY);
    size_t count = size_t(sfx->unheard) / 4 * 4; // OpenAL's reverb needs whole fours while it changes
    sfx->unheard -= double(count);
    sfx->heard.resize(count * 2);
    alcRenderSamplesSOFT(sfx->device, sfx->heard.data(), ALCsizei(count));
}

void SfxWriteLua(LuaText *text) {
    LuaTextLocal(text, "cfg", "Sfx.soundsettings");
    ScriptSave(text, "cfg", &sfx->soundsettings);
    SfxWriteEffects(text);
}
