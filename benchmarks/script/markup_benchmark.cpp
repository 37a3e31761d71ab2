// What markup costs a script, beside the same calls written by hand: it should take no longer, also to be compiled.
#include "script/document_context.h"

#include <benchmark/benchmark.h>

namespace {

// Times a row of three elements, written as markup and as the JSX calls that say the same. RunRow
// compiles the loop once and times calls of it, each making 10,000 rows. CompileRow times the
// evaluation of 1,000 copies in an arrow function that nobody calls, so no row is ever built
// there.
constexpr char in_markup[] = "<li class='row' title={n}><b>{n}</b> of <i>{10000}</i></li>";
constexpr char by_hand[] = "JSX('li', {class: 'row', title: n}, [JSX('b', {}, [n]), ' of ', JSX('i', {}, [10000])])";

void RunRow(benchmark::State& state, const char* row) {
    const tool::handle<qjs::context> c = qjs::context::make_bootstrap();
    const tool::string text = tool::string("(() => { for (let n = 0; n < 10000; n++) ") + row + " })";
    const qjs::hvalue run = c->eval(text, "benchmark");
    for (auto _ : state) c->call(run.get(), JS_UNDEFINED, {});
    state.SetItemsProcessed(state.iterations() * 10000);
}
BENCHMARK_CAPTURE(RunRow, by_hand, by_hand);
BENCHMARK_CAPTURE(RunRow, in_markup, in_markup);

void CompileRow(benchmark::State& state, const char* row) {
    const tool::handle<qjs::context> c = qjs::context::make_bootstrap();
    tool::string text = "n => [";
    // The last copy is followed by a comma as well, which adds no element to an array in
    // JavaScript.
    for (int i = 0; i < 1000; ++i) text += tool::string(row) + ",";
    text += "]";
    for (auto _ : state) c->eval(text, "benchmark");
    state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK_CAPTURE(CompileRow, by_hand, by_hand);
BENCHMARK_CAPTURE(CompileRow, in_markup, in_markup);

}  // namespace
