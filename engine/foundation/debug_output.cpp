#include "foundation/debug_output.h"

namespace html {
namespace {

thread_local debug_output* of_thread;
std::atomic<debug_output*> of_process;

// Sheets and scripts are named by their whole addresses, and many people read logs: "https://me:secret@host/" is
// "https://me:@host/" there.
tool::ustring without_passwords(const tool::ustring& message) {
    constexpr std::u16string_view before_host = u"://";
    std::u16string text(message.view());
    for (size_t at = 0; (at = text.find(before_host, at)) != text.npos;) {
        at += before_host.size();
        const size_t host = std::min(text.find_first_of(u"/?# \n\"'", at), text.size());
        const size_t end = text.substr(at, host - at).rfind(u'@'), colon = text.find(u':', at);
        if (end != text.npos && colon < at + end) text.erase(colon + 1, at + end - colon - 1);
    }
    return text;
}

}  // namespace

void set_thread_debug_output(debug_output* output) { of_thread = output; }
debug_output* thread_debug_output() { return of_thread; }
void set_process_debug_output(debug_output* output) { of_process = output; }
debug_output* process_debug_output() { return of_process; }

void debug_print(debug_subsystem subsystem, debug_severity severity, const char* format,
                 tool::slice<tool::format_argument> arguments) {
    debug_output* output = of_thread ? of_thread : of_process.load();
    if (output) output->message(subsystem, severity, without_passwords(tool::format_wide(format, arguments)));
}

}  // namespace html
