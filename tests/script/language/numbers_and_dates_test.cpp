// Numbers as texts, in whatever language the tests run, and dates by a clock that is changed twice a year.
#include "tests/script/script_page.h"

#include <ctime>

namespace {

// Each row holds a script and the text its result must have. A number is written with the fewest
// digits that read back as the same number, which is why 0.1 + 0.2 shows all 17. When JSON is
// read, 1e400 overflows to infinity, which is then written as null, and 1e-400 sinks to 0.
TEST(Numbers, BecomeTextsAndBack) {
    tests::script_page page;
    page.expect({
        {"[19.99 * 3, 0.1 + 0.2, 1 / 3, 5e-324, 1.7976931348623157e308, 1e21, -1e-7, 123456789012345680000].join(' ')",
         "59.97 0.30000000000000004 0.3333333333333333 5e-324 1.7976931348623157e+308 1e+21 -1e-7 "
         "123456789012345680000"},
        {"JSON.stringify(JSON.parse('{\"price\": 19.99, \"tax\": [-0.19, 1.5e3, 1e400, 1e-400]}'))",
         "{\"price\":19.99,\"tax\":[-0.19,1500,null,0]}"},
        {"[parseFloat('2.5px'), Number(' .5 '), Number('1,5'), 12345678901234567890123].join(' ')",
         "2.5 0.5 NaN 1.2345678901234568e+22"},
        // Halves go up, but 1.005 is a little less than it looks.
        {"[0.5, 2.5, 99.5, -2.5].map(n => n.toFixed()).join(' ')", "1 3 100 -3"},
        {"[1.005, 1.125, 9.995, 0.994999].map(n => n.toFixed(2)).join(' ')", "1.00 1.13 9.99 0.99"},
        {"[25, 9.5, 0.00015, 1.25e30].map(n => n.toPrecision(1)).join(' ')", "3e+1 1e+1 0.0001 1e+30"},
        {"[(1.25).toPrecision(2), (95).toExponential(0), (1e21).toFixed(2), (0).toFixed(2)].join(' ')",
         "1.3 1e+2 1e+21 0.00"},
        {"[(0.1).toString(36), (-255.75).toString(16), (1 / 3).toString(3), (1 - 2 ** -53).toString(2).length].join(' "
         "')",
         "0.3lllllllllm -ff.c 0.1 55"},
        {"[(2 ** 53).toString(36), (1e21).toString(7), (5e-324).toString(2).length, (-0).toString(2)].join(' ')",
         "2gosa7pa2gw 5135235413265003022600000 1076 0"},
    });
}

TEST(Dates, StandWhenClocksAreChanged) {
    const char* before = std::getenv("TZ");
    // The text is copied because setenv may overwrite what getenv points to. An unset TZ becomes
    // an empty text, by which the end of the test knows that it has to remove the variable.
    const std::string zone = before ? before : "";
    // POSIX writes -10 for ten hours ahead of UTC. Summer time begins on the first Sunday of
    // October at 2 and ends on the first of April at 3.
    setenv("TZ", "AEST-10AEDT,M10.1.0,M4.1.0/3", true);  // Sydney's
    tzset();
    tests::script_page page("<input type=date lang=en-US>");
    // Months count from 0, so 9 is October. The answer is in UTC, cut to month, day and minute:
    // midnight of 4 October, still at +10, is 14:00 on the 3rd.
    page.eval(
        "globalThis.at = (...parts) => new Date(...parts).toISOString().slice(5, 16);"
        "globalThis.field = document.querySelector('input')");
    page.expect({
        {"at(2026, 9, 4)", "10-03T14:00"},
        {"at(2026, 9, 4, 1, 59)", "10-03T15:59"},
        {"at(2026, 9, 4, 2, 30)", "10-03T16:30"},  // no clock shows it: half an hour after 2
        {"at(2026, 9, 4, 3)", "10-03T16:00"},
        {"at(2026, 3, 5, 2, 30)", "04-04T15:30"},  // the first of two
        {"at(2026, 3, 5, 3)", "04-04T17:00"},
        {"at('2026-10-04T09:00')", "10-03T22:00"},
        {"field.value = new Date(2026, 9, 4); field.innerText", "10/04/2026"},
        {"field.value = '2026-04-05'; field.value.getHours()", "0"},
    });
    zone.empty() ? unsetenv("TZ") : setenv("TZ", zone.c_str(), true);
    tzset();
}

}  // namespace
