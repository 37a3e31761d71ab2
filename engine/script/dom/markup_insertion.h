// Markup that scripts put into a page, or into what they are still making.
#pragma once

#include "dom/markup.h"
#include "script/script_calls.h"

#include <optional>

namespace qjs {

// Throws om::type_error "operation disabled" beside an element that stands nowhere.
bool insert_markup(const xcontext&, html::element&, html::markup_place, const tool::string& markup);

// Nodes and markup, as append() takes them. The index is that of an element child, before which nodes come; markup
// always comes last.
bool append_content(const xcontext&, html::element&, JSValueConst, std::optional<int> index);

}  // namespace qjs
