// Markup that is set as a text, by scripts and hosts, may be anybody's: that of a letter, or of a name. It brings no
// scripts to its page, as the markup does that the page itself was read from.
#pragma once

#include "dom/element_extras.h"

namespace html {

// The form of a "style" attribute that stands in the page's own markup.
inline constexpr uint8_t written_in_page = 6;

// Known of all elements that could bring scripts, and of their copies.
inline bool is_given_as_text(const element& e) { return e.extras_if_any() && e.extras_if_any()->is_given_as_text; }
inline void set_given_as_text(element& e, bool on) {
    if (on || e.extras_if_any()) e.extras().is_given_as_text = on;
}

}  // namespace html
