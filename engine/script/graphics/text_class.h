// Graphics.Text, a block of text that scripts style, measure and draw, and what measuring a text gives.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

// In pixels of the page, from the point where the text would be drawn.
struct text_metrics {
    gool::rectf box;
    float width, font_ascent, font_descent;
};

// Nobody can end the work on a single text: the longest ones throw om::range_error for those without all the time.
void need_short_text(tool::wchars);

void declare_text_classes(JSContext*);

}  // namespace qjs
