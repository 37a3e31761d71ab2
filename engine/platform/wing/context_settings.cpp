/*
 * Decides whether a set of context settings is acceptable, and reports the reason when it isn't.
 * The enumerated choices are checked first, then the version, and then, for client API 1 alone,
 * the profile and forward compatibility. Checking stops at the first failure, so a refused set
 * leaves one error behind.
 */
#include "platform/wing/errors.h"
#include "platform/wing/window_hints.h"

namespace wing {
namespace {

bool check_version(const context_settings& s) {
    static constexpr struct {
        int client_api, major, last_minor;
    } known[] = {{1, 1, 5}, {1, 2, 1}, {1, 3, 3}, {2, 1, 1}, {2, 2, 0}};
    bool valid = s.major >= 1 && s.minor >= 0;
    // A major version without a row passes with any minor from 0 up. For API 1, 3.4 fails because
    // the row for 3 ends at 3, while 4.9 passes.
    for (const auto& row : known) {
        if (row.client_api == s.client_api && row.major == s.major) valid = valid && s.minor <= row.last_minor;
    }
    if (!valid)
        report_error(error_code::invalid_value,
                     s.client_api == 1 ? "Invalid OpenGL version %i.%i" : "Invalid OpenGL ES version %i.%i", s.major,
                     s.minor);
    return valid;
}

bool check_profile(const context_settings& s) {
    if (s.profile < 0 || s.profile > 2) {
        report_error(error_code::invalid_enum, "Invalid OpenGL profile 0x%08X", unsigned(s.profile));
        return false;
    }
    // Profile 0 passes with any version; the others need 3.2, so 3.1 is refused.
    if (s.profile && (s.major < 3 || (s.major == 3 && s.minor < 2))) {
        report_error(error_code::invalid_value, "Context profiles are only defined for OpenGL version 3.2 and above");
        return false;
    }
    if (s.forward_compatible && s.major < 3) {
        report_error(error_code::invalid_value,
                     "Forward-compatibility is only defined for OpenGL version 3.0 and above");
        return false;
    }
    return true;
}

}  // namespace

bool check_context_settings(const context_settings& s) {
    const struct {
        int value;
        const char* problem;
    } choices[] = {{s.creation_api, "Invalid context creation API 0x%08X"},
                   {s.client_api, "Invalid client API 0x%08X"},
                   {s.robustness, "Invalid context robustness mode 0x%08X"},
                   {s.release_behavior, "Invalid context release behavior 0x%08X"}};
    for (const auto& choice : choices) {
        if (choice.value >= 0 && choice.value <= 2) continue;
        report_error(error_code::invalid_enum, choice.problem, unsigned(choice.value));
        return false;
    }
    // With client API 0 the version and profile aren't looked at, whatever they hold.
    if (!s.client_api) return true;
    return check_version(s) && (s.client_api != 1 || check_profile(s));
}

}  // namespace wing
