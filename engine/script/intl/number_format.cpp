// new Intl.NumberFormat("de", {style: "currency"})
#include "script/intl/number_format.h"

#include "foundation/text_convert.h"
#include "script/intl/intl_object.h"

namespace qjs {

number_format::number_format(const locale_arguments& wanted)
    : locale(wanted.name()), of_money(wanted.option("style") == u"currency"), currency(wanted.option("currency")) {
    const tool::ustring digits = wanted.option("maximumFractionDigits");
    if (!digits.is_empty()) most_digits = tool::to_int(digits);
}

tool::ustring number_format::text_of(const tool::ustring& number) const {
    return of_money ? locale.format_currency(number, currency, most_digits) : locale.format_number(number, most_digits);
}

namespace {

number_format make(call& c) { return number_format(locale_arguments(c)); }

// Texts stay as they are.
tool::ustring format(const xcontext& c, const number_format& f, JSValueConst number) {
    const tool::ustring text = to_wstring(c, number);
    return JS_IsString(number) ? text : f.text_of(text);
}

tool::ustring group_separator(const number_format& f) { return f.locale.group_separator(f.of_money); }
tool::ustring decimal_separator(const number_format& f) { return f.locale.decimal_separator(f.of_money); }
int fractional_digits(const number_format& f) { return f.locale.fraction_digits(f.of_money); }
tool::ustring pattern(const number_format& f) {
    return f.of_money ? f.locale.currency_pattern() : f.locale.number_pattern();
}
tool::ustring currency_symbol(const number_format& f) { return f.locale.currency_symbol(); }
tool::ustring currency_code(const number_format& f) { return f.locale.currency_code(); }

constinit const auto number_format_members =
    members(tag("NumberFormat"), getter<bound_method<format>>("format"), method<group_separator>("groupSeparator", 0),
            method<decimal_separator>("decimalSeparator", 0), method<fractional_digits>("fractionalDigits", 0),
            method<pattern>("formatPattern", 0), method<currency_symbol>("currencySymbol", 0),
            method<currency_code>("currencyInternationalSymbol", 0));

}  // namespace

constinit const script_class number_format_class{.name = "NumberFormat",
                                                 .published_on = "Intl",
                                                 .holds = holds<number_format>,
                                                 .constructor = made_by<make>,
                                                 .members = number_format_members};

}  // namespace qjs
