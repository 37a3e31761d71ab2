// Reads "grid-template-columns" and its like.
#include "layout/flows/css_grid.h"
#include "layout/layout_flow.h"
#include "layout/used_sizes.h"
#include "view/view.h"

namespace html::layout {

using tool::value;

namespace {

// Both repeat as often as there is room; only "fit" has its tracks collapse where no item stands.
enum class repeat_mode { none, fill, fit };

// The least and the greatest size of a track: "100px", "1fr", "minmax(100px, 1fr)". False for what is none.
bool read_track(const value& item, css_grid_track& track) {
    if (const tool::function_value* range = item.get_function_call(u"minmax")) {
        if (range->params.size() != 2) return false;
        // May leave the track half set when the second size can't be read, so the callers drop it
        // on false.
        return track.min_size.set_from_value(range->param(0), bare_number::plain) &&
               track.max_size.set_from_value(range->param(1), bare_number::plain);
    }
    // As wide as its content, up to that limit.
    if (const tool::function_value* limit = item.get_function_call(u"fit-content")) {
        size_v most;
        if (!most.set_from_value(limit->param(0), bare_number::plain)) return false;
        track.min_size = length_keyword::automatic;
        track.max_size = length_keyword::max_content;
        track.max_size.set_bounds({}, most);
        return true;
    }
    // A single size goes into min_size alone. The sizing tells it from a minmax() by max_size
    // being undefined.
    return track.min_size.set_from_value(item, bare_number::plain);
}

// Walks a template and tells its tracks and names, in order; stops at the first thing that is neither.
class template_reader {
public:
    // There is one more line than there are tracks: names[i] belongs to the line before tracks[i],
    // and the last entry to the line at the end. Each track that is added adds a name entry, too.
    explicit template_reader(int repeats) : repeats_(repeats) { names.emplace_back(); }

    bool read(tool::slice<value> items) {
        for (const value& item : items) {
            if (!read_item(item)) return false;
        }
        return true;
    }

    std::vector<css_grid_track> tracks;
    std::vector<tool::ustring> names;
    repeat_mode mode = repeat_mode::none;
    track_range repeated;  // as often as they fit; once
    track_range fitted;

private:
    bool read_item(const value& item) {
        // Names gather on the current line, each with a space before it. Repeating [a] 10px [b]
        // twice leaves " b a" on the line in the middle.
        if (item.is_string()) return names.back() += u" " + item.get_string(), true;
        if (const tool::function_value* repeat = item.get_function_call(u"repeat")) return read_repeat(*repeat);
        css_grid_track track;
        if (!read_track(item, track)) return false;
        // Tracks beyond the limit are dropped, but reading goes on as if they were fine.
        if (tracks.size() < size_t(most_grid_lines)) tracks.push_back(track), names.emplace_back();
        return true;
    }

    bool read_repeat(const tool::function_value& call) {
        if (call.params.size() != 2) return false;
        const value count = call.param(0), list = call.param(1);
        // A count of zero or less passes the limit and simply adds no tracks.
        int times = std::min(count.get_int(), most_grid_lines);
        if (!count.is_number()) {
            const bool fills = count.is_string() && count.get_chars() == u"auto-fill";
            if (!fills && !(count.is_string() && count.get_chars() == u"auto-fit")) return false;
            // A second one stands there once.
            if (mode != repeat_mode::none) return read(list.style_items());
            mode = fills ? repeat_mode::fill : repeat_mode::fit;
            times = repeats_;
            repeated.first = int(tracks.size());
        }
        for (int i = 0; i < times && tracks.size() < size_t(most_grid_lines); ++i) {
            const size_t before = tracks.size();
            if (!read(list.style_items())) return false;
            // Set after the first round only, so that count_track_repeats() can tell what a single
            // repeat takes. For 100px and then 50px 60px repeated three times, "repeated" is 1 to
            // 3, while "fitted", if it is auto-fit, is 1 to 7.
            if (!count.is_number() && !repeated.end) repeated.end = int(tracks.size());
            // A list with nothing but names adds no track, so the limit on tracks would never end
            // the loop early.
            if (tracks.size() == before) break;  // again and again nothing
        }
        if (!count.is_number() && mode == repeat_mode::fit) fitted = {repeated.first, int(tracks.size())};
        return true;
    }

    const int repeats_;
};

const value& template_of(const element& grid, axis a) {
    const grid_style& g = *grid.used_style().grid;
    return a == axis::horizontal ? g.flow_columns : g.flow_rows;
}

bool is_subgrid(const element& grid, axis a) {
    const value& list = template_of(grid, a);
    return list.is_array() && list.size() > 0 && list.get_element(0).is_symbol() &&
           list.get_element(0).get_chars() == u"subgrid";
}

tool::slice<value> items_of(const value& list) { return list.is_array() ? list.style_items() : tool::slice<value>(); }

}  // namespace

css_grid_tracks read_track_template(const value& list, const value& implicit, int repeats) {
    template_reader reader(repeats);
    // The answer isn't needed: what was read before the first unknown thing stays in use.
    reader.read(items_of(list));
    css_grid_tracks all;
    // Has to be counted before the tracks are moved out of the reader.
    all.template_count = int(reader.tracks.size());
    all.fitted = reader.fitted;
    all.tracks = std::move(reader.tracks);
    all.line_names = std::move(reader.names);
    // Here an item that can't be read is skipped, and those behind it still count.
    for (const value& item : implicit.is_defined() ? implicit.style_items() : tool::slice<value>()) {
        if (css_grid_track track; read_track(item, track)) all.implicit.push_back(track);
    }
    return all;
}

shared_edges get_shared_edges(view& v, const element& grid, axis a) {
    auto gap_of = [&](const element& e) -> const size_v& {
        return a == axis::horizontal ? e.used_style().border_spacing_x : e.used_style().border_spacing_y;
    };
    // Needs a parent in the layout; get_shared_tracks() makes sure of one before it calls this.
    const element& around = *grid.layout_parent();
    // How much wider the grid's own gap is than the one around it. Each side of a gap gives half:
    // 20 inside 10 takes 5 from both neighbours. A narrower gap gives a negative value, which
    // widens the tracks.
    const int more = gap_of(grid).is_defined()
                         ? to_pixels(v, grid, gap_of(grid), a, 0) - to_pixels(v, around, gap_of(around), a, 0)
                         : 0;
    const layout_record& l = grid.layout();
    const gool::insets outside = l.outer_insets() + l.inner_insets() + l.margins;
    return {outside[start_side(a)], outside[end_side(a)], more / 2};
}

std::vector<css_grid_track> get_shared_tracks(view& v, const element& grid, axis a) {
    if (!is_subgrid(grid, a) || !grid.layout_parent()) return {};
    const element& around = *grid.layout_parent();
    const css_grid* outer = around.flow().code() == flow_code::w3grid ? css_grid::of(around) : nullptr;
    // A negative index becomes a huge one here and fails the comparison with the number of areas.
    const size_t index = size_t(grid.layout().item_index);
    if (!outer || index >= outer->areas.size()) return {};
    const bool is_across = a == axis::horizontal;
    const track_range range = is_across ? outer->areas[index].columns : outer->areas[index].rows;
    const std::vector<css_grid_track>& tracks = (is_across ? outer->columns : outer->rows).tracks;
    if (range.size() <= 0 || size_t(range.end) > tracks.size()) return {};
    std::vector<css_grid_track> shared(tracks.begin() + range.first, tracks.begin() + range.end);
    const shared_edges edges = get_shared_edges(v, grid, a);
    // Positions are told from the inner edge of this grid. With outer tracks at 100 to 200 and 210
    // to 310, edges of 5 at both ends and equal gaps, the origin is 105, and the result is 0 to 95
    // and 105 to 200.
    const int origin = shared.front().start + edges.start;
    for (css_grid_track& track : shared) {
        // Compares addresses, so a single track is the first and the last at once and loses both
        // edges.
        track.start = std::max(0, track.start + (&track == &shared.front() ? edges.start : edges.between) - origin);
        track.end -= (&track == &shared.back() ? edges.end : edges.between) + origin;
        track.end = std::max(track.start, track.end);
    }
    return shared;
}

int count_track_repeats(view& v, const element& grid, axis a, int available) {
    template_reader once(1);
    once.read(items_of(template_of(grid, a)));
    if (once.mode == repeat_mode::none) return 1;

    const style& s = grid.used_style();
    const int gap = to_pixels(v, grid, a == axis::horizontal ? s.border_spacing_x : s.border_spacing_y, a, available);
    auto size_of = [&](const css_grid_track& track) {
        return std::max(to_pixels(v, grid, track.min_size, a, available),
                        to_pixels(v, grid, track.max_size, a, available));
    };
    const int count = int(once.tracks.size());
    // Every track is counted with one gap, but the last has none behind it, so one gap is added to
    // the room.
    int64_t free = int64_t(available) + gap, each = 0;
    for (int i = 0; i < count; ++i) {
        const int size = size_of(once.tracks[size_t(i)]) + gap;
        free -= size;
        if (i >= once.repeated.first && i < once.repeated.end) each += size;
    }
    // Also keeps the division below from a zero when the repeated tracks have no size.
    if (each <= 0 || free < each) return 1;
    // The first repeat is already taken off. With 500 available, a gap of 10 and tracks of 100,
    // 510 less 110 leaves 400, which holds 3 more of 110, so the answer is 4.
    return 1 + int(std::min<int64_t>(free / each, most_grid_lines));
}

}  // namespace html::layout
