// Any bytes may be an archive of resources, a zip file or a compressed stream. benchmarks/CMakeLists.txt says how to
// build it.
//   build/fuzz/bin/archive_fuzzer -max_total_time=600 -max_len=4096 build/corpus/archives
#include "foundation/deflate.h"
#include "foundation/lzf.h"
#include "foundation/resource_archive.h"
#include "foundation/zip_cabinet.h"

#include <cstdlib>
#include <vector>

namespace {

// Aborting makes libFuzzer report the input and keep it. Unlike an assert, this also works where
// NDEBUG is defined.
void check(bool holds) {
    if (!holds) std::abort();
}

void read_resources(tool::bytes data) {
    tool::qar archive(data);
    for (tool::wchars name : {u"a.css", u"../B.htm", u"#1", u"menu/x"}) archive.get_item(name);
    // The count comes from the data and may be huge, so at most 100 items are read.
    for (int i = 0; i < archive.item_count() && i < 100; ++i) {
        tool::bytes item = archive.get_item_by_index(i);
        unsigned sum = 0;
        // Reads each byte, to touch all the memory that the item claims; the sum itself doesn't
        // matter.
        for (tool::byte b : item) sum += b;
        check(archive.get_item_by_index(i).data() == item.data() || item.is_empty());
        (void)sum;
    }
}

void read_zip(tool::bytes data) {
    tool::cabinet items;
    // The length chooses the password, so that the fuzzer reaches both ways: data of odd length
    // gets "word", data of even length an empty one.
    items.load_zip(data, data.length() % 2 ? "word" : "");
    for (int i = 0; i < items.item_count(); ++i) check(items.find_item(items.item_at(i)->name));
}

// Goes both ways with each method: what was compressed here must come back unchanged, and the data
// is also unpacked as if it were compressed already. That may fail, so its result isn't checked.
void compress(tool::bytes data) {
    // Twice the length and 8 more leave room for data that grows when compressed: 10 bytes get a
    // block of 28. The block is then cut to the length that compress returns.
    std::vector<tool::byte> block(data.length() * 2 + 8), content(data.length());
    block.resize(tool::lzf::compress(data, block));
    check(tool::lzf::decompress({block.data(), block.size()}, content) == data.length());
    check(std::equal(content.begin(), content.end(), data.begin()));
    content.resize(1000);
    tool::lzf::decompress(data, content);

    tool::array<tool::byte> packed, unpacked;
    check(tool::zlib_stream_transform(tool::zlib_mode::deflate, data, tool::zlib_header::gzip, packed));
    check(tool::gunzip_all(packed, unpacked) && unpacked == tool::array<tool::byte>(data));
    tool::gunzip_all(data, unpacked);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* start, size_t size) {
    tool::bytes data(start, size);
    read_resources(data);
    read_zip(data);
    compress(data);
    return 0;
}
