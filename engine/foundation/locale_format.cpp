/*
 * Writes dates, times, numbers and money in the manner of a language, names months, days and
 * units, and compares texts, all by means of ICU. A locale holds just a name; ICU's objects are
 * opened from it when needed, and those for formatting, unit names and sorting are kept for each
 * thread. ICU may be absent, and calling it then ends the program, so each path asks
 * knows_languages first and has a plain result to fall back on. Patterns are adjusted when a
 * format is opened, and separators, the order of a date and the hour cycle are read off the same
 * adjusted patterns.
 */
#include "foundation/locale_format.h"

#include "foundation/late_libraries.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"

#include <unicode/coll.h>
#include <unicode/decimfmt.h>
#include <unicode/dtfmtsym.h>
#include <unicode/dtptngen.h>
#include <unicode/gregocal.h>
#include <unicode/smpdtfmt.h>
#include <memory>

namespace tool {

namespace {

// Without the library, dates and numbers are written as scripts have them, and texts are sorted by their codes.
bool knows_languages() {
    // Asked once for the whole program; the answer doesn't change afterwards.
    static const bool is_there = has_library("icui18n");
    return is_there;
}

constexpr char16_t no_break_space = 0xA0;

// Without the marks that only order mixed scripts. Scripts compare dates and patterns, which have plain spaces.
ustring from_icu(const icu::UnicodeString& text, char16_t space = u' ') {
    // Both the no-break space and the narrow one, 0x202F, become the given space. French digit
    // groups are thus parted by a plain space, unless the caller asks for another.
    ustring plain;
    for (int i = 0; i < text.length(); ++i) {
        char16_t c = text[i];
        if (c == 0x200E || c == 0x200F || c == 0x061C) continue;
        plain += c == no_break_space || c == 0x202F ? space : c;
    }
    return plain;
}

// Whatever the language prefers, digits are 0 to 9 and the calendar is the Gregorian one. A name
// that ICU can't take in gives the root locale, which belongs to no language.
icu::Locale open_locale(const ustring& name) {
    icu::Locale locale(string(utf8::from_wchars(name)).c_str());
    if (locale.isBogus()) locale = icu::Locale::getRoot();  // whatever somebody has called a language
    UErrorCode status = U_ZERO_ERROR;
    locale.setKeywordValue("numbers", "latn", status);
    locale.setKeywordValue("calendar", "gregorian", status);
    return locale;
}

// Opening one takes much longer than using it: each thread keeps the last few.
template <class Format>
class kept_formats {
public:
    // Looks for name and kind among four items, and on a miss opens a new one in place of the
    // oldest. The pointer still belongs to the cache: the fourth miss after its own deletes the
    // format. An opening that failed uses up a place too, but is never found again, so the next
    // call tries anew.
    template <class Open>
    Format* get(const ustring& name, int kind, Open&& open) {
        for (item& one : items_) {
            if (one.format && one.kind == kind && one.name == name) return one.format.get();
        }
        item& oldest = items_[next_++ % std::size(items_)];
        oldest = {name, kind, open()};
        return oldest.format.get();
    }

private:
    struct item {
        ustring name;
        int kind = 0;
        std::unique_ptr<Format> format;
    };
    item items_[4];
    unsigned next_ = 0;
};

using date_format = std::unique_ptr<icu::SimpleDateFormat>;

// By ICU's own sign of a class: its library is loaded late, and brings functions only (cmake/late_libraries.cmake).
template <class Format, class Base>
std::unique_ptr<Format> as(Base* format) {
    // Takes over the object in either case: one of another class is deleted, and the caller gets
    // null, as it does for null.
    if (format && format->getDynamicClassID() == Format::getStaticClassID())
        return std::unique_ptr<Format>(static_cast<Format*>(format));
    delete format;
    return nullptr;
}

icu::UnicodeString pattern_of(const icu::SimpleDateFormat& format) {
    icu::UnicodeString pattern;
    format.toPattern(pattern);
    return pattern;
}

// Null without the library or when ICU has no format of this class; callers have to expect that.
date_format open_date_format(const ustring& name, locale::length length) {
    if (!knows_languages()) return {};
    using enum icu::DateFormat::EStyle;
    const auto style = length == locale::length::full ? kFull : length == locale::length::medium ? kMedium : kShort;
    date_format format = as<icu::SimpleDateFormat>(icu::DateFormat::createDateInstance(style, open_locale(name)));
    if (!format) return format;
    // Years have four digits, also in brief dates.
    icu::UnicodeString pattern = pattern_of(*format);
    // In two steps, so that both spellings end alike: dd.MM.yy becomes dd.MM.y and then
    // dd.MM.yyyy, while d/M/y is changed by the second step only.
    pattern.findAndReplace(u"yy", u"y").findAndReplace(u"y", u"yyyy");
    format->applyPattern(pattern);
    return format;
}

date_format open_time_format(const ustring& name, locale::length length) {
    if (!knows_languages()) return {};
    using enum icu::DateFormat::EStyle;
    date_format format = as<icu::SimpleDateFormat>(
        icu::DateFormat::createTimeInstance(length == locale::length::brief ? kShort : kMedium, open_locale(name)));
    if (!format) return format;
    icu::UnicodeString pattern = pattern_of(*format);
    // h:mm B becomes h:mm a. Thus a is the one letter that hour_cycle has to look for.
    format->applyPattern(pattern.findAndReplace(u"B", u"a"));  // parts of the day beyond its halves
    return format;
}

// Writes the fields of the local time, as if they were UTC.
date_format with_calendar(date_format format) {
    // Null goes through, so that this can be wrapped around an opening that failed.
    if (!format) return format;
    UErrorCode status = U_ZERO_ERROR;
    auto calendar = std::make_unique<icu::GregorianCalendar>(*icu::TimeZone::getGMT(), status);
    calendar->setGregorianChange(-8.64e15, status);  // as date_time counts, also before 1582
    // The format owns the calendar from here on, hence the release.
    format->adoptCalendar(calendar.release());
    return format;
}

ustring format_local(const icu::SimpleDateFormat* format, const date_time& when, date_time::part otherwise) {
    if (!format) return when.to_local().to_string(otherwise);
    // Moves the ticks from the offset of the date itself to the local one: 12:00 at +1 hour
    // becomes 13:00 where local time is at +2. The calendar is set to GMT, so ICU adds no offset a
    // second time.
    int64_t shown = when.ticks() + (when.local_offset() - when.offset());
    icu::UnicodeString text;
    return from_icu(format->format(double((shown - date_time::ticks_at_1970) / date_time::ticks_per_ms), text));
}

std::unique_ptr<icu::DecimalFormat> open_number_format(const ustring& name, bool money) {
    if (!knows_languages()) return nullptr;
    UErrorCode status = U_ZERO_ERROR;
    icu::Locale where = open_locale(name);
    // Money is that of a country: of the one that a language alone stands for.
    if (money && !*where.getCountry()) where.addLikelySubtags(status);
    auto decimal =
        as<icu::DecimalFormat>(icu::NumberFormat::createInstance(where, money ? UNUM_CURRENCY : UNUM_DECIMAL, status));
    if (!decimal) return nullptr;
    if (!money) {
        // Plain numbers get exactly two digits after the point, 3 as 3.00, unless format_decimal
        // changes that. Money keeps the digits of its currency.
        decimal->setMinimumFractionDigits(2);
        decimal->setMaximumFractionDigits(2);
    }
    // ICU by itself rounds a half to the even neighbour: 0.125 would give 0.12, here it gives
    // 0.13.
    decimal->setRoundingMode(icu::DecimalFormat::kRoundHalfUp);
    return decimal;
}

// An optional minus, digits, and at most one point. Digits may be missing on one side, as in .5 or
// 5., but not on both: all_digits also holds for an empty part, so that case is checked apart. A
// plus sign, an exponent or a comma is refused.
bool is_plain_number(wchars text) {
    if (text.starts_with(u"-")) text = text.skip(1);
    wchars whole = text.chop(u'.');
    auto all_digits = [](wchars digits) { return std::all_of(digits.begin(), digits.end(), uchar::is_digit); };
    return !(whole.is_empty() && text.is_empty()) && all_digits(whole) && all_digits(text);
}

// Text that isn't a plain number comes back as it is, and so does one that can't be formatted.
ustring format_decimal(const ustring& name, const ustring& text, bool money, std::optional<int> most_digits,
                       const ustring& currency = {}) {
    static thread_local kept_formats<icu::DecimalFormat> kept;
    if (!is_plain_number(text)) return text;
    // -1 stands for no limit given; a negative limit counts as none, too.
    const int most = std::clamp(most_digits.value_or(-1), -1, 20);
    // One number for both choices: without a limit 0 is plain and 1 is money, with a limit of two
    // digits they are 6 and 7. The currency is part of the name instead, as in de/USD.
    const int kind = money + 2 * (most + 1);
    const icu::DecimalFormat* format = kept.get(currency.is_empty() ? name : name + u"/" + currency, kind, [&] {
        auto opened = open_number_format(name, money);
        UErrorCode status = U_ZERO_ERROR;
        // A currency of another length is passed over, and the one of the locale stays. This comes
        // before the limits below, so that they apply to the format of the final currency.
        if (opened && currency.length() == 3) opened->setCurrency(currency.c_str(), status);
        if (opened && most >= 0) {
            // The limit can lower the minimum but doesn't raise it. With a minimum of 2, a limit
            // of 0 gives no digits after the point, and a limit of 4 writes 1.5 as 1.50 and
            // 1.23456 as 1.2346.
            opened->setMinimumFractionDigits(std::min(most, opened->getMinimumFractionDigits()));
            opened->setMaximumFractionDigits(most);
        }
        return opened;
    });
    if (!format) return text;
    UErrorCode status = U_ZERO_ERROR;
    icu::UnicodeString result;
    string digits = utf8::from_wchars(text);
    // ICU gets the digits as text, so a long number loses none by passing through a double.
    format->format(icu::StringPiece(digits.c_str(), digits.length()), result, nullptr, status);
    // A price stays in one line.
    return U_SUCCESS(status) ? from_icu(result, no_break_space) : text;
}

// Opens a format on each call and keeps none; empty when there is none to ask.
ustring symbol(const ustring& name, bool money, icu::DecimalFormatSymbols::ENumberFormatSymbol which) {
    auto format = open_number_format(name, money);
    return format ? from_icu(format->getDecimalFormatSymbols()->getConstSymbol(which)) : ustring();
}

// The first character of the pattern that is none of these.
ustring first_but(const ustring& pattern, wchars letters) {
    for (char16_t c : pattern.to_slice()) {
        if (!letters.contains(c)) return wchars(&c, 1);
    }
    return {};
}

}  // namespace

// Keeps a name only if ICU has data for it. An empty or unknown name, or any name when the library
// is absent, gives way to the locale of the user.
locale::locale(const ustring& name) : name_(name) {
    static thread_local ustring last_known;
    // The last name that passed needs no second test on this thread. Names that failed aren't
    // remembered.
    if (!name.is_empty() && name == last_known) return;
    UErrorCode status = U_ZERO_ERROR;
    if (!name.is_empty() && knows_languages()) {
        icu::DateFormatSymbols symbols(open_locale(name), status);
        // This warning says that ICU found nothing for the language and took its default data.
        // Falling back from a region to its language gives another code and is accepted.
        if (U_SUCCESS(status) && status != U_USING_DEFAULT_WARNING) {
            last_known = name;
            return;
        }
    }
    name_ = get_user_locale();
}

// Months count from 1. Others give an empty text, but without the library the number itself is
// written, whatever it is.
ustring locale::month_name(int month, length length) const {
    if (!knows_languages()) return widen_ascii(std::to_string(month));
    UErrorCode status = U_ZERO_ERROR;
    icu::DateFormatSymbols symbols(open_locale(name_), status);
    int count = 0;
    // Standalone names are those for a heading or a list; in some languages, such as Czech, a
    // month within a date has another form. The array belongs to symbols, so the name is taken out
    // before that goes.
    const icu::UnicodeString* names =
        symbols.getMonths(count, icu::DateFormatSymbols::STANDALONE,
                          length == length::full ? icu::DateFormatSymbols::WIDE : icu::DateFormatSymbols::ABBREVIATED);
    return month >= 1 && month <= count ? from_icu(names[month - 1]) : ustring();
}

static ustring name_of_day(const ustring& language, int day, icu::DateFormatSymbols::DtWidthType width) {
    if (!knows_languages()) return {};
    UErrorCode status = U_ZERO_ERROR;
    icu::DateFormatSymbols symbols(open_locale(language), status);
    int count = 0;
    const icu::UnicodeString* names = symbols.getWeekdays(count, icu::DateFormatSymbols::STANDALONE, width);
    // Day 0 is Monday: it takes names[2], and day 6 takes names[1], Sunday. ICU leaves entry 0
    // unused, hence a count of 8.
    return day >= 0 && day < 7 && count == 8 ? from_icu(names[(day + 1) % 7 + 1]) : ustring();  // from Sunday, at 1
}

ustring locale::day_name(int day, length length) const {
    // The length is the index, so the order here has to follow that of the enumeration.
    static constexpr icu::DateFormatSymbols::DtWidthType widths[] = {
        icu::DateFormatSymbols::WIDE, icu::DateFormatSymbols::ABBREVIATED, icu::DateFormatSymbols::SHORT};
    return name_of_day(name_, day, widths[int(length)]);
}

ustring locale::day_letter(int day) const { return name_of_day(name_, day, icu::DateFormatSymbols::NARROW); }

ustring locale::half_of_day_name(bool second) const {
    if (!knows_languages()) return second ? u"PM" : u"AM";
    UErrorCode status = U_ZERO_ERROR;
    const icu::DateFormatSymbols symbols(open_locale(name_), status);
    int count = 0;
    const icu::UnicodeString* names = symbols.getAmPmStrings(count);
    return count == 2 ? from_icu(names[second]) : ustring();
}

ustring locale::unit_name(unit which) const {
    // Indexed by the unit, in the order of its enumeration. The plain names serve when ICU can't
    // give any.
    static constexpr struct {
        const char16_t* plain;
        UDateTimePatternField field;
    } rows[] = {{u"year", UDATPG_YEAR_FIELD},      {u"month", UDATPG_MONTH_FIELD},   {u"day", UDATPG_DAY_FIELD},
                {u"hour", UDATPG_HOUR_FIELD},      {u"minute", UDATPG_MINUTE_FIELD}, {u"second", UDATPG_SECOND_FIELD},
                {u"AM/PM", UDATPG_DAYPERIOD_FIELD}};
    const auto& row = rows[int(which)];
    if (!knows_languages()) return row.plain;
    static thread_local kept_formats<icu::DateTimePatternGenerator> kept;
    const auto* names = kept.get(name_, 0, [&] {
        UErrorCode status = U_ZERO_ERROR;
        return std::unique_ptr<icu::DateTimePatternGenerator>(
            icu::DateTimePatternGenerator::createInstance(open_locale(name_), status));
    });
    return names ? from_icu(names->getFieldDisplayName(row.field, UDATPG_WIDE)) : row.plain;
}

int locale::first_day_of_week() const {
    if (!knows_languages()) return 0;
    UErrorCode status = U_ZERO_ERROR;
    icu::GregorianCalendar calendar(open_locale(name_), status);
    int day = calendar.getFirstDayOfWeek(status);  // 1 is Sunday
    // ICU counts from Sunday as 1, this class from Monday as 0: 2 becomes 0, and 1 becomes 6.
    // Monday is also the answer when ICU can't tell.
    return U_SUCCESS(status) ? (day + 5) % 7 : 0;
}

ustring locale::date_pattern(length length) const {
    // There are two patterns only: a medium length gets the brief one.
    date_format format = open_date_format(name_, length == length::full ? length : length::brief);
    if (!format) return u"yyyy-MM-dd";
    icu::UnicodeString pattern = pattern_of(*format);
    // ICU's letters for weekdays become d, as the callers of this method read them. EEEE has to go
    // first, or the second step would turn it into twelve letters d.
    pattern.findAndReplace(u"EEEE", u"dddd").findAndReplace(u"E", u"ddd").findAndReplace(u"L", u"M");
    return from_icu(pattern);
}

ustring locale::time_pattern(length length) const {
    date_format format = open_time_format(name_, length == length::full ? length : length::brief);
    return format ? from_icu(pattern_of(*format)) : ustring(u"HH:mm");
}

locale::clock locale::hour_cycle() const {
    ustring pattern = time_pattern(length::brief);
    wchars p = pattern.to_slice();
    // A pattern such as HH:mm, or one without a marker, means 24 hours. For the rest the position
    // decides: h:mm a has the marker last, a h:mm has it first.
    if (p.contains(u'H') || !p.contains(u'a')) return clock::of_24_hours;
    return p.index_of(u'a') < p.index_of(u'h') ? clock::of_12_hours_marker_first : clock::of_12_hours;
}

locale::order locale::date_order() const {
    ustring pattern = date_pattern(length::brief);
    wchars p = pattern.to_slice();
    int d = p.index_of(u'd'), m = p.index_of(u'M'), y = p.index_of(u'y');
    // The first place of each letter decides: dd.MM.yyyy has 0, 3 and 6. A pattern that lacks one
    // of them counts as day, month, year, and an order that fits neither test as month, day, year.
    if (d < 0 || m < 0 || y < 0 || (d < m && m < y)) return order::day_month_year;
    return y < m && m < d ? order::year_month_day : order::month_day_year;
}

// For dd.MM.yyyy this is the point, for HH:mm below it is the colon. Spaces are skipped, so a
// pattern parted by nothing else gives an empty text.
ustring locale::date_separator() const { return first_but(date_pattern(length::brief), u"yMd "); }
ustring locale::time_separator() const { return first_but(time_pattern(length::brief), u"hHmsa "); }

ustring locale::format_date(const date_time& when, length length) const {
    // Apart from the cache in format_time, since both use the length alone as the kind.
    static thread_local kept_formats<icu::SimpleDateFormat> kept;
    return format_local(kept.get(name_, int(length), [&] { return with_calendar(open_date_format(name_, length)); }),
                        when, date_time::has_date);
}
ustring locale::format_time(const date_time& when, length length) const {
    static thread_local kept_formats<icu::SimpleDateFormat> kept;
    return format_local(kept.get(name_, int(length), [&] { return with_calendar(open_time_format(name_, length)); }),
                        when, date_time::has_time);
}

ustring locale::format_number(const ustring& text, std::optional<int> most_digits) const {
    return format_decimal(name_, text, false, most_digits);
}
ustring locale::format_currency(const ustring& text, const ustring& currency, std::optional<int> most_digits) const {
    return format_decimal(name_, text, true, most_digits, currency);
}

ustring locale::number_pattern() const {
    icu::UnicodeString pattern;
    auto format = open_number_format(name_, false);
    return format ? from_icu(format->toPattern(pattern)) : ustring();
}

ustring locale::currency_pattern() const {
    auto format = open_number_format(name_, true);
    if (!format) return {};
    icu::UnicodeString text;
    ustring pattern = from_icu(format->toPattern(text));
    wchars positive, negative;
    // No semicolon means no negative half: all of it is the positive one. Both are views into
    // pattern, which has to outlive them.
    if (!pattern.to_slice().split_at(u';', positive, negative)) positive = pattern;
    // Symbol and number alone say that the sign stands before them.
    if (negative.is_empty() && positive.starts_with(u"\u00A4") && !positive.contains(u' ')) return positive;
    // The plain number comes first and the half with the currency sign second: from #,##0.00 ¤
    // comes #,##0.00;-#,##0.00 ¤.
    ustring number = number_pattern();
    if (negative.is_empty()) return number + u";-" + positive;
    return number + u";" + negative;
}

ustring locale::group_separator(bool of_money) const {
    using symbols = icu::DecimalFormatSymbols;
    // ICU keeps separators for money apart, because some locales group amounts unlike other
    // numbers.
    return symbol(name_, of_money,
                  of_money ? symbols::kMonetaryGroupingSeparatorSymbol : symbols::kGroupingSeparatorSymbol);
}
ustring locale::decimal_separator(bool of_money) const {
    using symbols = icu::DecimalFormatSymbols;
    return symbol(name_, of_money, of_money ? symbols::kMonetarySeparatorSymbol : symbols::kDecimalSeparatorSymbol);
}
int locale::fraction_digits(bool of_money) const {
    auto format = open_number_format(name_, of_money);
    // 2 for plain numbers, as open_number_format sets it; for money it depends on the currency,
    // with 0 for the yen.
    return format ? format->getMaximumFractionDigits() : 0;
}
ustring locale::currency_symbol() const { return symbol(name_, true, icu::DecimalFormatSymbols::kCurrencySymbol); }
ustring locale::currency_code() const { return symbol(name_, true, icu::DecimalFormatSymbols::kIntlCurrencySymbol); }

int locale::compare(sensitivity wanted, wchars a, wchars b) const {
    // Gives -1, 0 or 1, as the collator does, so callers needn't know which of them has answered.
    const auto by_codes = [&] { return a.view().compare(b.view()) < 0 ? -1 : a != b; };
    if (!knows_languages()) return by_codes();
    // Sorting asks again and again; opening a collator takes much longer than using it.
    static thread_local struct {
        ustring name;
        sensitivity is;
        std::unique_ptr<icu::Collator> collator;
    } last;
    UErrorCode status = U_ZERO_ERROR;
    if (!last.collator || last.is != wanted || last.name != name_) {
        // Name and sensitivity are noted only after success. A failure leaves no collator behind,
        // so the next call tries again.
        last.collator.reset(icu::Collator::createInstance(open_locale(name_), status));
        if (U_FAILURE(status)) return by_codes();
        last.name = name_;
        last.is = wanted;
        // Letter cases are a level of their own: the one above them also tells widths and kinds of kana apart.
        bool ignores_accents = wanted == sensitivity::base || wanted == sensitivity::letter_case;
        bool tells_cases = wanted == sensitivity::letter_case || wanted == sensitivity::variant;
        // Primary strength tells base letters only, secondary also accents; the case level adds
        // upper and lower case to either. So base takes a, á and A as equal, letter_case parts a
        // from A but not from á, and variant parts all three.
        last.collator->setStrength(wanted == sensitivity::exact ? icu::Collator::IDENTICAL
                                   : ignores_accents            ? icu::Collator::PRIMARY
                                                                : icu::Collator::SECONDARY);
        last.collator->setAttribute(UCOL_CASE_LEVEL, tells_cases ? UCOL_ON : UCOL_OFF, status);
    }
    // ICU's functions do nothing when they are handed a failure, so one from setAttribute must not
    // get through to the comparison.
    status = U_ZERO_ERROR;
    return last.collator->compare(a.data(), int(a.length()), b.data(), int(b.length()), status);
}

}  // namespace tool
