#include "foundation/small_blocks.h"

#include <gtest/gtest.h>

#include <cstring>
#include <set>
#include <thread>
#include <vector>

namespace {

using namespace tool;

TEST(SmallBlocks, KeepTheirContentAsTheyGrow) {
    auto* text = static_cast<char*>(small_blocks::take(3));
    std::memcpy(text, "ab", 3);
    size_t size = 3;
    for (size_t next : {40, 512, 513, 100'000, 200'000, 16}) {
        text = static_cast<char*>(small_blocks::resize(text, size, next));
        EXPECT_STREQ(text, "ab") << next;
        size = next;
    }
    small_blocks::give_back(text, size);
}

TEST(SmallBlocks, ComeBackToWhoeverNeedsThem) {
    constexpr int many = 5000;
    std::set<void*> places;
    for (int round = 0; round < 50; ++round) {
        std::vector<void*> made;
        std::thread([&] {
            for (int i = 0; i < many; ++i) made.push_back(small_blocks::take(200));
        }).join();
        places.insert(made.begin(), made.end());
        for (void* block : made) small_blocks::give_back(block, 200);
    }
    EXPECT_LT(places.size(), 3 * many);
}

}  // namespace
