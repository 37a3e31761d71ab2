#include "foundation/text_convert.h"
#include "foundation/text_format.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using namespace tool;

TEST(Text, GrowsByTheLengthAskedFor) {
    string five;
    five.set_length(5);
    EXPECT_EQ(five.capacity(), 5);
    std::copy_n("abcde", 5, five.mutable_chars());
    string copy = five;
    copy.set_length(6);
    EXPECT_EQ(copy.capacity(), 9);
    EXPECT_EQ(copy.to_slice().sub(0, 5), chars("abcde"));
    EXPECT_EQ(five, "abcde");
    EXPECT_FALSE(five.set_length(0));
    copy.assign(copy.to_slice().sub(1, 3));
    EXPECT_EQ(copy, "bcd");
    copy += copy;
    EXPECT_EQ(copy, "bcdbcd");
}

TEST(Text, SecureTextIsWipedFromBlocksThatItLeaves) {
    ustring secret = u"open sesame";
    secret.make_secure();
    EXPECT_EQ(secret, u"open sesame");
    secret += u"!";
    EXPECT_EQ(secret, u"open sesame!");
}

TEST(Text, SlicesAndTokens) {
    wchars text = u"abcde";
    EXPECT_EQ(text.sub(-2), wchars(u"de"));
    EXPECT_TRUE(text.sub(2, 9).is_empty());
    EXPECT_EQ(text.sub_range(3, 99), wchars(u"de"));
    EXPECT_EQ(wchars(u" \u00A0\tx\u2003").trim(), wchars(u"x"));
    std::vector<std::string> pieces;
    tokens<char> splitter("none|inherit||", "|");
    for (chars piece; splitter.next(piece);) pieces.emplace_back(std::string_view(piece));
    EXPECT_EQ(pieces, (std::vector<std::string>{"none", "inherit", ""}));
}

TEST(Text, Wildcards) {
    const struct {
        const char *text, *pattern;
        bool matches;
    } rows[] = {
        {"abc", "a*c", true},   {"ac", "a*c", true},     {"abd", "a*c", false},   {"x7", "*[0-9]", true},
        {"a", "[^a]", false},   {"1x", "#?", true},      {"[]", "[]", true},      {"", "", false},
        {"a*b", "a\\*b", true}, {"aXb", "a\\*b", false}, {"a-b", "a[-x]b", true}, {"mississippi", "*iss*pi", true},
    };
    for (const auto& row : rows)
        EXPECT_EQ(chars(row.text).like(row.pattern), row.matches) << row.text << " " << row.pattern;
}

TEST(Text, Utf8) {
    const struct {
        std::string_view bytes;
        std::u16string_view units;
        bool valid;
    } rows[] = {
        {"\xEF\xBB\xBF"
         "A",
         u"A", true},
        {"\xF0\x9F\x98\x80", u"\xD83D\xDE00", true},
        {"\xF4\x80\x80\x80", u"\xDBC0\xDC00", true},
        {"\xC3", u"\xFFFD", false},
        {"\xC3<", u"\xFFFD<", false},
        {"\xC0\xAF", u"\xFFFD\xFFFD", false},
        {"\xE0\x80\xAF", u"\xFFFD\xFFFD\xFFFD", false},
        {"\xED\xA0\x80", u"\xD800", true},
    };
    for (const auto& row : rows) {
        array<char16_t> out;
        bytes in(reinterpret_cast<const byte*>(row.bytes.data()), row.bytes.size());
        EXPECT_EQ(utf8::decode(in, out), row.valid) << row.bytes;
        EXPECT_EQ(out.to_slice(), wchars(row.units)) << row.bytes;
    }
    EXPECT_EQ(utf8::from_wchars(u"\xD83D\xDE00 \xD83D"), "\xF0\x9F\x98\x80 \xED\xA0\xBD");
}

TEST(Text, Integers) {
    const struct {
        const char16_t* text;
        int radix;
        bool read;
        int value;
        const char16_t* rest;
    } rows[] = {
        {u"  0x1F", 0, true, 31, u""},
        {u"017", 0, true, 15, u""},
        {u"-12px", 10, true, -12, u"px"},
        {u" -12", 10, false, 0, u"-12"},
        {u"  abc", 10, false, 0, u"abc"},
        {u"2147483648", 10, false, 0, u"2147483648"},
        {u"-2147483648", 10, true, INT32_MIN, u""},
        {u"0xFFFFFFFF", 0, true, -1, u""},
    };
    for (const auto& row : rows) {
        wchars text = row.text;
        int value = 0;
        EXPECT_EQ(parse_int(text, value, row.radix), row.read) << utf8::from_wchars(row.text).c_str();
        EXPECT_EQ(value, row.value) << utf8::from_wchars(row.text).c_str();
        EXPECT_EQ(text, wchars(row.rest)) << utf8::from_wchars(row.text).c_str();
    }
}

TEST(Text, FloatingPointNumbersAreRoundedOnce) {
    const struct {
        const char* text;
        bool read;
        double value;
        const char* rest;
    } rows[] = {
        {"1.5e2x", true, 150, "x"},
        {".5", true, .5, ""},
        {"x", false, 0, "x"},
        {"1..5", true, 1, "..5"},
        {"-1e-2000", true, -0.0, ""},
        {"-1e2000", true, -HUGE_VAL, ""},
        {"0.1234567890123456789", true, 0.1234567890123456789, ""},
        {"3em", true, 3, "em"},
        {"+7", true, 7, ""},
        {"5.", true, 5, ""},
    };
    for (const auto& row : rows) {
        chars text = row.text;
        double value = 0;
        EXPECT_EQ(parse_double(text, value), row.read) << row.text;
        EXPECT_EQ(value, row.value) << row.text;
        EXPECT_EQ(text, chars(row.rest)) << row.text;
    }
}

TEST(Text, Format) {
    EXPECT_EQ(format("%5d|%-5d|%05d", 42, 42, 42), "   42|42   |00042");
    EXPECT_EQ(format("<%s> %S %c%% %.3f %g %X", "p", u"é", 'x', 2.5, 1e15, -1),
              "<p> é x% 2.500 1000000000000000 FFFFFFFF");
    EXPECT_EQ(wformat("%.*s|%6s|%+d", 2, "abc", u"ab", 7), u"ab|    ab|+7");
}

}  // namespace
