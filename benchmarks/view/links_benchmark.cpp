// What the behavior of each link costs: a page of links beside one of spans that look the same.
#include "view/view.h"

#include <benchmark/benchmark.h>

namespace {

void LoadPage(benchmark::State& state, const char* item) {
    constexpr int items = 10'000;
    std::string markup = "<style>span { color: #00E; text-decoration: underline; cursor: pointer }</style>";
    for (int i = 0; i < items; ++i) markup += item;
    for (auto _ : state) {
        tool::handle<html::view> view = new html::view;
        view->on_size({1280, 800});
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        view->update();
        view->close();
    }
    state.SetItemsProcessed(state.iterations() * items);
}
BENCHMARK_CAPTURE(LoadPage, spans, "<p><span title='#x'>word</span></p>")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadPage, links, "<p><a href='#x'>word</a></p>")->Unit(benchmark::kMillisecond);

}  // namespace
