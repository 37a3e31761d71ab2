// Calendars, date and time fields, as their users and scripts find them.
#include "controls/dates/date_parts.h"
#include "dom/document.h"
#include "foundation/date_time.h"
#include "style/computed_style.h"
#include "tests/controls/list_page.h"
#include "view/popups/popups.h"

#include <gtest/gtest.h>

namespace {

// Drives calendars, date fields and time fields with keys, mouse and scripts, and checks the
// value, the text shown and the notices that the page hears. The class turns each of these into
// plain text, so that the tables of cases below can hold them as strings. A test usually builds a
// page from markup, gives a control the focus, sends input and then compares. Reading the notices
// empties them, so the order of those checks matters: each one covers just the input since the
// last.
class date_page : public tests::list_page {
public:
    using list_page::list_page;
    // "2024-05-17" of a date value; "" when it is undefined.
    std::string date(const char16_t* selector) {
        tool::value v;
        find(selector)->get_value(view.get(), v);
        // The value is read by the clock of the control itself, so the test sees the date as the
        // control understands it.
        const auto d = html::behavior::control_clock(*find(selector)).read_date(v);
        return d ? tool::utf8::from_wchars(d->to_string()).c_str() : "";
    }
    // The text of the control's first child, with nothing put between its pieces: a calendar's
    // month and year come out as "May2024".
    std::string caption(const char16_t* selector) {
        const html::element* part = find(selector)->first_element();
        return tool::utf8::from_wchars(part->get_text_content()).c_str();
    }
    std::string current() {
        const html::element* cell = find(u"td:current");
        return cell ? tool::utf8::from_wchars(cell->get_attribute(html::attr::value)).c_str() : "";
    }
};

// A step by month or year keeps the day where it can and else takes the month's last: January 31
// becomes February 29, and a year after February 29 comes February 28. End then finds itself on
// the last day already and tells nothing, hence a single change in that row. The months stand four
// to a row, so Down leads from May to September.
TEST(Calendars, FollowTheKeys) {
    const struct {
        const char *value, *keys, *date, *changes;
    } rows[] = {
        {"2024-01-31", "PageDown", "2024-02-29", "change1"},
        {"2024-01-31", "Right", "2024-02-01", "change1"},
        {"2024-05-17", "Up Home", "2024-05-01", "change1 change1"},
        {"2024-02-29", "Shift+PageDown End", "2025-02-28", "change1"},
        {"2024-05-17 months", "Down Enter", "2024-09-17", "change1"},
        {"2024-05-17 years", "Home End Enter Enter", "2029-05-17", "change1 change1"},
        {"2024-05-17 century", "Left", "2014-05-17", "change1"},
    };
    for (const auto& row : rows) {
        std::istringstream parts(row.value);
        std::string value, mode;
        // Without a second word mode stays empty, and the calendar gets mode=''.
        parts >> value >> mode;
        date_page page(
            ("<widget id=c type=calendar lang=en-US value=" + value + " mode='" + mode + "'></widget>").c_str());
        page.view->set_focus(page.find(u"#c"));
        page.press(row.keys);
        EXPECT_EQ(page.date(u"#c"), row.date) << row.keys;
        EXPECT_EQ(page.notices_heard(), row.changes) << row.keys;
    }
}

// The first row types February 31, the second stops after day and month. Either has to be told
// once, and coming back and leaving again without typing must not tell it a second time.
TEST(DateFields, TellWhatIsNoDateWhenPeopleLeave) {
    date_page page("<input type=date id=d lang=de><input id=next>");
    for (const char* typed : {"3 1 0 2 1 9 9 9", "1 2 0 3"}) {
        // Empties the field for the second round, which would otherwise begin with the digits of
        // the first.
        page.find(u"#d")->set_value(page.view.get(), {});
        page.view->set_focus(page.find(u"#d"));
        page.press(typed);
        page.view->set_focus(page.find(u"#next"));
        page.view->set_focus(page.find(u"#d"));
        page.view->set_focus(page.find(u"#next"));
        EXPECT_EQ(page.notices_heard(), "change1") << typed;
    }
}

TEST(Calendars, FollowTheMouse) {
    date_page page("<widget id=c type=calendar lang=en-US value=2024-05-17></widget>");
    EXPECT_EQ(page.current(), "2024-05-17");
    EXPECT_EQ(page.caption(u"#c"), "May2024");
    // From the year in the heading the way leads down again through a year and a month. Their
    // cells carry the first day of what they stand for, and choosing them tells nothing; only the
    // day does.
    page.click(u"#c .calendar-year");
    page.click(u"td[value='2030-01-01']");
    page.click(u"td[value='2030-03-01']");
    EXPECT_EQ(page.notices_heard(), "");
    page.click(u"td[value='2030-03-05']");
    EXPECT_EQ(page.notices_heard(), "change0");
    EXPECT_EQ(page.date(u"#c"), "2030-03-05");
    // A drag over the days, which ends outside.
    page.mouse(tests::mouse_code::down, page.middle(u"td[value='2030-03-06']"), 1);
    // The day under the mouse changes during the drag, but the page hears of it only at the
    // release.
    page.mouse(tests::mouse_code::move, page.middle(u"td[value='2030-03-07']"), 1);
    EXPECT_EQ(page.notices_heard(), "");
    // The release is outside the days, so the last day that was passed, March 7, is the one that
    // counts.
    page.mouse(tests::mouse_code::up, {399, 299}, 1);
    EXPECT_EQ(page.notices_heard(), "change0");
    EXPECT_EQ(page.date(u"#c"), "2030-03-07");
    // With a calendar that stands on the page, turning to the next month moves the value too, from
    // March 7 to April 7.
    page.click(u"#c .calendar-next");
    EXPECT_EQ(page.date(u"#c"), "2030-04-07");

    // Weeks begin as the language has it, and the arrow keys follow the direction of writing.
    date_page egyptian("<widget id=c type=calendar lang=ar-EG dir=rtl value=2024-05-17></widget>");
    // May 1, 2024 is a Wednesday and weeks begin on Saturday here, so the first cell shown is
    // April 27.
    EXPECT_EQ(egyptian.find(u"td")->get_attribute(html::attr::value), u"2024-04-27");
    egyptian.view->set_focus(egyptian.find(u"#c"));
    // Written from right to left, the next day is on the left.
    egyptian.press("Left");
    EXPECT_EQ(egyptian.current(), "2024-05-18");
}

// Digits fill the groups in the order of the language, so the same day is typed as 12 05 or 05 12.
// Up on the month goes on into the next year, from December 31 to January 31, while Up on the day
// stays within its month, from 31 to 1. A given value that is no date, like February 30, leaves
// the groups blank. A typed one, like April 31, stays to be seen, but gives no date.
TEST(DateFields, AreTypedAndSteppedGroupByGroup) {
    const struct {
        const char *attributes, *keys, *caption, *date, *changes;
    } rows[] = {
        {"lang=en-US", "1 2 0 5 2 0 2 4", "12/05/2024", "2024-12-05", "change1"},
        {"lang=de-DE", "0 5 1 2 2 0 2 4", "05.12.2024", "2024-12-05", "change1"},
        {"lang=en-US value=2024-01-31", "Up", "02/29/2024", "2024-02-29", "change1"},
        {"lang=en-US value=2024-12-31", "Up", "01/31/2025", "2025-01-31", "change1"},
        {"lang=en-US value=2024-01-31", "Right Up", "01/01/2024", "2024-01-01", "change1"},
        {"lang=de-DE value=2024-02-30", "", "  .  .    ", "", ""},
        {"lang=de-DE value=2024-03-31", "Right 0 4", "31.04.2024", "", "change1"},
    };
    for (const auto& row : rows) {
        date_page page(
            ("<input id=d type=date " + std::string(row.attributes) + "><p id=next tabindex=0>x</p>").c_str());
        page.view->set_focus(page.find(u"#d"));
        page.press(row.keys);
        EXPECT_EQ(page.notices_heard(), row.changes) << row.attributes;
        EXPECT_EQ(page.caption(u"#d"), row.caption) << row.attributes;
        EXPECT_EQ(page.date(u"#d"), row.date) << row.attributes;
        // The row with February 30 has no keys, so it ends up empty and not invalid.
        const bool is_wrong = !*row.date && *row.keys;  // an empty one is neither wrong nor right
        EXPECT_EQ(page.find(u"#d")->has_state(html::element_state::invalid), is_wrong) << row.attributes;
        // Only the rows that type a whole date have more than ten characters of keys. After the
        // last digit the focus has moved on by itself, which the rest of the loop is about.
        if (std::string(row.keys).size() <= 10) continue;
        EXPECT_EQ(page.view->focus_element(), page.find(u"#next"));
        // The first Tab after that move is swallowed, so that it doesn't carry people one field
        // too far. The second one works as usual.
        page.press("Tab");
        EXPECT_EQ(page.view->focus_element(), page.find(u"#next")) << "whoever presses it by habit";
        page.press("Tab");
        EXPECT_NE(page.view->focus_element(), page.find(u"#next"));
    }
}

TEST(DateFields, ShowNoSignsBetweenNumbersThatAreMissing) {
    date_page page("<input id=d type=date lang=de-DE><input id=next>");
    // The signs are hidden by a colour without opacity, so it is the used alpha that tells whether
    // they are seen.
    auto is_seen = [&] { return page.find(u"#d caption")->used_style(*page.view).color.to_color().alpha() > 0; };
    EXPECT_FALSE(is_seen());
    page.view->set_focus(page.find(u"#d"));
    EXPECT_TRUE(is_seen());
    // Leaving the field with a date in it keeps the signs, unlike the empty field at the start.
    page.write(u"1.2.80{Tab}");
    EXPECT_TRUE(is_seen());
}

// The click lands on the month, though a German date begins with the day. What is typed decides:
// "30062026" can only begin with a day and is taken as a whole date, while "122025" is month and
// year and keeps the 28th. A lone "5" changes just the month.
TEST(DateFields, AreTypedWholeAlsoByWhoClicksIntoTheMiddle) {
    const struct {
        const char16_t* typed;
        const char* date;
    } rows[] = {
        {u"31.3.26", "2026-03-31"}, {u"30062026", "2026-06-30"}, {u"122025", "2025-12-28"}, {u"5", "2024-05-28"}};
    for (const auto& row : rows) {
        date_page page("<input id=d type=date lang=de-DE value=2024-02-28><input id=next>");
        // The place of the month is measured next, which needs a finished layout.
        page.view->update();
        const gool::rect month = page.find(u"#d .date-month")->get_border_box(*page.view, html::origin::view);
        page.click_at({month.left + 3, month.top + 3});
        page.write(row.typed);
        EXPECT_EQ(page.date(u"#d"), row.date);
        EXPECT_EQ(page.view->focus_element(), page.find(u"#d"));
    }
}

// Who saves a field that is left finds in it what was typed. Its parts and its calendar are no other place.
TEST(DateFields, TellTheValueBeforeTheFocusGoes) {
    date_page page("<input id=d type=date lang=de-DE value=2024-05-10><input id=next>");
    std::string heard;
    // Writes down the value as a listener finds it at that very moment. Returning false lets the
    // event go on.
    page.listen(u"focusin focusout focus blur input", u"#d").answer = [&](html::event& e) {
        heard += tool::utf8::from_wchars(e.name()).c_str() + (" " + page.date(u"#d")) + ", ";
        return false;
    };
    // Going from part to part, and opening and closing the calendar, stays within the field: there
    // is one focusin and one focus, and no blur between.
    page.click(u"#d .date-month");
    page.click(u"#d .date-day");
    page.press("Enter Escape");
    EXPECT_EQ(heard, "focusin 2024-05-10, focus 2024-05-10, ");
    heard.clear();
    page.write(u"1.2.80{Tab}");
    // The points end the day and the month, each with an input of its own. The year 80 becomes
    // 1980 when Tab is pressed, and that input comes before focusout, so whoever saves on leaving
    // gets the final date.
    EXPECT_EQ(heard, "input 2024-05-01, input 2024-02-01, input 1980-02-01, focusout 1980-02-01, blur 1980-02-01, ");
    heard.clear();
    page.click(u"#d .date-day");
    page.write(u"3{Ctrl+KeyS}");
    // The click has brought the focus back, so the text is cut to begin at the input. A single 3
    // could still become 30 or 31; the shortcut settles it as the 3rd.
    EXPECT_EQ(heard.substr(heard.find("input")), "input 1980-02-03, ") << "it is saved with what was typed so far";
}

// A script has emptied the field while nobody saw it.
TEST(DateFields, TakeValuesWithoutTheirParts) {
    for (const std::string type : {"date", "time"}) {
        date_page page(("<input type=" + type + " style='display:none'>").c_str());
        // The handle keeps the field while its content is taken away.
        const tool::handle<html::element> field = page.find(u"input");
        // This takes out the parts in which the groups are shown, so the value that follows has to
        // find its place without them.
        field->clear(page.view.get());
        page.view->update();
        field->set_value(page.view.get(), type == "date" ? u"2024-05-17" : u"11:30");
        EXPECT_NE(page.value(u"input"), "") << type;
    }
}

TEST(DateFields, DropACalendarDown) {
    date_page page("<input id=d type=date lang=en-US value=2024-05-10>");
    page.view->set_focus(page.find(u"#d"));
    // PageDown leads to June 10, Right to June 11, and Enter takes it and closes the calendar.
    page.press("Enter PageDown Right Enter");
    EXPECT_EQ(page.date(u"#d"), "2024-06-11");
    EXPECT_TRUE(page.view->popups().shown().is_empty());
    EXPECT_EQ(page.view->focus_element(), page.find(u"#d"));
    EXPECT_EQ(page.notices_heard(), "change1") << "once they have found their day";
    page.press("Enter");
    EXPECT_TRUE(page.view->popups().shown().is_empty()) << "the page may have a button for it";
    // Escape gives up the steps made in the calendar: the field keeps its date and the page hears
    // nothing.
    page.press("Enter PageDown Right Escape");
    EXPECT_EQ(page.date(u"#d"), "2024-06-11");
    EXPECT_EQ(page.notices_heard(), "");
    page.click(u"#d > button");
    page.view->update();
    page.click(u"#d .calendar-next");
    EXPECT_EQ(page.date(u"#d"), "2024-06-11") << "who turns the pages has chosen nothing";
    // Back to June, where the cell for the 17th is.
    page.click(u"#d .calendar-prev");
    page.click(u"td[value='2024-06-17']");
    // Press and click come from the button of the field, the change from the chosen day. Turning
    // the pages has added nothing.
    EXPECT_EQ(page.notices_heard(), "press0 click0 change0");
    EXPECT_EQ(page.date(u"#d"), "2024-06-17");
    EXPECT_TRUE(page.view->popups().shown().is_empty());
}

TEST(DateFields, HaveAnotherCalendarWhenAPageHasTakenTheirs) {
    date_page page("<input id=d type=date lang=en-US value=2024-05-10>");
    page.view->set_focus(page.find(u"#d"));
    page.press("Enter");
    // Takes the calendar out of the page while it is dropped down.
    page.find(u"#d widget")->remove(true, page.view.get());
    // With no calendar to move in, the keys must neither change the date nor leave a popup behind.
    page.press("Down Enter");
    EXPECT_EQ(page.date(u"#d"), "2024-05-10");
    EXPECT_TRUE(page.view->popups().shown().is_empty());
    // Opening it again gives a new calendar, in which Down goes a week on, from May 10 to May 17.
    page.press("Escape Enter Down Enter");
    EXPECT_EQ(page.date(u"#d"), "2024-05-17");
}

TEST(DateFields, KeepWhatIsNoDateWhenTheirCalendarIsLeft) {
    const struct {
        const char16_t* typed;
        const char* caption;
    } rows[] = {{u"02312027", "02/31/2027"}, {u"02", "02/  /    "}};
    for (const auto& row : rows) {
        date_page page("<input id=d type=date lang=en-US value=2024-05-10>");
        page.find(u"#d")->set_value(page.view.get(), {});
        page.view->update();
        page.click(u"#d .date-month");
        page.write(row.typed);
        // Drops what the typing has told, so that the loop hears only of the calendar.
        page.notices_heard();
        // The calendar has to begin somewhere although the field holds no date. Looking around in
        // it and leaving must not replace the digits that were typed.
        for (const char* keys : {"Enter Escape", "Enter PageDown Right Escape"}) {
            page.press(keys);
            EXPECT_EQ(page.caption(u"#d"), row.caption) << keys;
            EXPECT_EQ(page.notices_heard(), "") << keys;
        }
    }
}

// Unlike the days of a date field, a step here carries into the larger groups: a minute after
// 11:59 AM is 12:00 PM, and a second after 23:59:59 is 0:00:00. Hours of one digit are led by a
// space. Seconds show when the value or step=1 asks for them.
TEST(TimeFields, CarryOnAndWriteAsTheirLanguage) {
    const struct {
        const char *attributes, *keys, *caption;
    } rows[] = {
        {"lang=en-US no-seconds value=0:30", "", "12:30 AM"},
        {"lang=en-US no-seconds value=11:59", "Right Up", "12:00 PM"},
        {"lang=de-DE value=23:59:59", "Right Right Up", " 0:00:00"},
        {"lang=de-DE value=7:05", "Down", " 6:05"},
        {"lang=de-DE value=7:05 step=1", "Down", " 6:05:00"},
        {"lang=en-US no-seconds default-group=minute value=7:05", "Up", " 7:06 AM"},
    };
    for (const auto& row : rows) {
        date_page page(("<input id=t type=time " + std::string(row.attributes) + ">").c_str());
        // The focus comes as if by Tab. The first group has it then, unless default-group names
        // another: with minute, Up makes 7:06 of 7:05.
        page.view->set_focus(page.find(u"#t"), html::focus_cause::next_key);
        page.press(row.keys);
        EXPECT_EQ(page.caption(u"#t"), row.caption) << row.attributes;
    }
    date_page page("<input id=t type=time lang=de-DE no-seconds value=7:05>");
    page.click(u".plus");
    // The step is told before the press and the click of the button that made it.
    EXPECT_EQ(page.notices_heard(), "change1 press0 click0");
    EXPECT_EQ(page.caption(u"#t"), " 8:05");
    // A text that is no time empties the field instead of leaving 8:05 in it.
    page.find(u"#t")->set_value(page.view.get(), tool::value(u"x"));
    // Starts as false, so that a true one can only come from the behavior.
    bool is_empty = false;
    page.find(u"#t")->find_behavior("time")->is_empty(*page.find(u"#t"), is_empty);
    EXPECT_TRUE(is_empty);
}

}  // namespace
