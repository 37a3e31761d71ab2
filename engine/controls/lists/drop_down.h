// Fields that show what is chosen, and open a list of all that can be.
#pragma once

#include "controls/lists/select_list.h"

#include <optional>

namespace html::behavior {

// Gives an element that is no drop-down any more its options back.
void take_apart(view&, element&);

// It consists of a caption, a button and the list, a popup. What of them its page doesn't bring is made from the
// options. A caption that is typed in makes it a field with suggestions.
class dd_select_ctl : public ctl, public script_answers {
public:
    dd_select_ctl()
        : ctl(event_group::mouse | event_group::key | event_group::focus | event_group::behavior |
              event_group::command | method_calls | attribute_change) {}
    tool::string name() const override { return "dropdown-select"; }
    int control_type() const override { return 10; }
    bool is_focusable(element&) override { return !is_typed_in(); }
    bool query_interface(std::string_view name, void** out) override;
    element* content_element(element& e) override { return popup_list_.get() ? popup_list_.get() : &e; }
    element* option_list(element&) override { return popup_list_.get(); }
    element* reconciled_element(element& e) override { return content_element(e); }

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool get_value_text(view&, element&, tool::ustring&) override;  // all that is chosen
    bool is_empty(element&, bool&) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool a11y_children(view&, element&,
                       tool::array<tool::handle<node>>&) override;  // the list, also while it is closed
    bool a11y_focus_item(view&, element&, tool::handle<element>& item) override;

    bool hears_popups() const override { return true; }
    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_command(view&, element&, event_command&) override;
    bool on_method_call(view&, element&, method_call&) override;
    bool on_state_changing(view&, element&, element& option, uint64_t) override;  // once its list has seen to it

    const script_members* members() const override;
    const element* shown_option() const { return known_option_.get(); }
    tool::value get_options(view&, element&) { return tool::value::make_resource(popup_list_.get()); }
    tool::value show_popup(view&, element&, tool::slice<tool::value> arguments);
    tool::value hide_popup(view&, element&, tool::slice<tool::value> arguments);

protected:
    // ---- drop_down_parts.cpp
    void make_parts(view&, element&);
    virtual void part_made(view&, element&) {}
    // Shows what is chosen. Without telling the page.
    virtual void update_caption(view&, element&);
    tool::ustring what_is_chosen_says(view&, element&);
    virtual bool is_multi() const { return false; }
    bool is_typed_in() const;
    bool has_typed(view&, const tool::value&) const;
    element* chosen_option(view&, const element&) const;
    int width_of_options(view&);  // the widest of them
    void measure_again(view&, element&);

    struct {
        int width = 0;
        tool::handle<const style> of_style;
        tool::handle<const gool::font> of_font;  // another one when fonts have arrived
    } widest_;

    tool::ustring said_;  // by what is chosen, when the caption was last made of it; a page may have changed that since
    tool::handle<element> caption_, button_;
    tool::weak_handle<element> popup_list_;

private:
    select_ctl* list() const;  // the behavior of the popup
    bool is_open() const;
    void open_list(view&, element&, bool takes_focus);
    void close_list(view&, element&);
    void list_has_closed(view&, element&);
    void restore_option(view&, element&);
    void take_choice(view&, element&);  // of a script or of the markup: nobody has to hear of it
    void know_choice(view&, element&);  // the same, but what is typed stays
    void choice_begins(view&, element&);
    void choice_ends(view&, element&);
    void tell_choice(view&, element&, const element* source, int reason);
    bool press_key(view&, element&, event_key&);

    tool::weak_handle<element> known_option_;    // that the page knows to be chosen; what is now, the list says
    std::optional<tool::value> missing_before_;  // when the list was opened
    std::optional<int64_t> closed_at_;
    int last_reason_ = 0;       // for a choice
    bool has_to_tell_ = false;  // one of the user's, once the list is closed
    bool is_released_inside_ = false;
};

// Its list has check marks. A number behind the caption says how many others are chosen.
class dd_multi_select_ctl final : public dd_select_ctl {
public:
    tool::string name() const override { return "dropdown-multi-select"; }
    bool get_value(view&, element&, tool::value&) override;

protected:
    bool is_multi() const override { return true; }
    void part_made(view&, element&) override;
    void update_caption(view&, element&) override;

private:
    tool::handle<element> counter_;
};

}  // namespace html::behavior
