#include "controls/dates/time_input.h"

#include "controls/shared/control_codes.h"
#include "foundation/text_convert.h"
#include "view/input/key_codes.h"
#include "view/view.h"

#include <vector>

namespace html::behavior {

namespace {

constexpr int minute = 60, hour = 60 * minute, half_day = 12 * hour, day = 2 * half_day;

bool has_seconds(const element& e) {
    static const int no_seconds = attr::id_of_name("no-seconds");
    return !e.has_attribute(no_seconds);
}

// "13:45" or "13:45:30".
std::optional<int> parse_time(tool::wchars text) {
    int parts[3] = {}, count = 0;
    for (text = text.trim(); count < 3 && tool::parse_int(text, parts[count]); ++count) {
        if (!text.is_empty() && text.pop_front() != u':') return {};
    }
    const bool is_time = count >= 2 && text.is_empty() && parts[0] >= 0 && parts[0] < 24 && parts[1] >= 0 &&
                         parts[1] < 60 && parts[2] >= 0 && parts[2] < 60;
    return is_time ? std::optional(parts[0] * hour + parts[1] * minute + parts[2]) : std::nullopt;
}

int second_of_day(const tool::date_time::fields& f) { return f.hour * hour + f.minute * minute + f.second; }

}  // namespace

// ---- Its parts

void time_ctl::read_language(const element& e) {
    const tool::locale language(e.lang());
    cycle_ = language.hour_cycle();
    for (const bool is_second : {false, true}) halves_[is_second] = language.half_of_day_name(is_second);
}

tool::value time_ctl::make_mask(const element& e) const {
    const bool is_short = cycle_ != tool::locale::clock::of_24_hours;
    const tool::value halves[] = {halves_[0], halves_[1]};
    tool::value half;
    half.set_item(u"type", u"enum");
    half.set_item(u"class", u"ampm");
    half.set_item(u"items", tool::value::make_array(halves));
    std::vector<tool::value> parts = {
        is_short ? make_group(u"hour", 2, 1, 12, false) : make_group(u"hour", 2, 0, 23, false), u":",
        make_group(u"minute", 2, 0, 59, true)};
    if (has_seconds(e)) parts.insert(parts.end(), {u":", make_group(u"second", 2, 0, 59, true)});
    if (cycle_ == tool::locale::clock::of_12_hours) parts.insert(parts.end(), {u" ", half});
    if (cycle_ == tool::locale::clock::of_12_hours_marker_first) parts.insert(parts.begin(), {half, u" "});
    return tool::value::make_array({parts.data(), parts.size()});
}

void time_ctl::make_buttons(view& v, element& e) {
    for (const char16_t* name : {u"plus", u"minus"}) {
        if (!find_child(e, tag::button, name)) add_part(v, e, tag::button, name);
    }
}

// ---- The time and its groups

tool::value time_ctl::write_groups(const element& e, int time) const {
    const bool is_short = cycle_ != tool::locale::clock::of_24_hours;
    const int hours = time / hour;
    std::vector<tool::value> groups = {is_short ? (hours + 11) % 12 + 1 : hours, time / minute % 60};
    if (has_seconds(e)) groups.push_back(time % minute);
    const tool::value half = halves_[time >= half_day];
    if (is_short) groups.insert(cycle_ == tool::locale::clock::of_12_hours ? groups.end() : groups.begin(), half);
    return tool::value::make_array({groups.data(), groups.size()});
}

std::optional<int> time_ctl::read_groups(const element& e, const tool::value& groups) const {
    const bool is_short = cycle_ != tool::locale::clock::of_24_hours, with_seconds = has_seconds(e);
    const int count = 2 + with_seconds, first = cycle_ == tool::locale::clock::of_12_hours_marker_first;
    if (!groups.is_array() || groups.size() != count + is_short) return {};
    int numbers[3] = {};
    for (int i = 0; i < count; ++i) {
        const tool::value group = groups.get_element(first + i);
        if (!group.is_number()) return {};
        numbers[i] = group.get_int();
    }
    int hours = numbers[0];
    if (is_short) {
        const tool::value half = groups.get_element(first ? 0 : count);
        if (!half.is_string()) return {};
        hours = hours % 12 + (half.to_string() == halves_[1] ? 12 : 0);
    }
    if (hours > 23 || numbers[1] > 59 || numbers[2] > 59) return {};
    return hours * hour + numbers[1] * minute + numbers[2];
}

void time_ctl::show(view& v, element& e) { set_groups(v, time_ ? write_groups(e, *time_) : tool::value()); }

bool time_ctl::read(view& v, element& e) {
    time_ = read_groups(e, get_groups(v));
    return std::exchange(told_, time_) != time_;
}

bool time_ctl::get_value(view&, element& e, tool::value& value) {
    value = {};
    if (!time_) return true;
    tool::date_time::fields f = clock_.now();
    f.hour = *time_ / hour, f.minute = *time_ / minute % 60, f.second = *time_ % minute;
    f.millisecond = f.microsecond = f.nanosecond = 0;
    using part = tool::date_time::part;
    value = clock_.to_value(f, unsigned(part::has_time) | (has_seconds(e) ? unsigned(part::has_seconds) : 0));
    return true;
}

bool time_ctl::set_value(view& v, element& e, const tool::value& value) {
    clock_ = control_clock(e);
    if (value.is(tool::value::kind::date))
        time_ = second_of_day(clock_.from_value(value));
    else if (value.is_string() && value.get_chars() == u"now")
        time_ = second_of_day(clock_.now());
    else
        time_ = value.is_string() ? parse_time(value.get_chars()) : std::nullopt;
    told_ = time_;
    show(v, e);
    return true;
}

bool time_ctl::is_empty(element&, bool& is_empty) {
    is_empty = !time_;
    return true;
}

// Minutes and seconds carry on; the halves of the day are the caption's business.
bool time_ctl::step(const element& e, int group, int steps, tool::value& groups) {
    const int number = group - (cycle_ == tool::locale::clock::of_12_hours_marker_first);
    const int units[] = {hour, minute, 1}, counts[] = {24, 60, 60};
    const std::optional<int> now = read_groups(e, groups);
    if (number < 0 || number >= 2 + has_seconds(e) || !now) return false;
    const int unit = units[number], shown = *now / unit % counts[number];
    const int by = steps == 2 ? counts[number] - 1 - shown : steps == -2 ? -shown : steps;
    groups = write_groups(e, (*now + by * unit + day) % day);
    return true;
}

// ---- What the user does

bool time_ctl::handle_focus(view& v, element& e, event_focus& f) {
    grouped_field::handle_focus(v, e, f);
    static const int default_group = attr::id_of_name("default-group");
    const tool::ustring& wanted = e.get_attribute(default_group);
    if (f.target != &e || f.is_sinking() || f.code() != focus_code::got || f.cause == focus_cause::mouse) return false;
    if (!wanted.is_empty()) select_group(v, wanted);
    return false;
}

bool time_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (what.code() != behavior_code::press || what.is_sinking() || !what.target || what.target->parent() != &e)
        return grouped_field::handle_behavior_event(v, e, what);
    if (e.is_disabled() || e.is_read_only()) return false;
    const bool is_plus = what.target->has_class(u"plus");
    if (!is_plus && !what.target->has_class(u"minus")) return false;
    v.set_focus(&e);
    press_in_caption(v, is_plus ? key::up : key::down);
    return true;
}

bool time_ctl::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != by_name || call.name != u"now" || !call.arguments.is_empty()) return false;
    call.result = set_value(v, e, tool::value(u"now"));
    return true;
}

}  // namespace html::behavior
