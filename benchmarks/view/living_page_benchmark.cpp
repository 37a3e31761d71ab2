// Pages that change all day: what they cost and take later is what they did at first.
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/bitmap.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <string>

namespace {

using html::element;

// Holds a view for the length of one benchmark: the constructor loads and lays out the markup, the
// destructor closes the view.
class shown_page {
public:
    explicit shown_page(const std::string& markup) {
        view->on_size({1000, 800});
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        update();
    }
    ~shown_page() { view->close(); }

    // One update can leave work for another, so this goes on until the view reports that nothing
    // is left.
    void update() {
        while (view->update()) {
        }
    }
    void set(element& e, int attribute, const std::string& value) {
        e.set_attribute(attribute, tool::utf8::to_wide_string(tool::chars(value)), view.get());
    }
    // The selector must match something, as the result is dereferenced without a test.
    element& find(tool::wchars selector) { return *view->root()->select_first(selector); }
    void show(element& place, const std::string& fragment) {
        view->set_element_html(place, {reinterpret_cast<const tool::byte*>(fragment.data()), fragment.size()}, "");
        update();
    }

    const tool::handle<html::view> view = new html::view;
};

// The second number in statm is the count of resident pages. They are taken as 4096 bytes each, so
// 25,000 pages give 102.4 MB. Where the file cannot be read, the result is 0.
double megabytes_in_use() {
    std::ifstream file("/proc/self/statm");
    double total = 0, resident = 0;
    file >> total >> resident;
    return resident * 4096 / 1e6;
}

// Each with rules of its own, after many that have gone.
void ShowFragment(benchmark::State& state) {
    shown_page page("<h1>Title</h1><div id=place></div>");
    element& place = page.find(u"#place");
    int number = 0;
    // Each call counts up and uses a class name not seen before, such as c1 and then c2, so no
    // fragment can reuse the rules of an earlier one. It replaces what the last call put in the
    // same place.
    auto show_next = [&] {
        const std::string name = "c" + std::to_string(++number);
        page.show(place, "<style>." + name + " { color: red } ." + name +
                             " > b { padding: 3px }</style><p class=" + name + ">one <b>two</b><p>three");
    };
    while (number < state.range(0)) show_next();
    for (auto _ : state) show_next();
}
// The number of iterations is fixed so that both runs time the same amount of work at a known age:
// fragments 1 to 1000 in one, 7001 to 8000 in the other.
BENCHMARK(ShowFragment)->ArgName("before")->Arg(0)->Arg(7000)->Iterations(1000)->Unit(benchmark::kMicrosecond);

// Cards of one width, each as high as its text, with a shadow of its own colour.
void RepaintCards(benchmark::State& state) {
    std::string markup = "<style>div { float: left; width: 90px; margin: 5px }</style>";
    for (int i = 0; i < state.range(0); ++i) {
        const std::string n = std::to_string(i);
        // Card 5 is 45px high with a shadow of rgb(0,0,5). No two cards share both height and
        // colour, so one card's shadow cannot serve for another.
        markup += "<div style='height:" + std::to_string(40 + i) + "px;box-shadow:0 2px 20px rgb(0,0," + n + ")'>" + n +
                  "</div>";
    }
    shown_page page(markup);
    tool::handle<gool::bitmap> picture = new gool::bitmap({1000, 800}, true);
    // Painted once before timing, so that what only the first picture needs is not counted.
    page.view->render_to_image(*picture);
    for (auto _ : state) page.view->render_to_image(*picture);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(RepaintCards)->ArgName("cards")->Arg(20)->Arg(60)->Unit(benchmark::kMillisecond);

// Every paragraph matches through the heading before all of them, so the last one is thousands of
// siblings away from it. If each had to walk back there, the items per second would fall from 2000
// to 8000 paragraphs.
void StyleWhatFollowsAHeading(benchmark::State& state) {
    std::string markup = "<style>h2 ~ p { color: red }</style><h2>Heading</h2>";
    for (int i = 0; i < state.range(0); ++i) markup += "<p>text</p>";
    shown_page page(markup);
    auto all = page.view->root()->select_all(u"p");
    for (auto _ : state) {
        page.view->root()->reset_subtree_style();
        // Asking for the style makes the view work it out again after the reset; without this, the
        // loop would time the reset alone.
        for (const auto& e : all) benchmark::DoNotOptimize(&e->used_style(*page.view));
    }
    state.SetItemsProcessed(state.iterations() * all.size());
}
BENCHMARK(StyleWhatFollowsAHeading)->ArgName("paragraphs")->Arg(2000)->Arg(8000)->Unit(benchmark::kMillisecond);

void LayOutFloats(benchmark::State& state) {
    std::string markup = "<style>div { float: left; width: 90px }</style>";
    for (int i = 0; i < state.range(0); ++i) markup += "<div>text</div>";
    shown_page page(markup);
    int width = 1000;
    for (auto _ : state) {
        // The width alternates: 1990 - 1000 is 990, and 1990 - 990 is 1000 again. Each size
        // differs from the last, so the floats cannot keep their layout.
        page.view->on_size({width = 1990 - width, 800});
        page.update();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(LayOutFloats)->ArgName("floats")->Arg(2000)->Arg(8000)->Unit(benchmark::kMillisecond);

void PaintOutlinesInText(benchmark::State& state) {
    std::string markup = "<style>b { outline: 1px solid red }</style><p>";
    for (int i = 0; i < state.range(0); ++i) markup += "<b>text</b> ";
    shown_page page(markup);
    tool::handle<gool::bitmap> picture = new gool::bitmap({1000, 800}, true);
    for (auto _ : state) page.view->render_to_image(*picture);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(PaintOutlinesInText)->ArgName("elements")->Arg(2000)->Arg(8000)->Unit(benchmark::kMillisecond);

// A picture, a gradient and a length of one element are other ones each time. Tells what the process takes, in MB.
void ChangeForWeeks(benchmark::State& state) {
    shown_page page("<img><div style='width:50px;height:50px'></div>");
    element &img = page.find(u"img"), &div = page.find(u"div");
    tool::handle<gool::bitmap> picture = new gool::bitmap({200, 200}, true);
    // These changes come before timing and let memory settle, so that the first figure is a fair
    // base for the later one.
    constexpr int first = 5000;
    int i = 0;
    auto change = [&] {
        // Change 300 gives rgb(44,1,9), as 300 % 256 is 44 and 300 / 256 is 1. Colours come round
        // after 65,536 changes, but the number n never repeats.
        const std::string n = std::to_string(++i),
                          color = "rgb(" + std::to_string(i % 256) + "," + std::to_string(i / 256 % 256) + ",9)";
        page.set(img, html::attr::src,
                 "data:image/svg+xml,<svg width='20' height='20'><rect width='" + n + "'/></svg>");
        page.set(div, html::attr::style,
                 "width:50px;height:50px;position:relative;left:" + n + "px;background-image:linear-gradient(" + color +
                     ",red)");
        page.update();
        page.view->render_to_image(*picture);
    };
    while (i < first) change();
    state.counters["MB at first"] = megabytes_in_use();
    double most = 0;
    for (auto _ : state) {
        change();
        // Reading the file at each change would disturb the timing, so it is read every 1000th
        // time and the highest value is kept.
        if (i % 1000 == 0) most = std::max(most, megabytes_in_use());
    }
    state.counters["MB later"] = most;
}
// With the 5000 before them, these make 100,000 changes, and 95 readings of memory.
BENCHMARK(ChangeForWeeks)->Iterations(95000)->Unit(benchmark::kMicrosecond);

}  // namespace
