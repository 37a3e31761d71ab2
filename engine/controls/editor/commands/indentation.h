// Items go a level down or up in their list; other blocks into a quote, and out of it.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"

namespace html::behavior {

bool can_indent(view&, editing_ctx&, const bookmark_range&);  // only items that have one before them
bool indent(view&, editing_ctx&, range_action&, const bookmark_range&);

bool can_unindent(view&, editing_ctx&, const bookmark_range&);
bool unindent(view&, editing_ctx&, range_action&, const bookmark_range&);

}  // namespace html::behavior
