// Outputs: values as people write them.
#include "layout/used_sizes.h"
#include "tests/controls/control_page.h"

#include <gtest/gtest.h>

namespace {

using tests::control_page;

TEST(Outputs, ShowValuesAsTheirTypeSays) {
    const struct {
        const char *attributes, *content;
        const char16_t* shown;
        const char* marks;  // i: invalid, n: negative
    } cases[] = {
        {"", "12", u"12", ""},
        {"type=integer", "-5", u"-5", "n"},
        {"type=integer", "2.6", u"3", ""},
        {"type=integer novalue=none", "abc", u"none", "i"},
        {"type=number lang=de-DE", "1234.5", u"1.234,50", ""},
        {"type=number placeholder='?'", "abc", u"?", "i"},
        {"type=currency lang=en-US", "-7", u"-$7.00", "n"},
        {"type=date lang=en-US format=short timezone=utc", "2026-12-23T23:30:00Z", u"12/23/2026", ""},
        {"type=date lang=en-US format=short timezone=+2:00", "2026-12-23T23:30:00Z", u"12/24/2026", ""},
        {"type=time lang=de-DE format=short timezone=utc", "2026-12-23T23:30:00Z", u"23:30", ""},
        {"type=date", "12", u"", "i"},
    };
    for (const auto& c : cases) {
        control_page page((std::string("<output ") + c.attributes + ">" + c.content + "</output>").c_str());
        html::element* e = page.find(u"output");
        EXPECT_EQ(e->get_text_content(), c.shown) << c.attributes;
        EXPECT_EQ(html::layout::get_horizontal_outer_extras(*page.view, *e), 0)
            << c.attributes << ": no field, but text";
        std::string marks = e->has_state(html::element_state::invalid) ? "i" : "";
        if (e->has_attribute(html::attr::id_of_name("negative"))) marks += 'n';
        EXPECT_EQ(marks, c.marks) << c.attributes;
        tool::value kept;
        EXPECT_TRUE(e->get_value(page.view.get(), kept));
        EXPECT_EQ(kept.to_string_utf8(), c.content) << c.attributes;
    }
    control_page page("<output type=integer novalue=none>abc</output>");
    html::element* e = page.find(u"output");
    e->set_value(page.view.get(), 7);
    EXPECT_EQ(e->get_text_content(), u"7");
    EXPECT_FALSE(e->has_state(html::element_state::invalid));
}

}  // namespace
