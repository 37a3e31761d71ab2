/*
 * Times the way of a style sheet from UTF-8 bytes to sorted rules. The file is read once, before
 * the loop; each iteration then decodes it to UTF-16, parses that into a bag of its own and sorts
 * the rules. With a bag kept between iterations, rules would pile up and each sorting would take
 * longer.
 */
#include "css/sheet_parser.h"
#include "foundation/text_convert.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <iterator>

namespace {

// From the bytes of the file to sorted rules.
void read_sheet(benchmark::State& state, const char* name) {
    std::ifstream file(std::string(WEB_SHEETS) + name);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    html::sheet_source source;
    source.url = name;
    for (auto _ : state) {
        html::style_bag bag;
        tool::array<char16_t> wide;
        tool::utf8::decode({reinterpret_cast<const tool::byte*>(text.data()), text.size()}, wide);
        html::sheet_parser(bag, nullptr, source, wide).read_sheet();
        bag.sort_rules();
        benchmark::DoNotOptimize(bag.rules().size());
    }
    // Counts bytes of the file, not the UTF-16 units that the parser reads.
    state.SetBytesProcessed(state.iterations() * int64_t(text.size()));
}
BENCHMARK_CAPTURE(read_sheet, bootstrap, "/dist/css/bootstrap.css")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(read_sheet, bootstrap_min, "/dist/css/bootstrap.min.css")->Unit(benchmark::kMillisecond);

}  // namespace
