// Numbers, dates and the order of texts as scripts write them for people.
#include "tests/script/script_page.h"

#include "platform/system_services.h"

namespace {

// Checks how scripts write numbers and dates and how they order texts, against fixed strings. The
// first test replaces the system services while it runs, so that the time zone is known, and uses
// a German page: a language given by the script wins, and a missing or undefined one falls back to
// that of the page. The second has a month drawn as markup and counts what is in it.
TEST(ScriptIntl, SpeaksTheLanguageOfThePage) {
    platform::fixed_services fixed;  // in UTC
    // The system is given the address of a local object, so it has to be taken back before the
    // test returns.
    platform::set_system(&fixed);
    tests::script_page p("<html lang=de><body>");
    // Months count from zero, so 11 is December. New York is five hours behind UTC in winter and
    // four in summer: 14:00 becomes 9:00 and 10:00. Compare and format are handed to sort() and
    // map() without their object, so they must remember it, and format must ignore the index that
    // map() adds. The last row adds 1, as Swedish puts ä after z, and 0, as base sensitivity
    // ignores case and accents.
    p.expect({
        {"(1234.5).toLocaleString('en-US')", "1,234.50"},
        {"(1234.5).toLocaleString()", "1.234,50"},
        {"(1234.5).toLocaleString(undefined)", "1.234,50"},
        {"(5).toLocaleString(undefined, {style: 'currency', currency: 'EUR'})", "5,00\u00A0€"},
        {"new Intl.NumberFormat(undefined, {style: 'currency', currency: 'EUR'}).format(5)", "5,00\u00A0€"},
        {"(200605).toLocaleString('en-US', {maximumFractionDigits: 0})", "200,605"},
        {"new Intl.NumberFormat('en-US', {maximumFractionDigits: 3}).format(0.1234)", "0.123"},
        {"new Intl.NumberFormat(['en-US']).format(1234.5)", "1,234.50"},
        {"new Intl.NumberFormat('en-US').format('12.5')", "12.5"},
        {"new Intl.NumberFormat('en-US').format(NaN)", "NaN"},
        {"new Intl.NumberFormat('en-US').formatPattern()", "#,##0.00"},
        {"new Date(2024, 11, 5).toLocaleDateString('de-DE', {dateStyle: 'short'})", "05.12.2024"},
        {"new Date(NaN).toLocaleString()", "Invalid date"},
        {"new Intl.DateTimeFormat('en-US').format(new Date(2024, 11, 5))", "12/5/2024"},
        {"new Date('2026-12-29T14:00Z').toLocaleTimeString('en-US', {timeStyle: 'short', timeZone: "
         "'America/New_York'})",
         "9:00 AM"},
        {"new Date('2026-06-29T14:00Z').toLocaleTimeString('en-US', {timeStyle: 'short', timeZone: "
         "'America/New_York'})",
         "10:00 AM"},
        {"new Intl.DateTimeFormat('de', {timeStyle: 'short', timeZone: '+05:30'}).format(new "
         "Date('2026-06-29T14:00Z'))",
         "19:30"},
        {"new Date().toLocaleTimeString('en', {timeZone: 'America/Nowhere'})",
         "RangeError: Invalid time zone specified: America/Nowhere"},
        {"new Intl.DateTimeFormat('en-US').format(5)", "TypeError: Date expected"},
        {"new Intl.DateTimeFormat('en-US').weekdayNames('medium').slice(0, 2).join()", "Sun,Mon"},
        {"new Intl.DateTimeFormat('en-US').dateOrder()", "MDY"},
        {"Intl.Collator('en', {sensitivity: 'base'}).compare('a', 'á')", "0"},
        {"Intl.Collator('en').compare('a', 'á')", "-1"},
        {"['Zoe', 'Ärger', 'Anna'].sort(new Intl.Collator('de').compare).join()", "Anna,Ärger,Zoe"},
        {"[1.5, 2].map(new Intl.NumberFormat('de').format).join(' ')", "1,50 2,00"},
        {"[new Date(2024, 11, 5)].map(new Intl.DateTimeFormat('de').format).join()", "05.12.2024"},
        {"['z', 'B', 'ä', 'a', 'b', 'A'].sort((a, b) => a.localeCompare(b)).join('')", "aAäbBz"},
        {"'ä'.localeCompare('z', 'sv') + 'Ä'.localeCompare('a', undefined, {sensitivity: 'base'})", "1"},
    });
    platform::set_system(nullptr);
}

TEST(ScriptIntl, DrawsAMonth) {
    tests::script_page p;
    // Five rows of seven days make 35, less the 29 of February 2024 leaves 6 of other months, so
    // 296 is day 29 followed by that count. Likewise 42024-02-02 is 4 past days followed by the
    // date of today. The class carries the month as well, since a 29th of a neighbouring month
    // could be in view too.
    p.expect({
        {"const f = new Intl.DateTimeFormat('en-US'), m = f.monthView(2024, 1, {firstDayOfWeek: 0, showMonth: true, "
         "showYear: true, today: new Date(2024, 1, 2), dayClass: (d, m) => d == 29 ? 'leap' + m : ''}); "
         "document.body.innerHTML = m; document.querySelector('caption').textContent",
         "Feb 2024"},
        {"document.$$('tr').length", "5"},
        {"document.$$('.past').length + document.$('.today').getAttribute('date')", "42024-02-02"},
        {"document.$('.leap1').textContent + document.$$('.other-month').length", "296"},
    });
}

}  // namespace
