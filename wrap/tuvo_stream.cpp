#include "objs/base/tuvo_stream.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_sidedata.h"

// A count of 0 means the text up to its first NUL; no count reaches beyond the string.
static std::string_view take(std::string_view text, uint32_t count) {
    return count ? text.substr(0, count) : text.substr(0, text.find('\0'));
}

static std::span<const uint8_t> StreamBytes(Stream *stream) {
    if (!stream->data) ScriptRaise("Invalid source array.");
    return {reinterpret_cast<const uint8_t *>(stream->data), stream->size};
}

// While a side file runs, the bytes are what is stored: then they only fill what is empty.
static void StreamSetText(Stream *stream, std::string_view text, uint32_t count) {
    if (!stream || !text.data() || (stream->data && SideDataIsLoading())) return;
    StreamSetData(stream, take(text, count));
}

static Stream *StreamInit() { return new Stream; }

static const ScriptMember kStream[] = {
    number("size", &Stream::size, kReadOnly),
    number("cursor", &Stream::cursor, kReadOnly),
    property("data", StreamBytes),
    text("name", &Stream::name),
    method("CompressLZ", StreamCompressLZ),
    method("DecompressLZ", StreamDecompressLZ),
    method("Store", StreamStore),
    method("StoreText", StreamStoreText),
    method("SetData", StreamSetText),
    method("Load", StreamLoad),
    method("Clear", StreamClear),
    method("Reset", [](Stream *stream) { StreamClean(stream, true); }),
    method("Clean", StreamClean),
    method("Alloc", [](Stream *stream, uint32_t size) { StreamAlloc(stream, size); }),
    method("Write", [](Stream *stream, std::string_view text,
                       uint32_t count) { return StreamWrite(stream, text.substr(0, count)); }),
    method("Append", [](Stream *stream, std::string_view text,
                        uint32_t count) { StreamAppend(stream, take(text, count)); }),
    method("Insert", [](Stream *stream, std::string_view text, uint32_t count,
                        uint32_t offset) { return StreamInsert(stream, take(text, count), offset); }),
    method("Replace",
           [](Stream *stream, uint32_t, std::string_view search, std::string_view replacement, bool all,
              bool ignore_case) { return StreamReplace(stream, search, replacement, all, ignore_case); }),
    method("GetLineCount", StreamGetLineCount),
    method("Find", StreamFind),
};

static const ScriptClass kClasses[] = {script_class<Stream>("Stream", kStream)};

static const ScriptMember kFunctions[] = {
    method("Init", StreamInit),
    method("SetData", StreamSetText),
};

extern const ScriptModule kStreamModule = {.name = "Stream", .classes = kClasses, .functions = kFunctions};
