// Counters and quotes: generated text that depends on what comes before it in the page.
#pragma once

#include "foundation/value.h"

namespace html {

class document;
class element;
class view;

// Whether a "content" holds a counter or a quote.
bool is_counted(const tool::value& content);

// Goes through the page in order, and gives all such content its text. For pages that have some.
void fill_counted_content(view&, document&);

}  // namespace html
