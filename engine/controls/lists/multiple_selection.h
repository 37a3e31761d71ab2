// Lists of which several options can be chosen.
#pragma once

#include "controls/lists/select_list.h"

namespace html::behavior {

// With Ctrl one at a time, with Shift a whole range. The value is a list.
class select_multiple_ctl : public select_ctl {
public:
    tool::string name() const override { return "select-multiple"; }
    int control_type() const override { return 9; }

    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    element* get_current_option() const override { return current_item(); }
    bool set_current_option(view&, element& list, element*) override;
    bool handle_key(view&, element&, event_key&) override;

protected:
    mode selection_mode() const override { return mode::multiple; }
    bool set_current_item(view&, element& list, element& item, unsigned modifiers, bool also_check) override;
    bool on_item_mouse(view&, element& list, event_mouse&, element& item) override;
    void select_declared(view& v, element& list) override { check_declared(v, list); }

private:
    void check_range(view&, element& list, element& from, element& to);
    void check_all(view&, element& list);  // or no marks, when all are there already

    tool::weak_handle<element> anchor_;  // where ranges begin
};

// Each option has a check mark, which the space bar or a click on it turns.
class select_checkmarks_ctl : public select_multiple_ctl {
public:
    tool::string name() const override { return "select-checkmarks"; }

    bool handle_key(view&, element&, event_key&) override;

protected:
    mode selection_mode() const override { return mode::checkmarks; }
    bool keys_move_current_only() const override { return true; }
    bool set_current_item(view&, element& list, element& item, unsigned modifiers, bool also_check) override;
    bool on_item_mouse(view&, element& list, event_mouse&, element& item) override;
    void press_item(view&, element& list, element& item) override;

private:
    void turn(view&, element& list, element& item, int reason);
};

}  // namespace html::behavior
