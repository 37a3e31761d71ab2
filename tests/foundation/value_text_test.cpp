#include "foundation/color.h"
#include "foundation/date_time.h"
#include "foundation/text_convert.h"
#include "foundation/value.h"
#include "platform/system_services.h"
#include "style/color_value.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;
using kind = value::kind;

TEST(ValueText, IsParsed) {
    const struct {
        const char16_t* text;
        value expected;
    } rows[] = {
        {u"", {}},
        {u"   ", u"   "},
        {u" 42 ", 42},
        {u"42n", int64_t(42)},
        {u"3000000000", int64_t(3'000'000'000)},
        {u"99999999999999999999", 1e20},
        {u"1.5", 1.5},
        {u"10px", value::make_length(7, 10)},
        {u"12pxabc", value::make_length(7, 12)},
        {u"50%%", value::make_length(4, 0.5)},
        {u"2ppx", value::make_length(23, 2)},
        {u"2s", duration::of(2, time_unit::s)},
        {u"90deg", angle::of(90, angle_unit::deg)},
        {u"2024-06-01", value::make_date(date_time::ticks_per_day * 154'649, date_time::has_date)},
        {u"inherit", value::make_inherit()},
        {u"true", true},
        {u"True", u"True"},
        {u"12qq", u"12qq"},
        {u"10p", u"10p"},
        {u"5h2", u"5h2"},
        {u" a b ", u" a b "},
    };
    for (const auto& row : rows) {
        value parsed = value::parse(row.text);
        EXPECT_EQ(parsed, row.expected) << utf8::from_wchars(row.text).c_str() << " gives "
                                        << parsed.to_string_utf8().c_str();
    }
}

TEST(ValueText, IsWritten) {
    const struct {
        value v;
        const char* expected;
    } rows[] = {
        {{}, ""},
        {value::make_null(value::none), "none"},
        {3.0, "3.0"},
        {2.5, "2.5"},
        {1 / 3.0, "0.333333"},
        {INT32_MIN, "-2147483648"},
        {value(u"a.png", value::url), "url(a.png)"},
        {value::make_length_raw(7, 12500), "12.5px"},
        {value::make_length_raw(7, 12000), "12px"},
        {value::make_length(3, 50), "50%"},
        {value::make_length(4, 1), "1*"},
        {duration::of(90, time_unit::s), "1m30s"},
        {duration::of(3723.5, time_unit::s), "1h2m3s500ms"},
        {duration::of(0, time_unit::s), ""},
        {duration(), ""},
        {angle::of(0.25, angle_unit::turn), "0.25turn"},
        {html::color_v(gool::color(255, 0, 0, 128)).to_value(), "#FF000080"},
        {value::make_function(u"rgb", {1, 2, 3}), "rgb(1,2,3)"},
        {value::make_function(u"f", {value::make_length(3, 50), html::color_v(gool::color(0, 0, 0, 0)).to_value()}),
         "f(50%,transparent)"},
    };
    for (const auto& row : rows) EXPECT_STREQ(row.v.to_string_utf8().c_str(), row.expected);

    value keyed = value::make_function(u"f");
    keyed.set_item("a", 1), keyed.set_item("b", 2);
    EXPECT_STREQ(keyed.to_string_utf8().c_str(), "f(a:1,b:2)");
    const value items[] = {1, u"a", u""};
    EXPECT_EQ(value::make_array(items, value::comma_list).to_css_string(), u"1,a,");
}

}  // namespace
