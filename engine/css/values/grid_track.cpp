/*
 * Turns one item of a column or row template into pixel bounds, a size and a flex weight for one
 * track. A minmax() call is tried first, then flex lengths, then the content keywords and definite
 * lengths. What fits none of these leaves the track untouched.
 */
#include "css/values/grid_track.h"

#include "dom/element.h"
#include "style/length_resolution.h"

namespace html {

void apply_track_template(track_sizes& track, const tool::value& item, view& v, const element& grid, bool is_column) {
    auto to_px = [&](const size_v& length) {
        pixels converter(v, grid, length);
        return is_column ? converter.get_px_x() : converter.get_px_y();
    };
    if (const tool::function_value* range = item.get_function_call(u"minmax")) {
        if (range->params.size() < 1 || range->params.size() > 2) return;
        track.min = track.size = to_px(size_v(range->param(0)));
        int most = range->params.size() == 2 ? to_px(size_v(range->param(1))) : 0;
        // minmax(10px, 20px) gives min 10 and max 20; a second bound that is missing or below the
        // first gives max 0.
        track.max = most < track.min ? 0 : most;
        track.size_flex = 1000;
        return;
    }
    size_v length(item);
    if (length.is_flex()) {
        track.size_flex = length.flex_weight();
        if (length.min_bound().is_defined()) track.min = track.size = to_px(length.min_bound());
        if (length.max_bound().is_defined()) track.max = to_px(length.max_bound());
        return;
    }
    // The content keywords copy pref or min, so the caller must have measured both before this
    // runs.
    if (length.is(length_keyword::max_content))
        track.min = track.size = track.pref;
    else if (length.is(length_keyword::min_content))
        track.max = track.size = track.min;
    else if (length.is_definite_length())
        track.min = track.max = track.size = to_px(length);
    else
        return;
    track.size_flex = 0;
}

}  // namespace html
