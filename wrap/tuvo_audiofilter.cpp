#include "objs/sound/tuvo_audiofilter.h"
#include "objs/bind/tuvo_bind.h"

template <auto Field> static ScriptMember gain(const char *name) {
    return property(
        name, "float", at(&AudioFilter::gains, Field), +[](AudioFilter *filter, float value) {
            FilterGains gains = filter->gains;
            gains.*Field = value;
            AudioFilterSetGains(filter, gains);
        });
}

static const ScriptMember kAudioFilter[] = {
    reference("asset", &AudioFilter::asset),
    gain<&FilterGains::gain>("gain").saved(),
    gain<&FilterGains::gain_lf>("gain_lf").saved(
        +[](const AudioFilter *filter) { return filter->type != kLowPass; }),
    gain<&FilterGains::gain_hf>("gain_hf").saved(
        +[](const AudioFilter *filter) { return filter->type != kHighPass; }),
};

static const ScriptClass kClasses[] = {script_class<AudioFilter>("AudioFilter", kAudioFilter, kZeroIsFalse)};

static const ScriptConstant kFilterType[] = {
    {"kLowPass", kLowPass},
    {"kHighPass", kHighPass},
    {"kBandPass", kBandPass},
};
static const ScriptGroup kGroups[] = {{"_kFilterType", "FilterType", kFilterType}};
static const ScriptMember kFunctions[] = {method("New", AudioFilterNew).expects(",FilterType const")};

extern const ScriptModule kAudioFilterModule = {
    .name = "AudioFilter", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
