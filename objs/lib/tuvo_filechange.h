// Files of the project that change together: all of them or none, whatever ends the process or stops the
// machine meanwhile.
//
// New files are written aside, to the project's folder ".~saving", and reach the disk there. Then a list of
// all that takes another place is written beside them, and from then on the change counts: it is carried out
// at once, or by whoever opens the project next. What has no complete list never happened.
//
//     FileChange change;
//     if (FileChangeWrite(&change, "props/crate@7.msh", text)) FileChangeCommit(&change);
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct FileStep {
    std::string from, to;
    std::string old; // where what lay at its new place waits until all is done
};

// Other processes that have the project open wait with their changes while there is one.
struct FileChange {
    FileChange(); // goes on with a change that was interrupted
    ~FileChange();
    FileChange(const FileChange &) = delete;
    FileChange &operator=(const FileChange &) = delete;

    std::vector<FileStep> steps;
    uint64_t size = 0; // bytes that are written aside
};

// A file that holds the same already stays. The new one gets the permissions of the old one, which may lie
// elsewhere. False when it can't be written; the rest of the change stays as it is.
bool FileChangeWrite(FileChange *change, const std::string &path, std::string_view content,
                     const std::string &old);
inline bool FileChangeWrite(FileChange *change, const std::string &path, std::string_view content) {
    return FileChangeWrite(change, path, content, path);
}
void FileChangeMove(FileChange *change, const std::string &from, const std::string &to); // folders as well
void FileChangeRemove(FileChange *change, const std::string &path);
void FileChangeForget(FileChange *change, size_t first); // that step and those after it

// False when nothing has changed. Either way the change is over, and its record can take the next one.
bool FileChangeCommit(FileChange *change);

// Whether a relative path stays inside the project: by its parts, and through no folder that is a link.
bool lib_is_inside(const std::string &path);
