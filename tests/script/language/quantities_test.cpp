// Lengths, angles and durations in scripts.
#include "tests/script/script_page.h"

namespace {

// A sum keeps the unit of its left side, so 1in - 48px is 0.5in, while the quotient of two lengths
// is a plain number: 96 / 48 = 2. A template shows the unit, but joining with + gives the bare
// number. Length.morph stops at the end, so a progress of 2 still gives 20px, and without a
// progress it gives the start.
TEST(Quantities, ComputeWithLengths) {
    // The two font sizes differ so that the morph with an element shows whose em counts: half of
    // 2em is 10 by the paragraph and would be 20 by the body.
    tests::script_page page("<body style='font-size: 20px; height: 100px'><p style='font-size: 10px'>");
    page.settle();
    page.expect({
        {"`${10px * 2} ${2 * 1fr}`", "20px 2*"},
        {"(10px / 4).toString()", "2.5px"},
        {"1in / 48px", "2"},
        {"96px == 1in && 1cm == 10mm && 1in > 95px && -1px < '1px' && 10px == 10", "true"},
        {"(2em + 0px).toString()", "2em"},
        {"(1in - '48px').toString()", "0.5in"},
        {"(1fr + 2fr).toString()", "3*"},
        {"'width: ' + 10px + ' ' + `${10px}`", "width: 10 10px"},
        {"let a = 1.5em; a++; (-a).toString()", "-2.5em"},
        {"10px == {}", "false"},
        {"10px == null", "false"},
        {"Length.pct(12.5).toString() + Length.pct(12.5).units", "12.5%%"},
        {"Length.morph('50%', '100px', 0.5).toString()", "25%"},
        {"Length.morph('10px', '20px', 2).toString()", "20px"},
        {"Length.morph('0px', '20px').toString()", "0px"},
        {"Length.morph('0px', '2em', 0.5, document.querySelector('p')).toString()", "10ppx"},
        {"Length.morph(1px, 2px, 0, 5)", "TypeError: Element expected"},
        {"new Length(5, '%%').toString() + new Length(5, '') + new Length(5, 'em').units", "5*5em"},
        {"10px / 0.00005", "RangeError: divisor is too small"},
        {"10px / 'a'", "#NAN"},
        {"10px + {}", "TypeError: Cannot coerce the value to length"},
    });
}

// The left unit stays here as well: 10deg + 1turn is 370deg, and 0.5turn - 90deg is 0.25turn. ++
// and -- step by one of the unit at hand, so 1turn goes to 0turn. Unit names must match in case,
// and texts such as '10deg' are converted when the other side is an angle.
TEST(Quantities, ComputeWithAngles) {
    tests::script_page page;
    page.expect({
        {"(45deg * 2).toString()", "90deg"},
        {"(2 * 45deg).toString()", "90deg"},
        {"(90deg / 2).toString()", "45deg"},
        {"90deg / 45deg", "2"},
        {"(10deg + 1turn).toString()", "370deg"},
        {"(0.5turn - 90deg).toString()", "0.25turn"},
        {"(90deg - '10deg').toString()", "80deg"},
        {"180deg == 0.5turn && 90deg != 1turn && 1deg < 1rad && 1rad >= '1deg'", "true"},
        {"let a = 10deg; a++; (-a).toString()", "-11deg"},
        {"let b = 1turn; b--; b.toString() + b.units", "0turnturn"},
        {"'angle: ' + 1rad", "angle: 1"},
        {"45deg == {}", "false"},
        {"45deg == null", "false"},
        {"new Angle(90, 'deg').quantity", "90"},
        {"new Angle(90, 'Deg')", "TypeError: unknown angle unit: Deg"},
        {"new Angle(90)", "TypeError: a number and the name of a unit expected"},
        {"Angle.deg(10) / 0.00000005", "RangeError: divisor is too small"},
        {"45deg + {}", "TypeError: Cannot coerce the value to angle"},
        {"45deg * Symbol()", "TypeError: number expected"},
    });
}

// 90061001 ms is a day, an hour, a minute, a second and 1 ms, and toString leaves out parts that
// are zero. Durations don't go below 0, so 3s * -1 is 0. A plain number compares as seconds, 60 ==
// 1m, but is refused in a sum. With a date the result is a date, which becomes invalid beyond the
// range that dates have.
TEST(Quantities, ComputeWithDurations) {
    tests::script_page page;
    page.expect({
        {"Duration.ms(90061001).toString()", "1d1h1m1s1ms"},
        {"10m.toString() + Duration.m(1.5).toString()", "10m1m30s"},
        {"(Duration.ms(500) / 2).toString()", "250ms"},
        {"(2 * 10s).toString()", "20s"},
        {"(3s * -1).quantity", "0"},
        {"1h / 1m", "60"},
        {"(1s + 500ms).quantity", "1500"},
        {"(2s - 500ms).toString()", "1s500ms"},
        {"('2s' - 500ms).toString()", "1s500ms"},
        {"(new Date(0) + 1s).getTime() + (1s + new Date(0)).getTime()", "2000"},
        {"(new Date(1000) - 1s).getTime()", "0"},
        {"String(new Date(NaN) + 1s)", "Invalid Date"},
        {"String(new Date(0) + 100000000000d)", "Invalid Date"},
        {"1s == 1000ms && 60 == 1m && 1s < 1m && '2h' > 1h", "true"},
        {"1s == new Date(1000)", "false"},
        {"'takes ' + 2s", "takes 2000"},
        {"'long' - 2s", "TypeError: either Date or Duration expected as second argument"},
        {"2h.quantity + 2h.units", "2h"},
        {"1s + 5", "TypeError: either Date or Duration expected as second argument"},
        {"1s / 0.00001", "RangeError: divisor is too small"},
        {"new Duration(1, 'sec')", "TypeError: unknown duration unit: sec"},
        {"1s < {}", "TypeError: Cannot coerce the value to duration"},
    });
}

}  // namespace
