// Any bytes may be a picture. benchmarks/CMakeLists.txt says how to build it.
//   build/fuzz/bin/image_fuzzer -max_total_time=600 -max_len=20000 -rss_limit_mb=3000 build/corpus/images FOLDERS…
#include "graphics/animated_image.h"
#include "graphics/decoded_image.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    tool::handle<gool::image> image = gool::decode_image({data, size}, "");
    if (auto* movie = tool::as<gool::animated_image>(image.get())) {
        for (int i = 0; i < 8; ++i) movie->step(nullptr);
    }
    return 0;
}
