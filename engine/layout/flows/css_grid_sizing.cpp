// How wide the columns of a grid are, and how high its rows: by their templates, and by the items in them.
#include "layout/flows/css_grid.h"
#include "layout/flows/row_height.h"
#include "layout/spring_distribution.h"
#include "layout/used_sizes.h"
#include "view/view.h"

#include <optional>

namespace html::layout {

using gool::is_set;
using gool::or_zero;
using gool::unset_int;

namespace {

// Tracks that fit their content take their room before those that share the rest.
constexpr int automatic_weight = 10000;

struct track_content {
    int least = 0, most = 0;
};

class track_sizing {
public:
    track_sizing(view& v, element& e, css_grid& grid, axis a, int available)
        : view_(v),
          element_(e),
          grid_(grid),
          along_(a == axis::horizontal ? grid.columns : grid.rows),
          axis_(a),
          available_(available) {
        const style& s = e.used_style();
        const size_v& gap = a == axis::horizontal ? s.border_spacing_x : s.border_spacing_y;
        gap_ = {to_pixels(v, e, gap, a, available), unset_int, 0, gap.flex_weight()};
    }

    void run() {
        measure_items(false);
        add_springs();
        // Only when there is too little for everyone, boxes that can scroll give up some of theirs.
        if (available_ > 0 && springs_->total_base() > available_ && axis_ == axis::vertical) {
            measure_items(true);
            add_springs();
        }
        if (available_ > 0) springs_->distribute(available_, true);
        along_.least = springs_->total_base();
        int at = 0;
        for (size_t i = 0; i < along_.tracks.size(); ++i) {
            at += springs_->result(int(2 * i));
            along_.tracks[i].start = at;
            at += springs_->result(int(2 * i + 1));
            along_.tracks[i].end = at;
        }
    }

private:
    bool is_across() const { return axis_ == axis::horizontal; }

    // ---- What stands in the tracks

    void measure_items(bool let_shrink) {
        content_.assign(along_.tracks.size(), {});
        std::vector<std::pair<track_range, track_content>> wide;
        const tool::array<tool::handle<element>> items = element_.layout().items;
        for (int i = 0; i < items.size() && size_t(i) < grid_.areas.size(); ++i) {
            const css_grid_area& area = grid_.areas[size_t(i)];
            const track_range range = is_across() ? area.columns : area.rows;
            if (range.size() <= 0 || !items[i]->has_box()) continue;
            track_content need = measure(*items[i]);
            if (let_shrink && items[i]->used_style().overflow_y.or_default() > overflow::visible) need.least = 0;
            if (range.size() > 1) {
                wide.emplace_back(range, need);
                continue;
            }
            track_content& track = content_[size_t(range.first)];
            track.least = std::max(track.least, need.least), track.most = std::max(track.most, need.most);
        }
        for (const auto& [range, need] : wide) widen(range, need.least);
    }

    track_content measure(element& item) {
        if (is_across()) {
            const width_range range = get_width_range(view_, item);
            return {range.least, range.most};
        }
        compute_vertical_insets(view_, item, {grid_.columns.least, available_});
        const layout_record& l = item.layout();
        const int extras = l.outer_insets().vertical() + l.margins.vertical();
        const int preferred = get_preferred_height(view_, item, 0);
        return {get_used_height(view_, item, {}) + extras,
                (is_set(preferred) ? or_zero(preferred) : get_max_content_height(view_, item)) + extras};
    }

    // An item over several tracks widens those that depend on their content, all by the same.
    void widen(track_range range, int least) {
        int missing = least - (range.size() - 1) * gap_.min, open = 0;
        for (int i = range.first; i < range.end; ++i) {
            const size_v& size = along_.tracks[size_t(i)].min_size;
            const bool is_open = size.is_undefined_or_auto() || size.is_intrinsic_keyword() || size.is_flex();
            open += is_open;
            missing -= is_open ? content_[size_t(i)].least : in_pixels(size);
        }
        for (int i = range.first; i < range.end && missing > 0 && open > 0; ++i) {
            const size_v& size = along_.tracks[size_t(i)].min_size;
            if (!size.is_undefined_or_auto() && !size.is_intrinsic_keyword() && !size.is_flex()) continue;
            const int share = missing / open--;
            track_content& track = content_[size_t(i)];
            track.least += share, missing -= share;
            track.most = std::max(track.most, track.least);
        }
    }

    // ---- What the template says

    int in_pixels(const size_v& size) const { return to_pixels(view_, element_, size, axis_, available_); }

    flex_item spring_of(const css_grid_track& track, const track_content& content) const {
        const size_v &min = track.min_size, &max = track.max_size;
        flex_item s;
        auto by_content = [&](const size_v& size) {
            return size.is(length_keyword::min_content) ? content.least : content.most;
        };
        if (min.is_undefined_or_auto())
            s.min = content.least;
        else if (min.is_intrinsic_keyword())
            s.min = by_content(min);
        else if (min.is_flex())
            s.min = is_across() ? 0 : content.least, s.flex = min.flex_weight();
        else
            s.min = in_pixels(min);

        if (!max.is_defined()) {
            if (min.is_undefined_or_auto())
                s.max = content.most, s.flex = is_across() ? automatic_weight : 0;
            else if (!min.is_flex() && !min.is_percent())
                s.max = s.min;
        } else if (max.is_flex()) {
            s.flex = max.flex_weight();
            if (is_across()) s.max = content.most;
        } else {
            s.max = max.is_intrinsic_keyword() ? by_content(max) : in_pixels(max);
        }
        // Rows are as high as what stands in them, unless they are told to be lower.
        const bool may_grow = max.is_flex() || max.is_intrinsic_keyword();
        if (!is_across() && may_grow) s.min = std::max(s.min, content.least);
        if (is_across() && is_set(s.max) && s.min < s.max && !s.flex) s.flex = 1000;
        return s;
    }

    void add_springs() {
        springs_.emplace();
        springs_->reserve(2 * int(along_.tracks.size()));
        int64_t most = 0;
        for (size_t i = 0; i < along_.tracks.size(); ++i) {
            springs_->add(i ? gap_.min : 0, unset_int, i ? gap_.flex : 0);
            const flex_item s = spring_of(along_.tracks[i], content_[i]);
            springs_->add(s.min, s.max, s.flex);
            const int open_end = s.flex ? content_[i].most : 0;
            most += (i ? gap_.min : 0) + std::max(s.min, is_set(s.max) ? s.max : open_end);
        }
        along_.most = int(std::min<int64_t>(most, INT32_MAX));
    }

    view& view_;
    element& element_;
    css_grid& grid_;
    css_grid_tracks& along_;
    const axis axis_;
    const int available_;
    flex_item gap_;
    std::vector<track_content> content_;
    std::optional<flex_distributor> springs_;
};

}  // namespace

void size_grid_tracks(view& v, element& e, css_grid& grid, axis a, int available) {
    track_sizing(v, e, grid, a, available).run();
}

}  // namespace html::layout
