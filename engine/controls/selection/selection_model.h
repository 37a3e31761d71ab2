// The selection of a control with a caret: its two ends, and what lies between them.
#pragma once

#include "controls/selection/cell_selection.h"
#include "dom/selection_ctx.h"

#include <optional>

namespace html {

class ctl;

struct bookmark_range {
    bookmark start, end;
};

enum class selection_kind { none, caret, range, element, cells };

// A part of its control, and lives as long. It never edits text.
class selection_model : public selection_ctx {
public:
    // Null for a control whose selection is none of the page's business, such as a field.
    static selection_model* of(ctl&);

    virtual element* root_element() const = 0;  // of the control; null once it is detached
    // As users, scripts and hosts do it: shown, and brought into view. Without an anchor, it is a mere caret.
    virtual bool select(view&, const bookmark& caret, const bookmark& anchor = {}) = 0;

    bool is_collapsed() const { return has_position() && caret == anchor; }
    bool is_range() const { return has_position() && !(caret == anchor); }
    bookmark_range ordered_range() const;  // in the order of the document

    // Found again after every change. Elements that are selected as a whole then have the state "selected".
    selection_kind kind(view&);
    int range_count(view&);  // one for each selected cell, else one
    bookmark_range range_at(view&, int index);
    tool::ustring selected_text(view&);
    const cell_selection& cells() const { return cells_; }
    const tool::array<tool::handle<element>>& selected_elements() const { return selected_; }
    element* current_cell() const;  // that holds both ends; null when none does
    bool is_position_selected(view&, const bookmark&);
    bool is_element_selected(const element&) const;  // all of it

    // Elements around what is selected, for editors of rich text; others know none.
    virtual tool::array<tool::handle<element>> select_around(view&, tool::wchars /*selectors*/, bool /*only_first*/) {
        return {};
    }

    // Moves the ends, and repaints what looks different from now on. Nobody is told.
    void set_selection(view&, const bookmark& caret, const bookmark& anchor = {});
    void set_caret(view&, const bookmark&, bool keep_anchor = false);
    void set_drop_caret(view&, const bookmark&);

    void content_removed(element&, int from) override;

    const bookmark& shown_caret() const override { return drop_caret.is_valid() ? drop_caret : caret; }

    bookmark drop_caret;                          // while something is dragged over the control
    bookmark composition_start, composition_end;  // around what an input method composes
    gool::point caret_point;                      // the middle of the caret in the view, for moves from line to line

protected:
    ~selection_model() = default;
    bool has_lost_end = false;  // since the page was last told of changes

private:
    selection_kind find_kind(tool::array<tool::handle<element>>& selected);

    std::optional<selection_kind> kind_;  // until the next change
    cell_selection cells_;
    tool::array<tool::handle<element>> selected_;
};

// Its node was taken out, though it may still know the page.
bool was_taken_out(const bookmark& end, const element& root);

// Repaints the text between two positions, as far as it can be seen.
void refresh_between(view&, const bookmark&, const bookmark&);

}  // namespace html
