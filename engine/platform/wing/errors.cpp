/*
 * Keeps the last error of each thread as a code and a text. A new report replaces the one before,
 * and reading doesn't clear it, so an old error is still there after later successes.
 */
#include "platform/wing/errors.h"

#include <cstdarg>
#include <cstdio>

namespace wing {
namespace {

const char* text_of(error_code code) {
    switch (code) {
        case error_code::not_initialized: return "The WING library is not initialized";
        case error_code::no_current_context: return "There is no current context";
        case error_code::invalid_enum: return "Invalid argument for enum parameter";
        case error_code::invalid_value: return "Invalid value for parameter";
        case error_code::out_of_memory: return "Out of memory";
        case error_code::api_unavailable: return "The requested API is unavailable";
        case error_code::version_unavailable: return "The requested API version is unavailable";
        case error_code::platform_error: return "A platform-specific error occurred";
        case error_code::format_unavailable: return "The requested format is unavailable";
        case error_code::no_window_context: return "The specified window has no context";
        case error_code::cursor_unavailable: return "The specified cursor shape is unavailable";
        case error_code::feature_unavailable: return "The requested feature cannot be implemented for this platform";
        case error_code::feature_unimplemented:
            return "The requested feature has not yet been implemented for this platform";
        case error_code::platform_unavailable: return "The requested platform is unavailable";
        default: return "ERROR: UNKNOWN WING ERROR";
    }
}

thread_local error_record last;

}  // namespace

void report_error(error_code code, const char* format, ...) {
    // Longer messages are cut to 1023 characters and the closing zero. Formatting goes here first,
    // so an argument may point into the text of the record that is about to be replaced.
    char text[1024];
    if (format) {
        va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(text, sizeof text, format, arguments);
        va_end(arguments);
    }
    last = {code, format ? text : text_of(code)};
}

// The reference is to the thread's one record, and its next report changes what the holder sees.
// Copy it to keep it.
const error_record& last_error() { return last; }

}  // namespace wing
