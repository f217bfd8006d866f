#include "objs/camera/tuvo_probe.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kCapture[] = {
    number("enabled", &Capture::enabled, kReadOnly),
    number("fps", &Capture::fps, kReadOnly),
    number("sync_time", &Capture::sync_time, kReadOnly),
    copy("view_matrix", &Capture::view_matrix, kReadOnly),
    copy("projector_matrix", &Capture::projector_matrix, kReadOnly),
};

static Sampler *get_sampler(const Probe *probe) {
    return probe->texture ? &probe->texture->sampler : probe->cubemap ? &probe->cubemap->sampler : nullptr;
}

static int get_type(const Probe *probe) { return probe->object->data.subkind; }

static const ScriptMember kProbe[] = {
    method("SetDynamic", ProbeSetDynamic),
    method("SetTexture", ProbeSetTexture),
    method("SetCubemap", ProbeSetCubemap),
    method("SetCapture", ProbeSetCapture).expects("FaceType const,,"),
    method("GetCapture", ProbeGetCapture).expects("FaceType const"),
    reference("object", &Probe::object),
    property("sampler", get_sampler),
    reference("camera", &Probe::camera),
    number("lens_type", &Probe::lens_type).expects("LensType"),
    property("probe_type", "ProbeType", get_type, ProbeSetProbeType),
    flags("flags", &Probe::flags),
    flags("renderlayer_mask", &Probe::renderlayer_mask),
};

static const ScriptClass kClasses[] = {
    script_class<Capture>("Capture", kCapture),
    script_class<Probe>("Probe", kProbe),
};

static const ScriptConstant kProbeType[] = {{"kEnvironment", kEnvironment}, {"kPlanar", kPlanar}};
static const ScriptGroup kGroups[] = {{"_kProbeType", "ProbeType", kProbeType}};

extern const ScriptModule kProbeModule = {.name = "Probe", .classes = kClasses, .groups = kGroups};
