#include "objs/lib/tuvo_lib.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_fault.h"
#include "objs/bind/tuvo_refuse.h"
#include "objs/lib/tuvo_assetfile.h"
#include "objs/lib/tuvo_loader.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_thread.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <utility>
#include <vector>

_Lib *lib;

void LibInit() {
    LibExit();
    lib = new _Lib;
    lib->text_stream.growth = kStreamSmallSteps;
    lib->data_stream.growth = kStreamLargeSteps;
}

void LibExit() {
    if (!lib) return;
    LibClose();
    StreamFree(&lib->text_stream);
    StreamFree(&lib->data_stream);
    LvmInvalidate(lib);
    delete lib;
    lib = nullptr;
}

void lib_touch(Asset *asset) {
    if (!(lib->flags & (kLibReadOnly | kLibBusy))) asset->flags |= kAssetTouched;
}

static AssetList *list_of(const Asset *asset) { return &lib->kinds[AssetKindIndex(asset->type)]; }

static void add_to_index(Index<Asset> *index, uint32_t key, Asset *asset, Asset *Asset::*older) {
    Asset **latest = IndexPlace(index, key);
    asset->*older = *latest;
    *latest = asset;
}

static void remove_from_index(Index<Asset> *index, uint32_t key, Asset *asset, Asset *Asset::*older) {
    Asset **link = IndexPlace(index, key);
    while (*link != asset) link = &((*link)->*older);
    *link = asset->*older;
}

static void index_entry(Asset *asset) {
    AssetList *list = list_of(asset);
    add_to_index(&list->by_uid, asset->uid, asset, &Asset::older_uid);
    add_to_index(&list->by_name, asset->name_hash, asset, &Asset::older_name);
}

static void unindex_entry(Asset *asset) {
    AssetList *list = list_of(asset);
    remove_from_index(&list->by_uid, asset->uid, asset, &Asset::older_uid);
    remove_from_index(&list->by_name, asset->name_hash, asset, &Asset::older_name);
}

static void register_asset(Asset *asset) {
    ListAdd(&list_of(asset)->entries, asset);
    index_entry(asset);
    ++lib->revision;
}

Asset *LibAddAsset(const char *text, AssetType type) {
    if (!text || AssetKindIndex(type) < 0 || lib->flags & kLibReadOnly) return nullptr;
    std::string name(text, strcspn(text, "@"));
    if (!name.empty() && !assetfile_check_name(name)) return nullptr;
    Asset *asset = AssetNew(text, type);
    register_asset(asset);
    return asset;
}

void lib_remove_entry(Asset *asset) {
    ListRemove(&list_of(asset)->entries, asset);
    ListRemove(&lib->new_uids, asset);
    unindex_entry(asset);
    ++lib->revision;
}

void lib_rename_entry(Asset *asset, const std::string &name) {
    unindex_entry(asset);
    utils_copy_text(asset->name, name);
    asset->name_hash = UtilsHash(name);
    index_entry(asset);
    auto rename = asset_kind(*asset).rename;
    if (asset->object && rename) rename(asset->object, asset->name);
    ++lib->revision;
}

static Asset *running_asset() { return lib->running_events == event_dispatches ? lib->running : nullptr; }

// The files of a copy made by hand ask for it by the original's uid.
static Asset *find_asset(const AssetList &list, const char *text) {
    uint32_t uid = utils_asset_uid(text);
    if (!uid) return IndexFind(list.by_name, UtilsHash(text));
    Asset *running = running_asset();
    bool is_own = running && running->file_uid == uid && list_of(running) == &list;
    return is_own ? running : IndexFind(list.by_uid, uid);
}

Asset *LibFindAsset(const char *text, AssetType type) {
    int kind = AssetKindIndex(type);
    return kind < 0 ? lib_find_asset_by_uid(text) : find_asset(lib->kinds[kind], text ? text : "");
}

Asset *lib_find_asset_by_uid(const char *text) {
    if (!text) return nullptr;
    for (int kind = kAssetKindCount - 1; kind >= 0; --kind) {
        if (Asset *asset = find_asset(lib->kinds[kind], text)) {
            lib_touch(asset);
            return asset;
        }
    }
    return nullptr;
}

Asset *LibGetAssetAt(AssetType type, uint32_t index) {
    int kind = AssetKindIndex(type);
    if (kind < 0 || index >= lib->kinds[kind].entries.count) return nullptr;
    Asset *asset = lib->kinds[kind].entries[index];
    lib_touch(asset);
    return asset;
}

int64_t LibGetAssetIndex(const Asset *asset) {
    return asset ? LibGetAssetIndexByType(asset, asset->type) : -1;
}

int64_t LibGetAssetIndexByType(const Asset *asset, AssetType type) {
    int kind = AssetKindIndex(type);
    return kind < 0 ? -1 : ListIndex(lib->kinds[kind].entries, asset);
}

// A file makes its own asset's record, whatever name stands in it, and takes no other file's asset over.
static Asset *asset_to_bind(const char *name, const AssetList &list) {
    Asset *named = IndexFind(list.by_name, UtilsHash(name)), *running = running_asset();
    if (!running) return named;
    if (list_of(running) == &list && !running->object) return running;
    return named && !named->object && !lib_file_exists(AssetFileName(*named).c_str()) ? named : nullptr;
}

Asset *lib_bind_asset(const char *name, AssetType type, void *record) {
    if (!lib || !name) return nullptr;
    Asset *asset = asset_to_bind(name, lib->kinds[AssetKindIndex(type)]);
    if (!asset) return nullptr;
    auto rename = asset_kind(*asset).rename;
    if (rename && strcmp(asset->name, name) != 0) rename(record, asset->name);
    lib_touch(asset); // a script makes it anew
    asset->object = record;
    asset->partial = false;
    asset->vain_stamp = 0;
    ++asset->records;
    return asset;
}

bool lib_file_exists(const char *name) {
    return PackageIsOpen(lib->package) ? PackageHasEntry(lib->package, UtilsHash(name)) : UtilsIsFile(name);
}

bool lib_read_file(const char *name, Stream *stream) {
    return PackageIsOpen(lib->package) ? PackageReadEntry(&lib->package, UtilsHash(name), stream)
                                       : StreamLoad(stream, name);
}

LibFileScope::LibFileScope(Asset *asset)
    : outer(std::exchange(lib->running, asset)), outer_level(lib->level),
      outer_events(std::exchange(lib->running_events, event_dispatches)), outer_flags(lib->flags & kLibBusy) {
    if (asset && asset->type == AssetType::kScene) lib->level = asset;
    lib->flags |= kLibBusy;
}

LibFileScope::~LibFileScope() {
    lib->running = outer;
    lib->level = outer_level;
    lib->running_events = outer_events;
    lib->flags = (lib->flags & ~kLibBusy) | outer_flags;
}

bool lib_run_file(const char *name, LvmThread *thread) {
    ProfilerZone zone("LibLoad");
    LibFileScope scope(running_asset());
    if (lib_read_file(name, &lib->text_stream))
        return LvmRun(thread, StreamView(lib->text_stream), name) == kLvmCompleted;
    if (lib_file_exists(name)) { // a film asks for its sound in every frame
        script_tell_slip(nullptr,
                         std::string("\"") + name + "\" can't be read: it is damaged or read-protected.");
    }
    return false;
}

bool LibLoad(const char *name) { return lib_run_file(name, nullptr); }

// Scripts that the file runs may raise an error that passes through here.
struct Loading {
    Asset *asset;
    LibFileScope scope;
    bool completed = false;

    explicit Loading(Asset *started) : asset(started), scope(started) { asset->flags |= kAssetLoading; }
    ~Loading() { lib_end_loading(asset, completed); }
};

void lib_end_loading(Asset *asset, bool completed) {
    asset->flags &= ~kAssetLoading;
    asset->partial = !completed;
}

// A file that asks for its own asset while it runs gets it as far as it is built.
void lib_load_asset(Asset *asset) {
    if (asset->flags & kAssetLoading) {
        LibASyncFinish(asset);
    } else if (!asset->object) {
        Loading loading(asset);
        loading.completed = LibLoad(AssetFileName(*asset).c_str());
    }
}

Asset *lib_get_asset(const char *text, AssetType type) {
    ProfilerZone zone("lib_get_asset");
    Asset *asset = LibFindAsset(text, type);
    if (!asset) return nullptr;
    lib_load_asset(asset);
    lib_touch(asset);
    return asset;
}

void lib_note_missing(const char *text, AssetType type) {
    uint32_t uid = text ? utils_asset_uid(text) : 0;
    asset_missing = lvm_hears_events() ? AssetMissing() : AssetMissing{type, uid};
}

static std::string name_asker(const std::string &asker, AssetType type) {
    return asker.empty() ? std::string("Lib:Get") + asset_kinds[AssetKindIndex(type)].name : asker;
}

void lib_tell_unmade(const Asset &asset, const std::string &asker) {
    if (asset.object || asset.flags & kAssetLoading) return;
    std::string file = AssetFileName(asset);
    bool is_told = asset.partial && lib_file_exists(file.c_str()); // of the error in it
    if (is_told) return;
    script_tell_slip(fault_state, asker + " finds nothing in \"" + file + "\". It needs a " +
                                      asset_kind(asset).name + ".New.");
}

void lib_tell_unmade(const char *text, AssetType type, const std::string &asker) {
    const Asset *asset = text && fault_state ? LibFindAsset(text, type) : nullptr;
    if (asset) lib_tell_unmade(*asset, name_asker(asker, type));
}

void lib_tell_missing(const char *text, AssetType type, const std::string &asker) {
    bool means_none = !text || !*text || !strcmp(text, "0");
    if (means_none || !fault_state || LibFindAsset(text, type)) return;
    script_tell_slip(fault_state, name_asker(asker, type) + " finds no \"" + text + '"', [&] {
        std::vector<std::string_view> names;
        for (const Asset *asset : lib->kinds[AssetKindIndex(type)].entries) names.push_back(asset->name);
        return utils_ask_for_meant(text, names);
    });
}

void lib_walk_folder(const std::string &folder, const std::function<void(const std::string &file)> &visit) {
    struct Found {
        std::string name;
        bool is_folder;
    };
    std::vector<Found> found;
    std::error_code error;
    std::filesystem::directory_iterator entry(folder.empty() ? "." : folder, error), end;
    for (; !error && entry != end; entry.increment(error)) {
        std::filesystem::file_type type = entry->symlink_status(error).type();
        bool is_folder = type == std::filesystem::file_type::directory;
        if (!is_folder && type != std::filesystem::file_type::regular) continue;
        found.push_back({entry->path().filename().string(), is_folder});
    }
    std::sort(found.begin(), found.end(), [](const Found &a, const Found &b) { return a.name < b.name; });
    for (const Found &item : found) {
        if (!item.is_folder)
            visit(folder + item.name);
        else if (item.name[0] != '.')
            lib_walk_folder(folder + item.name + '/', visit);
    }
}

// Of several files with one uid the original keeps it: the one that gives its own name.
static void separate(Asset *asset, Asset *other) {
    bool is_original = !assetfile_gives_name(*other) || assetfile_gives_name(*asset);
    Asset *original = is_original ? asset : other, *copy = is_original ? other : asset;
    unindex_entry(copy);
    copy->uid = UtilsNewUid();
    index_entry(copy);
    ListAdd(&lib->new_uids, copy);
    LogPrint("\"%s\" is a copy with the number of \"%s\". Give it another one, or save it.\n",
             AssetFileName(*copy).c_str(), AssetFileName(*original).c_str());
}

// Every asset file gets an entry, unless its name doesn't lead back to it: it could never be loaded.
static void register_file(std::string_view file) {
    AssetType type = AssetFileType(file);
    if (AssetKindIndex(type) < 0) return;
    std::string text(file.substr(0, file.size() - 4));
    size_t at = std::min(text.find('@'), text.size());
    Asset *asset = AssetNew(text.c_str(), type);
    bool has_uid = at < text.size();
    if (at < sizeof asset->name &&
        (!has_uid || text.compare(at + 1, text.npos, std::to_string(asset->uid)) == 0)) {
        Asset *other = IndexFind(list_of(asset)->by_uid, asset->uid);
        register_asset(asset);
        if (!has_uid) {
            asset->file_uid = -1;
            ListAdd(&lib->new_uids, asset);
        } else if (other) {
            separate(asset, other);
        }
        return;
    }
    AssetFree(asset);
    LogPrint("\"%s\" is left out: an asset file is named by its name, '@', its uid and its kind. Rename it; "
             "the name, with its folder, may have %zu characters and no '@'.\n",
             std::string(file).c_str(), sizeof asset->name - 1);
}

static int open_folder(const std::string &folder) {
    std::error_code error;
    std::filesystem::current_path(folder, error);
    if (error) {
        lib->fault = error.message();
        return kLibNotFound;
    }
    FileChange{}; // brings one that was interrupted to its end
    if (!lib_file_exists(".conf")) {
        lib->fault = "the folder holds no \".conf\", or an empty one";
        return kLibNotFound;
    }
    lib->root = folder[0] == '/' ? folder : std::filesystem::current_path(error).string();
    lib->root = utils_normalize_path(lib->root, true);
    if (lib_file_exists(".vrix"))
        LibLoad(".vrix");
    else
        lib_walk_folder("", register_file);
    if (LibLoad(".conf")) return kLibOpened;
    lib->fault = "its \".conf\" doesn't run";
    return kLibFolderFailed;
}

static int open_package(const char *path, uint32_t offset) {
    if (!PackageOpen(&lib->package, path, lib->password, offset, &lib->fault)) return kLibNotFound;
    if (!lib_file_exists(".conf")) {
        lib->fault = "the package holds no \".conf\"";
        return kLibNotFound;
    }
    lib->root = path;
    for (const PackageEntry &entry : lib->package.entries)
        register_file(PackageEntryName(lib->package, entry));
    if (LibLoad(".conf")) {
        lib->flags |= kLibReadOnly;
        return kLibOpened;
    }
    lib->fault = "its \".conf\" is damaged or doesn't run; is the password right?";
    return kLibPackageFailed;
}

int LibOpen(const char *path, uint32_t offset) {
    ProfilerZone zone("LibOpen");
    LibFileScope scope(nullptr);
    std::error_code error;
    std::filesystem::path outside = std::filesystem::current_path(error);
    std::string folder = utils_normalize_path(path, false);
    if (folder.size() > 1 && folder.back() == '/') folder.pop_back();
    int result = UtilsIsDir(folder.c_str()) ? open_folder(folder) : open_package(path, offset);
    explicit_bzero(lib->password, sizeof lib->password);
    if (result == kLibOpened) {
        lib->revision = UtilsNewUid();
    } else {
        LibClose();
        std::filesystem::current_path(outside, error);
    }
    return result;
}

// One pass leaves what only a record freed by it had held, when that one's kind comes later.
static bool lib_free_unreferenced() {
    bool freed = false;
    lib_each_asset([&](Asset *asset) {
        if (!asset->object || asset->links) return;
        lib_free_asset_object(asset);
        freed |= !asset->object;
    });
    return freed;
}

void LibClean() {
    ProfilerZone zone("LibClean");
    lib_free_unreferenced();
    lib_free_unreferenced();
    if (lvm) lua_gc(lvm->state, LUA_GCCOLLECT, 0);
    ++lib->revision;
}

void LibUnloadAll() {
    ProfilerZone zone("LibUnloadAll");
    lib_each_asset(lib->kinds[AssetKindIndex(AssetType::kScene)], lib_free_asset_object);
    LibClean();
}

void LibClose() {
    ProfilerZone zone("LibClose");
    LibASyncCancel();
    LibUnloadAll();
    while (lib_free_unreferenced()) {}
    lib_each_asset(AssetFree);
    for (AssetList &list : lib->kinds) {
        list.entries = {};
        IndexFree(&list.by_uid);
        IndexFree(&list.by_name);
    }
    lib->new_uids = {};
    PackageClose(&lib->package);
    LibRemoveBookmark(-1);
    LibRemoveExternalFile(-2);
    LibRemoveExcludedFolder(-1);
    lib->flags = 0;
    lib->revision = 0;
    lib->root.clear();
}

static void trim(Stream *stream) {
    if (stream->capacity > kStreamLargeSteps) StreamClean(stream, true);
}

void LibTrimBuffers() {
    trim(&lib->text_stream);
    trim(&lib->data_stream);
    trim(&lib->package.buffer);
}
