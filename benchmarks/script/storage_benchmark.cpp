// A commit costs what has changed: one object among 100 loaded ones takes about as long as one among 100,000. The file
// lies in memory, or the disk would be all that is measured.
#include "script/document_context.h"

#include <benchmark/benchmark.h>

#include <filesystem>

namespace {

void CommitOneChange(benchmark::State& state) {
    const tool::handle<qjs::context> c = qjs::context::make_bootstrap();
    const std::string file = "/dev/shm/storage_benchmark.db";
    std::filesystem::remove(file);
    const tool::string text = tool::string("import { open } from '@storage'; const db = open('") + file.c_str() +
                              "'); db.root = Array.from({length: " + std::to_string(state.range(0)).c_str() +
                              "}, (_, i) => ({i, name: 'object ' + i})); db.commit(); const all = db.root; "
                              "let n = 0; globalThis.change = () => { all[n++ % all.length].i++; db.commit(); };";
    c->eval(text, "benchmark", JS_EVAL_TYPE_MODULE);
    const qjs::hvalue change = c->global("change");
    for (auto _ : state) c->call(change.get(), JS_UNDEFINED, {});
    c->close();
    std::filesystem::remove(file);
}
BENCHMARK(CommitOneChange)->Arg(100)->Arg(100000);

}  // namespace
