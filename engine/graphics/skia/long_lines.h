// Lines through many points, as charts have them, and tangles of thousands.
#pragma once

class SkCanvas;
class SkPaint;
class SkPath;

namespace xskia {

// As the canvas's own drawPath.
void draw_path(SkCanvas&, const SkPath&, const SkPaint&);

}  // namespace xskia
