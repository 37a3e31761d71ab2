/*
 * Keeps a time of the day as seconds since midnight and edits it as hour, minute, perhaps second,
 * and a half of the day where the clock has halves. write_groups() and read_groups() translate
 * between the number and the caption, and both depend on the order that make_mask() lays out.
 * Values from scripts or the clipboard pass through take(), which fits the mask before showing
 * them; typed groups come back through read(). The plus and minus buttons act as arrow keys in the
 * caption.
 */
#include "controls/dates/time_input.h"

#include "controls/basic/buttons.h"
#include "controls/shared/control_codes.h"
#include "controls/shared/settings.h"
#include "controls/text_input/masked_input.h"
#include "foundation/typed_text.h"
#include "view/input/key_codes.h"
#include "view/view.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace html::behavior {

namespace {

constexpr int minute = 60, hour = 60 * minute, half_day = 12 * hour, day = 2 * half_day;

// A step is counted in seconds.
bool may_have_seconds(const element& e) {
    static const int no_seconds = attr::id_of_name("no-seconds");
    return !e.has_attribute(no_seconds);
}
bool steps_by_seconds(const element& e) {
    const std::optional<double> step = number_setting(e, attr::step);
    // A step of 90 leaves 30 and asks for seconds; 300 leaves 0 and doesn't. Without a step the
    // answer is no.
    return step && std::fmod(*step, minute) != 0;
}

// 14:30:05 becomes 50400 + 1800 + 5 = 52205.
int second_of_day(const tool::date_time::fields& f) { return f.hour * hour + f.minute * minute + f.second; }

}  // namespace

// ---- Its parts

void time_ctl::read_language(const element& e) {
    const tool::locale language(e.lang());
    cycle_ = language.hour_cycle();
    // A group for seconds that is already there survives a change of language, unless the
    // attribute forbids it.
    with_seconds_ = may_have_seconds(e) && (with_seconds_ || steps_by_seconds(e));
    for (const bool is_second : {false, true}) halves_[is_second] = language.half_of_day_name(is_second);
}

// Also where the clock has halves, people may type the hours of the whole day.
tool::value time_ctl::make_mask(const element&) const {
    const tool::value halves[] = {halves_[0], halves_[1]};
    tool::value half;
    half.set_item(u"type", u"enum");
    half.set_item(u"class", u"time-ampm");
    half.set_item(u"items", tool::value::make_array(halves));
    std::vector<tool::value> parts = {make_group(u"time-hour", 0, 23, false), u":",
                                      make_group(u"time-minute", 0, 59, true)};
    if (with_seconds_) parts.insert(parts.end(), {u":", make_group(u"time-second", 0, 59, true)});
    // The half goes to one end of the mask, with a space between. The separators are no groups:
    // write_groups() and read_groups() leave them out of their count.
    if (is_half_first())
        parts.insert(parts.begin(), {half, u" "});
    else if (is_short())
        parts.insert(parts.end(), {u" ", half});
    return tool::value::make_array({parts.data(), parts.size()});
}

void time_ctl::make_buttons(view& v, element& e) {
    for (const char16_t* name : {u"plus", u"minus"}) {
        // A button that the page brings, or that an earlier build added, is kept.
        if (!find_child(e, tag::button, name)) add_part(v, e, tag::button, name);
    }
}

// ---- The time and its groups

tool::value time_ctl::write_groups(int time) const {
    const int hours = time / hour;
    // On a short clock the hours run from 12 over 1 to 11: 0 gives 11 % 12 + 1 = 12, and 13 gives
    // 24 % 12 + 1 = 1. So 47100 is written as 1, 5 and the second half.
    std::vector<tool::value> groups = {is_short() ? (hours + 11) % 12 + 1 : hours, time / minute % 60};
    if (with_seconds_) groups.push_back(time % minute);
    if (is_short()) groups.insert(is_half_first() ? groups.begin() : groups.end(), halves_[time >= half_day]);
    return tool::value::make_array({groups.data(), groups.size()});
}

// An hour without its half of the day is one of the whole day: 9:05 is in the morning, and 14:30 needs no half.
std::optional<int> time_ctl::read_groups(const tool::value& groups) const {
    // The bools count as 0 or 1: first skips a leading half, and the size must fit the present
    // mask exactly. An empty or half-filled caption gives no time.
    const int count = 2 + with_seconds_, first = is_half_first();
    if (!groups.is_array() || groups.size() != count + is_short()) return {};
    int numbers[3] = {};
    for (int i = 0; i < count; ++i) {
        const tool::value group = groups.get_element(first + i);
        if (!group.is_number()) return {};
        numbers[i] = group.get_int();
    }
    int hours = numbers[0];
    const tool::value half = is_short() ? groups.get_element(first ? 0 : count) : tool::value();
    // The half counts for hours from 1 to 12. 12 becomes 0 in the first half and 12 in the second,
    // 2 in the second becomes 14, and a typed 14 stays 14 whatever the half says.
    if (half.is_string() && hours >= 1 && hours <= 12) hours = hours % 12 + (half.to_string() == halves_[1] ? 12 : 0);
    if (hours > 23 || numbers[1] > 59 || numbers[2] > 59) return {};
    return hours * hour + numbers[1] * minute + numbers[2];
}

void time_ctl::show(view& v, element& e) {
    set_groups(v, time_ ? write_groups(*time_) : tool::value());
    follow_groups(v, e, false);
}

void time_ctl::read(view& v, element& e) {
    time_ = read_groups(get_groups(v));
    const masked_edit_ctl* typed = groups();
    // The group for seconds was there for the value, which is gone.
    if (with_seconds_ && typed && !typed->has_text() && !steps_by_seconds(e)) {
        with_seconds_ = false;
        make_groups(v, e);
    }
    // Invalid means that something is typed but makes no time. An empty field is not invalid.
    follow_groups(v, e, !time_ && typed && typed->has_text());
    // On a short clock a typed 14:30 is rewritten as 2:30 with its half. This waits until typing
    // has ended, or the groups would change under the user's hands.
    if (time_ && is_short() && typed && !typed->is_being_typed()) set_groups(v, write_groups(*time_));
}

void time_ctl::take(view& v, element& e, std::optional<int> time, bool has_seconds) {
    time_ = time;
    const bool asks_for_seconds = may_have_seconds(e) && (has_seconds || steps_by_seconds(e));
    // The mask must change before show(), because write_groups() counts its groups by
    // with_seconds_.
    if (std::exchange(with_seconds_, asks_for_seconds) != asks_for_seconds) make_groups(v, e);
    show(v, e);
}

bool time_ctl::take_text(view& v, element& e, tool::wchars text) {
    const auto f = tool::read_time(text, halves_[0], halves_[1]);
    if (!f) return false;
    // Pasted seconds other than 0 add their group, and a group that is there stays. The day that
    // came with an earlier value is kept as well.
    take(v, e, second_of_day(*f), with_seconds_ || f->second);
    tell_news(v, e, by_keyboard);
    return true;
}

bool time_ctl::get_value(view&, element&, tool::value& value) {
    value = {};
    if (!time_) return true;
    // A time alone makes no date, so it is joined to the day of the last date given, or to today.
    const date_parts day = day_.value_or(clock_.today());
    const tool::date_time::fields f{.year = day.year,
                                    .month = day.month,
                                    .day = day.day,
                                    .hour = *time_ / hour,
                                    .minute = *time_ / minute % 60,
                                    .second = *time_ % minute};
    using part = tool::date_time::part;
    value = clock_.to_value(f, unsigned(part::has_time) | (with_seconds_ ? unsigned(part::has_seconds) : 0));
    return true;
}

// A date, "13:45", "13:45:30", or what JSON makes of a date.
bool time_ctl::set_value(view& v, element& e, const tool::value& value) {
    clock_ = control_clock(e);
    std::optional<tool::date_time::fields> f;
    bool has_seconds = false;
    if (value.is_string() && value.get_chars() == u"now") {
        f = clock_.now();
        // Seconds other than 0 would make take() add a group for them, so "now" drops them where
        // the step doesn't need them.
        if (!steps_by_seconds(e)) f->second = 0;
    } else if (value.is(tool::value::kind::date)) {
        f = clock_.from_value(value);
    } else if (value.is_string()) {
        f = clock_.read_moment(value.get_chars());
    }
    // A bare time such as "13:45" has no day, and this forgets the former one.
    day_ = f ? std::optional(date_parts{f->year, f->month, f->day}) : std::nullopt;
    if (!f && value.is_string()) {
        f = tool::read_time(value.get_chars(), {}, {});
        // Two colons ask for seconds even if these are 0, as in "13:45:00".
        has_seconds = std::ranges::count(value.get_chars(), u':') > 1;
    }
    take(v, e, f ? std::optional(second_of_day(*f)) : std::nullopt, has_seconds || (f && f->second));
    // What code sets is no news: has_news() finds both equal, and the page gets no "change" for
    // it.
    told_ = time_;
    return true;
}

bool time_ctl::is_empty(element&, bool& is_empty) {
    const masked_edit_ctl* typed = groups();
    // Goes by the text, not the time: an hour without minutes is no time yet, but the field isn't
    // empty.
    is_empty = !typed || !typed->has_text();
    return true;
}

// Minutes and seconds carry on; the halves of the day are the caption's business.
bool time_ctl::step(const element&, int group, int steps, tool::value& groups) {
    // With the half in front, group 0 becomes −1 and is refused below; a half at the end is
    // refused by the upper bound.
    const int number = group - is_half_first();
    const int units[] = {hour, minute, 1}, counts[] = {24, 60, 60};
    const std::optional<int> now = read_groups(groups);
    if (number < 0 || number >= 2 + with_seconds_ || !now) return false;
    const int unit = units[number], shown = *now / unit % counts[number];
    // Two steps mean the ends of the group: with minute 20 shown, 2 goes 39 up to 59 and −2 goes
    // 20 down to 0.
    const int by = steps == 2 ? counts[number] - 1 - shown : steps == -2 ? -shown : steps;
    // Adding a day keeps the sum from being negative: one hour down from 0:00 is −3600 + 86400 =
    // 82800, or 23:00. A minute up from 23:59 wraps to 0:00.
    groups = write_groups((*now + by * unit + day) % day);
    return true;
}

// ---- What the user does

bool time_ctl::handle_focus(view& v, element& e, event_focus& f) {
    grouped_field::handle_focus(v, e, f);
    static const int default_group = attr::id_of_name("default-group");
    const tool::ustring& wanted = e.get_attribute(default_group);
    if (f.target != &e || f.is_sinking() || f.code() != focus_code::got || f.cause == focus_cause::mouse) return false;
    // "minute" selects the group whose class begins with "time-minute". Focus that comes by the
    // mouse has been sorted out above.
    if (!wanted.is_empty()) select_group(v, u"time-" + wanted);
    return false;
}

bool time_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (what.code() != behavior_code::press || what.is_sinking() || !what.target || what.target->parent() != &e)
        return grouped_field::handle_behavior_event(v, e, what);
    if (e.is_disabled() || e.is_read_only()) return false;
    const bool is_plus = what.target->has_class(u"plus");
    if (!is_plus && !what.target->has_class(u"minus")) return false;
    // Focus comes first, since gaining it may select the default group, which the key press then
    // steps.
    v.set_focus(&e);
    press_in_caption(v, is_plus ? key::up : key::down);
    return true;
}

bool time_ctl::on_method_call(view& v, element& e, method_call& call) {
    // Callable by name as now(), without arguments. It goes through set_value(), so no "change" is
    // sent.
    if (call.id != by_name || call.name != u"now" || !call.arguments.is_empty()) return false;
    call.result = set_value(v, e, tool::value(u"now"));
    return true;
}

}  // namespace html::behavior
