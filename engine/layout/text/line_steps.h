// Underlined text that is painted again. The paragraph library looks for the places of its lines each time.
#pragma once

#include "include/core/SkTextBlob.h"
#include "modules/skparagraph/include/ParagraphPainter.h"

#include <variant>
#include <vector>

namespace skia::textlayout {
class TextLine;
}

namespace html {

// What the library does to paint a line, for as long as that stays in its place. Inks are numbers: its colours may be
// others each time.
class line_steps {
    using painter = skia::textlayout::ParagraphPainter;

public:
    void paint(skia::textlayout::TextLine&, painter& with, SkPoint at);

private:
    struct letters {
        sk_sp<SkTextBlob> text;
        SkPoint at;
        painter::SkPaintOrID ink;
    };
    struct bar {  // under the text, or through it
        SkPoint from;
        SkRect area;
        painter::DecorationStyle style;
    };
    using steps = std::vector<std::variant<letters, bar>>;

    void repeat(painter& with) const;
    class recorder;

    steps steps_;
    SkPoint at_ = {};
    bool is_known_ = false;
};

}  // namespace html
