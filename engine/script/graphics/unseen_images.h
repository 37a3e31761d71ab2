// An IMG that stands in no page, or is hidden, loads its picture as soon as a script knows it, and tells "load" or
// "error" as any other.
#pragma once

#include "script/script_calls.h"

namespace qjs {

// When a script sees the element for the first time, and when it has named a picture. What is shown loads by itself.
void load_unseen_image(const xcontext&, html::element&);
// Before a script names a picture, perhaps the same once more: the element tells of it again.
void expect_image(html::element&);

}  // namespace qjs
