/*
 * Paints what already lies behind an element through its filters, within a given shape, and notes
 * the area around it.
 */
#include "layout/paint/backdrop_filters.h"

#include "graphics/drawing_interface.h"
#include "graphics/filter_graph_builder.h"
#include "layout/paint/whole_areas.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"

namespace html {

void paint_backdrop(view& v, element& e, gool::graphics& g, const gool::path& shape) {
    tool::handle<gool::filter_graph_builder> graph = g.create_filter_graph();
    if (!graph || !apply_css_filters(*graph, v, e, true, *e.used_style().backdrop_filter)) return;
    // Nothing is drawn into the layer, and it is popped only where the push succeeded.
    if (g.push_backdrop_layer(shape, *graph)) g.pop_layer();

    constexpr int farthest = 64;
    note_whole_area(v, gool::enclosing_rect(shape.bounds()).inflated(farthest));
}

}  // namespace html
