// Lists to choose from: by the mouse, the arrow keys, or the first letters of what is wanted.
#pragma once

#include "controls/shared/typed_letters.h"
#include "view/events/behavior.h"
#include "view/events/script_answers.h"

#include <optional>

namespace html::behavior {

// Why a list has changed, beside the reasons that all controls have.
constexpr int by_mouse_on_icon = 3;

// What is chosen, the states of the options tell, and so their styles can: the one with the keyboard's cursor is
// "current", the chosen ones are "checked", and ranges begin at the "anchor".
class select_ctl : public ctl, public script_answers {
public:
    select_ctl()
        : ctl(event_group::mouse | event_group::key | event_group::focus | event_group::behavior |
              event_group::command | attribute_change) {}
    tool::string name() const override { return "select"; }
    int control_type() const override { return 8; }
    bool is_focusable(element&) override { return true; }
    bool query_interface(std::string_view name, void** out) override;
    element* option_list(element& list) override { return &list; }

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool intrinsic_height(view&, element&, int&) override;

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_command(view&, element&, event_command&) override;
    bool a11y_focus_item(view&, element& list, tool::handle<element>& item) override;  // only until one is taken
    // By a script.
    bool on_state_changing(view&, element&, element& changing, uint64_t) override;
    bool on_state_clearing(view&, element&, element& changing, uint64_t) override;

    const script_members* members() const override;
    tool::value get_options(view&, element& list) { return tool::value::make_resource(&list); }
    tool::value get_script_option(view&, element& list);
    void set_script_option(view&, element& list, const tool::value&);
    tool::value option_by_value(view&, element& list, tool::slice<tool::value> arguments);

    element* current_item() const { return current_item_.get(); }
    element* checked_item() const { return checked_item_.get(); }  // of several, the one that the user chose last
    // What it was set to though no option has it, as none does for undefined. One with it may still come. Of several,
    // a list of those.
    const std::optional<tool::value>& missing() const { return missing_; }
    virtual element* get_current_option() const { return checked_item(); }
    // Without telling anybody; null for none.
    virtual bool set_current_option(view&, element& list, element*);
    void follow_markup(view&, element& list);  // chooses what the "value" names, or what is marked as "selected"

protected:
    enum class mode { single, multiple, checkmarks };
    // Where the keys lead from the current item.
    enum class step { start, next, previous, first, last, page_down, page_up, right, left, down, up };

    virtual mode selection_mode() const { return mode::single; }
    // Arrows alone choose nothing; the space bar does.
    virtual bool keys_move_current_only() const { return false; }
    // Whether it can be chosen: it is no part of another one, neither disabled nor hidden.
    virtual bool is_item(view&, const element& list, const element&) const;
    virtual element& item_of_option(element& option) const { return option; }

    virtual bool set_current_item(view&, element& list, element& item, unsigned modifiers, bool also_check);
    virtual void press_item(view&, element& list, element& item);  // without mouse and keys, as by its access key
    virtual bool on_item_mouse(view&, element& list, event_mouse&, element& item);
    virtual void notify_change(view&, element& list, element& item, int reason);
    virtual void select_declared(view&, element& list);  // what its page has marked as "selected"

    element* item_of(view&, const element& list, element* target) const;  // the nearest one around the target
    element* step_to_item(view&, const element& list, element* from, bool forwards) const;
    bool navigate(view&, element& list, step, unsigned modifiers, int reason);
    void update_item_bits(view&, element& item, uint64_t set, uint64_t clear);
    bool clear_selection(view&, bool with_anchor);
    // multiple_selection.cpp, for lists whose value is a list.
    void check_declared(view&, element& list);
    void check_values(view&, element& list, const tool::value&);
    void check_late_options(view&, element& list);
    static tool::value checked_values(const element& list);
    static void tell_touched(view&, element& item);

    bool setting_value_ = false;  // nobody hears of it meanwhile
    std::optional<tool::value> missing_;
    tool::weak_handle<element> current_item_, checked_item_;
    // Current since the focus came, or the list was made, while nothing was chosen. The first arrow up or down takes
    // it.
    tool::weak_handle<element> offered_item_;

private:
    element* find_step(view&, element& list, step) const;
    element* find_page(view&, element& list, bool down) const;
    element* find_in_next_line(view&, element& list, bool down) const;
    element* find_cell(view&, element& list, step) const;
    element* find_beginning(view&, const element& list, const tool::ustring& letters) const;
    bool go_to_typed(view&, element& list, const event_key&);
    void forget_leavers(view&, const element& list);
    void choose_again(view&, element& list);

    tool::array<tool::weak_handle<element>> marked_;  // of several, those that are checked, or the anchor
    typed_letters typed_;
    bool was_dragged_ = false;  // to an item that nobody has heard of yet
};

// Arrows move the cursor, Space chooses.
class select_switch_ctl final : public select_ctl {
public:
    tool::string name() const override { return "select-switch"; }

protected:
    bool keys_move_current_only() const override { return true; }
};

// A list shown by a drop-down, which speaks for it.
bool is_popup_list(const element& list);
// Whose attributes say what the list is like.
const element& value_owner(const element& list);

}  // namespace html::behavior
