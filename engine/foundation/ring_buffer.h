// The last records of a stream: a ring of fixed room that forgets the oldest.
#pragma once

#include "foundation/array.h"

namespace tool {

template <class T>
class ring_buffer {
public:
    explicit ring_buffer(int room) { items_.resize(room); }

    int size() const { return count_; }
    bool is_full() const { return count_ == items_.size(); }

    void push(T item) {
        if (items_.is_empty()) return;
        items_[(read_ + count_) % items_.size()] = std::move(item);
        if (is_full())
            read_ = (read_ + 1) % items_.size();
        else
            ++count_;
    }
    // The oldest record; an empty one when there is none.
    T pop() {
        if (!count_) return T();
        T item = std::exchange(items_[read_], T());
        read_ = (read_ + 1) % items_.size();
        --count_;
        return item;
    }
    // The i-th newest, 0 being the newest.
    const T& recent(int i) const { return items_[(read_ + count_ - 1 - i) % items_.size()]; }
    void clear() {
        while (count_) pop();
    }

private:
    array<T> items_;
    int read_ = 0, count_ = 0;
};

}  // namespace tool
