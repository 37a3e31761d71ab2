/*
 * Checks how a distributor shares a length among items with a minimum, a maximum and a weight.
 * Each row adds its items in order, distributes the available length once, then compares the used
 * length, what is left over and the result of each item.
 */
#include "layout/spring_distribution.h"

#include <gtest/gtest.h>

namespace {

using html::flex_distributor;
using html::flex_item;

TEST(SpringDistribution, SharesFreeSpaceByWeight) {
    const int none = gool::unset_int;
    const struct {
        const char* name;
        std::vector<flex_item> items;  // min, max, (result), flex
        int available;
        // Matters where the weights add up to less than 1000, which is one whole unit: with fill,
        // 500 takes 200 * 500 / 1000 = 100 of 200, without it all 200.
        bool fill;
        std::vector<int> results;
        int used;
    } rows[] = {
        {"by weight", {{0, none, 0, 1000}, {0, none, 0, 3000}}, 400, false, {100, 300}, 400},
        {"the last takes the remainder",
         {{0, none, 0, 1000}, {0, none, 0, 1000}, {0, none, 0, 1000}},
         100,
         false,
         {33, 33, 34},
         100},
        {"frozen at a maximum", {{0, 50, 0, 1000}, {0, none, 0, 1000}}, 300, false, {50, 250}, 300},
        {"frozen at a minimum", {{200, none, 0, 1000}, {0, none, 0, 1000}}, 300, false, {200, 100}, 300},
        {"beside fixed ones", {{30, none, 0, 0}, {0, none, 0, 1000}, {20, none, 0, 0}}, 100, false, {30, 50, 20}, 100},
        {"less than one unit leaves some", {{0, none, 0, 500}}, 200, true, {100}, 100},
        {"the same without fill", {{0, none, 0, 500}}, 200, false, {200}, 200},
        {"fixed ones may overflow", {{80, none, 0, 0}, {70, none, 0, 0}}, 100, false, {80, 70}, 150},
        {"a maximum below the base is raised", {{80, 20, 0, 1000}, {0, none, 0, 1000}}, 300, false, {80, 220}, 300},
        {"too little room", {{80, none, 0, 1000}, {70, none, 0, 1000}}, 100, false, {80, 70}, 150},
        {"products beyond 32 bits",
         {{0, none, 0, 900000}, {0, none, 0, 900000}},
         1000000,
         false,
         {500000, 500000},
         1000000},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        flex_distributor springs;
        for (const flex_item& item : row.items) springs.add(item.min, item.max, item.flex);
        EXPECT_EQ(springs.distribute(row.available, row.fill), row.used);
        // Negative when the minimums overflow: 100 - 150 = -50.
        EXPECT_EQ(springs.free(), row.available - row.used);
        for (size_t i = 0; i < row.results.size(); ++i) EXPECT_EQ(springs.result(int(i)), row.results[i]) << i;
        // The places one past the end and one before the start are asked as well, and must add up
        // to 0.
        EXPECT_EQ(springs.result(springs.size()) + springs.result(-1), 0);
    }
}

}  // namespace
