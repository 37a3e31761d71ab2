// Painting a table again, with and without a kept picture of it.
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

// The argument chooses the table's style: 1 adds "layer: force", 0 leaves it out. All else is the
// same, so the two times can be compared.
void PaintAgain(benchmark::State& state) {
    const bool is_kept = state.range(0);
    std::string markup =
        std::string("<html><style>body { margin: 0 } td { border: 1px solid gray }</style><body><table") +
        (is_kept ? " style='layer: force'>" : ">");
    for (int row = 0; row < 50; ++row) {
        markup += "<tr>";
        // Cells and rows are left open, as HTML allows; the next tag closes them.
        for (int column = 0; column < 10; ++column) markup += "<td>cell " + std::to_string(row * column);
    }
    tool::handle<html::view> view = new html::view;
    view->on_size({1280, 1400});
    view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    // The table has to be laid out before its border box can be asked for.
    view->update();
    // The view shows the table and nothing beside it.
    const gool::size size = view->root()->select_first(u"table")->get_border_box(*view).size();
    view->on_size(size);
    view->update();
    tool::handle<gool::bitmap> pixels = new gool::bitmap(size, false);
    auto graphics = view->application().create_graphics_for_image(*pixels, gool::color(255, 255, 255));
    // Painted once before the timing, so that what is made only at the first painting, such as a
    // kept picture, isn't counted.
    view->render(*graphics, {});
    for (auto _ : state) view->render(*graphics, {});
    view->close();
}
BENCHMARK(PaintAgain)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
