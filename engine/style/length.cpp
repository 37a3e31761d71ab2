/*
 * Holds lengths as a unit with a whole number, and turns them into text and script values and
 * back. Most units count in thousandths, so 1.5px is 1500, while keywords and size steps store
 * their code. What doesn't fit, an expression or bounds, lies in a shared block that is replaced
 * and never edited. Text goes through parse_length() and its helpers, and values through
 * set_from_value(), which uses the same keyword table. The two differ in places: a bare number in
 * pixels is ppx in text, but px as a value.
 */
#include "style/length.h"

#include "foundation/hashes.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"

#include <cmath>

namespace html {

using tool::value;

// Unchanged once it is made, so that copies may share it.
struct size_v::extras final : tool::resource_x<extras> {
    // Null for a plain length that merely has bounds.
    tool::handle<const tool::eval::expression> expression;
    // An undefined bound sets no limit on its side.
    size_v min, max;
};

namespace {

// Order matters for writing too: unit_text() takes the first name of a unit, so that a percentage
// is written as "%" and not as "pct".
struct unit_name {
    std::u16string_view text;
    length_unit unit;
};
// Longer names come before those that they begin with.
constexpr unit_name unit_names[] = {
    {u"%", length_unit::percent},   {u"px", length_unit::px},      {u"ppx", length_unit::ppx},
    {u"dip", length_unit::dip},     {u"pt", length_unit::pt},      {u"em", length_unit::em},
    {u"ch", length_unit::ch},       {u"rem", length_unit::rem},    {u"ex", length_unit::ex},
    {u"in", length_unit::in},       {u"cm", length_unit::cm},      {u"mm", length_unit::mm},
    {u"pct", length_unit::percent}, {u"pc", length_unit::pc},      {u"vw", length_unit::vw},
    {u"vh", length_unit::vh},       {u"vmin", length_unit::vmin},  {u"vmax", length_unit::vmax},
    {u"fr", length_unit::flex},     {u"xwing", length_unit::flex}, {u"svw", length_unit::vw},
    {u"lvw", length_unit::vw},      {u"dvw", length_unit::vw},     {u"svh", length_unit::vh},
    {u"lvh", length_unit::vh},      {u"dvh", length_unit::vh},     {u"vi", length_unit::vw},
    {u"vb", length_unit::vh},       {u"svmin", length_unit::vmin}, {u"lvmin", length_unit::vmin},
    {u"dvmin", length_unit::vmin},  {u"svmax", length_unit::vmax}, {u"lvmax", length_unit::vmax},
    {u"dvmax", length_unit::vmax},
};

// Only as a value: a length has "max-content" with a bound in its place.
constexpr length_keyword fit_content{100};

struct keyword_name {
    std::u16string_view text;
    length_keyword keyword;
};
// Here the case of letters counts, unlike with units. Where two names share a keyword, the first
// is the one that unit_text() writes: "min-intrinsic" comes back as "min-content".
constexpr keyword_name keyword_names[] = {
    {u"xx-small", length_keyword::xx_small},
    {u"x-small", length_keyword::x_small},
    {u"small", length_keyword::small},
    {u"medium", length_keyword::medium},
    {u"large", length_keyword::large},
    {u"x-large", length_keyword::x_large},
    {u"xx-large", length_keyword::xx_large},
    {u"thin", length_keyword::thin},
    {u"thick", length_keyword::thick},
    {u"auto", length_keyword::automatic},
    {u"min-content", length_keyword::min_content},
    {u"min-intrinsic", length_keyword::min_content},
    {u"max-content", length_keyword::max_content},
    {u"max-intrinsic", length_keyword::max_content},
    {u"fit-content", fit_content},
    {u"ui-scale", length_keyword::ui_scale},
    {u"system-scrollbar-height", length_keyword::system_scrollbar_height},
    {u"window-scrollbar-height", length_keyword::system_scrollbar_height},
    {u"system-scrollbar-width", length_keyword::system_scrollbar_width},
    {u"window-scrollbar-width", length_keyword::system_scrollbar_width},
    {u"system-small-icon-height", length_keyword::system_small_icon_height},
    {u"window-icon-height", length_keyword::system_small_icon_height},
    {u"system-small-icon-width", length_keyword::system_small_icon_width},
    {u"window-icon-width", length_keyword::system_small_icon_width},
    {u"system-border-width", length_keyword::system_border_width},
    {u"window-border-width", length_keyword::system_border_width},
    {u"system-3d-border-width", length_keyword::system_3d_border_width},
    {u"window-caption-height", length_keyword::window_caption_height},
    {u"window-button-height", length_keyword::window_button_height},
    {u"window-button-width", length_keyword::window_button_width},
    {u"window-frame-width", length_keyword::window_frame_width},
};
// They have a code, but only the sizes of background images say them.
constexpr keyword_name image_size_names[] = {
    {u"none", length_keyword::none},
    {u"inherit", length_keyword::inherit},
    {u"cover", length_keyword::cover},
    {u"contain", length_keyword::contain},
};

constexpr uint32_t resolution_units = 2;  // of an integer, as in 96dpi

// The number is clamped before it is multiplied, so that the rounding can't overflow. What is no
// number becomes 0, and so does anything nearer to zero than half a thousandth, such as 0.0004.
int64_t to_thousandths(double number, length_unit unit) {
    if (std::isnan(number)) return 0;
    const double longest = value::longest_length(int(unit));
    return std::llround(std::clamp(number, -longest, longest) * 1000);
}

// Gives a number without a unit the meaning that its property expects: 0.5 as a fraction is 50%,
// and 2.5 in dips is rounded to 3. Only the pixel kind uses the last parameter.
size_v bare_length(double number, bare_number kind, length_unit pixels) {
    switch (kind) {
        case bare_number::plain: return size_v::of(number, length_unit::number);
        case bare_number::pixels: return size_v::of(number, pixels);
        case bare_number::dips: return size_v::of(std::floor(number + 0.5), length_unit::dip);
        case bare_number::fraction: return size_v::of(number * 100, length_unit::percent);
    }
    return {};
}

// Bounds and what they limit can't be words or null values. The check has to come first, since
// set_from_value() would accept "auto" or "center".
bool is_length_value(const value& v) { return !v.is_string() && v.type() != value::kind::null; }

}  // namespace

// Computes a * b / c, rounded to the nearest integer with halves going away from zero: 7 * 1 / 2
// gives 4, and -7 * 1 / 2 gives -4. The product has 128 bits, so it can't overflow before the
// division. A zero divisor gives 0, and results are clamped to the range from INT32_MIN + 2 to
// INT32_MAX.
int mul_div(int64_t a, int64_t b, int64_t c) {
    if (!c) return 0;
    // Division cuts towards zero, so half the divisor is added beforehand, in the direction of the
    // result's sign. The divisor is widened before it is negated, as the lowest int64_t has no
    // positive counterpart.
    __int128 product = __int128(a) * b, half = (c < 0 ? -__int128(c) : __int128(c)) / 2;
    __int128 result =
        ((product < 0) == (c < 0) ? product + (c < 0 ? -half : half) : product - (c < 0 ? -half : half)) / c;
    return int(std::clamp<__int128>(result, INT32_MIN + 2, INT32_MAX));
}

// ---- The value

size_v::size_v(tool::handle<const tool::eval::expression> program) : unit_(length_unit::expression) {
    tool::handle<extras> own = new extras;
    own->expression = std::move(program);
    extras_ = own;
}

// Keywords and size steps are codes and must not be scaled: 12 with px is stored as 12000, but 1
// as a size step stays 1.
size_v size_v::of(double number, length_unit unit) {
    bool is_code = unit == length_unit::size_step || unit == length_unit::keyword;
    return {unit, is_code ? int64_t(number) : to_thousandths(number, unit)};
}

// Null for all sizes without a program, including those that only have bounds.
const tool::eval::expression* size_v::expression() const {
    const extras* own = tool::as<extras>(extras_.get());
    return own ? own->expression.get() : nullptr;
}

bool size_v::has_bounds() const {
    const extras* own = tool::as<extras>(extras_.get());
    return own && (own->min.is_defined() || own->max.is_defined());
}
// Undefined where there is no such bound, the same as for a size without extras.
size_v size_v::min_bound() const {
    const extras* own = tool::as<extras>(extras_.get());
    return own ? own->min : size_v();
}
size_v size_v::max_bound() const {
    const extras* own = tool::as<extras>(extras_.get());
    return own ? own->max : size_v();
}

// Replaces both bounds at once. Copies of this size may share the old extras, so a new block is
// made, and the expression has to be carried over or it would be lost.
void size_v::set_bounds(const size_v& min, const size_v& max) {
    tool::handle<extras> own = new extras;
    if (const tool::eval::expression* program = expression()) own->expression = program;
    own->min = min, own->max = max;
    extras_ = own;
}

bool size_v::is_intrinsic_keyword() const {
    return is_auto() || is(length_keyword::min_content) || is(length_keyword::max_content);
}

// Whether the length can be known without the room around it or the content of the box. So 10px,
// 2em and an expression without percentages are definite; 50%, "auto" and shares of a flexible
// line are not.
bool size_v::is_definite_length() const {
    switch (unit_) {
        case length_unit::undefined:
        case length_unit::percent:
        case length_unit::flex:
        case length_unit::width_percent:
        case length_unit::height_percent: return false;
        default: return !is_intrinsic_keyword() && !is_share();
    }
}

// An expression counts as a share as soon as a percentage occurs in it.
bool size_v::is_share() const {
    if (unit_ != length_unit::expression) return is_percent();
    return expression() && expression()->has_percentage();
}

// Relies on the order of length_unit: whatever is declared from expression to vmax counts. A unit
// that is added or moved there changes the answer. Expressions count even if they have no
// percentage.
bool size_v::depends_on_context() const {
    return unit_ == length_unit::percent || (unit_ >= length_unit::expression && unit_ <= length_unit::vmax);
}

bool operator==(const size_v& a, const size_v& b) {
    if (a.is_defined() != b.is_defined()) return false;
    // Zero is zero in any unit, so 0px equals 0em. With extras this doesn't hold, because bounds
    // or an expression may make something else of it.
    if (a.is_zero() && b.is_zero() && !a.extras_ && !b.extras_) return true;
    if (a.unit_ != b.unit_ || a.value_ != b.value_) return false;
    if (a.extras_ == b.extras_) return true;
    const tool::eval::expression *x = a.expression(), *y = b.expression();
    // Expressions from different places are equal if their content is; sharing the same one is
    // merely the quick case.
    if (x != y && !(x && y && x->equals(*y))) return false;
    return a.min_bound() == b.min_bound() && a.max_bound() == b.max_bound();
}

uint32_t size_v::hash() const {
    if (!is_defined()) return 0;
    // Has to agree with the comparison: since zeros are equal in all units, the unit is left out
    // for them. Bounds aren't hashed, so sizes that differ only there share a hash and are told
    // apart by comparing.
    uint32_t h = tool::hash_combine(61, is_zero() ? 0 : tool::hash_uint32(uint32_t(value_)) + uint32_t(unit_));
    return expression() ? tool::hash_combine(h, expression()->hash()) : h;
}

// ---- From text

bool parse_length_keyword(tool::wchars text, size_v& out) {
    // A star alone is one share, 1000 thousandths. On failure, the function leaves its output as
    // it was.
    if (text == u"*") return out = size_v(length_unit::flex, 1000), true;
    if (text == u"smaller" || text == u"larger")
        return out = size_v(length_unit::size_step, text == u"larger" ? 1 : -1), true;
    for (const keyword_name& name : keyword_names) {
        if (text.view() == name.text) return out = name.keyword, true;
    }
    return false;
}

// Matches only the beginning of the text, in upper or lower case. The caller has to compare the
// length of the match if nothing may follow: "pxx" gives px with length 2.
unit_match parse_length_unit(tool::wchars text) {
    for (const unit_name& name : unit_names) {
        const size_t length = name.text.size();
        if (text.length() >= length && text.sub(0, int(length)).equals_ignore_case(name.text))
            return {name.unit, int(length)};
    }
    return {};
}

// Reads the whole text as one length. Without a number in front it must be a keyword; if it is
// none, the result is undefined.
size_v parse_length(tool::wchars text, bare_number kind) {
    tool::wchars rest = text;
    double number = 0;
    if (!tool::parse_double(rest, number)) {
        size_v length;
        parse_length_keyword(text, length);
        return length;
    }
    if (rest.is_empty()) return bare_length(number, kind, length_unit::ppx);
    // Doubled percent signs are hundredths of a flexible share: "50%%" is the same as "0.5*".
    if (rest == u"%%") return size_v::of(number / 100, length_unit::flex);
    if (rest == u"*") return size_v::of(number, length_unit::flex);
    if (rest == u"#") return size_v::of(std::trunc(number), length_unit::number);
    // Four of these make a millimetre, so "40q" is 10mm.
    if (rest.equals_ignore_case(u"q")) return size_v::of(number / 4, length_unit::mm);
    unit_match unit = parse_length_unit(rest);
    // The unit must fill the whole rest. Otherwise the number counts as pixels: in "12ptx" the
    // match has length 2 and the rest 3, which gives 12px.
    return size_v::of(number, unit.length == int(rest.length()) ? unit.unit : length_unit::px);
}

// Takes one length off the front of the text: "10px 5" gives 10px and leaves " 5". Without a unit
// the result is a plain number. If no number comes first, the text isn't moved and the result is
// undefined.
size_v parse_length_prefix(tool::wchars& text) {
    tool::wchars rest = text;
    double number = 0;
    if (!tool::parse_double(rest, number)) return {};
    unit_match unit = parse_length_unit(rest);
    text = rest.skip(size_t(unit.length));
    return size_v::of(number, unit.length ? unit.unit : length_unit::number);
}

// ---- From values and back

namespace {

// *(2, min, max), its name "xwing", and clamp(min, value, max).
bool read_bounded(const tool::function_value& call, size_v& out) {
    auto to_length = [](const value& v, size_v& length) {
        return is_length_value(v) && length.set_from_value(v, bare_number::plain);
    };
    size_v length, min, max;
    if (call.name == u"clamp") {
        // The length itself is in the middle: clamp(10px, 50%, 300px) is 50% with the bounds 10px
        // and 300px. All three have to be lengths.
        if (call.params.size() != 3 || !to_length(call.param(1), length) || !to_length(call.param(0), min) ||
            !to_length(call.param(2), max))
            return false;
        length.set_bounds(min, max);
        out = length;
        return true;
    }
    if (!call.param(0).is_number()) return false;
    length = size_v::of(call.param(0).get_double(), length_unit::flex);
    for (int i = 1; i < call.params.size(); ++i) {
        const value& key = call.params.at(i).key;
        // Parameters without a name go by place: the one after the share is the minimum, later
        // ones are the maximum. With a name, place doesn't matter, so fr(1, max: 100px) has only
        // an upper bound. Other names make the whole call invalid.
        bool is_min = key.is_defined() ? key.get_chars() == u"min" : i == 1;
        if (key.is_defined() && !is_min && !(key.get_chars() == u"max")) return false;
        if (!to_length(call.param(i), is_min ? min : max)) return false;
    }
    // Without bounds no extras are made, so the result equals a plain share.
    if (call.params.size() > 1) length.set_bounds(min, max);
    out = length;
    return true;
}

// Turns "fit-content" into "max-content" with an upper bound of 100%, which is 100000 thousandths.
// This has to follow wherever a keyword comes in from a value, as fit_content is no keyword that a
// length may keep.
void keep_in_room(size_v& size) {
    if (!size.is(fit_content)) return;
    size = length_keyword::max_content;
    size.set_bounds({}, {length_unit::percent, 100000});
}

}  // namespace

// Returns false for what is no length, and then leaves the size unchanged. Strings are taken only
// as keywords or places, so a string "12px" is refused here; such text is for parse_length().
bool size_v::set_from_value(const tool::value& v, bare_number kind) {
    switch (v.type()) {
        case tool::value::kind::null:
            if (v.units() == tool::value::none) return clear(), true;
            if (v.units() == tool::value::inherit) return *this = length_keyword::inherit, true;
            if (v.units() == tool::value::automatic) return *this = length_keyword::automatic, true;
            return false;
        case tool::value::kind::function: {
            const tool::function_value& call = *v.get_function();
            if (call.name == u"width" || call.name == u"height") {
                const tool::value& share = call.param(0);
                // Only a percentage makes sense here: width(50%) is taken over with its 50000
                // thousandths, while width(50px) is refused.
                if (call.params.size() != 1 || !share.is(tool::value::kind::length) ||
                    share.units() != uint32_t(length_unit::percent))
                    return false;
                *this = {call.name == u"width" ? length_unit::width_percent : length_unit::height_percent,
                         share.length_thousandths()};
                return true;
            }
            bool bounded = call.name == u"xwing" || call.name == u"fr" || call.name == u"clamp";
            return bounded && read_bounded(call, *this);
        }
        case tool::value::kind::resource:
        case tool::value::kind::object: {
            auto* program = tool::as<tool::eval::expression>(v.get_resource());
            if (!program) return false;
            *this = size_v(tool::handle<const tool::eval::expression>(program));
            return true;
        }
        case tool::value::kind::string: {
            tool::wchars text = v.get_chars();
            // Names of places are shares of the room: the near edge is 0%, the centre 50% and the
            // far edge 100%.
            if (text == u"left" || text == u"top") return *this = {length_unit::percent, 0}, true;
            if (text == u"center") return *this = {length_unit::percent, 50000}, true;
            if (text == u"right" || text == u"bottom") return *this = {length_unit::percent, 100000}, true;
            if (!parse_length_keyword(text, *this)) return false;
            keep_in_room(*this);
            return true;
        }
        case tool::value::kind::integer:
            // With units it has the form of a length already, unless it is a resolution.
            if (v.units()) {
                bool is_length = v.units() != resolution_units && v.units() <= uint32_t(length_unit::number);
                // The integer is taken as it stands, in the inner form of its unit, and isn't
                // multiplied by 1000.
                if (is_length) *this = {length_unit(v.units()), v.get_int()};
                return is_length;
            }
            [[fallthrough]];
        case tool::value::kind::real:
        case tool::value::kind::int64: *this = bare_length(v.get_double(), kind, length_unit::px); return true;
        case tool::value::kind::length:
            *this = {length_unit(v.units()), v.length_thousandths()};
            keep_in_room(*this);
            return true;
        default: return false;
    }
}

// Bounds aren't part of the value, and an expression is only hinted at by a text that
// set_from_value() doesn't read. The shares of width and height become calls again, which it does
// read.
tool::value size_v::to_value() const {
    switch (unit_) {
        case length_unit::undefined: return {};
        case length_unit::expression: return u"calc(...)";
        case length_unit::width_percent:
        case length_unit::height_percent:
            return tool::value::make_function(unit_ == length_unit::width_percent ? u"width" : u"height",
                                              {tool::value::make_length_raw(int(length_unit::percent), value_)});
        default: return tool::value::make_length_raw(int(unit_), value_);
    }
}

// A side without a bound stays empty: what "fit-content" has become is written as
// "clamp(,max-content,100%)".
tool::ustring size_v::to_string() const {
    tool::ustring text = unit_text(unit_, value_);
    return has_bounds() ? tool::wformat("clamp(%S,%S,%S)", min_bound().to_string(), text, max_bound().to_string())
                        : text;
}

// With name_only the number is left out, so 1500 thousandths of px give "px" instead of "1.5px".
// For keywords and size steps, the second parameter is the code itself, not thousandths.
tool::ustring unit_text(length_unit unit, int64_t thousandths, bool name_only) {
    auto keyword_text = [&](std::span<const keyword_name> names) {
        for (const keyword_name& k : names) {
            if (int(k.keyword) == thousandths) return k.text;
        }
        return std::u16string_view();
    };
    std::u16string_view name;
    switch (unit) {
        case length_unit::undefined: return {};
        case length_unit::keyword:
            name = keyword_text(keyword_names);
            // The names for background images are searched only if the common table has none for
            // this code. A code in neither table gives an empty text.
            return tool::ustring(tool::wchars(name.empty() ? keyword_text(image_size_names) : name));
        case length_unit::size_step: return name_only ? u"" : thousandths < 0 ? u"smaller" : u"larger";
        case length_unit::expression: return u"calc()";
        case length_unit::width_percent:
            return name_only ? u"width(%)" : tool::wformat("width(%g%%)", double(thousandths) / 1000);
        case length_unit::height_percent:
            return name_only ? u"height(%)" : tool::wformat("height(%g%%)", double(thousandths) / 1000);
        case length_unit::number: name = u"#"; break;
        case length_unit::flex: name = u"*"; break;
        default:
            for (const unit_name& n : unit_names) {
                if (n.unit == unit && name.empty()) name = n.text;
            }
    }
    // Up to eleven significant digits are written, without trailing zeros: 2000 thousandths of em
    // are "2em".
    return name_only ? tool::ustring(tool::wchars(name)) : tool::wformat("%.11g%S", double(thousandths) / 1000, name);
}

}  // namespace html
