// Where elements are: in each other, in their page, and in their view, which alone sees transforms.
#include "dom/document.h"
#include "layout/floats.h"
#include "layout/flows/column_sheets.h"
#include "layout/layout_flow.h"
#include "layout/paint/transform_painting.h"
#include "layout/positioned_elements.h"
#include "style/computed_style.h"
#include "view/view.h"

namespace html {

using layout::get_place;
using layout::place;

// ---- Containers

element* element::containing_block(html::view& v) {
    element* above = layout_parent();
    if (!above || is_view_root()) return nullptr;
    if (is_shown_as_popup()) return v.root();
    if (is_out_of_flow(v)) return positioned_container(v);
    // Climbs past what can't hold the box: ancestors without a box, table rows and, for a float,
    // whatever isn't a formatting root. The topmost ancestor ends the climb whether it fits or
    // not, so the answer here isn't null.
    const bool floats = float_side(v);
    while (above->layout_parent() &&
           (!above->has_box() || above->is_table_row() || (floats && !layout::is_formatting_root(v, *above))))
        above = above->layout_parent();
    return above;
}

element* element::offset_parent(html::view& v) {
    element* above = containing_block(v);
    while (above && !above->is_document() && !above->is_positioned(v) && !above->is_table_cell())
        above = above->containing_block(v);
    return above;
}

// ---- Positions of the content box

namespace {

// From the top: a new style may take away what lies further down.
void resolve_styles_down_to(view& v, element& e) {
    // Holds the element through the recursion: its own style is resolved last, when one above may
    // have removed it.
    const tool::handle<element> keep(&e);
    if (element* above = e.style_parent()) resolve_styles_down_to(v, *above);
    e.used_style(v);
}

// Adds up places from container to container. The place of top itself isn't counted; with a null
// top, or one that isn't on the way, the sum runs to the end of the chain. Through last, the
// caller learns the outermost element counted.
gool::point sum_up(view& v, element& e, const element* top, element** last = nullptr) {
    resolve_styles_down_to(v, e);
    gool::point sum;
    for (tool::handle<element> at = &e; at && at != top;) {
        if (last) *last = at.get();
        place where = get_place(v, *at);
        sum = sum + where.at;
        // The sum now treats the sheet as one piece. Columns are applied here, before places
        // further up are added.
        if (where.container && layout::is_column_sheet(*at)) sum = layout::place_in_columns(*where.container, *at, sum);
        at = where.container;
    }
    return sum;
}

}  // namespace

gool::point element::position_in_document(html::view& v) { return sum_up(v, *this, get_document()); }
gool::point element::position_in_root(html::view& v) { return sum_up(v, *this, v.root()); }
// The page of a frame with a view of its own lies in the plane of the window, too.
static element* frame_around(const element& e) {
    const view* shown_in = e.is_document() && !e.parent() ? e.view() : nullptr;
    return shown_in && shown_in->view_around() ? shown_in->frame() : nullptr;
}

// The chain ends at the outermost element. If that is the page of a frame, the frame's position in
// its own view is added, and so on outwards: (10, 20) in a frame at (100, 50) gives (110, 70).
gool::point element::position_in_view(html::view& v) {
    element* top = this;
    const gool::point inside = sum_up(v, *this, nullptr, &top);
    element* frame = frame_around(*top);
    return frame ? inside + frame->position_in_view(*frame->view()) : inside;
}

gool::point element::offset_to(html::view& v, element& other) {
    return &other == this ? gool::point() : position_in_view(v) - other.position_in_view(v);
}

// ---- Points

gool::affine_t get_view_transform(view& v, element& e) {
    // Gathered from the inside out: a point goes through the element's own transform, then moves
    // by its place, then goes through the container's transform. With the first two swapped, the
    // place would be transformed as well.
    gool::affine_t all, own;
    for (element* at = &e; at;) {
        if (at->has_box() && get_transform(v, *at, {}, own)) all.multiply(own);
        place where = get_place(v, *at);
        all.multiply(gool::affine_t::translation(float(where.at.x), float(where.at.y)));
        if (element* frame = where.container ? nullptr : frame_around(*at))
            all.multiply(get_view_transform(*frame->view(), *frame));
        at = where.container;
    }
    return all;
}

gool::rect get_shown_area(view& v, element& e, gool::rect area) {
    resolve_styles_down_to(v, e);
    gool::affine_t turned;
    for (tool::handle<element> at = &e; at && !area.is_empty();) {
        // Containers cut the area, the element's own clipping doesn't. Cutting comes before the
        // transform because the padding box is in untransformed coordinates. An area 100 wide,
        // placed at 10 in a container whose padding box spans 0 to 60, keeps 10 to 60.
        const bool cuts = at != &e && at->has_box() && at->used_style().clips_overflow();
        if (cuts) area = area.intersect(at->get_padding_box(v));
        if (at->has_box() && get_transform(v, *at, {}, turned))
            area = gool::enclosing_rect(turned.map_box(area.to_rectf()));
        const place where = get_place(v, *at);
        area = area.translated(where.at);
        if (where.container && layout::is_column_sheet(*at))
            area = layout::place_in_columns(*where.container, *at, area);
        if (element* frame = where.container ? nullptr : frame_around(*at))
            area = area.translated(frame->position_in_view(*frame->view()));
        at = where.container;
    }
    return area;
}

namespace {

gool::point map(const gool::affine_t& matrix, gool::point p) {
    gool::pointf mapped = matrix.map({float(p.x), float(p.y)});
    return {gool::whole_pixels(mapped.x), gool::whole_pixels(mapped.y)};
}

}  // namespace

namespace {

element* find_column_sheet(element& e) {
    element* at = &e;
    while (at && !layout::is_column_sheet(*at)) at = at->layout_parent();
    return at;
}

// Where it stands on its sheet, whatever column shows it.
gool::point offset_on_sheet(view& v, element& e, const element& sheet) {
    gool::point sum;
    for (element* at = &e; at;) {
        // The sheet's own place is counted before the loop stops, so the sum starts from the
        // sheet's container.
        const place where = get_place(v, *at);
        sum = sum + where.at;
        if (at == &sheet) break;
        at = where.container;
    }
    return sum;
}

}  // namespace

gool::point element::view_to_local(html::view& v, gool::point p) {
    // In columns, the container translates the point first, through any sheets around it; then the
    // columns are undone and the offset on the sheet is taken off.
    if (element* sheet = find_column_sheet(*this)) {
        element& container = *sheet->layout_parent();
        return layout::place_on_sheet(container, *sheet, container.view_to_local(v, p)) -
               offset_on_sheet(v, *this, *sheet);
    }
    gool::affine_t back;
    // What is flattened to a line shows no point at all.
    return get_view_transform(v, *this).invert(back) ? map(back, p) : p - position_in_view(v);
}

gool::point element::local_to_view(html::view& v, gool::point p) { return map(get_view_transform(v, *this), p); }

}  // namespace html
