#include "platform/desktop/window_host.h"

#include "foundation/scope.h"
#include "platform/desktop/appearance.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/hosted_window.h"
#include "platform/desktop/popup_host.h"
#include "platform/desktop/window_drags.h"
#include "platform/services/tray_icon.h"
#include "platform/wing/wing.h"
#include "view/input/mouse.h"
#include "view/input/window_events.h"
#include "view/window_params.h"

#include <algorithm>

namespace xwing {

window_host::window_host(html::view& v) : view_(v) {}
window_host::~window_host() = default;

window_host* window_host::of(const html::view& v) {
    for (window_host* w : application::here().open) {
        if (&w->view_ == &v) return w;
    }
    return nullptr;
}

void window_host::attach_window(wing::window& w) {
    window_ = &w;
    kept_ = &view_;
    frames_.emplace(w);
    application::instance().window_opened(*this);
    view_.set_native_handle(reinterpret_cast<void*>(w.native()));
    const gool::size ppi = application::instance().pixels_per_inch(view_);
    if (ppi != view_.pixels_per_inch()) view_.on_resolution_changed(ppi);
    view_.refresh_media();
    view_.on_size(w.size());
    if (w.kind() != wing::window_kind::popup) wing::get_platform_table()->accept_drops(w);
    view_.mouse().drags.run_in_window = [this](html::drag_request& r) {
        return window_ && do_drag(view_, *window_, r);
    };
}

// ---- Painting

void window_host::invalidate(gool::rect area) {
    if (frames_) frames_->invalidate(area);
}

// Laid out first: that may change more of the picture, and handlers may hear of it.
bool window_host::paint(gool::rect area) {
    if (!view_.can_render()) return false;
    view_.settle();
    if (!window_ || !view_.can_render()) return false;
    place_hosted_windows();
    const gool::color without_backdrop = view_.is_transparent() ? gool::color(0, 0, 0, 0) : gool::color(255, 255, 255);
    frames_->background = backdrop_tint(view_.get_backdrop()).value_or(without_backdrop);
    return frames_->paint(area, [&](gool::graphics& g) { view_.render(g, g.clip_box); });
}

void window_host::update_now() {
    const tool::handle<html::view> keep = kept_;
    appear_if_ready();
    view_.settle();
    if (window_) window_->update_now();
    for (const tool::handle<html::popup>& p : tool::array(view_.popups().shown())) {
        const auto* own = tool::as<popup_host>(p->window.get());
        if (own && own->window()) own->window()->update_now();
    }
}

void window_host::place_hosted_windows() {
    const std::vector<tool::handle<hosted_window>> all(hosted_windows.begin(), hosted_windows.end());
    for (const tool::handle<hosted_window>& w : all) w->follow();
}

// ---- What view and window tell each other

bool window_host::request_frame() {
    if (window_) wanted_frame_ = window_->nearest_monitor().next_frame(tool::async::clock_ms());
    return bool(window_);
}

int window_host::update() {
    constexpr int most_rounds = 8, most_ms = 10;
    const int64_t start = tool::async::clock_ms();
    const tool::handle<html::view> keep = kept_;  // each step may close this window or another one
    if (!keep) return -1;                         // by the step of another window, as of one that waits for a dialog
    appear_if_ready();
    auto is_seen = [this] { return window_ && !window_->is_covered(); };
    if (wanted_frame_ && *wanted_frame_ <= tool::async::clock_ms() && is_seen()) {
        wanted_frame_.reset();
        view_.heartbeat();
    }
    for (int round = 0; round < most_rounds; ++round) {
        if (!window_) return -1;
        if (view_.update()) {
            if (tool::async::clock_ms() < start + most_ms) continue;
            return 0;
        }
        place_hosted_windows();
        int due = view_.next_due_ms();
        auto wake_at = [&due](int64_t time) {
            const int left = int(std::max<int64_t>(0, time - tool::async::clock_ms()));
            due = due < 0 ? left : std::min(due, left);
        };
        if (show_by_) wake_at(*show_by_);
        if (wanted_frame_ && is_seen()) wake_at(*wanted_frame_);
        return due;
    }
    return 0;
}

void window_host::settings_changed() { view_.post_function(tool::delegate(&view_, &html::view::refresh_media), true); }

bool window_host::on_window_event(wing::window_event& e) {
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> keep_view = kept_;
    switch (e.kind) {
        case wing::event_kind::close: close(e.close.forced, e.close.reason); return true;
        case wing::event_kind::refresh:
        case wing::event_kind::refresh_without_answer:
            return paint(gool::rect::at({e.refresh.x, e.refresh.y}, {e.refresh.width, e.refresh.height}));
        case wing::event_kind::exchange: return on_drop_event(view_, e);
        case wing::event_kind::mouse_button:
            if (view_.is_enabled()) return html::on_window_event(view_, e);
            // It waits for another one.
            if (window_host* modal = application::here().modal; modal && e.button.down) modal->activate();
            return true;
        case wing::event_kind::content_scale:
            view_.on_resolution_changed(application::instance().pixels_per_inch(view_));
            return true;
        case wing::event_kind::settings_changed:
            apply_attributes();  // somebody may draw frames by now
            settings_changed();
            if (e.settings.is_other_desktop) view_.announce(u"spacechange");
            return true;
        case wing::event_kind::state: view_.set_window_state(html::view::state(int(e.state.state))); return true;
        default: return html::on_window_event(view_, e);
    }
}

}  // namespace xwing
