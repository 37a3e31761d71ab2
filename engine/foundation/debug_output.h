// Messages for developers: what markup, styles and scripts got wrong.
#pragma once

#include "foundation/text_format.h"

namespace html {

enum class debug_subsystem { markup = 0, css_script = 1, css = 2, script = 3 };
enum class debug_severity { info = 0, ignored = 1, rejected = 2 };

// Receives messages: a view for its thread, or the host for the process.
class debug_output {
public:
    virtual ~debug_output() = default;
    virtual void message(debug_subsystem, debug_severity, const tool::ustring& text) = 0;
};

// The thread's receiver comes first; without any, messages are dropped.
void set_thread_debug_output(debug_output*);
debug_output* thread_debug_output();
void set_process_debug_output(debug_output*);
debug_output* process_debug_output();

void debug_print(debug_subsystem, debug_severity, const char* format, tool::slice<tool::format_argument>);

// The format is that of foundation/text_format.h: %s an 8-bit text, %S a wide one, %d an integer.
template <class... Arguments>
void debug_printf(debug_subsystem subsystem, debug_severity severity, const char* format,
                  const Arguments&... arguments) {
    const tool::format_argument list[] = {arguments..., 0};
    debug_print(subsystem, severity, format, {list, sizeof...(arguments)});
}

}  // namespace html
