// The kinds of asset and the library's entries. Every asset file of a project has an entry, loaded or not;
// the record that its text builds comes and goes.
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/base/tuvo_ref.h"

#include <cstddef>
#include <string>

// A tag ends the file names of a kind and stands for it as a number, the first character in the lowest byte.
constexpr uint32_t AssetTag(const char (&tag)[5]) {
    uint32_t number = 0;
    for (int i = 3; i >= 0; --i) number = number << 8 | uint8_t(tag[i]);
    return number;
}

enum class AssetType : uint32_t {
    kScene = AssetTag(".scn"),
    kTexture = AssetTag(".tex"),
    kCubemap = AssetTag(".cub"),
    kMaterial = AssetTag(".mtl"),
    kPhysicMaterial = AssetTag(".pmt"),
    kSoundBuffer = AssetTag(".sbu"),
    kVideoBuffer = AssetTag(".vbu"),
    kMesh = AssetTag(".msh"),
    kSkeleton = AssetTag(".skl"),
    kScript = AssetTag(".scr"),
    kShader = AssetTag(".sha"),
    kTrack = AssetTag(".trk"),
    kUtility = AssetTag(".utl"),
    kEntity = AssetTag(".ent"),
    kFracture = AssetTag(".fra"),
    kParticleNetwork = AssetTag(".pnt"),
    kPath = AssetTag(".pth"),
    kAudioEffect = AssetTag(".afx"),
    kAudioFilter = AssetTag(".afl"),
    kArmature = AssetTag(".arm"),
    kController = AssetTag(".ctl"),
};

// The kind of each record.
template <class Record> inline constexpr AssetType asset_type = {};
template <> inline constexpr AssetType asset_type<struct Scene> = AssetType::kScene;
template <> inline constexpr AssetType asset_type<struct Texture> = AssetType::kTexture;
template <> inline constexpr AssetType asset_type<struct Cubemap> = AssetType::kCubemap;
template <> inline constexpr AssetType asset_type<struct Material> = AssetType::kMaterial;
template <> inline constexpr AssetType asset_type<struct PhysicMaterial> = AssetType::kPhysicMaterial;
template <> inline constexpr AssetType asset_type<struct SoundBuffer> = AssetType::kSoundBuffer;
template <> inline constexpr AssetType asset_type<struct VideoBuffer> = AssetType::kVideoBuffer;
template <> inline constexpr AssetType asset_type<struct Mesh> = AssetType::kMesh;
template <> inline constexpr AssetType asset_type<struct Skeleton> = AssetType::kSkeleton;
template <> inline constexpr AssetType asset_type<struct Script> = AssetType::kScript;
template <> inline constexpr AssetType asset_type<struct Shader> = AssetType::kShader;
template <> inline constexpr AssetType asset_type<struct Track> = AssetType::kTrack;
template <> inline constexpr AssetType asset_type<struct Utility> = AssetType::kUtility;
template <> inline constexpr AssetType asset_type<struct Entity> = AssetType::kEntity;
template <> inline constexpr AssetType asset_type<struct Fracture> = AssetType::kFracture;
template <> inline constexpr AssetType asset_type<struct ParticleNetwork> = AssetType::kParticleNetwork;
template <> inline constexpr AssetType asset_type<struct Path> = AssetType::kPath;
template <> inline constexpr AssetType asset_type<struct AudioEffect> = AssetType::kAudioEffect;
template <> inline constexpr AssetType asset_type<struct AudioFilter> = AssetType::kAudioFilter;
template <> inline constexpr AssetType asset_type<struct Armature> = AssetType::kArmature;
template <> inline constexpr AssetType asset_type<struct Controller> = AssetType::kController;

enum AssetFlag : int32_t {
    kAssetLoading = 1,         // its text runs: the record can't be freed, the entry can't be removed
    kAssetUnloading = 2,       // the App is freeing the record
    kAssetTouched = 4,         // handed out since the last save, so that the next one writes it
    kAssetUnloadCandidate = 8, // a scene that its region wants unloaded
    kAssetKeepLoaded = 16,     // a sub-scene that stays when the scene that it belongs to goes
};

struct AssetData {
    AssetType type = {};
    void *object = nullptr; // the loaded record; its first field points back to the entry
};

// The loaded record, or null when there is none or it is of another kind: AssetGetRecord<Scene>(asset).
template <class Record> Record *AssetGetRecord(const AssetData *asset) {
    return asset && asset->type == asset_type<Record> ? static_cast<Record *>(asset->object) : nullptr;
}

struct Asset : AssetData {
    char name[128] = ""; // with its folder, relative to the library's root
    uint32_t uid = 0;
    uint32_t name_hash = 0;
    uint32_t links = 0; // records that hold this one's record
    int32_t flags = 0;

    uint32_t records = 0;   // that point here: the loaded one, and those that it replaced
    bool freed = false;     // and only waits for the last of them
    bool partial = false;   // its file stopped with an error: saving would lose what it didn't reach
    bool saving = false;    // its new files wait for their place
    int64_t vain_stamp = 0; // of its file, when the App has loaded that and got no record; 0 for never
    // In the name of its file: none (-1), or another asset's when the file was copied by hand. Then the
    // entry's own is a new one at every opening, until the asset is saved.
    int64_t file_uid = -1;
    Asset *older_uid = nullptr, *older_name = nullptr; // registered before under the same uid or name
};

// What the library has to know of a kind. A record of the kind begins with the pointer to its entry. The rows
// are written out where all that they name is known, in objs/scene/tuvo_assetkinds.cpp.
struct AssetKind {
    AssetType type;
    const char *name;          // of the script class, whose New builds the record
    const char *parts[8] = {}; // side files with its binary data, up to the first null

    void (*free)(void *record) = nullptr;                     // refuses while the entry is in use or loading
    void (*write)(void *record, LuaText *text) = nullptr;     // may let go of what it has saved
    void (*rename)(void *record, const char *name) = nullptr; // where records keep names made from their own
};

inline constexpr int kAssetKindCount = 21;
extern AssetKind asset_kinds[kAssetKindCount];

int AssetKindIndex(AssetType type); // -1 for what is no kind
const AssetKind &asset_kind(const Asset &asset);
AssetType AssetFileType(std::string_view file); // what its last four characters say, a kind or not

Asset *AssetNew(const char *text, AssetType type); // "name@uid"; a bare name gets a fresh uid
void AssetFree(Asset *asset);
void lib_free_asset_object(Asset *asset);

std::string AssetFileName(const Asset &asset); // relative to the library's root
std::string AssetPartFileName(const Asset &asset, const char *part);

bool asset_release(Asset *asset, const void *record);
// Its two halves, for records whose end takes longer: scripts may load the asset anew meanwhile.
bool asset_unload(Asset *asset, const void *record);
void asset_forget(Asset *asset);

// Every kind's free function begins with this. False while the record is in use or loading: then nothing may
// be freed. Otherwise its entry is unloaded and whatever refers to the record reads as null.
template <class Record> bool AssetRelease(Record *record) {
    if (record->asset && !asset_release(record->asset, record)) return false;
    LvmInvalidate(record);
    return true;
}

// Binds a new record to the entry whose file runs, or else to the one of that name. Every constructor of an
// asset kind calls it: mesh->asset = LibBindAsset(name, mesh);
Asset *lib_bind_asset(const char *name, AssetType type, void *record);
template <class Owner> constexpr bool asset_is_first(Asset *Owner::*) { return offsetof(Owner, asset) == 0; }
template <class Record> Asset *LibBindAsset(const char *name, Record *record) {
    static_assert(asset_is_first(&Record::asset)); // be it in its first base
    return lib_bind_asset(name, asset_type<Record>, record);
}

// Keeps an asset's record and entry while files run, or scripts that the collector calls.
struct AssetHold {
    explicit AssetHold(Asset *held) : asset(held) { ++asset->links; }
    ~AssetHold() { --asset->links; }
    AssetHold(const AssetHold &) = delete;
    AssetHold &operator=(const AssetHold &) = delete;

    Asset *asset;
};

// The asset that saved text has just asked for in vain: its file is missing or broken. Whatever is set to
// nothing next remembers it by its uid, so that saving keeps the reference; it leads to the asset again when
// that can be had at the next loading.
struct AssetMissing {
    AssetType type = {};
    uint32_t uid = 0;
};
extern AssetMissing asset_missing;
uint32_t asset_take_missing(AssetType type); // 0 when none of the kind is

// The entry that a record belongs to, also where only upper floors know the record's type.
inline Asset *asset_of(const void *record) { return record ? *static_cast<Asset *const *>(record) : nullptr; }

// Whether saved text has left out a record that no file makes. Whoever saves clears it first.
extern bool asset_left_out;

// A counted use of another asset's record, which stays loaded as long as something holds it:
//     material->shader = shader;
// A record without a library entry can be freed all the same; then the use reads as null.
template <class Record> struct AssetUse {
    AssetUse() = default;
    AssetUse(const AssetUse &other) { *this = other; }
    ~AssetUse() { hold(nullptr); }
    AssetUse &operator=(const AssetUse &other) {
        hold(other);
        missing = other.missing;
        return *this;
    }
    AssetUse &operator=(Record *next) {
        hold(next);
        missing = next ? 0 : asset_take_missing(asset_type<Record>);
        return *this;
    }
    operator Record *() const { return record; }
    Record *operator->() const { return record; }

    // What saved text finds the asset by, 0 when there is none.
    uint32_t uid() const {
        const Asset *asset = asset_of(record);
        if (record && !asset) asset_left_out = true;
        return asset ? asset->uid : record ? 0 : missing;
    }

    void hold(Record *next) {
        if (Asset *asset = asset_of(next)) ++asset->links;
        if (Asset *asset = asset_of(record)) --asset->links;
        record = next;
    }

    RefOf<Record> record;
    uint32_t missing = 0; // see asset_missing
};
