// Markup that scripts put into a page, or into what they are still making.
#pragma once

#include "dom/markup.h"
#include "script/script_calls.h"

namespace qjs {

// Throws om::type_error "operation disabled" beside an element that stands nowhere.
bool insert_markup(const xcontext&, html::element&, html::markup_place, const tool::string& markup);

}  // namespace qjs
