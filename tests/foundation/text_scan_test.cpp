// Values and tokens out of texts.
#include "foundation/text_scan.h"

#include "foundation/guid.h"
#include "foundation/source_tokenizer.h"
#include "foundation/text_convert.h"

#include <gtest/gtest.h>

#include <set>

namespace {

using namespace tool;

TEST(TextScan, ReadsByAFormat) {
    const struct {
        const char16_t *format, *input;
        const char *found, *left;
    } rows[] = {
        {u"%d %s", u"42 abc", "42 abc ", ""},
        {u"%d%d", u" 1 -2x", "1 -2 ", "x"},
        {u"%d,%d", u"12;34", "12 ", ";34"},
        {u"%i %i %i", u"0x1f 017 17", "31 15 17 ", ""},
        {u"%x%%%o %b", u"0x1F%17 1011", "31 15 11 ", ""},
        {u"%x", u"ffffffff", "4294967295.0 ", ""},
        {u"%N %N %f", u"12 1.5 1e3", "12 1.5 1000.0 ", ""},
        {u"%[a-c]%c", u"abcde", "abc d ", "e"},
        {u"%[^,],%[]x]", u"x,]x\u4E2D", "x ]x ", "\u4E2D"},
        {u"%*d%n%ld", u"1 2", "1 2 ", ""},
        {u"%3c", u"ab", "ab ", ""},
        {u"%2d%3s", u"12345678", "12 345 ", "678"},
        {u"%d", u"abc", "", "abc"},
        {u"%d", u"- 1", "", "- 1"},
        {u"%f", u"1e", "", "1e"},
        {u"%s", u"", "", ""},
        {u"%", u"a", "", "a"},
    };
    for (const auto& row : rows) {
        wchars input = row.input;
        std::string found;
        for (const value& v : wscanf(input, row.format)) found += v.to_string_utf8().c_str() + std::string(" ");
        EXPECT_EQ(found, row.found) << utf8::from_wchars(row.format).c_str();
        EXPECT_STREQ(utf8::from_wchars(input).c_str(), row.left);
    }
}

TEST(SourceTokenizer, CutsProgramsIntoTokens) {
    std::u16string source =
        u"#main-menu a-b { x: 10px 0x1F;05 } // all\n'a\\n\"' =//x /* ** */ (1.5e-3) 'ab\n\u0416$1 ~\uFFFF<";
    size_t at = 0;
    std::string found;
    source_tokenizer tokenizer([&] { return at < source.size() ? source[at++] : u'\0'; });
    std::vector<std::u16string> ranges;
    tokenizer.on_start = [&](int shift) { ranges.push_back(source.substr(at + size_t(shift), 1)); };
    while (int token = tokenizer.next_token())
        found += std::to_string(token) + utf8::from_wchars(tokenizer.token_text()).c_str() + " ";
    EXPECT_EQ(
        found,
        "260#main-menu 260a 262- 260b 262{ 260x 262: 25710px 2560x1F 262; 25605 262} 261 259a\n\" 262=// 260x 261 "
        "263 2561.5e-3 264 265ab 260\u0416$1 126 266 60 ");
    EXPECT_EQ(ranges[7], u"1");
}

TEST(Guid, IsNew) {
    std::set<std::string> made;
    for (int i = 0; i < 1000; ++i) made.insert(std::string(make_guid_string().view()));
    EXPECT_EQ(made.size(), 1000u);
    EXPECT_EQ(made.begin()->find_first_not_of("0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"), std::string::npos);
}

TEST(TextConvert, EscapesMarkup) {
    EXPECT_EQ(xml_escape(u"a<b & \"c\"\t'\u0416"), u"a&lt;b &amp; &quot;c&quot;&#9;&apos;\u0416");
}

}  // namespace
