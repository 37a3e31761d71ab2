// Points, sizes and rectangles in the ways in which scripts write them.
#include "script/binding/argument_types.h"

namespace qjs {

using gool::pointf, gool::rectf, gool::sizef;

namespace {

// What an object of the shape's class holds.
template <class Shape>
std::optional<Shape> held(JSValueConst v) {
    const native_link link = native_in(v);
    // The type must match before the cast below, which can't check it. Shapes that are packed have
    // to be unpacked and can't be read through the pointer.
    if (!link.stored || !native<Shape>::held_as(link.type)) return {};
    if constexpr (packed<Shape>)
        return unpack<Shape>(link);
    else
        return *static_cast<const Shape*>(link.stored);
}

template <size_t Count>
std::optional<std::array<float, Count>> numbers_in(JSContext* c, JSValueConst v) {
    // The length must match exactly, so an array of three is neither a point nor a rectangle.
    if (JS_IsArray(c, v) <= 0 || length_of_array(c, v) != int(Count)) return {};
    std::array<float, Count> numbers;
    // The item's holder lives to the end of the statement, so the value is still held while it is
    // converted.
    for (int i = 0; float& n : numbers) n = float(to_double(c, item_of_array(c, v, i++).get()));
    return numbers;
}

// The arguments from the first on, when they are exactly two numbers.
std::optional<std::array<float, 2>> two_numbers(const call& c, int first) {
    // Only real numbers count here, not text that looks like one, and a further argument spoils
    // the pair. The callers then try the first argument alone.
    if (c.count != first + 2 || !JS_IsNumber(c.arguments[first]) || !JS_IsNumber(c.arguments[first + 1])) return {};
    return std::array{float(to_double(c.context, c.arguments[first])),
                      float(to_double(c.context, c.arguments[first + 1]))};
}

// The general text serves points; sizes and rectangles have their own below.
template <class Shape>
constexpr const char* refusal = "Cannot coerce the value to point";
template <>
constexpr const char* refusal<sizef> = "Cannot coerce the value to size";
template <>
constexpr const char* refusal<rectf> = "Cannot coerce the value to rect";

}  // namespace

template <>
std::optional<pointf> read_shape(JSContext* c, JSValueConst v) {
    if (const auto point = held<pointf>(v)) return point;
    if (const auto size = held<sizef>(v)) return pointf{size->width, size->height};
    // One number stands for both coordinates: 2 is read as (2, 2).
    if (JS_IsNumber(v)) return pointf{float(to_double(c, v)), float(to_double(c, v))};
    const auto numbers = numbers_in<2>(c, v);
    return numbers ? std::optional(pointf{(*numbers)[0], (*numbers)[1]}) : std::nullopt;
}

template <>
std::optional<sizef> read_shape(JSContext* c, JSValueConst v) {
    // A Point has to be refused first, since the reading below would accept it. Sizes, single
    // numbers and arrays of two pass.
    if (held<pointf>(v)) return {};
    const auto extent = read_shape<pointf>(c, v);
    return extent ? std::optional(sizef{extent->x, extent->y}) : std::nullopt;
}

template <>
std::optional<rectf> read_shape(JSContext* c, JSValueConst v) {
    if (const auto rect = held<rectf>(v)) return rect;
    // A point is a rectangle without extent. An array holds four edges, not a position and an
    // extent, and a Size or a single number isn't accepted.
    if (const auto point = held<pointf>(v)) return rectf{point->x, point->y, point->x, point->y};
    const auto numbers = numbers_in<4>(c, v);
    return numbers ? std::optional(rectf{(*numbers)[0], (*numbers)[1], (*numbers)[2], (*numbers)[3]}) : std::nullopt;
}

template <class Shape>
Shape to_shape(JSContext* c, JSValueConst v) {
    if (const auto shape = read_shape<Shape>(c, v)) return *shape;
    throw om::type_error(refusal<Shape>);
}
// The body of to_shape is visible only in this file, so others link to these instances. A further
// shape needs a line here as well as its read_shape.
template pointf to_shape(JSContext*, JSValueConst);
template sizef to_shape(JSContext*, JSValueConst);
template rectf to_shape(JSContext*, JSValueConst);

template <>
pointf shape_from_arguments(const call& c, int first) {
    if (const auto xy = two_numbers(c, first)) return {(*xy)[0], (*xy)[1]};
    // A missing argument gives the default point, but one that can't be read throws.
    return c.count > first ? to_shape<pointf>(c.context, c.arguments[first]) : pointf();
}

template <>
sizef shape_from_arguments(const call& c, int first) {
    if (const auto extent = two_numbers(c, first)) return {(*extent)[0], (*extent)[1]};
    return c.count > first ? to_shape<sizef>(c.context, c.arguments[first]) : sizef();
}

template <>
rectf shape_from_arguments(const call& c, int first) {
    const JSValueConst* given = c.arguments + first;
    switch (c.count - first) {
        case 0: return {};
        case 1: return to_shape<rectf>(c.context, given[0]);
        case 2: {
            const auto origin = to_shape<pointf>(c.context, given[0]);
            // A Point in second place is the opposite corner and must be looked for first, because
            // reading it as a size would throw. Two plain numbers work too: 10 and 5 give the
            // position (10, 10) and the extent 5 by 5.
            if (const auto corner = held<pointf>(given[1])) return {origin.x, origin.y, corner->x, corner->y};
            return rectf::at(origin, to_shape<sizef>(c.context, given[1]));
        }
        case 4: {
            std::array<float, 4> numbers;
            for (float& n : numbers) n = float(to_double(c.context, *given++));
            // Unlike the four items of an array, the last two arguments are width and height.
            return rectf::at({numbers[0], numbers[1]}, {numbers[2], numbers[3]});
        }
        default: throw om::type_error("Cannot coerce paremters to rect");
    }
}

}  // namespace qjs
