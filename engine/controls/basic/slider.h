// A value between two others, chosen by a knob.
#pragma once

#include "view/events/behavior.h"

#include <optional>

namespace html::behavior {

// Its style puts the knob where the variable "slider-position" says: that part of the slider's length from its left
// end, or from its top.
class slider_ctl : public ctl {
public:
    slider_ctl() : ctl(event_group::mouse | event_group::key | event_group::gesture | attribute_change) {}
    tool::string name() const override { return "slider"; }
    int control_type() const override { return 15; }
    bool is_focusable(element&) override { return true; }

    bool attached(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    void on_language_changed(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool set_text(view&, element&, tool::wchars) override;

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_gesture(view&, element&, event_gesture&) override;

    // The limits and the step, as numbers.
    const script_members* members() const override;
    template <int attribute>
    tool::value get_setting(view&, element&);
    template <int attribute>
    void set_setting(view&, element&, const tool::value&);

protected:
    virtual bool is_vertical(const element&) const;

private:
    enum class step { up, down, page_up, page_down, to_max, to_min };

    void read_range(const element&, bool also_value);
    double fit(double value) const;
    tool::value told(double number) const;
    void show(view&, element&);
    void set(view&, element&, double value);
    void move(view&, element&, double to, int reason);
    void take_position(view&, element&, gool::point);
    void take_step(view&, element&, step, int reason);

    double min_ = 0, max_ = 100, value_ = 0;
    std::optional<double> step_;
    bool is_whole_ = true;      // integers only
    bool is_inverted_ = false;  // it grows to the left, or downwards
    bool is_dragged_ = false;
    bool is_telling_ = false;  // its buddy, which may be a slider that tells it in turn
};

class hslider_ctl final : public slider_ctl {
public:
    tool::string name() const override { return "hslider"; }

protected:
    bool is_vertical(const element&) const override { return false; }
};

class vslider_ctl final : public slider_ctl {
public:
    tool::string name() const override { return "vslider"; }

protected:
    bool is_vertical(const element&) const override { return true; }
};

}  // namespace html::behavior
