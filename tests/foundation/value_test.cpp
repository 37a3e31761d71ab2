#include "foundation/color.h"
#include "foundation/native_function.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;

TEST(Value, StringsAreEqualByTheirText) {
    value a = u"10", b(ustring(u"10"), value::symbol), c = a;
    c.set_units(value::url);
    EXPECT_EQ(a, b);
    EXPECT_EQ(a, c);
    EXPECT_NE(value::make_length(7, 1), value::make_length(11, 1));
    EXPECT_EQ(a.get_int(), 10);
}

TEST(Value, NumbersSaturate) {
    EXPECT_EQ(value(int64_t(5'000'000'000)).get_double(), 5e9);
    EXPECT_EQ(value(int64_t(5'000'000'000)).get_int(), INT32_MAX);
    EXPECT_EQ(value(1e300).get_int(), INT32_MAX);
    EXPECT_EQ(value::make_length(11, 9999999).length_thousandths(), INT32_MAX);
    EXPECT_EQ(value(2.5).get_int_rounded(), 3);
}

TEST(Value, Truth) {
    EXPECT_FALSE(value(0.5).get_bool());
    EXPECT_TRUE(value(u"no").get_bool());
    EXPECT_FALSE(value(u"no").to_bool());
    EXPECT_TRUE(value().to_bool());
}

TEST(Value, ArraysAndMapsAreShared) {
    value list = value::make_array(), copy = list;
    EXPECT_TRUE(copy.set_element(5, 7));
    EXPECT_EQ(list.size(), 6);
    EXPECT_TRUE(list.get_element(0).is_undefined());

    value a, b;
    for (int i = 0; i < 9; ++i) a.set_item(value(i), value(i * i));
    for (int i = 8; i >= 0; --i) b.set_item(value(i), value(i * i));
    EXPECT_EQ(a, b);
    EXPECT_EQ(a.hash(), b.hash());
    EXPECT_NE(value::make_function(u"f", {1, 2}), value::make_function(u"f", {2, 1}));
}

TEST(Value, AnArrayThatHoldsItselfEnds) {
    value a = value::make_array(), b = value::make_array();
    a.append(a), a.append(1);
    b.append(b), b.append(1);
    EXPECT_NE(a, b);
    a.hash();
    a.resolve_symbols({});
    a.get_array()->items.clear();
    b.get_array()->items.clear();
}

TEST(Value, FunctionsAreCalled) {
    value sum = value::make_resource(
        new native_function([](slice<value> v) { return value(v[0].get_int() + v[1].get_int()); }));
    const value two[] = {2, 3};
    EXPECT_EQ(sum.call({}, {two, 2}), value(5));
    EXPECT_EQ(value(1).call({}, {}).units(), uint32_t(value::error));
}

TEST(Value, VariableReferences) {
    ustring name;
    value fallback;
    EXPECT_TRUE(value::make_function(u"var", {u"--gap", 4}).get_variable_reference(name, fallback));
    EXPECT_EQ(name, u"gap");
    EXPECT_EQ(fallback, value(4));
}

TEST(Color, TravelsInTwoOrders) {
    using gool::color;
    color c = color::from_packed_rgb(0x80FF8000);
    EXPECT_EQ(c, color(255, 128, 0, 127));
    EXPECT_EQ(c.packed_rgb(), 0x80FF8000u);
    EXPECT_EQ(color(255, 0, 0).packed_bgr(), 0x000000FFu);
    EXPECT_EQ(color(255, 128, 1, 128).premultiplied(), color(128, 64, 0, 128));
}

}  // namespace
