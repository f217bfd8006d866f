#include "objs/platform/tuvo_platform.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <pwd.h>
#include <sys/random.h>
#include <unistd.h>

bool platform_random(void *bytes, size_t size) { return getrandom(bytes, size, 0) == ssize_t(size); }

std::string platform_user_folder() {
    const passwd *user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "";
}

static uint64_t process_status(const char *format) {
    FILE *status = fopen("/proc/self/status", "r");
    if (!status) return 0;
    char line[256];
    unsigned long long kilobytes = 0;
    while (fgets(line, sizeof line, status) && sscanf(line, format, &kilobytes) != 1) {}
    fclose(status);
    return uint64_t(kilobytes) * 1024;
}

uint64_t platform_memory() { return process_status("VmRSS: %llu"); }
uint64_t platform_memory_peak() { return process_status("VmHWM: %llu"); }

// Shared folders may know no waiting for a folder: they give EINVAL, and have done what they can.
static bool flush(const std::string &path, int (*wait)(int file)) {
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    bool flushed = file != -1 && (wait(file) == 0 || errno == EINVAL);
    if (file != -1) close(file);
    return flushed;
}

// For many files it is quicker to wait for all that the file system has to write, though others' files are
// among it.
bool platform_flush(const std::vector<std::string> &paths) {
    if (paths.size() > 32) return flush(paths[0], syncfs);
    for (const std::string &path : paths) {
        if (!flush(path, fsync)) return false;
    }
    return true;
}
