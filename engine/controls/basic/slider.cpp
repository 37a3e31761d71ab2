/*
 * Keeps a number within limits read from the element's attributes and shows it as the place of a
 * knob. New values from attributes, scripts, mouse, keys and gestures end in set(), which fits the
 * number, moves the knob and writes the number into a buddy element. What the user does goes
 * through move() first, which tells of a change only if the fitted value is a new one.
 * read_range() has to come before fitting or showing, since both count on min_ being below max_.
 */
#include "controls/basic/slider.h"

#include "controls/basic/buttons.h"
#include "controls/shared/keys.h"
#include "controls/shared/settings.h"
#include "dom/document.h"
#include "dom/writers.h"
#include "foundation/scope.h"
#include "foundation/typed_text.h"
#include "layout/layout_record.h"
#include "style/length.h"
#include "view/events/event_way.h"
#include "view/events/script_members.h"
#include "view/input/key_codes.h"
#include "view/input/mouse_buttons.h"
#include "view/scrolling/wheel.h"
#include "view/view.h"

#include <algorithm>
#include <cmath>

namespace html::behavior {

namespace {

int inverted_attribute() {
    static const int id = attr::id_of_name("inverted");
    return id;
}

// What is pulled: a button in a field, though it doesn't behave like one.
int knob_tag(const element& e) {
    static const int custom = tag::id_of_name("knob");
    return e.tag == tag::input || e.tag == tag::widget ? int(tag::button) : custom;
}

// Looks among the direct children only, so a knob wrapped in another element isn't found and
// attached() adds one of its own.
element* find_knob(const element& e) {
    element* child = e.first_element();
    while (child && child->tag != knob_tag(e)) child = child->next_element();
    return child;
}

tool::value read_number(const element& e, int attribute) {
    // Text that is no number comes back as an undefined value, so the caller treats it like a
    // missing attribute.
    const tool::value number = tool::value::parse(e.get_attribute(attribute));
    return number.is_number() ? number : tool::value();
}

// A wheel turns the slider that has the focus; others only where there is nothing else to scroll.
bool takes_wheel(view& v, const element& e) {
    if (has_wheel(v, e)) return true;
    for (const element* above = e.parent(); above; above = above->layout_parent()) {
        if (above->layout().scroll) return false;
    }
    return true;
}

// The slider of the web begins in the middle.
bool is_range(const element& e) { return e.get_attribute(attr::type) == u"range"; }

}  // namespace

bool slider_ctl::is_vertical(const element& e) const {
    return e.get_attribute(attr::type) == u"vslider" || e.has_class(u"vertical");
}

// ---- The range and the value

void slider_ctl::read_range(const element& e, bool also_value) {
    const tool::value min = read_number(e, attr::min), max = read_number(e, attr::max),
                      step = read_number(e, attr::step), value = read_number(e, attr::value);
    // One real number among the four is enough to make the slider fractional: a value of 2.5 does
    // it even between integer limits.
    is_whole_ = !(min.is(tool::value::kind::real) || max.is(tool::value::kind::real) ||
                  step.is(tool::value::kind::real) || value.is(tool::value::kind::real));
    constexpr double usual_range = 100;
    min_ = min.get_double();
    // Without a max it is 100, or min if that is larger: a min of 150 gives 150 to 150, which the
    // test for equal limits below widens to 250.
    max_ = max.is_defined() ? max.get_double() : std::max(usual_range, min_);
    // Only a slider that lies and has no attribute for it follows the text, with its minimum at
    // the right if that runs right to left.
    const bool follows_text = !is_vertical(e) && !e.has_attribute(inverted_attribute());
    is_inverted_ = follows_text ? e.has_state(element_state::rtl) : flag_setting(e, inverted_attribute());
    // Limits given the wrong way round, such as 10 to 0, become 0 to 10 growing the other way,
    // because std::clamp in fit() needs the lower one first.
    if (min_ > max_) std::swap(min_, max_), is_inverted_ = true;
    if (min_ == max_) max_ = min_ + usual_range;
    step_ = step.is_defined() ? std::optional(step.get_double()) : std::nullopt;
    if (also_value) value_ = value.is_defined() || !is_range(e) ? value.get_double() : (min_ + max_) / 2;
    value_ = fit(value_);
}

// Whole steps count from the minimum, others from 0.
double slider_ctl::fit(double value) const {
    const double range = max_ - min_;
    if (!is_whole_) {
        // Rounds to the nearest multiple of the step, then to the digits the step has: by 0.1, the
        // value 0.26 is 2.6 steps, so 3, so 0.3.
        if (step_ && *step_ > 0)
            value = tool::round_to_digits(*step_ * std::floor(value / *step_ + 0.5), tool::fraction_digits(*step_));
    } else {
        // std::clamp needs a lower bound that doesn't exceed the upper one, hence the separate
        // case for a range up to 1. From 5 to 95 by 10, the value 22 is 1.7 steps above the
        // minimum, so 2 steps, so 25.
        const double step = range <= 1 ? 1 : std::trunc(std::clamp(step_.value_or(1), 1.0, range));
        value = step * std::round((value - min_) / step) + min_;
    }
    // Rounding may lead past a limit: from 0 to 10 by 4, the value 10 is 2.5 steps, rounds to 3
    // and gives 12, which comes back to 10.
    return std::clamp(value, min_, max_);
}

void slider_ctl::show(view& v, element& e) {
    static const int position = attr::id_of_name("slider-position");
    // The part is measured from the left or the top, so an upright slider turns it round unless it
    // is inverted: 25 of 0 to 100 is 25% lying and 75% upright.
    const double grown = (value_ - min_) / (max_ - min_), part = is_inverted_ == is_vertical(e) ? grown : 1 - grown;
    e.set_variable(&v, position, tool::value::make_length(int(length_unit::percent), part * 100));
}

void slider_ctl::set(view& v, element& e, double value) {
    // Two sliders may be each other's buddies: the one still telling ignores the number that comes
    // back, which ends the circle.
    if (is_telling_) return;
    value_ = fit(value);
    show(v, e);
    static const int buddy = attr::id_of_name("buddy");
    const tool::ustring& wanted = e.get_attribute(buddy);
    if (wanted.is_empty()) return;
    const tool::handle<element> mirror = v.root() ? find_meant(e, *v.root(), wanted) : nullptr;
    if (!mirror || !reaches(e, buddy, mirror.get())) return;
    const tool::auto_state telling(is_telling_, true);
    const tool::value number(value_);
    const tool::ustring text = (is_whole_ ? tool::value(number.get_int64()) : number).to_string();
    mirror->used_style(v);  // brings its behaviors: a field may come after the slider
    mirror->set_text(text, &v);
}

bool slider_ctl::attached(view& v, element& e) {
    if (!find_knob(e)) {
        tool::handle<element> knob = new element(knob_tag(e));
        knob->set_attribute(attr::class_, u"slider");
        knob->set_stored_state(element_state::synthetic, true);
        e.insert_child(0, knob, &v);
    }
    read_range(e, true);
    set(v, e, value_);
    return true;
}

void slider_ctl::on_attribute_change(view& v, element& e, int id) {
    if (id != attr::min && id != attr::max && id != attr::step && id != attr::value) return;
    // A new limit or step keeps the present value and only fits it; the value attribute alone
    // brings in another one.
    read_range(e, id == attr::value);
    set(v, e, value_);
}

// People may have moved it since its value was set: only the range is read again.
void slider_ctl::on_language_changed(view& v, element& e) {
    read_range(e, false);
    show(v, e);
}

tool::value slider_ctl::told(double number) const {
    // Whole numbers go out as integers while an int holds them; larger ones stay real, as the cast
    // would overflow.
    return is_whole_ && std::abs(number) <= INT_MAX ? tool::value(int(number)) : tool::value(number);
}

bool slider_ctl::get_value(view&, element&, tool::value& value) {
    value = told(value_);
    return true;
}

bool slider_ctl::set_value(view& v, element& e, const tool::value& value) {
    const tool::value number = value.is_string() ? tool::value::parse(value.get_chars()) : value;
    set(v, e, number.is_number() || !is_range(e) ? number.get_double() : (min_ + max_) / 2);
    return true;
}

bool slider_ctl::set_text(view& v, element& e, tool::wchars text) { return set_value(v, e, tool::value::parse(text)); }

// ---- What the user does

void slider_ctl::take_position(view& v, element& e, gool::point at) {
    const gool::size room = e.get_content_box(v).size();
    const bool vertical = is_vertical(e);
    // At least 1, since the length is a divisor below and the box may be empty.
    const int length = std::max(1, vertical ? room.height : room.width), from_start = vertical ? at.y : at.x;
    // The reverse of show(): along a length of 200 with limits 0 to 100, a point at 50 gives 25
    // lying and 75 upright.
    const int way = is_inverted_ != vertical ? length - from_start : from_start;
    move(v, e, way * (max_ - min_) / length + min_, by_mouse);
}

void slider_ctl::move(view& v, element& e, double to, int reason) {
    const double before = value_;
    set(v, e, to);
    // Compared after fitting, so a pull too short to reach the next step tells nothing.
    if (value_ != before) tell(v, e, behavior_code::change, reason);
}

void slider_ctl::take_step(view& v, element& e, step s, int reason) {
    // A page is a sixth of the range, but no less than a step: 0 to 100 by 1 gives about 16.7,
    // which fit() turns into 17 when starting from 0.
    const double one = step_ && *step_ > 0 ? *step_ : 1, page = std::max(one, (max_ - min_) / 6);
    // Up and down mean places, not numbers: in an inverted slider the value falls while the knob
    // still goes right or up.
    const double sign = is_inverted_ ? -1 : 1;
    double wanted = value_;
    switch (s) {
        case step::up: wanted += sign * one; break;
        case step::down: wanted -= sign * one; break;
        case step::page_up: wanted += sign * page; break;
        case step::page_down: wanted -= sign * page; break;
        case step::to_max: wanted = is_inverted_ ? min_ : max_; break;
        case step::to_min: wanted = is_inverted_ ? max_ : min_; break;
    }
    move(v, e, wanted, reason);
}

bool slider_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    switch (m.code_word) {
        case mouse_code::down: {
            if (!(m.buttons & main_button)) return false;
            const element* knob = find_knob(e);
            v.set_focus(&e, focus_cause::mouse);
            // A press on the knob itself must not move it; only one beside it makes the value jump
            // there.
            if (!knob || !is_inside_in_view(*m.target, *knob)) take_position(v, e, m.local);
            v.set_capture(&e, true);
            is_dragged_ = true;
            return true;
        }
        case mouse_code::move:
            if (is_dragged_) take_position(v, e, m.local);
            return is_dragged_;
        case mouse_code::up:
            // The button is tested first, so letting go of another one doesn't end the pull.
            if (!(m.buttons & main_button) || !std::exchange(is_dragged_, false)) return false;
            tell(v, e, behavior_code::click, by_mouse);
            return true;
        case mouse_code::wheel: {
            const int turned = m.wheel_deltas().y;
            if (!turned || !takes_wheel(v, e)) return false;
            take_step(v, e, turned > 0 ? step::up : step::down, by_mouse);
            return true;
        }
        default: return false;
    }
}

// Along a slider that lies, a page "up" is one to the left, as in a text.
bool slider_ctl::handle_key(view& v, element& e, event_key& k) {
    const bool vertical = is_vertical(e);
    std::optional<step> wanted;
    // With a modifier the key counts as none and stays unhandled.
    switch (has_modifiers(k) ? key::none : k.key_code) {
        case key::right: wanted = vertical ? std::nullopt : std::optional(step::up); break;
        case key::left: wanted = vertical ? std::nullopt : std::optional(step::down); break;
        case key::up: wanted = vertical ? std::optional(step::up) : std::nullopt; break;
        case key::down: wanted = vertical ? std::optional(step::down) : std::nullopt; break;
        case key::page_up: wanted = vertical ? step::page_up : step::page_down; break;
        case key::page_down: wanted = vertical ? step::page_down : step::page_up; break;
        case key::home: wanted = vertical ? step::to_max : step::to_min; break;
        case key::end: wanted = vertical ? step::to_min : step::to_max; break;
        default: break;
    }
    if (!wanted || (k.code_word != event_key::down && k.code_word != event_key::up)) return false;
    if (k.code_word == event_key::down)
        take_step(v, e, *wanted, by_keyboard);
    else
        tell(v, e, behavior_code::click, by_keyboard);
    return true;
}

// ---- Scripts

template <int attribute>
tool::value slider_ctl::get_setting(view&, element&) {
    const double number = attribute == attr::min ? min_ : attribute == attr::max ? max_ : step_.value_or(0);
    return told(number);
}

template <int attribute>
void slider_ctl::set_setting(view& v, element& e, const tool::value& number) {
    // Goes by way of the attribute, so that on_attribute_change() reads the range and fits the
    // value; an undefined number takes the attribute away, and the default applies again.
    if (number.is_defined())
        e.set_attribute(attribute, number.to_string(), &v);
    else
        e.remove_attribute(attribute, &v);
}

namespace {

template <int attribute>
constexpr script_member setting(std::string_view name) {
    return script_property<&slider_ctl::get_setting<attribute>, &slider_ctl::set_setting<attribute>>(name);
}
constexpr script_member rows[] = {setting<attr::min>("min"), setting<attr::max>("max"), setting<attr::step>("step")};
// constinit demands a table built at compile time, so it is ready before any dynamic initializer
// runs.
constinit const script_members slider_members{"slider", rows};

}  // namespace

const script_members* slider_ctl::members() const { return &slider_members; }

bool slider_ctl::handle_gesture(view& v, element& e, event_gesture& g) {
    if (g.code_word == gesture_code::press) return v.set_focus(&e, focus_cause::mouse), true;
    if (g.code_word != gesture_code::pan) return false;
    // A pan sets the value without is_dragged_, and its changes are told as by_mouse.
    take_position(v, e, g.local);
    return true;
}

}  // namespace html::behavior
