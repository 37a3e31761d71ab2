// The clipboard that all programs share. What a thread has put there goes with it.
#pragma once

#include "platform/exchange/clipboard_items.h"

#include <functional>

namespace wing {
class exchange_data;
}

namespace html {
class document;
}

namespace html::clipboard {

// In place of what it held, also when there is nothing in the data. False when the system refuses it.
bool put(data&);
bool put_text(tool::wchars);
// As placeholders, which are fetched when somebody asks for them; null when it is empty.
tool::handle<data> get();
bool get_text(tool::ustring&);
// What people mark anywhere is pasted by the middle button. Scripts of strangers neither read it nor put another one in
// its place, whatever presses they pretend.
void mark_text(tool::wchars);
bool get_marked_text(tool::ustring&);
// For a field of that page. Below what people press in a stranger's page, there may be one that they don't see.
bool get_marked_text(const document* page, tool::ustring&);
// For programs that have no windows of ours, and so no loop that does it: answers those who paste what was copied here.
void answer_other_programs();

// Without fetching anything, until the callback answers false.
void for_each_format(const std::function<bool(clipboard_format)>&);
bool has_format(clipboard_format);

// What programs hand to each other, and what it holds; null for null, and for data without anything to hand over.
tool::handle<wing::exchange_data> to_exchange_data(data&);
tool::handle<data> from_exchange_data(tool::handle<wing::exchange_data>);

}  // namespace html::clipboard
