// Which kinds of events the scripts of a thread may be waiting for: all others pass by without looking for handlers.
#pragma once

#include "view/events/subscription.h"

#include <string_view>

namespace qjs {

// Grows only: what somebody has waited for once, is looked at from then on.
class event_interest {
public:
    void add(const html::subscription& events) {
        kinds_ |= kinds_of(events);
        if (events.is_sinking) captured_ |= kinds_of(events);
    }
    // Of a property or a method: "onclick", "onKeyDown", "on click at button.ok". Others tell nothing.
    void add_handler(std::string_view name);

    bool covers(const html::event& e) const { return kinds_ & kind_of(e.group(), e.code()); }
    bool captures(const html::event& e) const { return captured_ & kind_of(e.group(), e.code()); }
    // Whether scripts say which parts of a page are the frame of its window.
    bool covers_frames() const { return kinds_ & kind_of(html::event_group::mouse, html::mouse_code::frame_hit_test); }

private:
    static uint32_t kind_of(unsigned group, int code);
    static uint32_t kinds_of(const html::subscription&);

    uint32_t kinds_ = 1;     // notices of the engine and of scripts are always offered
    uint32_t captured_ = 0;  // that some listener hears on their way down
};

}  // namespace qjs
