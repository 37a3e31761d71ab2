// What went wrong last. The layer's operations answer neutral values when they fail; the reason is here.
#pragma once

#include <string>

namespace wing {

enum class error_code {
    none,
    not_initialized,
    no_current_context,
    invalid_enum,
    invalid_value,
    out_of_memory,
    api_unavailable,
    version_unavailable,
    platform_error,
    format_unavailable,
    no_window_context,
    cursor_unavailable,
    feature_unavailable,
    feature_unimplemented,
    platform_unavailable,
};

struct error_record {
    error_code code = error_code::none;
    std::string text;
};

// Of the calling thread. With a format as of printf, or the code's own text.
__attribute__((format(printf, 2, 3))) void report_error(error_code, const char* format = nullptr, ...);
const error_record& last_error();

}  // namespace wing
