// new Intl.NumberFormat("de", {style: "currency"})
#include "script/intl/intl_object.h"
#include "script/intl/locale_arguments.h"

namespace qjs {

namespace {

struct number_format {
    tool::locale locale;
    bool of_money;
    tool::ustring currency;  // empty for that of the country
};

number_format make(call& c) {
    const locale_arguments wanted(c);
    return {tool::locale(wanted.name()), wanted.option("style") == u"currency", wanted.option("currency")};
}

// Texts stay as they are.
tool::ustring format(const xcontext& c, const number_format& f, JSValueConst number) {
    const tool::ustring text = to_wstring(c, number);
    if (JS_IsString(number)) return text;
    return f.of_money ? f.locale.format_currency(text, f.currency) : f.locale.format_number(text);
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
    members(tag("NumberFormat"), method<format>("format", 1), method<group_separator>("groupSeparator", 0),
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
