// A line or a curve of a path, for those that go through it piece by piece.
#pragma once

#include "include/core/SkPathBuilder.h"
#include "include/core/SkPathIter.h"

#include <algorithm>

namespace xskia {

struct segment {
    SkPathVerb verb;
    float weight;
    int count;
    SkPoint points[4];  // the first is where the one before it ends

    explicit segment(const SkPathIter::Rec& r) : verb(r.fVerb), weight(r.fConicWeight), count(int(r.fPoints.size())) {
        std::copy(r.fPoints.begin(), r.fPoints.end(), points);
    }
    const SkPoint& end() const { return points[count - 1]; }
    SkRect box() const { return SkRect::BoundsOrEmpty({points, size_t(count)}); }
    void add_to(SkPathBuilder& path) const {
        switch (verb) {
            case SkPathVerb::kMove: path.moveTo(points[0]); break;
            case SkPathVerb::kQuad: path.quadTo(points[1], points[2]); break;
            case SkPathVerb::kConic: path.conicTo(points[1], points[2], weight); break;
            case SkPathVerb::kCubic: path.cubicTo(points[1], points[2], points[3]); break;
            case SkPathVerb::kLine:
            case SkPathVerb::kClose: path.lineTo(points[1]); break;
        }
    }
};

}  // namespace xskia
