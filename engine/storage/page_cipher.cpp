/*
 * Runs Blowfish in cipher feedback mode over one page, so the output is as long as the input.
 */
#include "storage/page_cipher.h"

#include "storage/database_file.h"

namespace storage {

dbPageCipher::dbPageCipher(tool::bytes key) {
    mbedtls_blowfish_init(&context_);
    mbedtls_blowfish_setkey(&context_, key.data(), unsigned(key.size() * 8));
}

void dbPageCipher::run(int mode, const tool::byte* in, tool::byte* out) {
    // The call changes the vector it gets, hence a copy.
    std::array start = vector;
    size_t offset = 0;
    mbedtls_blowfish_crypt_cfb64(&context_, mode, page_size, &offset, start.data(), in, out);
}

}  // namespace storage
