// The frame of a blinking caret beside one of the whole window. With a display, both are shown, too.
#include "platform/desktop/engine_window.h"
#include "view/window_params.h"

#include <benchmark/benchmark.h>

namespace {

void DrawFrame(benchmark::State& state, gool::rect changed) {
    std::string markup;
    for (int i = 0; i < 200; ++i)
        markup += "<p>A paragraph of some <b>words</b>, as pages have them, and a few more.</p>";
    html::window_params params{.url = "file:///page"};
    // The parameters only point into the string, which therefore has to live until open has
    // returned.
    params.markup = {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()};
    params.width = 1280, params.height = 800;
    const tool::handle<xwing::view<html::view>> view = new xwing::view<html::view>;
    // Without a display this skips the benchmark with a message instead of failing the whole run.
    if (!view->host().open(params)) return state.SkipWithError("there can be no window");
    view->host().show();
    // The first frame paints everything, so it is drawn before timing.
    view->host().window()->update_now();
    for (auto _ : state) {
        view->invalidate(changed);
        // Draws at once, so each iteration pays for its own frame.
        view->host().window()->update_now();
    }
    view->host().close(true);
}
BENCHMARK_CAPTURE(DrawFrame, caret, {100, 100, 102, 116})->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawFrame, window, {})->Unit(benchmark::kMicrosecond);

}  // namespace
