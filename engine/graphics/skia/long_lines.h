// Lines through many points, as charts have them.
#pragma once

class SkCanvas;
class SkPaint;
class SkPath;

namespace xskia {

// As the canvas's own drawPath.
void draw_path(SkCanvas&, const SkPath&, const SkPaint&);

}  // namespace xskia
