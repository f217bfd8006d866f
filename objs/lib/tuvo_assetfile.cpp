#include "objs/lib/tuvo_assetfile.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_scope.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/bind/tuvo_fault.h"
#include "objs/bind/tuvo_refuse.h"
#include "objs/lib/tuvo_sidedata.h"
#include "objs/lvm/tuvo_chunk.h"
#include "objs/lvm/tuvo_lvm.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <vector>

static void report(const std::string &file, const char *problem) {
    LogPrint("\"%s\" %s\n", file.c_str(), problem);
}

static constexpr char kNotWritten[] = "can't be written: is the disk full, or the folder write-protected?";

bool lib_is_writable() {
    return !lib->root.empty() && !(lib->flags & kLibReadOnly) && !PackageIsOpen(lib->package);
}

bool assetfile_check_name(const std::string &name) {
    std::string folder(utils_get_directory(name));
    const char *fault = nullptr;
    if (name.empty()) {
        fault = "is empty";
    } else if (name.back() == '/' || !lib_is_inside(name)) {
        fault = "isn't a plain path inside the project";
    } else if (folder[0] == '.' || folder.find("/.") != folder.npos || folder.find('@') != folder.npos) {
        fault = "lies in a folder with '@' or a leading '.', where the library looks for none";
    }
    if (fault) LogPrint("\"%s\" can't be an asset's name: it %s.\n", name.c_str(), fault);
    return !fault;
}

static void settle(AssetSaving *saving, size_t first, bool saved) {
    for (size_t i = first; i < saving->ends.size(); ++i) saving->ends[i](saved);
    saving->ends.resize(first);
}

AssetSaving::~AssetSaving() { settle(this, 0, false); }

bool AssetSavingCommit(AssetSaving *saving) {
    bool saved = FileChangeCommit(&saving->change);
    settle(saving, 0, saved);
    saving->assets.clear();
    return saved;
}

// Adds all files of the asset, or none.
static bool add_files(AssetSaving *saving, Asset *asset, void *record) {
    size_t first_step = saving->change.steps.size();
    ScratchStream stream;
    stream.growth = kStreamLargeSteps; // a scene's text is written in millions of pieces
    LuaText text = {&stream, {}};
    std::string file = AssetFileName(*asset);
    saving->complete = true;
    {
        Holding writing(&lib->saving, saving);
        Holding left_out(&asset_left_out, false);
        asset_kind(*asset).write(record, &text);
        if (asset_left_out)
            report(file, "is saved without what no file makes. Give its textures, materials and the like a "
                         "file each.");
    }
    bool complete = saving->complete && stream.size && text.complete;
    if (complete && lib->flags & kLibPrecompile) LvmCompile(stream.data, file.c_str(), true, &stream);
    if (complete && FileChangeWrite(&saving->change, file, StreamView(stream))) return true;
    FileChangeForget(&saving->change, first_step);
    return false;
}

static void load_parts(Asset *asset) {
    for (const char *const *part = asset_kind(*asset).parts; *part; ++part) SideDataLoad(asset, *part);
}

// Whether side files of that name belong to another asset, too.
static bool shares_parts(const Asset &asset) {
    auto shares = [name = AssetPartFileName(asset, ""), &asset](const Asset *other) {
        return other && other != &asset && other->type == asset.type && AssetPartFileName(*other, "") == name;
    };
    const Index<Asset> &uids = lib->kinds[AssetKindIndex(asset.type)].by_uid;
    return std::any_of(lib->new_uids.begin(), lib->new_uids.end(), shares) ||
           shares(IndexFind(uids, uint32_t(asset.file_uid)));
}

static void remove_files(FileChange *change, const Asset &asset) {
    FileChangeRemove(change, AssetFileName(asset));
    bool shared = shares_parts(asset);
    for (const char *const *part = asset_kind(asset).parts; *part && !shared; ++part) {
        FileChangeRemove(change, AssetPartFileName(asset, *part));
    }
}

// The uid is what side files and users of the asset know it by, so saving gives it to the asset's files.
static bool add_with_new_uid(AssetSaving *saving, Asset *asset) {
    Asset old = *asset;
    load_parts(asset);
    asset->file_uid = asset->uid;
    saving->ends.push_back([asset, uid = old.file_uid](bool saved) {
        if (saved)
            ListRemove(&lib->new_uids, asset);
        else
            asset->file_uid = uid;
    });
    if (!add_files(saving, asset, asset->object)) return false;
    remove_files(&saving->change, old);
    return true;
}

static bool add(AssetSaving *saving, Asset *asset) {
    size_t first_end = saving->ends.size();
    asset->saving = true;
    saving->assets.emplace_back(asset);
    saving->ends.push_back([asset](bool saved) {
        asset->saving = false;
        if (!saved) asset->flags |= kAssetTouched;
    });
    bool has_uid = asset->file_uid == asset->uid;
    if (has_uid ? add_files(saving, asset, asset->object) : add_with_new_uid(saving, asset)) return true;
    settle(saving, first_end, false);
    return false;
}

// What a file left half built must not replace the file.
static bool is_whole(const Asset &asset) {
    if (!asset.partial) return !(asset.flags & kAssetLoading);
    report(AssetFileName(asset), "isn't saved: it stopped with an error and is loaded only in part. Mend the "
                                 "file and load it again.");
    return false;
}

// Bytes that wait for their place at most: what is lost when the process ends while it saves.
static constexpr uint64_t kMostAside = 64 << 20;

bool AssetSavingAdd(AssetSaving *saving, Asset *asset) {
    if (!asset || !asset->object || !asset_kind(*asset).write || asset->saving) return true;
    bool is_ready = is_whole(*asset) && (!*asset->name || assetfile_check_name(asset->name)) &&
                    (saving->change.size <= kMostAside || AssetSavingCommit(saving));
    if (is_ready) {
        if (add(saving, asset)) return true;
        // Files that wait for their place take room on the disk.
        if (!saving->change.steps.empty() && AssetSavingCommit(saving) && add(saving, asset)) return true;
        report(AssetFileName(*asset), kNotWritten);
    }
    asset->flags |= kAssetTouched;
    return false;
}

void AssetSavingAddNewUids(AssetSaving *saving) {
    ListWalk walk(&lib->new_uids);
    while (Asset *asset = walk.next()) {
        const AssetList &list = lib->kinds[AssetKindIndex(asset->type)];
        Asset *original = asset->file_uid >= 0 ? IndexFind(list.by_uid, uint32_t(asset->file_uid)) : nullptr;
        if (!asset->object && !(original && original->object)) continue;
        lib_load_asset(asset);
        if (!asset->partial) AssetSavingAdd(saving, asset);
    }
}

bool AssetSave(Asset *asset) {
    if (!asset) return true;
    if (!lib_is_writable()) {
        if (fault_state)
            script_tell_slip(fault_state,
                             "Asset.Save does nothing while the game plays. Call it in \".conf\", "
                             "or write a file of your own.");
        return true;
    }
    AssetSaving saving;
    AssetSavingAddNewUids(&saving);
    bool added = AssetSavingAdd(&saving, asset);
    return AssetSavingCommit(&saving) && added;
}

bool LibSaveAssetData(const Asset *asset, const char *part) {
    Stream *data = &lib->data_stream;
    std::string file = AssetPartFileName(*asset, part);
    if (data->data) LvmCompile(data->data, file.c_str(), true, data);
    bool written = FileChangeWrite(&lib->saving->change, file, StreamView(*data));
    lib->saving->complete &= written;
    return written;
}

// The wanted name is looked up as scripts would; the numbered ones are compared as they are.
static std::string free_name(const std::string &text, AssetType type) {
    const Index<Asset> &names = lib->kinds[AssetKindIndex(type)].by_name;
    if (!LibFindAsset(text.c_str(), type) && !IndexFind(names, UtilsHash(text))) return text;
    std::string name;
    uint32_t number = 0;
    do {
        name = utils_numbered_name(std::string_view(text).substr(0, 122), number++, sizeof Asset::name - 1);
    } while (IndexFind(names, UtilsHash(name)));
    return name;
}

uint32_t AssetDuplicate(Asset *asset) {
    if (!asset || !lib_is_writable()) return 0;
    AssetHold hold(asset);
    lib_load_asset(asset);
    if (!asset->object || !asset_kind(*asset).write || !is_whole(*asset)) return 0;
    load_parts(asset);

    std::string text = free_name(asset->name, asset->type) + '@' + std::to_string(UtilsNewUid());
    Asset *copy = LibAddAsset(text.c_str(), asset->type);
    if (!copy) return 0;
    ++lib->revision;
    AssetSaving saving;
    Asset **owner = static_cast<Asset **>(asset->object);
    *owner = copy; // the record writes itself, and its side files, under the copy's name and uid
    UidMap uids("");
    uids.assets[asset->uid] = copy->uid; // likewise what it looks up in itself
    bool written = add_files(&saving, copy, asset->object);
    *owner = asset;
    if (written && AssetSavingCommit(&saving)) return copy->uid;
    report(AssetFileName(*copy), kNotWritten);
    lib_remove_asset(copy);
    return 0;
}

// Where the long bracket that begins here ends; npos when none begins here.
static size_t long_bracket_end(std::string_view text, size_t start) {
    size_t level = text.find_first_not_of('=', start + 1);
    if (text[start] != '[' || level == text.npos || text[level] != '[') return text.npos;
    std::string closing = ']' + std::string(level - start - 1, '=') + ']';
    size_t end = text.find(closing, level + 1);
    return end == text.npos ? text.size() : end + closing.size();
}

static size_t comment_end(std::string_view text, size_t start) {
    size_t end = start + 2 < text.size() ? long_bracket_end(text, start + 2) : text.npos;
    return end != text.npos ? end : std::min(text.find('\n', start), text.size());
}

static size_t string_end(std::string_view text, size_t start) {
    size_t end = start + 1;
    while (end < text.size() && text[end] != text[start]) end += text[end] == '\\' ? 2 : 1;
    return std::min(end + 1, text.size());
}

static bool ends_with_constructor(std::string_view code) {
    code = code.substr(0, code.find_last_not_of(" \t\r\n") + 1);
    return code.ends_with(".New(") || code.ends_with(":New(");
}

// What a new name may hold.
static bool is_plain(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
           std::string_view("$&-/_").find(c) != std::string_view::npos;
}

// Strings and code are the asset's data: of them only the constructor's name changes. In comments the old
// name does too, unless a comment might end elsewhere then.
static void rename_in_text(std::string_view text, const std::string &old_name, const std::string &new_name,
                           Stream *out) {
    LuaText lua = {out, {}};
    bool renamed = false;
    bool in_comments = !old_name.empty() && old_name.find_first_of("[]=") == old_name.npos &&
                       std::all_of(new_name.begin(), new_name.end(), is_plain);
    size_t copied = 0, code = 0;
    auto replace = [&](size_t start, size_t end) {
        StreamAppend(out, text.substr(copied, start - copied));
        copied = end;
    };
    for (size_t i = 0; i < text.size();) {
        size_t start = i;
        if (text[i] == '-' && text.substr(i, 2) == "--") {
            code = i = comment_end(text, i);
            if (!in_comments) continue;
            std::string_view read = text.substr(0, i);
            for (size_t at = start + 2; (at = read.find(old_name, at)) != read.npos; at = copied) {
                replace(at, at + old_name.size());
                StreamAppend(out, new_name);
            }
        } else if (text[i] == '"' || text[i] == '\'') {
            i = string_end(text, i);
            if (renamed || !ends_with_constructor(text.substr(code, start - code))) continue;
            renamed = true;
            if (text.substr(start + 1, i - start - 2) == new_name) continue;
            replace(start, i);
            LuaTextPrint(&lua, "%q", new_name);
        } else {
            size_t end = text[i] == '[' ? long_bracket_end(text, i) : text.npos;
            i = end != text.npos ? end : i + 1;
        }
    }
    replace(text.size(), text.size());
}

static bool is_chunk(const Stream &content) { return StreamView(content).starts_with(LUA_SIGNATURE); }

bool assetfile_rewrite(FileChange *change, const std::string &from, const std::string &to,
                       const std::string &old_name, const std::string &new_name) {
    ScratchStream content, renamed;
    if (!StreamLoad(&content, from.c_str())) return false;
    if (is_chunk(content)) { // what name it holds doesn't matter
        if (from != to) FileChangeMove(change, from, to);
        return true;
    }
    rename_in_text(StreamView(content), old_name, new_name, &renamed);
    if (!FileChangeWrite(change, to, StreamView(renamed), from)) return false;
    if (from != to) FileChangeRemove(change, from);
    return true;
}

bool assetfile_gives_name(const Asset &asset) {
    ScratchStream content, renamed;
    if (!lib_read_file(AssetFileName(asset).c_str(), &content)) return false;
    std::string_view text = StreamView(content);
    if (is_chunk(content)) { // in which a text stands between its length, in four bytes, and a NUL
        return text.find(std::string(3, '\0') + asset.name + '\0') != text.npos;
    }
    rename_in_text(text, "", asset.name, &renamed);
    return StreamView(renamed) == text;
}

// An asset that was never saved has no files.
static bool move_files(const Asset &from, const Asset &to) {
    std::string old_file = AssetFileName(from), new_file = AssetFileName(to);
    if (!UtilsIsFile(old_file.c_str())) return true;
    if (UtilsIsFile(new_file.c_str())) return false;
    FileChange change;
    bool complete = assetfile_rewrite(&change, old_file, new_file, from.name, to.name);
    bool shared = shares_parts(from);
    for (const char *const *part = asset_kind(from).parts; *part; ++part) {
        std::string old_part = AssetPartFileName(from, *part), new_part = AssetPartFileName(to, *part),
                    content;
        if (old_part == new_part || !UtilsIsFile(old_part.c_str())) continue;
        complete = complete && !UtilsIsFile(new_part.c_str());
        if (!shared)
            FileChangeMove(&change, old_part, new_part);
        else
            complete = complete && UtilsReadFile(old_part.c_str(), &content) &&
                       FileChangeWrite(&change, new_part, content, old_part);
    }
    return complete && FileChangeCommit(&change);
}

// A text like "crate.png" is cut before the last character that a name can't hold.
static std::string name_from(std::string_view text) {
    text = text.substr(0, text.find('@'));
    auto last = std::find_if_not(text.rbegin(), text.rend(), is_plain);
    if (last == text.rend()) return std::string(text);
    while (last + 1 != text.rend() && (*last & 0xC0) == 0x80) ++last; // to the first byte of the character
    return std::string(text.begin(), last.base() - 1);
}

void AssetRename(Asset *asset, const char *text) {
    if (!text || strcmp(text, asset->name) == 0 || PackageIsOpen(lib->package)) return;
    std::string name = name_from(text);
    if (!assetfile_check_name(name)) return;
    if (name.size() >= sizeof asset->name) return report(text, "is too long for an asset's name.");
    if (asset->flags & kAssetLoading || asset->saving) {
        return report(asset->name, "can't be renamed while it is loading or being saved.");
    }
    name = free_name(name, asset->type);
    bool is_copy = asset->file_uid >= 0 && asset->file_uid != asset->uid;
    if (is_copy) { // whose side files may be there already, as the original's
        lib_load_asset(asset);
        AssetSave(asset);
    }
    Asset renamed = *asset;
    utils_copy_text(renamed.name, name);
    if (asset->file_uid < 0) renamed.file_uid = asset->uid;
    if (!move_files(*asset, renamed)) return report(AssetFileName(renamed), kNotWritten);
    asset->file_uid = renamed.file_uid;
    if (asset->file_uid == asset->uid) ListRemove(&lib->new_uids, asset);
    lib_rename_entry(asset, name);
}

bool lib_remove_asset(Asset *asset) {
    if (asset->links || asset->flags & kAssetLoading || !lib_is_writable()) return false;
    FileChange change;
    std::string file = AssetFileName(*asset);
    remove_files(&change, *asset);
    if (UtilsIsDir(file.c_str()) || !FileChangeCommit(&change)) {
        report(file, "can't be removed: is the folder write-protected, or a folder in its place?");
        return false;
    }
    lib_remove_entry(asset);
    AssetFree(asset);
    return true;
}

bool LibRemoveAsset(const char *text, AssetType type) {
    Asset *asset = LibFindAsset(text, type);
    return asset && lib_remove_asset(asset);
}
