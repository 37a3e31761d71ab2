// A page whose body is an editor, written with its selection in it.
#pragma once

#include "controls/selection/selection_model.h"
#include "tests/controls/editor/random_edits.h"

#include <string>

namespace tests {

// With "[" and "]" at the ends of the selection, or "|" for a mere caret.
std::string markup_with(const html::bookmark_range& selected, html::element& root);

class editor_page : public laid_out_page {
public:
    explicit editor_page(std::string_view markup);  // with its selection in it
    std::string now() { return markup_with(selected(), *editor.root()); }

    html::behavior::undo_history& history() { return editor.history; }
    html::bookmark_range selected() const;  // in the order of the document

    plain_editor editor;
};

}  // namespace tests
