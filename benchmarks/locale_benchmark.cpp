// A list of prices: the locale keeps its formatters, beside a new one for each number.
#include "foundation/locale_format.h"

#include <benchmark/benchmark.h>
#include <unicode/unum.h>

namespace {

void KeptFormatter(benchmark::State& state) {
    const tool::locale german(u"de-DE");
    for (auto _ : state) benchmark::DoNotOptimize(german.format_number(u"1234.5"));
}
BENCHMARK(KeptFormatter);

void NewFormatter(benchmark::State& state) {
    for (auto _ : state) {
        UErrorCode status = U_ZERO_ERROR;
        UNumberFormat* formatter = unum_open(UNUM_DECIMAL, nullptr, 0, "de_DE", nullptr, &status);
        char16_t text[40];
        benchmark::DoNotOptimize(unum_formatDouble(formatter, 1234.5, text, 40, nullptr, &status));
        unum_close(formatter);
    }
}
BENCHMARK(NewFormatter);

}  // namespace
