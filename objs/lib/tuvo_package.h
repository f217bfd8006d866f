// The package reader. A project ships as one file of named entries, each compressed and, in a package made
// for a password, encrypted before that:
//
//     8 bytes of no meaning, ".tvb", count (u32), initialisation vector (16 bytes), then the entries:
//     name (128 bytes), stored size (u32), raw size (u32), one FastLZ block
//
// Packages come from strangers: what opens has been checked against the file, and reading relies on it.
#pragma once

#include "objs/base/tuvo_index.h"
#include "objs/base/tuvo_stream.h"

#include <string>
#include <vector>

struct PackageEntry {
    uint64_t name;   // where it begins in the package's names
    uint64_t offset; // of the data, in the file
    uint32_t stored_size;
    uint32_t raw_size;
};

struct Package {
    int file = -1; // open while it isn't -1
    uint64_t file_size = 0;
    std::vector<PackageEntry> entries; // in file order
    std::string names;                 // each ends with a NUL
    Index<PackageEntry> by_name;       // the first of several with one hash
    Stream buffer;                     // the part of the file that was read last
    uint64_t buffer_offset = 0;
    // Holds the key's schedule; null for a package without password.
    struct evp_cipher_ctx_st *cipher = nullptr;
    unsigned char vector[16] = {};
};

// A password field is 64 bytes: its text is the key, and its last byte selects the key's size.
inline constexpr size_t kPasswordSize = 64;

// The package starts at an offset in its file. False, with the reason, when it can't be opened; it is closed
// then.
bool PackageOpen(Package *package, const char *path, const char *password, uint32_t offset,
                 std::string *reason);
void PackageClose(Package *package);

inline const char *PackageEntryName(const Package &package, const PackageEntry &entry) {
    return package.names.data() + entry.name;
}

inline bool PackageIsOpen(const Package &package) { return package.file != -1; }
bool PackageHasEntry(const Package &package, uint32_t name_hash);
// False when there is no such entry, which leaves the stream alone, or when its data is damaged, which
// empties it.
bool PackageReadEntry(Package *package, uint32_t name_hash, Stream *stream);
