// Bold, links and whatever else stands around pieces of a text.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"
#include "dom/attributes.h"

namespace html::behavior {

// What the next typed text gets or loses, chosen while nothing was selected. A part of the editor, which clears it when
// the selection changes.
struct pending_spans {
    // False when that is pending already. Each takes back the other.
    bool apply(int tag);
    bool remove(tool::slice<int> tags);
    bool is_empty() const { return applied.is_empty() && removed.is_empty(); }
    void clear() { *this = {}; }

    tool::array<int> applied;
    tool::array<tool::array<int>> removed;  // each a set of tags that mean the same
    bool goes_on_in_link = false;           // somebody is just changing its text
};

// One element around what is selected of each paragraph, which then is the selection.
bool apply_span(view&, editing_ctx&, range_action&, const bookmark_range&, int tag, const attribute_bag& = {});
// Of the elements with one of the tags, and with all these attributes, what is selected moves out.
bool remove_span(view&, editing_ctx&, range_action&, const bookmark_range&, tool::slice<int> tags,
                 const attribute_bag& = {});
// Around the place, or null. Text that is written at its edge doesn't belong to it.
element* find_link(const bookmark&);
bool is_at_edge_of_link(const bookmark&);
// All that it holds comes in its place.
bool pull_element(view&, range_action&, element&);

// Around a range within one paragraph. Answers where its content begins and ends; invalid when there is none.
bookmark_range wrap_range(view&, range_action&, const bookmark_range&, tool::handle<element> wrapper);
// A new text at the place, within and without what the pending spans say.
bookmark make_place_in_spans(view&, range_action&, const element& block, const bookmark&, const pending_spans&);

}  // namespace html::behavior
