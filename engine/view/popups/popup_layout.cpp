// Popups take the size of their content, and a place beside their owner.
#include "foundation/scope.h"
#include "layout/layout_record.h"
#include "layout/positioned_elements.h"
#include "platform/application.h"
#include "platform/wing/monitor.h"
#include "platform/wing/wing.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/popups/placement.h"
#include "view/popups/popups.h"
#include "view/stranger_limits.h"
#include "view/view.h"

namespace html {

namespace {

// Of the screen, in the coordinates of the view. A window may lie on several: its owner's counts.
gool::rect find_room(const view& v, const gool::rect& owner) {
    const application& platform = v.application();
    const gool::point corner = platform.position_on_screen(v);
    gool::rect room = platform.monitor_work_area(v);
    // The middle of the owner, on the screen: monitors are compared in screen coordinates, and the
    // middle lies on one of them even where the owner spans two.
    const gool::point middle = corner + gool::point{(owner.left + owner.right) / 2, (owner.top + owner.bottom) / 2};
    if (v.get_native_handle()) {
        for (const tool::handle<wing::monitor>& m : wing::get_monitors()) {
            if (m->rectangle.contains(middle)) room = m->work_area;
        }
    }
    // Back into the view's coordinates: with the view at 100, 50 on the screen, a work area from
    // 0, 0 begins at -100, -50.
    return room.translated(gool::point() - corner);
}

bool shows_rest_of_owner(const element& e) {
    const tool::ustring role = e.get_attribute(attr::role);
    return role == u"overflow-tooltip" || role == u"overflow-multiline-tooltip";
}

// What doesn't fit on either side of the owner scrolls, if its style allows it, instead of covering the owner.
int find_height_limit(const popup_space& s) {
    // In a room from 0 to 1000, an owner from 400 to 430 leaves 400 above and 570 below, so the
    // limit is 570. An owner higher than half the room leaves too little on either side, and the
    // popup may take the full height.
    const int beside = std::max(s.room.bottom - s.owner.bottom, s.owner.top - s.room.top);
    return s.owner.height() > s.room.height() / 2 ? s.room.height() : std::min(beside, s.room.height());
}

// The first pass offers the whole space. If the border box still comes out larger, its outer
// insets are taken off on that axis and it is measured once more: with 570 offered and insets of
// 10 at top and bottom, the second pass gets 550.
void measure(view& v, element& e, const popup_space& s) {
    // The flag returns to its former value on both ways out.
    tool::auto_state guard(v.laying_out(), true);
    gool::size available{s.room.width(), find_height_limit(s)};
    layout::size_to_available(v, e, available);
    const gool::size box = e.layout().border_box().size();
    const bool is_too_high = box.height > available.height, is_too_wide = box.width > available.width;
    if (!is_too_high && !is_too_wide) return;
    const gool::insets outer = e.layout().outer_insets();
    if (is_too_high) available.height -= outer.vertical();
    if (is_too_wide) available.width -= outer.horizontal();
    layout::size_to_available(v, e, available);
}

// The tooltip of a text that is cut off lies over it, letter by letter.
gool::rect cover(view& v, const element& e, element& owner) {
    // The tooltip's content starts exactly where the owner's does and is at least as large; its
    // insets are added around that, so they don't shift the letters.
    const gool::rect text = owner.get_content_box(v, origin::view);
    const layout_record& l = e.layout();
    const gool::size size{std::max(text.width(), l.width), std::max(text.height(), l.height)};
    return gool::rect::at(text.origin(), size).inflated(l.outer_insets());
}

// With an alignment, that point of the border box lies on the given place. Without one, the place
// is meant for what lies inside the insets: they are taken off here and lay_out() adds them again,
// so at 50, 40 the popup's position is 50, 40.
gool::rect find_flight(const flight& f, const element& e) {
    const gool::rect box = gool::rect::at(f.at, e.layout().border_box().size());
    if (f.alignment) return box.origin_for_anchor(gool::anchor(f.alignment), f.at);
    const gool::insets outer = e.layout().outer_insets();
    return box.translated(-outer.left, -outer.top);
}

// What the popup's own style says counts before what it was opened with, and that before what its owner's style says.
struct wanted_points {
    int of_owner, of_popup;  // the first may be a side instead, when the second is 0
};

// An answer counts once it names a point of the owner; 0 passes the question on. An element
// without a style has no say.
wanted_points find_points(const popup& p) {
    auto ask = [](const element* e) {
        if (!e || !e->has_style()) return wanted_points{};
        const interaction_style& s = *e->used_style().interaction;
        return wanted_points{s.popup_owner_point.or_default(), s.popup_point.or_default()};
    };
    constexpr int by_default = popup_placement::below_or_above;
    if (const wanted_points own = ask(p.root.get()); own.of_owner) return own;
    // Both points share one number, the owner's in the lower 16 bits: 0x00070001 lays the popup's
    // point 7 on the owner's point 1.
    if (p.params.placement) return {p.params.placement & 0xFFFF, int(unsigned(p.params.placement) >> 16)};
    const wanted_points owners = ask(p.owner.get());
    return owners.of_owner ? owners : wanted_points{by_default, 0};
}

placed_popup place(const popup& p, const popup_space& s) {
    constexpr int top_left = 7, top_right = 9, last_point = 9;
    // No point is above 9, so a larger upper half can serve as a mark: the popup stands at the
    // pointer, with the point that the lowest four bits name. This is asked first and so overrides
    // the styles.
    const bool is_at_point = unsigned(p.params.placement) >> 16 > last_point;
    const int attachment = p.root->used_style().interaction->popup_attachment.or_default();
    // It has no size, so its nine points coincide and it doesn't matter which one is passed as the
    // owner's.
    const gool::rect pointer = gool::rect::at(p.params.at, {});
    if (is_at_point) return place_by_points({pointer, s.popup, s.room}, top_left, p.params.placement & 0xF);
    if (attachment) return place_attached(s, attachment);
    const wanted_points points = find_points(p);
    // The popup opens away from the pointer in the direction of writing: to the right of it, or to
    // the left if the owner is written from the right.
    if (points.of_owner == popup_placement::at_pointer)
        return place_by_points({pointer, s.popup, s.room}, top_left, s.is_rtl ? top_right : top_left);
    if (points.of_popup) return place_by_points(s, points.of_owner & 0xF, points.of_popup);
    // Without a point of the popup, the first number is a side, and place_beside() does the
    // mirroring itself.
    return place_beside(s, points.of_owner);
}

// For its style, which may turn an arrow to the side of the owner.
void tell_side(view& v, element& e, const placed_popup& placed) {
    static const int attachment = attr::id_of_name("popup-attachment"), vertical = attr::id_of_name("vpos"),
                     horizontal = attr::id_of_name("hpos");
    auto tell = [&](int name, const char16_t* word) {
        // Writing an attribute can call for new styles, so an unchanged word isn't written again.
        // A null word leaves the attribute as it was.
        if (word && e.get_attribute(name) != word) e.set_attribute(name, word, &v);
    };
    tell(attachment, placed.attachment);
    tell(vertical, placed.vertical);
    tell(horizontal, placed.horizontal);
}

}  // namespace

// Finds the room, measures if needed, then places: the size depends on the room, and the place on
// the size. It repaints and moves the window only if something has changed.
void view_popups::lay_out(popup& p) {
    element& e = *p.root;
    const tool::handle<element> owner = p.owner.lock(), framed = p.params.beside.lock();
    popup_space space;
    if (owner) {
        // The popup can stand beside another element than its owner, even in another view, as long
        // as that element is in one; its box and style are then asked of its own view.
        element& beside = framed && framed->view() ? *framed : *owner;
        space.owner = beside.get_border_box(*beside.view(), origin::view);
        space.is_rtl = beside.used_style(*beside.view()).direction == direction::rtl;
    } else {
        // Without an owner the given point takes its place, as a box without size.
        space.owner = gool::rect::at(p.params.at, {});
    }
    space.room = find_room(view_.window(), space.owner);
    const std::optional<gool::rect> limits =
        p.flight ? std::nullopt : find_popup_limits(view_, e, owner.get(), space.room);
    // Stores the new limits and tells at once whether they differ from the last ones.
    const bool are_limits_new = std::exchange(p.limits, limits) != limits;
    if (limits) space.room = *limits;
    // A valid layout is kept, but new limits change the room it was measured for.
    const bool is_resized = !e.is_layout_valid() || (limits && are_limits_new);
    if (is_resized) measure(view_, e, space);
    space.popup = e.layout().border_box().size();
    placed_popup placed;
    if (p.flight)
        placed.box = find_flight(*p.flight, e);
    else if (owner && shows_rest_of_owner(e))
        placed.box = cover(view_, e, *owner).move_inside(space.room);
    else
        placed = place(p, space);
    tell_side(view_, e, placed);
    const gool::insets outer = e.layout().outer_insets();
    // The box is the border box, while the position lies within its insets: a box at 45, 35 with
    // insets of 5 gives 50, 40.
    const gool::point at = placed.box.origin() + gool::point{outer.left, outer.top};
    // Ends here when nothing has moved, so that repeated layouts cause no repainting.
    if (!is_resized && at == p.position && !are_limits_new) return;
    // Repaints the old place, before the position changes; the call below does the same for the
    // new one. A popup placed for the first time has no old place.
    if (std::exchange(p.is_placed, true)) view_.refresh_element(e);
    p.position = at;
    view_.refresh_element(e);
    if (p.window) p.window->follow();
}

void view_popups::window_moved() {
    const gool::point now = view_.application().position_on_screen(view_), by = now - std::exchange(window_at_, now);
    for (const tool::handle<popup>& p : shown_) {
        // A detached popup stays where it is on the screen: if the window moves 30 to the right,
        // its place in the view moves 30 to the left. This must come before the layout, which
        // reads it.
        if (p->flight && p->flight->where == flight::detached) p->flight->at = p->flight->at - by;
    }
    lay_out();
    for (const tool::handle<popup>& p : shown_) {
        // Needed besides the layout, which stops early for a popup whose position in the view is
        // the same, though its window has to move along.
        if (p->window) p->window->follow();
    }
}

void view_popups::lay_out() {
    // Laying out can close popups and change the list, so a copy is walked, and each popup is
    // checked to be still open and in the page.
    const tool::array<tool::handle<popup>> all(shown_);
    for (const tool::handle<popup>& p : all) {
        if (find(*p->root) == p && p->root->is_connected()) lay_out(*p);
    }
}

}  // namespace html
