/*
 * Grants or refuses filters by what they cost. The first filter_work alive on a thread holds the
 * running total, and take() weighs each request against it and against the steps already booked on
 * the tiles beneath. Only granted work is booked, so a refusal leaves both records as they were.
 */
#include "graphics/filter_work.h"

namespace gool {

namespace {

constexpr int tile = 64;
int tiles_in(int length) { return (length + tile - 1) / tile; }

}  // namespace

thread_local filter_work* filter_work::now_;

filter_work::filter_work() {
    // A nested one stays unregistered, so its work counts towards the outer total.
    if (!now_) now_ = this;
}
filter_work::~filter_work() {
    if (now_ == this) now_ = nullptr;
}

// The index isn't checked: steps_ must be sized for the target and the area must lie inside it.
template <class Do>
void filtered_places::each_tile(const rect& area, size target, Do&& act) {
    if (area.is_empty()) return;
    const int columns = tiles_in(target.width);
    for (int y = area.top / tile; y < tiles_in(area.bottom); ++y) {
        for (int x = area.left / tile; x < tiles_in(area.right); ++x) {
            const rect here = rect::at({x * tile, y * tile}, {tile, tile}).intersect(area);
            act(steps_[size_t(y) * size_t(columns) + size_t(x)], float(here.width() * here.height()));
        }
    }
}

bool filtered_places::take(const rect& wanted, double steps, size target) {
    // Some tenths of a second, wherever they are spent. Then it counts how often a place was filtered.
    constexpr double unnoticed = 5e7, most = 1e9, steps_of_place = 40, steps_of_filter = 100;
    filter_work* const all = filter_work::now_;
    const rect area = wanted.intersect(rect::at({}, target));
    if (!all || wanted.is_empty()) return true;
    steps_.resize(size_t(tiles_in(target.width)) * size_t(tiles_in(target.height)));
    // The uncut area counts, even what lies off the target.
    const double work = steps * (double(wanted.right) - wanted.left) * (double(wanted.bottom) - wanted.top);
    const double pixels = area.is_empty() ? 0 : double(area.width()) * area.height();
    if (all->done_ + work > unnoticed) {
        double before = 0;
        each_tile(area, target,
                  [&](float tile_steps, float tile_pixels) { before += double(tile_steps * tile_pixels); });
        // Past the unnoticed amount, a tenth blur of 5 steps over the same whole tiles is refused:
        // nine have left 45 there, above 40.
        if (steps > steps_of_filter || before > steps_of_place * pixels || all->done_ + work > most) return false;
    }
    all->done_ += work;
    // A tile covered by a quarter gains a quarter of the steps, 1.25 for 5.
    each_tile(area, target,
              [&](float& tile_steps, float tile_pixels) { tile_steps += float(steps) * tile_pixels / (tile * tile); });
    return true;
}

}  // namespace gool
