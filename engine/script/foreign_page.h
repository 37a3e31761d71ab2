// The scripts of a page that nobody trusts share no object with those of other pages: none leads from one to the other.
// What they tell each other are plain copies, and elements, of which each has script objects of its own.
#pragma once

#include "dom/document.h"
#include "script/script_value.h"

namespace qjs {

class context;
class xcontext;

// All pages that are trusted do, and each other one with itself.
bool share_objects(const context&, const context&);

// What a page finds as the global object of another one. Functions are called there. They get plain data: a function
// would lend its own rights, and throws.
hvalue globals_from_outside(const xcontext& asking, html::document&);

}  // namespace qjs
