// The grid of the standard's properties: its tracks, and where each item lies on them.
#pragma once

#include "dom/element.h"
#include "layout/axis.h"
#include "style/length.h"

#include <vector>

namespace html {

// Tracks and lines are counted from 0; a range ends before its last number.
struct track_range {
    int first = 0, end = 0;
    int size() const { return end - first; }
};

struct css_grid_area {
    track_range columns, rows;  // both empty for an item that isn't placed
};

struct css_grid_track {
    size_v min_size, max_size;  // as the style has them; without a maximum, the first is both
    int start = 0, end = 0;     // in the content box, measured from its insets
    bool is_collapsed = false;  // takes no room, and has no gap
    const size_v& most() const { return max_size.is_defined() ? max_size : min_size; }
};

// The columns or the rows.
struct css_grid_tracks {
    std::vector<css_grid_track> tracks;  // those of the template, and as many more as the items need
    int template_count = 0;
    track_range fitted;                     // by repeat(auto-fit, …): those without items collapse
    int added_before = 0;                   // that items need before those of the template
    std::vector<css_grid_track> implicit;   // what those others are like, in turn
    std::vector<tool::ustring> line_names;  // separated by spaces
    int least = 0, most = 0;                // of all tracks with their gaps, after the last sizing
    int natural = 0;                        // without a size to fill

    // From the first to the last pixel of these tracks.
    int start_of(track_range r) const { return tracks[size_t(r.first)].start; }
    int size_of(track_range r) const { return tracks[size_t(r.end - 1)].end - start_of(r); }
};

// The flow's memory; made anew when the items or their styles change.
struct css_grid final : tool::resource_x<css_grid> {
    css_grid_tracks columns, rows;
    int column_repeats = 1, row_repeats = 1;  // of the track that is repeated as often as it fits
    std::vector<css_grid_area> areas;         // by item
    static css_grid* of(const element&);
};

namespace layout {

// Hostile styles ask for more; no page has a use for it.
constexpr int most_grid_lines = 10000;

// css_grid_template.cpp
css_grid_tracks read_track_template(const tool::value& list, const tool::value& implicit, int repeats);
// How often the track of repeat(auto-fill, …) or repeat(auto-fit, …) has room; 1 without one.
int count_track_repeats(view&, const element& grid, axis, int available);

// "subgrid": the tracks of the grid around it, which the grid stands on; none where it has its own. Made smaller by its
// insets once they have been sized.
std::vector<css_grid_track> get_shared_tracks(view&, const element& grid, axis);
// What such a grid takes of the tracks itself: at its ends its insets, and elsewhere half of what its gaps have more.
struct shared_edges {
    int start, end, between;
};
shared_edges get_shared_edges(view&, const element& grid, axis);

// css_grid_placement.cpp. Reads the templates with the repeats of the grid, and gives every item its area.
void place_grid_items(view&, const element& grid, css_grid&, bool by_columns);

// css_grid_sizing.cpp. Without room to share (0), tracks get what they need.
void size_grid_tracks(view&, element& grid, css_grid&, axis, int available);

}  // namespace layout
}  // namespace html
