// The messages of one view: to whoever listens, and kept for whoever comes later.
#pragma once

#include "foundation/debug_output.h"
#include "foundation/ring_buffer.h"

namespace html {

class view_debug_output final : public debug_output {
public:
    void message(debug_subsystem, debug_severity, const tool::ustring& text) override;
    void tell_host(debug_subsystem, debug_severity, const tool::ustring& text);  // past the debugger
    // Hears everything in the place of the host, and may pass it on.
    void set_debugger(debug_output* debugger) { debugger_ = debugger; }
    debug_output* debugger() const { return debugger_; }
    // Gets first what has been kept, the oldest first. Null when it goes away.
    void set_listener(debug_output*);
    bool keeps_messages = true;

private:
    struct kept_message {
        debug_subsystem subsystem{};
        debug_severity severity{};
        tool::ustring text;
    };
    debug_output *listener_ = nullptr, *debugger_ = nullptr;
    bool listener_listens_ = false, debugger_listens_ = false;  // to a message, now
    tool::ring_buffer<kept_message> kept_{200};
};

}  // namespace html
