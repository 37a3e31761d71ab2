// The engine's growable sequence: one pointer to a block with the size, the capacity and the items.
#pragma once

#include "foundation/slice.h"
#include "foundation/small_blocks.h"

#include <cassert>
#include <climits>
#include <cstring>
#include <initializer_list>
#include <memory>
#include <new>
#include <utility>

namespace tool {

// Grows to one and a half times its capacity. Most lists of large items have one. Copies have blocks of their own.
template <class T>
class array {
public:
    // An array without items has no block, so making one takes no memory. Every method that reads
    // the block must allow for null.
    array() = default;
    array(std::initializer_list<T> items) : array(slice<T>(items.begin(), items.size())) {}
    explicit array(slice<T> items) { push_range(items); }
    array(const array& other) : array(other.to_slice()) {}
    // Leaves the other array without a block: empty, but still usable.
    array(array&& other) noexcept : block_(std::exchange(other.block_, nullptr)) {}
    ~array() { release(); }
    // Takes its argument by value: the copy or move is done before anything changes here, and the
    // old block goes with `other`. This also makes assigning an array to itself harmless.
    array& operator=(array other) noexcept {
        std::swap(block_, other.block_);
        return *this;
    }

    int size() const { return block_ ? block_->size : 0; }
    int capacity() const { return block_ ? block_->capacity : 0; }
    bool is_empty() const { return size() == 0; }

    T* begin() { return block_ ? items() : nullptr; }
    T* end() { return begin() + size(); }
    const T* begin() const { return const_cast<array*>(this)->begin(); }
    const T* end() const { return begin() + size(); }
    T* data() { return begin(); }
    const T* data() const { return begin(); }

    T& operator[](int index) {
        assert(index >= 0 && index < size());
        return items()[index];
    }
    const T& operator[](int index) const { return const_cast<array&>(*this)[index]; }
    T& front() { return (*this)[0]; }
    T& back() { return (*this)[size() - 1]; }
    const T& front() const { return (*this)[0]; }
    const T& back() const { return (*this)[size() - 1]; }

    // The item, or a shared default one when the index is out of range.
    const T& at(int index) const {
        // The answer is a reference, so the default item has to outlive the call.
        static const T none{};
        return index >= 0 && index < size() ? begin()[index] : none;
    }

    slice<T> to_slice() const { return {begin(), size_t(size())}; }
    operator slice<T>() const { return to_slice(); }

    int push(T item) { return emplace(std::move(item)); }
    template <class... Arguments>
    int emplace(Arguments&&... arguments) {
        // With room left, the item is made in place, and even arguments from this array stay where
        // they are.
        if (size() < capacity()) {
            new (end()) T(std::forward<Arguments>(arguments)...);
        } else {
            // Made before the old block goes: the arguments may lie in it.
            T item(std::forward<Arguments>(arguments)...);
            grow(int64_t(size()) + 1);
            new (end()) T(std::move(item));
        }
        // Counted only after it is made, so a constructor that throws leaves no half-made item in
        // the array. The answer is the index of the new item.
        return block_->size++;
    }
    void push_range(slice<T> more) {
        if (more.is_empty()) return;
        // The range must not lie in this array, as growing would move or free it before it is
        // copied.
        assert(more.end() <= begin() || more.begin() >= end());
        if (more.size() > size_t(capacity() - size())) grow(int64_t(size()) + int64_t(more.size()));
        std::uninitialized_copy(more.begin(), more.end(), end());
        block_->size += int(more.size());
    }
    // Removes and answers the last item; a default one when there is none.
    T pop() {
        if (is_empty()) return T();
        T item = std::move(back());
        // Destroys the item that was moved from; the capacity stays.
        resize(size() - 1);
        return item;
    }

    // An index below 0 means the front, one beyond the end the end.
    int insert(int index, T item) {
        index = std::clamp(index, 0, size());
        // Appends first and then turns the tail: x at index 1 of a, b, c gives a, b, c, x and then
        // a, x, b, c. The iterators are taken after the push, which may have moved the block.
        push(std::move(item));
        std::rotate(begin() + index, end() - 1, end());
        return index;
    }
    void insert_range(int index, slice<T> more) {
        index = std::clamp(index, 0, size());
        push_range(more);
        std::rotate(begin() + index, end() - more.size(), end());
    }
    // The index must be in range. Later items move down by one, so their order stays and their
    // indices change.
    T remove(int index) {
        T item = std::move((*this)[index]);
        std::move(begin() + index + 1, end(), begin() + index);
        resize(size() - 1);
        return item;
    }
    // Index and count must lie within the array: here nothing is clamped, unlike in insert_range.
    void remove_range(int index, int count) {
        std::move(begin() + index + count, end(), begin() + index);
        resize(size() - count);
    }
    // Keeps the order of the others and answers how many went: 1, 2, 3, 4 without the even ones is
    // 1, 3, and the answer 2.
    template <class Test>
    int remove_if(Test&& test) {
        int before = size();
        resize(int(std::remove_if(begin(), end(), test) - begin()));
        return before - size();
    }

    // The first equal item, or -1. Looks at one after the other, so it takes longer in long
    // arrays.
    template <class U>
    int index_of(const U& item) const {
        const T* found = std::find(begin(), end(), item);
        return found == end() ? -1 : int(found - begin());
    }
    template <class U>
    bool contains(const U& item) const {
        return index_of(item) >= 0;
    }

    // New items get their default value. Shrinking keeps the capacity.
    void resize(int size) {
        if (size > capacity()) grow(size);
        // Such types have no destructor to run, so shrinking is only a new size.
        if constexpr (std::is_trivially_copyable_v<T>) {
            if (size > this->size()) std::uninitialized_value_construct(end(), begin() + size);
            // The block is still null when an array that has none is resized to 0.
            if (block_) block_->size = size;
            return;
        }
        while (this->size() < size) {
            // The size follows each item, so that it counts exactly the finished ones if a
            // constructor throws.
            new (end()) T();
            ++block_->size;
        }
        while (this->size() > size) items()[--block_->size].~T();
    }
    // For those who write all new items themselves: these have any value.
    void resize_unset(int size) {
        static_assert(std::is_trivially_copyable_v<T>);
        if (size > capacity()) grow(size);
        if (block_) block_->size = size;
    }
    void resize_fill(int size, const T& item) {
        int before = this->size();
        resize(size);
        // Items that were there before keep their values; when shrinking, the loop doesn't run.
        for (int i = before; i < size; ++i) items()[i] = item;
    }
    // Takes exactly this capacity, without the extra room of grow(), and never shrinks.
    void reserve(int capacity) {
        if (capacity > this->capacity()) reallocate(capacity);
    }
    void clear() { resize(0); }
    // Gives the memory back too.
    void release() {
        if (!block_) return;
        clear();
        // Worked out while the block is still there: without it the capacity would read as 0, and
        // give_back() needs the size that was taken.
        const size_t size = size_of(capacity());
        small_blocks::give_back(std::exchange(block_, nullptr), size);
    }
    void swap(array& other) { std::swap(block_, other.block_); }

    friend bool operator==(const array& a, const array& b) { return a.to_slice() == b.to_slice(); }

private:
    // Aligned at least as strictly as the items, so that they can begin right behind it. For items
    // aligned to 16 bytes the header takes 16 bytes instead of 8.
    struct alignas(alignof(T) > alignof(int) ? alignof(T) : alignof(int)) block {
        int size;
        int capacity;
    };

    static size_t size_of(int capacity) { return sizeof(block) + size_t(capacity) * sizeof(T); }
    // Only for an array that has a block.
    T* items() { return reinterpret_cast<T*>(block_ + 1); }

    // The size comes in 64 bits, so that one more than INT_MAX is seen here instead of wrapping
    // round.
    void grow(int64_t size) {
        if (size > INT_MAX) throw std::bad_alloc();
        constexpr int at_first = sizeof(T) < 32 ? 2 : 1;
        int64_t more = capacity() ? int64_t(capacity()) * 3 / 2 : at_first;
        // The wanted size is the lower bound, because half of a small capacity may be nothing: 1 *
        // 3 / 2 is still 1. Small items pushed one by one get capacities of 2, 3, 4, 6 and 9.
        reallocate(int(std::clamp<int64_t>(more, size, INT_MAX)));
    }

    // On failure the array stays as it was.
    void reallocate(int capacity) {
        const size_t old_size = block_ ? size_of(this->capacity()) : 0;
        if constexpr (std::is_trivially_copyable_v<T>) {
            // Read beforehand, since a first block comes without a valid header.
            const int size = this->size();
            block_ = static_cast<block*>(small_blocks::resize(block_, old_size, size_of(capacity)));
            block_->size = size;
        } else {
            // May throw, so it comes before any item is moved.
            auto* fresh = static_cast<block*>(small_blocks::take(size_of(capacity)));
            fresh->size = size();
            T* to = reinterpret_cast<T*>(fresh + 1);
            for (T& item : *this) {
                // Each item is moved and its old place destroyed at once, so the old block holds
                // nothing alive when it is given back.
                new (to++) T(std::move(item));
                item.~T();
            }
            small_blocks::give_back(block_, old_size);
            block_ = fresh;
        }
        // Set last, as the size of the old block was worked out from the old capacity.
        block_->capacity = capacity;
    }

    block* block_ = nullptr;
};

}  // namespace tool
