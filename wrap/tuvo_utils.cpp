#include "objs/base/tuvo_utils.h"
#include "objs/app/tuvo_app.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/texture/tuvo_mipmap.h"
#include "objs/texture/tuvo_texture.h"

struct _Utils {};

// Scripts can hold the time and pass it on.
struct MicroTime {
    uint32_t microseconds;
};

static uint16_t get_next_power(uint16_t value) {
    return UtilsGetNextPowerOf2(value, uint32_t(gfx->config.max_texture_size));
}

static uint16_t get_nearest_power(uint16_t value) {
    return UtilsGetNearestPowerOf2(value, uint32_t(gfx->config.max_texture_size));
}

static uint64_t get_mipmap_memory(const Texture *texture) {
    if (!texture) return 0;
    const Texmap &texmap = texture->texmap;
    return UtilsGetMipmapMemUsage({
        .width = texmap.width,
        .height = texmap.height,
        .depth = texmap.depth,
        .texel_size = TexmapGetPixelSize(texmap),
        .kind = texmap.byte,
        .format = texture->sampler.internal_format,
        .is_float32 = (texmap.options & fFloat) != 0,
        .is_16_bit = (texmap.options & f16bits) != 0,
        .level_count = uint32_t(texture->sampler.mip_level),
        .file_size = texmap.pixels.size,
    });
}

static std::string_view to_text(const char *text) { return text ? text : ""; }

static const ScriptMember kUtils[] = {
    method("IsPowerOf2", UtilsIsPowerOf2),
    method("GetNextPowerOf2", get_next_power),
    method("GetNearestPowerOf2", get_nearest_power),
    method("GetMipmapMemUsage", get_mipmap_memory),
    method("GetMipmapCount", UtilsGetMipmapCount).expects(",,unsigned char const"),
    method("CpuSleep", [](uint32_t milliseconds) { UtilsCpuSleep(milliseconds * 1000); }),
    method("GetMilliTime", utils_milliseconds),
    method("GetMicroTime", [] { return MicroTime{utils_microseconds()}; }),
    method("IsDir", UtilsIsDir),
    method("IsFile", UtilsIsFile),
    method("MakeDir", UtilsMakeDir),
    method("Hash", [](const char *text) { return UtilsHash(to_text(text)); }),
    method("Crc32", [](const char *text) { return UtilsCrc32(to_text(text)); }),
    method("GetUID", UtilsNewUid),
    method("FileCopy", UtilsFileCopy),
    method("GetUser", UtilsGetUser),
    method("GetHome", [] { return UtilsGetHome(AppGetPath()); }),
    method("GetExtern", [] { return UtilsGetExtern(PackageIsOpen(lib->package) ? lib->root : ""); }),
    method("BinaryToHeader", UtilsBinaryToHeader),
    method("GetCurrentMemory", UtilsGetCurrentMemory),
    method("GetMemoryPeak", UtilsGetMemoryPeak),
    method("PrintLegal", UtilsPrintLegal),
};

static const ScriptClass kClasses[] = {
    script_class<_Utils>("_Utils", kUtils, kSingleton),
    script_class<MicroTime>("unsigned long", {}, kHeldOnly),
};

static const ScriptVariable kVariables[] = {companion<_Utils>("Utils")};

extern const ScriptModule kUtilsModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
