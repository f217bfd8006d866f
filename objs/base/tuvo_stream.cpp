#include "objs/base/tuvo_stream.h"

#include "objs/base/tuvo_fastlz.h"
#include "objs/base/tuvo_ref.h"
#include "objs/base/tuvo_utils.h"

#include <algorithm>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>

static constexpr uint32_t kLargestBuffer = std::numeric_limits<uint32_t>::max();

static uint64_t grown_capacity(const Stream &stream, uint64_t needed) {
    bool stepped = stream.growth == kStreamSmallSteps || stream.growth == kStreamLargeSteps;
    if (!stepped) return (needed + 15) & ~15ull;
    uint64_t missing = needed - std::min<uint64_t>(needed, stream.capacity);
    return stream.capacity + (missing + stream.growth - 1) / stream.growth * stream.growth;
}

// Makes room for so many bytes. Whoever writes counts the terminator in.
static bool stream_reserve(Stream *stream, uint64_t needed) {
    if (stream->capacity > needed) return true;
    if (needed > kLargestBuffer) return false;
    uint64_t capacity = std::min<uint64_t>(grown_capacity(*stream, needed), kLargestBuffer);
    char *data = static_cast<char *>(realloc(stream->data, capacity));
    if (!data) return false;
    stream->data = data;
    stream->capacity = uint32_t(capacity);
    return true;
}

static void set_length(Stream *stream, uint64_t size, uint64_t cursor) {
    stream->data[size] = 0;
    stream->size = uint32_t(size);
    stream->cursor = uint32_t(cursor);
    ++stream->changes;
}

static void take_buffer(Stream *stream, char *data, uint64_t size, uint64_t capacity) {
    free(stream->data);
    stream->data = data;
    stream->capacity = uint32_t(capacity);
    set_length(stream, size, 0);
}

bool StreamSetData(Stream *stream, std::string_view data) {
    if (!stream || !data.data() || !stream_reserve(stream, uint64_t(data.size()) + 1)) return false;
    memcpy(stream->data, data.data(), data.size());
    set_length(stream, data.size(), 0);
    return true;
}

bool StreamAlloc(Stream *stream, uint32_t size) {
    if (!stream_reserve(stream, uint64_t(size) + 1)) return false;
    memset(stream->data, 0, size);
    set_length(stream, size, 0);
    return true;
}

bool StreamAppend(Stream *stream, std::string_view data) { return StreamInsert(stream, data, stream->size); }

bool StreamInsert(Stream *stream, std::string_view data, uint32_t offset) {
    uint64_t size = uint64_t(stream->size) + data.size();
    if (offset > stream->size || !stream_reserve(stream, size + 1)) return false;
    char *place = stream->data + offset;
    memmove(place + data.size(), place, stream->size - offset);
    data.copy(place, data.size());
    set_length(stream, size, size);
    return true;
}

// Text is formatted in place at the end of the content, and once more only when it didn't fit there.
static uint32_t print_at(Stream *stream, uint32_t offset, const char *format, va_list values) {
    static const locale_t c_locale = newlocale(LC_ALL_MASK, "C", nullptr);
    locale_t callers_locale = uselocale(c_locale);
    va_list same_values;
    va_copy(same_values, values);
    size_t room = offset == stream->size ? stream->capacity - offset : 0;
    int length = vsnprintf(stream->data + offset, room, format, values);
    uint64_t end = uint64_t(offset) + uint64_t(std::max(length, 0));
    bool fits = length >= 0 && (size_t(length) < room || stream_reserve(stream, end + 1));
    if (fits && size_t(length) >= room) {
        vsnprintf(stream->data + offset, size_t(length) + 1, format, same_values);
    }
    va_end(same_values);
    uselocale(callers_locale);

    if (fits) {
        set_length(stream, end, end);
    } else if (room) {
        stream->data[stream->size] = 0;
    }
    return stream->size;
}

uint32_t StreamVPrintf(Stream *stream, const char *format, va_list values) {
    return print_at(stream, stream->cursor, format, values);
}

uint32_t StreamPrintf(Stream *stream, const char *format, ...) {
    va_list values;
    va_start(values, format);
    uint32_t size = StreamVPrintf(stream, format, values);
    va_end(values);
    return size;
}

uint32_t StreamPrintfReplace(Stream *stream, const char *format, ...) {
    va_list values;
    va_start(values, format);
    uint32_t size = print_at(stream, 0, format, values);
    va_end(values);
    return size;
}

static std::string_view text_from(const Stream &stream, size_t start) {
    std::string_view text = StreamView(stream).substr(start);
    return text.substr(0, text.find('\0'));
}

static char upper(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

// An empty text is found where the search starts, but never when the case is ignored.
static size_t find_text(std::string_view content, std::string_view text, size_t start, bool ignore_case) {
    if (!ignore_case) return content.find(text, start);
    if (text.empty()) return std::string_view::npos;
    auto found = std::search(content.begin() + start, content.end(), text.begin(), text.end(),
                             [](char a, char b) { return upper(a) == upper(b); });
    return found == content.end() ? std::string_view::npos : size_t(found - content.begin());
}

int64_t StreamFind(const Stream &stream, uint32_t start, std::string_view text, bool ignore_case) {
    if (start >= stream.size) return -1;
    size_t found = find_text(text_from(stream, start), text, 0, ignore_case);
    return found == std::string_view::npos ? -1 : int64_t(start + found);
}

uint32_t StreamReplace(Stream *stream, std::string_view search, std::string_view replacement, bool all,
                       bool ignore_case) {
    std::string_view content = StreamView(*stream), text = text_from(*stream, 0);
    if (content.empty()) return 0;
    // Calls visit(offset) for each occurrence. An empty search text would stay where it is for ever.
    auto each = [&](auto visit) {
        size_t from = 0;
        do {
            size_t found = find_text(text, search, from, ignore_case);
            if (found == std::string_view::npos) break;
            visit(found);
            from = found + search.size();
        } while (all && !search.empty());
    };
    uint64_t count = 0;
    each([&](size_t) { ++count; });
    uint64_t size = content.size() + count * replacement.size() - count * search.size();
    char *data = count && size < kLargestBuffer ? static_cast<char *>(malloc(size + 1)) : nullptr;
    if (!data) return 0;

    size_t copied = 0;
    char *out = data;
    each([&](size_t found) {
        out += content.copy(out, found - copied, copied);
        out += replacement.copy(out, replacement.size());
        copied = found + search.size();
    });
    content.copy(out, content.size(), copied);
    take_buffer(stream, data, size, size + 1);
    stream->cursor = stream->size;
    return uint32_t(count);
}

uint32_t StreamRead(Stream *stream, void *destination, uint32_t count) {
    count = uint32_t(StreamView(*stream).copy(static_cast<char *>(destination), count, stream->cursor));
    stream->cursor += count;
    return count;
}

uint32_t StreamWrite(Stream *stream, std::string_view data) {
    uint32_t count = uint32_t(data.copy(stream->data + stream->cursor, stream->size - stream->cursor));
    stream->cursor += count;
    ++stream->changes;
    return count;
}

uint32_t StreamGetLineCount(const Stream &stream) {
    std::string_view content = StreamView(stream);
    return uint32_t(std::count(content.begin(), content.end(), '\n'));
}

static bool read_file(Stream *stream, const char *path) {
    FILE *file = UtilsIsFile(path) ? fopen(path, "rb") : nullptr;
    if (!file) return false;
    fseeko(file, 0, SEEK_END);
    uint64_t size = uint64_t(ftello(file));
    rewind(file);
    bool read = size < kLargestBuffer && StreamAlloc(stream, uint32_t(size)) &&
                fread(stream->data, 1, size, file) == size;
    fclose(file);
    return read;
}

bool StreamLoad(Stream *stream, const char *path) {
    utils_copy_text(stream->name, path ? utils_get_filename(path) : "");
    if (read_file(stream, path)) return true;
    StreamClear(stream);
    return false;
}

std::string stream_explain_lack(const Stream &stream) {
    if (!*stream.name) return "there is no data";
    return std::string("there is no file \"") + stream.name + "\", or nothing in it";
}

bool StreamStore(const Stream &stream, const char *path) {
    return UtilsWriteFile(path, StreamView(stream).data(), stream.size);
}

bool StreamStoreText(const Stream &stream, const char *path) {
    std::string_view text = text_from(stream, 0);
    return UtilsWriteFile(path, text.data(), text.size());
}

// The compressed form: its own length and the content's, both as 32 bits, and one FastLZ block.
static constexpr size_t kHeaderSize = 8;

float StreamCompressLZ(Stream *stream) {
    uint32_t size = stream->size;
    size_t capacity = kHeaderSize + fastlz_longest_block(size) + 1;
    char *data = static_cast<char *>(malloc(capacity));
    if (!data) return 0;
    size_t stored = kHeaderSize + fastlz_compress(stream->data, size, data + kHeaderSize);
    if (stored >= kLargestBuffer) {
        free(data);
        return 0;
    }
    uint32_t header[] = {uint32_t(stored), size};
    memcpy(data, header, kHeaderSize);
    take_buffer(stream, data, stored, std::min<size_t>(capacity, kLargestBuffer));
    return size ? 1 - float(stored) / float(size) : 0;
}

bool StreamDecompressLZ(Stream *stream) {
    if (stream->size < kHeaderSize) return false;
    uint32_t header[2];
    memcpy(header, stream->data, kHeaderSize);
    auto [stored, size] = header;
    if (stored < kHeaderSize || stored > stream->size || size == kLargestBuffer) return false;
    size_t block_size = stored - kHeaderSize;
    if (size > fastlz_most_content(block_size)) return false;
    char *data = static_cast<char *>(malloc(size_t(size) + 1));
    if (!data) return false;
    size_t written = fastlz_decompress(stream->data + kHeaderSize, block_size, data, size);
    take_buffer(stream, data, size, uint64_t(size) + 1);
    return written == size;
}

void StreamClear(Stream *stream) {
    if (stream->data) set_length(stream, 0, 0);
}

void StreamClean(Stream *stream, bool release) {
    if (release) {
        free(stream->data);
        stream->data = nullptr;
        stream->cursor = stream->size = stream->capacity = 0;
    } else if (stream->capacity > kStreamLargeSteps) {
        stream->data = static_cast<char *>(realloc(stream->data, kStreamLargeSteps));
        stream->capacity = kStreamLargeSteps;
        set_length(stream, 0, 0);
    }
}

void StreamFree(Stream *stream) {
    LvmInvalidate(stream);
    StreamClean(stream, true);
}

static void write_lua_data(std::string_view data, const char *variable, Stream *out) {
    std::string line = std::string("Stream.SetData(") + variable + ",\"" + utils_escape_bytes(data) + "\"," +
                       std::to_string(data.size()) + ")\n";
    StreamAppend(out, line);
}

void StreamWriteLuaData(const Stream &stream, const char *variable, Stream *out) {
    if (stream.data) write_lua_data(StreamView(stream), variable, out);
}

// The shortest row of "=" whose closing bracket the text neither holds nor begins at its end.
static std::string bracket_fill(std::string_view text) {
    std::string fill = "=";
    while (text.find("]" + fill + "]") != text.npos || text.ends_with("]" + fill)) fill += '=';
    return fill;
}

void StreamWriteLuaText(const Stream &stream, const char *variable, Stream *out) {
    if (!stream.data) return;
    std::string_view text = text_from(stream, 0);
    if (text.find('\r') != text.npos) { // Lua would read it as a line feed
        write_lua_data(text, variable, out);
        return;
    }
    std::string fill = bracket_fill(text);
    std::string line = std::string("Stream.SetData(") + variable + ",[" + fill + "[";
    if (text.starts_with('\n')) line += '\n'; // Lua drops the first one
    line.append(text).append("]" + fill + "],0)\n");
    StreamAppend(out, line);
}
