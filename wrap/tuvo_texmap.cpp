#include "objs/texture/tuvo_texmap.h"
#include "objs/bind/tuvo_bind.h"

// A member of the layout: once a script has set it, the pixels no longer fit.
static ScriptMember layout(ScriptMember row) {
    using Write = decltype(row.write);
    row.setter = reinterpret_cast<void (*)()>(row.write);
    row.write = [](const ScriptAccessCall &call, int value_index) {
        if (!reinterpret_cast<Write>(call.row->setter)(call, value_index)) return false;
        static_cast<Texmap *>(call.record)->options |= kTexmapLayoutChanged;
        return true;
    };
    row.number_type = ScriptNumber::kNone;
    return row;
}

template <class Channel> static std::span<Channel> TexmapGetArray(Texmap *texmap) {
    int32_t format = std::is_same_v<Channel, float> ? fFloat : 0;
    TexmapNeedPixels(*texmap);
    std::span<Channel> channels = TexmapGetLayer<Channel>(*texmap);
    if ((texmap->options & (fFloat | f16bits)) != format || channels.empty()) {
        ScriptRaise("Invalid source array.");
    }
    return channels;
}

static const ScriptMember kTexmap[] = {
    layout(number("width", &Texmap::width)).saved(),
    layout(number("height", &Texmap::height)).saved(),
    layout(number("depth", &Texmap::depth)).saved(),
    layout(number("byte", &Texmap::byte)).saved(),
    layout(number("samples", &Texmap::samples)).saved(),
    layout(flags("options", &Texmap::options)).saved_without(fNoClear | kTexmapLayoutChanged),
    property("byte_array", TexmapGetArray<uint8_t>),
    property("float_array", TexmapGetArray<float>),
    method("To16Bits", TexmapTo16Bits),
    method("Generate", TexmapGenerate),
    method("Resize", TexmapResize),
    method("GetByteSize", TexmapGetPixelSize),
    method("SetByte", TexmapSetByte),
    method("SetFloat", TexmapSetFloat),
    method("GetByte", TexmapGetByte),
    method("GetFloat", TexmapGetFloat),
    method("GetMemUsage", TexmapGetMemUsage),
    method("Clear", TexmapClear),
    method("SavePNG", TexmapSavePNG),
    method("SaveTGA", TexmapSaveTGA),
    method("SaveBMP", TexmapSaveBMP),
    method("SaveHDR", TexmapSaveHDR),
    method("SaveKTX",
           [](Texmap *texmap, Texmap *, const char *path) { return TexmapSaveKTX(*texmap, path); }),
};

static const ScriptClass kClasses[] = {script_class<Texmap>("Texmap", kTexmap)};

static const ScriptConstant kTexmapOptions[] = {
    {"fLuminanceToAlpha", fLuminanceToAlpha},
    {"f16bits", f16bits},
    {"fUse5551", fUse5551},
    {"fFloat", fFloat},
    {"fNoClear", fNoClear},
    {"fNoSave", fNoSave},
    {"fNoOverride", fNoOverride},
    {"fMultiSample", fMultiSample},
    {"fArray", fArray},
};

static const ScriptGroup kGroups[] = {{"_fTexmapOptions", "TexmapOptions", kTexmapOptions}};

static const ScriptMember kFunctions[] = {
    method("SetData",
           [](Texmap *texmap, std::string_view bytes, uint32_t size) {
               if (texmap) TexmapSetData(texmap, bytes.substr(0, size));
           }),
};

extern const ScriptModule kTexmapModule = {
    .name = "Texmap", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
