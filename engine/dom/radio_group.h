// Radio buttons of which one is chosen at a time.
#pragma once

#include "dom/element.h"

namespace html {

// Those with a name are a group within their form or fieldset, the others within their parent.
class radio_group {
public:
    explicit radio_group(const element& button);

    tool::array<tool::handle<element>> members() const;
    element* find_checked() const;  // null while none is chosen
    bool has(const element& button) const;

    element* around;
    tool::ustring name;

private:
    // The next one below the group's element, until the answer is true.
    element* find(const std::function<bool(element&)>& is_wanted) const;

    int tag_;
};

}  // namespace html
