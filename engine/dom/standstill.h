// A time in which hardly any element changes, as when thousands get their styles one after the other. What selectors
// have found out about some of them still holds for the next one.
#pragma once

#include <utility>

namespace html {

class standstill {
public:
    standstill() : around_(std::exchange(number_, ++last_)) {}
    ~standstill() { number_ = around_ ? ++last_ : 0; }
    standstill(const standstill&) = delete;

    // To be called after each change of a state, an attribute or a text, of any element on this thread. Those of names
    // and of the tree are known to ancestor_names.
    static void element_changed() {
        if (number_) number_ = ++last_;
    }
    // Another one after each change; 0 outside of such a time.
    static unsigned number() { return number_; }

private:
    inline static thread_local unsigned number_ = 0, last_ = 0;
    const unsigned around_;
};

}  // namespace html
