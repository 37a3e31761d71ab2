// Whatever changes, the page looks as if it had always been so. benchmarks/fuzz/page_changes.cpp tries more.
#include "tests/view/changing_page.h"

#include <gtest/gtest.h>

namespace {

TEST(ChangingPage, LooksAsIfLoadedAnew) {
    for (unsigned seed = 0; seed < 55; ++seed) EXPECT_EQ(tests::difference_after_changes(seed), "") << "seed " << seed;
}

}  // namespace
