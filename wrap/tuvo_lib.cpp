#include "objs/lib/tuvo_lib.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_assetfile.h"
#include "objs/lib/tuvo_folder.h"
#include "objs/object/tuvo_scene.h"

#include <cstdio>

static bool LibUsesVrix(_Lib *) { return lib->flags & kLibUseVrix; }

// Without the database the next opening looks at the folder itself.
static void LibUseVrix(_Lib *, bool use) {
    if (use) {
        lib->flags |= kLibUseVrix;
        ++lib->revision;
    } else {
        lib->flags &= ~kLibUseVrix;
        if (!lib->root.empty() && !PackageIsOpen(lib->package)) remove(".vrix");
    }
}

static uint32_t LibGetAssetCount(AssetType type) {
    int kind = AssetKindIndex(type);
    return kind < 0 ? 0 : lib->kinds[kind].entries.count;
}

static const char *LibGetBookmark(uint8_t index) {
    return index < lib->bookmarks.count ? lib->bookmarks[index]->text : nullptr;
}

static bool enable(const List<LibListedPath, uint16_t> &list, int index, bool enabled) {
    if (index < 0 || index >= list.count) return false;
    list[index]->enabled = enabled;
    return true;
}

static Asset *get_asset(const char *key, AssetType type) {
    Asset *asset = LibFindAsset(key, type);
    if (!asset) lib_note_missing(key, {});
    return asset;
}

static Scene *get_scene(const char *key) {
    Scene *target = std::exchange(scene_object_target, nullptr);
    return target ? target : LibGetScene(key);
}

// Scripts can hold the number and pass it on.
struct LibUsage {
    uint64_t bytes;
};

static const ScriptMember kLib[] = {
    count("bookmark_count", &_Lib::bookmarks),
    count("externalfile_count", &_Lib::external_files),
    number("revision", &_Lib::revision),
    number("async_time", &_Lib::async_time),
    property("use_vrix", "bool", LibUsesVrix, LibUseVrix).saved(),
    bit<kLibPrecompile>("precompile", &_Lib::flags).saved(),
    bit<kLibReadOnly>("read_only", &_Lib::flags, kReadOnly),

    method("Clean", LibClean),
    method("Fix", LibFix),
    method("AddAsset", LibAddAsset).expects(",AssetType const"),
    method("GetAsset", get_asset).expects(",AssetType const"),
    method("GetAssetAt", LibGetAssetAt).expects("AssetType const,"),
    method("GetAssetCount", LibGetAssetCount).expects("AssetType const"),
    method("GetAssetIndex", LibGetAssetIndex),
    method("GetAssetIndexByType", LibGetAssetIndexByType).expects(",AssetType const"),
    method("RemoveAsset", LibRemoveAsset).expects(",AssetType const"),
    method("RenameDir", LibRenameDir),
    method("RemoveDir", LibRemoveDir),
    method("GetScene", get_scene),
    method("GetTexture", LibGetTexture),
    method("GetCubemap", LibGetCubemap),
    method("GetMaterial", LibGetMaterial),
    method("GetPhysicMaterial", LibGetPhysicMaterial),
    method("GetSoundBuffer", LibGetSoundBuffer),
    method("GetVideoBuffer", LibGetVideoBuffer),
    method("GetMesh", LibGetMesh),
    method("GetSkeleton", LibGetSkeleton),
    method("GetScript", LibGetScript),
    method("GetUtility", LibGetUtility),
    method("GetShader", LibGetShader),
    method("GetTrack", LibGetTrack),
    method("GetEntity", LibGetEntity),
    method("GetFracture", LibGetFracture),
    method("GetParticleNetwork", LibGetParticleNetwork),
    method("GetPath", LibGetPath),
    method("GetAudioEffect", LibGetAudioEffect),
    method("GetAudioFilter", LibGetAudioFilter),
    method("GetArmature", LibGetArmature),
    method("GetController", LibGetController),
    method("Save", LibWriteLua),
    method("AddBookmark", LibAddBookmark),
    method("GetBookmark", LibGetBookmark),
    method("RemoveBookmark", LibRemoveBookmark),
    method("AddExternalFile", LibAddExternalFile).expects("int const,"),
    method("PublishExternalFile",
           [](int index, bool published) { return enable(lib->external_files, index, published); })
        .expects("int const,bool const"),
    method("RemoveExternalFile", LibRemoveExternalFile).expects("int const"),
    method("AddExcludedFolder", LibAddExcludedFolder).expects("int const,"),
    method("EnableExcludedFolder",
           [](int index, bool enabled) { return enable(lib->excluded_folders, index, enabled); })
        .expects("int const,"),
    method("RemoveExcludedFolder", LibRemoveExcludedFolder).expects("int const"),
    method("LibGetUsage", [](bool raw) { return LibUsage{lib_get_usage(raw)}; }),
};

static const ScriptClass kClasses[] = {
    script_class<_Lib>("_Lib", kLib, kSingleton),
    script_class<LibUsage>("uint64_t", {}, kHeldOnly),
};

static const ScriptVariable kVariables[] = {singleton<lib>("Lib")};

extern const ScriptModule kLibModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
