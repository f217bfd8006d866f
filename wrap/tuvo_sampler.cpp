#include "objs/texture/tuvo_sampler.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kSampler[] = {
    property("asset", SamplerGetAsset),
    number("target", &Sampler::target, kReadOnly),
    number("texture_id", &Sampler::texture_id, kReadOnly),
    number("internal_format", &Sampler::internal_format, kReadOnly),
    number("format", &Sampler::format, kReadOnly),
    number("type", &Sampler::type, kReadOnly),
    number("wrap_r", &Sampler::wrap_r).expects("WrapMode").saved(),
    number("wrap_s", &Sampler::wrap_s).expects("WrapMode").saved(),
    number("wrap_t", &Sampler::wrap_t).expects("WrapMode").saved(),
    number("filter_min", &Sampler::filter_min).expects("Filter").saved(),
    number("filter_mag", &Sampler::filter_mag).expects("Filter").saved(),
    number("base_level", &Sampler::base_level).saved(),
    number("max_level", &Sampler::max_level).saved(),
    number("mip_level", &Sampler::mip_level),
    number("anisotropy", &Sampler::anisotropy).saved(),
    method("Update", SamplerUpdate),
    method("Reload", SamplerReload),
};

static const ScriptClass kClasses[] = {script_class<Sampler>("Sampler", kSampler)};

static const ScriptGroup kGroups[] = {
    {"_kFilter", "Filter", kScriptConstants<kFilter>},
    {"_kWrapMode", "WrapMode", kScriptConstants<kWrapMode>},
};

extern const ScriptModule kSamplerModule = {.name = "Sampler", .classes = kClasses, .groups = kGroups};
