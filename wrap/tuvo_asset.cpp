#include "objs/base/tuvo_asset.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_assetfile.h"

template <class Record> static ScriptMember loaded(const char *name) {
    return property(name, AssetGetRecord<Record>);
}

static const ScriptMember kAssetData[] = {
    number("type", &AssetData::type, kReadOnly),
    loaded<Scene>("scene"),
    loaded<Texture>("texture"),
    loaded<Cubemap>("cubemap"),
    loaded<Material>("material"),
    loaded<PhysicMaterial>("physicmaterial"),
    loaded<SoundBuffer>("soundbuffer"),
    loaded<VideoBuffer>("videobuffer"),
    loaded<Mesh>("mesh"),
    loaded<Skeleton>("skeleton"),
    loaded<Script>("script"),
    loaded<Shader>("shader"),
    loaded<Track>("track"),
    loaded<Entity>("entity"),
    loaded<Fracture>("fracture"),
    loaded<ParticleNetwork>("particlenetwork"),
    loaded<Path>("path"),
    loaded<AudioEffect>("audioeffect"),
    loaded<AudioFilter>("audiofilter"),
    loaded<Armature>("armature"),
    loaded<Controller>("controller"),
};

static const char *AssetGetName(Asset *asset) { return asset->name; }

static const ScriptMember kAsset[] = {
    number("uid", &Asset::uid, kReadOnly),
    number("links", &Asset::links, kReadOnly),
    property(
        "data", +[](Asset *asset) -> AssetData * { return asset; }),
    number("flags", &Asset::flags, kReadOnly),
    property("name", "char *", AssetGetName, AssetRename),
};

static const ScriptClass kClasses[] = {
    script_class<Asset>("Asset", kAsset),
    script_class<AssetData>("AssetData", kAssetData),
};

// "kScene" and so on, in the order of the kinds.
static std::span<const ScriptConstant> asset_types() {
    static std::string names[kAssetKindCount];
    static ScriptConstant constants[kAssetKindCount];
    for (int i = 0; i < kAssetKindCount; ++i) {
        names[i] = std::string("k") + asset_kinds[i].name;
        constants[i] = {names[i].c_str(), int32_t(asset_kinds[i].type)};
    }
    return constants;
}

static const ScriptConstant kMiscType[] = {
    {"kApplication", AssetTag(".app")},
    {"kAction", AssetTag(".act")},
    {"kChannel", AssetTag(".cha")},
    {"kSequence", AssetTag(".sqe")},
};

static const ScriptGroup kGroups[] = {
    {"_kAssetType", "AssetType", asset_types()},
    {"_kMiscType", "MiscType", kMiscType},
};

static const ScriptMember kFunctions[] = {
    method("Save", [](Asset *asset) { AssetSave(asset); }).expects("Asset const *"),
    method("Duplicate", AssetDuplicate),
};

extern const ScriptModule kAssetModule = {
    .name = "Asset", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
