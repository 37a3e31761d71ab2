/*
 * Measures boxes from up-to-date geometry and converts what scripts see to device-independent
 * pixels.
 */
#include "layout/offset_measures.h"

#include "layout/layout_record.h"
#include "layout/svg/svg_painting.h"
#include "view/view.h"

namespace html::layout {

// For a shape, find_seen_box gives a box relative to its drawing, so the drawing's place in the
// document is added.
gool::rectf get_box_in_document(view& v, element& e) {
    e.ensure_geometry(v);
    gool::rectf box;
    element* drawing;
    if (!svg::find_seen_box(v, e, drawing, box)) return e.get_border_box(v, origin::document).to_rectf();
    const gool::point at = drawing->position_in_document(v);
    return box.translated(float(at.x), float(at.y));
}

// Subtracts before converting: a box at 120 in a padding box at 100 gives 20 pixels, then dips.
// Without an offset parent the position stays that in the document.
gool::pointf get_offset_position(view& v, element& e) {
    gool::pointf at = get_box_in_document(v, e).origin();
    if (element* from = e.offset_parent(v)) {
        const gool::point start = from->get_padding_box(v, origin::document).origin();
        at = {at.x - float(start.x), at.y - float(start.y)};
    }
    return v.to_dips(at.x, at.y);
}

gool::sizef get_offset_size(view& v, element& e) {
    const gool::sizef box = get_box_in_document(v, e).size();
    const gool::pointf size = v.to_dips(box.width, box.height);
    return {size.x, size.y};
}

// Geometry comes first, since the border widths are read from the layout record.
gool::pointf get_border_origin(view& v, element& e) {
    e.ensure_geometry(v);
    const gool::insets borders = e.layout().border_widths + e.layout().inner_border_widths;
    return v.to_dips(float(borders.left), float(borders.top));
}

}  // namespace html::layout
