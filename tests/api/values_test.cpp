/*
 * Drives the C functions for values through host_value and compares what they store with the
 * engine's own tool::value. The tests go from single data and their units over lists and maps to
 * native functions. Results come back through out parameters, while the return value says whether
 * the call succeeded, except for parsing and comparing, whose numbers mean something else. Several
 * cases hand the same value in twice, as the source and the target of one call.
 */
#include "foundation/json_reader.h"
#include "tests/api/host_value.h"

#include <gtest/gtest.h>

namespace {

using tests::host_value;

TEST(HostValues, HoldDataOfEveryKind) {
    const struct {
        uint32_t type, units;
        // What is read may differ from what was given: 180 degrees are read as 3.14159 radians,
        // while the text keeps "180deg".
        double given, read;
        const char* text;
    } rows[] = {
        {FENLOW_TYPE_FLOAT, 0, 2.5, 2.5, "2.5"},
        {FENLOW_TYPE_ANGLE, 1, 180, 3.14159265358979, "180deg"},
        {FENLOW_TYPE_DURATION, 1, 1.5, 1.5, "1.5s"},
    };
    for (const auto& row : rows) {
        host_value v;
        ASSERT_EQ(ValueFloatDataSetImp(&v, row.given, row.type, row.units), FENLOW_VALUE_OK);
        double number = 0;
        EXPECT_EQ(ValueFloatDataImp(&v, &number), FENLOW_VALUE_OK);
        EXPECT_NEAR(number, row.read, 1e-9);
        EXPECT_EQ(v.text(), row.text);
    }
    host_value color;
    int32_t packed = 0;
    ValueIntDataSetImp(&color, 0x00FF8000, FENLOW_TYPE_COLOR, 0);
    EXPECT_EQ(ValueIntDataImp(&color, &packed), FENLOW_VALUE_OK);
    EXPECT_EQ(packed, 0x00FF8000) << "opaque: nothing in the top byte";

    host_value text(u"5px");
    EXPECT_EQ(ValueIntDataImp(&text, &packed), FENLOW_VALUE_INCOMPATIBLE);
    // The text is 13 units long, and the call returns 13: with an unknown form, none of it was
    // taken.
    EXPECT_EQ(ValueFromStringImp(&text, u"{a: [1, 'b']}", 13, 7), 13) << "an unknown form changes nothing";
    EXPECT_EQ(ValueFromStringImp(&text, u"{a: [1, 'b']}", 13, 1), FENLOW_VALUE_OK);
    EXPECT_EQ(*text, tool::xjson::parse(u"{a: [1, 'b']}"));
    // A truth value and no order: -1 means equal, 0 means different.
    EXPECT_EQ(ValueCompareImp(&text, &text), -1);
    EXPECT_EQ(ValueCompareImp(&text, &color), 0);
}

TEST(HostValues, AreListsAndMaps) {
    host_value list, item(7), name(u"n"), out;
    // The value was undefined; setting place 2 makes it a list and fills places 0 and 1 with
    // undefined.
    EXPECT_EQ(ValueNthElementValueSetImp(&list, 2, &item), FENLOW_VALUE_OK);
    EXPECT_EQ(list.text(), "[undefined,undefined,7]");
    ValueNthElementValueSetImp(&list, 1000, &list);  // itself, behind the last one
    int32_t count = 0;
    // Three items were there, so the one meant for place 1000 went to place 3, without filling the
    // gap.
    ValueElementsCountImp(&list, &count);
    EXPECT_EQ(count, 4);
    ValueClearImp(&list);
    // A place this far out is refused, as is the length -1 below. The value stays usable: the next
    // call makes a map of it.
    EXPECT_EQ(ValueNthElementValueSetImp(&list, 2'000'000'000, &item), FENLOW_VALUE_BAD_PARAMETER);
    EXPECT_EQ(ValueIntDataSetImp(&list, -1, FENLOW_TYPE_ARRAY, 0), FENLOW_VALUE_BAD_PARAMETER);

    EXPECT_EQ(ValueSetValueToKeyImp(&list, &name, &item), FENLOW_VALUE_OK);
    EXPECT_EQ(ValueGetValueOfKeyImp(&list, &name, &out), FENLOW_VALUE_OK);
    EXPECT_EQ(*out, *item);
    auto see = [](void* seen, const fenlow_value* key, const fenlow_value*) -> fenlow_bool {
        *static_cast<tool::value*>(seen) = api::own(key);
        return true;
    };
    tool::value seen;
    EXPECT_EQ(ValueEnumElementsImp(&list, see, &seen), FENLOW_VALUE_OK);
    EXPECT_EQ(seen, *name);
    // The item is the number 7, which has nothing to enumerate.
    EXPECT_EQ(ValueEnumElementsImp(&item, see, &seen), FENLOW_VALUE_INCOMPATIBLE);
}

TEST(HostValues, AreFunctionsThatAreReleasedOnce) {
    struct calls {
        // Serves as the tag of the function, so it is declared outside the block: the release
        // callback still writes to it when the last value goes.
        int32_t sum = 0, releases = 0;
    } made;
    auto add = [](void* tag, uint32_t count, const fenlow_value* arguments, fenlow_value* out) {
        int32_t& sum = static_cast<calls*>(tag)->sum;
        for (uint32_t i = 0; i < count; ++i) sum += api::own(&arguments[i]).get_int();
        ValueIntDataSetImp(out, sum, FENLOW_TYPE_INT, 0);
    };
    {
        host_value function, copy, another, arguments[2], out;
        ValueNativeFunctorSetImp(&function, add, [](void* tag) { ++static_cast<calls*>(tag)->releases; }, &made);
        ValueCopyImp(&copy, &function);
        ValueCopyImp(&another, &copy);
        for (host_value& a : arguments) ValueIntDataSetImp(&a, 20, FENLOW_TYPE_INT, 0);
        EXPECT_TRUE(ValueIsNativeFunctorImp(&copy));
        // out is handed in and receives the result in the same call. 20 + 20 gives 40, after which
        // out holds a number, and calling it fails.
        EXPECT_EQ(ValueInvokeImp(&copy, &out, 2, arguments, &out, nullptr), FENLOW_VALUE_OK);
        EXPECT_EQ((*out).get_int(), 40);
        EXPECT_EQ(ValueInvokeImp(&out, &out, 0, nullptr, &out, nullptr), FENLOW_VALUE_INCOMPATIBLE);
        // Three values share one function, so it is not released while they live; the end of the
        // block then releases it once, not three times.
        EXPECT_EQ(made.releases, 0);
    }
    EXPECT_EQ(made.releases, 1);
}

}  // namespace
