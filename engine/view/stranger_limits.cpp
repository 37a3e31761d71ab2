/*
 * Holds what a page shows beyond its own box, such as popups and cursors, to the part of the
 * window where the page can be seen. find_border names the element that mustn't be left and
 * seen_part_of its visible box; find_popup_limits makes the room for a popup from both, and
 * shows_in_frame compares such limits with where the popup stands. The other functions answer
 * single questions: whether a built-in menu is still as built, whether a frame is covered at its
 * middle, whether a cursor is too large, and whether keys go to somebody else.
 */
#include "view/stranger_limits.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/script_links.h"
#include "dom/writers.h"
#include "style/style_computation.h"
#include "view/input/mouse.h"
#include "view/page_rights.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_commands.h"
#include "view/view.h"

namespace html {

namespace {

gool::rect seen_part_of(element& frame) {
    view& v = *frame.view();
    const gool::rect seen = get_seen_box(v, frame).intersect(v.area());
    // A frame inside a frame is cut by each one around it in turn, up to the outermost view. The
    // element has to be in a view.
    return v.view_around() ? seen.intersect(seen_part_of(*v.frame())) : seen;
}

// As the engine has written and drawn it. A stranger could make a window of the program of anything else: by its
// sheets, or by scripts, which change only what they have got hold of.
bool is_plain_calendar(view& v, element& popup) {
    const element* shown = popup.first_element();
    if (popup.child_count() != 1 || !shown || !shown->find_behavior("calendar")) return false;
    const auto is_known = [](const tool::handle<node>& n) {
        return script_links::current && script_links::current->is_known(*n);
    };
    const auto is_changed = [&](element& e) {
        // Brings the style up to date before computed_style is read below; an old one would differ
        // without anybody having changed it.
        e.used_style(v);
        return std::ranges::any_of(e.children(), is_known) ||
               compute_style(v, *e.get_document(), e, false) != e.computed_style();
    };
    // is_changed asks about the children of an element and not about its own node, so the popup
    // itself is asked about separately.
    return !is_known(&popup) && !is_changed(popup) && !find_below(popup, is_changed);
}

// What the element mustn't reach out of: the frame or the editor around it, or a stranger's window. None for a program.
element* find_border(const view& v, element& e) {
    if (v.view_around()) return v.frame();
    element* const seen = seen_from(*v.root(), &e);
    // If seen_from gives back the element itself, nothing stands between it and the page. Then the
    // root is the border, or there is none if is_trusted holds for it.
    return seen != &e ? seen : is_trusted(v.root()) ? nullptr : v.root();
}

bool fits(gool::size size, gool::point room) { return size.width <= room.x && size.height <= room.y; }

}  // namespace

std::optional<gool::rect> find_popup_limits(view& v, element& popup, element* owner, const gool::rect& screen) {
    if (!v.root()) return {};
    // A tooltip gets no least size, unlike what comes below: over a frame that can't be seen, it
    // has no room at all.
    if (owner && view_in(*owner) && popup.get_attribute(attr::role) == u"tooltip")
        return seen_part_of(*owner).intersect(screen);
    element* const border = find_border(v, popup);
    // No value means no limits, and not that there is no room.
    if (!border) return {};
    constexpr float least_width = 160, least_height = 120, month = 260;  // dips
    const gool::point least = v.dips_to_pixels(least_width, least_height);
    gool::rect room = seen_part_of(*border).intersect(screen);
    // A list can be scrolled, and people see all of a month.
    element* field = popup.parent();
    if (field && is_plain_calendar(v, popup)) {
        const gool::rect seen = field->get_border_box(v, origin::view).intersect(room);
        const gool::point size = v.dips_to_pixels(month, month);
        // With a visible field that starts at 40 and ends at 90 below, and a dip of one pixel, the
        // room grows to take in 40 to 300 across and 90 to 350 down. A field that is out of sight
        // adds nothing.
        if (!seen.is_empty()) room = room.unite(gool::rect::at({seen.left, seen.bottom}, {size.x, size.y}));
    }
    // Even a tiny frame lets a list open: if 100 by 50 pixels of it are seen, the room is 160 by
    // 120 at one pixel for a dip. It may then reach over the edge of the screen, so it is moved
    // inside last.
    room.right = std::max(room.right, room.left + least.x);
    room.bottom = std::max(room.bottom, room.top + least.y);
    return room.move_inside(screen);
}

bool shows_in_frame(view& v, const popup& p) {
    if (!v.view_around() || !p.limits) return false;
    const gool::rect box = p.root->get_border_box(v, origin::view).intersect(*p.limits);
    // If the frame cuts nothing off the box, the box lies wholly within it.
    return box.intersect(seen_part_of(*v.frame())) == box;
}

// No sheets of the page count there (style/style_computation.cpp), but for the colours that themes change.
bool shows_as_built(const element& item) {
    const element& menu = built_in_menu_of(item);
    const view* v = item.view();
    if (!v) return false;
    const auto is_changed = [](const element& e) { return !e.written_by.is_built_in || e.runtime_style(); };
    const auto says_more = [](const element& e) { return !e.written_by.has_text_as_read; };
    const attribute_item* command = item.attributes().find(attr::command);
    // The menu has to be built in throughout and without runtime styles. The item may be the
    // page's, but its text must be as it was read, and its command must have the page as its
    // writer.
    if (is_changed(menu) || find_below(menu, is_changed) || says_more(item) || find_below(item, says_more) ||
        !command || command->written_by != writer::page)
        return false;
    if (!v->popups().find(menu)) return true;  // it is about to open
    const bool is_opaque = menu.used_style().background_color.to_color().alpha() == 255;
    // The menu was found among the open popups, so the list isn't empty. The last one in it has to
    // be built in as well, as it may lie over the menu.
    return is_opaque && v->popups().shown().back()->root->written_by.is_built_in;
}

static element& popup_or_page_around(element& e) {
    element* top = &e;
    while (top->parent() && !top->is_shown_as_popup()) top = top->parent();
    return *top;
}

bool is_covered(view& v, const popup& p) {
    // The frame is used without a check, so the view must be inside one.
    element &frame = *v.frame(), *owner = p.owner.get();
    if (owner && popup_or_page_around(*owner).is_shown_as_popup()) return false;  // it closes with that
    gool::rect seen = seen_part_of(frame);
    if (owner) seen = seen.intersect(owner->get_border_box(v, origin::view));
    if (seen.is_empty()) return true;
    // One point stands for the whole: for a part seen from 100 to 300 across and 50 to 150 down,
    // it is 200, 100. The frame counts as covered if anything but the frame itself is found there.
    const gool::point middle{(seen.left + seen.right) / 2, (seen.top + seen.bottom) / 2};
    view& around = *frame.view();
    element* const top = &popup_or_page_around(frame);
    return top->element_at_point(around, top->view_to_local(around, middle)) != &frame;
}

// By the sizes that browsers have for this.
tool::handle<gool::cursor> fitting_cursor(view& v, element& under_mouse, tool::handle<gool::cursor> wanted) {
    constexpr float greatest = 128, harmless = 32;  // dips
    element* const border = wanted->image && v.root() ? find_border(v, under_mouse) : nullptr;
    if (!border || !border->view()) return wanted;
    const gool::size size = wanted->image->get_natural_size();
    // Where the image will lie, with its hot spot at the mouse. At one pixel for a dip, a cursor
    // of 64 by 64 is kept while it lies within the border's seen part, and the stock one takes its
    // place as soon as it sticks out.
    const gool::rect place = gool::rect::at(v.mouse().position() - wanted->hot_spot, size);
    const bool is_within = place.intersect(seen_part_of(*border)) == place;
    const float most = is_within ? greatest : harmless;
    return fits(size, v.dips_to_pixels(most, most)) ? wanted : gool::cursor::stock(0);
}

bool are_keys_for_others(const view& v) {
    const document* page = v.root();
    if (is_trusted(page)) return false;
    const view* at = &v;
    // Follows the focus inwards from view to view while the page may see their documents. It stops
    // at the first that the page may not see, and the keys are for others then. If the focus ends
    // before that, at becomes null and the answer is no.
    while (at && at->root() && (at == &v || may_see(*page, *at->root())))
        at = at->focus_element() ? view_in(*at->focus_element()) : nullptr;
    return at && at->root();
}

}  // namespace html
