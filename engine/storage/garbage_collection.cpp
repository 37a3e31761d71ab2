#include "storage/garbage_collection.h"

#include "storage/index_tree.h"

namespace storage {

namespace {

oid class_of(const record& r) {
    oid found;
    std::memcpy(&found, r.content().data(), sizeof found);
    return found;
}

// Calls `reach` for all that an object leads to, and `cross` for the pages of an index on the way there. Throws
// dbException when the file is damaged.
template <class Reach, class Cross>
void for_each_reference(dbEngine& database, oid o, const record& r, Reach&& reach, Cross&& cross) {
    if (class_of(r) == dbEngine::index_class) {
        dbIndexTree(database, o).for_each_page([&](oid number, const index_page& page, bool is_leaf) {
            cross(number);
            for (int i = 0; is_leaf && i < page.count(); ++i) reach(page.item(i));
        });
        return;
    }
    dbObjectReader values(r);
    while (values.next()) {
        if (!is_reference(values.kind)) continue;
        // Nobody stores a reference to nothing: the disk has lost a page with others.
        if (!values.as<oid>()) throw dbException(dbException::damaged, "Bad object descriptor");
        reach(values.as<oid>());
    }
}

class collection {
public:
    explicit collection(dbEngine& d) : database_(d), is_reached_(d.end_of_objects()) {}

    // Throws dbException when the file is damaged.
    void mark(std::span<const oid> in_use) {
        for (const oid o : in_use) reach(o);
        reach(database_.root_object());
        while (!waiting_.empty()) {
            const oid next = waiting_.back();
            waiting_.pop_back();
            visit(next);
        }
    }

    // The same as far as it can be read.
    std::vector<bool> find_all() {
        reach(database_.root_object());
        while (!waiting_.empty()) {
            const oid next = waiting_.back();
            waiting_.pop_back();
            try {
                visit(next);
            } catch (const dbException& e) {
                if (e.code != dbException::damaged) throw;
            }
        }
        return std::move(is_reached_);
    }

    void sweep() {
        for (oid o = dbEngine::first_object; o < is_reached_.size(); ++o) {
            if (is_reached_[o] || !database_.has(o)) continue;
            const record r = database_.load(o);
            const oid its_class = r ? class_of(r) : 0;
            if (its_class == dbEngine::descriptor_class) continue;
            if (its_class == dbEngine::index_class) clear_index(o);
            database_.free(o);
        }
    }

private:
    // What can't be found any more stays.
    void clear_index(oid o) {
        try {
            dbIndexTree(database_, o).clear();
        } catch (const dbException& e) {
            if (e.code != dbException::damaged) throw;
        }
    }

    void reach(oid o) {
        if (!o) return;
        if (o >= is_reached_.size()) throw dbException(dbException::damaged, "Bad object descriptor");
        if (is_reached_[o]) return;
        is_reached_[o] = true;
        waiting_.push_back(o);
    }

    void visit(oid o) {
        const record r = database_.load(o);
        if (!r) throw dbException(dbException::damaged, "Bad object descriptor");
        for_each_reference(database_, o, r, [&](oid next) { reach(next); }, [](oid) {});
    }

    dbEngine& database_;
    std::vector<bool> is_reached_;
    std::vector<oid> waiting_;
};

}  // namespace

void collect_garbage(dbEngine& database, std::span<const oid> in_use) {
    collection all(database);
    try {
        all.mark(in_use);
    } catch (const dbException& e) {
        if (e.code == dbException::damaged) return;
        throw;
    }
    all.sweep();
}

std::vector<oid> find_leading_objects(dbEngine& database) {
    constexpr size_t most = 5000;  // that are looked at, the nearest first
    std::vector<bool> is_known(database.end_of_objects());
    std::vector<oid> found, all;
    const auto add = [&](std::vector<oid>& to, oid o) {
        if (o < dbEngine::first_object || o >= is_known.size() || is_known[o]) return;
        is_known[o] = true;
        to.push_back(o);
    };
    add(all, database.root_object());
    for (size_t i = 0; i < all.size() && i < most; ++i) {
        size_t size = 0, references = i == 0;
        const auto next = [&](oid o) { ++references, add(all, o); };
        const auto page = [&](oid o) { add(found, o); };
        try {
            const record r = database.load(all[i]);
            if (!r) continue;
            size = r.content().size();
            add(found, class_of(r));
            for_each_reference(database, all[i], r, next, page);
        } catch (const dbException&) {  // what can't be read can't be copied
        }
        // In larger ones it is their own content that counts.
        if (references && size < references * page_size) found.push_back(all[i]);
    }
    return found;
}

std::vector<bool> find_reachable(dbEngine& database) { return collection(database).find_all(); }

}  // namespace storage
