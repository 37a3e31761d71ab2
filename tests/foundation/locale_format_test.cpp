#include "foundation/locale_format.h"

#include "foundation/text_convert.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;
using length = locale::length;

std::string text(const ustring& s) { return std::string(utf8::from_wchars(s).view()); }

TEST(Locale, KnowsPatternsAndNumbers) {
    const struct {
        const char16_t* name;
        locale::clock clock;
        locale::order order;
        const char *date, *full_date, *time, *date_separator, *number, *money, *formatted, *price;
    } rows[] = {
        {u"en-US", locale::clock::of_12_hours, locale::order::month_day_year, "M/d/yyyy", "dddd, MMMM d, yyyy",
         "h:mm a", "/", "#,##0.00", "¤#,##0.00", "-1,234,567.90", "-$1,234,567.90"},
        {u"de-DE", locale::clock::of_24_hours, locale::order::day_month_year, "dd.MM.yyyy", "dddd, d. MMMM yyyy",
         "HH:mm", ".", "#,##0.00", "#,##0.00;-#,##0.00 ¤", "-1.234.567,90", "-1.234.567,90\u00A0€"},
        {u"ja-JP", locale::clock::of_24_hours, locale::order::year_month_day, "yyyy/MM/dd", "yyyy年M月d日dddd", "H:mm",
         "/", "#,##0.00", "¤#,##0", "-1,234,567.90", "-￥1,234,568"},
        {u"hi-IN", locale::clock::of_12_hours, locale::order::day_month_year, "d/M/yyyy", "dddd, d MMMM yyyy", "h:mm a",
         "/", "#,##,##0.00", "¤#,##,##0.00", "-12,34,567.90", "-₹12,34,567.90"},
    };
    for (const auto& row : rows) {
        locale l(row.name);
        SCOPED_TRACE(text(l.name()));
        EXPECT_EQ(l.hour_cycle(), row.clock);
        EXPECT_EQ(l.date_order(), row.order);
        EXPECT_EQ(text(l.date_pattern(length::brief)), row.date);
        EXPECT_EQ(text(l.date_pattern(length::full)), row.full_date);
        EXPECT_EQ(text(l.time_pattern(length::brief)), row.time);
        EXPECT_EQ(text(l.date_separator()), row.date_separator);
        EXPECT_EQ(text(l.number_pattern()), row.number);
        EXPECT_EQ(text(l.currency_pattern()), row.money);
        EXPECT_EQ(text(l.format_number(u"-1234567.895")), row.formatted);
        EXPECT_EQ(text(l.format_currency(u"-1234567.895")), row.price);
    }
    for (const char16_t* other : {u"1e21", u"abc", u"", u"1,5", u"."})
        EXPECT_EQ(locale(u"en-US").format_number(other), other);
}

TEST(Locale, WritesDates) {
    locale english(u"en-US"), german(u"de-DE");
    date_time noon = date_time::from_unix_ms(1717243200000);  // 2024-06-01T12:00Z, a Saturday
    EXPECT_EQ(text(english.format_date(noon, length::medium)), "Jun 1, 2024");
    EXPECT_EQ(text(english.format_date(noon, length::full)), "Saturday, June 1, 2024");
    EXPECT_EQ(text(german.format_date(noon, length::brief)), "01.06.2024");
    EXPECT_EQ(text(locale(u"fr-FR").format_date(noon, length::medium)), "1 juin 2024");
    date_time midnight(noon.ticks() - noon.local_offset() - date_time::ticks_per_day / 2);
    EXPECT_EQ(text(english.format_time(midnight, length::full)), "12:00:00 AM");
    EXPECT_EQ(text(german.format_time(midnight, length::brief)), "00:00");
    EXPECT_EQ(text(german.day_name(0, length::full) + u" " + english.day_name(6, length::brief)), "Montag Su");
    EXPECT_EQ(text(german.month_name(3, length::full) + u" " + english.month_name(12, length::brief)), "März Dec");
    EXPECT_EQ(english.first_day_of_week(), 6);
    EXPECT_EQ(german.first_day_of_week(), 0);
    const ustring nobodys = u"aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa";
    EXPECT_EQ(text(locale(nobodys).format_time(midnight, length::brief)).substr(2, 3), ":00");
}

TEST(Locale, ComparesAsItsPeopleDo) {
    using enum locale::sensitivity;
    locale l(u"en-US");
    EXPECT_EQ(l.compare(base, u"a", u"Á"), 0);
    EXPECT_EQ(l.compare(accent, u"a", u"A"), 0);
    EXPECT_EQ(l.compare(accent, u"a", u"á"), -1);
    EXPECT_EQ(l.compare(letter_case, u"a", u"á"), 0);
    EXPECT_NE(l.compare(letter_case, u"a", u"A"), 0);
    EXPECT_NE(l.compare(variant, u"a", u"A"), 0);
    EXPECT_EQ(l.compare(variant, u"a", u"\uFF41"), 0) << "widths don't count";
    EXPECT_EQ(l.compare(variant, u"b", u"A"), 1);
    EXPECT_EQ(locale(u"sv-SE").compare(variant, u"ä", u"z"), 1);
    EXPECT_EQ(locale(u"de-DE").compare(variant, u"ä", u"z"), -1);
}

}  // namespace
