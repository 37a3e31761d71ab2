/*
 * Keeps a date in step between three typed groups, a calendar in a popup and the page. What is
 * typed comes in through read, what is chosen or set goes out to the groups through show, and
 * date_ stands between them, possibly as no valid date. told_ holds what the page knows, so that
 * has_news can tell whether there is a change to report. While the calendar is open, choices only
 * change the field; the report waits until the popup is dismissed. The keyboard focus stays on the
 * field, which hands keys to the calendar.
 */
#include "controls/dates/date_input.h"

#include "controls/basic/buttons.h"
#include "controls/dates/calendar.h"
#include "controls/shared/control_codes.h"
#include "controls/shared/keys.h"
#include "controls/text_input/masked_input.h"
#include "foundation/typed_text.h"
#include "view/events/event_way.h"
#include "view/in_page.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Where year, month and day stand.
struct places {
    // Indexes from 0 among the three groups, separators not counted.
    int year, month, day;
};
places places_of(tool::locale::order order) {
    switch (order) {
        case tool::locale::order::month_day_year: return {2, 0, 1};
        case tool::locale::order::year_month_day: return {0, 1, 2};
        default: return {2, 1, 0};
    }
}

}  // namespace

// ---- Its parts

void date_ctl::read_language(const element& e) {
    const tool::locale language(e.lang());
    order_ = language.date_order();
    separator_ = language.date_separator();
}

// Groups are filled by place and then laid out with the separator between them, five parts in all.
// The day goes up to 31 whatever the month; whether the whole is a date is decided later by
// is_valid.
tool::value date_ctl::make_mask(const element&) const {
    tool::value groups[3];
    const places at = places_of(order_);
    groups[at.year].set_item(u"type", u"year");
    groups[at.year].set_item(u"class", u"date-year");
    groups[at.year].set_item(u"width", 4);
    groups[at.month] = make_group(u"date-month", 1, 12, true);
    groups[at.day] = make_group(u"date-day", 1, 31, true);
    const tool::value parts[] = {groups[0], separator_, groups[1], separator_, groups[2]};
    return tool::value::make_array(parts);
}

void date_ctl::make_buttons(view& v, element& e) {
    // A button that is already there is kept, so calling this again adds no second one.
    if (!find_child(e, tag::button)) add_part(v, e, tag::button);
}

// ---- The date and its groups

tool::value date_ctl::write_groups(const date_parts& d) const {
    // 31 March 2026 becomes 31, 3, 2026 in day_month_year, and 3, 31, 2026 in month_day_year.
    tool::value groups[3];
    const places at = places_of(order_);
    groups[at.year] = d.year, groups[at.month] = d.month, groups[at.day] = d.day;
    return tool::value::make_array(groups);
}

// All of them, or none.
date_parts date_ctl::read_groups(const tool::value& groups) const {
    if (!groups.is_array() || groups.size() != 3) return {};
    for (int i = 0; i < groups.size(); ++i) {
        if (!groups.get_element(i).is_number()) return {};
    }
    const places at = places_of(order_);
    return {groups.get_element(at.year).get_int(), groups.get_element(at.month).get_int(),
            groups.get_element(at.day).get_int()};
}

void date_ctl::show(view& v, element& e) {
    // Without a valid date the groups get an empty value instead of zeros.
    set_groups(v, date_.is_valid() ? write_groups(date_) : tool::value());
    follow_groups(v, e, false);
}

void date_ctl::read(view& v, element& e) {
    date_ = read_groups(get_groups(v));
    const masked_edit_ctl* typed = groups();
    // The flag is true if something is typed that makes no date, such as 31 February or a day
    // alone. An empty field doesn't count.
    follow_groups(v, e, !date_.is_valid() && typed && typed->has_text());
}

bool date_ctl::has_news() {
    // All invalid dates count as none, so going from one half-typed date to another is no news.
    // Asking also stores the answer in told_: a second call in a row returns false.
    const date_parts known = date_.is_valid() ? date_ : date_parts();
    return std::exchange(told_, known) != known;
}

bool date_ctl::take_text(view& v, element& e, tool::wchars text) {
    // The current year goes along to help with texts that don't give it in full. If the text is no
    // date, the field stays as it was.
    const auto d = tool::read_date(text, order_, clock_.today().year);
    if (d) take(v, e, {d->year, d->month, d->day}, by_keyboard);
    return d.has_value();
}

bool date_ctl::get_value(view&, element&, tool::value& value) {
    value = date_.is_valid() ? clock_.to_value(date_) : tool::value();
    return true;
}

bool date_ctl::set_value(view& v, element& e, const tool::value& value) {
    // Made anew, so that the value is read with the time zone the element has now.
    clock_ = control_clock(e);
    // told_ is set as well, because whoever sets the value knows it already. A value that can't be
    // read empties the field.
    date_ = told_ = clock_.read_date(value).value_or(date_parts());
    show(v, e);
    return true;
}

bool date_ctl::is_empty(element&, bool& is_empty) {
    const masked_edit_ctl* typed = groups();
    // Goes by the text, not by date_: a half-typed date has no value, yet the field isn't empty.
    is_empty = !typed || !typed->has_text();
    return true;
}

void date_ctl::take(view& v, element& e, const date_parts& wanted, int reason) {
    date_ = wanted;
    show(v, e);
    if (!is_open()) return tell_news(v, e, reason);
    reason_ = reason;  // people are still looking for their day; the page hears of it once the calendar has closed
}

void date_ctl::take_from_calendar(view& v, element& e, int reason) {
    tool::value chosen;
    if (!calendar() || e.is_read_only() || !calendar()->get_value(&v, chosen)) return;
    if (const std::optional<date_parts> d = clock_.read_date(chosen)) take(v, e, *d, reason);
}

// An empty group begins at one of its ends. The day never goes beyond its month.
bool date_ctl::step(const element&, int group, int steps, tool::value& groups) {
    if (!groups.is_array() || groups.size() != 3) return false;
    const places at = places_of(order_);
    auto number = [&](int place, int otherwise) {
        const tool::value given = groups.get_element(place);
        return given.is_number() ? given.get_int() : otherwise;
    };
    const bool was_empty = !groups.get_element(group).is_number();
    // Empty groups are filled in only to reckon with, so that the month has a length. They are
    // emptied again below.
    date_parts d{number(at.year, clock_.today().year), number(at.month, 1), number(at.day, 1)};
    auto go = [&](int now, int least, int most) {
        // More than one step means the end itself: least for negative steps, most for positive
        // ones. A single step past an end comes out at the other.
        if (std::abs(steps) > 1 || was_empty) return steps < 0 ? least : most;
        return now + steps < least ? most : now + steps > most ? least : now + steps;
    };
    if (group == at.year) {
        // The year stops at 1 and 9999 instead of going round. An empty one starts with the
        // current year, whichever way the step goes.
        d.year = std::abs(steps) > 1 ? (steps < 0 ? 1 : 9999) : std::clamp(d.year + (was_empty ? 0 : steps), 1, 9999);
    } else if (group == at.month) {
        const int next = go(d.month, 1, 12);
        // Past its end the year goes on, if there is one.
        const bool wraps = std::abs(steps) == 1 && !was_empty && std::abs(next - d.month) > 1;
        // December and one gives January, 11 apart, so the year goes on by one as well. Days go
        // round within their month and leave it alone.
        if (wraps && groups.get_element(at.year).is_number()) d.year += steps;
        d.month = next;
    } else {
        d.day = go(d.day, 1, tool::date_time::days_in_month(d.year, d.month));
    }
    // For a changed month or year: 31 January and one month is 28 February in 2026.
    d.day = std::min(d.day, tool::date_time::days_in_month(d.year, d.month));
    const tool::value now = write_groups(d);
    tool::value all[3];
    // Only the stepped group and those that held numbers are written back.
    for (int i = 0; i < 3; ++i)
        all[i] = i == group || groups.get_element(i).is_number() ? now.get_element(i) : tool::value();
    groups = tool::value::make_array(all);
    return true;
}

// ---- The calendar

// A page may take it out of its popup.
element* date_ctl::calendar() const { return popup_ ? popup_->first_element() : nullptr; }
// Asks the popup itself, as it can also be closed from outside this class.
bool date_ctl::is_open() const { return popup_ && popup_->stored_state().has(element_state::popup); }

void date_ctl::open_calendar(view& v, element& e) {
    if (is_open() || e.is_disabled()) return;
    // Comes after the check for an open calendar, otherwise a second call would replace what
    // Escape is to bring back.
    before_opening_ = get_groups(v);
    if (!popup_ || popup_->parent() != &e) popup_ = &add_part(v, e, tag::popup);
    if (!calendar()) {
        element& made = add_part(v, *popup_, tag::widget);
        made.set_attribute(attr::type, u"calendar", &v);
        made.set_attribute(attr::aria_label, u"Calendar", &v);
    }
    const tool::handle<element> shown = calendar();
    if (!shown || !v.popups().show(*popup_, &e, {.placement = popup_placement::below_or_above})) return;
    shown->used_style(v);  // brings its behavior
    // An empty field lets the calendar begin at today, but date_ stays empty until something is
    // taken.
    shown->set_value(&v, date_.is_valid() ? clock_.to_value(date_) : tool::value(u"today"));
    // Keys have to reach the field, since handle_key passes them on and looks after Enter, Escape
    // and Tab.
    v.set_focus(&e);
}

bool date_ctl::a11y_focus_item(view& v, element& e, tool::handle<element>& item) {
    if (!is_open()) return grouped_field::a11y_focus_item(v, e, item);
    if (calendar()) item = calendar()->select_first(u"td:current");
    return bool(item);
}

void date_ctl::close_calendar(view& v) {
    if (is_open()) v.popups().close(*popup_);
}

void date_ctl::take_back(view& v, element& e) {
    // date_ is read from the restored groups, so half-typed text comes back too. told_ is left
    // alone, and has_news compares with it as usual.
    set_groups(v, before_opening_);
    read(v, e);
}

bool date_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (popup_ && what.target == popup_ && what.code_word == behavior_code::popup_dismissing) {
        closed_at_.reset();
        // Only a closing during a press is remembered, for handle_mouse to recognize that press.
        if (v.mouse().is_pressed()) closed_at_ = v.frame_time();
    }
    if (popup_ && what.target == popup_ && what.code_word == behavior_code::popup_dismissed) tell_news(v, e, reason_);
    const element* shown = calendar();
    if (!shown || what.target != shown) return grouped_field::handle_behavior_event(v, e, what);
    if (what.code() == behavior_code::change && what.is_sinking()) {
        // The calendar's own change stops here; the page is to hear from the field instead.
        what.bubbles_override = 0;
        // Whoever turns its pages by the mouse has chosen nothing.
        if (is_open() && what.reason() != calendar_ctl::by_button) take_from_calendar(v, e, what.reason());
        return true;
    }
    if (what.code() != control_code::chosen_in_popup || what.is_sinking()) return false;
    // Closing sends events whose handlers may take the field out of the page, so it is checked
    // before it gets the focus.
    const in_page field(v, &e);
    // Before closing, so that the date and its reason are in place when the popup is dismissed.
    take_from_calendar(v, e, by_mouse);
    close_calendar(v);
    if (field) v.set_focus(field);
    return true;
}

bool date_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    const element* button = find_child(e, tag::button);
    const bool opens = m.code() == mouse_code::down && !m.is_sinking() && m.buttons & main_button && button &&
                       m.target && is_inside_in_view(*m.target, *button);
    // While the calendar is open, the groups get no mouse events.
    if (!opens) return !is_open() && grouped_field::handle_mouse(v, e, m);
    // The press has closed it already, if it was open.
    constexpr int until_next_opening_ms = 402;
    // Otherwise a press on the button of an open calendar would close it and open it again at
    // once. A press 402 ms after the closing still counts as the same one, at 403 it opens.
    if (!closed_at_ || v.frame_time() - *closed_at_ > until_next_opening_ms) open_calendar(v, e);
    return true;
}

// Who clicks into the middle, and writes 31.3.2026 or 31032026, doesn't mean the month alone.
bool date_ctl::take_whole_date(view& v, element& e) {
    const masked_edit_ctl* typed = groups();
    const tool::wchars text = typed ? typed->typed_after_click().to_slice() : tool::wchars();
    const auto is_digit = [](char16_t c) { return tool::uchar::is_digit(c); };
    const size_t length = text.length();
    constexpr size_t all_digits = 8, least = 6;  // 1.1.26
    // Digits alone must be exactly 8, as 31032026. With separators, at least 6 characters ending
    // in two digits will do: 1.1.26 passes, 31.3.2 doesn't. Empty text counts as all digits and
    // fails by its length.
    const bool is_whole = std::ranges::all_of(text, is_digit)
                              ? length == all_digits
                              : length >= least && is_digit(text[length - 1]) && is_digit(text[length - 2]);
    return is_whole && take_text(v, e, text);
}

bool date_ctl::handle_key(view& v, element& e, event_key& k) {
    if (k.code_word != event_key::down) {
        if (is_open()) return false;
        const bool is_handled = grouped_field::handle_key(v, e, k);
        // The group takes the character first, then the whole date may replace what it made of it.
        // This order of the operands runs take_whole_date even if the group has handled the key.
        return (k.code_word == event_key::character && take_whole_date(v, e)) || is_handled;
    }
    const bool is_enter = k.key_code == key::enter || k.key_code == key::keypad_enter;
    // Any key pressed clears the mark, so only an Enter directly after the choosing one is let
    // through; later ones open the calendar again.
    if (std::exchange(has_chosen_, false) && is_enter) return false;
    if (is_open()) {
        const tool::handle<element> shown = calendar();
        // The calendar comes first, so that its arrows and paging keys don't step the groups.
        if (shown && any_behavior(shown->behaviors(), [&](ctl& c) { return c.handle_key(v, *shown, k); })) return true;
        const bool is_escape = k.key_code == key::escape;
        if (!is_enter && !is_escape && k.key_code != key::tab) return false;
        // Before closing, as the dismissal reports the date that is then in the field.
        if (is_escape) take_back(v, e);
        // Takes the day shown even if nobody moved to it: in an empty field, Enter twice gives
        // today.
        if (is_enter) take_from_calendar(v, e, by_keyboard), has_chosen_ = true;
        close_calendar(v);
        // Tab keeps what was chosen and goes on unhandled, so that it can still move the focus.
        return k.key_code != key::tab;
    }
    const bool holds_ctrl = k.key_modifiers & (key_modifier::ctrl | key_modifier::left_alt);
    // An Enter that is a shortcut is left to others before it could open the calendar.
    if (is_enter && v.keyboard().is_shortcut(k)) return false;
    if (is_enter || (k.key_code == key::down && holds_ctrl)) return open_calendar(v, e), true;
    return grouped_field::handle_key(v, e, k);
}

bool date_ctl::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != by_name || !call.arguments.is_empty()) return false;
    if (call.name == u"now" || call.name == u"today")
        set_value(v, e, tool::value(u"today"));
    else if (call.name == u"showPopup")
        open_calendar(v, e);
    else
        return false;
    // Also true if open_calendar did nothing, as in a disabled field: it says that the method is
    // known.
    call.result = true;
    return true;
}

}  // namespace html::behavior
