// (1234.5).toLocaleString("de"), new Date().toLocaleDateString(), "ä".localeCompare("b"): the engine's own methods know
// no languages.
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "script/intl/intl_object.h"
#include "script/intl/number_format.h"

#include <cmath>

namespace qjs {

namespace {

tool::ustring number_text(call& c) {
    tool::ustring text = to_wstring(c.context, c.self);
    if (text.to_slice().contains(u'e')) text = tool::wformat("%.6f", to_double(c.context, c.self));
    return number_format(locale_arguments(c)).text_of(text);
}

int compare_texts(call& c) {
    const locale_arguments wanted(c, 1);
    return tool::locale(wanted.name())
        .compare(wanted.sensitivity(), to_wstring(c.context, c.self), to_wstring(c.context, c.argument(0)));
}

enum : int { date_and_time, date_only, time_only };

tool::ustring date_text(call& c) {
    const double time = to_double(c.context, c.self);
    if (std::isnan(time)) return u"Invalid date";
    const locale_arguments wanted(c);
    const tool::locale locale(wanted.name());
    const tool::date_time when = time_in_zone(tool::date_time::from_unix_ms(int64_t(time)), wanted.time_zone());
    tool::ustring text;
    if (c.number != time_only) text = locale.format_date(when, wanted.length_option("dateStyle"));
    if (c.number == date_and_time) text += u" ";
    if (c.number != date_only) text += locale.format_time(when, wanted.length_option("timeStyle"));
    return text;
}

constinit const auto number_methods = functions(method<number_text>("toLocaleString", 0));
constinit const auto text_methods = functions(method<compare_texts>("localeCompare", 1));
constinit const auto date_methods = functions(method<date_text>("toLocaleString", 0, hidden, date_and_time),
                                              method<date_text>("toLocaleDateString", 0, hidden, date_only),
                                              method<date_text>("toLocaleTimeString", 0, hidden, time_only));

}  // namespace

void declare_intl(JSContext* c) {
    const hvalue global(JS_GetGlobalObject(c));
    JS_DefinePropertyValueStr(c, global.get(), "Intl", JS_NewObject(c), hidden);
    for (const script_class* one : {&number_format_class, &date_time_format_class, &collator_class}) declare(c, *one);
    const auto replace = [&](const char* name, member_rows methods) {
        const hvalue constructor(JS_GetPropertyStr(c, global.get(), name));
        const hvalue prototype(JS_GetPropertyStr(c, constructor.get(), "prototype"));
        for (const member& one : methods.members)
            JS_DeleteProperty(c, prototype.get(), hatom(c, JS_NewAtom(c, one.name)), 0);
        install(c, prototype.get(), methods);
    };
    replace("Number", number_methods);
    replace("String", text_methods);
    replace("Date", date_methods);
}

}  // namespace qjs
