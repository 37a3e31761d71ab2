#include "script/intl/month_view.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"

namespace html {

namespace {

constexpr int days_in_week = 7, most_weeks = 6, saturday = 5;

tool::string escaped(const tool::ustring& text) { return tool::utf8::from_wchars(tool::xml_escape(text)); }

tool::date_time day_in(int year, int month, int day) {
    tool::date_time when;
    when.set({.year = year, .month = month, .day = day});
    return when;
}

tool::string caption(const month_view_params& p, const tool::locale& locale) {
    if (!p.shows_month) return {};
    const tool::string year = p.shows_year ? tool::format(" <span.year>%d</span>", p.year) : tool::string();
    return "<caption><span.month>" + escaped(locale.month_name(p.month, p.month_length)) + "</span>" + year +
           "</caption>";
}

tool::string weekdays(const month_view_params& p, const tool::locale& locale, int first_day) {
    if (!p.shows_weekdays) return {};
    tool::string row = "<tr.weekdays>";
    for (int i = 0; i < days_in_week; ++i)
        row += "<th.weekday>" + escaped(locale.day_name((first_day + i) % days_in_week, p.weekday_length)) + "</th>";
    return row + "</tr>";
}

tool::string day_cell(const month_view_params& p, const tool::date_time& day) {
    const tool::date_time::fields f = day.split();
    tool::string classes = ".day";
    if (f.day_of_week >= saturday) classes += ".off";
    if (p.today && day == *p.today)
        classes += ".today";
    else if (p.today && day.ticks() < p.today->ticks())
        classes += ".past";
    if (f.month != p.month || f.year != p.year) classes += ".other-month";
    if (p.day_class) {
        const tool::string more = p.day_class(f.day, f.month, f.year);
        if (!more.is_empty()) classes += (more[0] == '.' ? "" : ".") + more;
    }
    return "<td" + classes + tool::format(" date=\"%04u-%02u-%02u\" >", f.year, f.month, f.day) +
           (p.day_content ? p.day_content(f.day, f.month, f.year) : tool::format("%d", f.day)) + "</td>";
}

}  // namespace

tool::string month_view_markup(const month_view_params& wanted, const tool::locale& locale) {
    month_view_params p = wanted;
    p.month = std::clamp(p.month, 1, 12);
    const int first_day = p.first_day_of_week.value_or(locale.first_day_of_week()) % days_in_week;
    tool::string out = tool::format("<div.month-view.n%d>", p.month) + caption(p, locale) + "<table><thead>" +
                       weekdays(p, locale, first_day) + "</thead><tbody>";

    const tool::date_time first = day_in(p.year, p.month, 1);
    const int days_before = (first.split().day_of_week - first_day + days_in_week) % days_in_week;
    tool::date_time day(first.ticks() - days_before * tool::date_time::ticks_per_day);
    for (int week = 0; week < most_weeks; ++week) {
        out += "<tr>";
        for (int i = 0; i < days_in_week; ++i) {
            out += day_cell(p, day);
            day = tool::date_time(day.ticks() + tool::date_time::ticks_per_day);
        }
        out += "</tr>";
        if (day.split().month != p.month) break;
    }
    return out + "</tbody></table></div>";
}

}  // namespace html
