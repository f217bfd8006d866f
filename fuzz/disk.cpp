// The engine and the C++ library find these functions before the system's, which do the work.
#include "fuzz/disk.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <dlfcn.h>
#include <sys/stat.h>

// Calls are numbered from 1, so a broken call of 0 is never reached and the run only counts.
static struct {
    bool counts = false;
    std::string way;
    int calls = 0, broken = 0;
} disk;

void DiskBreak(const std::string &way, int call) { disk = {true, way, 0, call}; }

int DiskMend() {
    disk.counts = false;
    return disk.calls;
}

// With "full" and 3, calls 1 and 2 work and 3 fails. Later ones fail only if their reason is
// ENOSPC, so a rename or remove works again. "kill" ends the process before the call has done
// anything.
static bool goes_wrong(int reason) {
    if (!disk.counts) return false;
    ++disk.calls;
    bool is_full = disk.way == "full" && reason == ENOSPC && disk.broken && disk.calls > disk.broken;
    if (disk.calls != disk.broken && !is_full) return false;
    if (disk.way == "kill") raise(SIGKILL);
    errno = reason;
    return true;
}

template <class Function> static Function *real(const char *name) {
    return reinterpret_cast<Function *>(dlsym(RTLD_NEXT, name));
}

extern "C" FILE *fopen(const char *path, const char *mode) {
    // Opening for reading only is neither counted nor broken.
    if (strpbrk(mode, "wa+") && goes_wrong(ENOSPC)) return nullptr;
    return real<FILE *(const char *, const char *)>("fopen")(path, mode);
}

extern "C" size_t fwrite(const void *data, size_t size, size_t count, FILE *file) {
    static auto *write = real<size_t(const void *, size_t, size_t, FILE *)>("fwrite");
    // Output to the log must not shift the numbers of the calls.
    bool is_log = file == stderr || file == stdout;
    // A failing write still puts half of the items in the file and returns the smaller count.
    return write(data, size, !is_log && goes_wrong(ENOSPC) ? count / 2 : count, file);
}

extern "C" int fclose(FILE *file) {
    // The file is really closed even when the failure is reported, so its handle isn't left open.
    bool is_lost = goes_wrong(ENOSPC);
    int result = real<int(FILE *)>("fclose")(file);
    return is_lost ? EOF : result;
}

extern "C" int rename(const char *from, const char *to) noexcept {
    // A failing rename isn't carried out, so both paths stay as they were.
    return goes_wrong(EIO) ? -1 : real<int(const char *, const char *)>("rename")(from, to);
}

extern "C" int remove(const char *path) noexcept {
    return goes_wrong(EIO) ? -1 : real<int(const char *)>("remove")(path);
}

extern "C" int mkdir(const char *path, mode_t mode) noexcept {
    return goes_wrong(ENOSPC) ? -1 : real<int(const char *, mode_t)>("mkdir")(path, mode);
}
