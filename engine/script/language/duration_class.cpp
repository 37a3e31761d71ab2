// Duration: computes in seconds, and moves a Date.
#include "script/language/measure_members.h"

#include <cmath>

namespace qjs {

namespace {

using tool::duration, tool::time_unit;

constexpr const char* unit_names[] = {"ms", "s", "m", "h", "d"};
constexpr double least_divisor = 0.0001;

duration make(call& c) { return with_named_unit<duration>(c, unit_names, "unknown duration unit: "); }

double milliseconds(duration d) { return d.seconds * 1000; }
tool::ustring text(duration d) { return tool::value(d).to_string(); }
const char* units(duration d) { return unit_names[int(d.unit)]; }
double quantity(duration d) {
    return d.unit == time_unit::ms ? d.seconds * 1000 : d.seconds / duration::seconds_per(d.unit);
}

JSValue moved(JSContext* c, double date, double by_ms) {
    constexpr double last_date = 8.64e15;
    const double sum = std::trunc(date + by_ms);
    return script_new_date(c, std::abs(sum) <= last_date ? sum + 0.0 : NAN);
}

// With a Duration on one side at least; on the other may stand a Date, or the text of a duration.
JSValue sum(JSContext* c, JSValueConst a, JSValueConst b, int sign) {
    const duration* first = find_native<duration>(native_in(a));
    const JSValueConst other = first ? b : a;
    const duration& measured = first ? *first : unwrap<duration>(b);
    if (double date; script_date_of(other, &date)) return moved(c, date, sign * milliseconds(measured));

    const auto added = JS_IsNumber(other) ? std::nullopt : read_duration(c, other);
    if (!added || !added->is_set()) throw om::type_error("either Date or Duration expected as second argument");
    const double x = milliseconds(first ? measured : *added), y = milliseconds(first ? *added : measured);
    return wrap(c, duration{(x + sign * y) / 1000, time_unit::ms});
}
JSValue add(JSContext* c, JSValueConst a, JSValueConst b) { return sum(c, a, b, 1); }
JSValue subtract(JSContext* c, JSValueConst a, JSValueConst b) { return sum(c, a, b, -1); }

// Products and quotients don't go below zero.
duration multiply(JSContext* c, JSValueConst a, JSValueConst b) {
    const duration* first = find_native<duration>(native_in(a));
    const duration& measured = first ? *first : unwrap<duration>(b);
    return {std::max(0.0, measured.seconds * to_double(c, first ? b : a)), measured.unit};
}
// The quotient of two durations is a number.
JSValue divide(JSContext* c, duration a, JSValueConst b) {
    if (const duration* other = find_native<duration>(native_in(b))) return make_number(a.seconds / other->seconds);
    return wrap(c, duration{std::max(0.0, a.seconds / checked_divisor(to_double(c, b), least_divisor)), a.unit});
}

std::optional<bool> equal(JSContext* c, JSValueConst a, JSValueConst b) {
    const auto x = read_duration(c, a), y = read_duration(c, b);
    return x && y ? std::optional(x->seconds == y->seconds) : std::nullopt;
}
bool less(duration a, duration b) { return a.seconds < b.seconds; }

duration same(duration d) { return d; }
duration negative(duration d) { return {-d.seconds, d.unit}; }

constinit const auto duration_members = members<self_converted<self_as<duration>>>(
    tag("Duration"), method<milliseconds>("[Symbol.toPrimitive]", 0), method<text>("toString", 0),
    method<milliseconds>("valueOf", 0), getter<units>("units"), getter<quantity>("quantity"), operation<add>("+"),
    operation<subtract>("-"), operation<multiply>("*"), operation<divide>("/"), operation<equal>("=="),
    operation<less>("<"), operation<same>("+x"), operation<negative>("-x"));

constexpr auto of = of_unit<duration>;
constinit const auto duration_statics =
    functions(method<of>("ms", 1, hidden, int(time_unit::ms)), method<of>("s", 1, hidden, int(time_unit::s)),
              method<of>("m", 1, hidden, int(time_unit::min)), method<of>("h", 1, hidden, int(time_unit::h)),
              method<of>("d", 1, hidden, int(time_unit::day)));

}  // namespace

constinit const script_class duration_class{
    .name = "Duration",
    .holds = holds<duration>,
    .constructor = made_by<make>,
    .members = duration_members,
    .statics = duration_statics,
    .to_value = [](JSContext*, JSValueConst v) { return tool::value(unwrap<duration>(v)); }};

std::optional<duration> read_duration(JSContext* c, JSValueConst v) {
    return read_measure<duration, tool::value::kind::duration, time_unit::s>(c, v);
}

argument<duration>::argument(call& c, JSValueConst v) {
    if (is_missing(v)) return;
    const auto read = read_duration(c.context, v);
    if (!read) throw om::type_error("Cannot coerce the value to duration");
    value = *read;
}

}  // namespace qjs
