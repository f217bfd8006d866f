// The engine's transcript: report lines and errors of the whole run, kept in memory and told on standard
// error.
#pragma once

#include "objs/base/tuvo_stream.h"

extern Stream log_stream;

void LogInit();
void LogFree();

// Appends to the log first, then writes the same text to standard error.
void LogPrint(const char *format, ...) __attribute__((format(printf, 1, 2)));
