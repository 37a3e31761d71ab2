// What a selection reaches into: texts, and the blocks that commands turn into others.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"

namespace html::behavior {

// A whole paragraph, or loose text between blocks.
struct text_run {
    tool::handle<element> block;  // whose children it consists of
    int from, to;
    bookmark_range part;  // that is selected

    // A paragraph, a heading and the like. Items, cells and quotes hold paragraphs, and others may come to stand beside
    // their text.
    bool is_paragraph() const;
};

// In the order of the document. Of selected cells, all that they hold. Tables between the two ends may count as one
// text.
tool::array<text_run> find_text_runs(view&, const element& root, const bookmark_range&, bool with_whole_tables = false);

// For commands: a caret between blocks gets a line, and stands there from then on.
tool::array<text_run> take_text_runs(view&, range_action&, const element& root, const bookmark_range&,
                                     bool with_whole_tables = false);

bool is_item(const element&);                              // of a list
element* find_item_around(element&, const element& root);  // or itself; null behind a quote or a cell

// Items, paragraphs and tables as they are. Loose text gets a paragraph.
tool::array<tool::handle<element>> take_blocks(view&, range_action&, const element& root, const bookmark_range&);

}  // namespace html::behavior
