// Mixing pictures: "src-over" should take at most twice as long as the engine's own blending, which does the same.
#include "script/graphics/image_composition.h"

#include <benchmark/benchmark.h>

namespace {

constexpr gool::size size{1000, 1000};
const gool::rect all = gool::rect::at({}, size);

void Blend(benchmark::State& state) {
    gool::bitmap to(size, true, gool::argb(0xFF204060));
    const gool::bitmap from(size, true, gool::argb(0x80FF8000));
    for (auto _ : state) to.blend_from({}, from, all);
    state.SetItemsProcessed(state.iterations() * size.width * size.height);
}
BENCHMARK(Blend);

void Compose(benchmark::State& state, const char* operation) {
    gool::bitmap to(size, true, gool::argb(0xFF204060));
    const gool::bitmap from(size, true, gool::argb(0x80FF8000));
    qjs::pixel_mixer& mixer = *qjs::find_pixel_mixer(operation);
    for (auto _ : state) qjs::compose(to, {}, from, all, mixer);
    state.SetItemsProcessed(state.iterations() * size.width * size.height);
}
BENCHMARK_CAPTURE(Compose, src_over, "src-over");
BENCHMARK_CAPTURE(Compose, multiply, "multiply");
BENCHMARK_CAPTURE(Compose, soft_light, "soft-light");
BENCHMARK_CAPTURE(Compose, hue, "hue");

}  // namespace
