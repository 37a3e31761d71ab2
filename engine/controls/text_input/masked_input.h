// Fields for text of a fixed form. Who types goes from group to group.
#pragma once

#include "controls/text_input/edit_mask.h"
#include "view/events/behavior.h"

namespace html::behavior {

// The mask comes from the attribute of that name, or from a script. Each group is an element of its own, and one of
// them is "current" while somebody types there.
class masked_edit_ctl final : public ctl {
public:
    masked_edit_ctl();
    tool::string name() const override { return "masked-edit"; }
    int control_type() const override { return 2; }
    bool is_focusable(element& e) override { return e.tag != tag::caption; }
    bool accepts_text_input(view&, element& e) override { return is_editable(e); }

    bool attached(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool get_value_text(view&, element& e, tool::ustring& out) override { return out = text(e), true; }
    bool is_empty(element&, bool& empty) override { return empty = mask_.is_empty(), true; }
    // The current group is selected.
    tool::ustring text_before_caret(view&, element&, int most) override;
    tool::ustring text_after_caret(view&, element&, int most) override;
    tool::ustring selected_text(view&, element&) override;

    // Of a field that has this one for its caption.
    bool is_being_typed() const { return current_ >= 0 && mask_.groups[current_].is_being_typed(); }
    bool has_text() const { return !mask_.is_empty(); }
    // Since people have clicked on another group than the first one. It may be the whole value all the same.
    const tool::ustring& typed_after_click() const { return typed_after_click_; }
    void finish_typing(view&, element&) override;

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_command(view&, element&, event_command&) override;
    bool on_method_call(view&, element&, method_call&) override;

    // ---- masked_members.cpp
    const script_members* members() const override;
    using arguments = tool::slice<tool::value>;
    tool::value select_all(view&, element&, arguments);
    tool::value select_group(view&, element&, arguments);
    tool::value set_group_value(view&, element&, arguments);
    tool::value get_group_value(view&, element&, arguments);
    tool::value group_type(view&, element&, arguments);
    tool::value get_groups_count(view&, element&) { return mask_.groups.size(); }
    tool::value get_current_group(view&, element&) { return current_; }
    void set_current_group(view& v, element& e, const tool::value& index) { make_current(v, e, index.get_int(-1)); }
    tool::value get_mask(view&, element&) { return mask_value_; }
    void set_mask(view&, element&, const tool::value&);
    tool::value get_values(view&, element&) { return mask_.get_values(); }
    void set_values(view&, element&, const tool::value&);

private:
    enum reason : int { typed = 0, pasted = 1, erased = 2, cleared = 3, stepped_by_others = 20 };
    static constexpr int none = -1;

    static bool is_editable(const element&);
    char16_t placeholder(const element&) const;
    mask_group* current_group() { return current_ >= 0 ? &mask_.groups[current_] : nullptr; }

    void build(view&, element&);
    void show(view&, element&);
    void make_current(view&, element&, int index);
    int group_under(const element&, const element* target) const;
    tool::ustring text(const element& e) const { return text(e, 0, mask_.parts.size()); }
    tool::ustring text(const element&, int first_part, int end) const;
    int current_part() const;  // the number of parts when no group is current
    void tell(view&, element&, int reason);
    bool ask(view&, element&, int reason, tool::ustring& text);

    bool take_character(view&, element&, char16_t);
    bool take_sign(view&, element&);
    void note_click(bool is_on_later_group);
    void go_on(view&, element&);
    bool press(view&, element&, const event_key&);
    bool step(view&, element&, int steps);
    void clear(view&, element&, int reason);
    void paste(view&, element&);

    edit_mask mask_;
    tool::value mask_value_;  // that a script has given
    int current_ = none;
    bool was_led_here_ = false;  // to the current group, by what was typed in the one before it
    bool names_parts_ = false;   // who types: a name is still to come behind the last one, as in 2026年1月5日
    bool was_clicked_ = false;   // on another group than the first one
    tool::ustring typed_after_click_;
};

}  // namespace html::behavior
