#include "foundation/date_time.h"

#include "foundation/text_convert.h"
#include "platform/system_services.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;

// Two hours ahead in summer, one in winter.
class berlin final : public platform::fixed_services {
public:
    int utc_offset_minutes(int64_t unix_ms) const override {
        return date_time::from_unix_ms(unix_ms).split().month % 11 < 4 ? 60 : 120;
    }
};

TEST(DateTime, IsParsedAndWritten) {
    platform::system_services& before = platform::system();
    berlin there;
    platform::set_system(&there);
    const struct {
        const char16_t* text;
        uint32_t parts;
        const char* utc;  // what it means
        const char* shown;
    } rows[] = {
        {u"2024-02-29T13:45:30.250Z", 0x17, "2024-02-29T13:45:30", "2024-02-29T14:45:30+01:00"},
        {u"2024-06-01T10:00+02:00", 0x13, "2024-06-01T08:00:00", "2024-06-01T10:00+02:00"},
        {u"2024-02-30", 1, "2024-03-01T00:00:00", "2024-03-01"},
        {u"2024-13-01", 1, "2024-12-01T00:00:00", "2024-12-01"},
        {u"0476-09-04 12:00", 3, "0476-09-04T12:00:00", "0476-09-04T12:00"},
        {u" 13:45 ", 2, "-001-12-31T13:45:00", "13:45"},
        {u"2024-06-01T10:00+02:00x", 0, "1601-01-01T00:00:00", "1601-01-01"},
        {u"2024-06", 0, "1601-01-01T00:00:00", "1601-01-01"},
        {u"99999999999-01-01", 0, "1601-01-01T00:00:00", "1601-01-01"},
        {u"29001-01-01", 0, "1601-01-01T00:00:00", "1601-01-01"},
    };
    for (const auto& row : rows) {
        uint32_t parts;
        date_time moment = date_time::parse(row.text, parts);
        std::string name = utf8::from_wchars(row.text).c_str();
        EXPECT_EQ(parts, row.parts) << name;
        EXPECT_STREQ(utf8::from_wchars(moment.to_string(7)).c_str(), row.utc) << name;
        EXPECT_STREQ(utf8::from_wchars(moment.to_string(parts)).c_str(), row.shown) << name;
    }
    platform::set_system(&before);
}

TEST(DateTime, SplitsAndJoinsEveryDay) {
    for (int64_t day = -600'000; day < 600'000; day += 97) {
        date_time moment(day * date_time::ticks_per_day + 12'345'678'901), again;
        date_time::fields f = moment.split();
        ASSERT_TRUE(again.set(f));
        ASSERT_EQ(again, moment) << day;
        ASSERT_TRUE(f.day >= 1 && f.day <= date_time::days_in_month(f.year, f.month)) << day;
    }
    date_time::fields epoch = date_time::from_unix_ms(0).split();
    EXPECT_EQ(epoch.year, 1970);
    EXPECT_EQ(epoch.day_of_week, 3);
    EXPECT_EQ(date_time::from_unix_ms(0).ticks(), 116'444'736'000'000'000);
}

TEST(DateTime, MonthsCountThroughTheYears) {
    uint32_t parts;
    date_time may = date_time::parse(u"2024-05-10", parts), other = may;
    other.set_month(0);
    EXPECT_EQ(other.to_string(1), u"2023-12-10");
    (other = may).set_month(13);
    EXPECT_EQ(other.to_string(1), u"2025-01-10");
    EXPECT_EQ(date_time::parse_utc_offset("-3:30"), -210 * date_time::ticks_per_minute);
}

}  // namespace
