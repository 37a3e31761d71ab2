// Ways through an index, item by item.
#pragma once

#include "storage/index_tree.h"

namespace storage {

// Holds as long as the index doesn't change.
class index_path {
public:
    enum edge { below, above };

    explicit index_path(const dbIndexTree& tree) : tree_(tree) {}

    // To the edge of all items with this key, or to the end of the index where the way begins. The first item is
    // reached by the first move.
    void start(bool forward, const tool::bytes* key = nullptr, edge = below);
    bool move(bool forward);  // false at the end

    tool::bytes key() const { return {key_.data(), key_.size()}; }
    oid item() const { return item_; }
    oid page() const { return steps_.back().page; }
    int place_in_page() const { return steps_.back().at; }

private:
    struct step {
        oid page;
        int at;
    };
    void descend(oid page, bool forward, const tool::bytes* key, edge);

    const dbIndexTree& tree_;
    std::vector<step> steps_;
    std::vector<tool::byte> key_;
    oid item_ = 0;
};

// Goes on after any change: behind the item that it gave last, or behind the place where that was.
class dbIndexCursor {
public:
    dbIndexCursor(dbEngine&, oid index, const key_range&, bool is_ascending = true);
    oid next();  // 0 at the end

private:
    using bytes = std::vector<tool::byte>;
    void begin();
    bool find_place();

    dbEngine& database_;
    const oid index_;
    const bool is_ascending_;
    std::optional<bytes> first_, last_;  // in the direction of the way
    bool with_first_ = true, with_last_ = true;

    std::optional<dbIndexTree> tree_;
    std::optional<index_path> path_;
    uint64_t changes_ = 0;  // that the path knows
    bytes key_;
    oid item_ = 0;
    int64_t equals_before_ = 0;  // with the same key
    bool has_ended_ = false;
};

}  // namespace storage
