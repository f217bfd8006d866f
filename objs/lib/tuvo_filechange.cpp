#include "objs/lib/tuvo_filechange.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_utils.h"
#include "objs/platform/tuvo_platform.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

static const std::string kFolder = ".~saving", kList = kFolder + "/list";

static struct {
    int folder = -1;    // locked while there are changes
    int changes = 0;    // a script may make one while another is being prepared
    uint32_t names = 0; // that were given to files aside
} project;

static std::string name_aside() { return kFolder + '/' + std::to_string(++project.names); }
static bool is_aside(const std::string &path) { return path.starts_with(kFolder + '/'); }

static bool is_there(const std::string &path) {
    std::error_code error;
    return fs::exists(fs::symlink_status(path, error));
}

bool lib_is_inside(const std::string &path) {
    std::error_code error;
    for (size_t start = 0, slash; start < path.size(); start = slash + 1) {
        slash = std::min(path.find('/', start), path.size());
        std::string part = path.substr(start, slash - start);
        if (part.empty() || part == "." || part == "..") return false;
        if (slash < path.size() && fs::is_symlink(path.substr(0, slash), error)) return false;
    }
    return !path.empty();
}

// Folders of a project may lie on other disks.
static bool move(const std::string &from, const std::string &to) {
    if (rename(from.c_str(), to.c_str()) == 0) return true;
    return errno == EXDEV && UtilsFileCopy(from.c_str(), to.c_str()) && platform_flush({to}) &&
           remove(from.c_str()) == 0;
}

// Steps are known by the places of their files alone, so that a change can go on after any interruption: one
// is done when nothing lies at its start any more.
static bool take(const FileStep &step) {
    if (!is_there(step.from)) return true;
    UtilsMakeDir(step.to, false);
    return (!is_there(step.to) || move(step.to, step.old)) && move(step.from, step.to);
}

static bool take_back(const FileStep &step) {
    bool taken = !is_there(step.from) && is_there(step.to);
    return (!taken || move(step.to, step.from)) && (!is_there(step.old) || move(step.old, step.to));
}

// The list goes once the files are all new or all old. File systems keep the order of renaming and removing,
// so it is never gone before that is on the disk.
static bool carry_out(const std::vector<FileStep> &steps) {
    auto failed = std::find_if_not(steps.begin(), steps.end(), take);
    bool settled = true;
    if (failed != steps.end()) {
        LogPrint("\"%s\" can't take its place: %s\n", failed->to.c_str(), strerror(errno));
        for (auto step = failed + 1; step != steps.begin();) settled &= take_back(*--step);
    }
    if (settled) remove(kList.c_str());
    return failed == steps.end();
}

// The count tells whether the list is complete. Each text ends with a NUL.
static std::string list_text(const std::vector<FileStep> &steps) {
    std::string text = std::to_string(steps.size()) + '\0';
    for (const FileStep &step : steps) {
        for (const std::string *path : {&step.from, &step.to, &step.old}) text += *path + '\0';
    }
    return text;
}

static std::vector<FileStep> read_list() {
    std::string text;
    std::vector<std::string> parts;
    UtilsReadFile(kList.c_str(), &text);
    for (size_t start = 0, end; (end = text.find('\0', start)) != text.npos; start = end + 1) {
        parts.push_back(text.substr(start, end - start));
    }
    std::vector<FileStep> steps;
    for (size_t i = 1; i + 2 < parts.size(); i += 3) steps.push_back({parts[i], parts[i + 1], parts[i + 2]});
    bool complete = text == list_text(steps) && std::all_of(parts.begin(), parts.end(), lib_is_inside);
    return complete ? steps : std::vector<FileStep>();
}

static void finish_interrupted() {
    std::error_code error;
    if (!is_there(kFolder)) return;
    carry_out(read_list());
    if (!is_there(kList)) fs::remove_all(kFolder, error);
}

FileChange::FileChange() {
    if (project.changes++) return;
    project.folder = open(".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    while (flock(project.folder, LOCK_EX) != 0 && errno == EINTR) {}
    finish_interrupted();
}

FileChange::~FileChange() {
    FileChangeForget(this, 0);
    if (--project.changes) return;
    remove(kFolder.c_str()); // unless something in it is still needed
    close(project.folder);
}

static bool holds(const std::string &path, std::string_view content) {
    std::error_code error;
    std::string held;
    return fs::file_size(path, error) == content.size() && !error && UtilsReadFile(path.c_str(), &held) &&
           held == content;
}

// Whether the file's folder, or the last one above it that there is, can be written.
static bool can_be_placed(fs::path path) {
    do path = path.parent_path();
    while (!path.empty() && !is_there(path));
    if (path.empty()) path = ".";
    return UtilsIsDir(path.c_str()) && access(path.c_str(), W_OK) == 0;
}

bool FileChangeWrite(FileChange *change, const std::string &path, std::string_view content,
                     const std::string &old) {
    if (path == old && holds(path, content)) return true;
    FileStep step = {name_aside(), path, name_aside()};
    mkdir(kFolder.c_str(), 0777);
    if (!can_be_placed(path) ||
        !UtilsWriteSuccessor(step.from.c_str(), old.c_str(), content.data(), content.size())) {
        return false;
    }
    change->steps.push_back(step);
    change->size += content.size();
    return true;
}

void FileChangeMove(FileChange *change, const std::string &from, const std::string &to) {
    change->steps.push_back({from, to, name_aside()});
}

void FileChangeRemove(FileChange *change, const std::string &path) {
    if (is_there(path)) FileChangeMove(change, path, name_aside());
}

void FileChangeForget(FileChange *change, size_t first) {
    bool needed = is_there(kList);
    for (size_t i = first; i < change->steps.size() && !needed; ++i) {
        const FileStep &step = change->steps[i];
        for (const std::string *path : {&step.from, &step.to, &step.old}) {
            if (is_aside(*path)) remove(path->c_str());
        }
    }
    change->steps.resize(first);
    if (!first) change->size = 0;
}

// What the list names has to be on the disk before it. A change that only removes files needs no such care,
// which would take longer than all the rest.
static bool write_list(const std::vector<FileStep> &steps) {
    std::vector<std::string> written;
    bool only_removes = true;
    for (const FileStep &step : steps) {
        if (is_aside(step.from)) written.push_back(step.from);
        only_removes &= is_aside(step.to);
    }
    std::string text = list_text(steps);
    mkdir(kFolder.c_str(), 0777);
    return platform_flush(written) &&
           UtilsWriteSuccessor(kList.c_str(), kList.c_str(), text.data(), text.size()) &&
           (only_removes || platform_flush({kList, kFolder}));
}

bool FileChangeCommit(FileChange *change) {
    if (change->steps.empty()) return true;
    bool done = !is_there(kList); // one that couldn't be settled
    if (done && !write_list(change->steps)) {
        LogPrint("The project's files stay as they are: is the disk full, or the folder write-protected?\n");
        remove(kList.c_str());
        done = false;
    }
    done = done && carry_out(change->steps);
    FileChangeForget(change, 0);
    return done;
}
