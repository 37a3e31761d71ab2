// The parts of a view that take its input, as the rest of the engine calls them.
#include "dom/document.h"
#include "layout/hit_testing.h"
#include "view/accessibility/notices.h"
#include "view/input/timers.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

// Hands what reaches a view to the part that deals with it: mouse, keyboard, gestures or focus,
// all reached through parts_. Input that can run page code may end the view, so the timer entry
// holds a handle meanwhile. Hit testing is worked out here, in a fixed order: the view's own
// popups from the top down, popups of framed views, the element that has captured the mouse, and
// last the root. The first to answer wins.
mouse_input& view::mouse() const { return parts_->mouse; }
keyboard_input& view::keyboard() const { return parts_->keyboard; }
gesture_input& view::gestures() const { return parts_->gestures; }
view_focus& view::focus() const { return parts_->focus; }

bool view::on_mouse(int mouse_code, unsigned buttons, unsigned modifiers, gool::point at) {
    return mouse().take(mouse_code, buttons, modifiers, at);
}

bool view::on_key(int command, int key, unsigned modifiers, int platform_key, char32_t character) {
    return keyboard().take(command, key, modifiers, platform_key, character);
}

// The hold timer of gestures runs once, hence false; for any other id the mouse decides whether
// the timer goes on.
bool view::on_timer(int id) {
    const tool::handle<view> keep(this);
    if (id != input_timer::gesture_hold) return mouse().on_timer(id);
    gestures().hold();
    return false;
}

// ---- Focus

bool view::on_activate(bool active) {
    focus().on_activate(active);
    if (root()) accessibility::tell(this, *root(), accessibility::notice::window);
    return root();
}

bool view::on_tray_icon_click(gool::point at, unsigned buttons, int code) {
    if (code != mouse_code::click && code != mouse_code::double_click) return false;
    event_behavior told(nullptr, nullptr, behavior_code::named);
    told.custom_name = code == mouse_code::click ? u"trayiconclick" : u"trayicondoubleclick";
    told.data = tool::value::make_map();
    told.data.set_item("screenX", double(at.x));
    told.data.set_item("screenY", double(at.y));
    told.data.set_item("buttons", int(buttons));
    post_event(told, true);
    return true;
}

void view::set_focus(element* e, int cause, bool forced) {
    view* own = e ? e->view() : nullptr;
    // An element of a view that lies within another one is focused by its own view. Null, or an
    // element without a view, stays with this one.
    own && own != this && own->view_around() ? own->set_focus(e, cause, forced) : focus().set(e, cause, forced);
}
element* view::focus_element() const { return focus().get(); }

void view::request_into_view(element& e) {
    // The element may be gone, or be in another view, by the time this runs, so it is held weakly
    // and its view is compared again.
    post([this, waiting = tool::weak_handle<element>(&e)] {
        const tool::handle<element> still = waiting.lock();
        if (still && still->view() == this) bring_into_view(*still);
    });
}

void view::set_enabled(bool on) {
    // The buttons are let go while the view still counts as enabled, and only on a real change
    // from on to off.
    if (!on && is_enabled()) mouse().let_go();
    if (std::exchange(parts_->enabled, on) == on) return;
    if (on && focus().last()) set_focus(focus().last(), focus_cause::code, true);
}
bool view::is_enabled() const { return parts_->enabled; }

// ---- The mouse

element* view::hover_element() const { return mouse().hover(); }
element* view::capture_element() const { return mouse().capture(); }
void view::set_capture(element* e, bool strict) { mouse().set_capture(e, strict); }
// Does nothing when somebody else holds the capture by now, so a late release can't take it from
// its new owner.
void view::release_capture(const element& e) {
    if (capture_element() == &e) set_capture(nullptr);
}
void view::set_modal_root(element* e) { mouse().set_modal_root(e); }
element* view::modal_root() const { return mouse().modal_root(); }

void view::set_cursor(tool::handle<gool::cursor> cursor) { parts_->cursor = std::move(cursor); }
tool::handle<gool::cursor> view::cursor() const { return parts_->cursor; }

void view::recheck_mouse() {
    parts_->updates.recheck_mouse = true;
    wake();
}

// Popups of framed pages may reach out of their frames.
static element* find_frame_by_popup(const view& v, gool::point at, int mode) {
    // The answer is the frame in this view, even if the popup was found several views deeper: each
    // level of the recursion returns its own frame.
    for (const tool::handle<view>& inner : v.framed_views()) {
        const bool is_hit = std::ranges::any_of(inner->popups().shown(), [&](const tool::handle<popup>& p) {
            const bool lets_through = mode == 1 && p->params.kind == window_kind::element_popup;
            return !lets_through && !p->is_in_frame &&
                   layout::is_pixel_of(p->root->get_border_box(*inner, origin::view), at) &&
                   (!p->limits || layout::is_pixel_of(*p->limits, at));
        });
        if (is_hit || find_frame_by_popup(*inner, at, mode)) return inner->frame();
    }
    return nullptr;
}

// Popups lie over the page, the latest on top. Who has captured the mouse is asked before everybody else.
element* view::hit_test(gool::point at, int mode) const {
    view& v = const_cast<view&>(*this);
    auto ask = [&](element& e) { return e.element_at_point(v, e.view_to_local(v, at), mode); };
    const tool::array<tool::handle<popup>>& popups = parts_->popups.shown();
    for (int i = popups.size(); i-- > 0;) {
        // With three popups, the first question at i = 2 may leave just one. Then i = 1 is skipped
        // and i = 0 is still asked.
        if (i >= popups.size()) continue;  // a new style has taken some away
        const tool::handle<element> top = popups[i]->root;
        if (mode == 1 && popups[i]->params.kind == window_kind::element_popup) continue;
        if (!layout::is_pixel_of(top->get_border_box(v, origin::view), at)) continue;
        if (element* found = ask(*top)) return found;
    }
    if (element* frame = parts_->framed.is_empty() ? nullptr : find_frame_by_popup(*this, at, mode)) return frame;
    if (const tool::handle<element> capture = capture_element()) {
        element* found = ask(*capture);
        // Under a capture nobody outside of it is found: a point that hits nothing within it
        // counts as the capturing element itself.
        return found ? found : capture.get();
    }
    return root() ? ask(*root()) : nullptr;
}

}  // namespace html
