#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kSoundBuffer[] = {
    reference("asset", &SoundBuffer::asset),         view("info", &SoundBuffer::info, kReadOnly),
    view("stream", &SoundBuffer::stream, kReadOnly), count("sample_count", &SoundBuffer::waveform),
    method("BuildInfo", SoundBufferBuildInfo),       method("BuildWaveform", SoundBufferBuildWaveform),
    method("GetSample", SoundBufferGetSample),
};

static const ScriptMember kSoundBufferInfo[] = {
    number("channels", &SoundBufferInfo::channels, kReadOnly),
    number("rate", &SoundBufferInfo::rate, kReadOnly),
    number("total_time", &SoundBufferInfo::total_time, kReadOnly),
};

static const ScriptMember kSample[] = {
    number("left", &Sample::left, kReadOnly),
    number("right", &Sample::right, kReadOnly),
};

static const ScriptClass kClasses[] = {
    script_class<SoundBuffer>("SoundBuffer", kSoundBuffer, kZeroIsFalse),
    script_class<SoundBufferInfo>("SoundBufferInfo", kSoundBufferInfo),
    script_class<Sample>("Sample", kSample),
};

static const ScriptMember kFunctions[] = {
    method("New", SoundBufferNew),
    method("SetData",
           [](SoundBuffer *buffer, std::string_view bytes, uint32_t size) {
               if (buffer) SoundBufferSetData(buffer, bytes.substr(0, size));
           }),
};

extern const ScriptModule kSoundBufferModule = {
    .name = "SoundBuffer", .classes = kClasses, .functions = kFunctions};
