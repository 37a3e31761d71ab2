// Opening a menu lays out the menu, whatever the page around it holds.
#include "view/popups/popups.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

namespace {

// The argument is the number of paragraphs around the menu. If only the menu is laid out, 100 and
// 10,000 of them take about the same time.
void OpenMenu(benchmark::State& state) {
    std::string markup =
        "<style>menu { display: none }</style><p id=owner>x</p><menu "
        "id=m><li>one</li><li>two</li><li>three</li></menu>";
    for (int64_t i = 0; i < state.range(0); ++i) markup += "<p>word</p>";
    const tool::handle<html::view> view = new html::view;
    view->on_size({1280, 800});
    view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    view->update();
    html::element &owner = *view->root()->select_first(u"#owner"), &menu = *view->root()->select_first(u"#m");
    for (auto _ : state) {
        // Each round closes what it opened and updates the view, so the next one starts again with
        // the menu hidden.
        view->popups().show(menu, &owner);
        view->popups().close(menu);
        view->update();
    }
    view->close();
}
BENCHMARK(OpenMenu)->Arg(100)->Arg(10'000)->Unit(benchmark::kMicrosecond);

}  // namespace
