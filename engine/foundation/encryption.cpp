/*
 * Encrypts and decrypts bytes with mbedTLS's Blowfish in CFB mode, and steps a small series of
 * numbers. Encryption writes a random start vector in front of its output, and decryption reads it
 * back from there, so both must agree on its size.
 */
#include "foundation/encryption.h"

#include <mbedtls/cipher.h>
#include <unistd.h>

#include <ctime>

namespace tool {

namespace {

constexpr int vector_size = 8;

// CFB works as a stream: `out` needs just as many bytes as `data`, and no closing step follows.
bool transform(mbedtls_operation_t operation, bytes key, const byte* vector, bytes data, byte* out) {
    struct context : mbedtls_cipher_context_t {
        context() { mbedtls_cipher_init(this); }
        ~context() { mbedtls_cipher_free(this); }
    } cipher;
    size_t written = 0;
    return mbedtls_cipher_setup(&cipher, mbedtls_cipher_info_from_type(MBEDTLS_CIPHER_BLOWFISH_CFB64)) == 0 &&
           mbedtls_cipher_setkey(&cipher, key.data(), int(key.size() * 8), operation) == 0 &&
           mbedtls_cipher_set_iv(&cipher, vector, vector_size) == 0 && mbedtls_cipher_reset(&cipher) == 0 &&
           (data.is_empty() || mbedtls_cipher_update(&cipher, data.data(), data.size(), out, &written) == 0);
}

}  // namespace

// `data` must not lie in `out`, which is resized before it is read.
bool encrypt_bytes(array<byte>& out, bytes key, bytes data) {
    out.resize(int(vector_size + data.size()));
    return getentropy(out.data(), vector_size) == 0 &&
           transform(MBEDTLS_ENCRYPT, key, out.data(), data, out.data() + vector_size);
}

bool decrypt_bytes(array<byte>& out, bytes key, bytes data) {
    if (data.size() < vector_size) return false;
    out.resize(int(data.size() - vector_size));
    return transform(MBEDTLS_DECRYPT, key, data.data(), data.skip(vector_size), out.data());
}

// Park and Miller's series, as long as the state stays below 2^31.
uint32_t rand_next(uint32_t& state, uint32_t bound) {
    // Zero would only ever yield zero again.
    if (!state) state = uint32_t(std::time(nullptr));
    if (!state) state = 1;
    state = state * 16807u - state / 127773u * 2147483647u;
    // From state 1 comes 16807, which a bound of 100 makes 7.
    return bound ? state % bound : state;
}

}  // namespace tool
