/*
 * Feeds short byte strings to the input stream and the markup tokenizer and compares what comes
 * out with literal text. An istream turns bytes into UTF-16 units, a markup_tokenizer built over
 * it cuts the units into tokens, and tokens_of flattens the tokens into one string that a table
 * row can hold. The stream tests leave the tokenizer out and read units through read_all until a
 * zero comes. bytes_of just points into its argument, so the source string has to outlive the
 * stream made from it.
 */
#include "dom/markup_tokenizer.h"

#include "foundation/text_convert.h"

#include <gtest/gtest.h>

namespace {

using namespace html;

tool::bytes bytes_of(std::string_view text) { return {reinterpret_cast<const tool::byte*>(text.data()), text.size()}; }

std::string narrow(tool::wchars text) { return std::string(tool::utf8::from_wchars(text).view()); }

// Each token by its kind: <p  id=x  >  />  </p>  "text"  <!--comment-->  …
std::string tokens_of(std::string_view markup) {
    // The second argument holds the url and then the encoding; here both stay unset.
    istream in(bytes_of(markup), {});
    markup_tokenizer tokenizer(in);
    std::string out;
    for (;;) {
        markup_token token = tokenizer.next();
        // Nothing but the end token stops the loop. An error is printed and reading goes on, so
        // "</><p" gives "[-1] <p".
        if (token == markup_token::end) return out;
        std::string text = narrow(tokenizer.text());
        if (!out.empty()) out += ' ';
        switch (token) {
            case markup_token::start_tag: out += "<" + std::string(tokenizer.tag_name()); break;
            case markup_token::end_tag: out += "</" + std::string(tokenizer.tag_name()) + ">"; break;
            case markup_token::tag_end: out += ">"; break;
            case markup_token::empty_tag_end: out += "/>"; break;
            case markup_token::attribute: out += std::string(tokenizer.attribute_name()) + "=" + text; break;
            case markup_token::text: out += '"' + text + '"'; break;
            case markup_token::comment: out += "<!--" + text + "-->"; break;
            case markup_token::error: out += "[-1]"; break;
            // Kinds without a case show their number, so rows with [8], [9] or [12] depend on the
            // values in the enum.
            default: out += "[" + std::to_string(int(token)) + "]" + text; break;
        }
    }
}

// A '<' that starts no tag stays in the text, so "1 < 2 <3 <" is a single token. The short forms
// arrive as ordinary attributes: "#main.a.b" gives an id and two classes, "|checkbox" a type, and
// "<(a(b))" an output element named a(b). An unquoted value may hold slashes but not the closing
// "/>", so "x/>" ends as x and an empty tag end.
TEST(MarkupTokenizer, CutsMarkup) {
    const struct {
        const char *markup, *expected;
    } rows[] = {
        {"a<b>c</b >d", "\"a\" <b > \"c\" </b> \"d\""},
        {"1 < 2 <3 <", "\"1 < 2 <3 <\""},
        {"<br/><hr />", "<br /> <hr />"},
        {"<div#main.a.b title='x>y' checked>", "<div id=main class=a class=b title=x>y checked= >"},
        {"<input|checkbox><(a(b)) class=x>", "<input type=checkbox > <output name=a(b) class=x >"},
        {"<a href=/a/b class=x/>", "<a href=/a/b class=x />"},
        {"<a href = http://h/?a=1&amp;b target=\"\">", "<a href=http://h/?a=1&b target= >"},
        {"<a title=\"R&D\" x='&quot;&amp'>", "<a title=R&D x=\"& >"},
        {"<!--a--b--><!--><!---><!-- > -->", "<!--a--b--> <!----> <!----> <!-- > -->"},
        {"<!DOCTYPE html><?xml a?><![CDATA[a]]b]]>x<![if IE]>y", "[12] html [9]xml a [8]a]]b \"x\" [-1] \"y\""},
        {"<!DOCTYPE svg [ <!-- --> ]>x", "[12] svg  <!-- --> [12] \"x\""},
        {"</><p", "[-1] <p"},
        {"<\xC3\xA9l\xC3\xA9ment \xD0\xB0=1>", "<\xC3\xA9l\xC3\xA9ment \xD0\xB0=1 >"},
    };
    for (const auto& row : rows) EXPECT_EQ(tokens_of(row.markup), row.expected) << row.markup;
}

// Number 150 becomes the en dash as in windows-1252, while 129, unused there, stays U+0081.
// Numbers beyond 0x10FFFF become U+FFFD, even one too long for 32 bits. Some names resolve without
// a semicolon, so "&notit;" is the not sign and "it;", but unknown names and "&#x;" stay as
// written.
TEST(MarkupTokenizer, ResolvesReferences) {
    const struct {
        const char *markup, *expected;
    } rows[] = {
        {"&lt;&eacute;&nbsp;", "<\xC3\xA9\xC2\xA0"},
        {"&acE;&Afr;&zwnj;", "\xE2\x88\xBE\xCC\xB3\xF0\x9D\x94\x84\xE2\x80\x8C"},
        {"&#x41;&#65;&#X41;&#150;&#129;", "AAA\xE2\x80\x93\xC2\x81"},
        {"[&#x10FFFF;&#x110000;&#99999999999;]", "[\xF4\x8F\xBF\xBF\xEF\xBF\xBD\xEF\xBF\xBD]"},
        {"AT&T &X; &; & &amp", "AT&T &X; &; & &"},
        {"&copy2020 &notit; &#65 &#x;",
         "\xC2\xA9"
         "2020 \xC2\xACit; A &#x;"},
    };
    for (const auto& row : rows) EXPECT_EQ(tokens_of(row.markup), '"' + std::string(row.expected) + '"');
    EXPECT_EQ(tokens_of("R&D</p>"), "\"R&D\" </p>");
}

TEST(MarkupTokenizer, ReadsRawTextUpToTheEndTag) {
    const struct {
        const char *rest, *text, *after;
    } rows[] = {
        {"a<b></SCRIPT >x", "a<b>", "x"},
        {"a</scripts></script>x", "a</scripts>", "x"},
        {"a = '</script'</script >x", "a = '</script'", "x"},
        {"a<![CDATA[</script>]]]]><![CDATA[>]]>b</script>x", "a</script>]]>b", "x"},
        {"a</scrip", "a</scrip", ""},
    };
    for (const auto& row : rows) {
        istream in(bytes_of(row.rest), {});
        markup_tokenizer tokenizer(in);
        // The stream starts inside the element, so no start tag is read first. The lower-case name
        // also matches "</SCRIPT >", and input that ends early still gives cdata. In the CDATA row
        // the first section yields "</script>]]" and the second ">", so the end tag inside doesn't
        // count.
        EXPECT_EQ(tokenizer.read_raw_text("script"), markup_token::cdata);
        EXPECT_EQ(narrow(tokenizer.text()), row.text);
        // The end tag has been consumed with the raw text, so this token is already what follows
        // it.
        tokenizer.next();
        EXPECT_EQ(narrow(tokenizer.text()), row.after);
    }
}

std::string read_all(istream& in) {
    // A zero unit means the end of input. Zero bytes in the content don't stop the loop, as they
    // arrive as U+FFFD.
    tool::ustring out;
    while (char16_t c = in.next()) out += c;
    return narrow(out);
}

TEST(MarkupStream, ReadsEncodings) {
    using namespace std::string_literals;
    // A byte order mark beats the encoding given, and "<" followed by a zero byte is taken for
    // UTF-16 without one. ISO-8859-1 is read as windows-1252, hence the quote from 0x93, and an
    // unknown name falls back to UTF-8. The s suffix keeps the zero bytes, at which a plain
    // literal would be cut off.
    const struct {
        std::string bytes, encoding, expected;
    } rows[] = {
        {"\xEF\xBB\xBF\xD0\xB6", "windows-1251", "ж"},
        {"\xFF\xFE\x36\x04\x3D\xD8\x00\xDE"s, "", "ж😀"},
        {"<\0p\0"s, "", "<p"},
        {"\xE6", "windows-1251", "ж"},
        {"\x93", "ISO-8859-1", "“"},
        {"a\r\nb\rc\0d\r"s, "", "a\nb\rc\uFFFDd\r"},
        {"a\r\nb\rc\0d\r"s, "windows-1252", "a\nb\rc\uFFFDd\r"},
        {"\xC3<\xF0\x9F\x98\x80", "no such thing", "\uFFFD<😀"},
    };
    for (const auto& row : rows) {
        istream in(bytes_of(row.bytes), {"", tool::string(row.encoding)});
        EXPECT_EQ(read_all(in), row.expected) << row.encoding;
    }
}

TEST(MarkupStream, SwitchesTheEncodingFromTheDeclarationOn) {
    // Longer than a block, and with what takes more and fewer bytes than units before the declaration.
    std::string before = "\r\n\xE2\x82\xAC\xF0\x9F\x98\x80", rest;
    for (int i = 0; i < 20000; ++i) rest += "\xE6\r\n";
    std::string all = before + rest;
    istream in(bytes_of(all), {});
    // The nine bytes before the declaration make four units: one line feed, the euro sign and the
    // two halves of a surrogate pair.
    for (int i = 0; i < 4; ++i) in.next();
    in.set_charset("windows-1251");
    in.set_charset("utf-8");  // comes too late
    std::string read = read_all(in);
    EXPECT_EQ(read.substr(0, 6), "ж\nж\n");
    // Each of the 20000 rounds gives two bytes for the letter and one for the line feed. The line
    // number starts at 1 and counts one more break before them, which makes 20002.
    EXPECT_EQ(read.size(), 60000u);
    EXPECT_EQ(in.line(), 20002);
}

TEST(MarkupStream, IncludesAreReadInPlace) {
    auto data = [](std::string_view text) { return tool::array<tool::byte>(bytes_of(text)); };
    std::string page = "abc\nd";
    istream in(bytes_of(page), {"page"});
    in.next();
    in.push_include("part", data("1\n2"));
    EXPECT_EQ(in.next(), u'1');
    EXPECT_EQ(in.url(), tool::string("part"));
    // "page" is still being read further out, so its data is replaced by the message. After that
    // "\n2" remains of the part and "bc\nd" of the page.
    in.push_include("page", data("never"));
    std::string read = read_all(in);
    EXPECT_EQ(read, "<p style='color:red'>ERROR: cyclic INCLUDE of url page</p>\n2bc\nd");
    // The line break inside the part doesn't count for the page, which ends on its own second
    // line.
    EXPECT_EQ(in.line(), 2);
}

}  // namespace
