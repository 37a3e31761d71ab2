/*
 * Keeps a list for each thread of rectangles with the view they belong to; painting adds to it, a
 * changed area is widened by those it touches, and they are dropped before they are painted again.
 */
#include "layout/paint/whole_areas.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace html {

namespace {

struct whole_area {
    // Only compared here, never followed.
    const view* in;
    gool::rect area;
    friend bool operator==(const whole_area&, const whole_area&) = default;
};
thread_local std::vector<whole_area> areas;
constexpr size_t most = 32;

}  // namespace

void note_whole_area(const view& v, const gool::rect& area) {
    const whole_area noted{&v, area};
    if (std::find(areas.begin(), areas.end(), noted) != areas.end()) return;
    // Hundreds cost more to tell apart than to paint together.
    const auto other = areas.size() < most ? areas.end() : std::ranges::find(areas, &v, &whole_area::in);
    // From 32 on, the first area of the same view grows instead; a view without one still gets an
    // entry.
    if (other == areas.end())
        areas.push_back(noted);
    else
        other->area = other->area.unite(area);
}

void note_if_askew(const view& v, const gool::affine_t& transform, const gool::rect& box) {
    auto counts = [](float n) { return std::abs(n) > 1e-5f; };
    const gool::affine_t& m = transform;
    // A quarter turn has a and d at 0, so it isn't askew.
    const bool is_askew = (counts(m.b) || counts(m.c)) && (counts(m.a) || counts(m.d));
    // Where there are hundreds, nobody sees the seams.
    if (is_askew && areas.size() < most) note_whole_area(v, gool::enclosing_rect(m.map_box(box.to_rectf())));
}

gool::rect include_whole_areas(const view& v, gool::rect area) {
    // Again from the start after growing, as the larger area may touch one that was passed before.
    for (bool grows = !area.is_empty(); grows;) {
        grows = false;
        for (const whole_area& w : areas) {
            if (w.in != &v || !w.area.overlaps(area) || area.unite(w.area) == area) continue;
            area = area.unite(w.area), grows = true;
        }
    }
    return area;
}

void forget_whole_areas(const view& v, const gool::rect& area) {
    // An empty area stands for the whole view.
    std::erase_if(areas, [&](const whole_area& w) { return w.in == &v && (area.is_empty() || w.area.overlaps(area)); });
}

}  // namespace html
