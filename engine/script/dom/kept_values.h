// What the engine notes on script objects, under names that no script sees: of what component an element was made,
// which signal it shows.
//
// What is kept with a node lasts as long as the node's object does: while the node stands in a page, and elsewhere
// while a script holds it.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"

namespace qjs {

// Also holds the object of a new node until the outermost script has ended, so that somebody can put the node into a
// page.
void keep_with(const xcontext&, html::node&, symbol, hvalue);
hvalue kept_with(const xcontext&, const html::node&, symbol);  // undefined for what nobody has kept
// The node's object, held as long.
hvalue object_to_keep(const xcontext&, html::node&);

void note(const xcontext&, JSValueConst object, symbol, hvalue);
hvalue noted(const xcontext&, JSValueConst object, symbol);

}  // namespace qjs
