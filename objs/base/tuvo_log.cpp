#include "objs/base/tuvo_log.h"

#include <cstdio>

Stream log_stream;

void LogInit() {
    LogFree(); // it may have been written to before
    log_stream = {.name = "Log", .growth = kStreamLargeSteps};
}

void LogFree() { StreamFree(&log_stream); }

void LogPrint(const char *format, ...) {
    uint32_t start = log_stream.cursor;
    va_list values;
    va_start(values, format);
    StreamVPrintf(&log_stream, format, values);
    va_end(values);
    fwrite(StreamView(log_stream).data() + start, 1, log_stream.cursor - start, stderr);
}
