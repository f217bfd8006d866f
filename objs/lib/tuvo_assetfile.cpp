#include "objs/lib/tuvo_assetfile.h"

#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_sidedata.h"
#include "objs/lvm/tuvo_chunk.h"
#include "objs/lvm/tuvo_lvm.h"

#include <algorithm>
#include <cstdio>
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

bool lib_is_inside(const std::string &path) {
    std::error_code error;
    for (size_t start = 0, slash; start < path.size(); start = slash + 1) {
        slash = std::min(path.find('/', start), path.size());
        std::string part = path.substr(start, slash - start);
        if (part.empty() || part == "." || part == "..") return false;
        if (std::filesystem::is_symlink(path.substr(0, slash), error)) return false;
    }
    return !path.empty();
}

static bool write_file(Asset *asset, void *record) {
    AssetHold hold(asset);
    ScratchStream stream;
    stream.growth = kStreamLargeSteps; // a scene's text is written in millions of pieces
    LuaText text = {&stream, {}};
    std::string file = AssetFileName(*asset);
    UtilsMakeDir(file, false);
    lib->part_lost = false;
    asset_kind(*asset).write(record, &text);
    bool is_complete = stream.size && text.complete;
    if (is_complete && lib->flags & kLibPrecompile) LvmCompile(stream.data, file.c_str(), true, &stream);
    if (is_complete && !lib->part_lost && StreamStore(stream, file.c_str())) return true;
    report(file, kNotWritten);
    return false;
}

// What a file left half built must not replace the file.
static bool is_whole(const Asset &asset) {
    if (!asset.partial) return !(asset.flags & kAssetLoading);
    report(AssetFileName(asset), "isn't saved: it stopped with an error and is loaded only in part. Mend the "
                                 "file and load it again.");
    return false;
}

// The uid is what side files and users of the asset know it by, so saving gives it to a file without one.
static bool write_numbered_file(Asset *asset) {
    std::string unnumbered_file = AssetFileName(*asset);
    asset->unnumbered = false;
    asset->unnumbered = !write_file(asset, asset->object);
    if (!asset->unnumbered) remove(unnumbered_file.c_str());
    return !asset->unnumbered;
}

bool AssetSave(Asset *asset) {
    if (!asset || !asset->object || !asset_kind(*asset).write || !lib_is_writable()) return true;
    if (!is_whole(*asset)) return false;
    return asset->unnumbered ? write_numbered_file(asset) : write_file(asset, asset->object);
}

bool LibSaveAssetData(const Asset *asset, const char *part) {
    if (!lib_is_writable()) return false;
    Stream *data = &lib->data_stream;
    std::string file = AssetPartFileName(*asset, part);
    if (data->data) LvmCompile(data->data, file.c_str(), true, data);
    if (StreamStore(*data, file.c_str())) return true;
    lib->part_lost = true;
    return false;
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
    for (const char *const *part = asset_kind(*asset).parts; *part; ++part) {
        SideDataLoad(asset, *part);
    }

    std::string text = free_name(asset->name, asset->type) + '@' + std::to_string(UtilsNewUid());
    Asset *copy = LibAddAsset(text.c_str(), asset->type);
    ++lib->revision;
    Asset **owner = static_cast<Asset **>(asset->object);
    *owner = copy; // the record writes itself, and its side files, under the copy's name and uid
    bool written = write_file(copy, asset->object);
    *owner = asset;
    if (written) return copy->uid;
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
            replace(start, i);
            LuaTextPrint(&lua, "%q", new_name);
            renamed = true;
        } else {
            size_t end = text[i] == '[' ? long_bracket_end(text, i) : text.npos;
            i = end != text.npos ? end : i + 1;
        }
    }
    replace(text.size(), text.size());
}

static uint32_t read_u32(const std::string &chunk, size_t at) {
    uint32_t number;
    memcpy(&number, chunk.data() + at, sizeof number);
    return number;
}

static void write_u32(std::string *chunk, size_t at, uint32_t number) {
    memcpy(chunk->data() + at, &number, sizeof number);
}

// In a binary chunk a text constant is its type, its length with the NUL, and the text.
static std::string chunk_constant(const std::string &text) {
    std::string constant(5, LUA_TSTRING);
    write_u32(&constant, 1, uint32_t(text.size() + 1));
    return constant + text + '\0';
}

static size_t constant_size(const std::string &chunk, size_t at) {
    switch (chunk[at]) {
    case LUA_TSTRING:
        return 5 + read_u32(chunk, at + 1);
    case LUA_TNUMBER:
        return 1 + sizeof(lua_Number);
    default:
        return chunk[at] == LUA_TBOOLEAN ? 2 : 1;
    }
}

// The constructor runs first, so that the first instruction to load the old name is the one that passes it.
// Other instructions may use the same constant: the new name gets one of its own.
static void rename_in_code(std::string *chunk, const std::string &old_name, const std::string &new_name) {
    static constexpr uint32_t kOpcode = 0x3F, kLoadConstant = 1, kConstantShift = 14;
    size_t code = 12 + 4 + read_u32(*chunk, 12) + 12; // after the header, the source's name and the like
    size_t constants = code + 4 + 4 * read_u32(*chunk, code), end = constants + 4;
    uint32_t count = read_u32(*chunk, constants), old_index = count;
    for (uint32_t i = 0; i < count; ++i) {
        size_t size = constant_size(*chunk, end);
        if (chunk->compare(end, size, chunk_constant(old_name)) == 0) old_index = i;
        end += size;
    }
    for (size_t at = code + 4; at < constants; at += 4) {
        uint32_t instruction = read_u32(*chunk, at), rest = instruction % (1 << kConstantShift);
        if ((instruction & kOpcode) != kLoadConstant || instruction >> kConstantShift != old_index) continue;
        write_u32(chunk, at, rest | count << kConstantShift);
        write_u32(chunk, constants, count + 1);
        chunk->insert(end, chunk_constant(new_name));
        return;
    }
}

static void rename_in_chunk(std::string_view content, const std::string &old_name,
                            const std::string &new_name, Stream *out) {
    std::string chunk(content);
    bool is_sound = ChunkLoad(lvm->state, content, "") == 0;
    lua_pop(lvm->state, 1);
    if (is_sound) rename_in_code(&chunk, old_name, new_name);
    StreamSetData(out, chunk);
}

bool assetfile_rewrite(const std::string &from, const std::string &to, const std::string &old_name,
                       const std::string &new_name) {
    ScratchStream content, renamed;
    if (!StreamLoad(&content, from.c_str())) return false;
    bool is_chunk = StreamView(content).starts_with(LUA_SIGNATURE);
    if (is_chunk && old_name.empty()) return true;
    (is_chunk ? rename_in_chunk : rename_in_text)(StreamView(content), old_name, new_name, &renamed);
    if (from == to && StreamView(renamed) == StreamView(content)) return true;
    return StreamStore(renamed, to.c_str());
}

// Either all of the asset's files move or none does. An asset that was never saved has none.
static bool move_files(const Asset &from, const Asset &to) {
    std::string old_file = AssetFileName(from), new_file = AssetFileName(to);
    if (!UtilsIsFile(old_file.c_str())) return true;
    if (UtilsIsFile(new_file.c_str())) return false;
    UtilsMakeDir(new_file, false);
    bool complete = true;
    std::vector<std::pair<std::string, std::string>> moved;
    for (const char *const *part = asset_kind(from).parts; *part; ++part) {
        std::string old_part = AssetPartFileName(from, *part), new_part = AssetPartFileName(to, *part);
        if (old_part == new_part || !UtilsIsFile(old_part.c_str())) continue;
        complete =
            complete && !UtilsIsFile(new_part.c_str()) && rename(old_part.c_str(), new_part.c_str()) == 0;
        if (complete) moved.emplace_back(old_part, new_part);
    }
    if (complete && assetfile_rewrite(old_file, new_file, from.name, to.name)) {
        remove(old_file.c_str());
        return true;
    }
    for (const auto &[old_part, new_part] : moved) rename(new_part.c_str(), old_part.c_str());
    return false;
}

// A text like "crate.png" is cut before the last character that a name can't hold.
static std::string name_from(std::string_view text) {
    text = text.substr(0, text.find('@'));
    auto last = std::find_if_not(text.rbegin(), text.rend(), is_plain);
    return std::string(text.begin(), last == text.rend() ? text.end() : last.base() - 1);
}

void AssetRename(Asset *asset, const char *text) {
    if (!text || strcmp(text, asset->name) == 0 || PackageIsOpen(lib->package)) return;
    std::string name = name_from(text);
    if (!lib_is_inside(name) || name.back() == '/' || name.size() >= sizeof asset->name) {
        return report(text,
                      "can't be an asset's name: that has 1 to 127 characters and stays in the project.");
    }
    if (asset->flags & kAssetLoading) return report(asset->name, "can't be renamed while it is loading.");
    name = free_name(name, asset->type);
    Asset renamed = *asset;
    utils_copy_text(renamed.name, name);
    renamed.unnumbered = false;
    if (!move_files(*asset, renamed)) return report(AssetFileName(renamed), kNotWritten);
    asset->unnumbered = false;
    lib_rename_entry(asset, name);
}

bool lib_remove_asset(Asset *asset) {
    if (asset->links || asset->flags & kAssetLoading || !lib_is_writable()) return false;
    remove(AssetFileName(*asset).c_str());
    for (const char *const *part = asset_kind(*asset).parts; *part; ++part) {
        remove(AssetPartFileName(*asset, *part).c_str());
    }
    lib_remove_entry(asset);
    AssetFree(asset);
    return true;
}

bool LibRemoveAsset(const char *text, AssetType type) {
    Asset *asset = LibFindAsset(text, type);
    return asset && lib_remove_asset(asset);
}
