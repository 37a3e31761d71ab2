#include "layout/paint/backdrop_filters.h"

#include "graphics/drawing_interface.h"
#include "graphics/filter_graph_builder.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"

#include <cmath>
#include <vector>

namespace html {

namespace {

struct painted_backdrop {
    const view* in;
    gool::rect area;  // with all that the filter may see
};
thread_local std::vector<painted_backdrop> backdrops;  // a page has few of them

}  // namespace

void paint_backdrop(view& v, element& e, gool::graphics& g, const gool::path& shape) {
    tool::handle<gool::filter_graph_builder> graph = g.create_filter_graph();
    if (!graph || !apply_css_filters(*graph, v, e, true, *e.used_style().backdrop_filter)) return;
    if (g.push_backdrop_layer(shape, *graph)) g.pop_layer();

    constexpr int farthest = 64;
    const gool::rect area = gool::enclosing_rect(shape.bounds()).inflated(farthest);
    std::erase_if(backdrops, [&](const painted_backdrop& b) { return b.in == &v && b.area == area; });
    backdrops.push_back({&v, area});
}

gool::rect include_backdrops(const view& v, gool::rect area) {
    for (bool grows = !area.is_empty(); grows;) {
        grows = false;
        for (const painted_backdrop& b : backdrops) {
            if (b.in != &v || !b.area.overlaps(area) || area.unite(b.area) == area) continue;
            area = area.unite(b.area), grows = true;
        }
    }
    return area;
}

void forget_backdrops(const view& v, const gool::rect& area) {
    std::erase_if(backdrops,
                  [&](const painted_backdrop& b) { return b.in == &v && (area.is_empty() || b.area.overlaps(area)); });
}

}  // namespace html
