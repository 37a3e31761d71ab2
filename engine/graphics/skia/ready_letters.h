// Texts that are painted again where they were go from letter to pixels without a question to their fonts.
#pragma once

#include "graphics/skia/plain_frame.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkTextBlob.h"
#include "src/core/SkStrike.h"

#include <vector>

namespace xskia {

// Belongs to a line. Its letters are the drawing library's own pictures of them, which look as they always do.
class ready_letters {
public:
    // False where the canvas has to draw the text: for the first time, in another place or colour than the last time,
    // and wherever more has to be done than to copy letters into a frame in memory.
    bool draw(SkCanvas&, const SkTextBlob&, SkPoint at, const SkPaint&);

private:
    struct text {
        uint32_t id;
        SkPoint at;
        SkColor color;
        enum class state : uint8_t { seen_once, ready, not_for_us } is = state::seen_once;
        std::vector<mask> letters;
        std::vector<sk_sp<SkStrike>> fonts;  // which keep the letters

        bool read(const SkTextBlob&, const SkMatrix&, const SkPaint&, const SkSurfaceProps&);
    };

    std::vector<text> texts_;
};

}  // namespace xskia
