// Paragraphs become items, headings or quotes, and come back.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"
#include "dom/attributes.h"

namespace html::behavior {

// The selected paragraphs and items become those of one list, of a neighbour where that is of the kind. Each cell gets
// a list of its own.
bool apply_list(view&, editing_ctx&, range_action&, const bookmark_range&, int list_tag, const attribute_bag& = {});
bool remove_list(view&, editing_ctx&, range_action&, const bookmark_range&, int list_tag);

bool can_morph_blocks(view&, editing_ctx&, const bookmark_range&, int tag);  // one of them is of another kind
bool morph_blocks(view&, editing_ctx&, range_action&, const bookmark_range&, int tag);

// Into one element around them, such as a quote; a single paragraph becomes it. And out of it again.
bool apply_block(view&, editing_ctx&, range_action&, const bookmark_range&, int tag);
bool reset_block(view&, editing_ctx&, range_action&, const bookmark_range&, int tag);

// A plain paragraph becomes the container, where it may; any other block is put into a new one.
void put_into_container(view&, range_action&, element& block, int tag, bool may_become_it);

}  // namespace html::behavior
