/*
 * Lets a date be picked from a page that is written as markup and put into the element. date_ and
 * mode_ say what is shown: show() writes the page for them, set_date() changes the date, marks its
 * cell and redraws only for another page, and zoom() changes the mode. Mouse, wheel, keys and
 * scripts come down to these. attached() has to run first, since it sets the clock that reads
 * dates and knows today. In a popup, the clock and the first weekday come from the field above it.
 */
#include "controls/dates/calendar.h"

#include "controls/shared/control_codes.h"
#include "controls/shared/keys.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/events/event_way.h"
#include "view/events/script_members.h"
#include "view/input/key_codes.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// The order has to be that of calendar_mode: find_mode() casts an index to a mode, get_mode() does
// the reverse, and zoom() takes the last mode from the length.
constexpr const char16_t* mode_names[] = {u"days", u"months", u"years", u"century"};

std::optional<calendar_mode> find_mode(const tool::ustring& name) {
    for (int i = 0; i < int(std::size(mode_names)); ++i) {
        if (name == mode_names[i]) return calendar_mode(i);
    }
    return {};
}

int mode_attribute() {
    static const int id = attr::id_of_name("mode");
    return id;
}

// A field that drops its calendar down says for it which clock counts, and how a week begins.
const element& find_field(const element& e) {
    const element* popup = e.parent();
    return popup && popup->tag == tag::popup && popup->parent() ? *popup->parent() : e;
}

int find_first_day_of_week(const element& e, const tool::locale& language) {
    static const int first_day = attr::id_of_name("firstdayofweek");
    int from_sunday;
    const bool is_given = find_field(e).get_attribute_or_style_int(first_day, from_sunday);
    // The attribute counts from Sunday, the result from Monday: 0 becomes 6 and 1 becomes 0.
    // Outside 0 to 6 the language decides.
    return is_given && from_sunday >= 0 && from_sunday <= 6 ? (from_sunday + 6) % 7 : language.first_day_of_week();
}

bool is_rtl(view& v, element& e) { return e.used_style(v).direction == direction::rtl; }

element* find_with_class(const element& calendar, const element* target, tool::wchars name) {
    // Stops before the calendar itself, so a class on that one doesn't count. A null target gives
    // null.
    for (; target && target != &calendar; target = event_parent(*target)) {
        if (target->has_class(name)) return const_cast<element*>(target);
    }
    return nullptr;
}

element* find_cell(const element& calendar, const element* target) {
    while (target && target != &calendar && target->tag != tag::td) target = event_parent(*target);
    return target && target != &calendar ? const_cast<element*>(target) : nullptr;
}

date_parts date_of(const element& cell) {
    return date_parts::parse(cell.get_attribute(attr::value)).value_or(date_parts());
}

}  // namespace

// A field keeps the focus, and passes on the keys.
bool calendar_ctl::is_focusable(element& e) { return &find_field(e) == &e; }

// ---- What it shows

bool calendar_ctl::attached(view& v, element& e) {
    // Comes first, because the lines below read dates and ask for today with this clock.
    clock_ = control_clock(find_field(e));
    mode_ = find_mode(e.get_attribute(mode_attribute())).value_or(calendar_mode::days);
    const std::optional<date_parts> given = clock_.read_date(e.get_attribute(attr::value));
    date_ = given && given->is_valid() ? *given : clock_.today();
    show(v, e);
    return true;
}

void calendar_ctl::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute == mode_attribute()) set_mode(v, e, e.get_attribute(attribute));
    if (attribute == attr::value) set_value(v, e, e.get_attribute(attribute));
}

void calendar_ctl::on_language_changed(view& v, element& e) { show(v, e); }

void calendar_ctl::show(view& v, element& e) {
    const tool::locale language(e.lang());
    const calendar_page page{mode_, date_, clock_.today(), language, find_first_day_of_week(e, language), is_rtl(v, e)};
    const tool::string markup = page.write();
    v.set_element_html(e, {reinterpret_cast<const tool::byte*>(markup.begin()), size_t(markup.length())}, {}, {},
                       "utf-8");
    // The new cells have no mark yet. date_ is passed unchanged, so set_date() finds the same page
    // and doesn't call show() again.
    set_date(v, e, date_, silently);
}

// The page of a month is the same while its dates are; who marks days of its own hears when it is another one.
void calendar_ctl::set_date(view& v, element& e, const date_parts& wanted, int reason) {
    // Both comparisons need the old date, so they come before the assignment; show() reads date_,
    // so it comes after.
    const bool is_new = wanted != date_, is_other_page = !are_on_one_page(mode_, wanted, date_);
    date_ = wanted;
    if (is_other_page) {
        show(v, e);
        // Goes out even if the reason is silently, which holds back only the change event.
        v.post_event(event_behavior(&e, &e, behavior_code::state_change));
    }
    for (const tool::handle<element>& cell : e.select_all(u"td")) {
        const bool is_current = are_in_one_cell(mode_, date_of(*cell), date_);
        if (is_current != cell->has_state(element_state::current))
            is_current ? cell->set_state(&v, element_state::current) : cell->clear_state(&v, element_state::current);
    }
    if (is_new && reason != silently) v.post_event(event_behavior(&e, &e, behavior_code::change, reason));
}

void calendar_ctl::zoom(view& v, element& e, int levels) {
    // Held between days and century: 2 levels up from years would be 4 and becomes 3.
    const auto to = calendar_mode(std::clamp(int(mode_) + levels, 0, int(std::size(mode_names)) - 1));
    if (std::exchange(mode_, to) == to) return;
    show(v, e);
    v.post_event(event_behavior(&e, &e, behavior_code::state_change));
}

void calendar_ctl::step(view& v, element& e, calendar_step way, int count, int reason) {
    set_date(v, e, take_step(mode_, date_, way, count), reason);
}

// ---- The value

bool calendar_ctl::get_value(view&, element&, tool::value& value) {
    value = clock_.to_value(date_);
    return true;
}

bool calendar_ctl::set_value(view& v, element& e, const tool::value& value) {
    const std::optional<date_parts> given = clock_.read_date(value);
    // What can't be read as a valid date becomes today here, while set_text() refuses it and
    // leaves the date alone.
    set_date(v, e, given && given->is_valid() ? *given : clock_.today(), silently);
    return true;
}

bool calendar_ctl::set_text(view& v, element& e, tool::wchars text) {
    const std::optional<date_parts> given = clock_.read_date(tool::ustring(text));
    return given && given->is_valid() && set_value(v, e, tool::ustring(text));
}

bool calendar_ctl::is_empty(element&, bool& is_empty) {
    // From attached() on there is always a date, if need be today's.
    is_empty = false;
    return true;
}

// ---- The mouse

bool calendar_ctl::press_at(view& v, element& e, const element& target) {
    auto is_in = [&](tool::wchars name) { return find_with_class(e, &target, name) != nullptr; };
    const int by = is_in(u"calendar-next") ? 1 : is_in(u"calendar-prev") ? -1 : 0;
    if (is_in(u"calendar-arrow") && by) return step(v, e, calendar_step::pages, by, by_button), true;
    if (const element* cell = find_cell(e, &target)) {
        const date_parts chosen = date_of(*cell);
        if (mode_ == calendar_mode::days) {
            set_date(v, e, chosen, by_mouse);
            // Posted even for the day that is already current, for which set_date() tells no
            // change.
            v.post_event(event_behavior(&e, &e, control_code::chosen_in_popup));
            return true;
        }
        // The day stays, as far as there is one.
        const int months =
            (chosen.year - date_.year) * 12 + (mode_ == calendar_mode::months ? chosen.month - date_.month : 0);
        // By months, May after March gives 2; by years, 2021 after 2024 gives -36 and keeps the
        // month. No change is told, as this only leads to a finer page, and the date has to be set
        // before zoom() writes it.
        set_date(v, e, date_.plus_months(months), silently);
        return zoom(v, e, -1), true;
    }
    if (is_in(u"calendar-today")) {
        set_date(v, e, clock_.today(), by_button);
        v.post_event(event_behavior(&e, &e, control_code::chosen_in_popup));
        return true;
    }
    if (!is_in(u"calendar-button")) return false;
    // On the page of days, a press on the year goes straight to the years, 2 levels up; other
    // buttons go up by one.
    return zoom(v, e, mode_ == calendar_mode::days && is_in(u"calendar-year") ? 2 : 1), true;
}

bool calendar_ctl::turn_wheel(view& v, element& e, const event_mouse& m) {
    // A negative turn leads forward in time: by rows over a cell, by pages over the buttons and
    // arrows.
    const int by = m.wheel_deltas().y < 0 ? 1 : -1;
    if (find_cell(e, m.target.get()))
        step(v, e, calendar_step::rows, by, by_button);
    else if (find_with_class(e, m.target.get(), u"calendar-button") ||
             find_with_class(e, m.target.get(), u"calendar-arrow"))
        step(v, e,
             find_with_class(e, m.target.get(), u"calendar-year") ? calendar_step::big_pages : calendar_step::pages, by,
             by_button);
    else
        return false;
    return true;
}

bool calendar_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    if (e.is_disabled()) return false;
    // Comes before the test of the button, since a wheel turns without one.
    if (m.code_word == mouse_code::wheel) return turn_wheel(v, e, m);
    if (!(m.buttons & main_button)) return false;
    switch (m.code_word) {
        case mouse_code::down:
            v.set_focus(&e, focus_cause::mouse);
            v.set_capture(&e);
            // Kept for the release, and also the sign that a press is under way: without it, moves
            // and releases aren't handled.
            date_at_press_ = date_;
            [[fallthrough]];
        case mouse_code::move:
            // The mark follows the mouse over the days.
            if (const element* cell = date_at_press_ ? find_cell(e, m.target.get()) : nullptr;
                cell && mode_ == calendar_mode::days && are_on_one_page(mode_, date_of(*cell), date_))
                set_date(v, e, date_of(*cell), silently);
            return date_at_press_.has_value();
        case mouse_code::up: {
            if (!date_at_press_) return false;
            const date_parts before = *std::exchange(date_at_press_, {}), now = date_;
            v.release_capture(e);
            // Moving has already marked another date silently, so the one at the press is put back
            // first. Pulled from the 3rd to the 10th, set_date() then compares 3 with 10 and tells
            // the change; otherwise it would compare 10 with 10 and tell nothing.
            date_ = before;
            // Where there is nothing to press, the date marked last stands and is told, if it is
            // new.
            if (m.target == &e || !press_at(v, e, *m.target)) set_date(v, e, now, by_mouse);
            return true;
        }
        default: return false;
    }
}

// ---- The keyboard

bool calendar_ctl::handle_key(view& v, element& e, event_key& k) {
    if (k.code_word != event_key::down) return false;
    constexpr unsigned shift = key_modifier::shift;
    const bool is_big = k.key_modifiers & shift, is_page = k.key_code == key::page_up || k.key_code == key::page_down;
    // Shift counts only with Page Up and Page Down, where it makes the step a big one.
    if (has_modifiers(k) && !(is_big && is_page)) return false;
    // The cells run with the text, so right to left the left key leads forward.
    const int to_right = is_rtl(v, e) ? -1 : 1;
    auto go = [&](calendar_step way, int count) { return step(v, e, way, count, by_keyboard), true; };
    switch (k.key_code) {
        case key::enter:
        case key::keypad_enter:
            // There is no finer page than the days, so Enter stays unhandled there.
            if (mode_ == calendar_mode::days) return false;
            return zoom(v, e, -1), true;
        case key::left: return go(calendar_step::cells, -to_right);
        case key::right: return go(calendar_step::cells, to_right);
        case key::up: return go(calendar_step::rows, -1);
        case key::down: return go(calendar_step::rows, 1);
        case key::page_up: return go(is_big ? calendar_step::big_pages : calendar_step::pages, -1);
        case key::page_down: return go(is_big ? calendar_step::big_pages : calendar_step::pages, 1);
        case key::home: return go(calendar_step::first, 0);
        case key::end: return go(calendar_step::last, 0);
        default: return false;
    }
}

// ---- Scripts

namespace {

constexpr script_member rows[] = {
    script_method<&calendar_ctl::step_up>("stepUp", 1),
    script_method<&calendar_ctl::step_down>("stepDown", 1),
    script_property<&calendar_ctl::get_mode, &calendar_ctl::set_mode>("mode"),
};
constinit const script_members calendar_members{"calendar", rows};

int count_of(tool::slice<tool::value> arguments) {
    constexpr int most = 1'000'000;  // leads out of any calendar
    // Without a number it is one step. The limits are equal on both sides, so step_down() can turn
    // the sign without overflow; a count of -2 makes step_up() go back two cells.
    return !arguments.is_empty() && arguments[0].is_number() ? std::clamp(arguments[0].get_int(), -most, most) : 1;
}

}  // namespace

const script_members* calendar_ctl::members() const { return &calendar_members; }

tool::value calendar_ctl::step_up(view& v, element& e, tool::slice<tool::value> a) {
    // A cell is a day or a longer span, depending on the mode. The reason isn't silently, so a
    // script's step tells a change.
    step(v, e, calendar_step::cells, count_of(a), by_button);
    return true;
}
tool::value calendar_ctl::step_down(view& v, element& e, tool::slice<tool::value> a) {
    step(v, e, calendar_step::cells, -count_of(a), by_button);
    return true;
}
tool::value calendar_ctl::get_mode(view&, element&) { return mode_names[int(mode_)]; }
void calendar_ctl::set_mode(view& v, element& e, const tool::value& name) {
    // Unknown names are ignored. For the current mode the difference is 0, and zoom() neither
    // redraws nor tells anything.
    if (const auto wanted = find_mode(name.to_string())) zoom(v, e, int(*wanted) - int(mode_));
}

}  // namespace html::behavior
