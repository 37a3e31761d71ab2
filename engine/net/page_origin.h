// Whose page it is. What it may do follows from that, and not from its address, which anybody may give to it.
#pragma once

#include "foundation/text.h"

namespace html {

// Of a page of a server, as a sandbox has it: no two of them are the same.
inline constexpr const char* nobodys_server = "null";

struct page_origin {
    tool::string server;     // as "http://example.com"; empty for pages of this machine
    bool is_trusted = true;  // it came with the program: the host has loaded it, or a page that the host has from there
};

}  // namespace html
