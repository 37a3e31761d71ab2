#include "foundation/debug_output.h"

namespace html {
namespace {

thread_local debug_output* of_thread;
std::atomic<debug_output*> of_process;

}  // namespace

void set_thread_debug_output(debug_output* output) { of_thread = output; }
debug_output* thread_debug_output() { return of_thread; }
void set_process_debug_output(debug_output* output) { of_process = output; }
debug_output* process_debug_output() { return of_process; }

void debug_print(debug_subsystem subsystem, debug_severity severity, const char* format,
                 tool::slice<tool::format_argument> arguments) {
    debug_output* output = of_thread ? of_thread : of_process.load();
    if (output) output->message(subsystem, severity, tool::format_wide(format, arguments));
}

}  // namespace html
