#include "foundation/date_time.h"
#include "foundation/json_reader.h"
#include "foundation/json_writer.h"
#include "foundation/text_convert.h"
#include "style/color_value.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;
using xjson::dialect;

std::string strict(const value& v) { return utf8::from_wchars(xjson::to_string(v, dialect::strict)).c_str(); }
std::string extended(const value& v) { return utf8::from_wchars(xjson::to_string(v, dialect::extended)).c_str(); }

value array_of(std::initializer_list<value> items) { return value::make_array({items.begin(), items.size()}); }
value map_of(std::initializer_list<std::pair<const char*, value>> members) {
    value map = value::make_map();
    for (const auto& [name, item] : members) map.set_item(name, item);
    return map;
}

TEST(Json, IsRead) {
    const struct {
        const char16_t* text;
        value expected;
    } rows[] = {
        {u"{a:1; b:'x', c:[1 2 3]}", map_of({{"a", 1}, {"b", u"x"}, {"c", array_of({array_of({1, 2, 3})})}})},
        {u"{\"a\":1,}", map_of({{"a", 1}})},
        {u"{border: 1px solid #f00}",
         map_of({{"border",
                  array_of({value::make_length(7, 1), u"solid", html::color_v(gool::color(255, 0, 0)).to_value()})}})},
        {u"[1,2,]", array_of({1, 2})},
        {u"[,]", array_of({{}})},
        {u"[1,,2]", array_of({1, {}, 2})},
        {u"/* a */ [ // b\n true, null, undefined, -1.5e3]", array_of({true, value::make_null(), {}, -1500.0})},
        {u"2147483647", 2147483647},
        {u"-2147483648", INT32_MIN},
        {u"4294967296", 4294967296.0},
        {u"-2147483649", -2147483649.0},
        {u"123456789012345678901234567890", 123456789012345678901234567890.0},
        {u"0xFFFFFFFF", 4294967295.0},
        {u"10px", value::make_length(7, 10)},
        {u"1em", value::make_length(1, 1)},
        {u"12n", int64_t(12)},
        {u"#ff000080", html::color_v(gool::color(255, 0, 0, 127)).to_value()},
        {u"#ff000", {}},
        {u"2024-01-13T10:00:00Z", value::make_date(133'496'136'000'000'000, 0x17)},
        {u"0d1601-01-02", value::make_date(date_time::ticks_per_day, 1)},
        {u"(a (b) \\) c )", u"a (b) ) c"},
        {u"\"\\u0041\\n\\/\\u12 'é\"", u"A\n/12 'é"},
        {u"'open", u"open"},
    };
    for (const auto& row : rows) {
        value read = xjson::parse(row.text);
        EXPECT_EQ(read, row.expected) << utf8::from_wchars(row.text).c_str() << " gives " << extended(read);
    }
    EXPECT_EQ(xjson::parse_members(u"a:1, b:2} c"), map_of({{"a", 1}, {"b", 2}}));
}

TEST(Json, SaysWhereItIsWrong) {
    const struct {
        const char16_t* text;
        const char* expected;
    } rows[] = {
        {u"", "JSON parsing error in line 0 at 0 position"},
        {u"{a:1 b:2}", "JSON parsing error in line 0 at 6 position"},
        {u"[1,\n 50%]", "JSON parsing error in line 1 at 3 position"},
        {u"{a:1", "JSON parsing error in line 0 at 4 position"},
        {u"[1}", "JSON parsing error in line 0 at 2 position"},
    };
    for (const auto& row : rows) {
        value error = xjson::parse(row.text);
        EXPECT_EQ(error.units(), uint32_t(value::error));
        EXPECT_STREQ(error.to_string_utf8().c_str(), row.expected);
    }
    std::string heard;
    std::u16string deep(1'000'000, u'[');
    EXPECT_TRUE(xjson::parse(deep, [&](const string& message) { heard = message.c_str(); }).is_undefined());
    EXPECT_EQ(heard, "JSON parsing error in line 0 at 201 position: too many levels");
}

TEST(Json, IsWritten) {
    EXPECT_EQ(strict(map_of({{"a", {}}, {"b", array_of({1, map_of({{"c", u"\t\1\"é"}})})}})),
              "{\r\n\t\"b\"\t:[1,{\r\n\t\t\t\"c\"\t:\"\\t\\u0001\\\"é\"}]}");
    EXPECT_EQ(
        strict(array_of({{}, 3.0, 1 / 0.0, int64_t(1) << 40, duration::of(90, time_unit::s), value::make_bytes({})})),
        "[null,3.0,null,1099511627776,\"1m30s\",null]");
    EXPECT_EQ(strict(value::make_function(u"rgb", {1, value::make_length(3, 50)})), "rgb(1,50%)");

    EXPECT_EQ(extended(duration::of(-1 / 0.0, time_unit::min)), "null");

    value endless = value::make_array();
    endless.append(endless), endless.append(endless);
    EXPECT_EQ(strict(endless), "");
    endless.get_array()->items.clear();
}

TEST(Json, WhatIsWrittenReadsBack) {
    value all = array_of({{},
                          value::make_null(),
                          0.1,
                          3.0,
                          1e300,
                          -5e-324,
                          int64_t(7),
                          value::make_symbol("a-b"),
                          value::make_symbol("true"),
                          value(u"größe", value::symbol),
                          u"a\\\"\r\n\x1f",
                          value::make_date(133'496'136'000'000'000, 0x17),
                          value::make_length(3, 50.5),
                          value::make_length(4, 1),
                          value::make_length(23, 1),
                          duration::of(90, time_unit::s),
                          duration::of(1.1, time_unit::ms),
                          angle::of(33.3, angle_unit::deg),
                          html::color_v(gool::color(1, 2, 3, 4)).to_value(),
                          map_of({{"a", 1}, {"b c", array_of({})}})});
    value again = xjson::parse(xjson::to_string(all, dialect::extended));
    ASSERT_EQ(again.size(), all.size()) << extended(all);
    for (int i = 0; i < all.size(); ++i)
        EXPECT_EQ(again.get_element(i), all.get_element(i)) << extended(all.get_element(i));
}

}  // namespace
