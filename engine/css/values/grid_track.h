// What a template of columns or rows says about one track of a grid.
#pragma once

#include "foundation/value.h"

namespace html {

class element;
class view;

// In pixels.
struct track_sizes {
    int min = 0, max = INT32_MAX;
    int pref = 0;  // of what stands in it
    int size = 0;
    int size_flex = 0;  // thousandths
};

// "10px", "2fr", "max-content", "minmax(10px, 20px)"; anything else leaves the track as it is.
void apply_track_template(track_sizes&, const tool::value& item, view&, const element& grid, bool is_column);

}  // namespace html
