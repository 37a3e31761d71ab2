// Any bytes may be a picture. benchmarks/CMakeLists.txt says how to build it.
//   build/fuzz/bin/image_fuzzer -max_total_time=600 -max_len=70000 -rss_limit_mb=3000 build/corpus/images FOLDERS…
// What takes a hundred times as long as its size explains counts as a crash.
#include "graphics/animated_image.h"
#include "graphics/decoded_image.h"
#include "graphics/image_codec.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <string>

namespace {

double seconds() {
    timespec t;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return double(t.tv_sec) + double(t.tv_nsec) * 1e-9;
}

// A photograph with the notes of a camera: three directories of tagged values, which random changes lead astray.
std::string photograph(bool little_endian) {
    tool::handle<gool::bitmap> picture = new gool::bitmap({16, 8}, false);
    const tool::array<tool::byte> bytes = gool::encode_image(*picture, gool::image::file_format::jpeg, 90);
    const std::string jpeg(reinterpret_cast<const char*>(bytes.begin()), size_t(bytes.size()));
    std::string notes("Exif\0\0", 6);
    auto add = [&](uint32_t n, int size) {
        for (int i = 0; i < size; ++i) notes += char(n >> 8 * (little_endian ? i : size - 1 - i));
    };
    notes += little_endian ? "II" : "MM";
    add(42, 2), add(8, 4);
    for (uint32_t directory = 0; directory < 3; ++directory) {
        add(2, 2);
        add(directory == 2 ? 0x0112
            : directory    ? 0xA005
                           : 0x8769,
            2),
            add(4, 2), add(1, 4), add(8 + 30 * (directory + 1), 4);
        add(0x010F, 2), add(2, 2), add(4, 4), add(0, 4);
        add(0, 4);
    }
    const size_t length = notes.size() + 2;
    return jpeg.substr(0, 2) + "\xFF\xE1" + char(length >> 8) + char(length) + notes + jpeg.substr(2);
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int* count, char*** words) {
    for (int i = 1; i < *count; ++i) {
        const std::filesystem::path folder = (*words)[i];
        if (!std::filesystem::is_directory(folder)) continue;
        std::ofstream(folder / "photograph-le.jpg") << photograph(true);
        std::ofstream(folder / "photograph-be.jpg") << photograph(false);
        break;
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const double start = seconds();
    tool::handle<gool::image> image = gool::decode_image({data, size}, "");
    double pixels = image ? double(image->get_size().width) * image->get_size().height : 0;
    if (auto* movie = tool::as<gool::animated_image>(image.get())) {
        pixels *= 8 + movie->frame_count();
        for (int i = 0; i < 8; ++i) movie->step(nullptr);
    }
    // A byte of a GIF may stand for thousands of pixels, of which a broken file shows none.
    if (!image && size > 3 && !std::memcmp(data, "GIF", 3)) pixels = 100 * double(size);
    // What files of all formats take at the most, in this build.
    const double explained = 1e-3 + double(size) * 1e-6 + pixels * 1e-7;
    if (const double taken = seconds() - start; taken > 100 * explained) {
        std::fprintf(stderr, "%.1f s for %zu bytes and %.0f pixels\n", taken, size, pixels);
        std::abort();
    }
    return 0;
}
