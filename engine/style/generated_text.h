// The text that a "content" stands for.
#pragma once

#include "foundation/value.h"

namespace html {

class element;
class view;

// Answers for what depends on the rest of the page: counters and quotes.
class counted_text {
public:
    virtual tool::ustring text_of(const tool::value&) = 0;

protected:
    ~counted_text() = default;
};

// Without somebody who counts, such parts are empty.
tool::ustring generated_text(element&, const tool::value& content, counted_text* = nullptr);
// In place of the text that the element has generated so far.
void set_generated_text(view&, element&, const tool::ustring&);

}  // namespace html
