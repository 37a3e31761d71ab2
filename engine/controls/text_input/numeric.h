// Fields for numbers: typed, or stepped by arrow keys, the wheel and two buttons.
#pragma once

#include "view/events/behavior.h"

#include <optional>

namespace html::behavior {

// The text is typed into a caption inside the element, a field of its own that the control passes its keys to.
class numeric_ctl : public ctl {
public:
    tool::string name() const override { return "number"; }
    int control_type() const override { return 3; }
    bool is_focusable(element& e) override { return !e.has_attribute(attr::disabled); }

    bool attached(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool set_text(view& v, element& e, tool::wchars text) override { return set_value(v, e, tool::ustring(text)); }
    bool is_empty(element&, bool& empty) override { return empty = value_.is_undefined(), true; }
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
    tool::value normalized(tool::value) const;
    tool::value read_setting(const element&, int attribute) const;
    range read_range(const element&) const;
    void build(view&, element&, const tool::ustring& text);
    tool::ustring text_of(const tool::value&) const;
    void show(view&, element&, const tool::value&);
    tool::value shown_value(view&, element&) const;
    void validate(view&, element&);
    bool step(view&, element&, bool up, int reason);

    tool::value value_;
    int digits_before_ = 0, digits_behind_ = 0;  // of the decimal point, in the settings of the page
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
