// A move of the mouse that no script waits for: it must cost what it does without scripts, within a tenth.
#include "script/script_view.h"

#include <benchmark/benchmark.h>

namespace {

// 10,000 elements, 20 levels deep where the mouse is.
std::string page_with(std::string_view script) {
    std::string markup = "<html><body>";
    // The paragraph gets 20 ancestors within the body, while the 10,000 small elements come after
    // the outermost div as its siblings.
    for (int i = 0; i < 20; ++i) markup += "<div style='padding: 1px'>";
    markup += "<p style='height: 200px'>a</p>";
    for (int i = 0; i < 20; ++i) markup += "</div>";
    for (int i = 0; i < 10'000; ++i) markup += "<i>b</i>";
    return markup + "<script>" + std::string(script) + "</script>";
}

// Loads and updates the page before the clock starts, so only the handling of moves is timed. The
// type of view decides whether the page's script can run: html::view serves as the measure for
// qjs::xview.
template <class View>
void move_mouse(benchmark::State& state, std::string_view script) {
    const tool::handle<View> view = new View;
    view->on_size({800, 600});
    const std::string markup = page_with(script);
    view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    view->update();
    int x = 100;
    // The x position alternates between 101 and 100, so each event differs from the one before but
    // stays over the same paragraph, which is 200px high.
    for (auto _ : state) view->on_mouse(html::mouse_code::move, 0, 0, {x ^= 1, 90});
    view->close();
}

void MoveWithoutScripts(benchmark::State& state) { move_mouse<html::view>(state, ""); }
void MoveOverAPageWithScripts(benchmark::State& state) { move_mouse<qjs::xview>(state, "var touched = 1"); }
// Gives every element a property and a handler of its own, yet the handlers are for statechange
// and change, not for the mouse.
void MoveOverTouchedElements(benchmark::State& state) {
    move_mouse<qjs::xview>(state,
                           "Window.this.on('statechange', () => {}); for (const e of document.querySelectorAll('*')) "
                           "{ e.touched = 1; e.on('change', () => {}) }");
}

BENCHMARK(MoveWithoutScripts);
BENCHMARK(MoveOverAPageWithScripts);
BENCHMARK(MoveOverTouchedElements);

}  // namespace
