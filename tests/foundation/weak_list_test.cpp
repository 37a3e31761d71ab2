/*
 * Adds a hundred listeners to a weak list, then removes some, lets others die and adds again, to
 * see that the living are listed once each, in the order they came.
 */
#include "foundation/weak_list.h"

#include <gtest/gtest.h>

namespace {

struct listener final : tool::resource_x<listener>, tool::weakable {
    explicit listener(int number) : number(number) {}
    const int number;
};

TEST(WeakList, HoldsEachOnceInTheOrderOfComing) {
    std::vector<tool::handle<listener>> all;
    for (int i = 0; i < 100; ++i) all.push_back(new listener(i));
    tool::weak_list<listener> list;
    auto add_all = [&] {
        for (const auto& one : all) list.add(*one);
    };
    auto numbers = [&] {
        std::vector<int> found;
        for (const auto& one : list.living()) found.push_back(one->number);
        return found;
    };
    add_all();
    for (int i : {3, 50, 99}) list.remove(*all[size_t(i)]);
    all.erase(all.begin() + 10, all.begin() + 90);
    EXPECT_EQ(numbers(), (std::vector{0, 1, 2, 4, 5, 6, 7, 8, 9, 90, 91, 92, 93, 94, 95, 96, 97, 98}));
    for (int round = 0; round < 10; ++round) {
        add_all();
        // The handle is a temporary, so each listener dies at the end of this statement and its -1
        // must not turn up below.
        for (int i = 0; i < 50; ++i) list.add(*tool::handle<listener>(new listener(-1)));
    }
    // 3 and 99 were removed but still live, so adding them again puts them at the end; 50 went
    // with the erased ones.
    EXPECT_EQ(numbers(), (std::vector{0, 1, 2, 4, 5, 6, 7, 8, 9, 90, 91, 92, 93, 94, 95, 96, 97, 98, 3, 99}));
}

}  // namespace
