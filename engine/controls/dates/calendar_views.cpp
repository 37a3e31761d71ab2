/*
 * Moves a date through the four views of a calendar and writes the markup of the page that shows
 * it. Apart from single days, everything counts in months from year 0, so one division tells which
 * cell or page a date belongs to. take_step finds where a step leads, the two comparisons tell
 * whether dates share a page or a cell, and page_writer puts caption, table and footer into one
 * string in that order. What it writes follows from the fields of calendar_page alone.
 */
#include "controls/dates/calendar_views.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"

namespace html::behavior {

namespace {

// Both are indexed by calendar_mode, so they must keep the order of the enum. The 0 stands for a
// day, which is no number of months: number_of would divide by it, so days are handled before it
// is called with a cell.
constexpr int months_in_cell[] = {0, 1, 12, 120}, months_on_page[] = {1, 12, 120, 1200};

int row_length(calendar_mode mode) { return mode == calendar_mode::days ? 7 : 4; }

// Of the dates that share a page, or a cell.
int number_of(const date_parts& d, int months) { return (d.year * 12 + d.month - 1) / months; }

}  // namespace

// Days move by plus_days, all other cells by plus_months, which keeps the day within its month.
// Among years a row is 4 cells of 12 months, so one row leads 48 months on.
date_parts take_step(calendar_mode mode, date_parts from, calendar_step step, int count) {
    const int cell = months_in_cell[int(mode)], page = months_on_page[int(mode)];
    const bool is_days = mode == calendar_mode::days;
    switch (step) {
        case calendar_step::rows: count *= row_length(mode); [[fallthrough]];
        case calendar_step::cells: return is_days ? from.plus_days(count) : from.plus_months(count * cell);
        case calendar_step::pages: return from.plus_months(count * page);
        // At least a year: among days a page is one month, but a big page 12. In the other views
        // it is the same as a page.
        case calendar_step::big_pages: return from.plus_months(count * std::max(page, 12));
        case calendar_step::first:
        case calendar_step::last: break;
    }
    const bool is_last = step == calendar_step::last;
    if (is_days) {
        from.day = is_last ? tool::date_time::days_in_month(from.year, from.month) : 1;
        return from;
    }
    // Both count cells from year 0. For March 2026 among years, now is 2026 and first is 202 * 10
    // = 2020. The last cell is 2029, so the date goes 3 cells of 12 months on, to March 2029.
    const int now = number_of(from, cell), first = number_of(from, page) * (page / cell);
    return from.plus_months((first + (is_last ? page / cell - 1 : 0) - now) * cell);
}

bool are_on_one_page(calendar_mode mode, const date_parts& a, const date_parts& b) {
    return number_of(a, months_on_page[int(mode)]) == number_of(b, months_on_page[int(mode)]);
}

bool are_in_one_cell(calendar_mode mode, const date_parts& a, const date_parts& b) {
    // Must come first, as the length of a day's cell is 0 months.
    if (mode == calendar_mode::days) return a == b;
    return number_of(a, months_in_cell[int(mode)]) == number_of(b, months_in_cell[int(mode)]);
}

// ---- Markup

namespace {

constexpr auto full = tool::locale::length::full, medium = tool::locale::length::medium,
               brief = tool::locale::length::brief;

// Good for one page: write moves the string out at its end, and the page is only referred to, so
// it must outlive the writer.
class page_writer {
public:
    explicit page_writer(const calendar_page& p) : page_(p) {}

    tool::string write() {
        write_caption();
        out_ += "<table><tbody>";
        page_.mode == calendar_mode::days ? write_days() : write_others();
        out_ += "</tbody></table><footer><label>:</label><div class=calendar-today role=button>";
        // Midnight can be missing on a day when the clocks change; noon stays on the same date.
        const tool::date_time::fields today{
            .year = page_.today.year, .month = page_.today.month, .day = page_.today.day, .hour = 12};
        tool::date_time noon;
        noon.set(today);
        add(page_.language.format_date(noon.as_local(), medium));
        out_ += "</div></footer>";
        return std::move(out_);
    }

private:
    // Names come from the language and may hold characters that mean something in markup, so they
    // are escaped before they become UTF-8.
    void add(const tool::ustring& text) { out_ += tool::utf8::from_wchars(tool::xml_escape(text)).to_slice(); }
    void add_button(const char* class_name, const tool::ustring& text) {
        out_ += tool::format("<div class='calendar-button calendar-%s' role=button>", class_name).to_slice();
        add(text);
        out_ += "</div>";
    }
    static tool::ustring number(int n) { return tool::widen_ascii(std::to_string(n)); }

    void add_arrow(bool is_forth) {
        out_ += tool::format("<div class='calendar-%s calendar-arrow' role=button aria-label=%s></div>",
                             is_forth ? "next" : "prev", is_forth ? "Next" : "Previous")
                    .to_slice();
    }

    // The button on the left always points to the left.
    void write_caption() {
        const int year = page_.shown.year;
        out_ += "<caption>";
        add_arrow(page_.is_rtl);
        switch (page_.mode) {
            case calendar_mode::days:
                add_button("month", page_.language.month_name(page_.shown.month, full));
                add_button("year", number(year));
                break;
            case calendar_mode::months: add_button("year", number(year)); break;
            case calendar_mode::years: {
                // The caption names the first and the last of the twelve cells, not the decade:
                // 2026 gives 2020, and so "2019-2030".
                const int first = year / 10 * 10;
                add_button("decade", number(first - 1) + u"-" + number(first + 10));
                break;
            }
            case calendar_mode::century: {
                // Likewise with decades as cells: 2026 gives 2000, and so "1990-2100", where 2100
                // is the start of the last cell.
                const int first = year / 100 * 100;
                add_button("century", number(first - 10) + u"-" + number(first + 100));
                break;
            }
        }
        add_arrow(!page_.is_rtl);
        out_ += "</caption>";
    }

    void write_cell(const char* kind, const std::string& marks, const date_parts& d, const tool::ustring& text) {
        // The value can go without quotes because to_string writes nothing but digits and hyphens.
        out_ += tool::format("<td class='calendar-%s%s' value=", kind, marks.c_str()).to_slice();
        add(d.to_string());
        out_ += ">";
        add(text);
        out_ += "</td>";
    }

    // Arabic ones are whole words, and wider than the columns.
    bool has_short_day_names() const {
        // In UTF-16 units. A single longer name turns all seven columns to letters, so that they
        // look alike.
        constexpr int longest = 4;
        for (int i = 0; i < 7; ++i) {
            if (page_.language.day_name(i, brief).length() > longest) return false;
        }
        return true;
    }

    void write_days() {
        out_ += "<tr>";
        const bool has_names = has_short_day_names();
        for (int i = 0; i < 7; ++i) {
            const int day = (page_.first_day_of_week + i) % 7;
            out_ += "<th class=calendar-weekday>";
            add(has_names ? page_.language.day_name(day, brief) : page_.language.day_letter(day));
            out_ += "</th>";
        }
        out_ += "</tr>";
        date_parts at{page_.shown.year, page_.shown.month, 1};
        // Back to the first column. 1 March 2026 is a Sunday, day 6; in weeks from Monday that is
        // (6 - 0 + 7) % 7 = 6 days back, to 23 February. Adding 7 keeps the remainder from being
        // negative.
        at = at.plus_days(-((day_of_week(at) - page_.first_day_of_week + 7) % 7));
        // Up to 6 days before the first and 31 of the month make 37, more than five rows hold.
        // Having six in every month keeps the number of rows from changing as pages turn.
        constexpr int rows = 6;
        for (int row = 0; row < rows; ++row) {
            out_ += "<tr>";
            for (int i = 0; i < 7; ++i, at = at.plus_days(1)) {
                std::string marks;
                if (day_of_week(at) >= 5) marks += " calendar-off";
                if (at == page_.today) marks += " calendar-today";
                if (at < page_.today) marks += " calendar-past";
                if (at.month != page_.shown.month) marks += " calendar-other-month";
                write_cell("day", marks, at, number(at.day));
            }
            out_ += "</tr>";
        }
    }

    // Three rows of four. Decades and years stand between their neighbours.
    void write_others() {
        constexpr const char *kinds[] = {"", "month", "year", "decade"}, *others[] = {"", "", "year", "decade"};
        const int mode = int(page_.mode), cell = months_in_cell[mode];
        // The first month of the page. Among years 2026 gives 202 * 120 = 24240; one cell of 12
        // before it, the table begins with 2019 and ends with 2030. A year fills its twelve cells
        // with its own months, so nothing comes before it.
        const int first = number_of(page_.shown, months_on_page[mode]) * months_on_page[mode],
                  before = page_.mode == calendar_mode::months ? 0 : cell;
        for (int i = 0; i < 12; ++i) {
            if (i % 4 == 0) out_ += i ? "</tr><tr>" : "<tr>";
            const int month = first - before + i * cell;
            const date_parts at{month / 12, month % 12 + 1, 1};
            std::string marks;
            if (are_in_one_cell(page_.mode, at, page_.today)) marks += " calendar-today";
            if (!are_on_one_page(page_.mode, at, page_.shown)) marks += std::string(" calendar-other-") + others[mode];
            write_cell(kinds[mode], marks, at, name_cell(at));
        }
        out_ += "</tr>";
    }

    tool::ustring name_cell(const date_parts& at) const {
        if (page_.mode == calendar_mode::months) return page_.language.month_name(at.month, medium);
        if (page_.mode == calendar_mode::years) return number(at.year);
        return number(at.year) + u"-\u200B" + number(at.year + 9);  // on two lines
    }

    static int day_of_week(const date_parts& d) {
        tool::date_time t;
        t.set({.year = d.year, .month = d.month, .day = d.day});
        return t.split().day_of_week;
    }

    const calendar_page& page_;
    tool::string out_;
};

}  // namespace

tool::string calendar_page::write() const { return page_writer(*this).write(); }

}  // namespace html::behavior
