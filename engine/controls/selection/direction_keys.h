// Ctrl with the left or the right Shift key alone has writing begin on that side, once both are released.
#pragma once

#include "view/events/event_records.h"

namespace html::behavior {

// A part of a control that people write in; it sees every key that goes down or up there.
class direction_keys {
public:
    // Once both are released, what "dir" is to be: "rtl" or "ltr". Null when nothing changes, as the element runs that
    // way already: many change their keyboard by these keys.
    const char16_t* follow(view&, element&, const event_key&);

private:
    const char16_t* wanted_ = nullptr;
    int held_ = 0;
};

}  // namespace html::behavior
