// An editor in which somebody does, and undoes, anything at all.
#pragma once

#include "controls/editor/core/undo_history.h"
#include "tests/layout/laid_out_page.h"

namespace tests {

// The core of an editor over one element of a page, without keys and commands.
class plain_editor final : public html::behavior::editing_ctx {
public:
    explicit plain_editor(html::element& root) : history(*this), root_(&root) {}

    html::element* root() const override { return root_.get(); }
    html::element* block_of_node(html::view&, html::node&) override;
    html::element* block_of_position(html::view&, const html::bookmark&) override;
    bool select(html::view&, const html::bookmark& to, const html::bookmark& from) override;
    bool move_position(html::view&, html::bookmark&, html::caret_move, gool::point) override;
    html::bookmark get_caret() const override { return caret; }
    html::bookmark get_anchor() const override { return anchor; }

    html::behavior::undo_history history;
    html::bookmark caret, anchor;

private:
    const tool::handle<html::element> root_;
};

// Edits the body of the page at random places, and goes back and forth between the steps. Tells the first one that
// didn't bring back what was there: markup, nodes, selection, and whether it counts as modified.
std::string difference_after_undo(std::string_view markup, unsigned seed);

}  // namespace tests
