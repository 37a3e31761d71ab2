/*
 * Converts between ticks of 100 nanoseconds, counted from the start of 1601, calendar fields and
 * text. Parsing runs a small reader over the text, whose fields set() turns into ticks; split()
 * goes the other way and serves to_string() and set_month(). Offsets of local time come from the
 * platform, which is asked by UTC, so a time read off a local clock needs a search of its own.
 */
#include "foundation/date_time.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/value.h"
#include "platform/system_services.h"

#include <chrono>

namespace tool {

namespace {

constexpr int max_year = 29000;

// A text such as "13:45" has no date: its ticks lie on the day before the year 0, or next to it with an offset.
constexpr int64_t first_dated_tick = -584'753 * date_time::ticks_per_day;

// Rounds down also below 0, where "/" rounds towards 0: -1 by 7 is -1, not 0. The divisor must be
// positive.
constexpr int64_t floor_div(int64_t a, int64_t b) { return a / b - (a % b < 0); }

constexpr int64_t days_from_1601(std::chrono::year_month_day date) {
    using namespace std::chrono;
    return (sys_days(date) - sys_days(year(1601) / 1 / 1)).count();
}

// The grammar of dates, front to back; every step answers whether the text may go on.
class reader {
public:
    explicit reader(chars text) : rest_(text) {}

    // Sets its results only on success. The offset is taken off, so "13:45+01:00" gives the ticks
    // of 12:45.
    bool read(int64_t& ticks, uint32_t& parts) {
        date_time moment;
        if (!date_and_time() || !moment.set(fields_)) return false;
        ticks = moment.ticks() - offset_minutes_ * date_time::ticks_per_minute;
        parts = parts_;
        return true;
    }

private:
    bool at(std::string_view any) const { return !rest_.is_empty() && any.find(rest_[0]) != any.npos; }
    bool take(std::string_view any) { return at(any) && (rest_.pop_front(), true); }
    bool number(int& out) { return parse_decimal(rest_, out); }

    bool date_and_time() {
        int first;
        if (!number(first)) return false;
        // Only the sign after the first number tells whether that was an hour or a year.
        if (at(":")) {
            // set() takes month 0 as January, and day 0 is the day before its first.
            fields_.month = fields_.day = 0;
            fields_.hour = first;
            return time();
        }
        fields_.year = first;
        if (!take("-") || !number(fields_.month) || !take("-") || !number(fields_.day)) return false;
        parts_ |= date_time::has_date;
        // After "T" or a space a time must follow; without them only a zone may.
        return take("Tt ") ? number(fields_.hour) && time() : zone();
    }

    bool time() {
        if (!take(":") || !number(fields_.minute)) return false;
        parts_ |= date_time::has_time;
        if (!take(":")) return zone();
        if (!number(fields_.second)) return false;
        parts_ |= date_time::has_seconds;
        if (take(".")) {
            // The unit goes 100, 10, 1 and then 0, so further digits are read but add nothing:
            // ".1234" is 123 ms.
            for (int unit = 100; at("0123456789"); unit /= 10) fields_.millisecond += (rest_.pop_front() - '0') * unit;
        }
        return zone();
    }

    bool zone() {
        if (rest_.is_empty()) return true;
        if (!at("Zz+-")) return false;
        parts_ |= date_time::has_zone;
        char sign = rest_.pop_front();
        if (sign != '+' && sign != '-') return true;
        int hours, minutes = 0;
        if (!number(hours) || (take(":") && !number(minutes)) || !rest_.is_empty()) return false;
        // The sign holds for hours and minutes together: "-05:30" is -330.
        offset_minutes_ = (int64_t(hours) * 60 + minutes) * (sign == '-' ? -1 : 1);
        return offset_minutes_ > -10'000 && offset_minutes_ < 10'000;
    }

    chars rest_;
    date_time::fields fields_;
    uint32_t parts_ = 0;
    int64_t offset_minutes_ = 0;
};

}  // namespace

// A value of another kind gives tick 0, the start of 1601.
date_time::date_time(const value& v) : ticks_(v.is(value::kind::date) ? v.get_int64() : 0) {}

date_time date_time::now() { return from_unix_ms(platform::system().unix_time_ms()); }

int date_time::days_in_month(int year, int month) {
    constexpr int days[] = {0, 31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (month < 1 || month > 12) return 0;
    return month == 2 && is_leap_year(year) ? 29 : days[month];
}

int64_t date_time::unix_ms() const { return floor_div(utc_ticks() - ticks_at_1970, ticks_per_ms); }

int64_t date_time::local_offset() const {
    // A time without a date has no day to ask about, so it gets the offset that holds now.
    int64_t when = ticks_ < first_dated_tick ? platform::system().unix_time_ms() : unix_ms();
    return platform::system().utc_offset_minutes(when) * ticks_per_minute;
}

date_time date_time::as_local() const {
    if (ticks_ < first_dated_tick) return date_time(ticks_, local_offset());
    // The ticks are what a local clock shows, not UTC, so the platform can't be asked with them
    // directly.
    return date_time(ticks_, offset_of_clock(floor_div(ticks_ - ticks_at_1970, ticks_per_ms)) * ticks_per_minute);
}

int offset_of_clock(int64_t shown_ms) {
    constexpr int64_t day = 24 * 60 * 60'000;
    const auto offset_at = [](int64_t ms) { return platform::system().utc_offset_minutes(ms); };
    // No clock is set twice in these days.
    const int before = offset_at(shown_ms - day), after = offset_at(shown_ms + day);
    // An offset fits if it also holds at the UTC time it leads to. When clocks go back from +2 to
    // +1, 02:30 is shown twice; the earlier offset is tried first and gives the first of the two.
    if (before == after || offset_at(shown_ms - before * 60'000) == before) return before;
    // When clocks go forward, the skipped times fit neither offset and get the earlier one.
    return offset_at(shown_ms - after * 60'000) == after ? after : before;
}

date_time::fields date_time::split() const {
    using namespace std::chrono;
    // Rounded down, so that `left` is never negative: tick -1 is the last one of day -1.
    int64_t day = floor_div(ticks_, ticks_per_day), left = ticks_ - day * ticks_per_day;
    year_month_day date(sys_days(year(1601) / 1 / 1) + days(day));

    fields f;
    f.year = int(date.year()), f.month = int(unsigned(date.month())), f.day = int(unsigned(date.day()));
    // Counts from 0, as does the day of the week, where 0 is Monday.
    f.day_of_year = int(day - days_from_1601(date.year() / 1 / 1));
    f.day_of_week = int(day - floor_div(day, 7) * 7);  // 1601 began on a Monday
    f.hour = int(left / (60 * ticks_per_minute));
    f.minute = int(left / ticks_per_minute % 60);
    f.second = int(left / ticks_per_second % 60);
    f.millisecond = int(left / ticks_per_ms % 1000);
    f.microsecond = int(left / 10 % 1000);
    f.nanosecond = int(left % 10 * 100);
    return f;
}

bool date_time::set(const fields& f) {
    using namespace std::chrono;
    // Also keeps the year within what std::chrono::year can hold.
    if (f.year < -max_year || f.year > max_year) return false;
    auto first = year(f.year) / month(unsigned(std::clamp(f.month, 1, 12))) / 1;
    // Only the month is clamped. Days, hours, minutes and seconds beyond their range carry over:
    // 30 February 2023 becomes 2 March.
    int64_t seconds = (((days_from_1601(first) + f.day - 1) * 24 + f.hour) * 60 + f.minute) * 60 + f.second;
    // Ticks in 64 bits reach some 29,200 years to either side of 1601, so a year near -29000
    // passes the first test but not this one. The margin of about 34 days leaves room for the
    // parts of a second.
    if (std::abs(seconds) > INT64_MAX / ticks_per_second - 3'000'000) return false;
    // Nanoseconds are rounded to the nearest tick: 249 gives 2, 250 gives 3.
    ticks_ = seconds * ticks_per_second + f.millisecond * ticks_per_ms + f.microsecond * int64_t(10) +
             (f.nanosecond + int64_t(50)) / 100;
    return true;
}

// Takes any number: 13 is January of the next year, 0 December of the year before. The day stays,
// so 31 January moved to month 2 lands in March.
void date_time::set_month(int month) {
    fields f = split();
    f.year += int(floor_div(month - 1, 12));
    f.month = int(month - 1 - floor_div(month - 1, 12) * 12) + 1;
    set(f);
}

date_time date_time::parse(wchars text, uint32_t& parts) {
    // Stays 0 when the text can't be read, which tells a failure from a date at tick 0.
    parts = 0;
    char ascii[64];
    text = text.trim();
    if (text.is_empty() || !uchar::is_digit(text[0]) || text.length() > sizeof ascii) return {};
    // No step of the reader takes "?", so other characters can't pass for digits or signs.
    for (size_t i = 0; i < text.length(); ++i) ascii[i] = text[i] < 128 ? char(text[i]) : '?';
    int64_t ticks = 0;
    reader({ascii, text.length()}).read(ticks, parts);
    return date_time(ticks);
}

ustring date_time::to_string(uint32_t parts) const {
    date_time shown = parts & has_zone ? to_local() : *this;
    fields f = shown.split();
    string text;
    bool time = parts & has_time, seconds = time && parts & has_seconds;
    // Without a time the date is written even if nobody asked for it, so the text is never empty.
    if (!time || parts & has_date) text += format("%04d-%02d-%02d", f.year, f.month, f.day).to_slice();
    if (time && parts & has_date) text += 'T';
    if (time) text += format("%02d:%02d", f.hour, f.minute).to_slice();
    if (seconds) text += format(":%02d", f.second).to_slice();
    if (parts & has_zone) {
        // The sign is written apart from the size: -330 minutes become "-05:30".
        int64_t minutes = shown.offset() / ticks_per_minute, size = std::abs(minutes);
        text += format("%c%02d:%02d", minutes < 0 ? '-' : '+', size / 60, size % 60).to_slice();
    }
    return widen_ascii(text.view());
}

int64_t date_time::parse_utc_offset(chars text) {
    if (text == "local") return now().local_offset();
    bool west = text.starts_with("-");
    // The sign goes first, so that it holds for the minutes too. Without one the offset is to the
    // east.
    if (west || text.starts_with("+")) text.pop_front();
    int hours, minutes;
    // What can't be read counts as no offset.
    if (!parse_decimal(text, hours) || text.pop_front() != ':' || !parse_decimal(text, minutes) || !text.is_empty())
        return 0;
    return (int64_t(hours) * 60 + minutes) * (west ? -ticks_per_minute : ticks_per_minute);
}

}  // namespace tool
