/*
 * Computes the functions and constants of calc() on plain doubles. call_math_function() finds a
 * function pointer by name, read_operands() turns the arguments into at most three numbers and
 * notes their kind of unit, and the function works on these alone. Functions whose answer keeps
 * the unit go back through operands::result(); the others return a number or an angle directly.
 * Nothing is kept between calls.
 */
#include "css/math_functions.h"

#include "css/expression_operators.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace tool::eval {

namespace {

using kind = value::kind;

// What the arguments have in common: lengths become pixels, angles radians and times seconds.
struct operands {
    kind type = kind::real;
    // The zeros matter: diagonal() reads all three numbers whatever the count, so hypot(3, 4) is
    // the root of 9 + 16 + 0, which is 5.
    double n[3] = {};
    size_t count = 0;

    value result(double number) const {
        // A length is stored in whole thousandths of a pixel, so 12.3456 is rounded to 12346.
        if (type == kind::length) return value::make_length_raw(23, value(std::round(number * 1000)).get_int());
        if (type == kind::angle) return angle{number, angle_unit::rad};
        if (type == kind::duration) return duration{number, time_unit::s};
        return number;
    }
};

using function = value (*)(const operands&);

template <double (*Function)(double)>
value plain(const operands& o) {
    return Function(o.n[0]);
}
template <double (*Function)(double)>
value to_angle(const operands& o) {
    return angle{Function(o.n[0]), angle_unit::rad};
}

// The result takes the sign of the divisor: for -7 and 3 the floor of -2.33 is -3, and -7 + 9
// gives 2.
value remainder_like_divisor(const operands& o) { return o.result(o.n[0] - o.n[1] * std::floor(o.n[0] / o.n[1])); }
// The result takes the sign of the dividend: -7 and 3 give -1.
value remainder_like_dividend(const operands& o) { return o.result(std::fmod(o.n[0], o.n[1])); }
value absolute(const operands& o) { return o.result(std::abs(o.n[0])); }
// A plain number even for a length. Zero and NaN fail both comparisons and give 0.
value sign(const operands& o) { return double((o.n[0] > 0) - (o.n[0] < 0)); }
value power(const operands& o) { return std::pow(o.n[0], o.n[1]); }
value angle_between(const operands& o) { return angle{std::atan2(o.n[0], o.n[1]), angle_unit::rad}; }
// log(8, 2) is 2.08 / 0.69 = 3. The count has to decide, since a missing base would read as 0.
value logarithm(const operands& o) { return o.count > 1 ? std::log(o.n[0]) / std::log(o.n[1]) : std::log(o.n[0]); }
value diagonal(const operands& o) { return o.result(std::hypot(o.n[0], o.n[1], o.n[2])); }
// The lower bound is applied last and wins where the bounds cross: clamp(10, 5, 3) is max(10, 3) =
// 10.
value clamped(const operands& o) { return o.result(std::max(o.n[0], std::min(o.n[1], o.n[2]))); }

template <double (*Function)(double)>
value stepped(const operands& o) {
    const double step = o.count > 1 ? std::abs(o.n[1]) : 1;
    // 17 in steps of 5 is 3.4 steps: "nearest" makes it 15 and "up" 20. A step of zero can't
    // divide, so the number stays as it is.
    return o.result(step ? Function(o.n[0] / step) * step : o.n[0]);
}
// Halves go up below zero too: -2.5 becomes -2, where std::round() would give -3.
double to_nearest(double n) { return std::floor(n + 0.5); }

constexpr struct {
    std::u16string_view name;
    function call;
} functions[] = {
    {u"abs", absolute},
    {u"sign", sign},
    {u"mod", remainder_like_divisor},
    {u"rem", remainder_like_dividend},
    {u"sqrt", plain<std::sqrt>},
    {u"pow", power},
    {u"hypot", diagonal},
    {u"exp", plain<std::exp>},
    {u"log", logarithm},
    {u"sin", plain<std::sin>},
    {u"cos", plain<std::cos>},
    {u"tan", plain<std::tan>},
    {u"asin", to_angle<std::asin>},
    {u"acos", to_angle<std::acos>},
    {u"atan", to_angle<std::atan>},
    {u"atan2", angle_between},
    {u"clamp", clamped},
};
// round() may name its way first.
constexpr struct {
    std::u16string_view name;
    // The first entry is what round() does when no way is named, so it must stay first.
    function call;
} ways_to_round[] = {{u"nearest", stepped<to_nearest>},
                     {u"up", stepped<std::ceil>},
                     {u"down", stepped<std::floor>},
                     {u"to-zero", stepped<std::trunc>}};

bool read_operands(slice<value> arguments, environment& e, operands& out) {
    for (const value& v : arguments) {
        double n = 0;
        if (v.is(kind::length) || v.is(kind::angle) || v.is(kind::duration)) out.type = v.type();
        if (v.is(kind::length) ? !e.to_pixels(v, n) : !v.is_number() && !v.is(kind::angle) && !v.is(kind::duration))
            return false;
        // Checked before the write, so that a fourth argument is refused instead of landing behind
        // the array.
        if (out.count == std::size(out.n)) return false;
        out.n[out.count++] = v.is(kind::length)     ? n
                             : v.is(kind::angle)    ? v.get_angle()
                             : v.is(kind::duration) ? v.get_duration()
                                                    : v.get_double();
    }
    // The count becomes the answer: no arguments at all are wrong arguments.
    return out.count;
}

}  // namespace

// "clamp" is kept out although call_math_function() knows it. "min" and "max" are let in although
// that function has no entry for them and returns false, so a caller must compute these two by
// itself.
bool is_math_function(wchars name) {
    return name == u"min" || name == u"max" || name == u"round" ||
           std::any_of(std::begin(functions), std::end(functions),
                       [name](const auto& f) { return f.call != clamped && name.view() == f.name; });
}

bool call_math_function(const ustring& name, slice<value> arguments, environment& e, value& out) {
    function call = nullptr;
    if (name == u"round") {
        call = ways_to_round[0].call;
        for (const auto& way : ways_to_round) {
            if (!arguments.is_empty() && arguments[0].is_string() && arguments[0].get_chars().view() == way.name)
                call = way.call;
        }
        // read_operands() refuses strings, so the word goes first: round(up, 17px, 5px) continues
        // with 17 and 5 and gives 20px.
        if (!arguments.is_empty() && arguments[0].is_string()) arguments = {arguments.data() + 1, arguments.size() - 1};
    }
    for (const auto& f : functions) {
        if (name.view() == f.name) call = f.call;
    }
    operands all;
    // An unknown name is answered before the arguments are looked at, so only a known function can
    // complain about them.
    if (!call) return false;
    if (!read_operands(arguments, e, all)) fail("wrong arguments");
    out = call(all);
    return true;
}

bool get_math_constant(const ustring& name, value& out) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    constexpr struct {
        std::u16string_view name;
        double number;
    } constants[] = {
        {u"pi", std::numbers::pi}, {u"e", std::numbers::e}, {u"infinity", infinity}, {u"-infinity", -infinity}};
    // The sign of "-infinity" is part of the name that is compared. Without a match, out stays
    // untouched.
    for (const auto& c : constants) {
        if (name.view() == c.name) return out = c.number, true;
    }
    return false;
}

}  // namespace tool::eval
