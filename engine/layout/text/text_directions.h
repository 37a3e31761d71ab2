// Characters that tell in which direction text runs: they stand around it, and can't be seen.
#pragma once

#include "dom/element.h"

namespace html {

struct direction_marks {
    std::u16string_view open, close;
    bool is_none() const { return open.empty(); }
    bool is_override() const;  // of the order that the characters ask for themselves
};
direction_marks direction_marks_of(const style&);

// Whether the text of a block begins at the right: as its style says, or with "unicode-bidi: plaintext" the text
// itself.
bool begins_at_right(const element& block);

// Where such characters belong, since no node of the page has them.
tool::handle<element> make_unseen_text(element& around);

}  // namespace html
