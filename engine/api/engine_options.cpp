// What hosts decide for the process or for a window.
#include "platform/engine_options.h"

#include "api/window_call.h"
#include "graphics/skia/window_context.h"
#include "net/network_options.h"
#include "script/script_startup.h"
#include "script/script_view.h"
#include "view/input/mouse.h"

namespace {

// Applies a numbered option to the process or to one window. Without a window, set_for_process
// does it directly; with one, set_for_window is called through api::called_window, and only
// options that it doesn't have go on to set_for_process. A value is a number, a flag or a pointer
// to 8-bit text, depending on the option.
tool::string text_of(uintptr_t value) { return tool::string(reinterpret_cast<const char*>(value)); }
void change(const std::function<void(html::network_options&)>& edit) { html::change_network_options(edit); }

bool set_for_process(uint32_t option, uintptr_t value) {
    platform::engine_options& options = platform::options();
    switch (option) {
        case FENLOW_SCRIPT_FEATURES: return options.script_features = unsigned(value), true;
        case FENLOW_GRAPHICS: return xskia::set_default_backend(xskia::backend_kind(value)), true;
        case FENLOW_DEBUG_MODE: return options.debug_mode = value, true;
        case FENLOW_SCALES_SIZES: return options.scales_sizes = value, true;
        case FENLOW_ACCESSIBILITY: return options.answers_accessibility = value, true;
        case FENLOW_WHOLE_WHEEL_NOTCHES: return html::wheel_turns_by_notches = value, true;
        case FENLOW_INIT_SCRIPT: return qjs::set_init_script(text_of(value)), true;
        case FENLOW_CONNECT_TIMEOUT: return change([=](auto& o) { o.connect_timeout = int(value); }), true;
        case FENLOW_SILENCE_TIMEOUT: return change([=](auto& o) { o.silence_timeout = int(value); }), true;
        case FENLOW_UNKNOWN_AUTHORITIES:
            // A value above 2 answers false, and && then skips the edit, so the earlier setting
            // stays.
            return value <= 2 && (change([=](auto& o) { o.authorities = html::unknown_authority(value); }), true);
        case FENLOW_RESPONSE_LIMIT: return change([=](auto& o) { o.size_limit = int(value); }), true;
        case FENLOW_OWN_HTTP_CLIENT: return change([=](auto& o) { o.uses_own_client = value; }), true;
        // The lambda captures the pointer, not the text, which is read when the edit runs.
        case FENLOW_AUTHORITIES: return change([=](auto& o) { o.trusted_authorities = text_of(value); }), true;
        case 11: return true;  // old programs set it
        default: return false;
    }
}

// Nothing for options that windows don't have.
std::optional<bool> set_for_window(html::view& v, uint32_t option, uintptr_t value) {
    switch (option) {
        case FENLOW_ON_GLASS: return v.set_media_var(u"on-glass", value != 0), true;
        case FENLOW_DEBUG_MODE: return v.set_debug(value), true;
        case FENLOW_IS_MAIN_WINDOW: return v.is_main_window = value, true;
        case FENLOW_SCALES_SIZES:
            // The flag has to change before on_resolution_changed, which gets the same resolution
            // again. A view that is no qjs::xview has no flag to set, but is still told, and the
            // answer is true.
            if (auto* with_scripts = tool::as<qjs::xview>(&v)) with_scripts->scales_sizes = value != 0;
            return v.on_resolution_changed(v.pixels_per_inch()), true;
        case 1:
        case 12: return true;  // old programs ask so whether there is such a window
        default: return {};
    }
}

}  // namespace

fenlow_bool FenlowSetOptionImp(fenlow_window window, uint32_t option, uintptr_t value) {
    if (!window) return set_for_process(option, value);
    // The outer optional is empty when the call gave no answer, and the host gets false. The inner
    // one is empty when windows don't have the option: FENLOW_CONNECT_TIMEOUT with a window
    // changes the timeout of the whole process.
    const std::optional<std::optional<bool>> done = api::called_window(window).call(&set_for_window, option, value);
    return done && (done->has_value() ? **done : set_for_process(option, value));
}
