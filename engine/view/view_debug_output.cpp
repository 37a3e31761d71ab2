#include "view/view_debug_output.h"

#include "foundation/scope.h"

namespace html {

// What a listener itself has to say isn't for it.
void view_debug_output::message(debug_subsystem subsystem, debug_severity severity, const tool::ustring& text) {
    debug_output* debugger = debugger_;
    if (!debugger) return tell_host(subsystem, severity, text);
    tool::auto_state away(debugger_, nullptr);
    debugger->message(subsystem, severity, text);
}

void view_debug_output::tell_host(debug_subsystem subsystem, debug_severity severity, const tool::ustring& text) {
    if (debug_output* listener = listener_) {
        tool::auto_state away(listener_, nullptr);
        return listener->message(subsystem, severity, text);
    }
    if (debug_output* host = process_debug_output()) host->message(subsystem, severity, text);
    if (keeps_messages) kept_.push({subsystem, severity, text});
}

void view_debug_output::set_listener(debug_output* listener) {
    listener_ = listener;
    while (listener_ && kept_.size()) {
        kept_message m = kept_.pop();
        listener_->message(m.subsystem, m.severity, m.text);
    }
}

}  // namespace html
