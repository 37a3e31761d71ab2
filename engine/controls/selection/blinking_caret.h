// The caret of fields and editors: it blinks where people write.
#pragma once

#include "controls/selection/selection_model.h"
#include "foundation/color.h"

namespace html::behavior {

// A part of its control, beside the selection that it belongs to.
class blinking_caret {
public:
    enum class state { hidden, off, on, waiting };  // waiting for the keys, which a popup of the control has
    static constexpr int timer = 0;                 // of the control's element

    explicit blinking_caret(selection_model& selection) : selection_(selection) {}

    void show(view&, state);  // blinks from now on if it is on
    bool on_timer(view&);     // whether it goes on
    bool is_shown() const;
    state now() const { return state_; }

private:
    selection_model& selection_;
    state state_ = state::hidden;
};

// What the style says, or else what can be seen on the background of the element.
gool::color caret_color(view&, element&);

}  // namespace html::behavior
