/*
 * Makes names from 128 random bits of the system, either in base 36 or in the form of a UUID, and
 * throws when the system gives none.
 */
#include "foundation/guid.h"

#include "foundation/error.h"
#include "foundation/text_format.h"

#include <unistd.h>
#include <charconv>
#include <cstdint>

namespace tool {

namespace {

void fill_at_random(uint32_t (&words)[4]) {
    if (getentropy(words, sizeof words) != 0) throw error("the system has no random numbers");
}

}  // namespace

string make_guid_string() {
    uint32_t words[4];
    fill_at_random(words);
    // A 32-bit word has at most 7 digits in base 36, so the conversion can't run out of room.
    char text[4 * 7], *end = text;
    for (uint32_t word : words) end = std::to_chars(end, std::end(text), word, 36).ptr;
    for (char* c = text; c != end; ++c) *c = char(uchar::to_upper(*c));
    return chars(text, size_t(end - text));
}

string make_uuid_string() {
    uint32_t words[4];
    fill_at_random(words);
    // Fixed bits mark version 4, and a variant digit from 8 to b.
    const uint32_t version = 0x4000 | (words[1] & 0xFFF), variant = 0x8000 | (words[2] >> 16 & 0x3FFF);
    return format("%08x-%04x-%04x-%04x-%04x%08x", words[0], words[1] >> 16, version, variant, words[2] & 0xFFFF,
                  words[3]);
}

}  // namespace tool
