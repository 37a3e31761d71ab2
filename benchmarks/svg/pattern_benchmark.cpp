// Patterns whose shapes are filled with patterns: each tile more takes as long as the one before.
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

// Makes a chain of one to four patterns, then times loading it into a new view and drawing it to a
// bitmap. Each pattern holds six rectangles filled with the next pattern. If each fill drew its
// tile anew, four levels would come to 6 * 6 * 6 * 6 = 1,296 red rectangles.
void FillTilesWithTiles(benchmark::State& state) {
    const auto depth = state.range(0);
    std::string markup = "<html><body><svg width=400 height=400>";
    for (int i = 0; i < depth; ++i) {
        // With a depth of 3, p0 is filled with p1, p1 with p2, and p2 with red, which ends the
        // chain.
        const std::string fill = i + 1 < depth ? "url(#p" + std::to_string(i + 1) + ")" : "red";
        markup += "<pattern id=p" + std::to_string(i) + " patternUnits=userSpaceOnUse width=3000 height=3000>";
        for (int x = 0; x < 6; ++x)
            markup += "<rect x=" + std::to_string(x) + " width=3000 height=3000 fill='" + fill + "' />";
        markup += "</pattern>";
    }
    markup += "<rect width=400 height=400 fill='url(#p0)' /></svg>";
    tool::handle<gool::bitmap> pixels = new gool::bitmap({800, 600}, false);
    for (auto _ : state) {
        // A new view for each round parses the markup again, so no round profits from a document
        // of the one before.
        tool::handle<html::view> view = new html::view;
        view->on_size({800, 600});
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        view->update();
        auto graphics = view->application().create_graphics_for_image(*pixels, gool::color(255, 255, 255));
        view->root()->draw(*view, *graphics, {0, 0});
        view->close();
    }
}
BENCHMARK(FillTilesWithTiles)->DenseRange(1, 4)->Name("Svg/tiles_in_tiles")->Unit(benchmark::kMillisecond);

}  // namespace
