// A film costs little more than converting its frames: on their way to the page they are copied once, and allocate
// nothing.
#include "controls/media/frame_exchange.h"
#include "graphics/video_frame.h"

#include <benchmark/benchmark.h>

#include <cstring>

namespace {

constexpr gool::size size{1280, 720};
const std::vector<tool::byte> frame(size_t(size.width) * size_t(size.height) * 3 / 2, 90);

void ConvertFrames(benchmark::State& state) {
    gool::bitmap picture(size, false);
    for (auto _ : state) gool::convert_video_frame(gool::video_format::i420, {frame.data(), frame.size()}, picture);
}
BENCHMARK(ConvertFrames);

void ConvertAndShowFrames(benchmark::State& state) {
    gool::bitmap picture(size, false);
    html::behavior::frame_exchange exchange;
    tool::handle<gool::bitmap> shown;
    gool::rect changed;
    for (auto _ : state) {
        gool::convert_video_frame(gool::video_format::i420, {frame.data(), frame.size()}, picture);
        const tool::slice<uint32_t> pixels = picture.pixels();
        std::memcpy(exchange.begin(size), pixels.data(), pixels.size() * 4);
        exchange.finish();
        exchange.show(shown, changed);
    }
}
BENCHMARK(ConvertAndShowFrames);

}  // namespace
