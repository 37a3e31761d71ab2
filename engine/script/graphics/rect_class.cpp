// Rect. It keeps its edges as they were given, in whatever order; only `width` and `height` are never negative.
#include "foundation/text_format.h"
#include "script/graphics/geometry_classes.h"
#include "script/graphics/shape_members.h"

namespace qjs {

namespace {

using gool::pointf, gool::rectf, gool::sizef;

// JS_IsArray answers -1 on an exception, hence the comparison with 0. The length isn't looked at
// here; to_shape refuses an array that doesn't fit. An array is both rect-like and size-like, so
// the order in which callers ask decides how it is read.
bool is_rect_like(JSContext* c, JSValueConst v) { return class_of(v) == &rect_class || JS_IsArray(c, v) > 0; }
bool is_size_like(JSContext* c, JSValueConst v) { return class_of(v) == &size_class || JS_IsArray(c, v) > 0; }
bool is_point(JSValueConst v) { return class_of(v) == &point_class; }

// ---- Making one

rectf make_from_one(JSContext* c, JSValueConst v) {
    // Arrays end here, as four edges, so the next line is reached only by a Size, which becomes a
    // rectangle at (0, 0). A Point gives a rectangle without extent at its place.
    if (is_rect_like(c, v) || is_point(v)) return to_shape<rectf>(c, v);
    if (is_size_like(c, v)) return rectf::at({}, to_shape<sizef>(c, v));
    throw om::type_error("rectangle or size");
}

rectf make_from_two(JSContext* c, JSValueConst a, JSValueConst b) {
    const bool are_points = is_point(a) && is_point(b);
    // A Point followed by a Size or an array is a position and an extent: Point(1, 2) with [5, 7]
    // has the edges 1, 2, 6, 9.
    if (is_point(a) && is_size_like(c, b)) return rectf::at(to_shape<pointf>(c, a), to_shape<sizef>(c, b));
    // What remains is two points, or two sizes or arrays, and either pair is read as opposite
    // corners: [1, 2] with [5, 7] has the edges 1, 2, 5, 7.
    if (!are_points && !(is_size_like(c, a) && is_size_like(c, b))) throw om::type_error("point,size or point,point");
    const auto start = to_shape<pointf>(c, a), end = to_shape<pointf>(c, b);
    return {start.x, start.y, end.x, end.y};
}

rectf make_of_extent(float x, float y, float width, float height) { return {x, y, x + width, y + height}; }

rectf make(call& c) {
    switch (c.count) {
        case 0: return {};
        case 1: return make_from_one(c.context, c.arguments[0]);
        case 2: return make_from_two(c.context, c.arguments[0], c.arguments[1]);
        // Four separate numbers are a position and an extent, but one array of four holds edges:
        // 10, 20, 30, 40 reaches to (40, 60), and [10, 20, 30, 40] only to (30, 40).
        case 4: return shape_from_arguments<rectf>(c, 0);
        default: throw om::type_error("wrong constructor parameters");
    }
}

// The start is a point already. The end may be the opposite corner or, as a Size or an array of
// two, the extent from the start.
rectf make_of_corners(const xcontext& c, pointf start, JSValueConst end) {
    if (!is_point(end) && !is_size_like(c, end)) throw om::type_error("point or size");
    if (!is_point(end)) return rectf::at(start, to_shape<sizef>(c, end));
    const auto corner = to_shape<pointf>(c, end);
    return {start.x, start.y, corner.x, corner.y};
}
// Here four numbers are edges, unlike the four that the constructor takes.
rectf make_of_edges(float left, float top, float right, float bottom) { return {left, top, right, bottom}; }

// ---- What it measures

template <float rectf::* Edge>
float edge(const rectf& r) {
    return r.*Edge;
}
// The rectangle's own width() is right minus left and may be negative. Code that has to keep the
// direction of the edges must use that one, as move_to does.
float width(const rectf& r) { return std::abs(r.width()); }
float height(const rectf& r) { return std::abs(r.height()); }
sizef size(const rectf& r) { return {width(r), height(r)}; }
pointf start(const rectf& r) { return r.origin(); }
pointf end(const rectf& r) { return {r.right, r.bottom}; }
pointf point_of(const rectf& r, int anchor) { return r.point_of(gool::anchor(anchor)); }
bool is_empty(const rectf& r) { return r.is_empty(); }
// Writes an extent after the position, not the far corner: the edges 10, 20, 4, 50 are shown with
// the numbers 10, 20, 6 and 30.
tool::string text(const rectf& r) { return tool::format("[%f,%f,%f,%f]", r.left, r.top, width(r), height(r)); }

bool overlaps(const rectf& r, loose<rectf> other) {  // rectangles that only touch do, too
    // For 0 to 10 against 10 to 20 this compares 10 <= 10. It counts on edges in order: 10 to 0
    // against 0 to 10 compares 10 <= 0 and fails.
    return std::max(r.left, other.left) <= std::min(r.right, other.right) &&
           std::max(r.top, other.top) <= std::min(r.bottom, other.bottom);
}

bool contains(const xcontext& c, const rectf& r, JSValueConst v) {
    if (is_point(v)) return r.contains(to_shape<pointf>(c, v));
    if (!is_rect_like(c, v)) throw om::type_error("rectangle or point");
    const auto other = to_shape<rectf>(c, v);
    // Shared edges are allowed, so a rectangle contains itself.
    return !(r.left > other.left || r.top > other.top || other.right > r.right || other.bottom > r.bottom);
}

float distance(const rectf& r, loose<pointf> p) {
    if (r.contains(p)) return 0;
    // The corners go around in order, and the remainder below joins the last to the first, so all
    // four sides are measured. For a square from (0, 0) to (10, 10), the point (13, 14) is nearest
    // to a corner, at a distance of 5.
    const pointf corners[] = {{r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}};
    float least = INFINITY;
    for (int i = 0; i < 4; ++i)
        least = std::min(least, length(p - closest_on_segment(p, corners[i], corners[(i + 1) % 4])));
    return least;
}

// ---- What is made of it

rectf move_to(const rectf& r, pointf to, std::optional<int> anchor) {
    const int code = anchor.value_or(int(gool::anchor::top_left));
    // An anchor outside the nine codes leaves the rectangle where it is, without an error.
    if (code < 1 || code > 9) return r;
    const pointf start = r.origin_for_anchor(gool::anchor(code), to).origin();
    // Only the new origin is taken from the anchor. The far edges are added anew from the signed
    // extents, so reversed edges stay reversed.
    return {start.x, start.y, start.x + r.width(), start.y + r.height()};
}
// Each side moves by the given amount, so the extent grows by twice as much: 10 by 10 inflated by
// (2, 3) is 14 by 16.
rectf inflate(const rectf& r, loose<sizef> by) {
    return {r.left - by.width, r.top - by.height, r.right + by.width, r.bottom + by.height};
}
// Nothing stops the edges from crossing: 0 to 10 deflated by 6 runs from 6 to 4, and its width
// then reads as 2.
rectf deflate(const rectf& r, loose<sizef> by) { return inflate(r, {{-by.width, -by.height}}); }
rectf inscribe(const rectf& r, loose<rectf> container) { return r.move_inside(container); }
rectf normalize(const rectf& r) { return in_order(r); }
// An empty rectangle still pulls the result towards its place: 0, 0, 0, 0 with 5, 5, 10, 10 gives
// 0, 0, 10, 10.
rectf unite(const rectf& r, loose<rectf> other) {  // with empty ones, too
    return {std::min(r.left, other.left), std::min(r.top, other.top), std::max(r.right, other.right),
            std::max(r.bottom, other.bottom)};
}

// A point within stays the same object; null when nothing is left.
JSValue intersection(const xcontext& c, const rectf& r, JSValueConst v) {
    // The argument is only borrowed, so handing it back takes a reference of its own.
    if (is_point(v)) return r.contains(to_shape<pointf>(c, v)) ? JS_DupValue(c, v) : JS_NULL;
    if (!is_rect_like(c, v)) throw om::type_error("incompatible operand");
    const rectf common = r.intersect(to_shape<rectf>(c, v));
    // A strip without width or height counts as nothing, so rectangles that only touch give null
    // here although `overlaps` is true for them.
    return common.left < common.right && common.top < common.bottom ? wrap(c, common) : JS_NULL;
}

rectf add(const rectf& r, pointf p) { return r.translated(p); }
rectf subtract(const rectf& r, pointf p) { return r.translated(-p.x, -p.y); }
// Scales the edges about (0, 0), which also moves the rectangle: 10, 10, 20, 20 by (2, 1) gives
// 20, 10, 40, 20. A negative factor reverses the order of the edges.
rectf multiply(const rectf& r, pointf p) { return {r.left * p.x, r.top * p.y, r.right * p.x, r.bottom * p.y}; }
rectf divide(const rectf& r, pointf p) { return {r.left / p.x, r.top / p.y, r.right / p.x, r.bottom / p.y}; }
// Compares corner with corner as stored, so the same area with reversed edges isn't equal. Points
// and arrays of four can be read as rectangles and take part; for anything else there is no
// answer.
std::optional<bool> equal(const xcontext& c, JSValueConst a, JSValueConst b) {
    const auto x = read_shape<rectf>(c, a), y = read_shape<rectf>(c, b);
    if (!x || !y) return {};
    return are_close(x->origin(), y->origin()) && are_close(end(*x), end(*y));
}

// Several names share a getter: x and left, y and top, start and origin, end and corner. The
// operators reuse the methods, with "<<" to deflate and ">>" to inflate.
constinit const auto rect_members = members<self_converted<shape_of_self<rectf>>>(
    tag("Rect"), method<text>("toString", 0), shape_getter<edge<&rectf::left>>("x"),
    shape_getter<edge<&rectf::top>>("y"), shape_getter<width>("width"), shape_getter<height>("height"),
    shape_getter<edge<&rectf::left>>("left"), shape_getter<edge<&rectf::top>>("top"),
    shape_getter<edge<&rectf::right>>("right"), shape_getter<edge<&rectf::bottom>>("bottom"),
    method<point_of>("pointOf", 1), method<move_to>("moveTo", 2), method<inflate>("inflate", 10),
    method<deflate>("deflate", 10), method<inscribe>("inscribe", 1), method<normalize>("normalize", 0),
    shape_getter<size>("size"), shape_getter<start>("start"), shape_getter<end>("end"), shape_getter<start>("origin"),
    shape_getter<end>("corner"), method<unite>("union", 1), method<intersection>("intersection", 1),
    method<is_empty>("isEmpty", 0), method<overlaps>("overlaps", 1), method<contains>("contains", 1),
    method<distance>("distance", 1), operation<multiply>("*"), operation<divide>("/"), operation<add>("+"),
    operation<subtract>("-"), operation<equal>("=="), operation<deflate>("<<"), operation<inflate>(">>"),
    operation<unite>("|"), operation<intersection>("&"));
constinit const auto rect_statics =
    functions(method<make_of_corners, make_of_edges>("make", 10), method<make_of_corners>("makeLTRB", 2),
              method<make_of_extent>("makeXYWH", 4));

}  // namespace

constinit const script_class rect_class{.name = "Rect",
                                        .published_on = "Graphics",
                                        .holds = holds<rectf>,
                                        .constructor = made_by_or_called<make>,
                                        .members = rect_members,
                                        .statics = rect_statics};

}  // namespace qjs
