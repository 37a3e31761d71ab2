// The names of events, as scripts and hosts write them.
#pragma once

#include "foundation/text.h"
#include "view/events/event_records.h"

#include <string_view>

namespace html {

struct event_name {
    std::string_view script_name, engine_name;
    unsigned group;
    int code;
    int reason = -1;  // −1 stands for any
};

// By either name, whatever its case; null for an unknown one.
const event_name* find_event_name(tool::wchars);
const event_name* find_event_name(unsigned group, int code, int reason);

}  // namespace html
