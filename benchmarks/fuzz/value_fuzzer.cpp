// Any text may be JSON, a value, a date or a program. benchmarks/CMakeLists.txt says how to build it.
//   build/fuzz/bin/value_fuzzer -max_total_time=600 -max_len=1024 build/corpus/values
#include "css/css_script.h"
#include "foundation/date_time.h"
#include "foundation/json_reader.h"
#include "foundation/json_writer.h"
#include "foundation/source_tokenizer.h"
#include "foundation/text_convert.h"
#include "foundation/text_scan.h"

#include <cstdio>
#include <cstdlib>

namespace {

using namespace tool;

void read_json(wchars text) {
    using enum xjson::dialect;
    value v = xjson::parse(text, [](const string&) {});
    ustring written = xjson::to_string(v, extended);
    if (written.is_empty()) return;  // nested too deeply
    // An infinity is written as null; everything else stays the same value.
    ustring again = xjson::to_string(xjson::parse(written), extended);
    if (again != written) {
        std::printf("%s\n--- is written again as\n%s\n", utf8::from_wchars(written).c_str(),
                    utf8::from_wchars(again).c_str());
        std::abort();
    }
    xjson::to_string(v, strict);
    xjson::parse_members(text);
    v.to_string();
}

void run_program(wchars text) {
    auto program = html::compile_calc(text, nullptr, "fuzz", 1);
    if (!program) return;
    class nothing final : public eval::environment {
    } environment;
    try {
        eval::run(*program, environment).to_string();
    } catch (const eval::error&) {
    }
}

void cut_into_tokens(wchars text) {
    source_tokenizer tokens([&] { return text.pop_front(); });
    while (tokens.next_token()) {
    }
}

}  // namespace

// The first byte chooses the reader.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (!size) return 0;
    ustring text = utf8::to_wide_string(bytes(data + 1, size - 1));
    wchars format, input;
    uint32_t parts;
    switch (*data % 5) {
        case 0: read_json(text); break;
        case 1: run_program(text); break;
        case 2: cut_into_tokens(text); break;
        case 3:
            value::parse(text).to_string();
            date_time::parse(text, parts).to_string(parts);
            break;
        case 4:
            if (!text.to_slice().split_at(u'\n', format, input)) break;
            wscanf(input, format);
            break;
    }
    return 0;
}
