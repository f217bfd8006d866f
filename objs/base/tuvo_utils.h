// Plain services that everything above uses: names and uids, paths, files, clocks.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

inline constexpr size_t kNameLength = 31;

// What every named record begins with. The uid is its identity across saves; text joins the two as
// "name@uid".
struct Named {
    uint32_t uid = 0;
    char name[kNameLength + 1] = "";
};

// FNV-1a with a zero basis, each byte taken as signed: names, uids and profiler zones are all hashed with it.
constexpr uint32_t UtilsHash(std::string_view text) {
    uint32_t hash = 0;
    for (char c : text) hash = (hash ^ uint32_t(int32_t(static_cast<signed char>(c)))) * 16777619u;
    return hash;
}

// The uid that a look-up text stands for, or 0 when it is a name: a leading number decides, whatever follows
// it.
uint32_t UtilsKeyUid(const char *key);
uint32_t utils_asset_uid(const char *key); // the same for assets, which copied records share
uint32_t UtilsNewUid();                    // from a fresh random UUID
std::string UtilsGetUID();                 // its text, 24 hexadecimal digits

// Splits "name@uid" and gives the name; text without a uid gets a fresh one. A null text gives an empty name.
std::string_view utils_split_name_uid(const char *text, uint32_t *uid);
void utils_parse_name_uid(Named *record, const char *text);
// What such a text can say of the record: nothing of a name that has '@' in it, which has to follow.
Named utils_text_name(const Named &record);

// Copies text into a fixed field, cut to what fits.
void utils_copy_text(char *field, size_t size, std::string_view text);
template <size_t N> void utils_copy_text(char (&field)[N], std::string_view text) {
    utils_copy_text(field, N, text);
}

// Gives a record a name that none of its siblings has, numbered where that is needed: "Cube" becomes "Cube0".
// wanted_is_taken answers by the owner's own look-up, in which a leading number is a uid; numbered names are
// compared with the siblings' own, so that one is always free.
template <class WantedIsTaken, class Siblings>
void utils_make_unique_name(char (&name)[kNameLength + 1], const char *text, WantedIsTaken wanted_is_taken,
                            const Siblings &siblings);
std::string utils_free_name(std::string_view text, const std::vector<std::string_view> &taken);
// "Cube.001", 2 gives "Cube2".
std::string utils_numbered_name(std::string_view text, uint32_t number, size_t longest = kNameLength);

// The name that is nearly the same, be it in another folder; empty when none is.
std::string_view utils_find_meant(std::string_view text, const std::vector<std::string_view> &names);
// Ends a sentence about a name that isn't there: asks for that one.
std::string utils_ask_for_meant(std::string_view text, const std::vector<std::string_view> &names);

// Paths use '/'.
std::string utils_normalize_path(std::string path, bool add_slash);
std::string utils_get_extension(std::string_view path, bool upper); // without its dot; may be empty
std::string_view utils_get_filename(std::string_view path);
std::string_view utils_get_stem(std::string_view path);      // the file's name without its extension
std::string_view utils_get_directory(std::string_view path); // with its last '/'; empty when there is none
bool utils_relative_path(std::string *out, std::string_view path, std::string_view base); // false sets errno

bool UtilsIsDir(const char *path);
bool UtilsIsFile(const char *path);       // an existing regular file that isn't empty
int64_t UtilsFileStamp(const char *path); // another number once the file was written, or has come or gone
bool UtilsMakeDir(std::string_view path, bool absolute);             // the path ends in '/'
void utils_remove_tree(const std::string &folder, bool remove_self); // folder ends in '/'
bool UtilsFileCopy(const char *source, const char *destination);
int UtilsBinaryToHeader(const char *path);

// Reads a whole regular file; false when it can't be read.
bool UtilsReadFile(const char *path, std::string *content);
// Replaces a file only when all of it was written; the old one stays as it was otherwise.
bool UtilsWriteFile(const char *path, const void *data, size_t size);
// Writes only the new file that is to replace the old one. False, and nothing is left, when that can't be.
bool UtilsWriteSuccessor(const char *path, const char *old, const void *data, size_t size);

std::string UtilsGetUser();
std::string UtilsGetHome(std::string_view program_path); // makes the folder
std::string UtilsGetExtern(std::string_view package_path);

std::string utils_get_local_ip(); // dotted; empty when the host's own name doesn't resolve
uint32_t UtilsGetCurrentMemory(); // bytes of the process in RAM
uint32_t UtilsGetMemoryPeak();
void UtilsCpuSleep(uint32_t microseconds); // whole milliseconds of them
void UtilsPrintLegal();                    // the notices of the libraries inside

// Between the two calls a fault in native code (SIGILL, SIGSEGV, SIGFPE) is thrown as a UtilsFault.
struct UtilsFault {
    int signal;
};
void utils_catch_signals();
void utils_restore_signals();

uint32_t UtilsCrc32(std::string_view text); // the one of IEEE 802.3

// Each byte as a backslash and three decimal digits, which Lua text reads back exactly.
std::string utils_escape_bytes(std::string_view data);
bool utils_match_any(const char *pattern, const char *text); // alternatives are separated by '|'

// Clocks that wrap; only differences count. They go on evenly when the system's time is set.
uint32_t utils_milliseconds();
uint32_t utils_microseconds();

template <class WantedIsTaken, class Siblings>
void utils_make_unique_name(char (&name)[kNameLength + 1], const char *text, WantedIsTaken wanted_is_taken,
                            const Siblings &siblings) {
    if (!text) return;
    std::string wanted(std::string_view(text).substr(0, kNameLength));
    if (wanted == name) return;
    if (wanted_is_taken(wanted.c_str())) {
        std::vector<std::string_view> taken;
        for (const auto *sibling : siblings) taken.push_back(sibling->name);
        wanted = utils_free_name(wanted, taken);
    }
    utils_copy_text(name, wanted);
}
