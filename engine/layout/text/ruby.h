// Small notes above the words that they are about, as Japanese gives the reading of its signs.
#pragma once

#include "dom/element.h"

namespace html {

bool is_ruby(const element&);

// Puts each note of a RUBY and the words before it into a box of their own, which stands in the line by the words.
tool::array<tool::handle<node>> join_notes(view&, element& ruby, const tool::array<tool::handle<node>>& content);

}  // namespace html
