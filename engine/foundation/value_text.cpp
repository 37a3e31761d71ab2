// Values as plain text and as style text, and text as a value.
#include "foundation/date_time.h"
#include "foundation/json_reader.h"
#include "foundation/json_writer.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/value.h"
#include "style/color_value.h"
#include "style/length.h"

#include <cmath>

namespace tool {

namespace {

// A plain null has no entry, so value::to_string finds no match for it and falls back to "null",
// as it does for units it doesn't know.
constexpr struct {
    uint32_t keyword;
    std::u16string_view text;
} null_keywords[] = {
    {value::nothing, u"nothing"}, {value::cancel, u"cancel"}, {value::none, u"none"},
    {value::automatic, u"auto"},  {value::unset, u"unset"},   {value::initial, u"initial"},
    {value::inherit, u"inherit"},
};

enum class measure { length, angle, time };

// The code belongs to the enum that the kind names: length_unit, angle_unit or time_unit.
// with_unit casts it back accordingly, so the two must agree in each row.
struct unit {
    std::u16string_view suffix;
    measure kind;
    int code;
    bool alone = false;  // only when nothing follows
    // Applied to lengths only: "50%%" is stored as 50 * 0.01 = 0.5 flex.
    double scale = 1;
};
using html::length_unit;

// A suffix stands after those that begin with it. The first one of a length is written.
constexpr unit units[] = {
    {u"%%", measure::length, int(length_unit::flex), false, 0.01},
    {u"%", measure::length, int(length_unit::percent)},
    {u"*", measure::length, int(length_unit::flex)},
    {u"ch", measure::length, int(length_unit::ch)},
    {u"cm", measure::length, int(length_unit::cm)},
    {u"dip", measure::length, int(length_unit::dip)},
    {u"deg", measure::angle, int(angle_unit::deg)},
    {u"d", measure::time, int(time_unit::day), true},
    {u"em", measure::length, int(length_unit::em)},
    {u"ex", measure::length, int(length_unit::ex)},
    {u"fx", measure::length, int(length_unit::flex)},
    {u"grad", measure::angle, int(angle_unit::grad)},
    {u"h", measure::time, int(time_unit::h), true},
    {u"in", measure::length, int(length_unit::in)},
    {u"mm", measure::length, int(length_unit::mm)},
    {u"ms", measure::time, int(time_unit::ms)},
    {u"m", measure::time, int(time_unit::min), true},
    {u"px", measure::length, int(length_unit::px)},
    {u"pt", measure::length, int(length_unit::pt)},
    {u"pc", measure::length, int(length_unit::pc)},
    {u"pr", measure::length, int(length_unit::percent)},
    {u"ppx", measure::length, int(length_unit::ppx)},
    {u"rem", measure::length, int(length_unit::rem)},
    {u"rad", measure::angle, int(angle_unit::rad)},
    {u"s", measure::time, int(time_unit::s), true},
    {u"turn", measure::angle, int(angle_unit::turn)},
    {u"vw", measure::length, int(length_unit::vw)},
    {u"vh", measure::length, int(length_unit::vh)},
    {u"vmin", measure::length, int(length_unit::vmin)},
    {u"vmax", measure::length, int(length_unit::vmax)},
};

// The first matching row wins, so the order of the table decides: "ms" is tried before "m". A
// suffix matches as a prefix, and what follows it is ignored, unless the row is marked alone:
// "h30m" does not pass as hours.
value with_unit(double number, wchars suffix) {
    for (const unit& u : units) {
        if (!suffix.starts_with(u.suffix) || (u.alone && suffix.length() > u.suffix.size())) continue;
        switch (u.kind) {
            case measure::length: return value::make_length(u.code, number * u.scale);
            case measure::angle: return angle::of(number, angle_unit(u.code));
            case measure::time: return duration::of(number, time_unit(u.code));
        }
    }
    // An unknown suffix gives undefined, which makes value::parse keep the source text.
    return {};
}

// Gives the integer kind when the number survives the cast to int, else int64: 7 becomes an
// integer, 3000000000 stays an int64.
value whole_number(int64_t n) { return n == int(n) ? value(int(n)) : value(n); }

ustring length_text(const value& v) {
    // Flex lengths are kept in thousandths like the others, so 1500 is written as "1.5*", also
    // when the source said "fx" or "%%".
    if (v.units() == uint32_t(length_unit::flex)) return wformat("%g*", double(v.length_thousandths()) / 1000);
    return html::unit_text(length_unit(v.units()), v.length_thousandths());
}

// Six decimals, without the zeros at the end but for the first.
ustring float_text(double n) {
    string text = format("%f", n);
    // With "2.500000" the point is at 1 and the length is 8. The loop below drops zeros down to
    // length 3, "2.5"; "3.000000" stops at "3.0" because the digit after the point is kept.
    int point = text.to_slice().index_of('.'), length = text.length();
    // Without a point there are no decimals to trim, and cutting zeros could change the number.
    if (point < 0) return widen_ascii(text.view());
    while (length > point + 2 && text[length - 1] == '0') --length;
    return widen_ascii(text.view().substr(0, length));
}

// As in 1h2m3s500ms.
ustring duration_text(double seconds) {
    // Keeps the product below in range: 9e15 seconds are 9e18 milliseconds, just under the limit
    // of int64_t. Longer durations have no text.
    if (std::abs(seconds) > 9e15) return {};
    // Rounding once, before the split, lets the parts carry correctly: 59.9996 s becomes 60000 ms
    // and is written "1m", not as 59 seconds and 1000 ms.
    int64_t ms = std::llround(seconds * 1000);
    const struct {
        int64_t count;
        const char* unit;
    } parts[] = {{ms / 86'400'000, "d"},
                 {ms / 3'600'000 % 24, "h"},
                 {ms / 60'000 % 60, "m"},
                 {ms / 1000 % 60, "s"},
                 {ms % 1000, "ms"}};
    string text;
    for (auto [count, unit] : parts) {
        // Parts that are zero are left out, so 90 seconds give "1m30s" without days or hours.
        if (count) text += format("%d%s", count, unit).to_slice();
    }
    return widen_ascii(text.view());
}

ustring angle_text(double radians, angle_unit unit) {
    if (!std::isfinite(radians)) return {};
    // Indexed by the unit's number, so the order has to follow angle_unit, and a caller must pass
    // no more than 3.
    constexpr const char* names[] = {"rad", "deg", "grad", "turn"};
    return wformat("%g%s", radians / angle::radians_per(unit), names[int(unit)]);
}

}  // namespace

// The meaning of units_ changes with the type: a keyword for nulls, a wrapper such as url( ) for
// strings, format bits for dates, a code for enumerations. Types without a case, undefined among
// them, give empty text.
ustring value::to_string() const {
    switch (type_) {
        case kind::null:
            for (auto [keyword, text] : null_keywords) {
                if (keyword == units_) return text;
            }
            return u"null";
        case kind::boolean: return payload_.integer ? u"true" : u"false";
        case kind::integer:
        case kind::int64: return wformat("%d", payload_.integer);
        case kind::real: return float_text(payload_.real);
        case kind::string:
            switch (units_) {
                case url: return wformat("url(%S)", get_chars());
                case selector: return wformat("selector(%S)", get_chars());
                case path: return wformat("path(%S)", get_chars());
                case icon: return wformat("icon(%S)", get_chars());
                default: return get_string();
            }
        case kind::date: return date_time(*this).to_string(units_);
        case kind::length: return length_text(*this);
        case kind::array:
        case kind::map:
        case kind::function: return xjson::to_string(*this, xjson::dialect::strict);
        case kind::duration: return duration_text(payload_.real);
        // set_units accepts any number, so units are capped at 3, the last entry of the name table
        // in angle_text.
        case kind::angle: return angle_text(payload_.real, angle_unit(std::min(units_, 3u)));
        case kind::color: return html::color_v::from_bits(color_bits()).to_string();
        case kind::enumeration: return payload_.table->name_of(int(units_));
        default: return {};
    }
}

string value::to_string_utf8() const { return utf8::from_wchars(to_string()); }

namespace {

// Between commas, and as arguments, stand groups: lists themselves, whose items have nothing but blanks between them.
ustring group_text(const value& item) {
    // A plain list would otherwise go through to_string and come out as JSON. Relisted with
    // spaces, the plain list 1, 2 followed by 3 in a comma list reads "1 2,3".
    const bool is_group = item.is(value::kind::array) && item.units() == value::plain_list;
    return is_group ? value::make_array(item.style_items(), value::space_list).to_css_string() : item.to_css_string();
}

}  // namespace

ustring value::to_css_string() const {
    ustring text;
    if (is(kind::function)) {
        const function_value& call = *get_function();
        // Named parameters are written as name:value, positional ones, whose key is undefined, as
        // the value alone.
        for (const auto& [name, item] : call.params) {
            if (!text.is_empty()) text += u",";
            if (name.is_defined()) text += name.to_string() + u":";
            text += group_text(item);
        }
        return call.name + u"(" + text + u")";
    }
    // Only arrays with a known separator go on from here; a plain list at the top level is still
    // written as JSON.
    if (!is(kind::array) || units_ == plain_list || units_ > appended_list) return to_string();
    // Space lists and appended lists both take the blank.
    char16_t separator = units_ == comma_list ? ',' : units_ == slash_list ? '/' : ' ';
    for (const value& item : style_items()) {
        if (!text.is_empty()) text += separator;
        text += group_text(item);
    }
    return text;
}

value value::parse_number(wchars text) {
    wchars rest = text;
    int64_t whole;
    // Integers are tried first because a double can't hold every int64 exactly. "12n" is an int64
    // whatever its size, while "12" goes through whole_number and becomes an integer.
    if (parse_int64(rest, whole)) {
        if (rest == u"n") return whole;
        if (rest.is_empty()) return whole_number(whole);
    }
    // The integer attempt may have consumed digits, so "12.5px" has to be read again from its
    // start.
    rest = text;
    double number;
    if (!parse_double(rest, number)) return {};
    return rest.is_empty() ? value(number) : with_unit(number, rest);
}

value value::parse(const ustring& source) {
    if (source.is_empty()) return {};
    wchars text = source.to_slice().trim();
    // Text of blanks only stays a string, and the check also makes text[0] below valid.
    if (text.is_empty()) return source;
    if (uchar::is_digit(text[0]) || text[0] == '-' || text[0] == '+' || text[0] == '.') {
        uint32_t parts;
        date_time moment = date_time::parse(text, parts);
        // The parts found become the units of the date, which to_string later uses as its format.
        if (parts & (date_time::has_date | date_time::has_time)) return make_date(moment.ticks(), parts);
        value number = parse_number(text);
        // Falls back to the source with its blanks, not to the trimmed text.
        return number.is_defined() ? number : value(source);
    }
    if (equals_ascii(text, "true")) return true;
    if (equals_ascii(text, "false")) return false;
    if (equals_ascii(text, "null")) return make_null();
    if (equals_ascii(text, "unset")) return make_null(unset);
    if (equals_ascii(text, "initial")) return make_null(initial);
    if (equals_ascii(text, "inherit")) return make_inherit();
    return source;
}

value value::parse_as(const ustring& text, int wanted_kind) {
    // Asking for a string skips the JSON reader, so "12" or "true" stays text.
    if (wanted_kind == int(kind::string)) return text;
    value read = xjson::parse(text);
    return read.is(kind(wanted_kind)) ? read : value(text);
}

}  // namespace tool
