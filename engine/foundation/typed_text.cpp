/*
 * Turns numbers, dates and times as people type them into values, and numbers back into text. The
 * readers first have plain_signs bring digits and signs of other scripts to ASCII. Numbers are
 * then split at their separators and end in number_of, while dates and times are cut into runs of
 * digits by find_numbers and tried against the order or the words of the language. What can't be
 * read comes back as an undefined value or an empty optional. number_signs::of keeps the signs of
 * the last language for each thread.
 */
#include "foundation/typed_text.h"

#include "foundation/text_convert.h"
#include "foundation/unicode_case.h"

#include <charconv>
#include <cmath>

namespace tool {

namespace {

// Where the ten digits of a script begin.
constexpr char16_t zeros[] = {0x0660, 0x06F0, 0x07C0, 0x0966, 0x09E6, 0x0A66, 0x0AE6, 0x0B66, 0x0BE6, 0x0C66,
                              0x0CE6, 0x0D66, 0x0E50, 0x0ED0, 0x0F20, 0x1040, 0x17E0, 0x1810, 0xFF10};

constexpr struct {
    char16_t typed, plain;
} signs[] = {
    {u'٫', u'.'}, {u'٬', u','}, {u'،', u','},      {u'。', u'.'},     {u'、', u','},     {u'ー', u'-'},
    {u'−', u'-'}, {u'‐', u'-'}, {u'\u3000', u' '}, {u'\u00A0', u' '}, {u'\u202F', u' '}, {u'’', u'\''},
};

// These are invisible, and left in the text they would part the digits of a number.
bool is_mark_of_direction(char16_t c) { return c == 0x200E || c == 0x200F || c == 0x061C; }

std::u16string plain_signs(wchars typed) {
    std::u16string plain;
    for (char16_t c : typed.trim()) {
        if (!is_mark_of_direction(c)) plain += plain_sign(c);
    }
    return plain;
}

// ---- Numbers

// Without zeros that say nothing: "-7.5" of "-007.50".
ustring shortest_digits(wchars plain) {
    const bool is_negative = plain.starts_with(u"-");
    if (is_negative) plain = plain.skip(1);
    wchars whole = plain, fraction;
    plain.split_at(u'.', whole, fraction);
    while (whole.length() > 1 && whole.front() == u'0') whole = whole.skip(1);
    while (!fraction.is_empty() && fraction.back() == u'0')
        fraction = fraction.sub_range(0, int(fraction.length()) - 1);
    ustring text = whole.is_empty() ? ustring(u"0") : ustring(whole);
    if (!fraction.is_empty()) text = text + u"." + ustring(fraction);
    return is_negative && text != u"0" ? u"-" + text : text;
}

ustring digits_of(double n) {
    // Enough for any finite double without an exponent: the largest has 309 digits, and the
    // smallest need fewer than 330 characters.
    char digits[400];
    const auto end = std::to_chars(digits, std::end(digits), n, std::chars_format::fixed);
    return end.ec == std::errc() ? widen_ascii({digits, end.ptr}) : ustring();
}

// Gives an integer where one fits, else a double, but only if writing that double yields the same
// digits. Otherwise the digits stay a text, so that none is lost: 9007199254740993 would come back
// from a double as 9007199254740992.
value number_of(const ustring& plain) {
    const ustring digits = shortest_digits(plain);
    wchars rest = digits;
    double n = 0;
    if (!parse_double(rest, n) || !rest.is_empty()) return {};
    if (std::abs(n) <= INT_MAX && n == int(n)) return int(n);
    return digits_of(n) == digits ? value(n) : value(digits);
}

// Thousands, or two digits at a time as in India; the last three stand together.
bool are_groups(wchars whole, char16_t sign) {
    // "12,34,567" passes as 12, 34 and 567; "1,23" fails, since its last group has two digits.
    const wchars first = whole.chop(sign);
    if (first.is_empty() || first.length() > 3) return false;
    while (!whole.is_empty()) {
        const bool is_last = !whole.contains(sign);
        const size_t length = whole.chop(sign).length();
        if (length != 3 && (is_last || length != 2)) return false;
        if (is_last) return true;
    }
    return false;
}

// ---- Dates and times

struct number_run {
    // `behind` is the first sign after the number and stays 0 when the text ends with it; `digits`
    // keeps what the number forgets, such as the leading zero of 05.
    int number = 0, digits = 0;
    char16_t behind = 0;
};

// The numbers in a text that has nothing else but signs between them, and letters that one of the tests knows.
template <class IsKnown>
std::optional<array<number_run>> find_numbers(const std::u16string& text, IsKnown&& is_known) {
    array<number_run> all;
    for (size_t i = 0; i < text.size(); ++i) {
        if (!uchar::is_digit(text[i])) {
            if (uchar::is_letter_or_digit(text[i]) && !is_known(text[i])) return {};
            if (!all.is_empty() && !all.back().behind) all.back().behind = text[i];
            continue;
        }
        if (all.is_empty() || all.back().behind) all.push({});
        number_run& run = all.back();
        // Eight digits are enough for a whole date and keep the number well within an int.
        if (++run.digits > 8) return {};
        run.number = run.number * 10 + (text[i] - u'0');
    }
    return all;
}

bool is_day(const date_time::fields& f) {
    return f.year > 0 && f.day > 0 && f.day <= date_time::days_in_month(f.year, f.month);
}

}  // namespace

char16_t plain_sign(char16_t c) {
    if (c < 0x80) return c;
    for (char16_t zero : zeros) {
        if (c >= zero && c <= zero + 9) return char16_t(u'0' + (c - zero));
    }
    if (c > 0xFF00 && c < 0xFF5F) return char16_t(c - 0xFEE0);  // the wide forms of ASCII
    for (auto [typed, plain] : signs) {
        if (typed == c) return plain;
    }
    return c;
}

number_signs number_signs::of(const ustring& language) {
    static thread_local struct {
        ustring language;
        std::optional<number_signs> signs;
    } last;  // opening a format takes much longer than using it
    if (last.signs && last.language == language) return *last.signs;
    const locale l(language);
    const ustring decimal = l.decimal_separator(), group = l.group_separator();
    // Where the locale has no sign, a point and a space stand in; of longer ones only the first
    // character counts.
    last = {language, number_signs{decimal.is_empty() ? u'.' : decimal[0], group.is_empty() ? u' ' : group[0]}};
    return *last.signs;
}

value read_number(wchars typed, const number_signs& signs) {
    constexpr std::u16string_view around = u" €$£¥￥₹円元";  // sums
    std::u16string text = plain_signs(typed);
    text.erase(0, std::min(text.find_first_not_of(around), text.size()));
    text.erase(text.find_last_not_of(around) + 1);
    const bool is_negative = text.starts_with(u'-');
    if (is_negative || text.starts_with(u'+')) text.erase(0, 1);
    // The last point or comma is at first taken for the decimal sign; the tests below may make it
    // a group sign instead.
    const size_t point = text.find_last_of(u".,");
    const char16_t sign = point == text.npos ? u'\0' : text[point];
    bool has_fraction = sign;
    if (sign && text.find(sign) != point) {
        has_fraction = false;  // several of one kind part thousands
    } else if (sign && sign == signs.group && text.find_first_of(u" ',.") == point) {
        // A lone group sign can mean either. With a comma for groups "1,234" is 1234, but "1,23",
        // "0,123" and "1234,567" have a fraction, as their digits can't be such groups.
        const bool may_be_group = point > 0 && point <= 3 && text[0] != u'0' && text.size() - point == 4;
        has_fraction = !may_be_group;
    }
    const std::u16string fraction = has_fraction ? text.substr(point + 1) : std::u16string();
    std::u16string whole = has_fraction ? text.substr(0, point) : text;
    // Any sign left in the whole part must part groups, and all must be alike: "1.234,56" leaves
    // "1.234" here, which becomes "1234".
    if (const size_t first = whole.find_first_of(u" ',."); first != whole.npos) {
        const char16_t group = whole[first];
        if (!are_groups(whole, group)) return {};
        std::erase(whole, group);
    }
    auto are_digits = [](const std::u16string& s) { return std::all_of(s.begin(), s.end(), uchar::is_digit); };
    if (whole.empty() && fraction.empty()) return {};
    if (!are_digits(whole) || !are_digits(fraction)) return {};
    return number_of((is_negative ? u"-" : u"") + whole + u"." + fraction);
}

value read_plain_number(wchars text) {
    text = text.trim();
    const value as_typed = read_number(text, {u'.', u'\0'});
    // What read_number refuses, such as "1e5", and texts with a comma or a space are left to
    // parse_double, which has to use up the whole text.
    if (as_typed.is_defined() && !text.contains(u',') && !text.contains(u' ')) return as_typed;
    double n = 0;
    wchars rest = text;
    if (!parse_double(rest, n) || !rest.is_empty() || !std::isfinite(n)) return {};
    return std::abs(n) <= INT_MAX && n == int(n) ? value(int(n)) : value(n);
}

ustring exact_text(const value& v) {
    const bool is_finite = v.is(value::kind::real) && std::isfinite(v.get_double());
    return is_finite ? digits_of(v.get_double()) : v.to_string();
}

ustring write_number(const value& number, const number_signs& signs, int least_digits) {
    std::u16string text(exact_text(number).view());
    size_t point = text.find(u'.');
    if (point == text.npos && least_digits > 0) point = text.size(), text += u'.';
    if (point == text.npos) return text;
    // Pads but never rounds: with two least digits 7 becomes "7." and then "7.00", while 1.234
    // keeps all three.
    const size_t wanted = point + 1 + size_t(std::max(least_digits, 0));
    if (text.size() < wanted) text.append(wanted - text.size(), u'0');
    text[point] = signs.decimal;
    return text;
}

int fraction_digits(double n) {
    const ustring text = digits_of(n);
    const int point = text.to_slice().index_of(u'.');
    // "0.25" has four characters and its point at 1, which makes 4 - 1 - 1 = 2 digits.
    return point < 0 ? 0 : text.length() - point - 1;
}

double round_to_digits(double n, int digits) {
    char text[400];
    // Rounds the exact binary value, so 2.675, which is stored slightly below that, gives 2.67 for
    // two digits. The limit of 20 digits keeps the longest text within the buffer.
    const auto end = std::to_chars(text, std::end(text), n, std::chars_format::fixed, std::clamp(digits, 0, 20));
    chars rest(text, size_t(end.ptr - text));
    double rounded = n;
    return end.ec == std::errc() && parse_double(rest, rounded) ? rounded : n;
}

int full_year(int short_year, int this_year) {
    constexpr int years_ahead = 20;
    const int latest = this_year + years_ahead;
    // Gives the one year with these last digits among the hundred that end at `latest`. In 2024
    // that is 2044: 44 gives 2044, and 45 gives 2044 - 99 = 1945.
    return latest - (latest - short_year) % 100;
}

std::optional<date_time::fields> read_date(wchars typed, locale::order order, int this_year) {
    auto numbers = find_numbers(plain_signs(typed), [](char16_t c) { return wchars(u"年月日").contains(c); });
    if (!numbers) return {};
    if (numbers->size() == 1) {  // 20261224, or 241226 as the language has it
        const auto [number, digits, behind] = numbers->front();
        if (digits != 8 && digits != 6) return {};
        const bool is_year_first = order == locale::order::year_month_day;
        // Where the year comes last, 24122026 is divided by 10,000 into 2412 and 2026, and 2412 by
        // 100 into 24 and 12.
        const int year_digits = digits - 4, last = year_digits == 4 ? 10'000 : 100;
        if (is_year_first)
            *numbers = {{number / 10'000, year_digits}, {number / 100 % 100, 2}, {number % 100, 2}};
        else
            *numbers = {{number / last / 100, 2}, {number / last % 100, 2}, {number % last, year_digits}};
    }
    if (numbers->size() != 3) return {};
    const number_run a = (*numbers)[0], b = (*numbers)[1], c = (*numbers)[2];
    auto make = [&](const number_run& year, const number_run& month, const number_run& day) {
        const int full = year.digits <= 2 ? full_year(year.number, this_year) : year.number;
        return date_time::fields{.year = full, .month = month.number, .day = day.number};
    };
    // More than two digits mark the year at either end; the order of the language decides only
    // when both ends are short.
    const bool is_year_first = a.digits > 2 || (c.digits <= 2 && order == locale::order::year_month_day);
    if (is_year_first) return is_day(make(a, b, c)) ? std::optional(make(a, b, c)) : std::nullopt;
    const bool is_month_first = order == locale::order::month_day_year;
    // The other order is tried only when is_day refuses the usual one, so 3/4/2026 follows the
    // language.
    const date_time::fields usual = is_month_first ? make(c, a, b) : make(c, b, a);
    const date_time::fields other = is_month_first ? make(c, b, a) : make(c, a, b);
    return is_day(usual) ? std::optional(usual) : is_day(other) ? std::optional(other) : std::nullopt;
}

std::optional<date_time::fields> read_time(wchars typed, const ustring& morning, const ustring& afternoon) {
    std::u16string text = plain_signs(typed);
    std::transform(text.begin(), text.end(), text.begin(), [](char16_t c) { return char16_t(uchar::to_lower(c)); });
    // Cuts the word out as well as finding it, because find_numbers refuses letters that it
    // doesn't know.
    auto take = [&](const ustring& name) {
        std::u16string lower(name.view());
        std::transform(lower.begin(), lower.end(), lower.begin(),
                       [](char16_t c) { return char16_t(uchar::to_lower(c)); });
        const size_t at = lower.empty() ? text.npos : text.find(lower);
        if (at != text.npos) text.erase(at, lower.size());
        return at != text.npos;
    };
    const bool is_late = take(afternoon) || take(u"pm") || take(u"p.m."),
               is_early = take(morning) || take(u"am") || take(u"a.m.");
    const auto numbers = find_numbers(text, [](char16_t c) { return wchars(u"h時分秒").contains(c); });
    if (!numbers || numbers->is_empty() || numbers->size() > 3) return {};
    date_time::fields f;
    f.hour = (*numbers)[0].number;
    f.minute = numbers->size() > 1 ? (*numbers)[1].number : 0;
    f.second = numbers->size() > 2 ? (*numbers)[2].number : 0;
    // A number all alone needs three or four digits: "0905" is 905, so the hour is 905 / 100 = 9
    // and the minute 905 % 100 = 5. A sign or word behind it, as in "9h" or "9 pm", makes it an
    // hour.
    if (numbers->size() == 1 && !is_late && !is_early && !(*numbers)[0].behind) {  // 0905
        if ((*numbers)[0].digits < 3 || (*numbers)[0].digits > 4) return {};
        f.minute = f.hour % 100, f.hour /= 100;
    }
    if ((is_late || is_early) && (f.hour < 1 || f.hour > 12)) return {};
    // 12 counts as 0 before the half day is added: 12 am is 0, 12 pm is 12 and 5 pm is 17.
    if (is_late || is_early) f.hour = f.hour % 12 + (is_late ? 12 : 0);
    return f.hour < 24 && f.minute < 60 && f.second < 60 ? std::optional(f) : std::nullopt;
}

}  // namespace tool
