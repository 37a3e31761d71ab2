/*
 * Tells whether a point lies on the stroke of a path without outlining the whole of it. The search
 * walks the segments, gathers neighbouring ones near the point into a piece, and lets Skia outline
 * that piece and test it as soon as it is full, a far segment follows or the contour ends.
 */
#include "graphics/skia/stroke_search.h"

#include "foundation/patience.h"
#include "graphics/skia/path_segment.h"

#include "include/core/SkPaint.h"
#include "include/core/SkPathUtils.h"

#include <optional>

namespace xskia {

namespace {

// Outlines only what lies near the point: a path may have millions of lines.
class stroke_search {
public:
    stroke_search(SkPoint at, float width) : at_(at) {
        paint_.setStyle(SkPaint::kStroke_Style);
        paint_.setStrokeWidth(width);
        // A mitred corner reaches up to the miter limit times half the width: with Skia's default
        // of 4 and a width of 10, that is 20.
        reach_ = std::max(1.0f, paint_.getStrokeMiter()) * width / 2;
    }

    bool finds(const SkPath& path) {
        SkPathIter all = path.iter();
        std::optional<segment> first;
        while (const auto next = all.next()) {
            // Out of patience, the answer is no.
            if (tool::patience::is_over()) return false;
            const segment s(*next);
            const bool is_start = s.verb == SkPathVerb::kMove;
            if (is_start ? ends_contour() : add(s)) return true;
            if (is_start) first.reset();
            if (!is_start && !first && !is_point(s)) first = s;
            // The corner where it closes.
            if (s.verb == SkPathVerb::kClose && first && (add(*first) || ends_contour())) return true;
        }
        return ends_contour();
    }

private:
    // Lines without a length have no part in corners.
    static bool is_point(const segment& s) {
        return std::all_of(s.points + 1, s.points + s.count,
                           [&](SkPoint p) { return (p - s.points[0]).length() <= SK_ScalarNearlyZero; });
    }

    // The corner before each segment counts as a part of it.
    bool add(const segment& s) {
        // before_ stays as it is, so the corner is formed by the segments on both sides of the
        // point.
        if (is_point(s)) return false;
        constexpr int most = 32;
        bool is_found = false;
        if (s.box().makeOutset(reach_, reach_).contains(at_.x(), at_.y())) {
            if (!in_piece_++) {
                // The segment before comes along for the corner, so cutting at 32 loses none
                // between two pieces.
                piece_.moveTo((before_ ? *before_ : s).points[0]);
                if (before_) before_->add_to(piece_);
            }
            s.add_to(piece_);
            is_found = in_piece_ == most && ends_piece();
        } else {
            is_found = ends_piece();
        }
        before_ = s;
        return is_found;
    }

    bool ends_piece() {
        if (!std::exchange(in_piece_, 0)) return false;
        return skpathutils::FillPathWithPaint(piece_.detach(), paint_).contains(at_.x(), at_.y());
    }
    bool ends_contour() {
        // The next contour must not get a corner with this one.
        before_.reset();
        return ends_piece();
    }

    const SkPoint at_;
    SkPaint paint_;
    float reach_;  // of a corner, from the middle of the line
    std::optional<segment> before_;
    SkPathBuilder piece_;
    int in_piece_ = 0;
};

}  // namespace

bool stroke_contains(const SkPath& path, SkPoint at, float width) {
    // A width of zero or less finds nothing.
    const bool is_near = width > 0 && path.getBounds().makeOutset(width, width).contains(at.x(), at.y());
    return is_near && stroke_search(at, width).finds(path);
}

}  // namespace xskia
