// Reading and writing JSON: a file that JSON_FILE names, or a made one of 3 MB. With
// nlohmann-json3-dev installed, that library reads the same text beside it.
#include "foundation/json_reader.h"
#include "foundation/json_writer.h"
#include "foundation/text_convert.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

#if __has_include(<nlohmann/json.hpp>)
#include <nlohmann/json.hpp>
#endif

namespace {

// Adds whole entries until there are 3,000,000 bytes, so the result is a little longer. The comma
// stands before each entry but the first, which leaves none before the closing bracket. Escaped
// quotes, a two-byte letter, fractions and a negative number take a reader off its shortest path.
std::string make_text() {
    std::string text = "[";
    for (int i = 0; text.size() < 3'000'000; ++i) {
        std::string n = std::to_string(i);
        text += (i ? ",{\"id\":" : "{\"id\":") + n + ",\"name\":\"Entry number " + n +
                "\",\"price\":" + std::to_string(i * 0.37) +
                ",\"tags\":[\"first\",\"second \\\"one\\\"\",\"\xC3\xBC\"],\"size\":{\"width\":" + n +
                ",\"height\":-12},\"is_open\":true,\"next\":null}\n";
    }
    return text + "]";
}

// Made once, before main runs, and shared by all benchmarks here. A named file that is missing or
// empty ends the program.
const std::string text = [] {
    const char* path = std::getenv("JSON_FILE");
    if (!path) return make_text();
    std::ifstream file(path, std::ios::binary);
    std::string read{std::istreambuf_iterator<char>(file), {}};
    if (read.empty()) std::printf("JSON_FILE names no file\n"), std::exit(1);
    return read;
}();

// The rate counts the bytes of the source text, for writing too, whatever length the written text
// has.
void count_bytes(benchmark::State& state) { state.SetBytesProcessed(state.iterations() * int64_t(text.size())); }

void json_read(benchmark::State& state) {
    // The conversion from UTF-8 is part of the time, since the parser takes wide text.
    for (auto _ : state) benchmark::DoNotOptimize(tool::xjson::parse(tool::utf8::to_wide_string(tool::chars(text))));
    count_bytes(state);
}
BENCHMARK(json_read)->Unit(benchmark::kMillisecond);

void json_write(benchmark::State& state) {
    tool::value v = tool::xjson::parse(tool::utf8::to_wide_string(tool::chars(text)));
    tool::ustring written = tool::xjson::to_string(v, tool::xjson::dialect::strict);
    // Checked once and outside the timing: a writer that loses something gets an error instead of
    // a time.
    if (tool::xjson::parse(written) != v) return state.SkipWithError("another value is read back");
    for (auto _ : state) benchmark::DoNotOptimize(tool::xjson::to_string(v, tool::xjson::dialect::strict));
    count_bytes(state);
}
BENCHMARK(json_write)->Unit(benchmark::kMillisecond);

#if __has_include(<nlohmann/json.hpp>)
void json_read_by_nlohmann(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(nlohmann::json::parse(text));
    count_bytes(state);
}
BENCHMARK(json_read_by_nlohmann)->Unit(benchmark::kMillisecond);
#endif

}  // namespace
