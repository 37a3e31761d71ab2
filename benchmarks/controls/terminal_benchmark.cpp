// Ten megabytes of a program's output, in a thousand pieces: read alone, and shown by a page.
#include "controls/terminal/terminal_control.h"
#include "dom/document.h"
#include "graphics/bitmap.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

namespace {

using namespace html;

constexpr int pieces = 1000;

// Built once, on the first call. A line has 80 bytes with its escape sequences, so 125 lines make
// exactly 10,000 bytes, and a thousand pieces 10 MB. Pieces end with a whole line, so no sequence
// is split between two reads.
const std::string& piece() {
    static const std::string lines = [] {
        std::string text;
        while (text.size() < 10'000)
            text += "\x1b[32mbuilding\x1b[0m engine/layout/text/line_breaking.cpp  warnings: \x1b[1;31m0\x1b[0m\r\n";
        return text;
    }();
    return lines;
}

void ReadOutput(benchmark::State& state) {
    for (auto _ : state) {
        // A new screen and parser for each iteration, so that nothing is carried over from the
        // output before.
        behavior::terminal_screen screen;
        screen.resize(24, 80);
        behavior::escape_parser parser(screen);
        for (int i = 0; i < pieces; ++i)
            parser.read({reinterpret_cast<const uint8_t*>(piece().data()), piece().size()});
    }
}

void ShowOutput(benchmark::State& state) {
    constexpr std::string_view markup = "<terminal rows=24 columns=80></terminal>";
    const tool::handle<view> shown = new view;
    const tool::handle<gool::bitmap> picture = new gool::bitmap({800, 600}, false);
    shown->on_size({800, 600});
    shown->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    shown->update();
    // The cast relies on the behavior of this name being a terminal_ctl; both the element and its
    // behavior must exist by now, hence the loading and the update above.
    auto& terminal =
        static_cast<behavior::terminal_ctl&>(*shown->root()->select_first(u"terminal")->find_behavior("terminal"));
    const tool::bytes output(reinterpret_cast<const tool::byte*>(piece().data()), piece().size());
    for (auto _ : state) {
        // Draws after pieces 0, 10, 20 and so on: 100 pictures for each 10 MB. The same terminal
        // goes on through all iterations.
        for (int i = 0; i < pieces; ++i) {
            terminal.take_output(*shown, output);
            // A window shows 60 pictures in a second, however much comes.
            if (i % 10 == 0) shown->update(), shown->render_to_image(*picture);
        }
    }
    shown->close();
}

BENCHMARK(ReadOutput)->Unit(benchmark::kMillisecond);
BENCHMARK(ShowOutput)->Unit(benchmark::kMillisecond);

}  // namespace
