#include "objs/lib/tuvo_settings.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_assetfile.h"
#include "objs/lvm/tuvo_lualib.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/platform/tuvo_platform.h"

#include <cstdio>
#include <cstring>
#include <filesystem>

static void write_list(LuaText *text, const List<LibListedPath, uint16_t> &list, const char *add,
                       const char *enable) {
    if (!list.count) return;
    LuaTextPrint(text, "--{{\n");
    for (int i = 0; i < list.count; ++i) {
        LuaTextPrint(text, "Lib:%s(%d,%q)\n", add, list[i]->tag, list[i]->path);
        if (!list[i]->enabled) LuaTextPrint(text, "Lib:%s(%d,false)\n", enable, i);
    }
    LuaTextPrint(text, "--}}\n");
}

// What a maker has written by hand is more than settings: it stays beside them.
static bool keep_own_script(FileChange *change) {
    ScratchStream script;
    if (!StreamLoad(&script, ".conf") || StreamView(script).starts_with("--TUVO_BUILD=")) return true;
    if (!FileChangeWrite(change, ".conf.old", StreamView(script), ".conf")) return false;
    LogPrint("The settings replace your \".conf\", which is now \".conf.old\".\n");
    return true;
}

static bool write_settings(FileChange *change) {
    ScratchStream stream;
    LuaText text = {&stream, {}};
    LuaTextPrint(&text, "--TUVO_BUILD=%d\n", kBuild);
    ScriptSave(&text, "Lib", lib);
    write_list(&text, lib->external_files, "AddExternalFile", "PublishExternalFile");
    write_list(&text, lib->excluded_folders, "AddExcludedFolder", "EnableExcludedFolder");
    AppWriteLua(&text);
    return keep_own_script(change) && FileChangeWrite(change, ".conf", StreamView(stream));
}

static bool is_new(const Asset &asset) { return asset.object && !UtilsIsFile(AssetFileName(asset).c_str()); }

bool LibWriteLua() {
    if (!lib_is_writable()) return false;
    std::error_code error;
    std::filesystem::current_path(lib->root, error);
    AssetSaving saving;
    bool saved = !error && write_settings(&saving.change);
    if (!saved) LogPrint("The settings can't be written to \"%s.conf\".\n", lib->root.c_str());
    AssetSavingAddNewUids(&saving);
    for (AssetList &list : lib->kinds) {
        ListWalk walk(&list.entries);
        while (Asset *asset = walk.next()) {
            if (!(asset->flags & kAssetTouched) && !is_new(*asset)) continue;
            asset->flags &= ~kAssetTouched;
            saved &= AssetSavingAdd(&saving, asset);
        }
    }
    return AssetSavingCommit(&saving) && saved;
}

template <class Item> static int add_item(List<Item, uint16_t> *list, const Item &item) {
    Item *added = new Item(item);
    if (ListAdd(list, added)) return list->count - 1;
    delete added;
    return -1;
}

template <class Item> static bool remove_item(List<Item, uint16_t> *list, int index) {
    if (index >= list->count) return false;
    if (index >= 0) {
        delete (*list)[index];
        ListRemoveAt(list, index);
        return true;
    }
    for (Item *item : *list) delete item;
    *list = {};
    return true;
}

static int add_path(List<LibListedPath, uint16_t> *list, int32_t tag, const std::string &path) {
    for (LibListedPath *listed : *list) {
        if (listed->tag == tag && listed->path == path) return -1;
    }
    return add_item(list, {tag, path});
}

static std::string relative_folder(const char *path) {
    std::string folder;
    return utils_relative_path(&folder, utils_get_directory(path), lib->root) ? folder : "";
}

void LibAddBookmark(const char *text) {
    LibBookmark bookmark;
    if (!text) text = "";
    for (LibBookmark *listed : lib->bookmarks) {
        if (strcmp(listed->text, text) == 0) return;
    }
    utils_copy_text(bookmark.text, text);
    add_item(&lib->bookmarks, bookmark);
}

bool LibRemoveBookmark(int index) { return remove_item(&lib->bookmarks, index); }

int LibAddExcludedFolder(int32_t tag, const char *path) {
    return path ? add_path(&lib->excluded_folders, tag, relative_folder(path)) : -1;
}

bool LibRemoveExcludedFolder(int index) { return remove_item(&lib->excluded_folders, index); }

static std::string extern_file(const std::string &path) {
    return UtilsGetExtern(lib->root) + std::string(utils_get_filename(path));
}

static bool is_native(const std::string &path) { return utils_get_extension(path, true) == "SO"; }

// A copy that is there already stays as it is.
static bool extract(const std::string &path) {
    std::string target = extern_file(path);
    ScratchStream content;
    uint32_t entry = UtilsHash("extern/" + std::string(utils_get_filename(path)));
    if (!PackageReadEntry(&lib->package, entry, &content)) return false;
    if (UtilsIsFile(target.c_str())) return true;
    UtilsMakeDir(target, true);
    return StreamStore(content, target.c_str());
}

// The extension's function "luaopen_<name>" becomes a global and is handed the engine's records.
static void load_native(const std::string &path) {
    ScratchStream stream;
    LuaText text = {&stream, {}};
    std::string function = "luaopen_" + std::string(utils_get_stem(path));
    LuaTextPrint(&text, "local open,reason=package.loadlib(%q,%q)\n", extern_file(path), function);
    LuaTextPrint(&text, "_G[%q]=open\n", function);
    LuaTextPrint(&text, "if open then open(Ctx:Get()) else print(%q..reason) end\n",
                 path + " isn't loaded as a native extension: ");
    LvmRun(nullptr, StreamView(stream), "main");
}

static void unload_native(const std::string &path) {
    lua_State *L = lvm->state;
    lua_getfield(L, LUA_REGISTRYINDEX, ("LOADLIB: " + extern_file(path)).c_str());
    void **library = static_cast<void **>(lua_touserdata(L, -1));
    if (library) lvm_unload_native_library(L, library);
    lua_pop(L, 1);
}

int LibAddExternalFile(int32_t platform, const char *path) {
    if (!path) return -1;
    std::string relative = relative_folder(path) + std::string(utils_get_filename(path));
    int index = add_path(&lib->external_files, platform, relative);
    if (index < 0 || (platform != -1 && platform != kPlatformId) || !PackageIsOpen(lib->package))
        return index;
    if (!extract(relative)) return -index;
    if (is_native(relative)) load_native(relative);
    return index;
}

bool LibRemoveExternalFile(int index) {
    List<LibExternalFile, uint16_t> *files = &lib->external_files;
    if (index >= files->count) return false;
    if (index == -1) {
        for (LibExternalFile *file : *files) {
            if (is_native(file->path)) unload_native(file->path);
        }
    } else if (index >= 0) {
        const std::string &path = (*files)[index]->path;
        if (is_native(path)) unload_native(path);
        if (!PackageIsOpen(lib->package)) remove(extern_file(path).c_str());
    }
    return remove_item(files, index);
}

static uint64_t folder_size(const std::string &folder) {
    uint64_t bytes = 0;
    lib_walk_folder(folder, [&](const std::string &file) {
        std::error_code error;
        uintmax_t size = std::filesystem::file_size(file, error);
        if (!error) bytes += size;
    });
    return bytes;
}

uint64_t lib_get_usage(bool raw) {
    if (!PackageIsOpen(lib->package)) return lib->root.empty() ? 0 : folder_size(lib->root);
    if (!raw) return lib->package.file_size;
    uint64_t bytes = 0;
    for (const PackageEntry &entry : lib->package.entries) bytes += entry.raw_size;
    return bytes;
}
