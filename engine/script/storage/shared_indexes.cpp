// Indexes that lie in another storage as well, and what is left of them when their own one closes. Scripts have one
// object for all.
#include "script/storage/storage_classes.h"
#include "storage/index_cursor.h"

#include <algorithm>

namespace qjs {

using namespace storage;

index_content open_storage::content_of(const script_index& i) {
    return use([&](dbEngine& database) {
        const dbIndexTree tree(database, i.number);
        index_content all{tree.keys(), tree.is_unique(), {}};
        index_path way(tree);
        way.start(true);
        while (way.move(true)) {
            const tool::bytes key = way.key();
            all.items.emplace_back(std::vector(key.begin(), key.end()), object(value_kind::object, way.item()));
        }
        return all;
    });
}

// 0 when nobody knows any more what was in it.
oid open_storage::number_of(script_index& i, JSValueConst object) {
    if (i.storage == this) return i.number;
    for (const index_copy& c : index_copies_) {
        if (c.source == &i) return c.number;
    }
    if (!i.content && !i.storage->is_open()) return 0;
    index_copy made{hvalue::hold(object), &i, 0};
    renew(made);
    i.storage->is_open() ? index_copies_.push_back(made) : take_over(made);
    return made.number;
}

// As its own storage has it now.
void open_storage::renew(index_copy& c) {
    open_storage& from = *c.source->storage;
    const uint64_t now = from.is_open() ? from.database_->index_changes : 0;
    if (c.number && from.is_open() && c.changes == now) return;
    if (!c.source->content && !from.is_open()) return;
    const index_content all = c.source->content ? *c.source->content : from.content_of(*c.source);
    if (!c.number) c.number = dbIndexTree::create(*database_, all.keys, all.is_unique);
    dbIndexTree tree(*database_, c.number);
    tree.clear();
    for (const auto& [key, object] : all.items)
        tree.insert({all.keys, {key.data(), key.size()}}, number_of(object.get()));
    c.changes = now;
}

// The storage of an index closes, or is closed: from now on it belongs here.
void open_storage::take_over(const index_copy& c) {
    script_index& i = *c.source;
    i.storage->forget_index(i.number);
    i.storage = this;
    i.number = c.number;
    i.content.reset();
    indexes_[i.number] = &i;
}

std::exception_ptr open_storage::renew_index_copies(const open_storage* closing) {
    std::exception_ptr failure;
    std::erase_if(index_copies_, [&](index_copy& c) {
        const std::exception_ptr why = attempt([&] { renew(c); });
        if (!failure) failure = why;
        if (why || (c.source->storage->is_open() && c.source->storage != closing)) return false;
        take_over(c);
        return true;
    });
    return failure;
}

}  // namespace qjs
