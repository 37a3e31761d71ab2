// What a disk loses must not take more along.
#include "storage/garbage_collection.h"
#include "storage/object_records.h"
#include "tests/storage/disk_in_memory.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using namespace storage;
using tests::disk;

// A note's text is one letter repeated, chosen by its number, so has() can tell an intact note
// from a lost or overwritten one without keeping the texts.
struct StorageDamage : testing::Test {
    disk on;
    std::vector<oid> notes;

    // Runs body as one whole session: open, collect what is unreachable, change, close. The
    // collection has to come before body: space wrongly taken for free is then handed out to what
    // body writes.
    template <class Body>
    static void change(disk& d, Body&& body) {
        dbEngine database(d.open(), true, 16);
        dbClassTable classes(database);
        collect_garbage(database);
        body(database, classes);
        database.close(find_leading_objects(database));
    }
    static void write(dbClassTable& classes, oid o, size_t size) {
        dbObjectWriter values;
        values.add_text(std::string(size, char('a' + o % 26)));
        classes.store(o, "Note", value_kind::list, 1, values);
    }
    // Looks at the last 100 bytes only, since the record holds more than the text. Notes must
    // therefore have at least 100 letters; note 27 has to end in 100 times 'b'.
    static bool has(const dbEngine& database, oid o) {
        const record r = database.load(o);
        if (!r) return false;
        const tool::bytes text = r.content().skip(r.content().size() - 100);
        return std::ranges::count(text, tool::byte('a' + o % 26)) == 100;
    }
    void write_notes(int count) {
        change(on, [&](dbEngine& database, dbClassTable& classes) {
            dbObjectWriter list;
            for (int i = 0; i < count; ++i) {
                write(classes, notes.emplace_back(database.new_oid()), 600);
                list.add(value_kind::object, notes.back());
            }
            // The root refers to each note, so that a collection finds them all in use.
            database.set_root_object(database.new_oid());
            classes.store(database.root_object(), "", value_kind::list, uint32_t(count), list);
        });
    }
};

TEST_F(StorageDamage, TakesNoMoreThanThePageHeld) {
    write_notes(1000);
    for (size_t page = 0; page < on.content.size(); page += page_size) {
        disk damaged;
        damaged.content = on.content;
        std::fill_n(damaged.content.begin() + std::ptrdiff_t(page), page_size, tool::byte());
        SCOPED_TRACE("page " + std::to_string(page / page_size));
        // Two times: what one start gives free, the next one would overwrite.
        for (int i = 0; i < 2; ++i)
            change(damaged, [](dbEngine& database, dbClassTable& classes) {
                // Nothing refers to these: they are there to take whatever space counts as free.
                for (int n = 0; n < 20; ++n) write(classes, database.new_oid(), 600);
            });
        const dbEngine again(damaged.open(), true);
        // A stretch of 4096 bytes touches at most eight records longer than 600 bytes: six whole
        // ones and one cut at either end.
        EXPECT_LE(std::ranges::count_if(notes, [&](oid o) { return !has(again, o); }), 8);
        // The list of all notes is still there, too.
        const record root = again.load(again.root_object());
        ASSERT_TRUE(root);
        dbObjectReader list(root);
        // The reader gives one value ahead of those added to the writer; it is stepped over.
        EXPECT_TRUE(list.next());
        for (const oid o : notes) EXPECT_TRUE(list.next() && list.as<oid>() == o);
    }
}

TEST_F(StorageDamage, IsToldWhenTheEndIsMissing) {
    write_notes(100);
    const auto count = [&](const dbEngine& database) {
        return std::ranges::count_if(notes, [&](oid o) { return has(database, o); });
    };
    for (const size_t size : {1, 4095, 4096, 20000, 40000}) {
        disk cut;
        cut.content = on.content;
        cut.content.resize(on.content.size() - 8192 - size);  // what comes last is a spare copy
        const auto whole = cut.content;
        EXPECT_THROW(dbEngine(cut.open(), true), dbException) << size;
        EXPECT_TRUE(cut.content == whole) << "nothing is overwritten";
        const auto left = count(dbEngine(cut.open(), false));
        // Each 600 bytes cut off may cost a note, and 20 more are allowed for: with 40000 bytes
        // gone, 80 - 66 = 14 must remain.
        EXPECT_GE(left, 80 - long(size) / 600) << "the rest can be read";
        EXPECT_LE(left, 100);
    }
}

// The list of all notes is written anew with each one, so it comes last. There are so many that the index has moved,
// too.
TEST_F(StorageDamage, FindsWhatIsLeftWithoutTheEnd) {
    for (const int count : {900, 9000}) {
        notes.clear(), on = {};
        change(on, [&](dbEngine& database, dbClassTable& classes) {
            database.set_root_object(database.new_oid());
            for (int i = 1; i <= count; ++i) {
                write(classes, notes.emplace_back(database.new_oid()), 700);
                // The list is stored and committed 90 times whatever the count: with each tenth
                // note of 900, with each hundredth of 9000.
                if (i % (count / 90)) continue;
                dbObjectWriter list;
                for (const oid o : notes) list.add(value_kind::object, o);
                classes.store(database.root_object(), "", value_kind::list, uint32_t(i), list);
                database.commit();
            }
        });
        on.content.resize(on.content.size() / 20 * 19 + 1);
        const dbEngine cut(on.open(), false);
        const record root = cut.load(cut.root_object());
        ASSERT_TRUE(root);
        dbObjectReader list(root);
        EXPECT_TRUE(list.next());
        int left = 0;
        while (list.next()) left += has(cut, list.as<oid>());
        // Only notes named by the list that was found are counted, so an early, short list would
        // fail as well: of 900 notes more than 810 must be there.
        EXPECT_GT(left, count / 10 * 9);
    }
}

// As earlier versions left them when they had lost marks.
TEST_F(StorageDamage, KeepsWhatLiesInOnePlaceWithAnother) {
    write_notes(3);
    const auto index = [&](uint32_t copy) { return on.content.data() + page_size + copy * 40960 + notes[0] * 4; };
    // The first note gets the entry of the next number, so both lead to one place. Both copies of
    // the index are changed, so it doesn't matter which is read.
    for (uint32_t copy : {0, 1}) std::memcpy(index(copy), index(copy) + 4, 4);
    const auto replace_first = [&](dbEngine& database, dbClassTable& classes) {
        // Storing the first note anew gives up the place it shared. If that counted as free, one
        // of the 20 notes below could overwrite the neighbour that still lies there.
        write(classes, notes[0], 600);
        database.commit();
        for (int n = 0; n < 20; ++n) write(classes, database.new_oid(), 600);
    };
    change(on, replace_first);
    const dbEngine again(on.open(), true);
    for (const oid o : notes) EXPECT_TRUE(has(again, o));
}

}  // namespace
