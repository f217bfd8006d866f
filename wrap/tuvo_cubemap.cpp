#include "objs/texture/tuvo_cubemap.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kCubemap[] = {
    reference("asset", &Cubemap::asset),
    number("usage", &Cubemap::usage, kReadOnly),
    view("sampler", &Cubemap::sampler, kReadOnly),
    number("options", &Cubemap::options),
    number("byte", &Cubemap::byte),
    method("SetFace", CubemapSetFace).expects("FaceType const,"),
    method("GetFace", CubemapGetFace).expects("FaceType const"),
    method("Update", CubemapUpdate).expects("bool"),
    method("Generate", CubemapGenerate),
};

static const ScriptClass kClasses[] = {script_class<Cubemap>("Cubemap", kCubemap, kConstArguments)};

static const ScriptMember kFunctions[] = {method("New", CubemapNew).expects(",UsageType const")};

extern const ScriptModule kCubemapModule = {.name = "Cubemap", .classes = kClasses, .functions = kFunctions};
