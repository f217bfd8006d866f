#include "objs/lib/tuvo_folder.h"

#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_assetfile.h"

#include <algorithm>
#include <cstdio>
#include <unordered_map>
#include <vector>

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
    FileChange whole; // the assets' own begin and end faster within one
    bool removed = true;
    each_asset_in(folder, [&](Asset *asset) { removed = removed && lib_remove_asset(asset); });
    if (!removed) return false;
    utils_remove_tree(folder, true);
    ++lib->revision;
    return true;
}

bool LibRenameDir(const char *old_text, const char *new_text) {
    std::string from = folder_from(old_text), to = folder_from(new_text);
    if (!lib_is_writable() || lib->flags & kLibPrecompile || !UtilsIsDir(from.c_str())) return false;
    if (to.empty() || UtilsIsDir(to.c_str()) || to.starts_with(from)) return false;

    FileChange change;
    FileChangeMove(&change, from.substr(0, from.size() - 1), to.substr(0, to.size() - 1));
    auto new_name = [&](const Asset *asset) { return to + (asset->name + from.size()); };
    const char *obstacle = nullptr;
    each_asset_in(from, [&](Asset *asset) {
        std::string file = AssetFileName(*asset), name = new_name(asset);
        if (obstacle) return;
        if (asset->flags & kAssetLoading || asset->saving) {
            obstacle = "an asset in it is loading or being saved";
        } else if (name.size() >= sizeof asset->name) {
            obstacle = "an asset's name would grow too long";
        } else if (!assetfile_check_name(name)) {
            obstacle = "its assets wouldn't be found there";
        } else if (UtilsIsFile(file.c_str()) &&
                   !assetfile_rewrite(&change, file, to + file.substr(from.size()), asset->name, name)) {
            obstacle = "its assets can't be written under their new names";
        }
    });
    if (!obstacle && !FileChangeCommit(&change)) obstacle = "its new place can't be written";
    if (obstacle) {
        LogPrint("The folder \"%s\" stays where it is: %s.\n", from.c_str(), obstacle);
        return false;
    }
    each_asset_in(from, [&](Asset *asset) { lib_rename_entry(asset, new_name(asset)); });
    lib->revision += 2;
    return true;
}

bool LibFix() {
    if (!lib_is_writable() || lib->flags & kLibPrecompile) return false;
    remove(".vrix");
    std::vector<std::string> files;
    std::unordered_map<std::string, int> uses; // of each uid, by what follows the name
    auto name_end = [](const std::string &file) {
        return std::min(file.find('@', utils_get_directory(file).size()), file.size() - 4);
    };
    lib_walk_folder("", [&](const std::string &file) {
        if (AssetKindIndex(AssetFileType(file)) < 0 || !UtilsIsFile(file.c_str())) return;
        files.push_back(file);
        ++uses[file.substr(name_end(file))];
    });
    FileChange change;
    bool fixed = true;
    for (const std::string &file : files) {
        size_t end = name_end(file);
        // Of several files with one uid, the name tells which is the original.
        if (file[end] == '@' && uses[file.substr(end)] > 1) continue;
        std::string name = file.substr(0, std::min(end, sizeof Asset::name - 1));
        fixed &= assetfile_rewrite(&change, file, file, "", name);
    }
    return FileChangeCommit(&change) && fixed;
}
