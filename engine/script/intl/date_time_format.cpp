// new Intl.DateTimeFormat("de", {dateStyle: "short"}), and what calendars ask of a locale.
#include "foundation/text_convert.h"
#include "script/intl/intl_object.h"
#include "script/intl/locale_arguments.h"
#include "script/intl/month_view.h"

namespace qjs {

namespace {

using length = tool::locale::length;

struct date_time_format {
    tool::locale locale;
    std::optional<length> date, time;
    tool::ustring zone;
};

date_time_format make(call& c) {
    const locale_arguments wanted(c);
    const tool::ustring date = wanted.option("dateStyle"), time = wanted.option("timeStyle");
    date_time_format f{tool::locale(wanted.name()), {}, {}, wanted.time_zone()};
    if (!date.is_empty()) f.date = length_of_name(date);
    if (!time.is_empty()) f.time = length_of_name(time);
    if (!f.date && !f.time) f.date = length::brief;
    return f;
}

tool::ustring format(const date_time_format& f, const tool::value& date) {
    if (!date.is(tool::value::kind::date)) throw om::type_error("Date expected");
    const tool::date_time when = time_in_zone(tool::date_time(date), f.zone);
    tool::ustring text = f.date ? f.locale.format_date(when, *f.date) : tool::ustring();
    if (f.time) text += (text.is_empty() ? u"" : u" ") + f.locale.format_time(when, *f.time);
    return text;
}

tool::array<tool::ustring> month_names(const date_time_format& f, tool::wchars style) {
    tool::array<tool::ustring> all;
    for (int month = 1; month <= 12; ++month) all.push(f.locale.month_name(month, length_of_name(style)));
    return all;
}

tool::array<tool::ustring> weekday_names(const date_time_format& f, tool::wchars style) {
    tool::array<tool::ustring> all;
    for (const int day : {6, 0, 1, 2, 3, 4, 5}) all.push(f.locale.day_name(day, length_of_name(style)));
    return all;
}

const char* time_order(const date_time_format& f) {
    constexpr const char* names[] = {"H24", "H12_", "_H12"};
    return names[int(f.locale.hour_cycle())];
}
const char* date_order(const date_time_format& f) {
    constexpr const char* names[] = {"MDY", "DMY", "YMD"};
    return names[int(f.locale.date_order())];
}
tool::ustring time_separator(const date_time_format& f) { return f.locale.time_separator(); }
tool::ustring date_separator(const date_time_format& f) { return f.locale.date_separator(); }

length pattern_length(tool::wchars style) {
    return length_of_name(style) == length::full ? length::full : length::brief;
}
tool::ustring time_pattern(const date_time_format& f, tool::wchars style) {
    return f.locale.time_pattern(pattern_length(style));
}
tool::ustring date_pattern(const date_time_format& f, tool::wchars style) {
    return f.locale.date_pattern(pattern_length(style));
}

// ---- The month

// Scripts count months from 0.
std::function<tool::string(int, int, int)> day_function(const xcontext& c, const hvalue& function) {
    if (!JS_IsFunction(c, function.get())) return nullptr;
    return [c, function](int day, int month, int year) {
        const hvalue answer =
            c.call(function.get(), JS_NULL,
                   {hvalue(JS_NewInt32(c, day)), hvalue(JS_NewInt32(c, month - 1)), hvalue(JS_NewInt32(c, year))});
        return to_string(c, answer.get());
    };
}

tool::string month_view(call& c, const date_time_format& f, int year, int month, JSValueConst options) {
    html::month_view_params p{.year = year, .month = month + 1};
    const auto given = [&](const char* key) {
        hvalue value(JS_IsObject(options) ? JS_GetPropertyStr(c.context, options, key) : JS_UNDEFINED);
        if (JS_IsException(value.get())) throw exec_exception();
        return value;
    };
    if (const tool::value today = js_to_value(c.context, given("today").get()); today.is(tool::value::kind::date)) {
        const tool::date_time::fields now = tool::date_time(today).to_local().split();
        p.today.emplace().set({.year = now.year, .month = now.month, .day = now.day});
    }
    if (const int first = to_int_or_undefined(c.context, given("firstDayOfWeek").get()); first >= 0)
        p.first_day_of_week = first;
    if (const hvalue style = given("dayOfWeekFormat"); style.is_defined())
        p.weekday_length = length_of_name(to_wstring(c.context, style.get()));
    if (const hvalue style = given("monthFormat"); style.is_defined())
        p.month_length = length_of_name(to_wstring(c.context, style.get()));
    p.shows_weekdays = to_bool(c.context, given("showWeekDays").get());
    p.shows_month = to_bool(c.context, given("showMonth").get());
    p.shows_year = to_bool(c.context, given("showYear").get());
    p.day_class = day_function(c.context, given("dayClass"));
    p.day_content = day_function(c.context, given("dayContent"));
    return month_view_markup(p, f.locale);
}

constinit const auto date_time_format_members =
    members(tag("DateTimeFormat"), getter<bound_method<format>>("format"), method<month_view>("monthView", 3),
            method<month_names>("monthNames", 1), method<weekday_names>("weekdayNames", 1),
            method<time_order>("timeOrder", 0), method<date_order>("dateOrder", 0),
            method<time_separator>("timeSeparator", 0), method<date_separator>("dateSeparator", 0),
            method<time_pattern>("timeFormatPattern", 1), method<date_pattern>("dateFormatPattern", 1));

}  // namespace

constinit const script_class date_time_format_class{.name = "DateTimeFormat",
                                                    .published_on = "Intl",
                                                    .holds = holds<date_time_format>,
                                                    .constructor = made_by<make>,
                                                    .members = date_time_format_members};

}  // namespace qjs
