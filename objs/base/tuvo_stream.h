// The growable byte buffer that carries text and binary data alike: the log, saved Lua text, files, compiled
// chunks. A zeroed record is an empty Stream. The byte behind the content is always 0, and 0 <= cursor <=
// size. The record belongs to whoever embeds it; the buffer belongs to the Stream.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <string_view>

inline constexpr uint32_t kStreamSmallSteps = 4096;
inline constexpr uint32_t kStreamLargeSteps = 1048576;

struct Stream {
    char name[128] = "";
    uint32_t growth = 0; // one of the steps above; otherwise the buffer is rounded up to 16 bytes
    uint32_t cursor = 0;
    uint32_t size = 0;
    uint32_t capacity = 0;
    char *data = nullptr;
    uint32_t changes = 0; // how often the content was replaced or written to
};

inline std::string_view StreamView(const Stream &stream) {
    return {stream.data ? stream.data : "", stream.size};
}

// What would need more than 32 bits of length or finds no memory is refused, and the Stream stays as it was.
bool StreamSetData(Stream *stream, std::string_view data); // the cursor goes to the start
bool StreamAlloc(Stream *stream, uint32_t size);           // so many zero bytes
bool StreamAppend(Stream *stream, std::string_view data);  // the cursor goes to the end
bool StreamInsert(Stream *stream, std::string_view data, uint32_t offset);

// Writes at the cursor and cuts off what followed it; gives the new size. Numbers are written as in the C
// locale.
uint32_t StreamPrintf(Stream *stream, const char *format, ...) __attribute__((format(printf, 2, 3)));
uint32_t StreamVPrintf(Stream *stream, const char *format, va_list values)
    __attribute__((format(printf, 2, 0)));
uint32_t StreamPrintfReplace(Stream *stream, const char *format, ...) __attribute__((format(printf, 2, 3)));

uint32_t StreamReplace(Stream *stream, std::string_view search, std::string_view replacement, bool all,
                       bool ignore_case);
// The offset of the first occurrence from start on, in the text up to its next NUL, or -1.
int64_t StreamFind(const Stream &stream, uint32_t start, std::string_view text, bool ignore_case);

uint32_t StreamRead(Stream *stream, void *destination, uint32_t count);
uint32_t StreamWrite(Stream *stream, std::string_view data); // never grows the content
uint32_t StreamGetLineCount(const Stream &stream);

bool StreamLoad(Stream *stream, const char *path);     // false and empty when the file is missing or empty
std::string stream_explain_lack(const Stream &stream); // of data, for the log
bool StreamStore(const Stream &stream, const char *path);
bool StreamStoreText(const Stream &stream, const char *path); // up to the first NUL

float StreamCompressLZ(Stream *stream); // gives the fraction of bytes saved
bool StreamDecompressLZ(Stream *stream);

void StreamClear(Stream *stream);               // keeps the buffer
void StreamClean(Stream *stream, bool release); // frees the buffer, or cuts one over 1 MiB back to it
void StreamFree(Stream *stream);                // references to the Stream read as nil from now on

// For one operation: its buffer goes with it.
struct ScratchStream : Stream {
    ~ScratchStream() { StreamFree(this); }
};

// Append a line of Lua that fills the Stream held by a variable; nothing for a Stream without a buffer.
void StreamWriteLuaData(const Stream &stream, const char *variable, Stream *out); // any bytes, escaped
void StreamWriteLuaText(const Stream &stream, const char *variable, Stream *out); // text up to its first NUL
