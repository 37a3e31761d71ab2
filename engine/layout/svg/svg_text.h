// Texts of drawings whose parts have places of their own.
#pragma once

#include "dom/element.h"

namespace html::svg {

// The parts as texts by themselves, each with its place; none for a text in one piece. They are made anew after a change.
tool::array<tool::handle<element>> get_text_pieces(view&, element& text, gool::sizef view_box);

}  // namespace html::svg
