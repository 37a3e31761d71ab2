// Reads anything as markup and writes it again. With files as arguments, it reads those; with ROUND_TRIP=1 it also tells
// which of them give another tree when what was written is read again. benchmarks/CMakeLists.txt says how to build it.
//   build/fuzz/bin/markup_fuzzer -max_total_time=600 -max_len=12000 build/corpus/markup tests/pages/markup
#include "dom/markup.h"
#include "foundation/text_convert.h"

#include <cstdio>
#include <cstdlib>

namespace {

tool::handle<html::document> read(tool::bytes data, const char* encoding) {
    tool::handle<html::document> document = new html::document("http://host/page.html");
    parse_markup(*document, data, {"http://host/page.html", encoding});
    return document;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    tool::handle<html::document> document = read({data, size}, "");
    tool::array<tool::byte> written;
    tool::utf8::encode(outer_markup(*document), written);
    if (!std::getenv("ROUND_TRIP")) return 0;
    tool::string first = dump_tree(*document), second = dump_tree(*read(written, "utf-8"));
    if (first == second) return 0;
    const char *a = first.begin(), *b = second.begin();
    while (*a == *b) ++a, ++b;
    while (a > first.begin() && a[-1] != '\n') --a, --b;
    std::printf("another tree:\n%.300s\n--- not\n%.300s\n", a, b);
    return 0;
}
