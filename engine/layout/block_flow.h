// Boxes one under the other: the flow of ordinary blocks, and "vertical", which shares out its height as well.
// Flows that arrange their items otherwise build on it.
#pragma once

#include "layout/layout_flow.h"

namespace html {

class block_flow : public layout_flow {
public:
    int code() const override { return flow_code::block; }
    std::string_view class_name() const override { return "html.block"; }
    bool keeps_results() const override { return true; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;
    bool is_ordered_by_y() const override { return true; }
    bool get_baseline(view&, element&, text_line, int& baseline) const override;
};

class vertical_flow : public block_flow {
public:
    int code() const override { return flow_code::vertical; }
    std::string_view class_name() const override { return "html.block_vertical"; }
    int layout_height(view&, element&, int height) const override;
};

}  // namespace html
