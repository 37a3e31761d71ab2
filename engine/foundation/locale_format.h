// Dates, numbers and names as people of a language and country write them.
#pragma once

#include "foundation/date_time.h"
#include "foundation/text.h"

#include <optional>

namespace tool {

// Patterns and texts are in Latin digits and on the Gregorian calendar, with plain spaces, since controls parse them
// again. Immutable; for any thread.
class locale {
public:
    enum class length { full, medium, brief };
    enum class clock { of_24_hours, of_12_hours, of_12_hours_marker_first };
    enum class order { month_day_year, day_month_year, year_month_day };
    enum class unit { year, month, day, hour, minute, second, half_of_day };
    enum class sensitivity { base, accent, letter_case, variant, exact };

    // As "en-US"; an empty or unknown one means the user's.
    explicit locale(const ustring& name);
    const ustring& name() const { return name_; }

    ustring month_name(int month, length) const;  // from 1 on; medium and brief are the same
    ustring day_name(int day, length) const;      // 0 is Monday
    ustring day_letter(int day) const;            // the shortest that tells it from others in a calendar
    int first_day_of_week() const;
    ustring half_of_day_name(bool second) const;  // "AM" and "PM"
    ustring unit_name(unit) const;

    // y, M, d, with dddd for the day's name; medium is brief.
    ustring date_pattern(length) const;
    // h or H, m, s, and "a" for the marker of the day's half.
    ustring time_pattern(length) const;
    clock hour_cycle() const;
    order date_order() const;
    ustring date_separator() const;
    ustring time_separator() const;
    // In local time.
    ustring format_date(const date_time&, length) const;
    ustring format_time(const date_time&, length) const;  // without seconds when brief

    // For a text like "-1234.5"; any other comes back as it is. What is written beyond the usual digits of the fraction
    // are no zeros.
    ustring format_number(const ustring&, std::optional<int> most_digits = {}) const;
    // A code as "EUR"; by default the country's.
    ustring format_currency(const ustring&, const ustring& code = {}, std::optional<int> most_digits = {}) const;
    // "#,##0.00", and for money with "¤" in the place of the symbol and the negative form after ";".
    ustring number_pattern() const;
    ustring currency_pattern() const;
    ustring group_separator(bool of_money = false) const;
    ustring decimal_separator(bool of_money = false) const;
    int fraction_digits(bool of_money = false) const;
    ustring currency_symbol() const;
    ustring currency_code() const;

    // −1, 0 or 1.
    int compare(sensitivity, wchars a, wchars b) const;

private:
    ustring name_;
};

}  // namespace tool
