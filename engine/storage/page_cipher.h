// Blowfish for the pages of a database. Each page begins anew with the database's own vector.
#pragma once

#include "foundation/slice.h"

#include <mbedtls/blowfish.h>

#include <array>

namespace storage {

class dbPageCipher {
public:
    static bool takes(tool::bytes key) { return key.size() >= 4 && key.size() <= 56; }

    explicit dbPageCipher(tool::bytes key);
    ~dbPageCipher() { mbedtls_blowfish_free(&context_); }
    dbPageCipher(const dbPageCipher&) = delete;

    void encrypt(const tool::byte* page, tool::byte* out) { run(MBEDTLS_BLOWFISH_ENCRYPT, page, out); }
    void decrypt(const tool::byte* page, tool::byte* out) { run(MBEDTLS_BLOWFISH_DECRYPT, page, out); }

    std::array<tool::byte, MBEDTLS_BLOWFISH_BLOCKSIZE> vector{};

private:
    void run(int mode, const tool::byte* in, tool::byte* out);

    mbedtls_blowfish_context context_;
};

}  // namespace storage
