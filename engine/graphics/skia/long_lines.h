// Lines through many points, as charts have them, and tangles of thousands.
#pragma once

class SkCanvas;
class SkPaint;
class SkPath;

namespace xskia {

// As the canvas's own drawPath.
void draw_path(SkCanvas&, const SkPath&, const SkPaint&);

// Whether to fill it would take whoever waits for that too long.
bool takes_too_long(const SkPath&);

// How many a row of pixels crosses, in the mean, when they are drawn that wide; 0 for simple paths.
float lines_in_row(const SkPath&, float stroke_width);

}  // namespace xskia
