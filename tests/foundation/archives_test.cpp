// Digests, compressed streams and zip archives.
#include "foundation/deflate.h"
#include "foundation/digests.h"
#include "foundation/mapped_file.h"
#include "foundation/zip_cabinet.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <vector>

namespace {

using namespace tool;

bytes bytes_of(const std::string& text) { return {reinterpret_cast<const byte*>(text.data()), text.size()}; }
std::string text(bytes data) { return {reinterpret_cast<const char*>(data.data()), data.length()}; }

// The expected values also fix the case of the digits: md5_hex writes small letters and sha1_hex
// capitals.
TEST(Digests, MatchPublishedOnes) {
    EXPECT_EQ(crc32(bytes_of("123456789")), 0xCBF43926u);
    EXPECT_EQ(md5_hex(md5({})), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(sha1_hex(bytes_of("abc")), "A9993E364706816ABA3E25717850C26C9CD0D89D");
}

TEST(Deflate, RestoresWhatItCompressed) {
    std::string content;
    // The square reaches about 4e10, too much for a 32-bit int, hence the cast. The remainders
    // repeat every 977 numbers, which gives the compressor something to find.
    for (int i = 0; i < 200'000; ++i) content += std::to_string(int64_t(i) * i % 977);
    using enum zlib_header;
    for (zlib_header header : {none, zlib, gzip}) {
        array<byte> packed, unpacked;
        ASSERT_TRUE(zlib_stream_transform(zlib_mode::deflate, bytes_of(content), header, packed));
        ASSERT_TRUE(zlib_stream_transform(zlib_mode::inflate, packed, header, unpacked));
        EXPECT_EQ(text(unpacked), content);
        // The last argument limits the output: one byte less than the content needs makes the call
        // fail instead of cutting the result short.
        EXPECT_FALSE(zlib_stream_transform(zlib_mode::inflate, packed, header, unpacked, content.size() - 1));
        // Data under another header must be refused, so gzip is tried on zlib data and zlib on the
        // other two.
        EXPECT_FALSE(zlib_stream_transform(zlib_mode::inflate, packed, header == zlib ? gzip : zlib, unpacked));
        EXPECT_EQ(gunzip_all(packed, unpacked), header == gzip);
        // One byte short, even a gzip stream is incomplete, and a failed call has to leave the
        // output empty.
        EXPECT_FALSE(gunzip_all(packed.to_slice().sub_range(0, packed.size() - 1), unpacked));
        EXPECT_TRUE(unpacked.is_empty());
    }
}

struct entry {
    std::string name, data;
};

// The producer is called until it returns false. It owns a copy of the list and its position, so
// it can outlive the argument but runs through just once. Attributes are numbered from 1, so that
// an item can be told by them later.
zip_producer entries(std::vector<entry> list) {
    return [list, i = size_t(0)](string& name, array<byte>& data, uint32_t& attributes) mutable {
        if (i == list.size()) return false;
        name = list[i].name.c_str();
        data = array<byte>(bytes_of(list[i].data));
        attributes = uint32_t(i++) + 1;
        return true;
    };
}

TEST(Zip, ReadsWhatItWrote) {
    array<byte> zip;
    ASSERT_TRUE(zip_to_memory(entries({{"a/", ""}, {"a/x.txt", "x"}, {"b.txt", std::string(100'000, 'b')}}), zip));
    EXPECT_TRUE(is_zip(zip));
    cabinet items;
    // Loading again replaces the items and doesn't add to them, so the count stays at 3.
    for (int times = 0; times < 2; ++times) {
        EXPECT_TRUE(items.load_zip(zip));
        EXPECT_EQ(items.item_count(), 3);
    }
    bytes data;
    // "a/" is a folder: it counts as an item but has no data to give.
    EXPECT_FALSE(items.get_file_data("a/", data));
    EXPECT_TRUE(items.get_file_data("b.txt", data));
    EXPECT_EQ(text(data), std::string(100'000, 'b'));
    EXPECT_FALSE(items.find_item("B.TXT"));
    EXPECT_EQ(items.item_at(1)->attributes, 2u);
}

TEST(Zip, TellsOfFailures) {
    array<byte> zip;
    ASSERT_TRUE(zip_to_memory(entries({{"a", "first"}, {"b", "second"}, {"c", "third"}}), zip));
    // The second one's checksum, in the directory at the end.
    std::string damaged = text(zip);
    // Searching from behind the first match finds the second entry of the directory. Its checksum
    // lies 16 bytes after the start of the signature.
    size_t directory = damaged.find("PK\1\2", damaged.find("PK\1\2") + 1);
    damaged[directory + 16] ^= 1;
    cabinet items;
    EXPECT_FALSE(items.load_zip(bytes_of(damaged)));
    // Loading stops at the damaged item, and the one read before it stays.
    EXPECT_EQ(items.item_count(), 1);
    EXPECT_FALSE(cabinet().load_zip(zip.to_slice().sub_range(0, zip.size() / 2)));

    // On Linux this device can be opened, but writes fail for lack of space, so the error shows up
    // while writing and not on opening.
    EXPECT_FALSE(zip_to_file("/dev/full", entries({{"a", "x"}})));
    std::string path = testing::TempDir() + "/secret.zip";
    ASSERT_TRUE(zip_to_file(path.c_str(), entries({{"a", "hidden"}}), "word"));
    mm_file mapped;
    ASSERT_TRUE(mapped.open(path.c_str()));
    // These bytes lie in the mapping, so mapped has to stay open while the cabinets read them.
    bytes file = mapped.content();
    EXPECT_FALSE(cabinet().load_zip(file, "other"));
    EXPECT_FALSE(cabinet().load_zip(file));
    cabinet secret;
    EXPECT_TRUE(secret.load_zip(file, "word"));
    EXPECT_EQ(secret.item_count(), 1);
    std::filesystem::remove(path);
}

}  // namespace
