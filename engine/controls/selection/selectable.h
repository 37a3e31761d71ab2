// Articles that people select in and copy from, without changing them.
#pragma once

#include "controls/selection/editing_ctx.h"
#include "controls/selection/selection_model.h"
#include "view/events/behavior.h"

namespace html::behavior {

// The base of rich-text editors, too.
class html_selection_ctl : public ctl, public selection_model, public editing_ctx {
public:
    tool::string name() const override { return "selectable"; }
    int control_type() const override { return 12; }
    bool is_focusable(element&) override { return true; }
    selection_ctx* as_selection() override { return this; }

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool on_timer(view&, element&, int id) override;
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;

    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_command(view&, element&, event_command&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_mouse(view&, element&, event_mouse&) override;

    // selection_model
    element* root_element() const override { return element_; }
    bool select(view&, const bookmark& caret, const bookmark& anchor = {}) override;
    int highlight() const override;
    void draw_caret(view&, gool::graphics&, const caret_info&) override;

    tool::ustring text_before_caret(view&, element&, int most) override;
    tool::ustring text_after_caret(view&, element&, int most) override;
    tool::ustring selected_text(view&, element&) override;
    bool is_caret_before_selection(view&, element&) override { return !(ordered_range().end == caret); }
    bool set_selection_range(view&, element&, int start, int end) override;

    bool a11y_focus_item(view&, element&, tool::handle<element>& item) override;  // the paragraph with the caret

    void content_removed(element&, int from) override;

    // editing_ctx
    element* root() const override { return element_; }
    element* block_of_node(view&, node&) override;
    element* block_of_position(view&, const bookmark&) override;
    bool move_position(view&, bookmark&, caret_move, gool::point goal) override;
    bookmark get_caret() const override { return caret; }
    bookmark get_anchor() const override { return anchor; }

protected:
    virtual void show_caret(view&, bool);
    // Commands ask by themselves: whoever has taken away the text may not have told it yet.
    void end_lost_selection(view&, element&);
    virtual void select_all(view&);
    virtual bool copy(view&);
    virtual tool::handle<clipboard::data> selected_data(view&);  // null when nothing is selected
    // What may be dragged out: bits of html::drag_effect.
    virtual int drag_effects() const;
    virtual void dragged_away(view&) {}
    bool is_dragged() const { return is_dragged_; }  // what is selected here

private:
    void press(view&, const event_mouse&);
    void release(view&, const event_mouse&);
    bool drag_selection(view&);
    void select_unmoved(view&, const bookmark& caret, const bookmark& anchor = {});  // nothing scrolls
    bookmark find_place_in_sight(view&);

    element* element_ = nullptr;
    int caret_fade_ = 0;  // how much of the caret is left, out of 255
    bool is_drawing_ = false, is_dragged_ = false;
    bool stays_ = false;  // nothing scrolls: what is clicked is seen, and who selects all goes on reading
    enum class pressed { none, selecting, on_selection } pressed_ = pressed::none;
};

}  // namespace html::behavior
