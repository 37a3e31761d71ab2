#include "layout/offset_measures.h"

#include "layout/layout_record.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::layout {

namespace {

gool::sizef size_in_dips(view& v, gool::size s) {
    gool::pointf in_dips = v.to_dips(float(s.width), float(s.height));
    return {in_dips.x, in_dips.y};
}

}  // namespace

gool::pointf get_offset_position(view& v, element& e) {
    e.ensure_geometry(v);
    gool::point at = e.get_border_box(v, origin::root).origin();
    if (element* from = e.offset_parent(v)) at = at - from->get_padding_box(v, origin::root).origin();
    return v.to_dips(float(at.x), float(at.y));
}

gool::sizef get_offset_size(view& v, element& e) {
    e.ensure_geometry(v);
    return size_in_dips(v, e.get_border_box(v).size());
}

gool::sizef get_scroll_size(view& v, element& e) {
    e.ensure_geometry(v);
    return size_in_dips(v, get_scroll_info(v, e).content.size());
}

gool::pointf get_border_origin(view& v, element& e) {
    e.ensure_geometry(v);
    const gool::insets borders = e.layout().border_widths + e.layout().inner_border_widths;
    return v.to_dips(float(borders.left), float(borders.top));
}

}  // namespace html::layout
