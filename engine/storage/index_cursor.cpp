/*
 * Walks the items of an index in key order, up or down and between optional bounds, and finds its
 * place again when the index changes meanwhile. index_path keeps one step for each level from the
 * root to a leaf: start() sets it just before the first item, and move() goes on by one.
 * dbIndexCursor::next() relies on move() while index_changes stays the same; otherwise
 * find_place() builds a new path and looks for the last item given.
 */
#include "storage/index_cursor.h"

namespace storage {

void index_path::start(bool forward, const tool::bytes* key, edge e) {
    steps_.clear();
    if (tree_.head_.height) descend(tree_.head_.root, forward, key, e);
}

// In the leaf, to the place before the first item on the way.
void index_path::descend(oid number, bool forward, const tool::bytes* key, edge e) {
    // Leaves have height 1. In a tree of height 3 with two steps kept, move() stands at height 2
    // and this goes on at 1.
    for (auto height = tree_.head_.height - uint32_t(steps_.size()); height > 0; --height) {
        const dbPageCache::page memory = tree_.database_.read_page(number);
        const index_page page = tree_.view(memory, height);
        int at = forward ? 0 : page.count();
        if (key) at = e == below ? page.lower_bound(*key) : page.upper_bound(*key);
        // move() steps before it reads, so going forward the leaf's place is one too low: −1 for
        // its first item.
        steps_.push_back({number, height == 1 && forward ? at - 1 : at});
        if (height > 1) number = page.item(at);
    }
}

bool index_path::move(bool forward) {
    while (!steps_.empty()) {
        const auto height = tree_.head_.height + 1 - uint32_t(steps_.size());
        const dbPageCache::page memory = tree_.database_.read_page(steps_.back().page);
        const index_page page = tree_.view(memory, height);
        const int at = steps_.back().at += forward ? 1 : -1;
        if (at < 0 || at >= page.item_count()) {
            // This page is used up; the next turn moves its parent on to the neighbouring child.
            steps_.pop_back();
        } else if (height > 1) {
            descend(page.item(at), forward, nullptr, below);
        } else {
            const tool::bytes key = page.key(at);
            key_.assign(key.begin(), key.end());
            item_ = page.item(at);
            return true;
        }
    }
    return false;
}

// ---- The cursor

dbIndexCursor::dbIndexCursor(dbEngine& d, oid index, const key_range& range, bool is_ascending)
    : database_(d), index_(index), is_ascending_(is_ascending) {
    begin();
    const auto copy = [&](const std::optional<index_key>& key, std::optional<bytes>& out) {
        if (!key) return;
        tree_->check(*key);
        out.emplace(key->content.begin(), key->content.end());
    };
    copy(range.from, is_ascending ? first_ : last_);
    copy(range.till, is_ascending ? last_ : first_);
    with_first_ = is_ascending ? range.with_from : range.with_till;
    with_last_ = is_ascending ? range.with_till : range.with_from;
    const tool::bytes start = first_ ? tool::bytes(first_->data(), first_->size()) : tool::bytes();
    // Going down from 20, included, among 10, 20, 20, 30 in one leaf: above gives place 3, and the
    // first move() lands on 2, the last 20.
    path_->start(is_ascending, first_ ? &start : nullptr,
                 is_ascending == with_first_ ? index_path::below : index_path::above);
}

void dbIndexCursor::begin() {
    changes_ = database_.index_changes;
    path_.reset();
    path_.emplace(tree_.emplace(database_, index_));
}

oid dbIndexCursor::next() {
    if (has_ended_) return 0;
    const bool is_there = changes_ == database_.index_changes ? path_->move(is_ascending_) : find_place();
    if (is_there && last_) {
        const int order = compare_keys(tree_->keys(), path_->key(), {last_->data(), last_->size()});
        // Beyond the last key means greater on the way up, but smaller on the way down.
        has_ended_ = order == 0 ? !with_last_ : (order > 0) == is_ascending_;
    }
    if (!is_there || has_ended_) {
        has_ended_ = true;
        return item_ = 0;
    }
    const tool::bytes key = path_->key();
    // item_ is 0 before the first item, so an empty key isn't taken for a repeated one.
    const bool is_equal = item_ && key == tool::bytes(key_.data(), key_.size());
    equals_before_ = is_equal ? equals_before_ + 1 : 0;
    key_.assign(key.begin(), key.end());
    return item_ = path_->item();
}

// After a change of the index.
bool dbIndexCursor::find_place() {
    // Must come before begin(), which sets changes_ anew.
    const auto changes = int64_t(database_.index_changes - changes_);
    begin();
    const tool::bytes key(key_.data(), key_.size());
    const auto start = [&] {
        path_->start(is_ascending_, &key, is_ascending_ ? index_path::below : index_path::above);
    };
    start();
    // Each change can have moved it by one.
    for (int64_t i = 0; i <= equals_before_ + changes && path_->move(is_ascending_) && path_->key() == key; ++i) {
        if (path_->item() != item_) continue;
        equals_before_ = i;
        return path_->move(is_ascending_);
    }
    // It is gone, and what came after it has taken its place.
    start();
    for (int64_t i = 0; path_->move(is_ascending_); ++i) {
        if (i < equals_before_ && path_->key() == key) continue;
        // next() adds the one again if the key is the same. When B of A, B, C under one key is
        // removed after it was given, equals_before_ goes from 1 to 0 and back to 1, now the place
        // of C.
        --equals_before_;
        return true;
    }
    return false;
}

}  // namespace storage
