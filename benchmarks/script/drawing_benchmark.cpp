// A frame of 1,000 rectangles and 1,000 texts: drawn by a script it should take at most twice as long as by the same
// calls from C++.
#include "layout/text/text_layout.h"
#include "script/document_context.h"
#include "script/graphics/drawing_context.h"
#include "script/script_view.h"
#include "tests/graphics/canvas.h"

#include <benchmark/benchmark.h>

namespace {

// Draws the same frame of boxes and short texts from a script and from C++. Both put 40 items in a
// row, cycle through three colors and alternate between two fonts. A page holds the view and the
// picture that they draw to, and closes the view at the end. C++ makes its text layouts before the
// clock starts, while the script sets the font and passes the text anew for each item.
constexpr int count = 1000;

struct page {
    page() {
        view->on_size({800, 600});
        constexpr char markup[] = "<body style='font: 12px sans-serif'><script>1</script>";
        // One less than sizeof leaves out the zero that ends the literal.
        view->load_markup({reinterpret_cast<const tool::byte*>(markup), sizeof markup - 1}, "");
        view->update();
    }
    ~page() { view->close(); }

    const tool::handle<qjs::xview> view = new qjs::xview;
    tests::canvas picture{{800, 600}};
};

void DrawFromScript(benchmark::State& state) {
    page shown;
    qjs::context& c = *qjs::context::of(*shown.view->root());
    // The value of the text is its last expression, the arrow function. It is compiled once,
    // outside the measured loop.
    const qjs::hvalue frame = c.eval(
        "const colors = ['red', '#00F', 'rgb(0, 128, 0)'];"
        "(g => { for (let i = 0; i < 1000; i++) {"
        "  const x = i % 40 * 20, y = Math.floor(i / 40) * 24;"
        "  g.fillStyle = colors[i % 3]; g.fillRect(x, y, 18, 10);"
        "  g.font = i % 2 ? '10px sans-serif' : '12px serif';"
        "  g.fillText(`n${i}`, x, y + 20); } })",
        "benchmark");
    for (auto _ : state) {
        const auto on = tool::make_handle<qjs::drawing_context>(*shown.view, shown.view->root());
        // The turn lasts for one round. Declared after the drawing context it refers to, it is
        // destroyed before it.
        qjs::drawing_turn turn(*on, *shown.picture.graphics, gool::pointf{1, 1});
        c.call(frame.get(), JS_UNDEFINED, {qjs::hvalue(qjs::wrap(c, on))});
    }
    // A rectangle and its text count as one item, here and in C++.
    state.SetItemsProcessed(state.iterations() * count);
}

void DrawFromCpp(benchmark::State& state) {
    page shown;
    std::vector<tool::handle<gool::text_layout>> texts;
    for (int i = 0; i < count; ++i) {
        texts.push_back(new gool::text_layout(tool::wformat("n%d", i), shown.view->root()));
        texts.back()->set_font(i % 2 ? u"10px sans-serif" : u"12px serif");
    }
    const gool::argb colors[] = {gool::argb(0xFFFF0000), gool::argb(0xFF0000FF), gool::argb(0xFF008000)};
    gool::graphics& g = *shown.picture.graphics;
    for (auto _ : state) {
        for (int i = 0; i < count; ++i) {
            // Whole numbers are divided before the conversion, which matches Math.floor in the
            // script: item 41 lands at x = 20, y = 24.
            const float x = float(i % 40 * 20), y = float(i / 40 * 24);
            g.set_fill_color(colors[i % 3]);
            g.rectangle({x, y, x + 18, y + 10}, gool::paint_mode::fill);
            // Restores the graphics at the end of each pass. Otherwise the translations would add
            // up from text to text.
            gool::state_guard saved(g);
            g.translate(x, y + 10);
            g.draw_text(*texts[size_t(i)], 0, 0, colors[i % 3]);
        }
    }
    state.SetItemsProcessed(state.iterations() * count);
}

BENCHMARK(DrawFromCpp);
BENCHMARK(DrawFromScript);

}  // namespace
