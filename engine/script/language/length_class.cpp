// Length: keeps its unit, and measures by the page of the script that computes with it.
#include "dom/document.h"
#include "script/dom/wrapper_cache.h"
#include "script/language/length_arithmetic.h"
#include "script/language/measure_members.h"

#include <cmath>

namespace qjs {

namespace {

using html::length_unit, html::size_v;

// Plain numbers nearer to zero than this make divide throw a range error.
constexpr double least_divisor = 0.0001;

// Script arithmetic measures against the document, so em and percentages refer to its font and
// height. Each operation makes its own ruler, which asks for the used style at that moment.
length_ruler ruler(const xcontext& c) { return length_ruler(c.document()); }

size_v make(call& c) {
    expect_number_and_unit(c);
    const double number = to_double(c.context, c.argument(0));
    const tool::ustring name = to_wstring(c.context, c.argument(1));
    // The parser checks the name: "cm" is read as "1cm" and its unit kept, so the names accepted
    // here are those accepted in length texts. The number itself never passes through text.
    const length_unit unit = html::parse_length(u"1" + name, html::bare_number::pixels).unit();
    if (unit == length_unit::undefined)
        throw om::type_error("unknown length unit: " + to_string(c.context, c.argument(1)));
    return size_v::of(number, unit);
}

double pixels(const xcontext& c, const size_v& l) { return ruler(c).page_pixels(l); }
tool::ustring text(const size_v& l) { return l.to_string(); }
tool::ustring units(const size_v& l) { return html::unit_text(l.unit(), l.value(), true); }
double quantity(const size_v& l) { return has_number(l) ? l.number() : 0; }

size_v add(const xcontext& c, const size_v& a, const size_v& b) { return ruler(c).sum(a, b); }
size_v subtract(const xcontext& c, const size_v& a, const size_v& b) { return ruler(c).sum(a, b, -1); }
// The length may stand on either side: if a holds none, b must be one and a is the factor. Unit
// and bounds stay, so both 2 * 3em and 3em * 2 give 6em. A keyword is first measured into device
// pixels.
size_v multiply(const xcontext& c, JSValueConst a, JSValueConst b) {
    const size_v* first = find_native<size_v>(native_in(a));
    const size_v measured = ruler(c).counted(first ? *first : unwrap<size_v>(b));
    return with_number(measured, measured.number() * to_double(c, first ? b : a));
}
// The quotient of two lengths is a number.
JSValue divide(const xcontext& c, const size_v& a, JSValueConst b) {
    // Both sides are measured, so the units may differ: without a view, 1in / 48px is 2. The least
    // divisor doesn't apply here; a zero length gives infinity or NaN by the rules of floating
    // point.
    if (const size_v* other = find_native<size_v>(native_in(b)))
        return make_number(double(ruler(c).device_pixels(a)) / ruler(c).device_pixels(*other));
    // A divisor that is neither a length nor a number gives NaN, not an error, so texts such as
    // "2" aren't converted.
    if (!JS_IsNumber(b)) return make_number(double(NAN));
    const size_v measured = ruler(c).counted(a);
    return wrap(c, with_number(measured, measured.number() / checked_divisor(to_double(c, b), least_divisor)));
}

std::optional<bool> equal(const xcontext& c, JSValueConst a, JSValueConst b) {
    // Either side may be a number of px or a text, so 10px equals "10px". If one can't be read as
    // a length, there is no answer, which differs from false.
    const auto x = read_length(c, a), y = read_length(c, b);
    return x && y ? std::optional(ruler(c).are_equal(*x, *y)) : std::nullopt;
}
bool less(const xcontext& c, const size_v& a, const size_v& b) { return ruler(c).is_less(a, b); }

size_v same(const size_v& l) { return l; }
// Counts in the length's own unit and keeps its bounds: ++ turns 2em into 3em, and -x turns it
// into -2em. A keyword has no number to change, so it becomes device pixels first.
size_v changed(const xcontext& c, const size_v& l, double factor, double more) {
    const size_v measured = ruler(c).counted(l);
    return with_number(measured, measured.number() * factor + more);
}
size_v negative(const xcontext& c, const size_v& l) { return changed(c, l, -1, 0); }
size_v next(const xcontext& c, const size_v& l) { return changed(c, l, 1, 1); }
size_v previous(const xcontext& c, const size_v& l) { return changed(c, l, 1, -1); }

// The unit is the number of the member's row.
size_v of(call& c, double number) { return size_v::of(number, length_unit(c.number)); }

size_v morph(const xcontext& c, const size_v& from, const size_v& to, double ratio,
             std::optional<html::element*> element) {
    html::element* given = element.value_or(nullptr);
    // Keeps the ratio between 0 and 1: 1.7 counts as 1, and a negative one or NaN as 0, since
    // neither is greater than 0.
    const double progress = ratio > 0 ? std::min(ratio, 1.0) : 0;
    return length_ruler(given ? given : c.document()).between(from, to, progress);
}

// The object before the dot goes through self_as and so through argument<size_v>, which throws a
// type error for what can't be read as a length.
constinit const auto length_members = members<self_converted<self_as<size_v>>>(
    tag("Length"), method<text>("toString", 0), method<pixels>("valueOf", 0), getter<units>("units"),
    getter<quantity>("quantity"), operation<add>("+"), operation<subtract>("-"), operation<multiply>("*"),
    operation<divide>("/"), operation<equal>("=="), operation<less>("<"), operation<same>("+x"),
    operation<negative>("-x"), operation<next>("++"), operation<previous>("--"));

// The unit travels as the row's number, and of() casts it back from c.number; one function thus
// serves every unit here.
constexpr auto unit(const char* name, length_unit unit) { return method<of>(name, 1, hidden, int(unit)); }
constinit const auto length_statics = functions(
    method<morph>("morph", 4), unit("em", length_unit::em), unit("ex", length_unit::ex),
    unit("pct", length_unit::percent), unit("percent", length_unit::percent), unit("xwing", length_unit::flex),
    unit("px", length_unit::px), unit("in", length_unit::in), unit("cm", length_unit::cm), unit("mm", length_unit::mm),
    unit("pt", length_unit::pt), unit("pc", length_unit::pc), unit("dip", length_unit::dip),
    unit("percentOfWidth", length_unit::width_percent), unit("percentOfHeight", length_unit::height_percent),
    unit("vw", length_unit::vw), unit("vh", length_unit::vh), unit("vmin", length_unit::vmin),
    unit("vmax", length_unit::vmax), unit("rem", length_unit::rem), unit("ppx", length_unit::ppx),
    unit("ch", length_unit::ch));

}  // namespace

constinit const script_class length_class{
    .name = "Length",
    .holds = holds<size_v>,
    .constructor = made_by<make>,
    .members = length_members,
    .statics = length_statics,
    .to_value = [](JSContext*, JSValueConst v) { return unwrap<size_v>(v).to_value(); }};

// Tries a held length, then a number as px, then a text: 12 gives 12px and "2em" gives 2em. A
// boolean gives none. A text always gives a result, even when nothing in it can be parsed, so
// callers can't take a present result for a usable length.
std::optional<size_v> read_length(JSContext* c, JSValueConst v) {
    if (const size_v* held = find_native<size_v>(native_in(v))) return *held;
    if (JS_IsNumber(v)) return size_v::of(to_double(c, v), length_unit::px);
    if (!JS_IsString(v)) return {};
    return html::parse_length(held_text(c, v).characters(), html::bare_number::pixels);
}

// A missing argument leaves the value as default-constructed and raises no error.
argument<size_v>::argument(call& c, JSValueConst v) {
    if (is_missing(v)) return;
    const auto read = read_length(c.context, v);
    if (!read) throw om::type_error("Cannot coerce the value to length");
    value = *read;
}

}  // namespace qjs
