// What people type, as they write it in their language, and what the record has then.
#include "controls/dates/date_parts.h"
#include "dom/document.h"
#include "foundation/json_writer.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/system_services.h"
#include "tests/controls/control_page.h"

#include <gtest/gtest.h>

namespace {

// Dates and times as a clock shows them here.
std::string in_record(tests::control_page& page) {
    tool::value all;
    page.find(u"form")->get_value(page.view.get(), all);
    const tool::value typed = all.get_item("f");
    if (!typed.is(tool::value::kind::date))
        return tool::utf8::from_wchars(tool::xjson::to_string(typed, tool::xjson::dialect::strict)).c_str();
    const tool::date_time shown = tool::date_time(typed).to_local();
    return tool::utf8::from_wchars(shown.to_string(typed.units() & ~uint32_t(tool::date_time::has_zone))).c_str();
}

TEST(TypedValues, AreWhatTheRecordHas) {
    const struct {
        const char *language, *field;
        const char16_t* typed;
        const char* record;
    } rows[] = {
        {"en-US", "date", u"1/2/1980", "1980-01-02"},
        {"en-US", "date", u"12/24/26", "2026-12-24"},
        {"en-US", "date", u"12242026", "2026-12-24"},
        {"en-GB", "date", u"24/12/2026", "2026-12-24"},
        {"de-DE", "date", u"1.2.1980", "1980-02-01"},
        {"de-DE", "date", u"3.11.2026", "2026-11-03"},
        {"de-DE", "date", u"24. 12. 2026", "2026-12-24"},
        {"de-DE", "date", u"1.2.80", "1980-02-01"},
        {"de-DE", "date", u"31.4.2026", "\"31.04.2026\""},
        {"de-DE", "date", u"1.2.198", "\"01.02. 198\""},
        {"fr-FR", "date", u"14-7-1989", "1989-07-14"},
        {"ar-EG", "date", u"٢٤/١٢/٢٠٢٦", "2026-12-24"},
        {"ja-JP", "date", u"2026/12/24", "2026-12-24"},
        {"ja-JP", "date", u"2026年1月5日", "2026-01-05"},
        {"ja-JP", "date", u"２０２６／１２／２４", "2026-12-24"},
        {"en-US", "time", u"9:05", "09:05"},
        {"en-US", "time", u"2:30 PM", "14:30"},
        {"en-US", "time", u"12:05a", "00:05"},
        {"en-US", "time", u"14:30", "14:30"},
        {"de-DE", "time", u"9:05", "09:05"},
        {"de-DE", "time", u"0815", "08:15"},
        {"de-DE", "time", u"14.05", "14:05"},
        {"de-DE", "time", u"24:00", "\"24:00\""},
        {"de-DE", "time", u"8:", "\"8:\""},
        {"de-DE", "time' step='1", u"8:15:30", "08:15:30"},
        {"fr-FR", "time", u"1h05", "01:05"},
        {"ar-EG", "time", u"٩:٠٥ م", "21:05"},
        {"ja-JP", "time", u"１４：３０", "14:30"},
        {"en-US", "number", u"1,234.50", "1234.5"},
        {"en-US", "number", u"72,5", "72.5"},
        {"en-US", "number", u"-0.1", "-0.1"},
        {"en-US", "number", u"1-2", "\"1-2\""},
        {"en-US", "integer", u"9783161484100", "9783161484100.0"},
        {"en-US", "integer", u"12345678901234567890", "\"12345678901234567890\""},
        {"en-US", "integer", u"1,5", "\"1,5\""},
        {"en-US", "integer", u"1.5", "\"1.5\""},
        {"en-US", "integer", u"1,234", "1234"},
        {"de-DE", "integer", u"1.234", "1234"},
        {"de-DE", "integer' min='1' max='9999", u"12345", "12345"},
        {"ar-EG", "integer", u"١٫٥", "\"1.5\""},
        {"de-DE", "number", u"72,5", "72.5"},
        {"de-DE", "number", u"72.5", "72.5"},
        {"de-DE", "number", u"1.234", "1234"},
        {"de-DE", "number", u"1.234,50", "1234.5"},
        {"fr-FR", "number", u"1234,56", "1234.56"},
        {"ar-EG", "number", u"٧٢٫٥", "72.5"},
        {"ar-EG", "number", u"٧٢،٥", "72.5"},
        {"ja-JP", "number", u"１２３４．５", "1234.5"},
    };
    for (const auto& row : rows) {
        const std::string markup =
            std::string("<form lang=") + row.language + "><input name=f type='" + row.field + "'><input id=next>";
        tests::control_page page(markup.c_str());
        page.view->set_focus(page.find(u"[name=f]"), html::focus_cause::next_key);
        page.write(row.typed);
        page.view->set_focus(page.find(u"#next"));
        const std::string typed = std::string(row.language) + " " + tool::utf8::from_wchars(row.typed).c_str();
        EXPECT_EQ(in_record(page), row.record) << typed;
        EXPECT_TRUE(page.find(u"#next")->is_empty()) << typed;
    }
}

TEST(TypedValues, ShowToWhoLeavesHowTheyWereRead) {
    const struct {
        const char *field, *shown;
        const char16_t* typed;
    } rows[] = {
        {"type=number step=0.01", "3.50", u"3.5"},
        {"type=number step=0.01", "3.50", u"3,5"},
        {"type=number step=0.01", "-2.125", u"-2.125"},
        {"type=number step=0.01", "1-2", u"1-2"},
        {"type=number", "3.50", u"3.50"},
    };
    for (const auto& row : rows) {
        tests::control_page page((std::string("<body lang=en><input id=f ") + row.field + "><input id=next>").c_str());
        page.view->set_focus(page.find(u"#f"));
        page.write(row.typed);
        page.view->set_focus(page.find(u"#next"));
        EXPECT_STREQ(tool::utf8::from_wchars(page.find(u"#f caption")->get_text_content()).c_str(), row.shown);
    }
}

// What is pasted is taken whole, in whatever order it was written, or not at all; "undo" brings back what was there.
TEST(TypedValues, ArePastedWholeOrNotAtAll) {
    const struct {
        const char* field;
        const char16_t* pasted;
        const char *record, *before;
    } rows[] = {
        {"type=date value=2025-01-31", u"2026-12-24", "2026-12-24", "2025-01-31"},
        {"type=date value=2025-01-31", u"12/24/2026", "2026-12-24", "2025-01-31"},
        {"type=date value=2025-01-31", u"tomorrow", "2025-01-31", "2025-01-31"},
        {"type=time value=7:05", u"2:30 pm", "14:30", "07:05"},
        {"type=number value=7", u"1.234,50 €", "1234.5", "7"},
        {"type=number value=7", u"10x20", "7", "7"},
        {"type=integer value=7", u"72,5", "7", "7"},
        {"type=integer value=7", u"12.00", "12", "7"},
        {"type=integer value=7 min=1 max=1000", u"1.000", "1000", "7"},
    };
    platform::fixed_services quiet;
    platform::set_system(&quiet);
    for (const auto& row : rows) {
        tests::control_page page((std::string("<form lang=de-DE><input name=f ") + row.field + ">").c_str());
        page.view->set_focus(page.find(u"[name=f]"));
        html::clipboard::put_text(row.pasted);
        page.write(u"{Ctrl+KeyA}{Ctrl+KeyV}");
        EXPECT_EQ(in_record(page), row.record) << row.field;
        page.write(u"{Ctrl+KeyZ}{Ctrl+KeyZ}");
        EXPECT_EQ(in_record(page), row.before) << row.field;
    }
    platform::set_system(nullptr);
}

}  // namespace
