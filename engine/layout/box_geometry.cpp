// The boxes of an element, from its content to everything that it may paint.
#include "dom/element_extras.h"
#include "layout/axis.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/transform_painting.h"
#include "layout/positioned_elements.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/inline_boxes.h"
#include "layout/used_sizes.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

// An element in a line of text takes what its text takes, and what is around that; nothing is as wide as the caret
// there.
gool::rect text_box(view& v, element& e, box_edge edge) {
    // Without a text block that has a box, or when not visible up to that block, the answer is an
    // empty rectangle, which the callers still move to the origin asked for.
    element* block = e.text_block();
    if (!block || !block->has_box() || !e.is_visible_up_to(v, block)) return {};
    if (e.is_block()) return {};  // it has a box of its own, or none
    // An atomic element that gets here has no box of its own, so both lookups are passed over and
    // it ends at the caret below.
    gool::rect box = e.is_atomic() ? gool::rect() : get_inline_box(v, e, edge);
    if (box.is_empty() && !e.is_atomic()) box = e.view_box(v);  // one that shows its content only
    if (box.is_empty()) {
        box = get_caret_rect(v, e.start_position());
        // Keeps the caret's place and height but no width, so an element that shows nothing still
        // has a position.
        box.right = box.left;
    }
    // The steps above work in view coordinates. Taking the element's own position off makes the
    // result fit position_in(), which adds the position for the origin that was asked for.
    return box.translated(gool::point() - e.position_in_view(v));
}

// An origin that isn't listed adds nothing, and the box stays in the element's own coordinates.
gool::point position_in(view& v, element& e, origin from) {
    switch (from) {
        case origin::container: return layout::get_place(v, e).at;
        case origin::layout: return {e.layout().x, e.layout().y};
        case origin::document: return e.position_in_document(v);
        case origin::root: return e.position_in_root(v);
        case origin::view: return e.position_in_view(v);
        case origin::scroll_container: {
            // Climbs to the nearest layout parent that scrolls; where none does, the root serves
            // instead.
            element* outer = e.layout_parent();
            while (outer && !outer->layout().scroll) outer = outer->layout_parent();
            return outer ? e.offset_to(v, *outer) : e.position_in_root(v);
        }
        default: return {};
    }
}

}  // namespace

gool::rect element::get_content_box(html::view& v, origin from) {
    const gool::rect box = has_box() ? content_area(*this) : text_box(v, *this, box_edge::content);
    return box.translated(position_in(v, *this, from));
}

gool::rect element::get_padding_box(html::view& v, origin from) {
    const gool::rect box =
        has_box() ? content_area(*this).inflated(layout().padding) : text_box(v, *this, box_edge::padding);
    return box.translated(position_in(v, *this, from));
}

gool::rect element::get_border_box(html::view& v, origin from) {
    const gool::rect box =
        has_box() ? content_area(*this).inflated(layout().outer_insets()) : text_box(v, *this, box_edge::border);
    return box.translated(position_in(v, *this, from));
}

gool::rect element::get_margin_box(html::view& v, origin from) {
    // Margins may be negative, and then this box is smaller than the border box on that side.
    return get_border_box(v, from).inflated(layout().margins);
}

// ---- Around the border box. These are made in the element's own coordinates, and moved.

namespace {

struct outline {
    int width = 0, offset = 0;
    gool::point shift;
};

outline measure_outline(view& v, const element& e) {
    const style& s = e.used_style();
    auto px = [&](const size_v& length) { return length.is_defined() ? pixels(v, e, length).get_px_x() : 0; };
    return {px(s.outline_width), px(s.outline_offset), {px(s.outline_shift_x), px(s.outline_shift_y)}};
}

// Sides count left, top, right, bottom, so odd ones are vertical. One defined side is enough for
// true; with none defined the caller must leave `out` unused.
bool get_hit_margins(view& v, const element& e, gool::insets& out) {
    const style& s = e.used_style();
    if (!s.interaction.is_set()) return false;
    bool is_given = false;
    for (int side = 0; side < 4; ++side) {
        const size_v& length = s.interaction->hit_margin[size_t(side)];
        is_given |= length.is_defined();
        out[side] = layout::to_pixels(v, e, length, side % 2 ? layout::axis::vertical : layout::axis::horizontal, 0);
    }
    return is_given;
}

// An outline may be drawn wider than it is declared: a glow fades away, and lines are smoothed.
gool::rect with_outline_room(view& v, const element& e, const gool::rect& box) {
    if (!has_outline(e.used_style())) return box;
    const outline o = measure_outline(v, e);
    // The shift is added on both sides whatever its sign. With width 2, offset 3 and a shift of 4
    // across, reach is 4 + 30 + 3 + 1 = 38, which gives 42 left and right and 38 above and below.
    const int reach = 2 * o.width + 30 + o.offset + 1, x = std::abs(o.shift.x), y = std::abs(o.shift.y);
    // A strongly negative offset can make the reach negative; uniting with the box keeps the
    // result from getting smaller than it.
    return box.unite(box.inflated(gool::insets{reach + x, reach + y, reach + x, reach + y}));
}

// A marker stands in the margin where the text begins, or in the next room there is.
gool::rect with_marker_room(const element& e, gool::rect box) {
    const element* above = e.layout_parent();
    if (e.used_style().display != display::list_item || !above) return box;
    const bool on_right = e.used_style().direction == direction::rtl;
    const int side = on_right ? 2 : 0;
    int room = 0;
    // The first value that isn't zero wins, from the item's own margin to its own padding. With
    // both margins 0 and 40 of padding in the parent, the box grows by 40. A negative margin wins
    // too, and is then raised to the least room.
    for (int candidate : {e.layout().margins[side], above->layout().margins[side], above->layout().padding[side],
                          e.layout().padding[side]}) {
        if (!room) room = candidate;
    }
    constexpr int least = 10;
    room = std::max(room, least);
    (on_right ? box.right : box.left) += on_right ? room : -room;
    return box;
}

// Only the first layer is looked at.
bool fills_margins(const image_layers& layers) {
    return !layers.is_empty() && layers[0].clip.or_default() == clip::margin_box;
}

}  // namespace

// Outlines lie over others, and take no clicks from them.
gool::rect element::get_hit_box(html::view& v, origin from) {
    gool::insets margins;
    const gool::rect border = get_border_box(v, from);
    return get_hit_margins(v, *this, margins) ? border.inflated(margins) : border;
}

gool::rect element::get_ink_box(html::view& v, origin from) {
    // Border, outline and shadows are joined in the element's own coordinates and moved once at
    // the end; asking for the border box at `from` here would move it twice.
    const gool::rect border = get_border_box(v);
    const gool::rect shadows = include_shadows(v, *this, used_style(v).box_shadow.get(), border);
    return with_outline_room(v, *this, border).unite(shadows).translated(position_in(v, *this, from));
}

gool::rect element::get_refresh_box(html::view& v, origin from) {
    gool::rect box = get_ink_box(v);
    const gool::insets& margins = layout().margins;
    // Only negative margins widen the box: a left margin of -5 adds 5 on the left, a positive one
    // adds nothing.
    box =
        box.unite(get_border_box(v).inflated(gool::insets{std::max(0, -margins.left), std::max(0, -margins.top),
                                                          std::max(0, -margins.right), std::max(0, -margins.bottom)}));
    const style& s = used_style();
    if (fills_margins(s.background_layers) || fills_margins(s.foreground_layers)) box = box.unite(get_margin_box(v));
    box = with_marker_room(*this, box);
    if (has_box()) box = box.unite(get_paint_box(v, *this));
    // The transform comes last because it must map all that was gathered before. The box stays
    // united with its unmoved form, and the mapped corners are rounded outwards.
    if (gool::affine_t matrix; has_box() && get_transform(v, *this, {}, matrix))
        box = box.unite(gool::enclosing_rect(matrix.map_box(box.to_rectf()))).inflated(2);
    return box.translated(position_in(v, *this, from));
}

}  // namespace html
