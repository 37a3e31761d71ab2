// Paragraphs become the lines of a PRE, and its lines become paragraphs.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"

namespace html::behavior {

bool can_toggle_pre(view&, editing_ctx&, const bookmark_range&);  // all selected texts stand side by side
// What has become of the texts is selected then.
bool apply_pre(view&, editing_ctx&, range_action&, const bookmark_range&);
bool remove_pre(view&, editing_ctx&, range_action&, const bookmark_range&);

}  // namespace html::behavior
