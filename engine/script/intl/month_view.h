// The markup of a month: a table with a cell for each day, as calendars show it.
#pragma once

#include "foundation/locale_format.h"

#include <functional>
#include <optional>

namespace html {

struct month_view_params {
    int year = 0, month = 1;
    std::optional<tool::date_time> today;
    std::optional<int> first_day_of_week;  // 0 is Monday; by default that of the locale
    tool::locale::length weekday_length = tool::locale::length::brief, month_length = tool::locale::length::medium;
    bool shows_weekdays = false, shows_month = false, shows_year = false;
    // For each day, month and year: more class names for its cell, and markup in the place of its number.
    std::function<tool::string(int, int, int)> day_class, day_content;
};

tool::string month_view_markup(const month_view_params&, const tool::locale&);

}  // namespace html
