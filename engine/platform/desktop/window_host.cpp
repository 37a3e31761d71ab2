#include "platform/desktop/window_host.h"

#include "dom/document.h"
#include "foundation/text_convert.h"
#include "platform/desktop/desktop_application.h"
#include "platform/desktop/raster_presenter.h"
#include "platform/desktop/window_drags.h"
#include "platform/wing/wing.h"
#include "view/input/mouse.h"
#include "view/input/window_events.h"

#include <algorithm>

namespace xwing {

using shape = wing::cursor_shape;

// By the kinds of gool::cursor; all others look like the first one.
static constexpr shape cursor_shapes[] = {
    shape::arrow,   shape::text,    shape::arrow,    shape::cross, shape::arrow, shape::size_nwse, shape::size_nesw,
    shape::size_we, shape::size_ns, shape::size_all, shape::no,    shape::arrow, shape::arrow,     shape::hand};

bool window_host::open(const wing::window_hints& hints, wing::window* owner) {
    return window_ || wing::open_window(hints, *this, owner);
}

void window_host::attach_window(wing::window& w) {
    window_ = &w;
    kept_ = &view_;
    auto presenter = std::make_unique<raster_presenter>(w);
    presenter_ = presenter.get();
    device_ = new xskia::drawing_device(*this, std::move(presenter));
    application::instance().windows_.push_back(this);
    view_.set_native_handle(reinterpret_cast<void*>(w.native()));
    const gool::size ppi = application::instance().pixels_per_inch(view_);
    if (ppi != view_.pixels_per_inch()) view_.on_resolution_changed(ppi);
    view_.on_size(w.size());
    if (w.kind() != wing::window_kind::popup) wing::get_platform_table()->accept_drops(w);
    view_.mouse().drags.run_in_window = [this](html::drag_request& r) {
        return window_ && do_drag(view_, *window_, r);
    };
}

void window_host::detach_window() {
    std::erase(application::instance().windows_, this);
    view_.set_native_handle(nullptr);
    device_ = nullptr;
    presenter_ = nullptr;
    window_ = nullptr;
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> view = std::move(kept_);
    view->close();
    wing::wake();
}

void window_host::show() {
    if (!window_) return;
    view_.set_window_state(html::view::state::shown);
    window_->show();
}

bool window_host::close(bool force) {
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> keep_view = kept_;
    if (!window_ || !view_.unload_document(force)) return false;
    for (window_host* other : std::vector(application::instance().windows_)) {
        if (std::ranges::count(application::instance().windows_, other) && other->view_.parent_view() == &view_)
            other->close(true);
    }
    if (window_) wing::destroy_window(*window_);
    return true;
}

// ---- Painting

gool::color window_host::background_color() const {
    return view_.is_transparent() ? gool::color(0, 0, 0, 0) : gool::color(255, 255, 255);
}

void window_host::invalidate(gool::rect area) {
    if (area.is_empty()) area = gool::rect::at({}, client_size());
    stale_ = stale_.unite(area);
    if (window_ && !is_painting_) window_->invalidate(area);
}

// Laid out first: that may change more of the picture.
bool window_host::paint(gool::rect area) {
    if (is_painting_ || !view_.can_render()) return false;
    view_.flush_updates();
    const bool is_same_size = presenter_->get_size() == client_size();
    if (presenter_->has_frame() && is_same_size && stale_.is_empty()) return presenter_->show_again(area), true;
    const gool::rect dirty = is_same_size ? std::exchange(stale_, {}) : gool::rect::at({}, client_size());
    stale_ = {};
    is_painting_ = true;
    presenter_->set_damage(dirty.unite(area));
    const bool drawn = device_->render(dirty, [&](gool::graphics& g) { view_.render(g, g.clip_box); });
    is_painting_ = false;
    return drawn;
}

// ---- What view and window tell each other

int window_host::update() {
    constexpr int most_rounds = 8;
    const tool::handle<html::view> keep = kept_;  // each step may close this window or another one
    for (int round = 0; round < most_rounds; ++round) {
        if (!window_) return -1;
        if (!view_.update()) return view_.next_due_ms();
    }
    return 0;
}

bool window_host::on_window_event(wing::window_event& e) {
    const tool::handle<window_host> keep = this;
    const tool::handle<html::view> keep_view = kept_;
    switch (e.kind) {
        case wing::event_kind::close: close(e.close.forced); return true;
        case wing::event_kind::refresh:
        case wing::event_kind::refresh_without_answer:
            return paint(gool::rect::at({e.refresh.x, e.refresh.y}, {e.refresh.width, e.refresh.height}));
        case wing::event_kind::exchange: return on_drop_event(view_, e);
        case wing::event_kind::state: view_.set_window_state(html::view::state(int(e.state.state))); return true;
        default: return html::on_window_event(view_, e);
    }
}

void window_host::show_cursor(const gool::cursor* cursor) {
    if (!window_) return;
    const int kind = cursor ? cursor->kind : 0;
    const bool is_hidden = kind == gool::cursor::hidden_kind;
    window_->set_cursor_mode(is_hidden ? wing::cursor_mode::hidden : wing::cursor_mode::normal);
    const bool is_known = size_t(kind) < std::size(cursor_shapes);
    if (!is_hidden) window_->set_cursor(wing::create_standard_cursor(cursor_shapes[is_known ? kind : 0]));
}

void window_host::take_title() {
    const html::element* title = view_.root() ? view_.root()->select_first(u"title") : nullptr;
    if (window_ && title)
        window_->set_title(tool::utf8::from_wchars(title->get_text_content().to_slice().trim_left().trim_right()));
}

void window_host::show_caret(html::element* focus, bool takes_text) {
    if (!window_) return;
    const gool::rect caret = focus ? focus->get_border_box(view_, html::origin::view) : gool::rect();
    window_->set_input_method(takes_text ? &caret : nullptr);
}

}  // namespace xwing
