#include "objs/lib/tuvo_folder.h"

#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_assetfile.h"

#include <algorithm>
#include <cstdio>

// Ends in '/'; empty when the text names no place inside the project.
static std::string folder_from(const char *text) {
    std::string folder = utils_normalize_path(text ? text : "", true);
    return lib_is_inside(folder) ? folder : "";
}

template <class Visit> static void each_asset_in(const std::string &folder, Visit visit) {
    lib_each_asset([&](Asset *asset) {
        if (std::string_view(asset->name).starts_with(folder)) visit(asset);
    });
}

bool LibRemoveDir(const char *text) {
    std::string folder = folder_from(text);
    if (lib->root.empty() || PackageIsOpen(lib->package) || !UtilsIsDir(folder.c_str())) return false;
    bool removed = true;
    each_asset_in(folder, [&](Asset *asset) { removed = removed && lib_remove_asset(asset); });
    if (!removed) return false;
    utils_remove_tree(folder, true);
    ++lib->revision;
    return true;
}

// Opening the project passes by hidden folders, and takes what follows an '@' for a uid.
static bool may_hold_assets(const std::string &folder) {
    return folder[0] != '.' && folder.find("/.") == folder.npos && folder.find('@') == folder.npos;
}

bool LibRenameDir(const char *old_text, const char *new_text) {
    std::string from = folder_from(old_text), to = folder_from(new_text);
    if (!lib_is_writable() || lib->flags & kLibPrecompile || !UtilsIsDir(from.c_str())) return false;
    if (to.empty() || UtilsIsDir(to.c_str()) || to.starts_with(from)) return false;

    auto new_name = [&](const Asset *asset) { return to + (asset->name + from.size()); };
    const char *obstacle =
        may_hold_assets(to) ? nullptr : "assets can't lie in folders with '@' or a leading '.'";
    each_asset_in(from, [&](Asset *asset) {
        if (asset->flags & kAssetLoading) obstacle = "an asset in it is loading";
        if (new_name(asset).size() >= sizeof asset->name) obstacle = "an asset's name would grow too long";
    });
    if (!obstacle) {
        UtilsMakeDir(to.substr(0, to.size() - 1), false);
        if (rename(from.c_str(), to.c_str()) != 0) obstacle = "its new place can't be written";
    }
    if (obstacle) {
        LogPrint("The folder \"%s\" stays where it is: %s.\n", from.c_str(), obstacle);
        return false;
    }

    bool complete = true;
    each_asset_in(from, [&](Asset *asset) {
        std::string old_name = asset->name;
        lib_rename_entry(asset, new_name(asset));
        std::string file = AssetFileName(*asset);
        complete &= !UtilsIsFile(file.c_str()) || assetfile_rewrite(file, file, old_name, asset->name);
    });
    if (!complete) LogPrint("Assets in \"%s\" still hold their old names: run Lib:Fix().\n", to.c_str());
    lib->revision += 2;
    return complete;
}

bool LibFix() {
    if (!lib_is_writable() || lib->flags & kLibPrecompile) return false;
    remove(".vrix");
    bool fixed = true;
    lib_walk_folder("", [&](const std::string &file) {
        if (AssetKindIndex(AssetFileType(file)) < 0 || !UtilsIsFile(file.c_str())) return;
        size_t at = file.find('@', utils_get_directory(file).size());
        std::string name = file.substr(0, std::min(at, file.size() - 4));
        fixed &= assetfile_rewrite(file, file, "", name.substr(0, sizeof Asset::name - 1));
    });
    return fixed;
}
