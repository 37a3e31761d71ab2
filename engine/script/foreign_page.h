// The scripts of a page that nobody trusts have a runtime of their own, and share no object with those of other pages.
// What they tell each other are plain copies, and elements, of which each has script objects of its own.
#pragma once

#include "dom/document.h"
#include "script/script_calls.h"

namespace qjs {

// All pages that are trusted do, and each other one with itself.
bool share_objects(const context&, const context&);

// Where the value belongs: the asking context itself, unless that is of another runtime. Windows and frames have
// listeners of several pages. Null when an object is all that is left of its page.
xcontext home_of(const xcontext& asking, JSValueConst);
// What a page makes of a value that may be another one's. Those that nobody trusts get plain data.
hvalue as_known_to(const xcontext&, const hvalue&);

// What a page finds as the global object of another one. Functions are called there. They get plain data: a function
// would lend its own rights, and throws.
hvalue globals_from_outside(const xcontext& asking, html::document&);

}  // namespace qjs
