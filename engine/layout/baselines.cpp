#include "layout/baselines.h"

#include "layout/layout_flow.h"
#include "style/computed_style.h"

namespace html::layout {

line_box get_line_box(view& v, element& e) {
    e.ensure_layout(v);
    const layout_record& l = e.layout();
    gool::insets outside = l.outer_insets() + l.margins;
    int baseline = 0;
    bool has_text =
        e.used_style().overflow_y.or_default() < overflow::hidden && e.flow().get_first_baseline(v, e, baseline);
    if (!has_text) return {outside.top + l.height, outside.bottom};
    return {outside.top + baseline, l.height - baseline + outside.bottom};
}

}  // namespace html::layout
