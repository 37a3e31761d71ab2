// An element of a circular doubly linked list; T derives from it.
#pragma once

namespace tool {

template <class T>
class l2elem {
public:
    l2elem() = default;
    l2elem(const l2elem&) noexcept {}  // a copy stands alone
    l2elem& operator=(const l2elem&) noexcept { return *this; }
    ~l2elem() { unlink(); }

    T* next() const { return static_cast<T*>(next_); }
    T* prev() const { return static_cast<T*>(prev_); }
    bool is_alone() const { return next_ == this; }

    void link_after(l2elem& other) {
        unlink();
        prev_ = &other;
        next_ = other.next_;
        next_->prev_ = other.next_ = this;
    }
    void link_before(l2elem& other) { link_after(*other.prev_); }
    void unlink() {
        prev_->next_ = next_;
        next_->prev_ = prev_;
        next_ = prev_ = this;
    }

private:
    l2elem* next_ = this;
    l2elem* prev_ = this;
};

}  // namespace tool
