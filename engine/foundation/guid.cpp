#include "foundation/guid.h"

#include "foundation/error.h"

#include <unistd.h>
#include <charconv>
#include <cstdint>

namespace tool {

string make_guid_string() {
    uint32_t words[4];
    if (getentropy(words, sizeof words) != 0) throw error("the system has no random numbers");
    char text[4 * 7], *end = text;
    for (uint32_t word : words) end = std::to_chars(end, std::end(text), word, 36).ptr;
    for (char* c = text; c != end; ++c) *c = char(uchar::to_upper(*c));
    return chars(text, size_t(end - text));
}

}  // namespace tool
