#include "layout/baselines.h"

#include "layout/layout_flow.h"
#include "layout/text/text_styles.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"

namespace html::layout {

line_box get_line_box(view& v, element& e, text_line line) {
    e.ensure_layout(v);
    const layout_record& l = e.layout();
    gool::insets outside = l.outer_insets() + l.margins;
    int baseline = 0;
    bool has_text =
        e.used_style().overflow_y.or_default() < overflow::hidden && e.flow().get_baseline(v, e, line, baseline);
    if (!has_text) return {outside.vertical() + l.height, 0};
    return {outside.top + baseline, l.height - baseline + outside.bottom};
}

float get_baseline_shift(view& v, const element& container, const element& e) {
    float shift = 0;
    for (const element* above = &e; above && above != &container; above = above->style_parent()) {
        const size_v& own = above->used_style().baseline_shift;
        const element* parent = above->style_parent();
        if (!own.is_defined() || !parent) continue;
        if (own.unit() == length_unit::height_percent) {
            shift -= float(get_own_line_height(v, const_cast<element&>(*above)) * own.number() / 100);
            continue;
        }
        // Percentages are those of the font around it.
        const int size = int(pixels(v, *parent, parent->used_style().font_size).y() + 0.5f);
        shift -= pixels(v, *parent, own, size, size).y();
    }
    return shift;
}

}  // namespace html::layout
