// Fields for numbers: typed, or stepped by arrow keys, the wheel and two buttons.
#pragma once

#include "foundation/typed_text.h"
#include "view/events/behavior.h"

namespace html::behavior {

// The text is typed into a caption inside the element, a field of its own that the control passes its keys to. What a
// script has set stays as it is, whatever the page allows people; its state tells when that doesn't fit.
class numeric_ctl : public ctl {
public:
    tool::string name() const override { return "number"; }
    int control_type() const override { return 3; }
    bool is_focusable(element&) override { return true; }

    bool attached(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    void on_language_changed(view& v, element& e) override { show(v, e); }
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool set_text(view& v, element& e, tool::wchars text) override { return set_value(v, e, tool::ustring(text)); }
    bool get_value_text(view&, element& e, tool::ustring& out) override { return out = typed_text(e), true; }
    bool is_empty(element& e, bool& empty) override { return empty = typed_text(e).is_empty(), true; }
    bool intrinsic_width(view&, element&, int&) override;

    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_command(view&, element&, event_command&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_mouse(view&, element&, event_mouse&) override;

    // Of the caption.
    bool accepts_text_input(view&, element&) override;
    bool get_caret_rect(view&, element&, gool::rect&) override;
    tool::ustring text_before_caret(view&, element&, int most) override;
    tool::ustring text_after_caret(view&, element&, int most) override;
    tool::ustring selected_text(view&, element&) override;
    bool is_caret_before_selection(view&, element&) override;
    bool delete_around_caret(view&, element&, int before, int after) override;
    bool set_selection_range(view&, element&, int start, int end) override;

protected:
    // Whether all values are whole, or none; otherwise each is what it is.
    virtual std::optional<bool> is_whole() const { return std::nullopt; }

private:
    struct range {
        std::optional<double> min, max;
    };
    tool::value normalized(const tool::value&) const;
    tool::value read_setting(const element&, int attribute) const;
    range read_range(const element&) const;
    bool fits(const element&) const;
    void build(view&, element&);
    void pass_placeholder(view&, const element&);
    tool::ustring typed_text(const element&) const;
    tool::ustring written(const element&, const tool::value&) const;
    tool::value read(const element&, const tool::ustring& typed) const;
    tool::value read_value(const element&, const tool::ustring& typed) const;
    void show(view&, element&);
    void show_as_read(view&, element&);
    void validate(view&, element&);
    bool can_insert(const element&, tool::ustring& text) const;
    bool step(view&, element&, bool up, int reason);

    tool::value value_;        // undefined when nothing stands in the field, or no number
    int fraction_digits_ = 0;  // that the settings of the page have, and so all numbers show
};

class integer_ctl final : public numeric_ctl {
public:
    tool::string name() const override { return "integer"; }

protected:
    std::optional<bool> is_whole() const override { return true; }
};

class decimal_ctl final : public numeric_ctl {
public:
    tool::string name() const override { return "decimal"; }

protected:
    std::optional<bool> is_whole() const override { return false; }
};

}  // namespace html::behavior
