/*
 * Checks that an index keeps its keys in order and its pages in shape, on a database held in
 * memory. Keys go in and out through dbIndexTree, dbIndexCursor walks over them, and the outcome
 * is compared with plain lists or with the number of keys on each page. An index is known by its
 * oid alone: many calls build the tree object anew from database and oid, so what it holds must be
 * found again from these two. The random choices have fixed seeds, so a failure can be repeated.
 */
#include "storage/index_cursor.h"
#include "tests/storage/disk_in_memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

namespace {

using namespace storage;

struct Index : testing::Test {
    // Must stand before the database, which opens it when constructed and whose file refers to it
    // until the end.
    tests::disk disk;
    dbEngine database{disk.open(), true};

    // Takes a reference because the key points at the caller's number; a parameter by value would
    // be gone on return. With a literal, the key is good until the end of the full expression.
    static index_key key(const int& number) {
        return {value_kind::integer, {reinterpret_cast<const tool::byte*>(&number), sizeof number}};
    }
    static index_key key(std::string_view text) {
        return {value_kind::text, {reinterpret_cast<const tool::byte*>(text.data()), text.size()}};
    }
    // Its pages, by how many keys they have: "257 255 / 1".
    std::string shape(oid index) {
        std::string pages;
        bool was_leaf = true;
        dbIndexTree(database, index).for_each_page([&](oid, const index_page& page, bool is_leaf) {
            // The leaves come first, then the pages above them. For leaves of 255 and 257 keys
            // under a page with one, this appends "255", " 257" and, on the change from leaf to
            // inner page, " / 1".
            pages += (pages.empty() ? "" : was_leaf && !is_leaf ? " / " : " ") + std::to_string(page.count());
            was_leaf = is_leaf;
        });
        return pages;
    }
};

TEST_F(Index, SplitsFullPages) {
    const oid index = dbIndexTree::create(database, value_kind::integer, true);
    for (int i = 0; i < 511; ++i) dbIndexTree(database, index).insert(key(i), oid(5000 + i));
    EXPECT_EQ(shape(index), "511");
    dbIndexTree(database, index).insert(key(511), 5511);
    // 255 + 257 = 512: the leaves still hold all the keys, so the one in the page above is an
    // extra that only guides the search.
    EXPECT_EQ(shape(index), "255 257 / 1");
    for (int i = 0; i < 512; ++i) EXPECT_TRUE(dbIndexTree(database, index).remove(key(i)));
    // An index without keys has no pages left to visit.
    EXPECT_EQ(shape(index), "");
}

TEST_F(Index, RefusesWhatItCannotTake) {
    const oid index = dbIndexTree::create(database, value_kind::text, true);
    const std::string longest(2040, 'x');
    dbIndexTree tree(database, index);
    EXPECT_TRUE(tree.insert(key(longest), 5000));
    // In a unique index a second object for the same key is refused, unless the last argument asks
    // to replace the first, as in the next call.
    EXPECT_FALSE(tree.insert(key(longest), 5001));
    EXPECT_TRUE(tree.insert(key(longest), 5002, true));
    EXPECT_EQ(tree.search({}), std::vector<oid>{5002});
    // 2041 bytes are one too many. The tree is used again after each of these exceptions, so a
    // refused key must leave it as it was.
    EXPECT_THROW(tree.insert(key(longest + "x"), 5003), dbException);
    EXPECT_THROW(tree.insert(key(1), 5003), dbException);
    EXPECT_THROW(dbIndexCursor(database, index, {{}, key(1)}), dbException);
    tree.insert(key(""), 5004);
    database.commit();  // nothing is half done
}

// The longest keys leave a page room for one of them.
TEST_F(Index, TakesTheLongestKeysInAnyOrder) {
    // The steps share no factor with 1000, so each number comes up once: ascending with 1,
    // descending with 999 (0, 999, 998...), scattered with 377.
    for (const int step : {1, 999, 377}) {
        const oid index = dbIndexTree::create(database, value_kind::text, true);
        std::vector<oid> expected(1000);
        std::iota(expected.begin(), expected.end(), 5000);
        for (int i = 0, n = 0; i < 1000; ++i, n = (n + step) % 1000) {
            // 2040 bytes that differ only in the last three. Adding 1000 and dropping the first
            // digit keeps the zeros in front (7 becomes "007"), so the order of texts is that of
            // the numbers.
            const std::string text = std::string(2037, 'x') + std::to_string(1000 + n).substr(1);
            ASSERT_TRUE(dbIndexTree(database, index).insert(key(text), oid(5000 + n)));
        }
        EXPECT_EQ(dbIndexTree(database, index).search({}), expected);
    }
}

TEST_F(Index, RemovesAnyOfManyEqualKeys) {
    const oid index = dbIndexTree::create(database, value_kind::integer, false);
    std::vector<oid> objects(10000);
    std::iota(objects.begin(), objects.end(), 5000);
    for (const oid o : objects) dbIndexTree(database, index).insert(key(1), o);
    std::shuffle(objects.begin(), objects.end(), std::mt19937(1));
    // The key alone doesn't tell which entry is meant. The object does, and with far more equal
    // keys than the 511 that fill a page, it may be several pages away from the first one.
    for (const oid o : objects) ASSERT_TRUE(dbIndexTree(database, index).remove(key(1), o));
    EXPECT_EQ(shape(index), "");
}

// Against a sorted list, with everything that an index does.
TEST_F(Index, KeepsItsOrder) {
    const oid index = dbIndexTree::create(database, value_kind::text, false);
    std::vector<std::pair<std::string, oid>> expected;
    std::mt19937 random(3);
    const auto less = [](const auto& a, const std::string& b) { return a.first < b; };
    for (int i = 0; i < 9000; ++i) {
        dbIndexTree tree(database, index);
        // 2500 rounds insert in six cases of eight, the next 1500 in only two, so that pages both
        // split and empty.
        const bool grows = i % 4000 < 2500;
        if (random() % 8 < (grows ? 6 : 2) || expected.empty()) {
            // Long ones, too: pages with few keys, and many pages with equal ones.
            std::string text(random() % 50 ? random() % 9 : 2030 + random() % 11, char('a' + random() % 3));
            // The suffix is cut to what fits into 2040 bytes: a text of 2039 gets one digit, one
            // of 2040 none.
            if (random() % 9)
                text += std::to_string(random() % 1000).substr(0, std::min<size_t>(3, 2040 - text.size()));
            ASSERT_TRUE(tree.insert(key(text), oid(5000 + i)));
            const auto place = std::lower_bound(expected.begin(), expected.end(), text, less);  // before equal ones
            expected.insert(place, {text, oid(5000 + i)});
        } else {
            const auto gone = expected.begin() + int(random() % expected.size());
            ASSERT_TRUE(tree.remove(key(gone->first), gone->second));
            // No number is given out twice, so the same pair can't be found again, though equal
            // keys may remain.
            ASSERT_FALSE(tree.remove(key(gone->first), gone->second));
            expected.erase(gone);
        }
        if (i % 500) continue;
        ASSERT_EQ(tree.count(), expected.size());
        std::vector<oid> all, found;
        for (const auto& item : expected) all.push_back(item.second);
        ASSERT_EQ(tree.search({}), all);
        dbIndexCursor backwards(database, index, {}, false);
        while (const oid o = backwards.next()) found.insert(found.begin(), o);
        ASSERT_EQ(found, all);
    }
}

TEST_F(Index, GivesTheItemsBetweenTwoKeys) {
    const oid index = dbIndexTree::create(database, value_kind::integer, false);
    for (int i = 1; i < 10; ++i) dbIndexTree(database, index).insert(key(i), oid(i));
    // Named, because the cursor is used after the statement that makes it, and a key only points
    // at its number.
    const int three = 3, seven = 7;
    const struct {
        bool with_from, with_till, is_ascending;
        const char* items;
    } rows[] = {{true, true, true, "34567"},
                {true, false, true, "3456"},
                {false, true, true, "4567"},
                {true, false, false, "6543"},
                {false, true, false, "7654"}};
    for (const auto& row : rows) {
        dbIndexCursor cursor(database, index, {key(three), key(seven), row.with_from, row.with_till}, row.is_ascending);
        std::string items;
        while (const oid o = cursor.next()) items += std::to_string(o);
        EXPECT_EQ(items, row.items);
    }
}

TEST_F(Index, IsWalkedThroughWhileItChanges) {
    const oid index = dbIndexTree::create(database, value_kind::integer, false);
    const auto fill = [&] {
        dbIndexTree(database, index).clear();
        // 600 items each with the keys 0 and 1, more than a page holds, so the cursor has to cross
        // pages among equal keys.
        for (int i = 0; i < 1200; ++i) dbIndexTree(database, index).insert(key(i / 600), oid(5000 + i));
    };
    for (const bool is_ascending : {true, false}) {
        // Each item is removed when the cursor has given it: none is left out.
        fill();
        dbIndexCursor cursor(database, index, {}, is_ascending);
        int count = 0;
        for (; const oid o = cursor.next(); ++count)
            EXPECT_TRUE(dbIndexTree(database, index).remove(key(int(o - 5000) / 600), o));
        EXPECT_EQ(count, 1200);
        EXPECT_EQ(dbIndexTree(database, index).count(), 0u);
        // Others come and go beside it: none comes twice.
        fill();
        dbIndexCursor steady(database, index, {}, is_ascending);
        std::vector<oid> found;
        for (oid added = 9000; const oid o = steady.next(); ++added) {
            found.push_back(o);
            // The new keys lie behind the cursor, -1 when it goes up and 9 when it goes down. They
            // may split pages or shift items, but must not show up in the walk.
            dbIndexTree(database, index).insert(key(is_ascending ? -1 : 9), added);
        }
        EXPECT_EQ(found.size(), 1200u);
        std::sort(found.begin(), found.end());
        EXPECT_EQ(std::unique(found.begin(), found.end()), found.end());
    }
}

}  // namespace
