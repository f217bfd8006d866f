#include "objs/lib/tuvo_package.h"

#include "objs/base/tuvo_fastlz.h"
#include "objs/base/tuvo_utils.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <sys/stat.h>
#include <unistd.h>

static constexpr uint32_t kHeaderSize = 32;
static constexpr uint32_t kNameSize = 128;
static constexpr uint32_t kEntryHeaderSize = kNameSize + 8;
static constexpr uint32_t kReadAhead = 65536;

// Bytes of the file, valid until the next call; null when they can't be read. Short pieces that follow each
// other come from one reading.
static const char *read_file(Package *package, uint64_t offset, uint32_t size) {
    Stream *buffer = &package->buffer;
    if (offset < package->buffer_offset || offset + size > package->buffer_offset + buffer->size) {
        uint64_t rest = package->file_size - offset;
        if (size > rest ||
            !StreamAlloc(buffer, uint32_t(std::min<uint64_t>(std::max(size, kReadAhead), rest))))
            return nullptr;
        package->buffer_offset = offset;
        for (size_t done = 0; done < buffer->size;) {
            ssize_t count =
                pread(package->file, buffer->data + done, buffer->size - done, off_t(offset + done));
            if (count <= 0) {
                StreamClear(buffer);
                return nullptr;
            }
            done += size_t(count);
        }
    }
    return buffer->data + (offset - package->buffer_offset);
}

static uint32_t read_u32(const char *bytes) {
    const unsigned char *byte = reinterpret_cast<const unsigned char *>(bytes);
    return byte[0] | byte[1] << 8 | byte[2] << 16 | uint32_t(byte[3]) << 24;
}

static EVP_CIPHER_CTX *make_cipher(const char *password) {
    const EVP_CIPHER *kind;
    switch (uint8_t(password[kPasswordSize - 1])) {
    case 192:
        kind = EVP_aes_192_ofb();
        break;
    case 255:
        kind = EVP_aes_256_ofb();
        break;
    default:
        kind = EVP_aes_128_ofb();
    }
    unsigned char key[EVP_MAX_KEY_LENGTH] = {};
    memcpy(key, password, strnlen(password, std::min(sizeof key, kPasswordSize - 1)));
    EVP_CIPHER_CTX *cipher = EVP_CIPHER_CTX_new();
    EVP_EncryptInit_ex(cipher, kind, nullptr, key, nullptr);
    OPENSSL_cleanse(key, sizeof key);
    return cipher;
}

static bool read_entries(Package *package, uint64_t offset, uint32_t count) {
    if (count > (package->file_size - offset) / kEntryHeaderSize) return false;
    package->entries.reserve(count);
    while (package->entries.size() < count) {
        const char *header = read_file(package, offset, kEntryHeaderSize);
        if (!header) return false;
        PackageEntry &entry = package->entries.emplace_back();
        entry.name = package->names.size();
        package->names.append(header, strnlen(header, kNameSize - 1)) += '\0';
        entry.stored_size = read_u32(header + kNameSize);
        entry.raw_size = read_u32(header + kNameSize + 4);
        entry.offset = offset + kEntryHeaderSize;
        if (entry.stored_size > package->file_size - entry.offset) return false;
        if (entry.raw_size > fastlz_most_content(entry.stored_size)) return false;
        offset = entry.offset + entry.stored_size;
    }
    IndexReserve(&package->by_name, count);
    for (PackageEntry &entry : package->entries) {
        PackageEntry **first = IndexPlace(&package->by_name, UtilsHash(PackageEntryName(*package, entry)));
        if (!*first) *first = &entry;
    }
    return true;
}

static const char *open_file(Package *package, const char *path, uint64_t offset) {
    struct stat status;
    package->file = open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (package->file == -1) return strerror(errno);
    if (fstat(package->file, &status) || !S_ISREG(status.st_mode)) return "it isn't a file";
    package->file_size = uint64_t(status.st_size);

    const char *header = read_file(package, offset, kHeaderSize);
    if (!header || memcmp(header + 8, ".tvb", 4) != 0) return "it isn't a package";
    memcpy(package->vector, header + 16, sizeof package->vector);
    uint32_t count = read_u32(header + 12);
    if (!count) return "it holds nothing";
    if (!read_entries(package, offset + kHeaderSize, count)) return "it is damaged or cut short";
    return nullptr;
}

bool PackageOpen(Package *package, const char *path, const char *password, uint32_t offset,
                 std::string *reason) {
    if (const char *fault = open_file(package, path, offset)) {
        *reason = fault;
        PackageClose(package);
        return false;
    }
    if (password && *password) package->cipher = make_cipher(password);
    return true;
}

void PackageClose(Package *package) {
    if (package->file != -1) close(package->file);
    EVP_CIPHER_CTX_free(package->cipher);
    StreamFree(&package->buffer);
    IndexFree(&package->by_name);
    *package = {};
}

bool PackageHasEntry(const Package &package, uint32_t name_hash) {
    return IndexFind(package.by_name, name_hash) != nullptr;
}

// Every entry's keystream starts afresh from the package's vector.
static bool decrypt(Package *package, char *data, size_t size) {
    unsigned char *bytes = reinterpret_cast<unsigned char *>(data);
    if (!EVP_EncryptInit_ex(package->cipher, nullptr, nullptr, nullptr, package->vector)) return false;
    while (size) {
        int count = int(std::min<size_t>(size, 1 << 30)), written;
        if (!EVP_EncryptUpdate(package->cipher, bytes, &written, bytes, count)) return false;
        bytes += count;
        size -= size_t(count);
    }
    return true;
}

static bool read_data(Package *package, const PackageEntry &entry, Stream *stream) {
    if (!entry.raw_size) return StreamAlloc(stream, 0);
    const char *block = read_file(package, entry.offset, entry.stored_size);
    return block && StreamAlloc(stream, entry.raw_size) &&
           fastlz_decompress(block, entry.stored_size, stream->data, entry.raw_size) == entry.raw_size &&
           (!package->cipher || decrypt(package, stream->data, entry.raw_size));
}

bool PackageReadEntry(Package *package, uint32_t name_hash, Stream *stream) {
    const PackageEntry *entry = IndexFind(package->by_name, name_hash);
    if (!entry) return false;
    utils_copy_text(stream->name, PackageEntryName(*package, *entry));
    if (read_data(package, *entry, stream)) return true;
    StreamClear(stream);
    return false;
}
