// How wide the columns of a grid are, and how high its rows: by their templates, and by the items in them.
#include "layout/flows/css_grid.h"
#include "layout/flows/flex_line.h"
#include "layout/flows/row_height.h"
#include "layout/used_sizes.h"
#include "view/view.h"

#include <algorithm>
#include <cmath>

namespace html::layout {

using gool::is_set;
using gool::or_zero;

namespace {

struct track_content {
    int least = 0, most = 0;
    int narrowest = 0;  // that the content can be
};

// A track, or the gap before it.
struct track_room {
    double size = 0;
    double most = 0;            // that it wants before anybody shares by weight
    int weight = 0;             // thousandths of "fr"
    bool is_automatic = false;  // takes of what nobody else wants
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
        gap_ = to_pixels(v, e, gap, a, available);
        gap_weight_ = gap.flex_weight();
    }

    void run() {
        if (available_ > 0 && stand_on_outer_tracks()) return;
        measure_items(false);
        read_sizes();
        // Only when there is too little for everyone, boxes that can scroll give up some of theirs.
        if (available_ > 0 && along_.least > available_ && axis_ == axis::vertical) {
            measure_items(true);
            read_sizes();
        }
        if (available_ > along_.least) share(available_ - along_.least);
        double at = 0;
        auto advance = [&](const track_room& room) { return int(std::floor((at += room.size) + 0.5)); };
        for (size_t i = 0; i < along_.tracks.size(); ++i) {
            along_.tracks[i].start = advance(rooms_[2 * i]);
            along_.tracks[i].end = advance(rooms_[2 * i + 1]);
        }
    }

private:
    bool stand_on_outer_tracks() {
        const std::vector<css_grid_track> shared = get_shared_tracks(view_, element_, axis_);
        for (size_t i = 0; i < along_.tracks.size() && i < shared.size(); ++i)
            along_.tracks[i].start = shared[i].start, along_.tracks[i].end = shared[i].end;
        return !shared.empty();
    }

    bool is_across() const { return axis_ == axis::horizontal; }

    // ---- What stands in the tracks

    void measure_items(bool let_shrink) {
        content_.assign(along_.tracks.size(), {});
        std::vector<std::pair<track_range, track_content>> wide;
        const tool::array<tool::handle<element>> items = element_.layout().items;
        for (int i = 0; i < items.size() && size_t(i) < grid_.areas.size(); ++i) {
            const css_grid_area& area = grid_.areas[size_t(i)];
            const track_range range = range_of(area);
            if (range.size() <= 0 || !items[i]->has_box()) continue;
            // Those in a grid on the same tracks need them in its place.
            const bool is_shared = !get_shared_tracks(view_, *items[i], axis_).empty();
            const css_grid* inner = is_shared ? css_grid::of(*items[i]) : nullptr;
            if (!inner) {
                add(range, measure(*items[i], grid_.columns.size_of(area.columns), let_shrink), wide);
                continue;
            }
            compute_insets(view_, *items[i], axis_, available_);
            const shared_edges edges = get_shared_edges(view_, *items[i], axis_);
            const tool::array<tool::handle<element>> others = items[i]->layout().items;
            for (int k = 0; k < others.size() && size_t(k) < inner->areas.size(); ++k) {
                track_range r = range_of(inner->areas[size_t(k)]);
                if (r.size() <= 0 || !others[k]->has_box()) continue;
                r = {std::min(range.first + r.first, range.end - 1), std::min(range.first + r.end, range.end)};
                track_content need =
                    measure(*others[k], inner->columns.size_of(inner->areas[size_t(k)].columns), let_shrink);
                const int around = (r.first == range.first ? edges.start : edges.between) +
                                   (r.end == range.end ? edges.end : edges.between);
                need.least += around, need.most += around, need.narrowest += around;
                add(r, need, wide);
            }
        }
        for (const auto& [range, need] : wide) {
            widen(range, need.least, &track_content::least);
            widen(range, need.most, &track_content::most);
        }
    }

    track_range range_of(const css_grid_area& area) const { return is_across() ? area.columns : area.rows; }

    void add(track_range range, const track_content& need, std::vector<std::pair<track_range, track_content>>& wide) {
        if (range.size() > 1) return void(wide.emplace_back(range, need));
        track_content& track = content_[size_t(range.first)];
        track.least = std::max(track.least, need.least), track.most = std::max(track.most, need.most);
        track.narrowest = std::max(track.narrowest, need.narrowest);
    }

    track_content measure(element& item, int width, bool let_shrink) {
        const style& s = item.used_style();
        if (is_across()) {
            const width_range range = get_width_range(view_, item);
            track_content need = {range.least, range.most, range.least};
            // Who names a least width may be narrower than its content.
            if (s.min_width.is_definite_length() && s.width.is_undefined_or_auto())
                need.least = std::min(need.least, to_pixels(view_, item, s.min_width, axis_, 0) +
                                                      get_horizontal_outer_extras(view_, item));
            return need;
        }
        compute_vertical_insets(view_, item, {width, available_});
        const layout_record& l = item.layout();
        const int extras = l.outer_insets().vertical() + l.margins.vertical();
        const int preferred = get_preferred_height(view_, item, 0);
        const int least =
            let_shrink && s.overflow_y.or_default() > overflow::visible ? 0 : get_used_height(view_, item, {}) + extras;
        return {least, (is_set(preferred) ? or_zero(preferred) : get_max_content_height(view_, item)) + extras};
    }

    // An item over several tracks widens those whose least, or greatest, size depends on the content, all by the same;
    // where there are some that share by weight, only those.
    void widen(track_range range, int needed, int track_content::* of) {
        const auto first = along_.tracks.begin() + range.first, end = along_.tracks.begin() + range.end;
        const bool has_weights = std::any_of(first, end, [](const css_grid_track& t) { return t.most().is_flex(); });
        auto is_open = [&](const css_grid_track& t) {
            const size_v& size = of == &track_content::least ? t.min_size : t.most();
            return has_weights ? t.most().is_flex() : size.is_undefined_or_auto() || size.is_intrinsic_keyword();
        };
        int missing = needed - (range.size() - 1) * gap_, open = 0;
        for (int i = range.first; i < range.end; ++i) {
            const track_room room = room_of(along_.tracks[size_t(i)], content_[size_t(i)]);
            open += is_open(along_.tracks[size_t(i)]);
            missing -= int(of == &track_content::least ? room.size : room.most);
        }
        for (int i = range.first; i < range.end && missing > 0 && open > 0; ++i) {
            if (!is_open(along_.tracks[size_t(i)])) continue;
            const int share = missing / open--;
            track_content& track = content_[size_t(i)];
            const track_room room = room_of(along_.tracks[size_t(i)], track);
            track.*of = int(of == &track_content::least ? room.size : room.most) + share, missing -= share;
            track.most = std::max(track.most, track.least);
        }
    }

    // ---- What the template says

    // A share of what isn't known yet is left to the content.
    bool is_automatic(const size_v& size) const {
        return size.is_undefined_or_auto() || (size.is_share() && available_ <= 0);
    }

    int in_pixels(const size_v& size, const track_content& content, int automatic) const {
        if (is_automatic(size)) return automatic;
        if (size.is_intrinsic_keyword()) {
            const int wanted =
                size.is(length_keyword::min_content) ? std::max(content.least, content.narrowest) : content.most;
            return size.has_bounds() ? std::min(wanted, to_pixels(view_, element_, size.max_bound(), axis_, available_))
                                     : wanted;
        }
        return to_pixels(view_, element_, size, axis_, available_);
    }

    // minmax(20px, auto): lower than its content only where there is no room for that.
    bool has_own_least(const css_grid_track& track) const {
        return track.min_size.is_definite_length() && track.max_size.is_defined() && !track.max_size.is_flex();
    }

    track_room room_of(const css_grid_track& track, const track_content& content) const {
        const size_v &min = track.min_size, &max = track.most();
        track_room room;
        // A share alone is as wide as its content at least.
        room.size = min.is_flex() ? content.least : in_pixels(min, content, content.least);
        // Rows are as high as what stands in them, unless they are told to be lower.
        const bool may_grow = max.is_flex() || is_automatic(max) || max.is_intrinsic_keyword();
        if (!is_across() && may_grow && !has_own_least(track)) room.size = std::max<double>(room.size, content.least);
        room.most = max.is_flex() ? room.size : std::max<double>(room.size, in_pixels(max, content, content.most));
        room.weight = max.flex_weight();
        room.is_automatic = max.is_undefined_or_auto();
        return room;
    }

    void read_sizes() {
        rooms_.clear();
        rooms_.reserve(2 * along_.tracks.size());
        double least = 0, most = 0, unit = 0, weights = 0, natural = 0, least_unit = 0;
        seen_ = 0;
        for (size_t i = 0; i < along_.tracks.size(); ++i) {
            if (along_.tracks[i].is_collapsed) {
                rooms_.resize(rooms_.size() + 2);
                continue;
            }
            const double gap = seen_ ? gap_ : 0;
            rooms_.push_back({gap, gap, seen_++ ? gap_weight_ : 0});
            rooms_.push_back(room_of(along_.tracks[i], content_[i]));
            const track_room& room = rooms_.back();
            least += gap + room.size, most += gap + (room.weight ? 0 : room.most);
            // Wide enough for the content of each, all that share by weight keep their proportions.
            weights += room.weight / 1000.0;
            const double share = std::max(1.0, room.weight / 1000.0);
            if (room.weight) unit = std::max(unit, content_[i].most / share);
            if (room.weight) least_unit = std::max(least_unit, room.size / share);
            const css_grid_track& track = along_.tracks[i];
            const bool may_grow = track.most().is_definite_length() || (!is_across() && has_own_least(track));
            natural += gap + (room.weight ? 0 : may_grow ? room.most : room.size);
        }
        for (size_t i = 1; i < rooms_.size(); i += 2) {
            if (rooms_[i].weight) natural += std::max(rooms_[i].size, least_unit * rooms_[i].weight / 1000);
        }
        along_.least = int(std::min<double>(least, INT32_MAX));
        along_.natural = int(std::min<double>(std::max(least, natural), INT32_MAX));
        along_.most = int(std::min<double>(std::max(least, most + unit * weights), INT32_MAX));
    }

    // ---- What is left over

    // First the tracks get what their content asks for. The rest is for those with weights, or else for automatic ones.
    void share(double free) {
        std::vector<track_room*> open;
        for (track_room& room : rooms_) {
            if (room.most > room.size) open.push_back(&room);
        }
        auto wish = [](const track_room* r) { return r->most - r->size; };
        std::sort(open.begin(), open.end(), [&](auto* a, auto* b) { return wish(a) < wish(b); });
        for (size_t i = 0; i < open.size(); ++i) {
            const double part = std::min(wish(open[i]), free / double(open.size() - i));
            open[i]->size += part, free -= part;
        }
        if (free > 0) free = share_by_weight(free);
        if (free > 0) stretch_or_spread(free);
    }

    // Answers what is left: less than one whole share takes only its part.
    double share_by_weight(double free) {
        std::vector<track_room*> open;
        double weights = 0;
        for (track_room& room : rooms_) {
            if (room.weight) open.push_back(&room), weights += room.weight, free += room.size;
        }
        // Who needs more than a share keeps it, and the others share anew.
        std::sort(open.begin(), open.end(), [](auto* a, auto* b) { return a->size * b->weight > b->size * a->weight; });
        double unit = 0;
        bool is_settled = false;
        for (track_room* room : open) {
            if (!is_settled) unit = free / std::max(weights, 1000.0), is_settled = room->size <= unit * room->weight;
            if (is_settled) room->size = unit * room->weight;
            free -= room->size, weights -= room->weight;
        }
        return free;
    }

    void stretch_or_spread(double free) {
        const style& s = element_.used_style();
        const int code = is_across() ? s.content_horizontal_align.or_default() : s.content_vertical_align.or_default();
        if (code && code != text_align::stretch) {
            line_gaps gaps = spread_lines(element_, axis_, free, seen_);
            // The codes of both axes say the same but for "right".
            const bool is_at_end = code == text_align::end || (is_across() && code == text_align::right);
            if (code == text_align::center || is_at_end) gaps = {is_at_end ? free : half_of(free), 0};
            bool is_first = true;
            for (size_t i = 0; i < rooms_.size(); i += 2) {
                if (!along_.tracks[i / 2].is_collapsed)
                    rooms_[i].size += std::exchange(is_first, false) ? gaps.before : gaps.between;
            }
            return;
        }
        const auto count = std::count_if(rooms_.begin(), rooms_.end(), [](auto& room) { return room.is_automatic; });
        for (track_room& room : rooms_) {
            if (room.is_automatic) room.size += free / double(count);
        }
    }

    view& view_;
    element& element_;
    css_grid& grid_;
    css_grid_tracks& along_;
    const axis axis_;
    const int available_;
    int gap_, gap_weight_;
    int seen_ = 0;  // how many tracks aren't collapsed
    std::vector<track_content> content_;
    std::vector<track_room> rooms_;  // the gap before each track, and the track
};

}  // namespace

void size_grid_tracks(view& v, element& e, css_grid& grid, axis a, int available) {
    track_sizing(v, e, grid, a, available).run();
}

}  // namespace html::layout
