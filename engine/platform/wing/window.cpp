/*
 * Carries out what an owner asks of its window, in the part that is the same on each platform. A
 * change of place, state or focus first goes to the platform through an apply_ hook and then to
 * handle_native_event, as if the desktop had reported it. The code here never writes client_ or
 * the visible, minimised and maximised flags itself; it counts on the handling of those events for
 * that. Since an owner may destroy the window during an event, methods that go on afterwards hold
 * a handle to it. Closing, updates and most painting are only noted here, for the pump to deliver.
 */
#include "platform/wing/window.h"

#include "foundation/dispatch.h"
#include "graphics/path.h"
#include "platform/wing/library_state.h"

namespace wing {
namespace {

std::atomic<int> next_id = 0;

// Graphics cards draw on no wider ones, and the largest screens show half as many pixels. Each takes memory, also where
// nobody can see it.
constexpr int greatest_extent = 1 << 14, most_pixels = 1 << 26;

// The smallest extent wins over the largest, and the range from 1 to greatest_extent wins over
// both. A limit of -1 has no effect: (500, -1, 300) gives 300, and (0, -1, -1) gives 1.
int limited(int extent, int smallest, int largest) {
    if (largest >= 0) extent = std::min(extent, largest);
    return std::clamp(std::max(extent, smallest), 1, greatest_extent);
}

}  // namespace

window::window(const window_hints& hints, window* owner)
    : attributes_(hints.attributes), title_(hints.title), id_(++next_id), kind_(hints.kind), owner_(owner) {}

void window::set_attributes(const window_attributes& wanted) {
    if (wanted == attributes_) return;
    // Called while attributes_ still has the old values, so a platform can compare them with the
    // wanted ones.
    apply_attributes(wanted);
    attributes_ = wanted;
}

void window::set_title(tool::string utf8) {
    title_ = std::move(utf8);
    apply_title();
}

void window::set_icon(const tool::array<picture>& sizes) {
    // Checks all pictures before any is applied: one bad size leaves the icon as it was.
    for (const picture& p : sizes) {
        if (p.size.width < 1 || p.size.height < 1)
            return report_error(error_code::invalid_value, "Invalid image dimensions for window icon");
    }
    apply_icon(sizes);
}

void window::set_opacity(float opacity) {
    opacity_ = std::clamp(opacity, 0.f, 1.f);
    apply_opacity();
}

void window::set_shape(const gool::path& path) { apply_shape(path); }

// ---- Place and size

void window::set_position(gool::point p) {
    // On a full-screen window the call has no effect, since the monitor determines its place.
    if (!monitor_) set_client_rectangle(gool::rect::at(p, size()));
}

void window::set_size(gool::size wanted) {
    if (!monitor_) set_client_rectangle(gool::rect::at(position(), within_limits(wanted)));
}

void window::set_rectangle(gool::rect with_frame) {
    if (monitor_) return;
    constexpr int farthest = 0x7FFF;  // that a screen can name
    // Limits the sides before the frame is taken off, so the arithmetic below works with small
    // numbers.
    for (int* side : {&with_frame.left, &with_frame.top, &with_frame.right, &with_frame.bottom})
        *side = std::clamp(*side, -farthest, farthest);
    const gool::rect client = with_frame.deflated(frame_insets());
    set_client_rectangle(gool::rect::at(client.origin(), within_limits(client.size())));
}

void window::set_client_rectangle(const gool::rect& client) {
    if (client == client_) return;
    apply_place(client);
    // The owner may let go of the window while it hears of the move, and the second event still
    // needs it. Both are sent even if only one of place and size has changed.
    tool::handle<window> keep(this);
    handle_native_event(*this, native::moved{client.origin()});
    handle_native_event(*this, native::resized{client.size()});
}

gool::size window::within_limits(gool::size s, gool::anchor dragged) const {
    if (ratio_numerator_ > 0 && ratio_denominator_ > 0) {
        // The side that the user drags leads, and the other follows. At 16:9, 800 x 800 becomes
        // 1422 x 800 when the bottom is dragged, otherwise 800 x 450. The limits come after this
        // and may break the ratio.
        const bool by_height = dragged == gool::anchor::top || dragged == gool::anchor::bottom;
        if (by_height)
            s.width = int(int64_t(s.height) * ratio_numerator_ / ratio_denominator_);
        else
            s.height = int(int64_t(s.width) * ratio_denominator_ / ratio_numerator_);
    }
    const int width = limited(s.width, smallest_.width, largest_.width);
    // The area cap comes last and beats even the smallest height: a width of 16384 leaves 4096
    // rows. The width is at least 1 here, so the division is sound.
    return {width, std::min(limited(s.height, smallest_.height, largest_.height), most_pixels / width)};
}

monitor& window::nearest_monitor() const {
    const gool::rect own = rectangle();
    monitor* nearest = &get_primary_monitor();
    int64_t most = 0;
    for (const tool::handle<monitor>& m : get_monitors()) {
        const gool::rect shared = own.intersect(m->rectangle);
        const int64_t area = shared.is_empty() ? 0 : int64_t(shared.width()) * shared.height();
        // The largest shared area wins, and the first monitor among equals. A window that touches
        // none gets the primary one.
        if (area > most) most = area, nearest = m.get();
    }
    return *nearest;
}

void window::set_size_limits(gool::size smallest, gool::size largest) {
    auto are_valid = [](gool::size s) { return s.width == -1 || s.height == -1 || (s.width >= 0 && s.height >= 0); };
    if (!are_valid(smallest))
        return report_error(error_code::invalid_value, "Invalid window minimum size %ix%i", smallest.width,
                            smallest.height);
    // Compares only extents that have an upper limit, as -1 would otherwise count as too small.
    // After an error the old limits stay.
    if (!are_valid(largest) || (largest.width >= 0 && largest.width < smallest.width) ||
        (largest.height >= 0 && largest.height < smallest.height))
        return report_error(error_code::invalid_value, "Invalid window maximum size %ix%i", largest.width,
                            largest.height);
    smallest_ = smallest;
    largest_ = largest;
    limits_changed();
}

void window::set_aspect_ratio(int numerator, int denominator) {
    ratio_numerator_ = numerator;
    ratio_denominator_ = denominator;
    limits_changed();
}

void window::limits_changed() {
    apply_size_limits();
    // Setting the same size again makes it obey the new limits. Minimised, maximised and
    // full-screen windows are left alone.
    if (state() == window_state::shown || state() == window_state::hidden) set_size(size());
}

// ---- State

window_state window::state() const {
    // The order decides when several hold: a minimised full-screen window counts as minimised, and
    // as full-screen again once it is restored.
    if (!visible_) return window_state::hidden;
    if (minimized_) return window_state::minimized;
    if (monitor_) return window_state::full_screen;
    return maximized_ ? window_state::maximized : window_state::shown;
}

void window::change_state(native::state_changed wanted) {
    tool::handle<window> keep(this);
    apply_state(wanted);
    handle_native_event(*this, wanted);
}

void window::show(bool take_focus) {
    if (monitor_ || visible_) return;
    tool::handle<window> keep(this);
    // Set before the state changes, so that apply_state can already read it.
    takes_focus_ = take_focus && attributes_.focus_on_show && !attributes_.no_activate && kind_ != window_kind::popup;
    change_state({true, minimized_, maximized_});
    if (window* o = owner(); o && kind_ == window_kind::dialog) ++o->open_dialogs_;
    if (takes_focus_) focus();
}

void window::hide() {
    if (!visible_) return;
    tool::handle<window> keep(this), above = owner();
    // Must come before the owner gets the focus, because a window with open dialogs takes no
    // input.
    if (above && kind_ == window_kind::dialog) --above->open_dialogs_;
    // Asked now, while this window can still have the focus; the events below take it away.
    const bool has_heir = above && is_focused();
    if (has_heir && !above->open_dialogs_) hand_keys_to(*above);
    change_state({false, minimized_, maximized_});
    handle_native_event(*this, native::focus_changed{false});
    if (has_heir) above->focus();
}

void window::minimize() {
    if (minimized_) return;
    tool::handle<window> keep(this);
    handle_native_event(*this, native::focus_changed{false});
    change_state({visible_, true, maximized_});
}

void window::maximize() {
    if (monitor_ || (maximized_ && !minimized_)) return;
    tool::handle<window> keep(this);
    // A window that is minimised from maximised keeps the normal place it has; client_ would be
    // the maximised one.
    if (!maximized_) normal_client_ = client_;
    change_state({visible_, false, true});
    gool::rect client = nearest_monitor().work_area.deflated(frame_insets());
    // A limit cuts the right and bottom sides and keeps the corner: with left at 1 and a largest
    // width of 800, right becomes at most 801.
    if (largest_.width >= 0) client.right = std::min(client.right, client.left + largest_.width);
    if (largest_.height >= 0) client.bottom = std::min(client.bottom, client.top + largest_.height);
    set_client_rectangle(client);
}

// A minimised window comes back as it was; a maximised one gets its normal size.
void window::restore() {
    tool::handle<window> keep(this);
    if (minimized_) return change_state({visible_, false, maximized_});
    if (!maximized_ || monitor_) return;
    // Copied first, since the owner may cause it to change while it hears of the new state.
    const gool::rect normal = normal_client_;
    change_state({visible_, false, false});
    set_client_rectangle(normal);
}

void window::set_monitor(monitor* wanted, gool::rect with_frame) {
    tool::handle<window> keep(this);
    const bool leaves = !wanted && monitor_;
    const gool::rect normal = normal_client_;
    if (wanted != monitor_.get()) {
        // Coming from another monitor or from maximised, client_ is no normal place, so the
        // remembered one stays.
        if (!monitor_ && !maximized_) normal_client_ = client_;
        // Must precede change_state: apply_state relies on the new monitor.
        monitor_ = wanted;
        // Going to a monitor also shows a hidden window. Either way it is no longer minimised, and
        // leaving full screen ends a maximised state too.
        change_state({visible_ || wanted, false, wanted && maximized_});
    }
    if (wanted) return set_client_rectangle(wanted->rectangle);
    const gool::rect before = client_;
    with_frame.is_empty() ? set_client_rectangle(normal) : set_rectangle(with_frame);
    // The desktop gives it its old place back, unless we ask to stay.
    if (leaves && client_ == before) apply_place(client_);
}

bool window::is_focused() const { return library_state::instance().focused == this; }
bool window::is_program_focused() const { return library_state::instance().focused.get() || is_in_focused_host(); }

void window::focus() {
    if (!visible_ || kind_ == window_kind::popup) return;  // the keys of popups reach them through their owner
    apply_focus();
    handle_native_event(*this, native::focus_changed{true});
}

void window::request_close(int reason) {
    // A second request before the pump replaces the reason of the first. This is a plain field,
    // unlike the flag of request_update, so call it on the window's thread.
    close_requested_ = reason;
    wing::wake();
}

// ---- Painting

void window::invalidate(gool::rect area) {
    const gool::rect all = gool::rect::at({}, size());
    // What lies outside the window is cut off: in one of 100 x 100, an area from 90 to 120 counts
    // from 90 to 100.
    damage_ = damage_.unite(area.is_empty() ? all : area.intersect(all));
    if (!damage_.is_empty()) request_refresh();
}

void window::request_refresh() { wants_refresh_ = true; }

void window::update_now() {
    // The wish stays noted while the window can't be seen, so it is painted once it shows again.
    if (!wants_refresh_ || !is_seen() || !controller_) return;
    // Cleared before the owner paints, as is the damage, so that whatever it asks for meanwhile
    // leads to another refresh.
    wants_refresh_ = false;
    tool::handle<window> keep(this);
    const gool::rect area = std::exchange(damage_, {});
    window_event e{
        .kind = event_kind::refresh, .window = this, .refresh = {area.left, area.top, area.width(), area.height()}};
    next_refresh_ = nearest_monitor().next_frame(tool::async::clock_ms());
    controller_->on_window_event(e);
    if (e.refresh.more) invalidate();
}

void window::request_update() {
    // Only the call that turns the flag on wakes the thread; later ones join the update that is
    // already due.
    if (!update_requested_.exchange(true)) wing::wake();
}

// ---- Mouse

void window::set_cursor(tool::handle<cursor> c) {
    if (c == cursor_) return;
    // Stored before the hook runs, which gets no argument and reads the fields.
    cursor_ = std::move(c);
    apply_cursor();
}

void window::set_cursor_mode(cursor_mode mode) {
    if (mode == cursor_mode_) return;
    cursor_mode_ = mode;
    apply_cursor();
}

void window::set_raw_mouse_motion(bool on) {
    if (on == raw_motion_) return;
    raw_motion_ = on;
    apply_cursor();
}

cursor_mode window::active_cursor_mode() const {
    // Relies on the order of the enum: disabled and captured come last. Hidden therefore holds
    // without the focus too, and cursor_mode_ keeps the wish until the focus returns.
    const bool holds = cursor_mode_ >= cursor_mode::disabled;
    return holds && (!is_focused() || in_move_size_loop_) ? cursor_mode::normal : cursor_mode_;
}

}  // namespace wing
