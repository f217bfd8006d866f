// One pass copies a chunk from one form to the other, piece by piece as it comes in, and checks it on the
// way. A count is believed only once its entries were there, so a broken one can't make the library allocate
// or walk more than the chunk holds. The library's own verifier then looks at the instructions.
#include "objs/lvm/tuvo_chunk.h"

#include <cstdint>
#include <cstring>

static constexpr int kMaxDepth = 200; // of functions within functions

// The two forms differ in the size of a string's length, which the header tells in its ninth byte.
enum ChunkForm : uint8_t { kFileForm = 4, kLibraryForm = 8 };

struct ChunkFault {
    const char *reason;
};

struct ChunkInput {
    lua_State *L;
    lua_Reader reader;
    void *data;
    const char *piece = nullptr;
    size_t left = 0;
};

struct ChunkCopy {
    ChunkInput *in;
    ChunkForm from, to;
    bool strip;
    std::string out;
};

// False at the end of the input.
static bool next_piece(ChunkInput *in) {
    in->piece = in->reader(in->L, in->data, &in->left);
    if (!in->piece) in->left = 0;
    return in->left != 0;
}

static const char *copy_bytes(ChunkCopy *chunk, size_t count) {
    size_t start = chunk->out.size();
    while (count) {
        ChunkInput *in = chunk->in;
        if (!in->left && !next_piece(in)) throw ChunkFault{"unexpected end"};
        size_t part = count < in->left ? count : in->left;
        chunk->out.append(in->piece, part);
        in->piece += part;
        in->left -= part;
        count -= part;
    }
    return chunk->out.data() + start;
}

static uint8_t copy_byte(ChunkCopy *chunk) { return uint8_t(*copy_bytes(chunk, 1)); }

static size_t copy_count(ChunkCopy *chunk) {
    int32_t count;
    memcpy(&count, copy_bytes(chunk, sizeof count), sizeof count);
    if (count < 0) throw ChunkFault{"bad integer"};
    return size_t(count);
}

// False when there is no string, which only a function's source may be.
static bool copy_string(ChunkCopy *chunk) {
    uint64_t length = 0; // little-endian, as both forms are
    memcpy(&length, copy_bytes(chunk, chunk->from), chunk->from);
    chunk->out.resize(chunk->out.size() - chunk->from);
    if (length > UINT32_MAX) throw ChunkFault{"string too long"};
    chunk->out.append(reinterpret_cast<const char *>(&length), chunk->to);
    copy_bytes(chunk, length);
    return length != 0;
}

static void copy_name(ChunkCopy *chunk) {
    if (!copy_string(chunk)) throw ChunkFault{"bad code"};
}

static void copy_constant(ChunkCopy *chunk) {
    switch (copy_byte(chunk)) {
    case LUA_TNIL:
        return;
    case LUA_TBOOLEAN:
        copy_byte(chunk);
        return;
    case LUA_TNUMBER:
        copy_bytes(chunk, sizeof(lua_Number));
        return;
    case LUA_TSTRING:
        if (copy_string(chunk)) return;
    }
    throw ChunkFault{"bad constant"};
}

static void copy_debug_information(ChunkCopy *chunk) {
    copy_bytes(chunk, copy_count(chunk) * sizeof(int32_t)); // the line of each instruction
    for (size_t locals = copy_count(chunk); locals; --locals) {
        copy_name(chunk);
        copy_count(chunk); // where it begins
        copy_count(chunk); // and ends
    }
    for (size_t upvalues = copy_count(chunk); upvalues; --upvalues) copy_name(chunk);
}

static void copy_function(ChunkCopy *chunk, int depth) {
    if (depth > kMaxDepth) throw ChunkFault{"code too deep"};
    size_t source = chunk->out.size();
    copy_string(chunk);
    if (chunk->strip) {
        chunk->out.resize(source);
        chunk->out.append(chunk->to, '\0');
    }
    copy_count(chunk);                                       // first line
    copy_count(chunk);                                       // last line
    copy_bytes(chunk, 4);                                    // upvalues, parameters, vararg flags, stack size
    copy_bytes(chunk, copy_count(chunk) * sizeof(uint32_t)); // instructions
    for (size_t constants = copy_count(chunk); constants; --constants) copy_constant(chunk);
    for (size_t functions = copy_count(chunk); functions; --functions) copy_function(chunk, depth + 1);
    size_t debug = chunk->out.size();
    copy_debug_information(chunk);
    if (chunk->strip) {
        chunk->out.resize(debug);
        chunk->out.append(3 * sizeof(int32_t), '\0');
    }
}

static void copy_chunk(ChunkCopy *chunk) {
    char header[] = {'\x1b', 'L', 'u', 'a', 0x51, 0, 1, sizeof(int), char(chunk->from), 4, sizeof(lua_Number),
                     0};
    if (memcmp(copy_bytes(chunk, sizeof header), header, sizeof header) != 0) throw ChunkFault{"bad header"};
    chunk->out[8] = char(chunk->to);
    copy_function(chunk, 1);
}

struct ChunkLoading {
    ChunkInput in;
    std::string converted;
    const char *fault = nullptr;
    bool begun = false, precompiled = false;
};

// Text passes through. A broken chunk reads as an empty text, which ChunkLoad replaces by the message.
static const char *read_loading(lua_State *, void *data, size_t *size) {
    ChunkLoading *loading = static_cast<ChunkLoading *>(data);
    *size = 0;
    if (loading->precompiled || !next_piece(&loading->in)) return nullptr;
    loading->precompiled = !loading->begun && *loading->in.piece == *LUA_SIGNATURE;
    loading->begun = true;
    if (!loading->precompiled) {
        *size = loading->in.left;
        return loading->in.piece;
    }
    try {
        ChunkCopy chunk = {&loading->in, kFileForm, kLibraryForm, false, {}};
        copy_chunk(&chunk);
        loading->converted.swap(chunk.out);
        *size = loading->converted.size();
        return loading->converted.data();
    } catch (ChunkFault fault) {
        loading->fault = fault.reason;
        return nullptr;
    }
}

int ChunkLoad(lua_State *L, lua_Reader reader, void *data, const char *name) {
    ChunkLoading loading = {{L, reader, data}};
    int status = lua_load(L, read_loading, &loading, name);
    if (!loading.fault) return status;
    lua_pop(L, 1);
    if (*name == '@' || *name == '=') {
        ++name;
    } else if (*name == *LUA_SIGNATURE) {
        name = "binary string";
    }
    lua_pushfstring(L, "%s: %s in precompiled chunk", name, loading.fault);
    return LUA_ERRSYNTAX;
}

static const char *read_view(lua_State *, void *data, size_t *size) {
    std::string_view *view = static_cast<std::string_view *>(data);
    std::string_view all = *view;
    *view = {};
    *size = all.size();
    return all.data();
}

int ChunkLoad(lua_State *L, std::string_view chunk, const char *name) {
    return ChunkLoad(L, read_view, &chunk, name);
}

static int append_dumped(lua_State *, const void *data, size_t size, void *dumped) {
    static_cast<std::string *>(dumped)->append(static_cast<const char *>(data), size);
    return 0;
}

bool ChunkDump(lua_State *L, bool strip, std::string *result) {
    std::string dumped;
    if (lua_dump(L, append_dumped, &dumped) != 0) return false;
    std::string_view view = dumped;
    ChunkInput in = {L, read_view, &view};
    ChunkCopy chunk = {&in, kLibraryForm, kFileForm, strip, {}};
    try {
        copy_chunk(&chunk);
    } catch (ChunkFault) {
        return false;
    }
    result->swap(chunk.out);
    return true;
}
