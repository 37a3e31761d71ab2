// Whether a line along a path covers a point.
#pragma once

class SkPath;
struct SkPoint;

namespace xskia {

bool stroke_contains(const SkPath&, SkPoint, float width);

}  // namespace xskia
