/*
 * Holds one library_state for each thread, with its platform table, windows and input. `init`
 * picks the table: X11, or the null platform when any will do and X11 has failed, with the reason
 * left in why_unseen. `open_window` starts the layer by itself, refuses a window that nobody would
 * see, and otherwise has window_registry list it and tie it to its controller. `terminate`
 * destroys the windows before it drops the table, and a later `init` starts afresh.
 */
#include "platform/wing/wing.h"

#include "foundation/debug_output.h"
#include "foundation/dispatch.h"
#include "foundation/thread_state.h"
#include "platform/gamepad/joystick.h"
#include "platform/wing/errors.h"
#include "platform/wing/library_state.h"

#include <cstdio>

namespace wing {

// Takes windows into the layer's list and out of it.
class window_registry {
public:
    // A null window means that the platform could make none; it passes through, and the controller
    // stays unattached. Otherwise attach_window comes last, so that the controller finds the
    // window listed and tied to it.
    static tool::handle<window> add(tool::handle<window> w, window_controller& c) {
        if (!w) return nullptr;
        library_state::instance().windows.push_back(w);
        w->controller_object_ = &c.controller_object();
        w->controller_ = &c;
        c.attach_window(*w);
        return w;
    }

    // `keep` holds the window to the end, since the list may have the last other handle to it.
    // Both fields are emptied before detach_window, so a controller that destroys the window from
    // there isn't detached twice. `object` holds the controller's object until the return.
    static void remove(window& w) {
        tool::handle<window> keep(&w);
        tool::handle<tool::resource> object = std::exchange(w.controller_object_, nullptr);
        if (window_controller* c = std::exchange(w.controller_, nullptr)) c->detach_window();
        w.hide();
        w.close_native();
        std::erase(library_state::instance().windows, keep);
    }
};

library_state& library_state::instance() { return tool::state_of_thread<library_state>(); }

library_state::~library_state() {
    if (!platform) return;
    stop_event_loop();
    // The copy on the heap is never freed, so the table's count can't reach 0 when this state
    // goes.
    if (!windows.empty()) new std::shared_ptr(platform);  // windows that the thread has left open still hold it
}

bool init(platform_id wanted) {
    library_state& library = library_state::instance();
    if (wanted == platform_id::null) library.why_unseen.clear();  // as it is asked for
    if (library.platform) return true;
    if (wanted != platform_id::any && wanted != platform_id::x11 && wanted != platform_id::null) {
        report_error(error_code::platform_unavailable, "The requested platform is not supported");
        return false;
    }
    if (wanted != platform_id::null) library.platform = create_x11_platform();
    // X11 asked for by name gets no substitute: after a failure the table stays null, and `init`
    // returns false.
    if (!library.platform && wanted != platform_id::x11) {
        // Read before anything else can report an error over it.
        if (wanted == platform_id::any) library.why_unseen = last_error().text;
        library.platform = create_null_platform();
    }
    if (!library.platform) return false;
    start_event_loop();
    refresh_monitors();
    return true;
}

// Closes the windows and restores the gamma while the table still lives. The loop takes the last
// window anew each time, because `destroy_window` shortens the list that an iterator would be
// walking.
void terminate() {
    library_state& library = library_state::instance();
    if (!library.platform) return;
    while (!library.windows.empty()) destroy_window(*library.windows.back());
    for (const tool::handle<monitor>& m : library.monitors) m->restore_gamma();
    stop_joysticks();
    stop_event_loop();
    library.platform = nullptr;
    library.why_unseen.clear();
    library.monitors.clear();
    library.input = {};
    library.focused = library.active = {};
    library.focus_changed = false;
}

platform_id platform() {
    const auto& table = library_state::instance().platform;
    return table ? table->id() : platform_id::any;
}

platform_table* get_platform_table() { return library_state::instance().platform.get(); }

// A program whose window nobody sees would run on for ever, and keep its files to itself.
static void refuse_window(const std::string& why) {
    // Passed as an argument, so that a percent sign in the text isn't read as a format.
    report_error(error_code::platform_unavailable, "%s", why.c_str());
    if (html::thread_debug_output() || html::process_debug_output())
        html::debug_printf(html::debug_subsystem::markup, html::debug_severity::rejected, "No window can open. %s\n",
                           why.c_str());
    else
        std::fprintf(stderr, "No window can open. %s\n", why.c_str());
}

tool::handle<window> open_window(const window_hints& hints, window_controller& controller, window* owner) {
    if (!check_context_settings(hints.context) || !init()) return nullptr;
    if (const std::string& why = library_state::instance().why_unseen; !why.empty()) return refuse_window(why), nullptr;
    window_hints exact = hints;
    // Each side is mended by itself: 0 by 300 opens as 10 by 300.
    if (exact.size.width <= 0) exact.size.width = 10;
    if (exact.size.height <= 0) exact.size.height = 10;
    tool::handle<window> w = window_registry::add(get_platform_table()->open_window(exact, owner), controller);
    if (!w || hints.state <= window_state::hidden) return w;
    if (hints.state == window_state::maximized) w->maximize();
    w->show(hints.focused);
    return w;
}

tool::handle<window> adopt_window(native_id id, window_controller& controller) {
    return init() ? window_registry::add(get_platform_table()->adopt_window(id), controller) : nullptr;
}

void destroy_window(window& w) { window_registry::remove(w); }

window* window_from_native(native_id id) {
    for (const tool::handle<window>& w : all_windows()) {
        // Either id will do. Only windows of the calling thread are in the list.
        if (w->native() == id || w->drawable() == id) return w.get();
    }
    return nullptr;
}

const std::vector<tool::handle<window>>& all_windows() { return library_state::instance().windows; }

bool is_key_down(int key) {
    if (!get_platform_table()) return report_error(error_code::not_initialized), false;
    // Checked before the cast below, which would turn a negative key into a huge index.
    if (key < keys::space || key >= keys::count) {
        report_error(error_code::invalid_enum, "Invalid key %i", key);
        return false;
    }
    return library_state::instance().input.keys[size_t(key)];
}

bool is_button_down(mouse_button button) {
    const auto& buttons = library_state::instance().input.buttons;
    return size_t(button) < buttons.size() && buttons[size_t(button)];
}

int held_modifiers() { return library_state::instance().input.modifiers; }

double get_time() { return double(tool::async::clock_ms()) / 1000; }

tool::handle<cursor> create_cursor(const picture& p, gool::point hot_spot) {
    if (!init()) return nullptr;
    if (p.size.width > 0 && p.size.height > 0) return get_platform_table()->create_cursor(p, hot_spot);
    report_error(error_code::invalid_value, "Invalid image dimensions for cursor");
    return nullptr;
}

tool::handle<cursor> create_standard_cursor(cursor_shape shape) {
    if (!init()) return nullptr;
    // A theme reads them from files.
    tool::handle<cursor>& kept = get_platform_table()->cursors[{int(shape), 0}];
    // `kept` refers into the table, so a new cursor stays there for the next call. A failure
    // leaves it null, and is tried again.
    if (!kept) kept = get_platform_table()->create_standard_cursor(shape);
    return kept;
}

}  // namespace wing
