// What people type, read as they mean it: with the digits and signs of any language, and in its order.
#pragma once

#include "foundation/locale_format.h"
#include "foundation/value.h"

namespace tool {

// Digits and signs as ASCII has them: both ٣ and ３ are 3, and ， is a comma. Other characters are themselves.
char16_t plain_sign(char16_t);

// ---- Numbers. As values they are whole or not, and never rounded: one with more digits than a number holds is a text
// of them.

struct number_signs {
    char16_t decimal = u'.', group = u',';

    static number_signs of(const ustring& language);
};

// "1.234,50" is 1234.5 in any language, and "72,5" is 72.5; what may be both, as "1.234", its signs decide. Undefined
// for what is no number.
value read_number(wchars typed, const number_signs&);
// As markup and scripts write them: "1234.5", "1e3".
value read_plain_number(wchars);
// "72,5", with at least so many digits behind the sign.
ustring write_number(const value&, const number_signs&, int least_digits = 0);
// A number of the engine's arithmetic without what binary fractions add to it: 0.3, and not 0.30000000000000004.
double round_to_digits(double, int digits);
int fraction_digits(double);

// A text that says all of a value, also of a number with many digits.
ustring exact_text(const value&);

// ---- Dates and times

// "80" is 1980, and "26" is 2026: not more than twenty years ahead.
int full_year(int of_two_digits, int this_year);
// "24.12.2026", "12/24/26", "2026-12-24" or "2026年12月24日". The language has its say where the text leaves the order
// open. Nothing for days that don't exist.
std::optional<date_time::fields> read_date(wchars typed, locale::order, int this_year);
// "9:05", "14h30" or "9:05:30 pm", with the names of the halves of the day.
std::optional<date_time::fields> read_time(wchars typed, const ustring& morning, const ustring& afternoon);

}  // namespace tool
