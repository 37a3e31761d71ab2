/*
 * Keeps a foreign native window in the place of an element. Attaching the behaviour embeds the
 * window in that of the view's host and enters it in the host's list; from then on follow() passes
 * on where the element lies and how much of it shows. Leaving undoes both, whether the element
 * drops the behaviour or the host loses its window.
 */
#include "platform/desktop/hosted_window.h"

#include "platform/desktop/window_host.h"
#include "platform/wing/wing.h"
#include "style/computed_style.h"

namespace xwing {

namespace {

// Nothing where the element doesn't show.
gool::rect visible_part(html::view& v, html::element& e, gool::rect box) {
    if (!e.is_connected() || !e.is_visible_up_to(v)) return {};
    // Each ancestor that clips cuts the box down to its padding box, as the native window knows
    // nothing of the page's clipping.
    for (html::element* above = e.layout_parent(); above; above = above->layout_parent()) {
        if (above->used_style(v).clips_overflow()) box = box.intersect(above->get_padding_box(v, html::origin::view));
    }
    return box.intersect(gool::rect::at({}, v.client_size()));
}

}  // namespace

// An element has one such window at most. The same id again changes nothing, another id replaces
// the old behaviour, and zero just removes it and counts as success.
bool hosted_window::attach(html::view& v, html::element& e, wing::native_id id) {
    html::ctl* c = e.behaviors();
    while (c && !tool::as<hosted_window>(c)) c = c->next.get();
    if (c && static_cast<hosted_window*>(c)->id_ == id) return true;
    if (c) e.detach_behavior(&v, *c);
    return !id || e.attach_behavior(v, new hosted_window(id));
}

// The host must have its native window by now. Nothing is stored in host_ or the list until
// embedding has worked, so a refusal leaves nothing to undo there.
bool hosted_window::attached(html::view& v, html::element& e) {
    window_host* host = window_host::of(v);
    if (!host) return false;
    place_ = wing::get_platform_table()->embed(*host->window(), id_);
    if (!place_) return false;
    host_ = host;
    element_ = &e;
    host_->hosted_windows.push_back(this);
    v.wake();
    return true;
}

void hosted_window::detached(html::view*, html::element&) { leave(); }

// May be called twice: the exchange leaves null behind, so a second call finds no host. When the
// host itself clears up, it has emptied its list beforehand and the erase finds nothing.
void hosted_window::leave() {
    place_ = nullptr;
    if (window_host* h = std::exchange(host_, nullptr)) std::erase(h->hosted_windows, this);
}

void hosted_window::follow() {
    if (!host_) return;
    html::view& v = host_->view();
    // Holds the element while its style is worked out, since that can detach this behaviour.
    const tool::handle<html::element> e = element_;
    const gool::rect box = e->get_border_box(v, html::origin::view), seen = visible_part(v, *e, box);
    if (place_) place_->show(box, seen);  // the element's newest style may have taken it away
}

}  // namespace xwing
