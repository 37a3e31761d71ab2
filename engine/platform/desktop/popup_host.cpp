/*
 * Gives a popup a native window, paints the popup's part of the view there and hands input back to
 * the view. All of it turns on place_, the shown rectangle in the view's coordinates: the owner's
 * position is added to reach the screen, place_.origin() is taken off for painting and added for
 * input. The window attaches itself while it opens, which fills window_ and frames_; detaching
 * empties them and popup_. Layout moves the window through follow, and the user's own moves come
 * back through follow_user.
 */
#include "platform/desktop/popup_host.h"

#include "layout/paint/box_shape.h"
#include "layout/paint/paint_box.h"
#include "platform/application.h"
#include "platform/desktop/window_frame.h"
#include "platform/wing/wing.h"
#include "style/computed_style.h"
#include "view/input/window_events.h"
#include "view/view.h"

namespace xwing {

namespace {

// What lies behind shows beside it, or through it.
bool is_see_through(const html::style& s) {
    return !s.is_background_opaque() || s.box_shadow || s.filter || s.transform;
}

// Only a popup in flight can be activated, sized or framed by the page; the others leave the
// activation where it is.
wing::window_attributes attributes_for(const html::popup& p) {
    return {.resizable = p.flight && p.traits.is_resizable,
            .decorated = false,
            .custom_frame = p.flight.has_value(),
            .floating = p.traits.is_topmost,
            .focus_on_show = false,
            .mouse_passthrough = p.traits.lets_mouse_through,
            .no_activate = !p.flight};
}

}  // namespace

bool popup_host::open(html::view& v, html::popup& p, wing::window* of_view) {
    if (!of_view) return true;
    const tool::handle<popup_host> host = new popup_host(v, p);
    if (!host->open_window(*of_view)) return false;
    p.window = host;
    return true;
}

// has_shape_ has to be settled before find_place, which measures the whole painted box or just the
// border box by it. The window opens hidden and is cut before it shows.
bool popup_host::open_window(wing::window& of_view) {
    const wing::platform_table& desktop = *wing::get_platform_table();
    has_shape_ =
        is_see_through(popup_->root->used_style()) && (desktop.can_be_transparent() || desktop.can_be_shaped());
    place_ = find_place();
    wing::window_hints hints{.kind = popup_->flight ? wing::window_kind::tool : wing::window_kind::popup,
                             .state = wing::window_state::hidden,
                             .attributes = attributes_for(*popup_)};
    // From the view to the screen: a place at 20,30 in a view whose window lies at 100,100 opens
    // at 120,130.
    hints.position = place_.origin() + of_view.position();
    hints.size = place_.size();
    hints.transparent = has_shape_;
    if (!wing::open_window(hints, *this, &of_view)) return false;
    if (has_shape_) frames_->background = gool::color(0, 0, 0, 0);
    cut_out();
    window_->show(false);
    return true;
}

void popup_host::attach_window(wing::window& w) {
    window_ = &w;
    frames_.emplace(w);
}

// Without popup_, later events and paints are turned away. The frames go first, as they were made
// from the window.
void popup_host::detach_window() {
    frames_.reset();
    window_ = nullptr;
    popup_ = nullptr;
}

void popup_host::close() {
    if (window_) wing::destroy_window(*window_);
}

void popup_host::take_traits() {
    if (window_) window_->set_attributes(attributes_for(*popup_));
}

void popup_host::show_cursor(const gool::cursor* cursor) {
    if (window_) cursor_.show(*window_, cursor, view_);
}

// ---- Place

gool::rect popup_host::find_place() const {
    html::element& e = *popup_->root;
    const html::layout_record& l = e.layout();
    // The paint box takes in shadows and the like. The element's own layout offset is taken out,
    // so that popup_->position alone says where it lies.
    const gool::rect all =
        has_shape_ ? html::get_placed_paint_box(view_, e).translated(popup_->position - gool::point{l.x, l.y})
                   : html::border_box(e).translated(popup_->position);
    return popup_->limits ? all.intersect(*popup_->limits) : all;
}

// Where nothing can shine through, only the box is left.
void popup_host::cut_out() {
    // A transparent window needs no cutting. One that can only be shaped loses its shadow, and
    // keeps the outline of the box, in the window's coordinates.
    if (!has_shape_ || window_->is_transparent()) return;
    html::element& e = *popup_->root;
    const gool::rect box = html::border_box(e).translated(popup_->position - place_.origin());
    tool::handle<gool::path> shape = html::box_shape(view_, e, box);
    if (!shape) shape = html::rounded_path(box.to_rectf(), {});
    window_->set_shape(*shape);
}

void popup_host::follow() {
    if (!window_ || !window_->owner()) return;
    const gool::rect now = find_place(), on_screen = now.translated(window_->owner()->position());
    if (now.size() != place_.size()) frames_->invalidate();
    // Stored before the window moves: the move may be reported back, and follow_user then finds
    // nothing new and doesn't take it for the user's.
    place_ = now;
    if (on_screen == gool::rect::at(window_->position(), window_->size())) return;
    const tool::handle<popup_host> keep = this;
    window_->set_rectangle(on_screen);
    if (window_) cut_out();  // who heard of its new place may have closed it
}

// The user has moved the window, or sized it.
void popup_host::follow_user() {
    if (!popup_->flight || !window_->owner()) return;
    const gool::rect now = gool::rect::at(window_->position() - window_->owner()->position(), window_->size());
    if (now == place_) return;
    html::flight to = *popup_->flight;
    to.traits = popup_->traits;
    // Differences are applied, not the window's own measures, since the window may be larger than
    // the box by its shadow. A window that grows from 220 to 240 around a box of 200 makes the box
    // 220 wide.
    to.at = popup_->position + now.origin() - place_.origin();
    to.alignment = 0;
    const html::layout_record& l = popup_->root->layout();
    const bool is_sized = now.size() != place_.size();
    if (is_sized) to.size = {l.width + now.width() - place_.width(), l.height + now.height() - place_.height()};
    popup_->notify(view_, is_sized ? html::popup::sized : html::popup::moved);
    view_.popups().take_off(*tool::handle(popup_->root), to);
}

// ---- Painting

void popup_host::invalidate(gool::rect in_view) {
    if (!window_) return;
    // An empty rectangle goes on as it is; others are moved from the view's plane into the
    // window's.
    if (!in_view.is_empty()) in_view = in_view.translated(gool::point() - place_.origin());
    frames_->invalidate(in_view);
}

bool popup_host::paint(gool::rect uncovered) {
    if (!view_.can_render()) return false;
    view_.flush_updates();
    // Read only after the updates, which may have closed the popup, and held for as long as it is
    // drawn.
    const tool::handle<html::popup> shown = popup_;
    if (!shown) return false;
    return frames_->paint(uncovered,
                          [&](gool::graphics& g) { view_.render(g, *shown->root, shown->position - place_.origin()); });
}

// ---- Input: the view takes it as if it were its own

bool popup_host::on_window_event(wing::window_event& e) {
    // What an event sets off may close the popup and drop its hold on this object.
    const tool::handle<popup_host> keep = this;
    if (!popup_) return false;
    switch (e.kind) {
        case wing::event_kind::refresh:
        case wing::event_kind::refresh_without_answer:
            return paint(gool::rect::at({e.refresh.x, e.refresh.y}, {e.refresh.width, e.refresh.height}));
        case wing::event_kind::pressed_elsewhere:
            if (view_.root()) view_.popups().close_in(*view_.root());
            return true;
        case wing::event_kind::close:
            // Closing the window of a popup in flight doesn't close the popup, but lands it. The
            // handle keeps its element alive during the call.
            popup_->flight ? view_.popups().land(*tool::handle(popup_->root))
                           : view_.popups().close(*tool::handle(popup_->root));
            return true;
        case wing::event_kind::move:
        case wing::event_kind::size: return follow_user(), true;
        case wing::event_kind::hit_test: {
            const gool::point at{int(e.hit_test.x), int(e.hit_test.y)};
            return html::answer_hit_test(e, find_frame_area(view_, *popup_->root, at + place_.origin()));
        }
        case wing::event_kind::move_size_loop:
        case wing::event_kind::content_scale: return false;
        default: return html::on_window_event(view_, e, place_.origin());
    }
}

}  // namespace xwing
