// What was typed and deleted in a field, step by step, to be taken back.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace html::behavior {

// Positions count UTF-16 units.
struct edit_step {
    int at = 0;
    tool::ustring removed, inserted;  // what stood there, and what stands there now
};

class edit_history {
public:
    bool is_empty() const { return steps_.is_empty(); }
    void clear() { steps_.clear(); }
    edit_step take_last() { return steps_.pop(); }

    // Typing and deleting go on with the last step where they continue at its place. With `replaces`, the last step has
    // made room for what is inserted.
    void add_insertion(int at, tool::wchars, bool replaces);
    void add_removal(int at, tool::wchars);
    // Of a password: nothing of it stays in memory.
    void keep_secret() { is_secret_ = true; }

private:
    tool::ustring own_copy(tool::wchars) const;

    tool::array<edit_step> steps_;
    bool is_secret_ = false;
};

}  // namespace html::behavior
