// Elements that nobody has written: those that rules generate, as "::before", and the blocks that layout makes around
// loose content.
//
// A generated element has two links. Its owner is the one whose rules have made it; its layout parent lays it out,
// which may be a block of layout's own.
#pragma once

#include "dom/element.h"

namespace html {

// The element that a generated one was made for; null for others.
inline element* maker_of(const element& e) { return e.pseudo_kind() ? e.owner() : nullptr; }

// The element of the page that this one is a part of: itself, unless rules or layout have made it.
element& written(element&);

// The block that an element is, or whose text it is a part of.
element& written_block(view&, element&);

}  // namespace html
