#include "foundation/digests.h"

#include <mbedtls/md.h>
#include <zlib.h>

namespace tool {

namespace {

string to_hex(bytes data, const char (&digits)[17]) {
    string text;
    text.set_length(int(data.length() * 2), false);
    char* out = text.mutable_chars();
    for (byte b : data) {
        *out++ = digits[b >> 4];
        *out++ = digits[b & 15];
    }
    return text;
}

}  // namespace

uint32_t crc32(bytes data) { return uint32_t(crc32_z(0, data.data(), data.length())); }

md5_digest md5(bytes data) {
    md5_digest digest;
    mbedtls_md(mbedtls_md_info_from_type(MBEDTLS_MD_MD5), data.data(), data.length(), digest.data());
    return digest;
}

string md5_hex(const md5_digest& digest) { return to_hex({digest.data(), digest.size()}, "0123456789abcdef"); }

array<byte> sha1(bytes data) {
    array<byte> digest;
    digest.resize(20);
    mbedtls_md(mbedtls_md_info_from_type(MBEDTLS_MD_SHA1), data.data(), data.length(), digest.data());
    return digest;
}

string sha1_hex(bytes data) { return to_hex(sha1(data), "0123456789ABCDEF"); }

}  // namespace tool
