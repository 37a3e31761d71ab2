/*
 * Keeps the state of a blinking caret and picks its colour. show() sets the state and the timer,
 * and each tick in on_timer() swaps on and off until another state ends it.
 */
#include "controls/selection/blinking_caret.h"

#include "style/computed_style.h"
#include "view/view.h"

namespace html::behavior {

void blinking_caret::show(view& v, state wanted) {
    constexpr int blink_ms = 500;
    state_ = wanted;
    selection_.root_element()->set_timer(wanted == state::on ? blink_ms : 0, timer);
    refresh_between(v, selection_.caret, selection_.caret);
}

bool blinking_caret::on_timer(view& v) {
    if (state_ != state::on && state_ != state::off) return false;
    state_ = state_ == state::on ? state::off : state::on;
    // The state goes on swapping while a range is selected, but then there is no caret to repaint.
    if (selection_.is_collapsed()) refresh_between(v, selection_.caret, selection_.caret);
    return true;
}

bool blinking_caret::is_shown() const {
    const bool is_on = state_ == state::on || state_ == state::waiting;
    return selection_.drop_caret.is_valid() || (is_on && selection_.is_collapsed());
}

namespace {

gool::color contrasting_color(gool::color c) {
    // The weights add up to 256, so the shift brings the sum back to 0..255.
    const int brightness = (28 * c.red() + 151 * c.green() + 77 * c.blue()) >> 8;
    constexpr int dark = 64, middle = 128, light = 196;
    // Inverting works only near the ends: grey 128 would become 127, so middle tones get black or
    // white instead.
    if (brightness < dark || brightness > light)
        return {uint8_t(255 - c.red()), uint8_t(255 - c.green()), uint8_t(255 - c.blue())};
    return brightness >= middle ? gool::color(0, 0, 0) : gool::color(255, 255, 255);
}

}  // namespace

gool::color caret_color(view& v, element& at) {
    const style& s = at.used_style(v);
    if (s.text_selection_caret_color.is_defined()) return s.text_selection_caret_color.to_color();
    // The nearest background that isn't fully transparent is the one behind the caret.
    for (element* e = &at; e; e = e->parent()) {
        const gool::color background = e->used_style(v).background_color.to_color();
        if (background.alpha()) return contrasting_color(background);
    }
    return s.color.to_color();
}

}  // namespace html::behavior
