#include "view/view_debug_output.h"

#include "foundation/scope.h"

namespace html {

// What a listener itself has to say isn't for it. It may go while it listens.
void view_debug_output::message(debug_subsystem subsystem, debug_severity severity, const tool::ustring& text) {
    if (!debugger_ || debugger_listens_) return tell_host(subsystem, severity, text);
    tool::auto_state listening(debugger_listens_, true);
    debugger_->message(subsystem, severity, text);
}

void view_debug_output::tell_host(debug_subsystem subsystem, debug_severity severity, const tool::ustring& text) {
    if (listener_ && !listener_listens_) {
        tool::auto_state listening(listener_listens_, true);
        return listener_->message(subsystem, severity, text);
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
