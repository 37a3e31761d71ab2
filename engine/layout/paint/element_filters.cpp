/*
 * Builds the filter graph of an element from its list of CSS filters and referenced drawings, and
 * measures how far those drawings may reach. Both functions need the same box, as the drawn
 * filters are placed by it.
 */
#include "layout/paint/element_filters.h"

#include "foundation/patience.h"
#include "graphics/filter_graph_builder.h"
#include "layout/svg/svg_filters.h"

namespace html {

tool::handle<gool::filter_graph_builder> make_filter(view& v, element& e, gool::graphics& g, const filter_list& list,
                                                     const gool::rectf& box) {
    constexpr int longest_ms = 1000;
    if (list.items.is_empty() || tool::patience::is_over_for_page(longest_ms)) return nullptr;
    tool::handle<gool::filter_graph_builder> graph = g.create_filter_graph();
    bool makes_sense = bool(graph);
    auto add_drawn = [&](const tool::value& url) {
        if (element* drawn = svg::find_definition(e, url, "filter"))
            svg::add_filter(v, *drawn, *graph, box, e);
        else
            makes_sense = false;
    };
    const bool in_device_pixels = !e.is_inside_svg();
    // The flag is asked again after the filters are applied, since add_drawn may have cleared it
    // meanwhile. One missing drawing thus drops the whole graph.
    return makes_sense && apply_css_filters(*graph, v, e, in_device_pixels, list, add_drawn) && makes_sense ? graph
                                                                                                            : nullptr;
}

// Only string items are looked up as drawings; without any that is found, the area stays empty.
gool::rectf get_filter_area(view& v, element& e, const filter_list& list, const gool::rectf& box) {
    gool::rectf all;
    for (const tool::value& item : list.items) {
        if (!item.is_string()) continue;
        if (element* drawn = svg::find_definition(e, item, "filter"))
            all = all.unite(svg::get_filter_region(v, *drawn, box, e));
    }
    return all;
}

}  // namespace html
