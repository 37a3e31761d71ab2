// Blocks move out of the list or quote that they stand in.
#pragma once

#include "controls/editor/core/transaction.h"

namespace html::behavior {

// An empty item, or an empty paragraph of a quote, as somebody leaves it who presses Enter there. False for others.
bool lift_empty_list_item(view&, range_action&, element& paragraph, const element& root);

// One level up, as what fits there. What stands behind it goes into a second list or quote. False without a level
// above.
bool lift_block(view&, range_action&, element& block, const element& root);
// Out of an element of that kind, as a paragraph; out of any other, as it is.
bool lift_block_as(view&, range_action&, element& block, int container_tag, const element& root);

}  // namespace html::behavior
