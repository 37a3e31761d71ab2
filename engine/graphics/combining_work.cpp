/*
 * Estimates the work of combining two paths from the boxes around their segments. The segments of
 * both go into one list, so crossings within a path count too. Sorted by their tops, they are
 * swept downwards, and pairs of boxes that overlap add to the sum until it passes the limit.
 */
#include "graphics/combining_work.h"

#include "graphics/path.h"

#include <algorithm>
#include <vector>

namespace gool {

namespace {

struct line_box {
    float left, top, right, bottom;
    int weight;  // curves take longer to cut

    line_box(pointf at, int weight) : left(at.x), top(at.y), right(at.x), bottom(at.y), weight(weight) {}
    void add(pointf p) {
        left = std::min(left, p.x), right = std::max(right, p.x);
        top = std::min(top, p.y), bottom = std::max(bottom, p.y);
    }
};

void add_boxes(const path& p, std::vector<line_box>& all) {
    using enum path::segment_kind;
    pointf at, start;
    for (const path::segment& s : p.segments()) {
        const int count = s.kind == cubic ? 3 : s.kind == quadratic ? 2 : s.kind == close ? 0 : 1;
        // Closing draws a line back to the start of the figure, so it gets a box too.
        const pointf end = count ? s.points[count - 1] : start;
        line_box box(at, count == 3 ? 8 : count == 2 ? 4 : 1);
        box.add(end);
        for (int i = 0; i < count; ++i) box.add(s.points[i]);
        if (s.kind == move)
            start = end;
        else if (!std::isnan(box.top))
            all.push_back(box);
        at = end;
    }
}

}  // namespace

bool takes_long_to_combine(const path& a, const path& b) {
    std::vector<line_box> all;
    add_boxes(a, all);
    add_boxes(b, all);
    // Measured with tangles, rings, grids and thousands of small shapes: what this lets through takes a second or two.
    constexpr double most = 200'000, quick_pairs = 2000;
    // 20,000 boxes come to exactly 200,000 and go on to the sweep; one more is refused before the
    // sort.
    double work = double(all.size()) * double(all.size()) / quick_pairs;
    if (work > most) return true;
    std::ranges::sort(all, {}, &line_box::top);
    for (auto one = all.begin(); one != all.end() && work <= most; ++one) {
        // Later boxes begin no higher, so the first one that starts below this bottom ends the
        // search.
        for (auto other = one + 1; other != all.end() && other->top <= one->bottom; ++other) {
            if (other->left <= one->right && other->right >= one->left) work += std::max(one->weight, other->weight);
        }
    }
    return work > most;
}

}  // namespace gool
