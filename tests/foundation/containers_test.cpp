/*
 * Exercises the containers one by one, each test with a fresh object: how they grow, what
 * positions out of range do, and what becomes of indices, handles and links when something is
 * removed. The tests share no state, so they can run in any order.
 */
#include "foundation/byte_set.h"
#include "foundation/dictionary.h"
#include "foundation/linked_list.h"
#include "foundation/ring_buffer.h"
#include "foundation/stream.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;

TEST(Array, GrowsByHalf) {
    array<string> items;
    std::vector<int> capacities;
    for (int i = 0; i < 7; ++i) {
        // The pushed value lies in the array itself, so push must not lose it when it moves the
        // items to a larger block.
        items.push(items.is_empty() ? string("x") : items[0]);
        capacities.push_back(items.capacity());
    }
    // From 2 on, a full array grows by half, rounded down: 2 to 3, 3 to 4, 4 to 6, 6 to 9.
    // Shrinking to 2 items below keeps the 9.
    EXPECT_EQ(capacities, (std::vector<int>{2, 2, 3, 4, 6, 6, 9}));
    items.resize(2);
    items.resize(5);
    EXPECT_EQ(items.capacity(), 9);
    // Growing again gives empty items and not the old "x". at answers a position out of range with
    // an empty item as well.
    EXPECT_TRUE(items[4].is_empty());
    EXPECT_TRUE(items.at(-1).is_empty());
}

TEST(Array, InsertsAndRemovesAnywhere) {
    array<int> items{1, 2, 3};
    // Positions out of range are moved to the nearest end: -4 inserts at the front and 100 at the
    // back.
    items.insert(-4, 0);
    items.insert_range(100, slice<int>(std::array{8, 9}.data(), 2));
    EXPECT_EQ(items, (array<int>{0, 1, 2, 3, 8, 9}));
    EXPECT_EQ(items.remove(1), 1);
    items.remove_range(1, 2);
    EXPECT_EQ(items, (array<int>{0, 8, 9}));
}

TEST(Array, TakesWhatIsWrittenToAStream) {
    array<char> items;
    mem_stream_o<char> stream(items);
    EXPECT_TRUE(stream.write("hello") && stream.write("you"));
    EXPECT_EQ(items.to_slice(), chars("helloyou"));
}

TEST(Dictionary, FindsItsItemsSmallAndLarge) {
    dictionary<ustring, int> map;
    for (int i = 0; i < 1000; ++i) {
        // The letters vary in number and repeat between keys, and the last character, 0x100 + i,
        // makes each key unique.
        ustring key(size_t(i % 10 + 1), char16_t('a' + i / 10 % 26));
        key += char16_t(0x100 + i);
        EXPECT_EQ(map.get_or_add_index(key), i);
        EXPECT_EQ(map.get_or_add_index(key), i);
        map[key] = i;
    }
    EXPECT_EQ(*map.find(map.at(777).key), 777);
    ustring first = map.at(0).key, last = map.at(999).key;
    EXPECT_TRUE(map.remove(first));
    EXPECT_EQ(map.get_index(first), -1);
    // Removing an item moves those behind it up by one, so indices kept from before no longer
    // hold.
    EXPECT_EQ(map.get_index(last), 998);
    map.clear();
    EXPECT_EQ(map.find(last), nullptr);
}

struct pooled : resource {
    explicit pooled(int n) : n(n) {}
    // Only seven hashes exist, so 5 and 103 collide and equals has to tell them apart.
    uint32_t hash() const { return uint32_t(n % 7); }
    bool equals(const pooled& other) const { return n == other.n; }
    int n;
};

TEST(HandlePool, SharesEqualObjectsAndForgetsUnusedOnes) {
    handle_pool<pooled> pool;
    auto kept = pool.intern(pooled(5));
    EXPECT_EQ(pool.intern(pooled(5)), kept);
    EXPECT_FALSE(pool.wants_purge());
    // The handles returned here are dropped at once, so these 150 objects are unused and the purge
    // takes them, while the one held by kept stays.
    for (int i = 100; i < 250; ++i) pool.intern(pooled(i));
    EXPECT_TRUE(pool.wants_purge());
    EXPECT_EQ(pool.purge().size(), 150);
    EXPECT_EQ(pool.intern(pooled(5)), kept);
}

TEST(ByteSet, HoldsEightIds) {
    byte_set8 set;
    for (uint8_t id = 1; id <= 8; ++id) EXPECT_TRUE(set.add(id));
    // Eight ids fill the set, so another one is refused.
    EXPECT_FALSE(set.add(9));
    EXPECT_EQ(set.index_of(3), 6);
    EXPECT_TRUE(set.remove(5));
    EXPECT_EQ(set.index_of(1), 7) << "those behind the removed one stay";
    EXPECT_EQ(set.count(), 7);
    EXPECT_EQ(byte_set8().count(), 0);
}

TEST(RingBuffer, ForgetsTheOldest) {
    ring_buffer<int> ring(3);
    // The fourth value overwrites the 1. recent counts back from the newest, pop takes the oldest,
    // and an empty ring gives 0.
    for (int i = 1; i <= 4; ++i) ring.push(i);
    EXPECT_EQ(ring.recent(0), 4);
    EXPECT_EQ(ring.pop(), 2);
    EXPECT_EQ(ring.pop(), 3);
    EXPECT_EQ(ring.pop(), 4);
    EXPECT_EQ(ring.pop(), 0);
}

TEST(LinkedList, UnlinksTwice) {
    struct item : l2elem<item> {
    } a, b, c;
    b.link_after(a);
    c.link_after(b);
    b.unlink();
    b.unlink();
    EXPECT_EQ(a.next(), &c);
    // The links form a ring, so behind the last element comes the first again. An element that has
    // been taken out is alone, and a second unlink changes nothing.
    EXPECT_EQ(c.next(), &a);
    EXPECT_TRUE(b.is_alone());
}

}  // namespace
