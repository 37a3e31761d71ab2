// Any text may be a style sheet. To build and run it, from the top of the tree:
//   clang++-19 -std=c++20 -g -O1 -fsanitize=fuzzer,address,undefined -Iengine -fuse-ld=mold
//     -Wl,--unresolved-symbols=ignore-all benchmarks/fuzz/style_sheet_fuzzer.cpp engine/css/*.cpp engine/foundation/*.cpp
//     engine/dom/{vocabulary,element_state}.cpp engine/style/{style_*,declared_properties,named_value_list,length,color_*,
//     computed_style,value_description,rule_index}.cpp -licuuc -licui18n -lz -luv -lhunspell-1.7 -lminizip -lmbedcrypto
//     -o build/style_sheet_fuzzer
//   build/style_sheet_fuzzer -max_total_time=600 -max_len=4096 build/corpus $WEB_SHEETS
#include "css/css_parser.h"
#include "css/sheet_parser.h"
#include "foundation/text_convert.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    tool::array<char16_t> text;
    tool::utf8::decode({data, size}, text);

    html::sheet_source source;
    source.url = "http://h/s.css";
    html::style_bag bag;
    html::sheet_parser(bag, nullptr, source, text).read_sheet();
    bag.sort_rules();

    html::style_prop_list list;
    html::parse_style_declarations(list, nullptr, source.url, text);
    html::parse_selector_list(text);
    return 0;
}
