// Where pages and their files lie. Only what comes from the page's own place is as much its own as its markup.
#pragma once

#include "foundation/url.h"

namespace html {

class document;

// Scripts, and what leads to them, come from the page's own place: its server or, for the pages of this machine, from
// there.
bool is_own_place(const document&, const tool::string& address);
// The same for scripts and sheets that give classes and behaviors. What stands in an address itself may be anybody's.
bool may_bring_programs(const document&, const tool::string& address);
// What a text may name that could be anybody's: the page's own folder has it. Those below may be where a program keeps
// what it was sent.
bool lies_beside(const document&, const tool::string& address);
enum class folders { one, also_below };
bool is_in_folder_of(const tool::url& wanted, const tool::url& page, folders);

}  // namespace html
