#include "layout/offset_measures.h"

#include "layout/layout_record.h"
#include "view/view.h"

namespace html::layout {

gool::pointf get_offset_position(view& v, element& e) {
    e.ensure_geometry(v);
    gool::point at = e.get_border_box(v, origin::root).origin();
    if (element* from = e.offset_parent(v)) at = at - from->get_padding_box(v, origin::root).origin();
    return v.to_dips(float(at.x), float(at.y));
}

gool::sizef get_offset_size(view& v, element& e) {
    e.ensure_geometry(v);
    const gool::size box = e.get_border_box(v).size();
    const gool::pointf size = v.to_dips(float(box.width), float(box.height));
    return {size.x, size.y};
}

gool::pointf get_border_origin(view& v, element& e) {
    e.ensure_geometry(v);
    const gool::insets borders = e.layout().border_widths + e.layout().inner_border_widths;
    return v.to_dips(float(borders.left), float(borders.top));
}

}  // namespace html::layout
