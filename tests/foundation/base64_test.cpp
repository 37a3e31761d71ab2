/*
 * Encodes and decodes short byte strings both ways, then checks the line breaks of longer output
 * and the white space a decoder has to skip.
 */
#include "foundation/base64.h"

#include <gtest/gtest.h>

namespace {

TEST(Base64, GoesThereAndBack) {
    const struct {
        std::string_view bytes, text;
    } rows[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFB\xFF\xFE!", "+//+IQ=="},
    };
    auto as_bytes = [](std::string_view s) {
        return tool::bytes(reinterpret_cast<const tool::byte*>(s.data()), s.size());
    };
    for (const auto& row : rows) {
        EXPECT_EQ(tool::base64_encode(as_bytes(row.bytes)), row.text.data());
        EXPECT_TRUE(tool::base64_decode(row.text).to_slice() == as_bytes(row.bytes)) << row.text;
    }
    // A line ends after 80 characters, the last one too.
    std::string line(80, 'A');
    // Three bytes make four characters, so 60 bytes fill one line exactly. The 61st starts a
    // second line, which gets no break as it isn't full.
    EXPECT_EQ(tool::base64_encode(as_bytes(std::string(60, '\0'))), (line + "\n").c_str());
    EXPECT_EQ(tool::base64_encode(as_bytes(std::string(61, '\0'))), (line + "\nAA==").c_str());
    // "Zg==" in pieces still decodes to its one byte.
    EXPECT_EQ(tool::base64_decode("Z\ng = =").size(), 1);
}

}  // namespace
