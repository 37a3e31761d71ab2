// Checksums and digests of bytes.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

#include <array>

namespace tool {

uint32_t crc32(bytes);  // as zip and gzip have it

using md5_digest = std::array<byte, 16>;
md5_digest md5(bytes);
string md5_hex(const md5_digest&);  // in lower case
array<byte> sha1(bytes);
string sha1_hex(bytes);  // in upper case

}  // namespace tool
