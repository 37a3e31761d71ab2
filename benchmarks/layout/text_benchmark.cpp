// One paragraph of several scripts: shaped once, then broken into lines, painted and asked for positions.
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "platform/application.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

std::string mixed_text(int64_t characters) {
    constexpr std::string_view piece =
        "Interfaces speak many languages: أهلا وسهلا بكم في هذه الصفحة, 界面会说许多语言，"
        "Привет всем читателям, and some of them laugh 🐕. ";
    constexpr int piece_length = 130;
    std::string text;
    // Counts in steps of a piece's length in characters, as the string's size is in bytes, of
    // which the letters beyond ASCII take several. Pieces are added whole: 7000 characters make 54
    // of them.
    for (int64_t i = 0; i < characters; i += piece_length) text += piece;
    return text;
}

// A page whose first p is the block under test. It is laid out on construction, so the loops start
// from a finished paragraph, and closed at the end.
class paragraph {
public:
    explicit paragraph(int64_t characters) : paragraph("<html><body><p>" + mixed_text(characters)) {}
    explicit paragraph(const std::string& markup) {
        view->on_size({800, 600});
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        view->update();
        block = view->root()->select_first(u"p");
    }
    ~paragraph() { view->close(); }

    tool::handle<html::view> view = new html::view;
    // A plain pointer, good only while the view keeps its document. The page of ShowAListing has
    // no p, and nothing there uses this.
    html::element* block;
};

// As much text, as much time.
void ShowAListing(benchmark::State& state) {
    std::string markup = "<html><body><pre>";
    // The shift binds tighter than the comparison: an argument of 4 asks for 4 << 20, that is
    // 4,194,304 bytes.
    for (int i = 0; int(markup.size()) < state.range(0) << 20; ++i)
        markup += "\tif (line == " + std::to_string(i) + ") return \"source\";\n";
    // Times loading, laying out and closing together, as the paragraph lives for one iteration.
    for (auto _ : state) paragraph p(markup);
}
BENCHMARK(ShowAListing)->Arg(1)->Arg(4)->Name("Text/show_listing_mb")->Unit(benchmark::kMillisecond);

void Shape(benchmark::State& state) {
    paragraph p(state.range(0));
    for (auto _ : state) {
        // Dropping the kept paragraph is what makes the next call shape the text again; otherwise
        // it would find the work done.
        html::ensure_text(*p.view, *p.block)->paragraph.reset();
        html::ensure_text(*p.view, *p.block);
    }
}
BENCHMARK(Shape)->Arg(7000)->Arg(30'000)->Name("Text/shape")->Unit(benchmark::kMillisecond);

// As quick in a font that lacks the letters as when the style names one that has them.
void ShapeHebrew(benchmark::State& state) {
    // With 1, a font that has the letters comes first. With 0, only Arial is named and the letters
    // may have to come from a font the style doesn't name.
    const std::string fonts = state.range(0) ? "DejaVu Sans, Arial" : "Arial";
    std::string markup = "<html><body><p style='font-family: " + fonts + "'>";
    for (int i = 0; i < 5000; ++i) markup += "אבגד ";
    paragraph p(markup);
    for (auto _ : state) {
        html::ensure_text(*p.view, *p.block)->paragraph.reset();
        html::ensure_text(*p.view, *p.block);
    }
}
BENCHMARK(ShapeHebrew)->ArgName("names_the_font")->Arg(0)->Arg(1)->Name("Text/shape_hebrew");

// Each letter runs the other way than the one before. Four times as many take four times as long.
void ShapeTurns(benchmark::State& state) {
    std::string markup = "<html><body><p>";
    // Each step adds two letters, one of each direction, hence i += 2: an argument of 2000 gives
    // 1000 pairs and 2000 letters.
    for (int i = 0; i < state.range(0); i += 2) markup += "אa";
    paragraph p(markup);
    for (auto _ : state) {
        html::ensure_text(*p.view, *p.block)->paragraph.reset();
        html::ensure_text(*p.view, *p.block);
    }
}
BENCHMARK(ShapeTurns)->Arg(2000)->Arg(8000)->Arg(32'000)->Name("Text/shape_turns")->Unit(benchmark::kMillisecond);

void BreakLines(benchmark::State& state) {
    paragraph p(state.range(0));
    int width = 500;
    // Only the width changes, first to 700 and then back to 500, and the shaped text isn't dropped
    // as in Shape. What is timed is the breaking.
    for (auto _ : state) p.block->set_width(*p.view, width = width == 500 ? 700 : 500);
}
BENCHMARK(BreakLines)->Arg(7000)->Arg(30'000)->Name("Text/break_lines")->Unit(benchmark::kMillisecond);

void PaintTenLines(benchmark::State& state) {
    paragraph p(state.range(0));
    // Room for about ten lines. The paragraph is drawn from its top, and what lies below 170
    // pixels has no place in the bitmap.
    tool::handle<gool::bitmap> pixels = new gool::bitmap({800, 170}, false);
    auto graphics = p.view->application().create_graphics_for_image(*pixels, gool::color(255, 255, 255));
    for (auto _ : state) html::draw_text(*p.view, *p.block, *graphics, {0, 0});
}
BENCHMARK(PaintTenLines)->Arg(7000)->Name("Text/paint_ten_lines")->Unit(benchmark::kMillisecond);

void FindPosition(benchmark::State& state) {
    paragraph p(state.range(0));
    int x = 0;
    // x runs from 0 to 699 and starts over, at one height, so that successive questions aren't for
    // the same point.
    for (auto _ : state) benchmark::DoNotOptimize(html::find_position(*p.view, *p.block, {x++ % 700, 300}));
}
BENCHMARK(FindPosition)->Arg(7000)->Name("Text/find_position")->Unit(benchmark::kMillisecond);

}  // namespace
