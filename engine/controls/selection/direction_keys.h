// Ctrl with the left or the right Shift key alone has writing begin on that side, once both are released.
#pragma once

#include "view/events/event_records.h"

namespace html::behavior {

// A part of a control that people write in; it sees every key that goes down or up there.
class direction_keys {
public:
    void follow(view&, element&, const event_key&);

private:
    const char16_t* wanted_ = nullptr;  // for the "dir" attribute
    int held_ = 0;
};

}  // namespace html::behavior
