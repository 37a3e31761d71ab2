// A sheet of a long document shown by a pager: one near its start, and one near its end.
#include "script/host_calls.h"
#include "script/script_view.h"

#include <benchmark/benchmark.h>

namespace {

void ShowSheet(benchmark::State& state) {
    constexpr std::string_view markup = "<frame type=pager style='width: 600px; height: 800px'>";
    const tool::handle<qjs::xview> shown = new qjs::xview;
    auto run = [&](const std::string& script) {
        tool::value answer;
        qjs::eval_text(*shown->root(), script.c_str(), &answer);
        return answer.get_int();
    };
    shown->on_size({800, 900});
    shown->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    // Updates until nothing is left to do, as the script below needs the pager of the frame.
    while (shown->update()) {
    }
    run("globalThis.p = document.$('frame').pager;"
        "p.loadHtml('<p style=\"height: 4in\">Some words, twice on each page.</p>'.repeat(1000), 'http://h/')");
    while (shown->update()) {
    }
    const std::string page = std::to_string(state.range(0));
    // The comparison counts as 0 or 1, so that the page changes in each iteration: for 4, the
    // first call sets 4, the next 4 + 1 = 5, and the one after that 4 again. Setting the same
    // number each time would ask for no change.
    for (auto _ : state) run("p.page = " + page + " + (p.page == " + page + ")");
    // Reported beside the time, to show how near the end the chosen sheet is.
    state.counters["pages"] = run("p.pages");
    shown->close();
}

BENCHMARK(ShowSheet)->Arg(4)->Arg(400)->Unit(benchmark::kMicrosecond);

}  // namespace
