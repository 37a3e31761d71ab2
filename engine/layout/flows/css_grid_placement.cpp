// Gives every item of a grid its area: by name or by lines, and to the others the next that is free.
#include "layout/flow_members.h"
#include "layout/flows/css_grid_lines.h"
#include "layout/flows/row_height.h"
#include "view/view.h"

#include <array>
#include <map>

namespace html::layout {

namespace {

// ---- What is taken

// Items go through the tracks of one axis in order, and look for room along the other.
struct taken_area {
    track_range lead, cross;
    int end_so_far = 0;  // the last of the lead tracks up to this area
};

// Sorted by the first lead track, so that only the neighbourhood is searched.
class taken_areas {
public:
    void add(track_range lead, track_range cross) {
        size_t at = end_of_those_before(lead.first + 1);
        areas_.insert(areas_.begin() + std::ptrdiff_t(at), {lead, cross});
        // Everything behind the new area must learn of its end: after one at 0 to 3 comes one at 1
        // to 2, and both have an end_so_far of 3. find() relies on this value never falling from
        // one area to the next.
        for (; at < areas_.size(); ++at) {
            const int before = at ? areas_[at - 1].end_so_far : 0;
            areas_[at].end_so_far = std::max(before, areas_[at].lead.end);
        }
    }

    // The one that leaves the least room behind it; null where all is free.
    const taken_area* find(track_range lead, track_range cross) const {
        const taken_area* found = nullptr;
        // Walks back from the last area that begins before lead.end. Once end_so_far is no greater
        // than lead.first, no earlier area reaches into the wanted tracks either, and the search
        // can stop.
        for (size_t i = end_of_those_before(lead.end); i > 0 && areas_[i - 1].end_so_far > lead.first; --i) {
            const taken_area& area = areas_[i - 1];
            if (area.lead.end <= lead.first || area.cross.first >= cross.end || area.cross.end <= cross.first) continue;
            // Callers go on from its cross.end. No start before that can be free, since the range
            // would still overlap this same area, so going there skips no gap.
            if (!found || area.cross.end > found->cross.end) found = &area;
        }
        return found;
    }

private:
    size_t end_of_those_before(int lead) const {
        return size_t(std::partition_point(areas_.begin(), areas_.end(),
                                           [&](const taken_area& a) { return a.lead.first < lead; }) -
                      areas_.begin());
    }

    std::vector<taken_area> areas_;
};

// Items whose lead tracks are known get their place in add(); the others are kept until
// place_waiting(), which has to come after the last add(), when the number of tracks across is
// known. From there a cursor, lead_at_ and cross_at_, moves through the grid. Both ways end in
// take(), which writes the area and marks it as taken.
class placement {
public:
    placement(css_grid& grid, bool by_columns, bool fills_gaps)
        : grid_(grid),
          fills_gaps_(fills_gaps),
          lead_(by_columns ? &css_grid_area::columns : &css_grid_area::rows),
          cross_(by_columns ? &css_grid_area::rows : &css_grid_area::columns),
          lead_count_(int((by_columns ? grid.columns : grid.rows).tracks.size())),
          cross_count_(std::max(1, int((by_columns ? grid.rows : grid.columns).tracks.size()))) {}

    void add(size_t item, wanted_tracks columns, wanted_tracks rows) {
        const bool by_columns = lead_ == &css_grid_area::columns;
        const wanted_tracks &lead = by_columns ? columns : rows, &cross = by_columns ? rows : columns;
        if (!lead.is_fixed()) {
            waiting_.push_back({item, lead, cross});
            // An item that spans 3 in a grid of 2 tracks across makes it 3 before any waiting item
            // is placed, so all of them search the same width.
            cross_count_ = std::max(cross_count_, std::max(cross.first, 0) + cross.span);
        } else if (cross.is_fixed())
            take(item, lead.range(), cross.range());
        else
            place_in_lead(item, lead.range(), cross);
    }

    void place_waiting() {
        for (const waiting_item& item : waiting_) {
            if (fills_gaps_) go_back_for(item);
            // The item before may have ended at the far edge; then the next lead track begins.
            if (cross_at_ >= cross_count_) ++lead_at_, cross_at_ = 0;
            if (item.cross.is_fixed())
                place_below(item);
            else
                place_anywhere(item);
            const css_grid_area& area = grid_.areas[item.index];
            // Keeps where the item begins, not where it ends. The next one of this shape searches
            // from here and steps over this item by itself.
            if (fills_gaps_) free_from_[shape_of(item)] = {(area.*lead_).first, (area.*cross_).first};
            cross_at_ = (area.*cross_).end;
        }
    }

private:
    struct waiting_item {
        size_t index;
        wanted_tracks lead, cross;
    };

    using item_shape = std::array<int, 3>;
    static item_shape shape_of(const waiting_item& item) {
        // With -1 for an item that is free across, it never shares an entry with one that is fixed
        // at 0.
        return {item.lead.span, item.cross.span, item.cross.is_fixed() ? item.cross.first : -1};
    }
    // Gaps only become smaller: the next one of the same shape finds none before the last, unless the grid has grown.
    void go_back_for(const waiting_item& item) {
        // With more tracks across, lead tracks that were full have room at their end again, so the
        // remembered places no longer hold.
        if (std::exchange(free_in_, cross_count_) != cross_count_) free_from_.clear();
        // A shape that is new here gets an entry of zeros, and so searches from the very beginning
        // of the grid.
        const auto [lead, cross] = free_from_[shape_of(item)];
        // A fixed item starts with 0 across, because place_below() takes a cursor beyond the
        // item's first track as a reason to leave this lead track.
        lead_at_ = lead, cross_at_ = item.cross.is_fixed() ? 0 : cross, full_lead_ = -1;
    }

    // Where its row, or column, has room behind those that were placed there like it.
    void place_in_lead(size_t item, track_range lead, const wanted_tracks& cross) {
        int& start = locked_to_[lead.first];
        // Without filling gaps, the search begins behind the last item that was placed this way
        // from the same lead track. It has no limit across: with 0 to 1 and 1 to 3 taken, a span
        // of 2 goes from 0 straight to 3, and take() widens the grid if need be.
        int at = fills_gaps_ ? 0 : start;
        while (const taken_area* other = taken_.find(lead, cross.at(at))) at = other->cross.end;
        start = at + cross.span;
        take(item, lead, cross.at(at));
    }

    // In its own columns, beside or below what has been placed so far.
    void place_below(const waiting_item& item) {
        const track_range cross = item.cross.range();
        // Keeps the items in order: with rows as lead and the cursor at column 2, an item for
        // column 0 goes to a later row, not back into this one.
        if (cross.first < cross_at_) ++lead_at_;
        for (; lead_at_ < lead_count_; ++lead_at_) {
            if (!taken_.find(item.lead.at(lead_at_), cross)) return take(item.index, item.lead.at(lead_at_), cross);
        }
        take(item.index, item.lead.at(lead_count_), cross);
    }

    void place_anywhere(const waiting_item& item) {
        if (item.cross.span <= cross_count_) {
            // Only the first lead track is searched from the cursor on, the later ones from their
            // beginning.
            for (; lead_at_ < lead_count_; ++lead_at_, cross_at_ = 0) {
                const track_range lead = item.lead.at(lead_at_);
                if (full_lead_ != lead_at_) full_lead_ = lead_at_, full_to_ = 0;
                for (int at = std::max(full_to_, cross_at_); at + item.cross.span <= cross_count_;) {
                    const taken_area* other = taken_.find(lead, item.cross.at(at));
                    if (!other) return take(item.index, lead, item.cross.at(at));
                    const bool is_in_lead = other->lead.first <= lead_at_ && lead_at_ < other->lead.end;
                    // Counts only an area that covers this lead track itself. An item two rows
                    // high may be stopped by something in the second row alone, while the first
                    // still has room for a lower item.
                    if (at == full_to_ && other->cross.first <= at && is_in_lead) full_to_ = other->cross.end;
                    at = other->cross.end;
                }
            }
        }
        take(item.index, item.lead.at(lead_count_), item.cross.at(0));
    }

    void take(size_t item, track_range lead, track_range cross) {
        grid_.areas[item].*lead_ = lead, grid_.areas[item].*cross_ = cross;
        taken_.add(lead, cross);
        // The counts grow at once, so that the next search includes the tracks this item has
        // added.
        lead_count_ = std::max(lead_count_, lead.end), cross_count_ = std::max(cross_count_, cross.end);
    }

    css_grid& grid_;
    const bool fills_gaps_;
    // Pointers to members let the same search run by rows or by columns.
    track_range css_grid_area::*const lead_, css_grid_area::*const cross_;
    int lead_count_, cross_count_;
    int lead_at_ = 0, cross_at_ = 0;
    int full_lead_ = -1, full_to_ = 0;  // how far the row that was searched last is full, without a gap
    std::map<item_shape, std::pair<int, int>> free_from_;
    int free_in_ = 0;  // so many tracks across
    taken_areas taken_;
    tool::dictionary<int, int> locked_to_;  // by row
    std::vector<waiting_item> waiting_;
};

// Those before the template repeat backwards from it.
void add_tracks_before(css_grid_tracks& along, int count) {
    along.added_before = count;
    // The new lines in front have no names, and the others keep theirs as they move back.
    along.line_names.insert(along.line_names.begin(), size_t(count), {});
    const size_t kinds = along.implicit.size();
    // Each goes in at the very front, so the kinds are taken from the last one backwards: A, B, C
    // and a count of 4 give C, A, B, C.
    for (int i = 0; i < count; ++i)
        along.tracks.insert(along.tracks.begin(),
                            kinds ? along.implicit[kinds - 1 - size_t(i) % kinds] : css_grid_track());
}

void add_implicit_tracks(css_grid_tracks& along, int end) {
    while (along.tracks.size() < size_t(end)) {
        // Counts from the end of the template: with 2 tracks there, none before them, an end of 5
        // and the kinds A and B, the new ones are A, B, A.
        const size_t n = along.tracks.size() - size_t(along.template_count + along.added_before);
        along.tracks.push_back(along.implicit.empty() ? css_grid_track() : along.implicit[n % along.implicit.size()]);
    }
}

void collapse_empty_tracks(css_grid& grid, css_grid_tracks& along, track_range css_grid_area::* of) {
    const int before = along.added_before;
    // "fitted" counts from the first track of the template, hence the shift by those added before.
    // All of them are collapsed first, then those that an item covers are opened again.
    for (int i = along.fitted.first; i < along.fitted.end; ++i) along.tracks[size_t(i + before)].is_collapsed = true;
    if (!along.fitted.size()) return;
    for (const css_grid_area& area : grid.areas) {
        for (int i = (area.*of).first; i < (area.*of).end; ++i) along.tracks[size_t(i)].is_collapsed = false;
    }
}

}  // namespace

void place_grid_items(view& v, const element& e, css_grid& grid, bool by_columns) {
    const grid_style& style = *e.used_style().grid;
    grid.columns = read_track_template(style.flow_columns, style.grid_auto_columns, grid.column_repeats);
    grid.rows = read_track_template(style.flow_rows, style.grid_auto_rows, grid.row_repeats);
    // A grid that stands on the tracks of the one around it takes their number in place of its own
    // template. This has to come before the lines are named and the items read.
    for (axis a : {axis::horizontal, axis::vertical}) {
        std::vector<css_grid_track> shared = get_shared_tracks(v, e, a);
        if (shared.empty()) continue;
        css_grid_tracks& along = a == axis::horizontal ? grid.columns : grid.rows;
        along.template_count = int(shared.size());
        along.tracks.assign(shared.size(), {});  // they aren't sized yet
        along.line_names.assign(shared.size() + 1, {});
    }
    named_areas named = read_areas(style.grid_template_areas);
    name_lines(named, grid);

    const tool::array<tool::handle<element>>& items = e.layout().items;
    int columns_before = 0, rows_before = 0;
    // All items are asked before any line is read for good, because a track added in front changes
    // the number of every line behind it.
    for (const tool::handle<element>& item : items) {
        const grid_style& s = *item->used_style().grid;
        columns_before =
            std::max(columns_before, count_tracks_before(s.grid_column_start, s.grid_column_end, grid.columns));
        rows_before = std::max(rows_before, count_tracks_before(s.grid_row_start, s.grid_row_end, grid.rows));
    }
    if (columns_before || rows_before) {
        add_tracks_before(grid.columns, columns_before), add_tracks_before(grid.rows, rows_before);
        // The names of lines have moved with the tracks, but the areas hold plain numbers: with
        // one column added, columns 0 to 2 become 1 to 3.
        named = read_areas(style.grid_template_areas, columns_before, rows_before);
    }
    grid.areas.assign(size_t(items.size()), {});
    placement places(grid, by_columns, e.used_style().grid->grid_auto_flow.or_default() & grid_auto_flow::dense);
    struct searching_item {
        int index;
        wanted_tracks columns, rows;
    };
    std::vector<searching_item> searching;
    for (int i = 0; i < items.size(); ++i) {
        // The item keeps its empty entry, so that the areas still have the same indexes as the
        // items.
        if (!takes_room(v, *items[i])) continue;
        const grid_style& s = *items[i]->used_style().grid;
        // Named areas may lie one over the other, and over what is placed by itself.
        if (const css_grid_area* area = s.grid_area.is_string() ? named.find(s.grid_area.get_string()) : nullptr) {
            grid.areas[size_t(i)] = *area;
            continue;
        }
        // An area may also be one that lines are named for.
        const bool has_name = s.grid_area.is_string();
        const wanted_tracks columns = has_name ? read_lines(s.grid_area, {}, grid.columns)
                                               : read_lines(s.grid_column_start, s.grid_column_end, grid.columns);
        const wanted_tracks rows =
            has_name ? read_lines(s.grid_area, {}, grid.rows) : read_lines(s.grid_row_start, s.grid_row_end, grid.rows);
        // Whoever names all its lines comes before those that look for room.
        if (columns.is_fixed() && rows.is_fixed())
            places.add(size_t(i), columns, rows);
        else
            searching.push_back({i, columns, rows});
    }
    // Among these, add() places the ones with known lead tracks right away, so they come before
    // those that are free along the lead.
    for (const searching_item& item : searching) places.add(size_t(item.index), item.columns, item.rows);
    places.place_waiting();
    // Goes through the areas, not through what was placed, because items in named areas need
    // tracks as well.
    for (const css_grid_area& area : grid.areas) {
        add_implicit_tracks(grid.columns, area.columns.end);
        add_implicit_tracks(grid.rows, area.rows.end);
    }
    collapse_empty_tracks(grid, grid.columns, &css_grid_area::columns);
    collapse_empty_tracks(grid, grid.rows, &css_grid_area::rows);
}

}  // namespace html::layout
