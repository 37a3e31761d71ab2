/*
 * Writes numbers in the systems that pages define, in symbols() calls and in the built-in systems.
 * write_number picks one: a list-style keyword first, then a definition, then a number_system of
 * that name, and decimal for the rest. A defined system goes through write_defined, which adds
 * sign and padding, to counter_style::write for the symbols. That can lead back to write_number,
 * for a base or a fallback, so each such step hands on a depth that is one higher.
 * marker_in_system puts prefix and suffix around the result, which text_around looks for along the
 * chain of bases.
 */
#include "style/counter_style.h"

#include "dom/document.h"
#include "foundation/text_convert.h"
#include "style/computed_style.h"
#include "style/number_systems.h"
#include "style/numerals.h"
#include "style/style_bag.h"
#include "style/style_codes.h"

#include <algorithm>

namespace html {

namespace {

using tool::value;
using kind = counter_style::kind;

// Systems that extend each other, or are each other's fallback, end here.
constexpr int deepest = 8;

tool::slice<value> parts_of(const value& v) { return v.items(); }

// With commas, each item is a list of its own.
tool::array<value> groups_of(const value& v) {
    // The units tell "1 5, 8 9" from a lone "1 5", which has to stay one group of two.
    if (v.is_array() && v.units() == value::comma_list) return tool::array<value>(v.items());
    return {v};
}

// Needs at least one part. False leaves the system as it was, which from_call uses to tell a
// keyword from a symbol.
bool set_system(counter_style& s, const value& v) {
    constexpr struct {
        std::u16string_view name;
        kind system;
    } systems[] = {{u"cyclic", kind::cyclic},         {u"fixed", kind::fixed},     {u"symbolic", kind::symbolic},
                   {u"alphabetic", kind::alphabetic}, {u"numeric", kind::numeric}, {u"additive", kind::additive},
                   {u"extends", kind::extends}};
    const tool::slice<value> parts = parts_of(v);
    const auto* found = std::ranges::find(systems, parts[0].get_chars().view(), [](auto& s) { return s.name; });
    if (found == std::end(systems)) return false;
    s.system = found->system;
    if (parts.size() > 1 && s.system == kind::fixed) s.first_number = parts[1].get_int(1);
    if (parts.size() > 1 && s.system == kind::extends) s.base = parts[1].get_string();
    return true;
}

// Number and symbol may come in either order: for "V 5", is_number_first is 0, so the weight is
// pair[1] and the text pair[0]. The symbols keep the order in which they are written, and
// counter_style::write goes through them in that order.
void add_weighted(counter_style& s, const value& v) {
    for (const value& group : groups_of(v)) {
        const tool::slice<value> pair = parts_of(group);
        if (pair.size() != 2) continue;
        const bool is_number_first = pair[0].is_number();
        s.symbols.push_back({pair[!is_number_first].get_int(), pair[is_number_first].to_string()});
    }
}

// An end that isn't a number, as in "infinite 5", becomes the limit of int on its side. A lone
// "auto" isn't a pair and adds nothing, so contains goes by the system.
void add_ranges(counter_style& s, const value& v) {
    for (const value& group : groups_of(v)) {
        const tool::slice<value> ends = parts_of(group);
        if (ends.size() == 2) s.ranges.push_back({ends[0].get_int(INT32_MIN), ends[1].get_int(INT32_MAX)});
    }
}

// counter_style::write divides by the count of symbols, so it must not be zero there. With just
// one, the loop for numeric would never end for numbers above 0, as n / 1 stays n. A system that
// extends another needs none, since its base does the writing.
bool is_complete(const counter_style& s) {
    const size_t least = s.system == kind::extends                                   ? 0
                         : s.system == kind::alphabetic || s.system == kind::numeric ? 2
                                                                                     : 1;
    return s.symbols.size() >= least;
}

// symbols(cyclic "*" "+"): without a kind, it is symbolic.
tool::handle<counter_style> from_call(const tool::function_value& call) {
    auto s = tool::make_handle<counter_style>();
    for (const auto& param : call.params) {
        for (const value& item : param.value.items()) {
            if (!item.is_symbol() || !set_system(*s, item)) s->symbols.push_back({0, item.to_string()});
        }
    }
    s->suffix = value(u" ");
    return is_complete(*s) ? s : nullptr;
}

// Null isn't a failure: the callers go on to the built-in systems. Without a page, only symbols()
// can define one.
tool::handle<const counter_style> find_defined(const document* page, const value& system) {
    if (const tool::function_value* call = system.get_function_call(u"symbols")) return from_call(*call);
    return page ? page->styles().find_counter_style(tool::utf8::from_wchars(system.get_chars())) : nullptr;
}

// −1 for what isn't among the keywords of lists.
int keyword_of(const value& system) {
    enum_v<css_keywords::list_style_type> type;
    return !system.is_function_call() && type.set_from_value(system) ? type.or_default() : -1;
}

tool::ustring write_number(const document*, const value& system, int n, int depth);

// The fallback gets the number with its sign, and none of this system's padding. Otherwise the
// sign counts towards the length, and the padding goes inside it: with "pad: 4 0", −7 lacks 4 − 1
// − 1 = 2 and becomes -007.
tool::ustring write_defined(const document* page, const counter_style& s, int n, int depth) {
    // Cyclic and fixed systems take negative numbers as they are, by their place among the
    // symbols.
    const bool has_sign = n < 0 && s.system != kind::cyclic && s.system != kind::fixed;
    tool::ustring text;
    if (!s.contains(n) || !s.write(page, has_sign ? -int64_t(n) : n, text, depth))
        return write_number(page, value(s.fallback), n, depth + 1);
    int missing = s.least_length - text.length();
    if (has_sign) missing -= s.before_negative.length() + s.behind_negative.length();
    for (; missing > 0 && !s.padding.is_empty(); --missing) text = s.padding + text;
    return has_sign ? s.before_negative + text + s.behind_negative : text;
}

tool::ustring write_number(const document* page, const value& system, int n, int depth) {
    const int keyword = keyword_of(system);
    // Past the deepest step, the number is written as for none, which ends a circle of systems
    // that name each other.
    if (keyword >= 0 || depth > deepest) return to_numeral(std::max(keyword, int(list_style_type::none)), n);
    // Asked before number_system, so a page's definition wins over a built-in system of the same
    // name.
    if (tool::handle<const counter_style> s = find_defined(page, system)) return write_defined(page, *s, n, depth);
    const number_system* known = number_system::find(system.get_chars());
    tool::ustring text;
    if (!known) return to_numeral(list_style_type::decimal, n);
    // The size is taken in 64 bits, where the smallest int has a positive counterpart. When this
    // fails, text is dropped and the next system starts again from n, sign included.
    if (!known->write(std::abs(int64_t(n)), text))
        return write_number(page, value(known->system == number_system::kind::east_asian ? u"cjk-decimal" : u"decimal"),
                            n, depth + 1);
    return n < 0 ? tool::ustring(known->negative) + text : text;
}

// What stands around a number, from the system or the one that it extends.
tool::ustring text_around(const document* page, const value& system, value counter_style::* side, int depth = 0) {
    const bool is_suffix = side == &counter_style::suffix;
    const int keyword = keyword_of(system);
    if (keyword < 0 && depth <= deepest) {
        if (tool::handle<const counter_style> s = find_defined(page, system)) {
            if ((*s.*side).is_defined()) return (*s.*side).to_string();
            if (!s->base.is_empty()) return text_around(page, value(s->base), side, depth + 1);
        } else if (const number_system* known = number_system::find(system.get_chars())) {
            return is_suffix ? tool::ustring(known->suffix) : tool::ustring();
        }
    }
    const bool is_shape = keyword >= list_style_type::disc && keyword <= list_style_type::square;
    return !is_suffix ? u"" : is_shape ? u" " : u". ";
}

}  // namespace

// An unknown system voids the whole rule, while a pad without two parts is just passed over.
// System and symbols may come in either order, so whether there are enough symbols is asked at the
// end.
tool::handle<counter_style> counter_style::from_descriptors(const style_prop_list& list) {
    auto s = tool::make_handle<counter_style>();
    for (const declaration& d : list.declarations) {
        const tool::string name = css_property::name_of_id(d.property);
        const tool::slice<value> parts = parts_of(d.value);
        if (parts.is_empty()) continue;
        if (name == "system") {
            if (!set_system(*s, d.value)) return nullptr;
        } else if (name == "symbols") {
            for (const value& item : parts) s->symbols.push_back({0, item.to_string()});
        } else if (name == "additive-symbols") {
            add_weighted(*s, d.value);
        } else if (name == "range") {
            add_ranges(*s, d.value);
        } else if (name == "negative") {
            s->before_negative = parts[0].to_string();
            s->behind_negative = parts.size() > 1 ? parts[1].to_string() : tool::ustring();
        } else if (name == "prefix") {
            s->prefix = d.value;
        } else if (name == "suffix") {
            s->suffix = d.value;
        } else if (name == "fallback") {
            s->fallback = d.value.to_string();
        } else if (name == "pad" && parts.size() == 2) {
            const bool is_number_first = parts[0].is_number();
            s->least_length = parts[!is_number_first].get_int();
            s->padding = parts[is_number_first].to_string();
        }
    }
    return is_complete(*s) ? s : nullptr;
}

// Takes the number with its sign. Without ranges, symbolic and alphabetic systems begin at 1 and
// additive ones at 0, while the others take any number.
bool counter_style::contains(int n) const {
    if (!ranges.empty())
        return std::ranges::any_of(ranges, [=](const range& r) { return n >= r.first && n <= r.last; });
    return n >= 1 || (system != kind::symbolic && system != kind::alphabetic && (system != kind::additive || !n));
}

bool counter_style::write(const document* page, int64_t n, tool::ustring& out, int depth) const {
    constexpr int64_t longest = 120;  // signs, however large the number
    const int64_t count = int64_t(symbols.size());
    auto symbol = [&](int64_t i) -> const tool::ustring& { return symbols[size_t(i)].text; };
    switch (system) {
        // Adding the count lifts negative remainders: with 3 symbols, 0 gives (−1 + 3) % 3 = 2,
        // the last one.
        case kind::cyclic: out = symbol(((n - 1) % count + count) % count); return true;
        case kind::fixed:
            n -= first_number;
            if (n < 0 || n >= count) return false;
            out = symbol(n);
            return true;
        case kind::symbolic:
            // With 3 symbols, 5 is the second one, (5 − 1) % 3 = 1, written twice, as (5 − 1) / 3
            // = 1 allows two rounds.
            if (n < 1 || (n - 1) / count >= longest) return false;
            for (int64_t i = 0; i <= (n - 1) / count; ++i) out += symbol((n - 1) % count);
            return true;
        case kind::alphabetic:
            // There is no symbol for zero, hence the − 1 in each round: with 26 letters, 28 gives
            // 27 % 26 = 1, "b", then 27 / 26 = 1 gives "a" in front of it.
            for (; n > 0; n = (n - 1) / count) out = symbol((n - 1) % count) + out;
            return !out.is_empty();
        case kind::numeric:
            // Runs at least once, so that 0 gets its digit.
            do out = symbol(n % count) + out;
            while (n /= count);
            return true;
        case kind::additive:
            // Each weight is taken as often as it fits: with 10, 5, 4 and 1, 14 is "X" and "IV". A
            // weight of zero only serves the number 0. If something remains at the end, the
            // fallback has to write the number.
            for (const weighted_symbol& s : symbols) {
                if (s.weight <= 0 && (n || !out.is_empty())) continue;
                if (s.weight <= 0) return out = s.text, true;
                if (n / s.weight > longest) return false;
                for (; n >= s.weight; n -= s.weight) out += s.text;
            }
            return !n && !out.is_empty();
        case kind::extends: break;
    }
    out = write_number(page, value(base), int(n), depth + 1);
    return true;
}

tool::ustring number_in_system(const document* page, const value& system, int n) {
    return write_number(page, system, n, 0);
}

tool::ustring marker_in_system(const document* page, const value& system, int n) {
    if (system.is_string() && !system.is_symbol()) return system.get_string();
    // Without this, the suffix would still be written for none.
    if (keyword_of(system) == list_style_type::none) return {};
    return text_around(page, system, &counter_style::prefix) + number_in_system(page, system, n) +
           text_around(page, system, &counter_style::suffix);
}

}  // namespace html
