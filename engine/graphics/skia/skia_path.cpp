/*
 * Collects figures in a Skia path builder and answers questions about their shape. Methods that
 * change the path reach the builder through edit(), which drops the finished SkPath; sk_path()
 * makes it again when a question or a drawing needs it. The start of the current figure is kept
 * beside the builder, because after a close the next segment goes on from there, while the
 * builder's last point is still the one before the close.
 */
#include "graphics/skia/skia_path.h"

#include "graphics/path_mapping.h"
#include "graphics/skia/long_lines.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/stroke_search.h"

#include "include/core/SkContourMeasure.h"
#include "include/pathops/SkPathOps.h"

#include <numbers>

namespace xskia {

namespace {

constexpr float degrees = 180 / std::numbers::pi_v<float>;

gool::pointf to_point(SkPoint p) { return {p.x(), p.y()}; }

// Where the last figure begins: relative segments after its end start there.
SkPoint last_start(const SkPath& source) {
    SkPoint points[4], start{0, 0};
    SkPath::RawIter iterator(source);
    for (SkPath::Verb verb; (verb = iterator.next(points)) != SkPath::kDone_Verb;) {
        if (verb == SkPath::kMove_Verb) start = points[0];
    }
    return start;
}

}  // namespace

path::path(const SkPath& source) : builder_(source), figure_start_(last_start(source)) {}

SkPathBuilder& path::edit() {
    built_.reset();
    return builder_;
}

bool path::is_closed() const { return !builder_.isEmpty() && builder_.verbs().back() == SkPathVerb::kClose; }

SkPoint path::origin_of(bool relative) const {
    if (!relative) return {0, 0};
    gool::pointf p = current_point();
    return {p.x, p.y};
}

const SkPath& path::sk_path() const {
    if (!built_) built_ = builder_.snapshot();
    return *built_;
}

void path::reset() {
    edit().reset();
    figure_start_ = {0, 0};
}

void path::move_to(float x, float y, bool relative) {
    figure_start_ = origin_of(relative) + SkPoint{x, y};
    edit().moveTo(figure_start_);
}

// edit() runs before its argument is worked out, so origin_of must not call sk_path(): the path
// made there would outlive this change and lack the new line.
void path::line_to(float x, float y, bool relative) { edit().lineTo(origin_of(relative) + SkPoint{x, y}); }

void path::quadratic_to(float x, float y, float cx, float cy, bool relative) {
    // The end comes first among the parameters but last in Skia; both points count from the same
    // origin, not one from the other.
    SkPoint origin = origin_of(relative);
    edit().quadTo(origin + SkPoint{cx, cy}, origin + SkPoint{x, y});
}

void path::bezier_to(float x, float y, float c1x, float c1y, float c2x, float c2y, bool relative) {
    SkPoint origin = origin_of(relative);
    edit().cubicTo(origin + SkPoint{c1x, c1y}, origin + SkPoint{c2x, c2y}, origin + SkPoint{x, y});
}

void path::arc(float cx, float cy, float rx, float ry, float start, float sweep) {
    // Skia would compare the arc's start with the last point before the close.
    if (is_closed()) edit().moveTo(figure_start_);
    bool is_first = is_empty();
    // Angles come in radians: a start of 0 and a sweep of pi / 2 go from (cx + rx, cy) through 90
    // degrees. With false, Skia joins the arc to the last point by a line instead of beginning a
    // figure.
    edit().arcTo({cx - rx, cy - ry, cx + rx, cy + ry}, start * degrees, sweep * degrees, false);
    // Only Skia knows the arc's first point, so it is read back; the arc may also have added
    // nothing.
    if (is_first && !is_empty()) figure_start_ = builder_.points()[0];
}

void path::arc_to(float x, float y, float rx, float ry, float rotation, bool large, bool clockwise, bool relative) {
    edit().arcTo({rx, ry}, rotation * degrees, large ? SkPathBuilder::kLarge_ArcSize : SkPathBuilder::kSmall_ArcSize,
                 clockwise ? SkPathDirection::kCW : SkPathDirection::kCCW, origin_of(relative) + SkPoint{x, y});
}

void path::close() { edit().close(); }

void path::set_fill_rule(bool even_odd) {
    edit().setFillType(even_odd ? SkPathFillType::kEvenOdd : SkPathFillType::kWinding);
}

gool::rectf path::bounds() const {
    const SkRect& r = sk_path().getBounds();
    return {r.left(), r.top(), r.right(), r.bottom()};
}

gool::pointf path::current_point() const {
    if (is_empty()) return {};
    // After (0, 0), (10, 0), (10, 10) and a close the point is (0, 0), though the builder still
    // ends with (10, 10).
    return to_point(is_closed() ? figure_start_ : builder_.points().back());
}

bool path::fill_contains(float x, float y) const { return sk_path().contains(x, y); }

float path::length() const {
    float sum = 0;
    // With false, open figures stay open; a closed one counts its closing line as well.
    SkContourMeasureIter figures(sk_path(), false);
    while (const sk_sp<SkContourMeasure> figure = figures.next()) sum += figure->length();
    return sum;
}

float path::lines_in_row() const { return xskia::lines_in_row(sk_path(), 0); }

gool::path::place path::place_after(float distance) const {
    distance = std::max(distance, 0.0f);
    SkContourMeasureIter figures(sk_path(), false);
    SkPoint at{0, 0};
    SkVector way{1, 0};
    while (const sk_sp<SkContourMeasure> figure = figures.next()) {
        // Asking at the end of a figure that is too short leaves at and way there, which is the
        // answer when no figure follows. With figures of 10 and 20, a distance of 15 is 5 into the
        // second.
        if (figure->getPosTan(std::min(distance, figure->length()), &at, &way) && distance <= figure->length()) break;
        distance -= figure->length();
    }
    return {{at.x(), at.y()}, std::atan2(way.y(), way.x())};
}

int path::stroke_contains(float x, float y, float width) const {
    return xskia::stroke_contains(sk_path(), {x, y}, width);
}

tool::array<path::segment> path::segments() const {
    tool::array<segment> result;
    SkPath::RawIter iterator(sk_path());
    SkPoint p[4];
    for (SkPath::Verb verb; (verb = iterator.next(p)) != SkPath::kDone_Verb;) {
        switch (verb) {
            case SkPath::kMove_Verb: result.push({segment_kind::move, {to_point(p[0])}}); break;
            case SkPath::kLine_Verb: result.push({segment_kind::line, {to_point(p[1])}}); break;
            case SkPath::kQuad_Verb: result.push({segment_kind::quadratic, {to_point(p[1]), to_point(p[2])}}); break;
            case SkPath::kConic_Verb: {
                // Four quadratics follow an arc within a hundredth of its radius.
                constexpr int power = 2;
                // Neighbours share their ends, so four curves take 1 + 2 * 4 = 9 points; curve i
                // has its control at 2i + 1 and its end at 2i + 2.
                SkPoint quads[1 + 2 * (1 << power)];
                int count = SkPath::ConvertConicToQuads(p[0], p[1], p[2], iterator.conicWeight(), quads, power);
                for (int i = 0; i < count; ++i)
                    result.push({segment_kind::quadratic, {to_point(quads[2 * i + 1]), to_point(quads[2 * i + 2])}});
                break;
            }
            case SkPath::kCubic_Verb:
                result.push({segment_kind::cubic, {to_point(p[1]), to_point(p[2]), to_point(p[3])}});
                break;
            default: result.push({segment_kind::close, {}}); break;
        }
    }
    return result;
}

void path::append(const path& piece, const SkMatrix& matrix) {
    if (piece.is_empty()) return;
    // The copy is made before edit(), so a path can be appended to itself.
    const SkPath mapped = piece.sk_path().makeTransform(matrix);
    if (is_closed()) edit().moveTo(figure_start_);  // Skia would go on from the last point before the close
    const bool is_first = is_empty();
    // Extending draws a line to the piece's first point in place of its move, so the current
    // figure goes on.
    edit().addPath(mapped, is_first ? SkPath::kAppend_AddPathMode : SkPath::kExtend_AddPathMode);
    const SkPoint start = last_start(mapped);
    // The old start stays while the piece only prolongs the current figure; a start other than its
    // first point belongs to a later figure.
    if (is_first || start != mapped.getPoint(0)) figure_start_ = start;
}

void path::offset(float dx, float dy) {
    edit().offset(dx, dy);
    // A relative segment after a close would otherwise begin at the old place.
    figure_start_.offset(dx, dy);
}

tool::handle<gool::path> path::combine(boolean_operation operation, const gool::path& other) const {
    SkPathOp code = operation == boolean_operation::intersect  ? kIntersect_SkPathOp
                    : operation == boolean_operation::exclude  ? kXOR_SkPathOp
                    : operation == boolean_operation::subtract ? kDifference_SkPathOp
                                                               : kUnion_SkPathOp;
    // Where Skia finds no result, the path is empty.
    return new path(Op(sk_path(), xskia::sk_path(other), code).value_or(SkPath()));
}

tool::handle<gool::path> path::scaled(float sx, float sy) const {
    SkMatrix matrix = SkMatrix::Scale(sx, sy);
    return new path(builder_.snapshot(&matrix));
}

}  // namespace xskia

void gool::append_path(path& to, const path& piece, const affine_t& transform) {
    static_cast<xskia::path&>(to).append(static_cast<const xskia::path&>(piece), xskia::to_sk(transform));
}

bool gool::fills_even_odd(const path& p) { return xskia::sk_path(p).getFillType() == SkPathFillType::kEvenOdd; }
