#include "storage/garbage_collection.h"

#include "storage/index_tree.h"

namespace storage {

namespace {

oid class_of(const record& r) {
    oid found;
    std::memcpy(&found, r.content().data(), sizeof found);
    return found;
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

    bool has_reached(oid o) const { return is_reached_[o]; }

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
        if (class_of(r) == dbEngine::index_class) {
            dbIndexTree(database_, o).for_each_page([&](oid, const index_page& page, bool is_leaf) {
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

bool is_reachable(dbEngine& database, oid wanted) {
    collection all(database);
    try {
        all.mark({});
    } catch (const dbException& e) {
        if (e.code != dbException::damaged) throw;
    }
    return all.has_reached(wanted);
}

}  // namespace storage
