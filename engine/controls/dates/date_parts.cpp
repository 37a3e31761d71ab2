/*
 * Reckons with days as plain year, month and day, and turns them into instants and back by a
 * control's clock. date_parts knows no time zone; control_clock adds it, either as the fixed
 * offset of its element or as the user's local time. Values going to scripts pass through
 * to_value, those coming in through read_date, which tries dates, words, plain days and full
 * moments in turn.
 */
#include "controls/dates/date_parts.h"

#include "dom/element.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"

namespace html::behavior {

using tool::date_time;

namespace {

date_time make_time(const date_time::fields& f) {
    date_time t;
    t.set(f);
    return t;
}

date_parts date_of(const date_time::fields& f) { return {f.year, f.month, f.day}; }

}  // namespace

std::optional<date_parts> date_parts::parse(tool::wchars text) {
    date_parts d;
    text = text.trim();
    auto next_is = [&text](char16_t c) { return !text.is_empty() && text.pop_front() == c; };
    if (!tool::parse_int(text, d.year) || !next_is(u'-') || !tool::parse_int(text, d.month)) return {};
    // Ends after the month: "2024-05" gives day 0, which is_valid refuses. Callers that need a day
    // must check for it.
    if (text.is_empty()) return date_time::days_in_month(d.year, d.month) ? std::optional(d) : std::nullopt;
    if (!next_is(u'-') || !tool::parse_int(text, d.day) || !text.is_empty() || !d.is_valid()) return {};
    return d;
}

// A month without days, such as 0, fails too, so dates with nothing given are never valid.
bool date_parts::is_valid() const { return year > 0 && day > 0 && day <= date_time::days_in_month(year, month); }

date_parts date_parts::plus_days(int days) const {
    // The day may lie outside its month here; date_time carries it over, so 31 March and one is 1
    // April.
    return date_of(make_time({.year = year, .month = month, .day = day + days}).split());
}

date_parts date_parts::plus_months(int months) const {
    // Months count from 0 here, otherwise December would fall into the next year. December 2026
    // and one: 2026 * 12 + 11 + 1 = 24324, which is year 2027, remainder 0, January.
    const int all = year * 12 + month - 1 + months;
    const int to_year = all / 12, to_month = all % 12 + 1;
    return {to_year, to_month, std::min(day, date_time::days_in_month(to_year, to_month))};
}

tool::ustring date_parts::to_string() const {
    // Padded with zeros, so that parse can read it back: 2024-05-07.
    return tool::widen_ascii(tool::format("%04d-%02d-%02d", year, month, day).view());
}

// ---- The clock

control_clock::control_clock(const element& e) {
    static const int timezone = attr::id_of_name("timezone");
    const tool::string zone = tool::utf8::from_wchars(e.get_attribute(timezone).to_slice().trim());
    // With no attribute, or with "local", offset_ stays empty, and that means the user's own time.
    if (!zone.is_empty() && zone != "local") offset_ = date_time::parse_utc_offset(zone);
}

// Takes the instant because local time has different offsets in summer and winter; a fixed one
// ignores it.
int64_t control_clock::offset_at(date_time utc) const { return offset_ ? *offset_ : utc.local_offset(); }

date_time::fields control_clock::now() const {
    const date_time utc = date_time::now();
    return utc.to_offset(offset_at(utc)).split();
}

date_parts control_clock::today() const { return date_of(now()); }

tool::value control_clock::to_value(const date_time::fields& shown, uint32_t parts) const {
    const date_time time = make_time(shown);
    // The fields are what the clock shows, not UTC. At +2:00, 17 May 0:00 becomes 16 May 22:00
    // UTC, and from_value leads back to 17 May.
    const date_time then = offset_ ? date_time(time.ticks(), *offset_) : time.as_local();
    return tool::value::make_date(then.utc_ticks(), parts | date_time::has_zone);
}

date_time::fields control_clock::from_value(const tool::value& v) const {
    const date_time utc(v);
    return utc.to_offset(offset_at(utc)).split();
}

tool::value control_clock::to_value(const date_parts& d) const {
    return to_value({.year = d.year, .month = d.month, .day = d.day}, date_time::has_date);
}

std::optional<date_parts> control_clock::read_date(const tool::value& v) const {
    if (v.is(tool::value::kind::date)) return date_of(from_value(v));
    if (!v.is_string()) return {};
    if (v.get_chars() == u"today" || v.get_chars() == u"now") return today();
    // Must come before read_moment, which refuses texts without a time.
    if (const std::optional<date_parts> day = date_parts::parse(v.get_chars())) return day;
    const std::optional<date_time::fields> moment = read_moment(v.get_chars());
    return moment ? std::optional(date_of(*moment)) : std::nullopt;
}

std::optional<date_time::fields> control_clock::read_moment(tool::wchars text) const {
    uint32_t parts = 0;
    const date_time moment = date_time::parse(text, parts);
    if (!(parts & date_time::has_date) || !(parts & date_time::has_time)) return {};
    // Only a moment that names its zone is moved to this clock; without one its fields are taken
    // as they stand.
    return (parts & date_time::has_zone ? moment.to_offset(offset_at(moment)) : moment).split();
}

}  // namespace html::behavior
