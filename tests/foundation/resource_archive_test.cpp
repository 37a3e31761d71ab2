#include "foundation/resource_archive.h"

#include "foundation/lzf.h"
#include "platform/application.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <string>
#include <vector>

namespace {

using namespace tool;

bytes bytes_of(const std::string& text) { return {reinterpret_cast<const byte*>(text.data()), text.size()}; }

std::string compress(const std::string& text, size_t room) {
    std::string block(room, 0);
    block.resize(lzf::compress(bytes_of(text), {reinterpret_cast<byte*>(block.data()), room}));
    return block;
}

// What a block expands to, or the error.
std::string expand(const std::string& block, size_t room) {
    std::string text(room, 0);
    errno = 0;
    size_t size = lzf::decompress(bytes_of(block), {reinterpret_cast<byte*>(text.data()), room});
    if (errno) return errno == E2BIG ? "too big" : "damaged";
    return text.substr(0, size);
}

TEST(Lzf, ShrinksWhatRepeats) {
    std::string equal(300, 'a'), text, noise;
    EXPECT_EQ(compress(equal, 400), std::string("\x01"
                                                "aa\xE0\xFF\0\xE0\x17\0\x01"
                                                "aa",
                                                12));
    for (int i = 0; i < 5000; ++i) text += std::to_string(i * i % 977) + (i % 7 ? " " : "lorem ipsum ");
    for (int i = 0; i < 32; ++i) noise += char(i * 7);
    for (const std::string& s : {equal, text, noise, std::string("x"), text.substr(0, 4)}) {
        EXPECT_EQ(expand(compress(s, s.size() * 2 + 8), s.size()), s);
    }
    EXPECT_LT(compress(text, text.size()).size(), text.size() / 2);
    EXPECT_EQ(compress(noise, 34).size(), 33u);
    EXPECT_EQ(compress(noise, 33), "");
}

TEST(Lzf, ToldWhatIsWrongWithABlock) {
    std::string block = compress(std::string(300, 'a'), 400);
    EXPECT_EQ(expand(block, 299), "too big");
    EXPECT_EQ(expand(std::string("\x20\0", 2), 10), "damaged") << "refers to what is before the beginning";
    for (size_t length : {1, 2, 4, 5}) EXPECT_EQ(expand(block.substr(0, length), 400), "damaged") << length;
}

TEST(ResourceArchive, FindsBuiltInItems) {
    auto get = [](wchars name) { return gool::application::instance().get_builtin_resource(name); };
    bytes sheet = get(u"master-base.css");
    ASSERT_GT(sheet.length(), 1000u);
    for (wchars name : {u"MASTER-BASE.CSS", u"./master-base.css", u"x/../master-base.css", u"#21", u"# 21"})
        EXPECT_EQ(get(name).data(), sheet.data()) << "expanded once";
    for (wchars name : {u"master-base.css/", u"master-base", u"#44", u"#-1", u"#7a", u"#", u"#4294967317", u""})
        EXPECT_TRUE(get(name).is_empty());
    EXPECT_EQ(get(u"#0").data(), get(u"busy.png").data());
    EXPECT_TRUE(get(u"#0").skip(1).starts_with(bytes_of("PNG")));
}

TEST(ResourceArchive, SurvivesDamage) {
    // One node, whose links lead to itself, and two items: one beyond the end, one that doesn't expand.
    std::string archive(
        "QAr\0\x01\0\0\0b\0\0\0\0\0\0\0\x02\0\0\0"
        "\x2C\0\0\0\x04\0\0\0\0\0\0\0"
        "\x2C\0\0\0\x02\0\0\0\x03\0\0\0"
        "\0a",
        46);
    qar items(bytes_of(archive));
    ASSERT_EQ(items.item_count(), 2);
    EXPECT_EQ(items.find_name(u"a"), 0);
    EXPECT_TRUE(items.get_item(u"#0").is_empty());
    EXPECT_TRUE(items.get_item(u"#1").is_empty());
    for (size_t length = 0; length < 44; ++length)
        EXPECT_EQ(qar(bytes_of(archive.substr(0, length))).item_count(), 0) << length;
}

}  // namespace
