// Bytes of any encoding that files and servers name.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace tool {

// As they lie in the text, which has to outlive them.
inline bytes bytes_of(chars text) { return {reinterpret_cast<const byte*>(text.data()), text.size()}; }

// By a byte-order mark first, then by the name; an unknown or empty one means UTF-8. U+FFFD stands for what is no
// character, and for NUL.
ustring decode_text(bytes, chars encoding_name = {});
// By the name alone, and with every character that there is, also NUL.
array<char16_t> decode_exactly(bytes, chars encoding_name = {});
// False when nobody knows the encoding. "?" or the like stands for what it doesn't have.
bool encode_text(wchars, chars encoding_name, array<byte>& out);
// For other programs and servers, which refuse a whole text that isn't valid. Ours may hold half of a character, where
// somebody has cut them: U+FFFD stands for it here.
string valid_utf8(chars);

}  // namespace tool
