// What scripts pay for the tree: the time for one row must not grow with their number.
#include "script/document_context.h"
#include "script/host_calls.h"
#include "script/script_view.h"

#include <benchmark/benchmark.h>

namespace {

// Runs an expression of a page with a list again and again.
void run(benchmark::State& state, const std::string& text) {
    tool::handle<qjs::xview> view = new qjs::xview;
    view->on_size({800, 600});
    const std::string_view page = "<body><ul id=list></ul><p id=p class=a>text</p></body>";
    view->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "");
    const tool::string whole = ("(n => { const list = document.$('#list'), p = document.$('#p');" + text + "})(" +
                                std::to_string(state.range(0)) + ")")
                                   .c_str();
    for (auto _ : state) qjs::eval_text(*view->root(), whole, nullptr);
    state.SetItemsProcessed(state.iterations() * state.range(0));
    view->close();
}

void RowsByElements(benchmark::State& state) {
    run(state,
        "list.clear(); for (let i = 0; i < n; i++) { const row = document.createElement('li');"
        "row.setAttribute('class', 'row'); row.appendChild(document.createTextNode(i)); list.appendChild(row) }");
}
void RowsByMarkup(benchmark::State& state) {
    run(state, "let all = ''; for (let i = 0; i < n; i++) all += '<li class=row>' + i; list.innerHTML = all");
}
void ReadAMember(benchmark::State& state) { run(state, "let all = 0; for (let i = 0; i < n; i++) all += p.uid"); }
void ReadAnOwnProperty(benchmark::State& state) {
    run(state, "p.own = 5; let all = 0; for (let i = 0; i < n; i++) all += p.own");
}
void ReadAnAttribute(benchmark::State& state) {
    run(state, "let all = 0; for (let i = 0; i < n; i++) all += p.getAttribute('class') == 'a'");
}
// On a page that is up to date, beside a member that only reads a number.
void ReadAWidth(benchmark::State& state) {
    run(state, "let all = 0; for (let i = 0; i < n; i++) all += p.offsetWidth");
}
void VisitChildrenByIndex(benchmark::State& state) {
    run(state,
        "if (list.children.length != n) list.innerHTML = '<li>a</li> and '.repeat(n);"
        "const items = list.children; let all = 0; for (let i = 0; i < n; i++) all += items[i].uid");
}
// The same rows in another order: each is found by its key, and none leaves the page.
void ReverseRowsByKeys(benchmark::State& state) {
    run(state,
        "const keys = list.keys = list.keys || [...Array(n).keys()];"
        "list.patch(<ul id='list'>{keys.reverse().map(k => <li key={k}>{k}</li>)}</ul>)");
}

BENCHMARK(RowsByElements)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(RowsByMarkup)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadAMember)->Arg(10000);
BENCHMARK(ReadAnOwnProperty)->Arg(10000);
BENCHMARK(ReadAnAttribute)->Arg(10000);
BENCHMARK(ReadAWidth)->Arg(10000);
BENCHMARK(VisitChildrenByIndex)->Arg(1000)->Arg(10000);
BENCHMARK(ReverseRowsByKeys)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
