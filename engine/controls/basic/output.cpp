/*
 * Keeps a value and writes it into the element as text, in the way its type attribute and its
 * language ask for. Initial text takes the same path as a value set later: set_value() stores it,
 * parses strings, lets format() write it, and marks the element invalid if that gives nothing.
 * get_value() returns what was stored, not what is shown.
 */
#include "controls/basic/output.h"

#include "foundation/locale_format.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/typed_text.h"
#include "view/view.h"

#include <cmath>
#include <optional>

namespace html::behavior {

namespace {

tool::date_time in_zone_of(const element& e, const tool::date_time& time) {
    static const int timezone = attr::id_of_name("timezone");
    const tool::string zone = tool::utf8::from_wchars(e.get_attribute(timezone));
    // Without the attribute the time keeps its own clock.
    if (zone.is_empty()) return time;
    // Locales write the local time: it gets the hands of the other clock.
    return time.to_offset(tool::date_time::parse_utc_offset(zone)).as_local();
}

// Nothing when the value isn't of a kind that can be shown so.
std::optional<tool::ustring> format(const element& e, const tool::ustring& type, const tool::value& v) {
    static const int format = attr::id_of_name("format");
    const tool::locale locale(e.lang());
    if (type == u"integer") {
        if (!v.is_number()) return std::nullopt;
        // Reals are rounded to the nearest integer, halves away from zero: 2.5 becomes 3 and -2.5
        // becomes -3.
        return tool::wformat("%d", v.is(tool::value::kind::real) ? std::llround(v.get_double()) : v.get_int64());
    }
    const bool is_money = type == u"currency";
    if (is_money || type == u"number" || type == u"decimal") {
        // Plain numbers may also come from a duration; money has to be a real number or an
        // integer.
        if (!v.is_number() && (is_money || !v.is(tool::value::kind::duration))) return std::nullopt;
        // The locale gets a plain text with six decimals, such as 1234.500000 for 1234.5, and
        // makes its own form of it.
        const tool::ustring plain = tool::wformat("%.6f", v.get_double());
        return is_money ? locale.format_currency(plain) : locale.format_number(plain);
    }
    const bool is_local = type == u"date-local" || type == u"time-local";
    const bool is_date = type == u"date" || type == u"date-local", is_time = type == u"time" || type == u"time-local";
    if (!is_date && !is_time) return v.to_string();
    if (!v.is(tool::value::kind::date)) return std::nullopt;
    // The local types take the date as it is and ignore the timezone attribute.
    const tool::date_time moment = is_local ? tool::date_time(v) : in_zone_of(e, tool::date_time(v));
    const auto length = e.get_attribute(format) == u"short" ? tool::locale::length::brief : tool::locale::length::full;
    return is_date ? locale.format_date(moment, length) : locale.format_time(moment, length);
}

bool is_text(const tool::ustring& type) {
    // Each type that format() writes in its own way has to be here too, or set_value() would take
    // it for text and never ask format().
    for (const char16_t* known :
         {u"integer", u"number", u"decimal", u"currency", u"date", u"date-local", u"time", u"time-local"}) {
        if (type == known) return false;
    }
    return true;
}

}  // namespace

bool output_ctl::attached(view& v, element& e) {
    const tool::ustring text = e.get_text_content();
    // Through set_value(), so text from the page is parsed and rewritten like any other value. An
    // empty element isn't touched and doesn't become invalid.
    if (!text.is_empty()) set_value(v, e, text);
    return true;
}

bool output_ctl::get_value(view&, element&, tool::value& value) {
    value = value_;
    return true;
}

bool output_ctl::set_value(view& v, element& e, const tool::value& value) {
    static const int negative = attr::id_of_name("negative");
    // Stored before any parsing or rounding, so a reader gets back exactly what was set, even if
    // it can't be shown.
    value_ = value;
    const tool::ustring type = e.get_attribute(attr::type);
    if (is_text(type)) return e.set_text(tool::exact_text(value), &v);

    // A number or date may come as a string. Only the parsed form has a kind that format() can
    // test.
    const tool::value typed = value.is_string() ? tool::value::parse(value.get_string()) : value;
    const std::optional<tool::ustring> text = format(e, type, typed);
    // The text for a value that can't be shown: novalue if the attribute is there, even if empty,
    // or else placeholder.
    const tool::ustring& instead = e.get_attribute(e.has_attribute(attr::novalue) ? attr::novalue : attr::placeholder);
    e.set_text(text ? *text : instead, &v);
    text ? e.clear_state(&v, element_state::invalid) : e.set_state(&v, element_state::invalid);
    if (text && typed.is_number() && typed.get_double() < 0)
        e.set_attribute(negative, u"", &v);
    else if (text)
        e.remove_attribute(negative, &v);
    return true;
}

}  // namespace html::behavior
