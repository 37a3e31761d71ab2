// The order of one round: what the user and the desktop did, posted work and timers, updates, painting.
#include "foundation/dispatch.h"
#include "foundation/wake_source.h"
#include "platform/gamepad/joystick.h"
#include "platform/wing/library_state.h"

#include <algorithm>

namespace wing {

class event_loop {
public:
    template <class Call>
    static void each_window(Call&& call) {
        // Walks a copy of the list, because a call may open or close windows and so change the
        // list itself. The copied handles also keep the windows alive until the walk ends.
        for (const tool::handle<window>& w : std::vector(all_windows())) call(*w);
    }

    static void send(window& w, window_event e) {
        e.window = &w;
        if (w.controller_) w.controller_->on_window_event(e);
    }

    static void send_due_events() {
        each_window([](window& w) {
            if (auto reason = std::exchange(w.close_requested_, std::nullopt))
                handle_native_event(w, native::close_requested{*reason});
            // The flag is cleared before the event goes out, so an update that the handler asks
            // for stays due for the next round.
            if (w.update_requested_.exchange(false)) send(w, {.kind = event_kind::update});
        });
        const int64_t now = tool::async::clock_ms();
        // Painting has a walk of its own, so that the updates of all windows are done before the
        // first of them paints.
        each_window([now](window& w) {
            if (w.next_refresh_ <= now) w.update_now();
        });
    }

    static bool is_closing_due() {
        return std::any_of(all_windows().begin(), all_windows().end(),
                           [](const tool::handle<window>& w) { return w->close_requested_.has_value(); });
    }

    // Milliseconds until the next of them; -1 when there is none.
    static int next_due_ms() {
        int soonest = library_state::instance().focus_changed ? 0 : -1;
        // A negative value means that nothing is due yet, so the first time replaces it and later
        // ones only shorten it: 40 and then 16 give 16.
        auto add = [&soonest](int64_t ms) { soonest = int(soonest < 0 ? ms : std::min<int64_t>(soonest, ms)); };
        for (const tool::handle<window>& w : all_windows()) {
            if (w->close_requested_ || w->update_requested_) add(0);
            // An overdue refresh would come out negative and read as nothing due, so it counts as
            // 0.
            if (w->is_seen() && w->wants_refresh_) add(std::max<int64_t>(0, w->next_refresh_ - tool::async::clock_ms()));
        }
        return soonest;
    }
};

namespace {

// Joins what ends the sleep of the thread.
class platform_source final : public tool::async::wake_source {
public:
    void add_descriptors(std::vector<pollfd>& list) override { get_platform_table()->add_descriptors(list); }
    int next_due_ms() override {
        const int platform = get_platform_table()->next_due_ms(), windows = event_loop::next_due_ms();
        // When one side is -1, the larger is the only real wait: -1 and 30 give 30. Two real waits
        // give the shorter, and two of -1 stay -1.
        return platform < 0 || windows < 0 ? std::max(platform, windows) : std::min(platform, windows);
    }
} source;

}  // namespace

bool is_closing_due() { return event_loop::is_closing_due(); }
void start_event_loop() { tool::async::add_wake_source(source); }
void stop_event_loop() { tool::async::remove_wake_source(source); }

// The active window is an application window: when one of its tools or popups has the focus, it stays active.
void send_activations() {
    library_state& library = library_state::instance();
    // Cleared before anybody is told, so a focus change made by a handler is announced by the next
    // call.
    if (!std::exchange(library.focus_changed, false)) return;
    tool::handle<window> candidate = library.focused.lock(), active = library.active.lock();
    // A window without an owner ends the climb and is the candidate itself, whatever its kind.
    while (candidate && candidate->kind() != window_kind::application && candidate->owner())
        candidate = candidate->owner();
    if (candidate == active) return;
    library.active = candidate;
    if (active) event_loop::send(*active, {.kind = event_kind::activation, .activation = {0}});
    if (candidate) event_loop::send(*candidate, {.kind = event_kind::activation, .activation = {1}});
}

void pump(int64_t deadline) {
    if (!init()) return;
    tool::handle<tool::async::dispatch> dispatch = library_state::instance().dispatch;
    const int64_t left = deadline - tool::async::clock_ms();
    // A deadline that has passed skips the sleep but not the work below. The cap keeps a distant
    // deadline within an int.
    if (left > 0) dispatch->wait(int(std::min<int64_t>(left, INT32_MAX)));
    const std::shared_ptr<platform_table> platform = library_state::instance().platform;
    platform->pump();
    read_joysticks();
    dispatch->pump();
    // Posted work may have ended the layer, and then there is nothing left to send events for.
    if (!get_platform_table()) return;
    send_activations();
    event_loop::send_due_events();
}

// Paints without reading input or running posted work. Each window updates at once, whether or not
// its refresh is due.
void paint_uncovered() {
    const std::shared_ptr<platform_table> platform = library_state::instance().platform;
    if (!platform) return;
    platform->hand_over_uncovered();
    event_loop::each_window([](window& w) { w.update_now(); });
    platform->next_due_ms();  // sends the pictures
}

void wake() {
    if (const auto& dispatch = library_state::instance().dispatch) dispatch->wake();
}

int event_descriptor() { return init() ? tool::async::get_poll_descriptor() : -1; }

}  // namespace wing
