// Point and Size, pairs of numbers that scripts compute with.
#include "foundation/text_format.h"
#include "script/graphics/geometry_classes.h"
#include "script/graphics/shape_members.h"

namespace qjs {

namespace {

using gool::pointf, gool::rectf, gool::sizef;

// ---- What both do, by their numbers

template <class Pair>
Pair pair_of(float x, float y) {
    return {x, y};
}
// These two overloads let the templates below treat a size as a point, with its width as x and its
// height as y.
pointf numbers(pointf p) { return p; }
pointf numbers(sizef s) { return {s.width, s.height}; }

// Works on each coordinate by itself: (6, 8) divided by (2, 4) is (3, 2). Dividing by 0 gives an
// infinity or NaN, as floats do, and doesn't throw.
template <class Pair, class Operator>
Pair computed(Pair a, Pair b) {
    const pointf x = numbers(a), y = numbers(b);
    return {Operator()(x.x, y.x), Operator()(x.y, y.y)};
}
template <class Pair>
Pair same(Pair a) {
    return a;
}
template <class Pair>
Pair negative(Pair a) {
    return {-numbers(a).x, -numbers(a).y};
}
// Takes the operands unread, because either may be something else. If one can't be read as a Pair
// there is no answer, which differs from false. The Pair matters: read as points, a Point and a
// Size can be compared, but read as sizes they can't, since read_shape refuses a Point there.
template <class Pair>
std::optional<bool> equal(const xcontext& c, JSValueConst a, JSValueConst b) {
    const auto x = read_shape<Pair>(c, a), y = read_shape<Pair>(c, b);
    return x && y ? std::optional(are_close(numbers(*x), numbers(*y))) : std::nullopt;
}
template <class Pair>
tool::string text(Pair a) {
    return tool::format("[%f,%f]", numbers(a).x, numbers(a).y);
}
template <class Pair>
float length_of(Pair a) {
    return length(numbers(a));
}
// The coordinate is a template argument, so each getter in the tables is a function of its own
// that needs no further data.
template <class Pair, float pointf::* Number>
float number(Pair a) {
    return numbers(a).*Number;
}

// The rows both classes have, with the class's own rows put between the getters and the operators.
// "+x" and "-x" take one operand, "+" and "-" take two.
template <class Pair, class... Rows>
constexpr auto pair_members(const char* name, const Rows&... rows) {
    return members<self_converted<shape_of_self<Pair>>>(
        tag(name), method<text<Pair>>("toString", 0), shape_getter<number<Pair, &pointf::x>>("x"),
        shape_getter<number<Pair, &pointf::y>>("y"), shape_getter<length_of<Pair>>("length"), rows...,
        operation<computed<Pair, std::multiplies<float>>>("*"), operation<computed<Pair, std::divides<float>>>("/"),
        operation<computed<Pair, std::plus<float>>>("+"), operation<computed<Pair, std::minus<float>>>("-"),
        operation<equal<Pair>>("=="), operation<same<Pair>>("+x"), operation<negative<Pair>>("-x"));
}

// A single Array is read as a rectangle.
template <class Pair>
Pair make(call& c) {
    if (c.count == 2) return {float(to_double(c.context, c.arguments[0])), float(to_double(c.context, c.arguments[1]))};
    if (c.count > 2) throw om::type_error("wrong constructor parameters");
    if (c.count == 0) return {};
    const JSValueConst given = c.arguments[0];
    // The array must hold four edges, so [10, 20] throws here. From [10, 20, 4, 50] a Point takes
    // (10, 20) and a Size takes 6 by 30. The absolute values are needed because edges may come in
    // reverse order.
    if (class_of(given) == &rect_class || JS_IsArray(c.context, given) > 0) {
        const auto r = to_shape<rectf>(c.context, given);
        if constexpr (std::is_same_v<Pair, pointf>)
            return r.origin();
        else
            return {std::abs(r.width()), std::abs(r.height())};
    }
    if (class_of(given) != &point_class && class_of(given) != &size_class) throw om::type_error("rectangle or size");
    // Read as a point even when a Size is being made: that reading accepts both classes, whereas
    // the one for sizes refuses a Point.
    const auto other = to_shape<pointf>(c.context, given);
    return {other.x, other.y};
}

// ---- Points alone

float distance(pointf p, loose<pointf> other) { return length(p - other); }
float dot(pointf p, loose<pointf> other) { return p.x * other.x + p.y * other.y; }
// Moves each coordinate to the nearer edge if it lies outside: x = 12 between 0 and 10 becomes 10.
// The right and bottom edges are applied last, so they win if the edges are in reverse order.
pointf inscribe(pointf p, loose<rectf> r) {
    return {std::min(r.right, std::max(p.x, r.left)), std::min(r.bottom, std::max(p.y, r.top))};
}

// The distance, and the closest point.
JSValue distance_to_segment(call& c, pointf p, pointf start, loose<pointf> end) {
    const pointf closest = closest_on_segment(p, start, end);
    // The holder owns the array while it is filled, so an exception on the way frees it. Only
    // release() passes it to the caller.
    hvalue answer(new_array(c.context));
    add_item(c.context, answer.get(), 0, to_script(c, length(p - closest)));
    add_item(c.context, answer.get(), 1, to_script(c, closest));
    return answer.release();
}

constinit const auto point_members =
    pair_members<pointf>("Point", method<distance>("distance", 1), method<inscribe>("inscribe", 1),
                         method<distance_to_segment>("distanceToLineSegment", 2), method<dot>("dot", 1));
constinit const auto point_statics = functions(method<pair_of<pointf>>("make", 2));

// ---- Sizes alone

bool is_empty(sizef s) { return s.width <= 0 || s.height <= 0; }
// Negative extents become 0 and don't lose their sign: -5 by 3 turns into 0 by 3. The constructor,
// given a rectangle, takes absolute values instead.
sizef normalize(sizef s) { return {s.width < 0 ? 0 : s.width, s.height < 0 ? 0 : s.height}; }

// Width and height read the same numbers as the shared x and y, so a Size answers to both pairs of
// names.
constinit const auto size_members = pair_members<sizef>(
    "Size", shape_getter<number<sizef, &pointf::x>>("width"), shape_getter<number<sizef, &pointf::y>>("height"),
    method<is_empty>("isEmpty", 0), method<normalize>("normalize", 0));
constinit const auto size_statics = functions(method<pair_of<sizef>>("make", 2));

}  // namespace

constinit const script_class point_class{.name = "Point",
                                         .published_on = "Graphics",
                                         .holds = holds<pointf>,
                                         .constructor = made_by_or_called<make<pointf>>,
                                         .members = point_members,
                                         .statics = point_statics};
constinit const script_class size_class{.name = "Size",
                                        .published_on = "Graphics",
                                        .holds = holds<sizef>,
                                        .constructor = made_by_or_called<make<sizef>>,
                                        .members = size_members,
                                        .statics = size_statics};

}  // namespace qjs
