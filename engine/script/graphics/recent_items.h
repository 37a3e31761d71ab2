// A cache that forgets what nobody has asked for lately.
#pragma once

#include <unordered_map>

namespace qjs {

// Keeps at least the items that were found or added last, as many as `enough`, and at most twice as many. Keys are
// also found by whatever the hash takes.
template <class Key, class Item, class Hash, size_t enough>
class recent_items {
public:
    // Null for none. Valid until the next call.
    template <class Wanted>
    Item* find(const Wanted& wanted) {
        if (auto known = recent_.find(wanted); known != recent_.end()) return &known->second;
        auto known = older_.find(wanted);
        if (known == older_.end()) return nullptr;
        make_room();
        auto moved = recent_.insert(older_.extract(known));
        return &moved.position->second;
    }
    Item& add(Key key, Item item) {
        make_room();
        return recent_.insert_or_assign(std::move(key), std::move(item)).first->second;
    }

private:
    using items = std::unordered_map<Key, Item, Hash, std::equal_to<>>;

    void make_room() {
        if (recent_.size() < enough) return;
        older_ = std::move(recent_);
        recent_.clear();
    }

    items recent_, older_;
};

}  // namespace qjs
