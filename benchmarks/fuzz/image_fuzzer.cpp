// Any bytes may be a picture. To build and run it, from the top of the tree, with SKIA as setup/setup prints it:
//   clang++-19 -std=c++20 -g -O1 -fsanitize=fuzzer,address,undefined -fno-sanitize=vptr -Iengine -isystem $SKIA
//     -DSK_RELEASE -DSK_R32_SHIFT=16 -DSK_GANESH -DSK_GL -include setup/skia_without_asan.h -fuse-ld=lld-19
//     -Wl,--unresolved-symbols=ignore-all benchmarks/fuzz/image_fuzzer.cpp engine/graphics/images/*.cpp
//     engine/graphics/{bitmap,image}.cpp engine/graphics/skia/skia_access.cpp engine/foundation/*.cpp
//     $SKIA/out/rel/lib{skia,skcms}.a -lfreetype -lfontconfig -lharfbuzz -lharfbuzz-subset -lpng -ljpeg -lwebp
//     -lwebpdemux -lwebpmux -lexpat -lEGL -lGLESv2 -licuuc -licui18n -lz -luv -lhunspell-1.7 -lminizip -lmbedcrypto
//     -o build/image_fuzzer
//   build/image_fuzzer -max_total_time=600 -max_len=20000 -rss_limit_mb=3000 build/corpus FOLDERS_WITH_PICTURES…
#include "graphics/animated_image.h"
#include "graphics/decoded_image.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    tool::handle<gool::image> image = gool::decode_image({data, size}, "");
    if (auto* movie = tool::as<gool::animated_image>(image.get())) {
        for (int i = 0; i < 8; ++i) movie->step(nullptr);
    }
    return 0;
}
