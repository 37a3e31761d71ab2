// Trees with a check mark at each option. That of a node tells of all that it holds.
#pragma once

#include "controls/lists/tree.h"

namespace html::behavior {

class tree_checkmarks_ctl final : public tree_view_ctl {
public:
    tool::string name() const override { return "tree-checkmarks"; }

    // The values of what is checked, without the nodes.
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    element* get_current_option() const override { return current_item(); }

    bool handle_key(view&, element&, event_key&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;

protected:
    void press_item(view& v, element& list, element& item) override { toggle_mark(v, list, &item); }
    mode selection_mode() const override { return mode::checkmarks; }
    bool keys_move_current_only() const override { return true; }
    bool set_current_item(view&, element& list, element& item, unsigned modifiers, bool also_check) override;
    bool on_item_mouse(view&, element& list, event_mouse&, element& item) override;
    void select_declared(view&, element& list) override;

private:
    enum class mark { unchecked, checked, mixed };

    static mark mark_of(const element& option);
    void set_mark(view&, element& option, mark);
    void check_all_in(view&, element& node, mark);
    mark sum_up(view&, element& holder, bool deep);  // of its options; when it goes deep, those are mended, too
    bool toggle_mark(view&, element& list, element* target);
};

}  // namespace html::behavior
