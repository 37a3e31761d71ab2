/*
 * Compares what programs give a control with what it has, and with what they gave it last.
 * has_given_value() asks the control itself, while both forms of is_given_anew() compare with a
 * memory in the element's extras and update it as they answer, so a second call with the same
 * value says no. copy_held_value() hands a field's present value on to its copy.
 */
#include "dom/given_values.h"

#include "dom/behavior_questions.h"
#include "dom/element_extras.h"
#include "foundation/date_time.h"
#include "foundation/typed_text.h"

#include <algorithm>
#include <ranges>

namespace html {

namespace {

// What controls call themselves.
constexpr int line = 2, number = 3, area = 11, password = 13, slider = 15, rich_text = 20, date = 22, time = 23,
              plain_text = 40;

bool is_one_of(std::initializer_list<int> roles, const element& e) { return std::ranges::count(roles, e.role()) > 0; }

// These have a caret and a history of what was typed, and lose both when their text is set.
bool is_written_in(const element& e) {
    return is_one_of({line, number, area, password, rich_text, date, time, plain_text}, e);
}

// Editors of lines have ends of their own.
bool are_same_lines(tool::wchars a, tool::wchars b) {
    const auto is_part = [](char16_t c) { return c != u'\r'; };
    // Thus "a\r\nb" and "a\nb" are the same.
    return std::ranges::equal(a | std::views::filter(is_part), b | std::views::filter(is_part));
}

// As people see them: 12, "12" and 12.0 are one number.
bool are_same(const tool::value& a, const tool::value& b) {
    using kind = tool::value::kind;
    if (a.is(kind::date) && b.is(kind::date)) return tool::date_time(a).utc_ticks() == tool::date_time(b).utc_ticks();
    if (a.is_array() && b.is_array()) {
        bool are_all = a.size() == b.size();
        for (int i = 0; are_all && i < a.size(); ++i) are_all = are_same(a.get_element(i), b.get_element(i));
        return are_all;
    }
    const auto is_plain = [](const tool::value& v) { return v.is_string() || v.is_number(); };
    // Texts and numbers meet as texts, so 12 equals "12"; lists come here element by element.
    return a == b || (is_plain(a) && is_plain(b) && are_same_lines(tool::exact_text(a), tool::exact_text(b)));
}

}  // namespace

bool is_nothing(const tool::value& v) {
    return v.is_undefined() || v.is(tool::value::kind::null) || (v.is_string() && v.get_chars().is_empty());
}

tool::ustring shown_text(const tool::value& v) { return is_nothing(v) ? tool::ustring() : tool::exact_text(v); }

bool has_given_value(view& v, element& e, const tool::value& given) {
    tool::value now;
    // Controls without a caret lose nothing when they are set again, so the answer for them is no.
    if (!is_written_in(e) || !ask_for_value(v, e, now)) return false;
    if (!is_nothing(now)) return are_same(now, given);
    // Nothing is given and the control has no value, but people may have begun one that can't be
    // read yet. While the focus is there, it is left alone; otherwise it may be emptied.
    if (is_nothing(given)) return e.has_state(element_state::focus | element_state::owns_focus);
    // Forms tell of "31.02." by its text.
    tool::ustring begun;
    ask_for_value_text(v, e, begun);
    return given.is_string() && begun.to_slice().trim() == given.get_chars().trim();
}

void copy_held_value(const element& from, element& to) {
    // A value handed over earlier goes on to the copy before any control is asked.
    if (const element_extras* extras = from.extras_if_any(); extras && extras->handed_value)
        return to.add_value(*extras->handed_value);
    view* v = from.tag == tag::input && from.behaviors() ? from.view() : nullptr;
    if (!v || !is_one_of({line, number, password, slider, date, time}, from)) return;
    tool::value held;
    // Only a value that differs from the markup is handed on, as the copy has the attribute
    // already.
    if (ask_for_value(*v, const_cast<element&>(from), held) && shown_text(held) != from.get_attribute(attr::value))
        to.add_value(held);
}

bool is_given_anew(element& e, tool::value given) {
    // Nothing given now and nothing remembered: this spares the element extras of its own.
    if (given.is_undefined() && !e.extras_if_any()) return false;
    given.isolate();
    // The new value is stored in any case, and the one before it is compared.
    return !(std::exchange(e.extras().described_value, given) == given);
}

bool is_given_anew(element& e, uint64_t state, bool is_on) {
    constexpr uint64_t by_people =
        element_state::checked | element_state::mixed | element_state::expanded | element_state::collapsed;
    if (!(state & by_people)) return true;
    auto& last = e.extras().described_states;
    // Two masks remember what was last given as off and as on. Checked given twice is new only
    // once, even if people have unticked the box between; given as off, it leaves the other mask
    // and can be new again.
    if (last[is_on] & state) return false;
    last[is_on] |= state;
    last[!is_on] &= ~state;
    return true;
}

}  // namespace html
