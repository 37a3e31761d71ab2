// Angle: computes in radians, and is written in the unit of its first operand.
#include "script/language/measure_members.h"

namespace qjs {

namespace {

using tool::angle, tool::angle_unit;

constexpr const char* unit_names[] = {"rad", "deg", "grad", "turn"};
constexpr double least_divisor = 1e-7;

angle make(call& c) { return with_named_unit<angle>(c, unit_names, "unknown angle unit: "); }

float radians(angle a) { return float(a.radians); }
tool::ustring text(angle a) { return tool::value(a).to_string(); }
const char* units(angle a) { return unit_names[int(a.unit)]; }
float quantity(angle a) { return float(a.number()); }

angle add(angle a, angle b) { return {a.radians + b.radians, a.unit}; }
angle subtract(angle a, angle b) { return {a.radians - b.radians, a.unit}; }
angle multiply(JSContext* c, JSValueConst a, JSValueConst b) {
    const angle* first = find_native<angle>(native_in(a));
    const angle& measured = first ? *first : unwrap<angle>(b);
    return {measured.radians * to_double(c, first ? b : a), measured.unit};
}
// The quotient of two angles is a number.
JSValue divide(JSContext* c, angle a, JSValueConst b) {
    if (const angle* other = find_native<angle>(native_in(b))) return make_number(a.radians / other->radians);
    return wrap(c, angle{a.radians / checked_divisor(to_double(c, b), least_divisor), a.unit});
}

std::optional<bool> equal(JSContext* c, JSValueConst a, JSValueConst b) {
    const auto x = read_angle(c, a), y = read_angle(c, b);
    return x && y ? std::optional(x->radians == y->radians) : std::nullopt;
}
bool less(angle a, angle b) { return a.radians < b.radians; }

angle same(angle a) { return a; }
angle negative(angle a) { return {-a.radians, a.unit}; }
angle next(angle a) { return angle::of(a.number() + 1, a.unit); }
angle previous(angle a) { return angle::of(a.number() - 1, a.unit); }

constinit const auto angle_members = members<self_converted<self_as<angle>>>(
    tag("Angle"), method<radians>("[Symbol.toPrimitive]", 0), method<text>("toString", 0),
    method<radians>("valueOf", 0), getter<units>("units"), getter<quantity>("quantity"), operation<add>("+"),
    operation<subtract>("-"), operation<multiply>("*"), operation<divide>("/"), operation<equal>("=="),
    operation<less>("<"), operation<same>("+x"), operation<negative>("-x"), operation<next>("++"),
    operation<previous>("--"));

constexpr auto of = of_unit<angle>;
constinit const auto angle_statics = functions(
    method<of>("rad", 1, hidden, int(angle_unit::rad)), method<of>("deg", 1, hidden, int(angle_unit::deg)),
    method<of>("grad", 1, hidden, int(angle_unit::grad)), method<of>("turn", 1, hidden, int(angle_unit::turn)));

}  // namespace

constinit const script_class angle_class{
    .name = "Angle",
    .holds = holds<angle>,
    .constructor = made_by<make>,
    .members = angle_members,
    .statics = angle_statics,
    .to_value = [](JSContext*, JSValueConst v) { return tool::value(unwrap<angle>(v)); }};

std::optional<angle> read_angle(JSContext* c, JSValueConst v) {
    return read_measure<angle, tool::value::kind::angle, angle_unit::rad>(c, v);
}

argument<angle>::argument(call& c, JSValueConst v) {
    if (is_missing(v)) return;
    const auto read = read_angle(c.context, v);
    if (!read) throw om::type_error("Cannot coerce the value to angle");
    value = *read;
}

}  // namespace qjs
