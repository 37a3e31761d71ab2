#include "foundation/encryption.h"

#include <mbedtls/cipher.h>
#include <unistd.h>

#include <ctime>

namespace tool {

bool encrypt_bytes(array<byte>& out, bytes key, bytes data) {
    constexpr int vector_size = 8;
    out.resize(vector_size + data.size());
    if (getentropy(out.data(), vector_size) != 0) return false;

    struct context : mbedtls_cipher_context_t {
        context() { mbedtls_cipher_init(this); }
        ~context() { mbedtls_cipher_free(this); }
    } cipher;
    size_t written = 0;
    return mbedtls_cipher_setup(&cipher, mbedtls_cipher_info_from_type(MBEDTLS_CIPHER_BLOWFISH_CFB64)) == 0 &&
           mbedtls_cipher_setkey(&cipher, key.data(), key.size() * 8, MBEDTLS_ENCRYPT) == 0 &&
           mbedtls_cipher_set_iv(&cipher, out.data(), vector_size) == 0 && mbedtls_cipher_reset(&cipher) == 0 &&
           (data.is_empty() ||
            mbedtls_cipher_update(&cipher, data.data(), size_t(data.size()), out.data() + vector_size, &written) == 0);
}

// Park and Miller's series, as long as the state stays below 2^31.
uint32_t rand_next(uint32_t& state, uint32_t bound) {
    if (!state) state = uint32_t(std::time(nullptr));
    if (!state) state = 1;
    state = state * 16807u - state / 127773u * 2147483647u;
    return bound ? state % bound : state;
}

}  // namespace tool
