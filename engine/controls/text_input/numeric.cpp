/*
 * Keeps a number in value_ and shows it as text in a caption inside the field, with two buttons
 * beside it where a step is set. What people type comes back as events of the caption, is read
 * into value_, checked, and told to the page as a change of the field. Values from scripts,
 * attributes and steps go through set_value, which writes the caption anew and then checks it.
 * Step and limits are read from the attributes at each use. Keys, focus and commands for the field
 * are handed to the caption, as are questions about caret and selection.
 */
#include "controls/text_input/numeric.h"

#include "controls/basic/buttons.h"
#include "graphics/font.h"
#include "layout/used_sizes.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/system_services.h"
#include "style/computed_style.h"
#include "view/events/event_way.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/scrolling/wheel.h"
#include "view/view.h"

#include <algorithm>
#include <cmath>

namespace html::behavior {

namespace {

// These numbers go out as the reason of the change event, so pages may depend on them.
enum change_reason : int { by_wheel = 0, by_arrow = 1, by_button = 2 };

element* find_caption(const element& e) {
    element* child = e.first_element();
    while (child && child->tag != tag::caption) child = child->next_element();
    return child;
}

template <class Ask>
bool ask_caption(const element& e, Ask&& ask) {
    // The handle keeps the caption alive while its behaviors run. The answer is false when there
    // is no caption, just as when no behavior says yes.
    const tool::handle<element> caption = find_caption(e);
    return caption && any_behavior(caption->behaviors(), [&](ctl& c) { return ask(c, *caption); });
}

// A number with more digits than a number holds is a text of them.
double amount(const tool::value& v) {
    double n = v.get_double();
    // The double may lose digits. It serves for comparing and stepping, while value_ keeps the
    // exact text.
    if (v.is_string()) n = tool::value::parse(v.get_string()).get_double();
    return n;
}

// Points or commas that the other one hasn't.
bool has_other_signs(const tool::ustring& typed, const tool::ustring& usual) {
    // Every character but a digit counts, a letter too. "1.234" against "1234" gives true, "1234"
    // against "1,234" gives false.
    return std::ranges::any_of(typed,
                               [&](char16_t c) { return !tool::uchar::is_digit(c) && !usual.to_slice().contains(c); });
}

bool is_sign(char16_t c) { return c == '.' || c == ','; }
bool has_fraction(const tool::value& v) { return tool::exact_text(v).to_slice().contains(u'.'); }

}  // namespace

// ---- Numbers

tool::value numeric_ctl::normalized(const tool::value& v) const {
    // Anything that is neither text nor number, such as an array, becomes undefined and so empties
    // the field.
    const bool is_text = v.is_string() || v.is_number();
    const tool::value n = is_text ? tool::read_plain_number(tool::exact_text(v)) : tool::value();
    // Only the decimal field compares equal to false; an unset optional doesn't. So 3 becomes a
    // double there, while the plain number field keeps it as it was read.
    return n.is_number() && is_whole() == false ? tool::value(n.get_double()) : n;
}

tool::value numeric_ctl::read_setting(const element& e, int attribute) const {
    tool::ustring text;
    // A missing attribute and one that holds no number look the same to the callers: undefined.
    return e.resolve_attribute(attribute, text) ? normalized(text) : tool::value();
}

numeric_ctl::range numeric_ctl::read_range(const element& e) const {
    auto read = [&](int attribute) {
        const tool::value limit = read_setting(e, attribute);
        // No limit on a side is nullopt rather than 0, which would be a real limit.
        return limit.is_defined() ? std::optional(amount(limit)) : std::nullopt;
    };
    return {read(attr::min), read(attr::max)};
}

bool numeric_ctl::fits(const element& e) const {
    if (value_.is_undefined() || (is_whole().value_or(false) && has_fraction(value_))) return false;
    const range limits = read_range(e);
    const double n = amount(value_);
    // A missing limit is replaced by the number itself, which always passes. With a minimum of 5
    // and no maximum, 7 is tested as 7 >= 5 and 7 <= 7.
    return n >= limits.min.value_or(n) && n <= limits.max.value_or(n);
}

// ---- The caption and its buttons

tool::ustring numeric_ctl::typed_text(const element& e) const {
    const element* caption = find_caption(e);
    return caption ? caption->get_text_content() : tool::ustring();
}

// Only signs ask for the language, which takes a while when it is the first one.
tool::ustring numeric_ctl::written(const element& e, const tool::value& number) const {
    if (number.is_undefined()) return {};
    const int digits = is_whole().value_or(false) ? 0 : fraction_digits_;
    // A script can set a fraction even in a field for whole numbers. It is shown with its sign,
    // and validate marks it as invalid.
    const bool has_sign = digits || has_fraction(number);
    return tool::write_number(number, has_sign ? tool::number_signs::of(e.lang()) : tool::number_signs(), digits);
}

tool::value numeric_ctl::read(const element& e, const tool::ustring& typed) const {
    const bool has_sign = std::ranges::any_of(typed, is_sign);
    return normalized(tool::read_number(typed, has_sign ? tool::number_signs::of(e.lang()) : tool::number_signs()));
}

// Among whole numbers "1,5" is none, rather than 1 or 15: its text tells.
tool::value numeric_ctl::read_value(const element& e, const tool::ustring& typed) const {
    const tool::value number = read(e, typed);
    return is_whole().value_or(false) && has_fraction(number) ? tool::value() : number;
}

bool numeric_ctl::attached(view& v, element& e) {
    // The longest fraction wins: a step of "0.25" and a minimum of "1.5" give two digits. They are
    // counted only here, so later changes of these attributes leave the digits alone.
    for (int attribute : {int(attr::step), int(attr::min), int(attr::max), int(attr::value)}) {
        tool::ustring text;
        tool::wchars before, behind;
        if (e.resolve_attribute(attribute, text) && text.to_slice().split_at(u'.', before, behind))
            fraction_digits_ = std::max(fraction_digits_, int(behind.length()));
    }
    // The order matters: build writes value_ into the caption, the placeholder needs that caption,
    // and validate reads its text.
    value_ = read_setting(e, attr::value);
    build(v, e);
    pass_placeholder(v, e);
    validate(v, e);
    return true;
}

void numeric_ctl::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute == attr::value) set_value(v, e, e.get_attribute(attribute));
    if (attribute == attr::placeholder) pass_placeholder(v, e);
    // New limits don't move the number, they only decide anew whether it is valid. A new step
    // needs nothing here, since step() reads it each time.
    if (attribute == attr::min || attribute == attr::max) validate(v, e);
}

// It shows where the number will.
void numeric_ctl::pass_placeholder(view& v, const element& e) {
    const tool::handle<element> caption = find_caption(e);
    const tool::ustring& hint = e.get_attribute(attr::placeholder);
    // An equal hint isn't set again, which spares the caption a needless change.
    if (caption && hint != caption->get_attribute(attr::placeholder))
        caption->set_attribute(attr::placeholder, hint, &v);
}

void numeric_ctl::build(view& v, element& e) {
    tool::ustring step;
    const bool has_buttons = e.resolve_attribute(attr::step, step) && !step.is_empty();
    // A caption alone, or with its two buttons, is taken as built already and keeps its text.
    // Anything else in the element is thrown away.
    if (find_caption(e) && e.element_count() == (has_buttons ? 3 : 1)) return;
    e.clear(&v);
    auto add = [&](int tag, const char16_t* class_name) {
        const tool::handle<element> part = new element(tag);
        if (class_name) part->set_attribute(attr::class_, class_name);
        e.append_child(part, &v);
        // The parts are no stops for the Tab key, because the field itself takes the focus and
        // passes on what it gets.
        part->set_stored_state(element_state::synthetic | element_state::no_tab_stop, true);
        return part;
    };
    const tool::handle<element> caption = add(tag::caption, nullptr);
    caption->append_child(new html::text(written(e, value_)));
    // The buttons must follow the caption, as intrinsic_width takes the one next to it, and the
    // class "plus" tells handle_behavior_event which way to step.
    if (has_buttons) add(tag::button, u"plus"), add(tag::button, u"minus");
}

void numeric_ctl::show(view& v, element& e) {
    // The caption has to be written before validate, which judges by the text that stands there.
    if (const tool::handle<element> caption = find_caption(e)) caption->set_value(&v, written(e, value_));
    validate(v, e);
}

// Who leaves sees how the number was read: "1.234" may be a thousand. Among prices, "3.5" is "3.50".
void numeric_ctl::show_as_read(view& v, element& e) {
    const tool::ustring typed = typed_text(e), usual = written(e, value_);
    // Text that is no number has an empty usual form and stays, so people can correct it. Without
    // fixed digits only foreign signs count: "1.234" read as 1234 becomes "1234", but "007" stays.
    if (!usual.is_empty() && (fraction_digits_ ? typed != usual : has_other_signs(typed, usual))) show(v, e);
}

// An empty field is neither wrong nor right.
void numeric_ctl::validate(view& v, element& e) {
    // Text that can't be read leaves value_ undefined, which fits() refuses, so the field becomes
    // invalid.
    const bool has_text = !typed_text(e).is_empty(), is_wrong = has_text && !fits(e);
    auto set = [&](uint64_t state, bool on) { on ? e.set_state(&v, state) : e.clear_state(&v, state); };
    set(element_state::empty, !has_text);
    set(element_state::invalid, is_wrong);
}

bool numeric_ctl::get_value(view&, element&, tool::value& out) {
    out = value_;
    return true;
}

bool numeric_ctl::set_value(view& v, element& e, const tool::value& value) {
    // Limits aren't applied here: with a maximum of 10, a script's 20 is kept, shown and marked as
    // invalid. No change event is sent either; that is up to the callers.
    value_ = normalized(value);
    show(v, e);
    return true;
}

// A fraction among whole numbers is no value, but says where people are: from "12,5" they go to 13.
bool numeric_ctl::step(view& v, element& e, bool up, int reason) {
    // Handlers of the event sent below may remove the field, and the control must outlive that.
    const tool::handle<ctl> keep(this);
    const tool::value given = read_setting(e, attr::step), before = value_;
    const double by = given.is_defined() ? amount(given) : 1;  // also without buttons
    // While value_ is undefined, the typed text is read with its fraction, which read_value would
    // have dropped.
    double from = amount(before.is_defined() ? before : read(e, typed_text(e)));
    // Rounding against the direction keeps the step from skipping a number: 12.5 goes up by way of
    // 12 to 13, and down by way of 13 to 12.
    if (is_whole().value_or(false)) from = up ? std::floor(from) : std::ceil(from);
    // A number outside the limits goes straight to the one it breaks: from 3 with a minimum of 10,
    // a step of 1 gives 10.
    const range limits = read_range(e);
    // Sums of doubles carry tiny errors: 0.2 + 0.1 is 0.30000000000000004. Rounded to the longer
    // fraction of the two, one digit here, it is 0.3 again.
    const int digits = std::max(tool::fraction_digits(by), tool::fraction_digits(from));
    double next = tool::round_to_digits(from + (up ? by : -by), digits);
    // Where the limits contradict each other, the one that was passed holds.
    if (limits.min && next < *limits.min)
        next = *limits.min;
    else if (limits.max && next > *limits.max)
        next = *limits.max;
    event_behavior changing(&e, &e, behavior_code::changing);
    changing.data = normalized(tool::value(next));
    // Handlers may replace the number in the event's data, and what they leave there is set. What
    // send_event returns isn't looked at, so they can't stop the step that way.
    v.send_event(changing);
    set_value(v, e, changing.data);
    // At a limit the number stays the same, and then no change is told.
    if (!(value_ == before)) v.post_event(event_behavior(&e, &e, behavior_code::change, reason));
    return true;
}

// With room for what its limits allow; where they allow any number, for most of them.
bool numeric_ctl::intrinsic_width(view& v, element& e, int& width) {
    const tool::handle<element> caption = find_caption(e);
    if (!caption) return false;
    constexpr int least = 4, usual = 10;
    const tool::value max = read_setting(e, attr::max);
    // Without a maximum there is room for at least 10 characters, with one for at least 4. A
    // maximum of 100000 makes it 6, and longer typed text or a longer minimum widens it further.
    int characters = std::max({max.is_defined() ? least : usual, written(e, max).length(), typed_text(e).length(),
                               written(e, read_setting(e, attr::min)).length()});
    const int zero = int(std::lround(v.get_font(caption->used_style(v)).get_zero_width()));
    width = characters * zero + layout::get_horizontal_outer_extras(v, *caption);
    // Only the first button is measured, so both together count as wide as one.
    if (element* button = caption->next_element()) width += layout::get_outer_min_width(v, *button);
    return true;
}

// ---- What the user does

bool numeric_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    // Only direct children matter. The field's own events, which this method sends too, must not
    // be handled again.
    if (!what.target || what.target == &e || what.target->parent() != &e) return false;
    const tool::handle<element> part = what.target;
    if (part->tag == tag::caption) {
        if (!what.is_sinking()) return false;  // the page hears of the field, and not of its caption
        if (what.code() == behavior_code::changing) {
            // The page gets the event in the field's name, and what its handlers put into the data
            // goes back to the caption.
            event_behavior changing(&e, &e, behavior_code::changing, what.cause);
            changing.data = what.data;
            const bool is_handled = v.send_event(changing);
            what.data = changing.data;
            return is_handled;
        }
        if (what.code() != behavior_code::change) return false;
        // The caption isn't rewritten here, since that would disturb people while they type.
        // show_as_read does it when they leave. The old number is kept for the comparison below.
        const tool::value before = std::exchange(value_, read_value(e, typed_text(e)));
        validate(v, e);
        // Of a word that is left, only the signs have changed.
        if (v.keyboard().word() == composed_word::is_left && value_ == before) return true;
        event_behavior changed(&e, &e, behavior_code::change, what.cause);
        v.send_event(changed);
        return true;
    }
    // A press counts on its way up from the button, not on its way down.
    if (what.code() != behavior_code::press || what.is_sinking() || e.is_read_only()) return false;
    return step(v, e, part->has_class(u"plus"), by_button);
}

// Letters and signs that don't fit are left out of what is typed. What is pasted or dropped would be another number
// then: "10x20", or "1.000" where there is room for four characters.
bool numeric_ctl::can_insert(const element& e, tool::ustring& text) const {
    const tool::value number = read_value(e, text);
    // Where points group digits, a pasted "1.000" goes in as "1000". If the text holds no number
    // it is emptied here, so callers may use it only when the answer is true.
    if (is_whole().value_or(false) && has_other_signs(text, written(e, number))) text = written(e, number);
    return number.is_defined();
}

bool numeric_ctl::handle_command(view& v, element& e, event_command& c) {
    const tool::handle<element> caption = find_caption(e);
    // Keys reach the caption, and menus the field.
    const bool is_own = c.is_sinking() ? caption && c.target == caption : c.target == &e;
    if (!is_own || !caption) return false;
    // Only the execution is checked; other codes of the command go on unchanged.
    if (c.command == u"edit:paste" && c.code() == event_command::execute) {
        tool::ustring text = c.data.get_string();
        // An empty text in the command means that the clipboard is to be read.
        if ((text.is_empty() && !clipboard::get_text(text)) || !can_insert(e, text))
            return platform::system().beep(), true;
        // The caption gets the checked text along with the command, instead of the clipboard's
        // own, which may be written differently.
        c.data = text;
    }
    // On the way down the event reaches the caption by itself, and passing it on would carry it
    // out twice.
    if (c.is_sinking()) return false;
    event_command passed(c);
    passed.target = caption;
    const bool is_handled = caption->handle_event(v, passed);
    // The caption may have put an answer into the data of the copy, and the sender looks for it in
    // the original.
    c.data = passed.data;
    return is_handled;
}

bool numeric_ctl::handle_focus(view& v, element& e, event_focus& f) {
    const tool::handle<element> caption = find_caption(e);
    if (f.is_sinking() || f.target != &e || !caption) return false;
    const bool gets = f.code() == focus_code::got;
    if (!gets && f.code() != focus_code::lost) return false;
    // When no other element gets the focus, or a popup of the field is open, people may come back,
    // so their text stays as typed.
    const bool goes_on = !gets && f.other && !e.stored_state().has(element_state::owns_popup);
    // The text is put right before the caption hears that the focus is gone.
    if (goes_on) show_as_read(v, e);
    event_focus passed(caption, f.other, f.code(), f.cause);
    caption->handle_event(v, passed);
    // The caption decides whether text can be typed, so its answer has to be carried back.
    f.takes_text = passed.takes_text;
    return false;
}

// The arrows count before the caption moves its caret by them. With Alt they are for the page.
bool numeric_ctl::handle_key(view& v, element& e, event_key& k) {
    const tool::handle<element> caption = find_caption(e);
    if (k.is_sinking() || k.is_handled() || k.is_default_prevented() || k.target != &e || !caption) return false;
    const bool is_arrow = k.code() == event_key::down && (k.key_code == key::up || k.key_code == key::down);
    if (is_arrow && k.key_modifiers & key_modifier::left_alt) return false;
    // In a read-only field the arrows do no step and go on to the caption like other keys.
    if (is_arrow && !e.is_read_only()) return step(v, e, k.key_code == key::up, by_arrow);
    event_key passed(k);
    passed.target = caption;
    return caption->handle_event(v, passed);
}

bool numeric_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    // Returning false leaves the wheel to others, such as a page that scrolls.
    if (m.code_word != mouse_code::wheel || !m.wheel_deltas().y || !has_wheel(v, e) || e.is_read_only()) return false;
    return step(v, e, m.wheel_deltas().y > 0, by_wheel);
}

bool numeric_ctl::accepts_text_input(view& v, element& e) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.accepts_text_input(v, caption); });
}

bool numeric_ctl::get_caret_rect(view& v, element& e, gool::rect& out) {
    if (!ask_caption(e, [&](ctl& c, element& caption) { return c.get_caret_rect(v, caption, out); })) return false;
    // The caption answers in its own coordinates. If it begins 10 to the right of the field, the
    // caret moves 10 to the right.
    out = out.translated(find_caption(e)->position_in_view(v) - e.position_in_view(v));
    return true;
}

tool::ustring numeric_ctl::text_before_caret(view& v, element& e, int most) {
    tool::ustring text;
    // The first behavior asked ends the search, even if its text is empty. Without a caption the
    // text stays empty.
    ask_caption(e, [&](ctl& c, element& caption) { return text = c.text_before_caret(v, caption, most), true; });
    return text;
}
tool::ustring numeric_ctl::text_after_caret(view& v, element& e, int most) {
    tool::ustring text;
    ask_caption(e, [&](ctl& c, element& caption) { return text = c.text_after_caret(v, caption, most), true; });
    return text;
}
tool::ustring numeric_ctl::selected_text(view& v, element& e) {
    tool::ustring text;
    ask_caption(e, [&](ctl& c, element& caption) { return text = c.selected_text(v, caption), true; });
    return text;
}
bool numeric_ctl::is_caret_before_selection(view& v, element& e) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.is_caret_before_selection(v, caption); });
}
bool numeric_ctl::delete_around_caret(view& v, element& e, int before, int after) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.delete_around_caret(v, caption, before, after); });
}
bool numeric_ctl::set_selection_range(view& v, element& e, int start, int end) {
    return ask_caption(e, [&](ctl& c, element& caption) { return c.set_selection_range(v, caption, start, end); });
}

}  // namespace html::behavior
