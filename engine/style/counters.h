// Counters and quotes: generated text that depends on what comes before it in the page.
#pragma once

#include "foundation/value.h"

namespace html {

class document;
class element;
struct rare_box_style;
class view;

// Whether a "content" holds a counter or a quote.
bool is_counted(const tool::value& content);

// Whether they count the items of lists in a way of their own.
bool counts_list_items(const rare_box_style&);
// And what is added for each that follows.
int first_list_number(const element& list, int& step);

// For the pages around it, too: the outermost one is asked.
void note_counted_content(document&);

// Goes through the page in order, and gives all such content its text. For pages that have some.
void fill_counted_content(view&, document&, tool::slice<tool::handle<element>> popups);

}  // namespace html
