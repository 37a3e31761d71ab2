// What many options cost: an arrow key among them, and a page that has them in drop-downs.
#include "view/input/key_codes.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

namespace {

// Gives a view that is laid out and ready for input. The caller has to close it.
tool::handle<html::view> load(const std::string& markup) {
    tool::handle<html::view> view = new html::view;
    view->on_size({1280, 800});
    view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    view->update();
    return view;
}

std::string options(int64_t count) {
    std::string all;
    for (int64_t i = 0; i < count; ++i) all += "<option>Option " + std::to_string(i) + "</option>";
    return all;
}

void PressDownInList(benchmark::State& state, const char* start) {
    const tool::handle<html::view> view = load(start + options(state.range(0)) + "</select>");
    // Keys go to the element in focus, so the list needs it before the first press.
    view->set_focus(view->root()->select_first(u"select"));
    int64_t pressed = 0;
    for (auto _ : state) {
        // With 100 options, 99 presses go down and the 100th is Home. Without that turn, a long
        // run would stay at the last option and measure presses that move nothing.
        const bool turns = ++pressed % state.range(0) == 0;
        view->on_key(html::event_key::down, turns ? html::key::home : html::key::down, 0);
        view->update();
    }
    view->close();
}
BENCHMARK_CAPTURE(PressDownInList, single, "<select size=10>")->Arg(100)->Arg(10'000);
BENCHMARK_CAPTURE(PressDownInList, multiple, "<select size=10 multiple>")->Arg(100)->Arg(10'000);

// The same 40,000 options.
void LoadPage(benchmark::State& state, const char* start) {
    std::string markup;
    // 200 lists of 200 options. The markup is made once, outside the timed loop, so only loading,
    // layout and closing count.
    for (int i = 0; i < 200; ++i) markup += "<p>" + (start + options(200)) + "</select>";
    for (auto _ : state) load(markup)->close();
}
BENCHMARK_CAPTURE(LoadPage, drop_downs, "<select>")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadPage, lists, "<select size=5>")->Unit(benchmark::kMillisecond);

}  // namespace
