// CSS filter functions, kept as written, and their way into a filter graph.
#pragma once

#include "foundation/value.h"

#include <functional>

namespace gool {
class filter_graph_builder;
}

namespace html {

class element;
class view;

class filter_list final : public tool::resource_x<filter_list> {
public:
    bool equals(const filter_list& other) const { return items == other.items; }
    uint32_t hash() const;

    tool::array<tool::value> items;  // function calls and addresses, in order
};

// Calls one operation of the builder for each function. False at a drop-shadow that makes no sense. The filters of
// drawings, which are named by their addresses, are for others to add.
bool apply_css_filters(gool::filter_graph_builder&, view&, element&, bool in_device_pixels, const filter_list&,
                       const std::function<void(const tool::value& url)>& add_drawn = {});

}  // namespace html
