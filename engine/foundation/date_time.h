// Points in time, the calendar behind them, and the text of date values.
#pragma once

#include "foundation/slice.h"
#include "foundation/text.h"

#include <cstdint>

namespace tool {

class value;

// Ticks of 100 nanoseconds since 1601, on the Gregorian calendar carried back before its time, as a clock shows them
// that is ahead of UTC by the offset.
class date_time {
public:
    // What a text said; date values keep it in their units.
    enum part : uint32_t { has_date = 1, has_time = 2, has_seconds = 4, has_zone = 0x10 };

    struct fields {
        int year = 0, month = 1, day = 1;
        int hour = 0, minute = 0, second = 0;
        int millisecond = 0, microsecond = 0, nanosecond = 0;
        int day_of_year = 0;  // from 0; the last two are only given, never read
        int day_of_week = 0;  // 0 is Monday
    };

    static constexpr int64_t ticks_per_ms = 10'000;
    static constexpr int64_t ticks_per_second = 1000 * ticks_per_ms;
    static constexpr int64_t ticks_per_minute = 60 * ticks_per_second;
    static constexpr int64_t ticks_per_day = 1440 * ticks_per_minute;
    static constexpr int64_t ticks_at_1970 = 134'774 * ticks_per_day;

    constexpr date_time() = default;
    constexpr explicit date_time(int64_t ticks, int64_t offset = 0) : ticks_(ticks), offset_(offset) {}
    // The epoch when the value is no date.
    explicit date_time(const value&);
    static date_time now();  // in UTC
    static constexpr date_time from_unix_ms(int64_t ms) { return date_time(ms * ticks_per_ms + ticks_at_1970); }

    static bool is_leap_year(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }
    static int days_in_month(int year, int month);  // 0 when there is no such month

    int64_t ticks() const { return ticks_; }
    int64_t offset() const { return offset_; }
    int64_t utc_ticks() const { return ticks_ - offset_; }
    int64_t unix_ms() const;
    // The local offset that was valid at this time. A time without a date, as "13:45", takes today's.
    int64_t local_offset() const;
    // The same instant on another clock.
    date_time to_offset(int64_t offset) const { return date_time(utc_ticks() + offset, offset); }
    date_time to_utc() const { return to_offset(0); }
    date_time to_local() const { return to_offset(local_offset()); }
    // When the local clock shows what this one does now.
    date_time as_local() const;

    fields split() const;
    // Fields beyond their range carry: 32 January is 1 February. False, with nothing changed, when the year is too far.
    bool set(const fields&);
    // The month counts through the years: 0 is the December before, 13 the January after.
    void set_month(int);

    // Trimmed and read whole; gives the epoch, and parts 0, when the text is no date or time.
    static date_time parse(wchars text, uint32_t& parts);
    ustring to_string(uint32_t parts) const;
    // "local", "utc" or "+2:00", in ticks; 0 for anything else.
    static int64_t parse_utc_offset(chars text);

    friend constexpr bool operator==(date_time, date_time) = default;

private:
    int64_t ticks_ = 0;
    int64_t offset_ = 0;
};

// By how many minutes the local clock is ahead of UTC when it shows this time, in milliseconds since 1970. What it
// shows twice, as it is set back, is the first of both; what it leaves out, as it is set forward, counts on from
// before.
int offset_of_clock(int64_t shown_ms);

}  // namespace tool
