// What the style of a box in a grid says about its place: names of areas, numbers and names of lines.
#pragma once

#include "foundation/dictionary.h"
#include "layout/flows/css_grid.h"

namespace html::layout {

using named_areas = tool::dictionary<tool::ustring, css_grid_area>;
// As "grid-template-areas" draws them. The lines around each get names, too: "menu-start" and "menu-end".
named_areas read_areas(const tool::value& picture, int first_column = 0, int first_row = 0);
void name_lines(const named_areas&, css_grid&);

// Along one axis.
struct wanted_tracks {
    int first = -1;  // where the item may begin anywhere
    int span = 1;
    bool is_fixed() const { return first >= 0; }
    track_range at(int start) const { return {start, start + span}; }
    track_range range() const { return at(first); }
};
wanted_tracks read_lines(const tool::value& start, const tool::value& end, const css_grid_tracks&);

// Lines can be counted backwards beyond the first one of the template.
int count_tracks_before(const tool::value& start, const tool::value& end, const css_grid_tracks&);

// The room that a positioned child refers to: between the lines that it names, or else up to the edges of the given
// box.
gool::rect get_room_between_lines(const element& grid, const element& child, gool::rect box);

}  // namespace html::layout
