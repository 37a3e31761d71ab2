// The four ways in which a calendar shows a date: among the days of its month, the months of its year, the years of
// its decade, or the decades of its century.
#pragma once

#include "controls/dates/date_parts.h"
#include "foundation/locale_format.h"

namespace html::behavior {

enum class calendar_mode { days, months, years, century };

// Where a key leads.
enum class calendar_step { cells, rows, pages, big_pages, first, last };
date_parts take_step(calendar_mode, date_parts from, calendar_step, int count);

bool are_on_one_page(calendar_mode, const date_parts&, const date_parts&);
bool are_in_one_cell(calendar_mode, const date_parts&, const date_parts&);

struct calendar_page {
    calendar_mode mode;
    date_parts shown, today;
    tool::locale language;
    int first_day_of_week;  // 0 is Monday
    bool is_rtl;

    // UTF-8. The value of a cell is its first day.
    tool::string write() const;
};

}  // namespace html::behavior
