// Members of Element.State that measure: boxes from any origin, lengths, points, and what is clipped away.
#include "foundation/text_convert.h"
#include "layout/hit_testing.h"
#include "layout/layout_record.h"
#include "layout/used_sizes.h"
#include "platform/application.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "script/state/element_state_class.h"
#include "script/style_conversion.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "view/events/behavior.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <cmath>

namespace qjs {

namespace {

using gool::rect;
using html::element;

// ---- Boxes, from the corner of the element's content

rect caret_box(html::view& v, element& e) {
    // Stays a default box when no behavior of the element fills it in.
    rect caret;
    html::any_behavior(e.behaviors(), [&](html::ctl& b) { return b.get_caret_rect(v, e, caret); });
    return caret;
}

// The content begins above and to the left of the corner by as much as it is scrolled: at scroll
// position (0, 120) the box starts at (0, -120) and has the size of the whole content.
rect scrolled_content(html::view& v, element& e) {
    const gool::point at = html::get_scroll_position(e);
    return rect::at({-at.x, -at.y}, html::get_scroll_info(v, e).content.size());
}

// No result means that the name is none of the five edges. box_of then tries its other kinds, and
// box() uses this to tell an edge from an origin.
std::optional<rect> edge_box(html::view& v, element& e, const tool::string& kind) {
    if (kind == "inner") return e.get_content_box(v);
    if (kind == "padding") return e.get_padding_box(v);
    if (kind == "border") return e.get_border_box(v);
    if (kind == "margin") return e.get_margin_box(v);
    if (kind == "client") return html::layout::get_client_box(v, e);
    return {};
}

rect box_of(html::view& v, element& e, const tool::string& kind) {
    // An empty kind means "inner". An unknown one falls through all the tests and ends as a
    // default box, not as an error.
    if (const std::optional<rect> edge = edge_box(v, e, kind.is_empty() ? "inner" : kind)) return *edge;
    if (kind == "content") return scrolled_content(v, e);
    if (kind == "clip") return html::layout::get_children_clip(v, e);
    if (kind == "caret") return caret_box(v, e);
    if (kind == "icon") return e.layout().foreground_image_box;
    return {};
}

// ---- box(part, kind, from, in device pixels)

struct offset {
    gool::point by;
    bool is_in_device_pixels = false;  // unless the script says otherwise
};

// What to add to a box measured from the element's corner so that it counts from the origin. With
// the element at (300, 200) in the document and its parent at (250, 180), "parent" gives (50, 20).
// "content" also adds the parent's scroll position, which cancels out its scrolling.
offset offset_from(html::view& v, element& e, const tool::string& origin) {
    const gool::point here = e.position_in_document(v);
    if (origin == "window") return {e.position_in_view(v), true};
    if (origin == "screen") return {v.application().position_on_screen(v) + e.position_in_view(v), true};
    if (origin == "document") return {here};
    element* other = origin == "parent" || origin == "content" ? e.parent()
                     : origin == "container"                   ? e.containing_block(v)
                                                               : nullptr;
    // Reached by an empty or unknown origin and by an element without such a parent or container;
    // the box then keeps counting from the element's own corner.
    if (!other) return {};
    const gool::point by = here - other->position_in_document(v);
    return {origin == "content" ? by + html::get_scroll_position(*other) : by};
}

// How far the inner of two boxes lies within the outer one, side by side.
JSValue insets_between(call& c, html::view& v, const rect& outer, const rect& inner, const tool::string& part,
                       bool is_in_device_pixels) {
    // Each edge is converted and cut to a whole number before the subtraction. At 1.5 pixels to
    // the dip, edges at 10 and 15 become 6 and 10, so the inset is 4 and not 3.33.
    auto in = [&](const rect& r) {
        if (is_in_device_pixels) return r;
        const gool::pointf a = v.pixels_to_dips(float(r.left), float(r.top)),
                           b = v.pixels_to_dips(float(r.right), float(r.bottom));
        return rect{int(a.x), int(a.y), int(b.x), int(b.y)};
    };
    const rect o = in(outer), i = in(inner);
    // Right and bottom are subtracted the other way round, so that an inset is positive wherever
    // the inner box lies inside: 0 to 100 around 10 to 80 gives 10 on the left and 20 on the
    // right. It is negative where the inner box sticks out.
    const std::vector<int> sides = {i.left - o.left, i.top - o.top, o.right - i.right, o.bottom - i.bottom};
    constexpr std::string_view names[] = {"left", "top", "right", "bottom"};
    for (size_t side = 0; side < sides.size(); ++side) {
        // A part that names a side gives one number; any other gives the list of all four.
        if (part.view() == names[side]) return to_script(c, sides[side]);
    }
    return to_script(c, sides);
}

JSValue box(call& c, element& e, tool::string part, tool::string kind, JSValueConst from,
            std::optional<bool> in_device) {
    html::view& v = measured_view(c.context, e);
    // Answered before kind and origin are looked at, so both are ignored here. The order is
    // minimum width and height, then maximum width and height.
    if (part == "intrinsics") {
        const html::layout_record& l = e.layout();
        std::vector<int> sizes = {l.min_content_width, l.min_content_height, l.max_content_width, l.max_content_height};
        // A size that isn't set would reach the script as a marker value, so it becomes 0.
        for (int& size : sizes) size = gool::is_set(size) ? size : 0;
        return to_script(c, sizes);
    }
    const rect r = box_of(v, e, kind);
    offset to;
    if (element* other = find_native<element>(native_in(from))) {
        // The difference of two places in the same view. The flag stays false, so this answer is
        // in dips unless the script asks otherwise.
        to.by = e.position_in_view(v) - other->position_in_view(v);
    } else {
        const tool::string origin = is_undefined(from) ? tool::string() : to_string(c.context, from);
        // An edge name as origin changes the question: "border" from "inner" gives the distances
        // between the two boxes, not a moved box. "content" is no edge name and so goes on to
        // offset_from.
        if (const std::optional<rect> inner = edge_box(v, e, origin))
            return insets_between(c, v, r, *inner, part, in_device.value_or(false));
        to = offset_from(v, e, origin);
    }
    // What the script says about units wins; otherwise the origin decides, device pixels for
    // "window" and "screen" and dips for the rest.
    return rect_to_js(c.context, r.translated(to.by), tool::utf8::to_wide_string(part),
                      in_device.value_or(to.is_in_device_pixels));
}

// The same for e.box(kind, from, in device pixels), which knows fewer ways to ask.
gool::rectf element_box(call& c, element& e, JSValueConst kind, JSValueConst from, std::optional<bool> in_device) {
    html::view& v = measured_view(c.context, e);
    if (is_missing(kind)) return {};
    rect r = box_of(v, e, is_undefined(kind) ? tool::string() : to_string(c.context, kind));
    bool is_in_device_pixels = false;
    if (element* other = find_native<element>(native_in(from))) {
        r = r.translated(e.position_in_view(v) - other->position_in_view(v));
    } else {
        const tool::string origin = is_undefined(from) ? tool::string() : to_string(c.context, from);
        // "scroll" is known only here and adds the element's own scroll position, where "content"
        // adds its parent's. Only the distance is taken from offset_from, not its choice of units.
        r = r.translated(origin == "scroll" ? html::get_scroll_position(e) : offset_from(v, e, origin).by);
        // "window" therefore gives dips here by default, though State's box() gives device pixels
        // for it.
        is_in_device_pixels = origin == "screen";
    }
    if (in_device.value_or(is_in_device_pixels)) return r.to_rectf();
    const gool::pointf start = v.pixels_to_dips(float(r.left), float(r.top)),
                       end = v.pixels_to_dips(float(r.right), float(r.bottom));
    // Fractions are kept, unlike in insets_between.
    return {start.x, start.y, end.x, end.y};
}

// ---- Sizes of the content

std::vector<float> content_widths(const xcontext& c, element& e) {
    html::view& v = measured_view(c, e);
    const int least = html::layout::get_min_content_width(v, e), most = html::layout::get_max_content_width(v, e);
    // Both are widths, so only x of the converted point is used and the 0 for y is a filler.
    return {v.pixels_to_dips(float(least), 0).x, v.pixels_to_dips(float(most), 0).x};
}

// As it is, or as it would be at another width.
float content_height(const xcontext& c, element& e, std::optional<double> width) {
    html::view& v = measured_view(c, e);
    // The width comes in dips and is converted for the layout. A missing, NaN or infinite one asks
    // for the maximum content height instead.
    const int height = width && std::isfinite(*width)
                           ? html::layout::get_content_height_at(v, e, v.dips_to_pixels(float(*width), 0).x)
                           : html::layout::get_max_content_height(v, e);
    return v.pixels_to_dips(0, float(height)).y;
}

// ---- Points and lengths

template <gool::point (element::*Map)(html::view&, gool::point)>
std::vector<float> map_point(const xcontext& c, element& e, double x, double y) {
    html::view& v = measured_view(c, e);
    const gool::point to = (e.*Map)(v, v.dips_to_pixels(float(x), float(y)));
    const gool::pointf dips = v.pixels_to_dips(float(to.x), float(to.y));
    return {dips.x, dips.y};
}

// Undefined for what is no length. A bare number counts device pixels.
JSValue pixels_in(const xcontext& c, element& e, tool::wchars text, tool::string axis) {
    html::view& v = measured_view(c, e);
    html::size_v length = html::parse_length(text, html::bare_number::plain);
    if (!length.is_defined()) return JS_UNDEFINED;
    // Only the unit changes, the number stays: "12" becomes 12 ppx. This must happen before the
    // length is resolved below.
    if (length.unit() == html::length_unit::number) length = html::size_v(html::length_unit::ppx, length.value());
    const gool::size content = e.get_content_box(v).size();
    // The content box gives the width and height that a relative length is resolved against.
    const html::dips in_dips(v, e, length, content.width, content.height);
    // Any axis but "horizontal", an empty one too, means the vertical.
    return make_number(double(axis == "horizontal" ? in_dips.x() : in_dips.y()));
}

float dips_in(const xcontext& c, element& e, int pixels) {
    return measured_view(c, e).pixels_to_dips(float(pixels), 0).x;
}

// ---- What the containers clip: 1 left, 2 top, 4 right, 8 bottom; 15 when nothing is left

int occluded(const xcontext& c, element& e) {
    html::view& v = measured_view(c, e);
    // Measured from the view, like the seen box, since the sides are compared one by one below.
    const rect whole = e.get_border_box(v, html::origin::view);
    const rect seen = html::get_seen_box(v, e);
    // Tested before emptiness, so an element whose own box is empty but not clipped gives 0 and
    // not 15.
    if (seen == whole) return 0;
    if (seen.is_empty()) return 15;
    // Each side that differs adds its number, however much is cut off: right and bottom together
    // give 4 + 8 = 12.
    return (seen.left != whole.left) + 2 * (seen.top != whole.top) + 4 * (seen.right != whole.right) +
           8 * (seen.bottom != whole.bottom);
}

constinit const auto rows = members<self_or<"Element was deleted">>(
    getter<occluded>("occluded", JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE), method<box>("box", 4),
    method<map_point<&element::view_to_local>>("mapWindowToLocal", 2),
    method<map_point<&element::local_to_view>>("mapLocalToWindow", 2), method<content_widths>("contentWidths", 0),
    method<content_height>("contentHeight", 1), method<pixels_in>("pixelsIn", 2), method<dips_in>("dipsIn", 2));

// This box() sits on the element itself, while the one in the rows above belongs to its state
// object.
constinit const auto element_rows = members(method<element_box>("box", 3));

}  // namespace

constinit const member_rows state_geometry_members = rows;
constinit const member_rows box_members = element_rows;

}  // namespace qjs
