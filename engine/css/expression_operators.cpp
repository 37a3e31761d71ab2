/*
 * Computes what the operators and built-in functions of expressions yield for values of mixed
 * kinds. Each operation tries the kinds in a fixed order, from the most special to the most
 * general, and the first that fits decides the kind of the result; moving a test changes results.
 * Lengths that cannot stay in their unit go through the environment and come out as physical
 * pixels. Impossible arithmetic such as a division by zero gives an undefined value, while misuse
 * throws a failure through fail.
 */
#include "css/expression_operators.h"

#include "foundation/locale_format.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "style/color_value.h"
#include "style/length.h"

#include <cmath>

namespace tool::eval {

namespace {

using kind = value::kind;

// A call of length() that is still unresolved counts as a length too, so that pixels() lets the
// environment measure it.
bool is_length(const value& v) { return v.is(kind::length) || v.is_function_call(u"length"); }
bool is_integer(const value& v) { return v.is(kind::integer) || v.is(kind::boolean); }
// What can have a fraction, or be too large for an integer.
bool is_real(const value& v) {
    return v.is(kind::real) || v.is(kind::int64) || v.is(kind::length) || v.is(kind::duration) || v.is(kind::angle);
}

double number(const value& v) {
    if (!v.is_string()) return v.is(kind::boolean) ? v.get_int() : v.get_double();
    double n = 0;
    wchars text = v.get_chars();
    parse_double(text, n);
    return n;
}

// Thousandths are rounded, so that 0.1px and its like come out as they went in.
value length_in(html::length_unit unit, double n) {
    // A length is stored as a whole number of thousandths: 12.3456 becomes 12346. The number goes
    // through value and not a plain cast, which is undefined for a double beyond the range of int.
    return value::make_length_raw(int(unit), value(std::round(n * 1000)).get_int());
}
value physical_pixels(double n) { return length_in(html::length_unit::ppx, n); }

value joined(const value& a, const value& b) {
    constexpr int max_length = 1 << 20;  // a text that a loop adds to itself doubles each time
    ustring first = a.to_string(), second = b.to_string();
    // The limit itself is still allowed: one character doubled 20 times gives exactly 1048576, and
    // the next doubling fails.
    if (first.length() + second.length() > max_length) fail("text is too long");
    return value(first + second);
}

// False for a division by zero.
bool calculate(opcode op, double x, double y, double& out) {
    switch (op) {
        case opcode::add: out = x + y; break;
        case opcode::subtract: out = x - y; break;
        case opcode::multiply: out = x * y; break;
        case opcode::divide: out = x / y; return y != 0;
        case opcode::remainder: out = std::fmod(x, y); return y != 0;
        default: out = std::pow(x, y); break;
    }
    return true;
}

// In 64 bits nothing traps; the result wraps.
value calculate_integers(opcode op, int64_t x, int64_t y) {
    // 2147483647 + 1 is exact in 64 bits and wraps to -2147483648 in the cast.
    switch (op) {
        case opcode::add: return int(x + y);
        case opcode::subtract: return int(x - y);
        case opcode::multiply: return int(x * y);
        // Only a division without remainder stays an integer: 6 / 2 is 3, but 7 / 2 is the real
        // 3.5. The smallest int divided by -1 does not trap, since the quotient fits in 64 bits.
        case opcode::divide: return y == 0 ? value() : x % y ? value(double(x) / double(y)) : value(int(x / y));
        case opcode::remainder: return y == 0 ? value() : value(int(x % y));
        default: return value(std::pow(double(x), double(y))).get_int();
    }
}

template <class T>
bool holds(opcode comparison, const T& a, const T& b) {
    switch (comparison) {
        case opcode::less: return a < b;
        case opcode::less_equal: return a <= b;
        case opcode::greater: return a > b;
        case opcode::greater_equal: return a >= b;
        case opcode::equal: return a == b;
        default: return a != b;
    }
}

}  // namespace

bool is_true(const value& v) {
    if (v.is_undefined() || v.is(kind::null)) return false;
    // Only reals, integers and booleans are compared with zero. A length, a duration or a 64-bit
    // integer is true even at zero.
    return v.is(kind::real) || is_integer(v) ? number(v) != 0 : true;
}

bool is_empty(const value& v) {
    if (v.is_string()) return v.get_chars().is_empty();
    return v.is(kind::real) ? v.get_double() == 0 : !v.get_bool();
}

double operators::pixels(const value& v) const {
    // A plain number counts as physical pixels already; what is neither length nor number counts
    // as 0.
    if (!is_length(v)) return v.is_number() ? v.get_double() : 0;
    double n = 0;
    if (!environment_.to_pixels(v, n)) fail("bad length unit value");
    return n;
}

value operators::arithmetic(opcode op, const value& a, const value& b) const {
    // Must come first, so that a text beside a number or a length joins instead of being
    // calculated: "a" + 1 is "a1".
    if (op == opcode::add && (a.is_string() || b.is_string())) return joined(a, b);
    double n;
    // Lengths of one unit stay in it, so that nobody has to know yet what it stands for.
    const bool joins = op == opcode::add || op == opcode::subtract,
               scales = op == opcode::multiply || op == opcode::divide;
    if ((joins && a.is(kind::length) && b.is(kind::length) && a.units() == b.units()) ||
        (scales && a.is(kind::length) && b.is_number()) ||
        (op == opcode::multiply && a.is_number() && b.is(kind::length)))
        return calculate(op, number(a), number(b), n)
                   ? length_in(html::length_unit(a.is(kind::length) ? a.units() : b.units()), n)
                   : value();
    // A length is divided by a number, not by another length.
    bool is_division = op == opcode::divide || op == opcode::remainder;
    // Here units differ or a length meets a plain number, so 1em + 3 is measured and the unit is
    // lost. A power is left to the branch for reals, which takes the bare numbers.
    if (op != opcode::power && (is_length(a) || (is_length(b) && !is_division)))
        return calculate(op, pixels(a), is_division ? number(b) : pixels(b), n) ? physical_pixels(n) : value();
    if (is_real(a) || is_real(b)) {
        if (!calculate(op, number(a), number(b), n)) return {};
        if (a.is(kind::angle) || b.is(kind::angle)) return angle{n, angle_unit::rad};
        return a.is(kind::duration) || b.is(kind::duration) ? value(duration{n, time_unit::s}) : value(n);
    }
    // One integer is enough; the other side is converted with get_int. Below this line neither
    // side is numeric, and only + has a meaning left: it joins the two as text.
    if (is_integer(a) || is_integer(b)) return calculate_integers(op, a.get_int(), b.get_int());
    if (op != opcode::add) fail("is not a number");
    return joined(a, b);
}

value operators::negated(const value& v) const {
    if (is_length(v)) return physical_pixels(-pixels(v));
    // Subtracting in 64 bits lets the smallest int wrap to itself, where a plain minus would
    // overflow.
    if (is_integer(v)) return calculate_integers(opcode::subtract, 0, v.get_int());
    return is_real(v) ? value(-v.get_double()) : value();
}

value operators::compared(opcode op, const value& a, const value& b) const {
    if (a.is_undefined() || b.is_undefined()) return {};
    if (is_length(a) && is_length(b)) return holds(op, pixels(a), pixels(b));
    // Conditions have no element to measure with: there, width < 600px means the plain number.
    if (is_real(a) || is_real(b) || is_integer(a) || is_integer(b)) return holds(op, number(a), number(b));
    // Reached only when neither side is numeric, so two texts compare by their characters and "10"
    // < "9" holds. With the number 9 on the right, the line above has already compared 10 with 9,
    // and the answer is false.
    if (a.is_string() || b.is_string()) return holds(op, a.to_string().view(), b.to_string().view());
    if (op == opcode::equal || op == opcode::not_equal) return a.equals(b) == (op == opcode::equal);
    return holds(op, a.get_int(), b.get_int());
}

value operators::call(built_in function, slice<value> arguments) const {
    auto expect = [&](size_t least, size_t most) {
        if (arguments.size() < least || arguments.size() > most) fail("wrong number of arguments");
    };
    const value first = arguments.is_empty() ? value() : arguments[0];
    double n = 0;
    switch (function) {
        case built_in::length:
        case built_in::var:
        case built_in::color: {
            expect(1, SIZE_MAX);
            value found;
            if (environment_.get_variable(first.get_string(), found)) return found;
            return arguments.size() > 1 ? arguments[1] : value::make_null();
        }
        case built_in::int_:
            return is_length(first) && environment_.to_pixels(first, n) ? value(n) : value(first.get_int());
        case built_in::float_: return number(first);
        case built_in::pixels:
            if (!is_length(first)) return first.is_number() ? value(first.get_double()) : value(0);
            return environment_.to_pixels(first, n) ? value(n) : value(0);
        case built_in::min:
        case built_in::max: {
            value best = first;
            for (const value& v : arguments) {
                // Only a strictly better value replaces the best, so among equals the first one is
                // returned, with its own unit. Without arguments the loop does nothing and the
                // result is undefined.
                if (function == built_in::min ? is_less(v, best) : is_less(best, v)) best = v;
            }
            return best;
        }
        case built_in::limit: {
            expect(2, 3);
            // The arguments are value, least and an optional most. The upper bound is applied
            // first, so the lower one wins if they cross: limit(15, 0, 10) gives 10, but limit(5,
            // 8, 3) goes down to 3 and then up to 8.
            value v = arguments.size() == 3 && is_less(arguments[2], first) ? arguments[2] : first;
            return is_less(v, arguments[1]) ? arguments[1] : v;
        }
        case built_in::rgb:
        case built_in::rgba: {
            size_t count = function == built_in::rgba ? 4 : 3;
            expect(count, count);
            auto channel = [&](size_t i) { return uint8_t(std::clamp(arguments[i].get_int(), 0, 255)); };
            // Clamped before the cast, as a double outside the range of uint8_t has no defined
            // conversion. The fraction is cut off: 0.5 * 255 = 127.5 gives 127.
            uint8_t alpha = count == 4 ? uint8_t(std::clamp(number(arguments[3]), 0.0, 1.0) * 255) : 255;
            return html::color_v(gool::color(channel(0), channel(1), channel(2), alpha)).to_value();
        }
        case built_in::none: break;
    }
    return {};
}

bool call_text_function(const ustring& name, wchars text, slice<value> arguments, value& out) {
    auto argument = [&](size_t i, int otherwise) { return i < arguments.size() ? arguments[i].get_int() : otherwise; };
    if (name == u"toUpper" || name == u"toLower") {
        array<char16_t> changed(text);
        // Each UTF-16 unit is mapped to one unit, so the length of the text never changes.
        for (char16_t& c : changed) c = char16_t(name == u"toUpper" ? uchar::to_upper(c) : uchar::to_lower(c));
        out = value(wchars(changed));
    } else if (name == u"substr") {
        out = value(text.sub(argument(0, 0), argument(1, -1)));
    } else if (name == u"compare" && !arguments.is_empty() && arguments[0].is_string()) {
        using enum locale::sensitivity;
        bool ignores_case = arguments.size() > 1 && arguments[1].is(kind::boolean) && arguments[1].get_bool();
        out = value(locale({}).compare(ignores_case ? accent : variant, text, arguments[0].get_chars()));
    } else if (name == u"toUrl") {
        out = value::make_utf8(url::escape(text), value::url);
    } else {
        return false;
    }
    return true;
}

}  // namespace tool::eval
