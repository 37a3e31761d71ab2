#include "platform/desktop/windowed_element.h"

#include "dom/edited_text.h"
#include "foundation/scope.h"
#include "layout/layout_record.h"
#include "platform/desktop/window_host.h"
#include "platform/wing/wing.h"
#include "view/input/window_events.h"

namespace xwing {

namespace {

class windowed_element_factory final : public html::ctl_factory {
public:
    windowed_element_factory() : ctl_factory("windowed") {}
    tool::handle<html::ctl> create(html::element&) override { return new windowed_element; }
};

}  // namespace

void register_windowed_element() { html::register_ctl_factory(new windowed_element_factory); }

// The window comes when the element has found its place.
bool windowed_element::attached(html::view& v, html::element& e) {
    v.post([self = tool::handle<windowed_element>(this), &v, where = tool::weak_handle<html::element>(&e)] {
        const tool::handle<html::element> shown = where.lock();
        if (shown && shown->view() == &v && !self->has_left) self->open(v, *shown);
    });
    return true;
}

// It lies above all that the window shows in that place, as a question: a text that is edited has none, nor do frames
// with a view of their own.
void windowed_element::open(html::view& v, html::element& e) {
    window_host* host = window_host::of(v);
    if (!host || !host->window() || html::is_in_editor(e)) return;
    wing::window_hints hints{.kind = wing::window_kind::popup, .state = wing::window_state::hidden, .size = {1, 1}};
    hints.attributes = {.decorated = false, .focus_on_show = false, .no_activate = true};
    view_ = &v;
    element_ = &e;
    if (!wing::open_window(hints, *this, host->window())) return;
    id_ = window_->native();
    if (!hosted_window::attached(v, e)) wing::destroy_window(*window_);
    v.refresh_element(e);
}

void windowed_element::detached(html::view* v, html::element& e) {
    hosted_window::detached(v, e);
    if (window_) wing::destroy_window(*window_);
}

void windowed_element::attach_window(wing::window& w) {
    window_ = &w;
    frames_.emplace(w);
}

void windowed_element::detach_window() {
    frames_.reset();
    window_ = nullptr;
    view_ = nullptr;
}

// ---- Painting

// What the page paints anew there is old in the window, too.
bool windowed_element::leaves_it() {
    if (!window_ || is_painting_) return false;
    frames_->invalidate();
    return true;
}

bool windowed_element::paint(gool::rect uncovered) {
    const tool::handle<html::element> e = element_.lock();
    if (!e || !view_->can_render()) return false;
    view_->flush_updates();
    const gool::insets outer = e->layout().outer_insets();
    tool::auto_state own(is_painting_, true);
    return frames_->paint(uncovered,
                          [&](gool::graphics& g) { view_->render(g, *e, gool::point{outer.left, outer.top}); });
}

bool windowed_element::on_window_event(wing::window_event& event) {
    const tool::handle<windowed_element> keep = this;
    const tool::handle<html::element> e = element_.lock();
    if (!view_ || !e) return false;
    switch (event.kind) {
        case wing::event_kind::refresh:
        case wing::event_kind::refresh_without_answer:
            return paint(
                gool::rect::at({event.refresh.x, event.refresh.y}, {event.refresh.width, event.refresh.height}));
        case wing::event_kind::size: frames_->invalidate(); return true;
        case wing::event_kind::close:
        case wing::event_kind::content_scale:
        case wing::event_kind::move: return false;
        default: return html::on_window_event(*view_, event, e->get_border_box(*view_, html::origin::view).origin());
    }
}

}  // namespace xwing
