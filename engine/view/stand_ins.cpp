// The least of what elements are still to get from others: boxes, behaviors and values. Each definition gives way to
// the real one; the file goes when all of them are there.
#include "dom/document.h"
#include "layout/layout_record.h"
#include "layout/paint/transform_painting.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

// A weak symbol: the linker takes an ordinary definition of the same method if there is one, and
// doesn't complain of two. The signatures have to match exactly, or they are two different
// methods.
#define STAND_IN [[gnu::weak]]

namespace html {

// Needs a view with a root. The offset counts from the root, so the root's own place is added.
STAND_IN gool::point element::position_in_view(html::view& v) {
    const layout_record& page = v.root()->layout();
    return layout::get_offset_from(v, *this, *v.root()) + gool::point{page.x, page.y};
}
STAND_IN gool::point element::view_to_local(html::view& v, gool::point at) { return at - position_in_view(v); }
// The transform works in the element's own coordinates, so it comes before the place in the view
// is added. Fractions are cut off: 10.7 becomes 10.
STAND_IN gool::point element::local_to_view(html::view& v, gool::point at) {
    gool::affine_t own;
    if (has_box() && get_transform(v, *this, {}, own)) {
        gool::pointf moved = own.map({float(at.x), float(at.y)});
        at = {int(moved.x), int(moved.y)};
    }
    return at + position_in_view(v);
}
STAND_IN gool::rect element::get_border_box(html::view& v, origin from) {
    // Counts from the corner of the content: with a width of 100 and insets of 5, the box goes
    // from -5 to 105.
    gool::rect box = gool::rect{0, 0, layout().width, layout().height}.inflated(layout().outer_insets());
    return from == origin::self ? box : box.translated(position_in_view(v));
}
STAND_IN gool::rect element::get_padding_box(html::view& v, origin from) {
    gool::rect box = gool::rect{0, 0, layout().width, layout().height}.inflated(layout().padding);
    return from == origin::self ? box : box.translated(position_in_view(v));
}
STAND_IN element* element::element_at_point(html::view&, gool::point, int) { return nullptr; }

STAND_IN void element::reconcile_behaviors(html::view&, tool::chars, tool::chars) {}
STAND_IN void element::detach_all_behaviors(html::view*) {}
// False here and below tells the caller that nobody has taken the call.
STAND_IN bool element::call_behavior_method(html::view&, method_call&) { return false; }
STAND_IN bool element::get_property(const tool::value&, tool::value&) { return false; }
STAND_IN bool element::offer_request(html::view&, request&) { return false; }
STAND_IN bool element::data_arrived(html::view& v, request& r) {
    html::document* page = get_document();
    // A document that gets here itself has to stop, or it would call itself without end.
    return page && page != this && page->data_arrived(v, r);
}

STAND_IN bool element::get_value(html::view*, tool::value&, bool) { return false; }
STAND_IN bool element::set_value(html::view*, const tool::value&, bool) { return false; }
STAND_IN bool element::set_text(tool::wchars characters, html::view* v) {
    // All children go, and a single text node takes their place.
    clear(v);
    append_child(new text(characters), v);
    return true;
}

}  // namespace html
