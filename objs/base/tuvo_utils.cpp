#include "objs/base/tuvo_utils.h"

#include "objs/base/tuvo_uidmap.h"
#include "objs/platform/tuvo_net.h"
#include "objs/platform/tuvo_platform.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <numeric>
#include <thread>
#include <utility>

namespace fs = std::filesystem;

static uint32_t read_uid(const char *key) {
    if (!key) return 0;
    while (isspace(static_cast<unsigned char>(*key))) ++key;
    bool negative = *key == '-';
    if (negative || *key == '+') ++key;
    uint32_t uid = 0;
    for (; *key >= '0' && *key <= '9'; ++key) uid = uid * 10 + uint32_t(*key - '0');
    return negative ? 0 - uid : uid;
}

uint32_t UtilsKeyUid(const char *key) { return UidMapGet(read_uid(key)); }
uint32_t utils_asset_uid(const char *key) { return UidMapGetAsset(read_uid(key)); }

std::string UtilsGetUID() {
    uint8_t bytes[16];
    if (!platform_random(bytes, sizeof bytes)) {
        puts("system failed to generate random data.");
        exit(EXIT_FAILURE);
    }
    bytes[6] = (bytes[6] & 0x0F) | 0x40; // version 4 of the UUID
    bytes[8] = (bytes[8] & 0x3F) | 0x80; // and its variant
    std::string text;
    for (int i = 0; i < 12; ++i) {
        text += "0123456789abcdef"[bytes[i] >> 4];
        text += "0123456789abcdef"[bytes[i] & 15];
    }
    return text;
}

uint32_t UtilsNewUid() { return UtilsHash(UtilsGetUID()); }

std::string_view utils_split_name_uid(const char *text, uint32_t *uid) {
    std::string_view name = text ? text : "";
    size_t at = name.find('@');
    *uid = at == name.npos ? UtilsNewUid() : UtilsKeyUid(text + at + 1);
    return name.substr(0, at);
}

void utils_parse_name_uid(Named *record, const char *text) {
    utils_copy_text(record->name, utils_split_name_uid(text, &record->uid));
}

Named utils_text_name(const Named &record) {
    Named shown = record;
    if (strchr(shown.name, '@')) *shown.name = '\0';
    return shown;
}

void utils_copy_text(char *field, size_t size, std::string_view text) {
    if (size == 0) return;
    size_t length = std::min(text.size(), size - 1);
    if (length) memmove(field, text.data(), length); // no text may have no address
    field[length] = 0;
}

// "Cube.001" gives "Cube". Up to four digits fit behind it.
static std::string_view get_unnumbered(std::string_view text, size_t longest) {
    std::string_view base = text.substr(0, longest - 4);
    size_t last = base.find_last_not_of("0123456789-.");
    return last == base.npos ? base : base.substr(0, last + 1);
}

std::string utils_numbered_name(std::string_view text, uint32_t number, size_t longest) {
    std::string digits = std::to_string(number);
    return std::string(get_unnumbered(text, longest).substr(0, longest - digits.size())) + digits;
}

// Thousands may share a name, and each of them comes here: so theirs are read once, as numbers.
std::string utils_free_name(std::string_view text, const std::vector<std::string_view> &taken) {
    std::string_view base = get_unnumbered(text, kNameLength);
    std::vector<bool> numbers(taken.size() + 1);
    size_t most_digits = std::to_string(taken.size()).size();
    for (std::string_view name : taken) {
        for (size_t digits = 1; digits <= most_digits; ++digits) {
            std::string_view start = base.substr(0, kNameLength - digits);
            if (name.size() != start.size() + digits || !name.starts_with(start)) continue;
            size_t number = 0;
            const char *first = name.data() + start.size(), *last = first + digits;
            bool is_number =
                (digits == 1 || *first != '0') && std::from_chars(first, last, number).ptr == last;
            if (is_number && number < numbers.size()) numbers[number] = true;
        }
    }
    size_t number = size_t(std::ranges::find(numbers, false) - numbers.begin());
    return utils_numbered_name(text, uint32_t(number));
}

// How many letters have to be put in, left out or changed.
static size_t count_changes(std::string_view from, std::string_view to) {
    std::vector<size_t> changes(to.size() + 1); // from the part of "from" so far to each beginning of "to"
    std::iota(changes.begin(), changes.end(), 0);
    for (size_t i = 0; i < from.size(); ++i) {
        size_t before = std::exchange(changes[0], i + 1);
        for (size_t j = 0; j < to.size(); ++j) {
            size_t changed = before + (tolower(from[i]) != tolower(to[j]));
            before = changes[j + 1];
            changes[j + 1] = std::min({changed, changes[j] + 1, before + 1});
        }
    }
    return changes.back();
}

std::string_view utils_find_meant(std::string_view text, const std::vector<std::string_view> &names) {
    size_t fewest = text.size() < 3 ? 1 : text.size() / 3 + 2; // from there on it is another word
    std::string_view meant;
    for (std::string_view name : names) {
        size_t changes = std::min(count_changes(text, name), count_changes(text, utils_get_filename(name)));
        if (changes >= fewest) continue;
        fewest = changes;
        meant = name;
    }
    return meant;
}

std::string utils_ask_for_meant(std::string_view text, const std::vector<std::string_view> &names) {
    std::string_view meant = utils_find_meant(text, names);
    if (meant == text) return ": it begins with a number, which is taken for a uid.";
    return meant.empty() ? "." : ". Is it \"" + std::string(meant) + "\"?";
}

std::string utils_normalize_path(std::string path, bool add_slash) {
    for (char &c : path) {
        if (c == '\\') c = '/';
    }
    if (add_slash && !path.empty() && path.back() != '/') path += '/';
    return path;
}

std::string_view utils_get_filename(std::string_view path) { return path.substr(path.rfind('/') + 1); }
std::string_view utils_get_directory(std::string_view path) { return path.substr(0, path.rfind('/') + 1); }

std::string_view utils_get_stem(std::string_view path) {
    std::string_view file = utils_get_filename(path);
    return file.substr(0, file.rfind('.'));
}

std::string utils_get_extension(std::string_view path, bool upper) {
    std::string_view file = utils_get_filename(path);
    std::string extension(file.substr(std::min(utils_get_stem(file).size() + 1, file.size())));
    if (upper) {
        for (char &c : extension) {
            if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
        }
    }
    return extension;
}

static bool has_drive(std::string_view path) { return path.size() > 1 && path[1] == ':'; }

bool utils_relative_path(std::string *out, std::string_view path, std::string_view base) {
    *out = path;
    if (has_drive(path) && has_drive(base) && path[0] == base[0]) {
        path.remove_prefix(2);
        base.remove_prefix(2);
    }
    if (!path.starts_with('/')) return true;
    if (!base.starts_with('/')) {
        errno = EINVAL;
        return false;
    }
    size_t same = std::mismatch(path.begin(), path.end(), base.begin(), base.end()).first - path.begin();
    std::string_view path_rest = path.substr(same), base_rest = base.substr(same);
    if ((path_rest.empty() || path_rest == "/") && (base_rest.empty() || base_rest == "/")) {
        *out = path.back() == '/' ? "./" : ".";
        return true;
    }
    bool whole_component = (path_rest.empty() && base_rest.starts_with('/')) ||
                           (path_rest.starts_with('/') && base_rest.empty());
    size_t branch = whole_component ? same : path.rfind('/', same - 1);
    out->clear();
    for (size_t i = branch; i + 1 < base.size(); ++i) {
        if (base[i] == '/') *out += "../";
    }
    if (branch < path.size()) {
        *out += path.substr(branch + 1);
    } else {
        out->pop_back();
    }
    return true;
}

bool UtilsIsDir(const char *path) {
    std::error_code error;
    return path && fs::is_directory(path, error);
}

bool UtilsIsFile(const char *path) {
    std::error_code error;
    return path && fs::is_regular_file(path, error) && fs::file_size(path, error) != 0 && !error;
}

int64_t UtilsFileStamp(const char *path) {
    std::error_code error;
    int64_t time = fs::last_write_time(path, error).time_since_epoch().count();
    // The clocks of files are slow: two versions may have one time.
    return error ? -1 : time + int64_t(fs::file_size(path, error));
}

bool UtilsMakeDir(std::string_view path, bool absolute) {
    std::string_view folders = utils_get_directory(path);
    std::string built = absolute && folders.starts_with('/') ? "/" : "";
    bool made = false;
    while (!folders.empty()) {
        size_t slash = folders.find('/');
        if (slash != 0) {
            built += folders.substr(0, slash + 1);
            std::error_code error;
            made = fs::create_directory(built, error);
        }
        folders.remove_prefix(slash + 1);
    }
    return made;
}

void utils_remove_tree(const std::string &folder, bool remove_self) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::string name = entry->path().filename();
        fs::file_type type = entry->symlink_status(error).type();
        bool hidden = name[0] == '.' && !(name[1] >= '0' && name[1] <= '9');
        if (type == fs::file_type::directory && !hidden) {
            utils_remove_tree(folder + name + '/', true);
        } else if (type == fs::file_type::symlink || (type == fs::file_type::regular && name.size() > 2)) {
            fs::remove(entry->path(), error);
        }
    }
    if (remove_self) fs::remove(folder, error);
}

static FILE *open_regular_file(const char *path) {
    std::error_code error;
    return path && fs::is_regular_file(path, error) ? fopen(path, "rb") : nullptr;
}

bool UtilsReadFile(const char *path, std::string *content) {
    FILE *file = open_regular_file(path);
    if (!file) return false;
    std::error_code error;
    uintmax_t size = fs::file_size(path, error);
    content->resize(error ? 0 : size);
    content->resize(fread(content->data(), 1, content->size(), file));
    bool read = !error && !ferror(file);
    fclose(file);
    return read;
}

static fs::path follow_links(fs::path path) {
    std::error_code error;
    for (int links = 0; links < 40 && fs::is_symlink(path, error); ++links) {
        path = path.parent_path() / fs::read_symlink(path, error);
    }
    return path;
}

// Writes a new file that is to take the old one's place, with its permissions.
template <class Write> static bool write_successor(const fs::path &path, const fs::path &old, Write write) {
    std::error_code error;
    fs::file_status status = fs::status(old, error);
    if (fs::exists(status)) {
        FILE *writable = fs::is_regular_file(status) ? fopen(old.c_str(), "r+b") : nullptr;
        if (!writable) return false;
        fclose(writable);
    }
    FILE *file = fopen(path.c_str(), "wbx");
    if (!file) return false;
    error.clear();
    bool is_alike = !fs::exists(status) || fs::status(path, error).permissions() == status.permissions();
    if (!is_alike) fs::permissions(path, status.permissions(), error); // which shared folders may refuse
    bool written = !error && write(file);
    written = fclose(file) == 0 && written;
    if (!written) fs::remove(path, error);
    return written;
}

// The new content grows beside the old file and takes its place when it is complete.
template <class Write> static bool replace_file(const char *path, Write write) {
    std::error_code error;
    fs::path target = follow_links(path), temporary = target.parent_path() / (".~" + UtilsGetUID());
    if (!write_successor(temporary, target, write)) return false;
    fs::rename(temporary, target, error);
    if (!error) return true;
    fs::remove(temporary, error);
    return false;
}

static auto writer(const void *data, size_t size) {
    return [=](FILE *file) { return fwrite(data, 1, size, file) == size; };
}

bool UtilsWriteSuccessor(const char *path, const char *old, const void *data, size_t size) {
    return write_successor(path, old, writer(data, size));
}

bool UtilsWriteFile(const char *path, const void *data, size_t size) {
    return path && replace_file(path, writer(data, size));
}

static bool copy_content(FILE *from, FILE *to) {
    char chunk[65536];
    while (size_t size = fread(chunk, 1, sizeof chunk, from)) {
        if (fwrite(chunk, 1, size, to) != size) return false;
    }
    return !ferror(from);
}

bool UtilsFileCopy(const char *source, const char *destination) {
    FILE *from = open_regular_file(source);
    if (!from) return false;
    std::error_code error;
    bool copied = destination && !fs::equivalent(source, destination, error) &&
                  replace_file(destination, [&](FILE *to) { return copy_content(from, to); });
    fclose(from);
    return copied;
}

int UtilsBinaryToHeader(const char *path) {
    std::string data;
    if (!UtilsReadFile(path, &data)) return -1;
    std::string name(utils_get_stem(path)), header = std::string(utils_get_directory(path)) + name + ".h";
    std::error_code error;
    if (fs::equivalent(path, header, error)) return -2;

    std::string text = "static const unsigned char " + name + "[ " + std::to_string(data.size()) + " ] = {\n";
    text.reserve(text.size() + data.size() * 5 + data.size() / 16 + 2);
    for (size_t i = 0; i < data.size(); ++i) {
        char number[8];
        snprintf(number, sizeof number, "%3d", uint8_t(data[i]));
        text += number;
        if (i + 1 < data.size()) text += ", ";
        if (i % 16 == 15) text += '\n';
    }
    text += "};";
    return UtilsWriteFile(header.c_str(), text.data(), text.size()) ? 0 : -2;
}

std::string UtilsGetUser() {
    const char *home = getenv("HOME");
    return utils_normalize_path(home ? home : platform_user_folder(), true);
}

std::string UtilsGetHome(std::string_view program_path) {
    std::string home = UtilsGetUser() + '.' + std::string(utils_get_stem(program_path)) + '/';
    if (!UtilsIsDir(home.c_str())) UtilsMakeDir(home, true);
    return home;
}

std::string UtilsGetExtern(std::string_view package_path) {
    return std::string(utils_get_directory(package_path)) + "extern/";
}

std::string utils_get_local_ip() { return net_local_address(); }

uint32_t UtilsGetCurrentMemory() { return uint32_t(platform_memory()); }
uint32_t UtilsGetMemoryPeak() { return uint32_t(platform_memory_peak()); }

void UtilsCpuSleep(uint32_t microseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(uint32_t(float(microseconds) * 0.001f)));
}

static constexpr int kFaults[] = {SIGILL, SIGSEGV, SIGFPE};
static struct sigaction previous_handlers[std::size(kFaults)];

static void utils_on_signal(int signal) { throw UtilsFault{signal}; }

void utils_catch_signals() {
    struct sigaction action = {};
    action.sa_handler = utils_on_signal;
    action.sa_flags = SA_NODEFER; // the handler never returns, and the next fault must reach it too
    for (size_t i = 0; i < std::size(kFaults); ++i) sigaction(kFaults[i], &action, &previous_handlers[i]);
}

void utils_restore_signals() {
    for (size_t i = 0; i < std::size(kFaults); ++i) sigaction(kFaults[i], &previous_handlers[i], nullptr);
}

uint32_t UtilsCrc32(std::string_view text) {
    uint32_t crc = 0xFFFFFFFF;
    for (char c : text) {
        crc ^= uint8_t(c);
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
    }
    return ~crc;
}

std::string utils_escape_bytes(std::string_view data) {
    static constexpr auto kEscapes = [] {
        std::array<std::array<char, 4>, 256> escapes = {};
        for (int i = 0; i < 256; ++i) {
            escapes[i] = {'\\', char('0' + i / 100), char('0' + i / 10 % 10), char('0' + i % 10)};
        }
        return escapes;
    }();
    std::string text(data.size() * 4, 0);
    char *out = text.data();
    for (char c : data) {
        memcpy(out, &kEscapes[uint8_t(c)], 4);
        out += 4;
    }
    return text;
}

bool utils_match_any(const char *pattern, const char *text) {
    std::string_view rest = pattern, searched = text;
    if (rest.find('|') == rest.npos) return searched.find(rest) != searched.npos;
    while (!rest.empty()) {
        std::string_view alternative = rest.substr(0, rest.find('|'));
        if (!alternative.empty() && searched.find(alternative) != searched.npos) return true;
        rest.remove_prefix(std::min(alternative.size() + 1, rest.size()));
    }
    return false;
}

template <class Unit> static uint32_t steady_time() {
    return uint32_t(
        std::chrono::duration_cast<Unit>(std::chrono::steady_clock::now().time_since_epoch()).count());
}

uint32_t utils_milliseconds() { return steady_time<std::chrono::milliseconds>(); }
uint32_t utils_microseconds() { return steady_time<std::chrono::microseconds>(); }
