// Buttons and fields: their sizes, and what their pages have them show.
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

TEST(Fields, AreSizedByWhatTheyHold) {
    const std::string plain = "<style>* { margin:0; padding:0; border:0; font-size:16px }</style>";
    const struct {
        const char *markup, *expected;
    } cases[] = {
        {"<textarea class=b></textarea>", "0,0 300x150"},
        {"<textarea class=b cols=40 rows=3></textarea>", "0,0 480x64"},
        {"<textarea class=b style='box-sizing:border-box;padding:10px'></textarea>", "0,0 320x170"},
        {"<textarea class=b rows=99999999999 cols=99999999></textarea>", "0,0 120000x213333"},
        {"<textarea class=b rows=9999 cols=1 style='line-height: 900000px'></textarea>", "0,0 12x268435456"},
        {"<input class=b size=0 style='line-height:40px'>", "0,0 150x40"},
        {"<u class=b style='display:inline-block;width:9px;line-height:40px'>a</u><input class=b size=0 "
         "style='line-height:40px'>",
         "0,0 9x40 / 9,0 150x40"},
        {"<input class=b type=hidden style='display:inline'>", "0,0 0x0"},
    };
    for (const auto& c : cases) EXPECT_EQ(tests::laid_out_page(plain + c.markup).boxes(u".b"), c.expected) << c.markup;
}

TEST(Fields, ShowTheirValues) {
    const struct {
        const char* markup;
        const char16_t* text;
    } cases[] = {
        {"<input value=Ada>", u"Ada"},
        {"<input type=submit value=Go>", u"Go"},
    };
    for (const auto& c : cases) {
        tests::laid_out_page page(c.markup);
        EXPECT_EQ(page.find(u"input")->get_text_content(), c.text) << c.markup;
    }
    tests::laid_out_page page("<input value=a>");
    page.find(u"input")->set_attribute(html::attr::value, u"b", page.view.get());
    EXPECT_EQ(page.find(u"input")->get_text_content(), u"b");
}

}  // namespace
