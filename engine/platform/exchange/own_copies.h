// Markup that this program has copied or drags itself. Where it is put again, nothing needs to be cleaned away.
#pragma once

#include "net/page_origin.h"
#include "platform/exchange/html_clipboard.h"

namespace html {
class document;
}

namespace html::clipboard {

struct own_copy {
    tool::string markup;    // with its header
    tool::string base_url;  // of the addresses in it
    page_origin from;       // whose page it was
    int number = 0;
};

enum class copied_by { clipboard, mouse };
// The last one of each is known. Each thread knows its own.
void note_own_copy(copied_by, data&, const element& from);
void forget_own_copy(copied_by);
int last_own_copy();  // its number
// Null for what comes from elsewhere, or from a page that may not see this one.
const own_copy* find_own_copy(const html_item& pasted, const document& into);
// What a page gets of an item, pasted or dropped: with markup, strangers don't hear where others lie.
tool::handle<item> given_to(const document&, tool::handle<item>);

}  // namespace html::clipboard
