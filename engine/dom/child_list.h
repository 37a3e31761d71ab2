// The children of an element. Both ends grow and shrink at no cost: pages are emptied from the front as often as from
// the back.
#pragma once

#include "dom/node.h"

#include <cstring>

namespace html {

// The handles lie side by side in one block, with room for free slots at both ends. Slots outside
// first_ to first_ + size_ are raw memory, and handles are shifted as bytes, which runs no
// constructor or destructor.
class child_list {
public:
    using item = tool::handle<node>;

    child_list() = default;
    ~child_list() { release(); }
    child_list(const child_list&) = delete;

    int size() const { return size_; }
    bool is_empty() const { return !size_; }
    const item* begin() const { return first_; }
    const item* end() const { return first_ + size_; }
    const item& operator[](int i) const { return first_[i]; }
    // front and back need a list that is not empty.
    const item& front() const { return *first_; }
    const item& back() const { return first_[size_ - 1]; }
    tool::slice<item> to_slice() const { return {first_, size_t(size_)}; }

    // The nodes lie outside the list.
    void insert(int index, tool::slice<item> nodes) {
        if (nodes.is_empty()) return;
        // The gap is raw memory, so the handles are constructed in it, not assigned.
        std::uninitialized_copy(nodes.begin(), nodes.end(), open_gap(index, int(nodes.size())));
    }
    // Whoever may be destroyed by it has to be held meanwhile.
    void remove(int index, int count) {
        // After this the shorter side closes the gap. With 10 children, removing 2 at index 1
        // moves one handle up by two slots and advances first_, while the 7 behind stay.
        std::destroy_n(first_ + index, count);
        int behind = size_ - index - count;
        if (index < behind) {
            move(first_ + count, first_, index);
            first_ += count;
        } else {
            move(first_ + index, first_ + index + count, behind);
        }
        size_ -= count;
    }
    void swap(child_list& other) noexcept {
        std::swap(block_, other.block_);
        std::swap(first_, other.first_);
        std::swap(size_, other.size_);
        std::swap(capacity_, other.capacity_);
    }

private:
    static void move(item* to, const item* from, int count) {
        // An empty list may have null pointers, which memmove must not get even for 0 bytes.
        if (count) std::memmove(static_cast<void*>(to), static_cast<const void*>(from), size_t(count) * sizeof(item));
    }

    // The slots returned are raw but already counted in size_, so the caller must fill them at
    // once. The side with fewer handles is the one that moves.
    item* open_gap(int index, int count) {
        int room_before = int(first_ - block_), room_behind = capacity_ - room_before - size_;
        bool at_front = index < size_ - index;
        if ((at_front ? room_before : room_behind) < count) {
            // The new room lies where it was missing.
            int capacity = std::max(2, (size_ + count) * 3 / 2);
            auto* fresh = static_cast<item*>(tool::small_blocks::take(size_t(capacity) * sizeof(item)));
            // For a full block of 4 and one more at the front, the capacity is 5 * 3 / 2 = 7, the
            // old handles start at slot 3, and the new one takes slot 2.
            item* first = at_front ? fresh + capacity - size_ : fresh;
            move(first, first_, size_);
            // Has to come before capacity_ changes, because the old block is given back by its old
            // size.
            free_block();
            block_ = fresh;
            first_ = first;
            capacity_ = capacity;
        }
        if (at_front) {
            move(first_ - count, first_, index);
            first_ -= count;
        } else {
            move(first_ + index + count, first_ + index, size_ - index);
        }
        size_ += count;
        return first_ + index;
    }

    void release() {
        std::destroy_n(first_, size_);
        free_block();
    }
    void free_block() { tool::small_blocks::give_back(block_, size_t(capacity_) * sizeof(item)); }

    item *block_ = nullptr, *first_ = nullptr;
    int size_ = 0, capacity_ = 0;
};

}  // namespace html
