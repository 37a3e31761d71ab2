// Days on a calendar, and the clock by which a control tells them.
#pragma once

#include "foundation/date_time.h"
#include "foundation/value.h"

#include <optional>

namespace html {
class element;
}

namespace html::behavior {

// 0 where nothing is given.
struct date_parts {
    int year = 0, month = 0, day = 0;

    // "2024-05-17"; with "2024-05" the day stays open. Nothing for other texts, and for days that don't exist.
    static std::optional<date_parts> parse(tool::wchars);
    bool is_valid() const;
    date_parts plus_days(int) const;
    date_parts plus_months(int) const;  // not beyond the month's end: 31 January and one is 29 February
    tool::ustring to_string() const;

    friend auto operator<=>(const date_parts&, const date_parts&) = default;
};

// That of the element's "timezone", such as "+2:00" or "utc"; without it, the user's own, with what is summer time on
// that day.
class control_clock {
public:
    control_clock() = default;
    explicit control_clock(const element&);

    tool::date_time::fields now() const;
    date_parts today() const;
    // Dates reach scripts as the instant when they begin.
    tool::value to_value(const tool::date_time::fields&, uint32_t parts) const;
    tool::date_time::fields from_value(const tool::value&) const;
    tool::value to_value(const date_parts&) const;
    // Also of a text, and of "today". Nothing for anything else.
    std::optional<date_parts> read_date(const tool::value&) const;
    // "2024-05-17T12:00:00.000Z", as JSON has dates.
    std::optional<tool::date_time::fields> read_moment(tool::wchars) const;

private:
    int64_t offset_at(tool::date_time) const;

    std::optional<int64_t> offset_;
};

}  // namespace html::behavior
