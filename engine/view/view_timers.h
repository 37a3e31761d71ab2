// Brings the timers of elements to the elements' behaviors.
#pragma once

#include "foundation/dispatch.h"

namespace html {

class view_timers final : public tool::async::timer_cb {
public:
    bool on_timer(const tool::async::timer_def_t&) override;
};

}  // namespace html
