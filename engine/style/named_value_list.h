// A few values by name id: variables and custom properties.
#pragma once

#include "foundation/value.h"

namespace html {

class named_value_list {
public:
    struct item {
        int name = 0;  // an id of the attribute names
        tool::value value;
    };

    bool is_empty() const { return items_.is_empty(); }
    tool::slice<item> items() const { return items_; }
    const tool::value* find(int name) const;
    // False when an equal value is there already.
    bool set(int name, tool::value);
    bool remove(int name);  // false when it isn't there
    void merge(const named_value_list&);
    void clear() { items_.clear(), hash_ = 0; }
    uint32_t hash() const;
    friend bool operator==(const named_value_list&, const named_value_list&);

private:
    tool::array<item> items_;
    mutable uint32_t hash_ = 0;  // 0 until it is asked for
};

// Shared with the parent's style until one of them changes.
using shared_values = tool::handle<const class counted_values>;
class counted_values final : public tool::resource {
public:
    named_value_list list;
};

}  // namespace html
