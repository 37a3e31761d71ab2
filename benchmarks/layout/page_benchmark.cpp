// What a change of a large page costs beside making all of it. Compare the times within one run.
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "layout/layout_record.h"
#include "layout/width_pass.h"
#include "platform/application.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

constexpr gool::size window = {1280, 800};

// A loaded page that is already laid out when the constructor returns, so a benchmark's loop
// begins with nothing left to do. The view is closed when the page goes out of scope.
class page {
public:
    explicit page(const std::string& markup) {
        view->on_size(window);
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        view->update();
    }
    ~page() { view->close(); }

    tool::handle<html::view> view = new html::view;
};

// Articles of ten elements each.
std::string articles(int count) {
    std::string markup =
        "<html><style>article { border: 1px solid #ccc; border-radius: 6px; margin: 8px }"
        "h2 { background: #eef; padding: 4px } </style><body>";
    for (int i = 0; i < count; ++i) {
        markup +=
            "<article><h2>Title " + std::to_string(i) +
            "</h2><p>Some <b>bold</b> and <i>slanted</i> text that fills a line or two of this page, so that there "
            "is something to break and to paint.</p><ul><li>One<li>Two<li>Three</ul><p id=p" +
            std::to_string(i) + ">The end.</p></article>";
    }
    return markup;
}

// A small area against the whole window.
void Paint(benchmark::State& state) {
    page p(articles(1000));
    tool::handle<gool::bitmap> pixels = new gool::bitmap(window, false);
    auto graphics = p.view->application().create_graphics_for_image(*pixels, gool::color(255, 255, 255));
    const gool::rect area = gool::rect::at({300, 300}, {int(state.range(0)), int(state.range(1))});
    // The larger area, begun at (300, 300), would reach past the window, so it is cut to what the
    // bitmap holds.
    for (auto _ : state) p.view->render(*graphics, area.intersect(gool::rect::at({}, window)));
}
BENCHMARK(Paint)->Args({100, 20})->Args({1280, 800})->Name("Paint/area")->Unit(benchmark::kMicrosecond);

// The first screen of a short page and of a long one, whose boxes are all painted by one container.
void PaintFirstScreen(benchmark::State& state, const char* style) {
    std::string markup = "<html><body>";
    for (int i = 0; i < state.range(0); ++i) markup += std::string("<div style='") + style + "'>A box</div>";
    page p(markup);
    tool::handle<gool::bitmap> pixels = new gool::bitmap(window, false);
    auto graphics = p.view->application().create_graphics_for_image(*pixels, gool::color(255, 255, 255));
    // The first painting stays out of the timing, with whatever is prepared only once.
    p.view->render(*graphics, {});
    for (auto _ : state) p.view->render(*graphics, {});
}
BENCHMARK_CAPTURE(PaintFirstScreen, positioned, "position: relative")
    ->Arg(100)
    ->Arg(10'000)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PaintFirstScreen, floats, "float: left; width: 100px; height: 100px")
    ->Arg(100)
    ->Arg(10'000)
    ->Unit(benchmark::kMicrosecond);

void ChangeOneText(benchmark::State& state) {
    page p(articles(1000));
    html::element* text = p.view->root()->find_by_id(u"p500");
    // The counter runs on through the whole program, and loading the page has raised it already.
    // Only the difference, divided by the iterations, tells how many elements one change lays out.
    const unsigned before = html::layout::elements_laid_out();
    bool odd = false;
    for (auto _ : state) {
        // The two texts take turns, beginning with the longer, so that no iteration sets the text
        // that is already there.
        text->set_text((odd = !odd) ? u"Another text of another length" : u"Short", p.view.get());
        p.view->update();
    }
    state.counters["laid out"] = double(html::layout::elements_laid_out() - before) / double(state.iterations());
}
BENCHMARK(ChangeOneText)->Unit(benchmark::kMicrosecond);

// From one width to another and back: lines are broken again, and nothing is shaped.
void ChangeTheWidth(benchmark::State& state) {
    page p(articles(1000));
    int width = 700;
    for (auto _ : state) {
        // Starts with 900 and then alternates with 700, so each call brings a width other than the
        // last and can't be skipped as no change.
        p.view->on_size({width = width == 700 ? 900 : 700, window.height});
        p.view->update();
    }
}
BENCHMARK(ChangeTheWidth)->Unit(benchmark::kMillisecond);

void MakeThePage(benchmark::State& state) {
    const std::string markup = articles(1000);
    // The time covers loading, the first update and closing the view, but not putting the markup
    // together.
    for (auto _ : state) page p(markup);
}
BENCHMARK(MakeThePage)->Unit(benchmark::kMillisecond);

// The same text in ever more boxes, whose widths follow their content.
void NestBoxes(benchmark::State& state) {
    std::string markup = "<html><body>";
    // The boxes are never closed, so each lies within the one before, and the text ends up in the
    // innermost.
    for (int i = 0; i < state.range(0); ++i) markup += "<div style='width:max-content;min-width:10px;padding:1px'>";
    markup += "Text in many boxes.";
    page p(markup);
    // Starts at the outermost box; the loop then goes down by first children until an element has
    // none, which is the box around the text.
    html::element* text = p.view->root()->select_first(u"div:first-child");
    while (html::element* inner = text->first_element()) text = inner;
    for (auto _ : state) {
        // Asked for at the innermost box, whose width each box around it depends on. The times for
        // 4 and 40 boxes show how the cost grows with depth.
        p.view->request_relayout(*text);
        p.view->update();
    }
}
BENCHMARK(NestBoxes)->Arg(4)->Arg(40)->Unit(benchmark::kMicrosecond);

}  // namespace
