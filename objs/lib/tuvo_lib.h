// The asset library: the one project that is open, a folder while it's being made or a package once it
// ships, with an entry for each of its assets. Engine code and scripts name an asset by its name or by its
// uid as text; the first request runs the asset's file, which builds its record.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/base/tuvo_index.h"
#include "objs/base/tuvo_list.h"
#include "objs/lib/tuvo_package.h"
#include "objs/lib/tuvo_settings.h"

#include <functional>
#include <string>

struct AssetSaving;
struct LvmThread;

enum LibFlag : uint32_t {
    kLibReadOnly = 1,   // nothing is added, marked as touched or saved
    kLibPrecompile = 2, // assets are saved as binary chunks
    kLibUseVrix = 4,
    kLibBusy = 8, // the library's own files run: what they ask for isn't touched by it
};

struct AssetList {
    List<Asset, uint32_t> entries; // in the order of registration
    Index<Asset> by_uid, by_name;  // the latest of several
};

struct _Lib {
    std::string root;  // the folder, absolute and ending in '/', or the package's path; empty while closed
    std::string fault; // why LibOpen opened nothing
    char password[kPasswordSize] = ""; // for the next LibOpen, which wipes it
    uint32_t flags = 0;
    uint32_t revision = 0; // changes with the set of assets
    AssetList kinds[kAssetKindCount];
    List<Asset, uint32_t> new_uids; // entries whose files don't have their uid yet
    Asset *running = nullptr;       // whose file runs
    Asset *level = nullptr;         // the scene whose file runs, maybe to ask for that one
    uint32_t running_events = 0;    // under way when it began: the scripts of later ones aren't part of it
    Stream text_stream;             // the library file about to run
    Stream data_stream;             // side data that a writer hands to LibSaveAssetData
    AssetSaving *saving = nullptr;  // that the asset being written belongs to
    Package package;
    List<LibBookmark, uint16_t> bookmarks;
    List<LibExternalFile, uint16_t> external_files;
    List<LibExcludedFolder, uint16_t> excluded_folders;
    uint32_t async_time = 16; // milliseconds a frame for queued loads
};

extern _Lib *lib; // null before LibInit and after LibExit

void LibInit();
void LibExit();

enum LibOpenResult { kLibNotFound = 0, kLibOpened = 1, kLibFolderFailed = -1, kLibPackageFailed = -3 };

// Opens a project folder, which becomes the working folder, or a package that starts at an offset in its
// file, and runs the project's ".conf".
int LibOpen(const char *path, uint32_t offset);
void LibClose();

// Library files are named relative to the project's root, whether they lie in its folder or in its package.
bool lib_file_exists(const char *name);
bool lib_read_file(const char *name, Stream *stream);
bool LibLoad(const char *name);                         // reads and runs one
bool lib_run_file(const char *name, LvmThread *thread); // on a thread, or on the main state for null

// While a library file runs, constructors and look-ups of its uid know whose it is, and what it asks for
// isn't touched.
struct LibFileScope {
    explicit LibFileScope(Asset *asset);
    ~LibFileScope();
    LibFileScope(const LibFileScope &) = delete;
    LibFileScope &operator=(const LibFileScope &) = delete;

    Asset *outer, *outer_level;
    uint32_t outer_events, outer_flags;
};

// Calls visit for every file of a folder and its sub-folders, in alphabetical order. Hidden folders are left
// out, and symbolic links aren't followed. The folder is empty or ends in '/'.
void lib_walk_folder(const std::string &folder, const std::function<void(const std::string &file)> &visit);

// Visit the entries from the last to the first, of one kind or of all from the last kind to the first.
// Entries may be removed meanwhile.
template <class Visit> void lib_each_asset(const AssetList &list, Visit visit) {
    RefHold hold;
    for (uint32_t i = list.entries.count; i-- > 0;) {
        if (i < list.entries.count) visit(list.entries[i]);
    }
}

template <class Visit> void lib_each_asset(Visit visit) {
    for (int kind = kAssetKindCount - 1; kind >= 0; --kind) lib_each_asset(lib->kinds[kind], visit);
}

void LibUnloadAll();
void LibClean();       // frees what nobody uses and has a file
void LibTrimBuffers(); // once a frame

Asset *LibAddAsset(const char *text, AssetType type);         // null for a name that no file can have
void lib_remove_entry(Asset *asset);                          // from its list; the caller frees it
void lib_rename_entry(Asset *asset, const std::string &name); // its files have the name already

void lib_touch(Asset *asset); // whoever hands an entry out for use marks it for the next save

// These load nothing.
Asset *LibFindAsset(const char *text, AssetType type); // among all kinds for a type that is none
Asset *lib_find_asset_by_uid(const char *text);        // among all kinds, touched
Asset *LibGetAssetAt(AssetType type, uint32_t index);  // touched
int64_t LibGetAssetIndex(const Asset *asset);          // in its kind's list, or -1
int64_t LibGetAssetIndexByType(const Asset *asset, AssetType type);

Asset *lib_get_asset(const char *text, AssetType type); // loads it; unloaded when that fails
void lib_load_asset(Asset *asset);
void lib_end_loading(Asset *asset, bool completed); // what its file has built is whole, or not

void lib_note_missing(const char *text, AssetType type); // when saved text has asked for it
// What scripts ask for by a name that isn't there. The asker is the function, if it isn't the kind's own.
void lib_tell_missing(const char *text, AssetType type, const std::string &asker = "");
// What is there, but its file makes nothing.
void lib_tell_unmade(const Asset &asset, const std::string &asker);
void lib_tell_unmade(const char *text, AssetType type, const std::string &asker = "");

// By name or uid, from its file when it isn't in memory. Null, with a line in the log, when there is none.
template <class Record> Record *lib_get_record(const char *key) {
    Record *record = AssetGetRecord<Record>(lib_get_asset(key, asset_type<Record>));
    if (record) return record;
    lib_note_missing(key, asset_type<Record>);
    lib_tell_missing(key, asset_type<Record>);
    lib_tell_unmade(key, asset_type<Record>);
    return nullptr;
}

// The loaded record of a kind, or null.
inline constexpr auto LibGetScene = lib_get_record<struct Scene>;
inline constexpr auto LibGetTexture = lib_get_record<struct Texture>;
inline constexpr auto LibGetCubemap = lib_get_record<struct Cubemap>;
inline constexpr auto LibGetMaterial = lib_get_record<struct Material>;
inline constexpr auto LibGetPhysicMaterial = lib_get_record<struct PhysicMaterial>;
inline constexpr auto LibGetSoundBuffer = lib_get_record<struct SoundBuffer>;
inline constexpr auto LibGetVideoBuffer = lib_get_record<struct VideoBuffer>;
inline constexpr auto LibGetMesh = lib_get_record<struct Mesh>;
inline constexpr auto LibGetSkeleton = lib_get_record<struct Skeleton>;
inline constexpr auto LibGetScript = lib_get_record<struct Script>;
inline constexpr auto LibGetShader = lib_get_record<struct Shader>;
inline constexpr auto LibGetTrack = lib_get_record<struct Track>;
inline constexpr auto LibGetUtility = lib_get_record<struct Utility>;
inline constexpr auto LibGetEntity = lib_get_record<struct Entity>;
inline constexpr auto LibGetFracture = lib_get_record<struct Fracture>;
inline constexpr auto LibGetParticleNetwork = lib_get_record<struct ParticleNetwork>;
inline constexpr auto LibGetPath = lib_get_record<struct Path>;
inline constexpr auto LibGetAudioEffect = lib_get_record<struct AudioEffect>;
inline constexpr auto LibGetAudioFilter = lib_get_record<struct AudioFilter>;
inline constexpr auto LibGetArmature = lib_get_record<struct Armature>;
inline constexpr auto LibGetController = lib_get_record<struct Controller>;
