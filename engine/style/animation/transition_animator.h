// The way of an element from one computed style to the next, as its transitions say.
#pragma once

#include "style/animation/style_animation.h"
#include "style/computed_style.h"
#include "style/transition.h"

namespace html {

class css_std_property_animator final : public tool::resource_x<css_std_property_animator, style_animation> {
public:
    css_std_property_animator(tool::handle<const style> from, tool::handle<const style> to)
        : from_(std::move(from)), to_(std::move(to)) {}
    std::string_view class_name() const override { return "html.css_std_property_animator"; }

    std::string_view name() const override { return "transition"; }
    int event_code() const override { return 161; }
    tool::string properties() const override { return names_; }
    int start(view&, element&, const style& now, const style& before) override;
    int step(view&, element&, int64_t now) override;

    // Turns around on its way when the change from `before` to `now` undoes its own, or the undoing of it. Otherwise
    // false: then another transition has to go on from where this one is.
    bool retarget(const style& now, const style& before);

private:
    tool::handle<const style> from_, to_;
    tool::string names_;
    int64_t last_step_ = 0;
    int64_t elapsed_ = 0;  // on the way from one style to the other; less with each step while it goes backwards
    bool goes_back_ = false;
};

}  // namespace html
