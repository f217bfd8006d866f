// Writes packages, which the engine itself only reads.
#pragma once

#include "objs/base/tuvo_fastlz.h"

#include <cstdint>
#include <fstream>
#include <openssl/evp.h>
#include <string>

struct PackageWriter {
    std::string password; // none: the entries are stored plainly
    const EVP_CIPHER *cipher = EVP_aes_128_ofb();
    uint32_t count = 0;
    std::string entries;

    static void append_u32(std::string *out, uint32_t number) {
        for (int i = 0; i < 4; ++i) *out += char(number >> i * 8);
    }

    std::string vector() const { return "sixteen bytes of"; }

    std::string encrypted(std::string content) const {
        if (password.empty()) return content;
        std::string key = password;
        key.resize(32);
        EVP_CIPHER_CTX *context = EVP_CIPHER_CTX_new();
        unsigned char *bytes = reinterpret_cast<unsigned char *>(content.data());
        int written;
        EVP_EncryptInit_ex(context, cipher, nullptr, reinterpret_cast<const unsigned char *>(key.data()),
                           reinterpret_cast<const unsigned char *>(vector().data()));
        EVP_EncryptUpdate(context, bytes, &written, bytes, int(content.size()));
        EVP_CIPHER_CTX_free(context);
        return content;
    }

    void add(std::string name, const std::string &content) {
        std::string raw = encrypted(content);
        std::string block(fastlz_longest_block(uint32_t(raw.size())), 0);
        block.resize(raw.empty() ? 0 : fastlz_compress(raw.data(), uint32_t(raw.size()), block.data()));
        add_block(name, block, uint32_t(raw.size()));
    }

    void add_block(std::string name, const std::string &block, uint32_t raw_size) {
        name.resize(128);
        entries += name;
        append_u32(&entries, uint32_t(block.size()));
        append_u32(&entries, raw_size);
        entries += block;
        ++count;
    }

    std::string bytes() const {
        std::string package = "anything.tvb";
        append_u32(&package, count);
        return package + vector() + entries;
    }

    void store(const std::string &path) const { std::ofstream(path, std::ios::binary) << bytes(); }
};
