// The program may stop at any write, and the disk may lose or tear what it hadn't flushed: the file then shows the last
// commit, or the one in progress.
#include "storage/garbage_collection.h"
#include "storage/index_tree.h"
#include "storage/object_records.h"
#include "tests/storage/disk_in_memory.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

using namespace storage;
using tests::disk;

// All that can be reached from the root object: of each object a number for its bytes, of an index what it finds.
using state = std::map<oid, size_t>;

size_t number_of(const void* bytes, size_t size) {
    return std::hash<std::string_view>()({static_cast<const char*>(bytes), size});
}

state content_of(dbEngine& database) {
    state found;
    std::vector<oid> waiting{database.root_object()};
    while (!waiting.empty()) {
        const oid next = waiting.back();
        waiting.pop_back();
        if (!next || found.contains(next)) continue;
        const record r = database.load(next);
        if (!r) throw dbException(dbException::damaged, "a reference leads nowhere");
        found[next] = number_of(r.content().data(), r.content().size());
        if (r.content()[0] == dbEngine::index_class && r.content()[1] == 0) {
            const std::vector<oid> items = dbIndexTree(database, next).search({});
            found[next] = number_of(items.data(), items.size() * sizeof(oid));
            waiting.insert(waiting.end(), items.begin(), items.end());
            continue;
        }
        dbObjectReader values(r);
        while (values.next()) {
            if (is_reference(values.kind)) waiting.push_back(values.as<oid>());
        }
    }
    return found;
}

// A database at work.
class history {
public:
    // With so many objects of 1 to 3 kB from the start, some of which every transaction replaces.
    explicit history(unsigned seed, size_t old_objects = 0) : random_(seed), old_(old_objects) {
        open();
        for (oid& o : old_) o = database_->new_oid(), store(o, 1000 + below(2000));
    }

    void open() {
        classes_.reset();
        database_.emplace(on.open(), true, 8);  // so that pages are written before their time
        classes_.emplace(*database_);
        collect_garbage(*database_);
    }
    void reopen() {
        database_->close(find_leading_objects(*database_));
        open();
    }

    // Stores some objects, forgets others, and commits.
    void transaction() {
        for (int i = below(4); i >= 0; --i) {
            if (objects_.empty() || below(3) == 0) objects_.push_back(database_->new_oid());
            if (below(5) == 0) {
                const auto gone = objects_.begin() + below(int(objects_.size()));
                if (index_ && below(2)) dbIndexTree(*database_, index_).remove(key_of(*gone), *gone);
                objects_.erase(gone);
            }
        }
        for (const oid o : objects_) {
            if (database_->has(o) && below(4)) continue;
            constexpr int sizes[] = {1, 9, 80, 5000, 4088};
            store(o, sizes[below(5)]);
            if (!index_) index_ = dbIndexTree::create(*database_, value_kind::integer, false);
            if (below(2)) dbIndexTree(*database_, index_).insert(key_of(o), o);
        }
        for (size_t i = 0; i < old_.size() / 250; ++i) store(old_[size_t(below(int(old_.size())))], 1000 + below(2000));
        dbObjectWriter all;
        for (const oid o : objects_) all.add(value_kind::object, o);
        for (const oid o : old_) all.add(value_kind::object, o);
        all.add(value_kind::index, index_);
        if (!database_->root_object() || below(5) == 0) database_->set_root_object(database_->new_oid());
        classes_->store(database_->root_object(), "", value_kind::list, uint32_t(objects_.size() + old_.size() + 1),
                        all);

        states.push_back(
            {SIZE_MAX, content_of(*database_)});  // also when the commit fails, it may have reached the disk
        database_->commit();
        states.back().committed_at = on.log.size();
    }

    struct committed {
        size_t committed_at;  // after so many steps
        state content;
    };
    disk on;
    std::vector<committed> states{{0, {}}};
    dbEngine& database() { return *database_; }

private:
    int below(int end) { return int(random_() % unsigned(end)); }
    void store(oid o, int size) {
        dbObjectWriter values;
        const std::vector<tool::byte> text(size_t(size), tool::byte(below(256)));
        values.add_bytes({text.data(), text.size()});
        classes_->store(o, "Thing", value_kind::list, 1, values);
    }
    index_key key_of(oid o) {
        key_ = int(o % 7);
        return {value_kind::integer, {reinterpret_cast<const tool::byte*>(&key_), sizeof key_}};
    }

    std::mt19937 random_;
    std::optional<dbEngine> database_;
    std::optional<dbClassTable> classes_;
    std::vector<oid> objects_, old_;
    oid index_ = 0;
    int key_ = 0;
};

// What the disk may hold after a number of steps.
class images {
public:
    explicit images(const disk& d) : log_(d.log) {}

    size_t steps() const { return taken_; }
    bool take_step() {
        if (taken_ == log_.size()) return false;
        since_.push_back(&log_[taken_++]);
        if (!since_.back()->written.empty()) return true;
        flushed_ = image(false);
        since_.clear();
        return true;
    }
    // Of the writes since the last flush, sectors may be missing.
    disk image(bool loses_writes) {
        disk made = flushed_;
        for (const disk::step* s : since_) {
            for (size_t at = 0; at < s->written.size(); at += 512) {
                if (!loses_writes || random_() % 2) made.write(s->place + uint32_t(at), s->written.data() + at, 512);
            }
        }
        return made;
    }

private:
    const std::vector<disk::step>& log_;
    size_t taken_ = 0;
    disk flushed_;
    std::vector<const disk::step*> since_;
    std::mt19937 random_;
};

void expect_sound(disk image, const history& h, size_t steps) {
    SCOPED_TRACE("after step " + std::to_string(steps));
    image.room = -1;
    image.loses_data = false;
    size_t last = h.states.size() - 1;
    while (h.states[last].committed_at > steps) --last;
    try {
        // Who only reads sees the same, and leaves the file alone.
        std::optional<state> read;
        const size_t writes = image.log.size();
        if (constexpr size_t is_initialised = 8; image.content.size() > 8 && image.content[is_initialised]) {
            dbEngine reader(image.open(), false, 8);
            read = content_of(reader);
        }
        EXPECT_EQ(image.log.size(), writes);
        dbEngine opened(image.open(), true);
        const state shown = content_of(opened);
        if (read) EXPECT_TRUE(*read == shown);
        EXPECT_TRUE(shown == h.states[last].content ||
                    (last + 1 < h.states.size() && shown == h.states[last + 1].content));
        collect_garbage(opened);
        dbIndexTree::create(opened, value_kind::text, true);  // the next transaction keeps it
        opened.close(find_leading_objects(opened));
        dbEngine again(image.open(), true);
        EXPECT_EQ(content_of(again), shown);
    } catch (const dbException& e) {
        ADD_FAILURE() << e.what();
    }
}

TEST(StorageCrash, ShowsTheLastCommitOrTheOneInProgress) {
    history h(7);
    for (int i = 0; i < 12; ++i) {
        h.transaction();
        if (i % 4 == 3) h.reopen();
    }
    images all(h.on);
    do {
        expect_sound(all.image(false), h, all.steps());
        expect_sound(all.image(true), h, all.steps());
    } while (all.take_step());
}

// Each page that tells what is free moves before it changes, and may push others aside.
TEST(StorageCrash, GivesNothingAwayInLargeFiles) {
    for (const unsigned seed : {1, 2, 3}) {
        history h(seed, 2000);
        for (int i = 0; i < 60; ++i) {
            h.transaction();
            ASSERT_EQ(h.database().mend_bitmap(), 0u) << "after commit " << i << ", seed " << seed;
            if (i % 20 == 19) h.reopen();
        }
        images all(h.on);
        while (all.take_step()) {
            if (all.steps() % 311 == 0) expect_sound(all.image(true), h, all.steps());
        }
    }
}

// The program goes on as if nothing had happened, and the disk has room again a little later.
TEST(StorageCrash, SavesAllOnceAFullDiskHasRoomAgain) {
    for (int room = 0; room < 120; room += 3) {
        history h{unsigned(room)};
        for (int i = 0; i < 3; ++i) h.transaction();
        h.on.room = room;
        for (int i = 0; i < 4; ++i) {
            try {
                h.transaction();
            } catch (const dbException&) {
                expect_sound(h.on, h, h.on.log.size());
            }
        }
        h.on.room = -1;
        ASSERT_NO_THROW(h.transaction());
        EXPECT_EQ(h.database().mend_bitmap(), 0u);
        expect_sound(h.on, h, h.on.log.size());
    }
}

TEST(StorageCrash, WritesNothingOnceTheDiskHasLostSomething) {
    history h(1);
    h.transaction();
    h.on.loses_data = true;
    EXPECT_THROW(h.transaction(), dbException);
    h.on.loses_data = false;
    const size_t steps = h.on.log.size();
    EXPECT_THROW(h.transaction(), dbException);
    EXPECT_EQ(h.on.log.size(), steps);
    expect_sound(h.on, h, steps);
}

}  // namespace
