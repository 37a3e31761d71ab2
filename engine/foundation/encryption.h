// Texts that scripts encrypt under a key of their own, and numbers that nobody minds if they are guessed.
#pragma once

#include "foundation/array.h"

#include <cstdint>

namespace tool {

// Blowfish (CFB): 8 random bytes, then as many as the data has. False for keys that don't have 4 to 56 bytes.
// Nothing tells a changed text from a true one: it keeps a secret, but proves nothing.
bool encrypt_bytes(array<byte>& out, bytes key, bytes data);
// Another key gives other bytes. False when there are fewer than 8.
bool decrypt_bytes(array<byte>& out, bytes key, bytes data);

// The next number of a series that the state stands for, below the bound if there is one. The state 0 begins with the
// time. Not for secrets.
uint32_t rand_next(uint32_t& state, uint32_t bound = 0);

}  // namespace tool
