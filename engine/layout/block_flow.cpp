#include "layout/block_flow.h"

#include "dom/vocabulary.h"
#include "graphics/font.h"
#include "layout/block_column.h"
#include "layout/box_fitting.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/list_item_style.h"
#include "view/view.h"

namespace html {

using namespace layout;

void block_flow::compute_intrinsic_widths(view& v, element& box) const {
    layout_record& l = box.layout();
    if (l.has_intrinsic_widths()) return;
    l.min_content_height = l.max_content_height = gool::unset_int;
    int least = 0, most = 0, floats = 0;
    l.spare_width = 0;
    // What has room beside floats when the box is as wide as it wants to be.
    auto stands_beside_floats = [&](element& item) {
        const style& s = item.used_style(v);
        return !s.clear.or_default() && s.width.is_undefined_or_auto() &&
               (item.is_text_block() || is_formatting_root(v, item));
    };
    // Items may come or go while styles are resolved.
    for (int i = 0, count = l.items.size(); i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        item->ensure_layout(v);
        if (item->has_box() && !item->is_out_of_flow(v)) {
            width_range range = get_width_range(v, *item);
            // Floats that follow each other stand side by side.
            if (item->float_side(v) || (floats && stands_beside_floats(*item))) floats += range.most;
            const float spare = floats ? 0 : get_spare_width(v, *item);
            if (range.most >= most) l.spare_width = range.most > most ? spare : std::min(spare, l.spare_width);
            least = std::max(least, range.least);
            most = std::max({most, range.most, floats});
            if (!item->float_side(v)) floats = 0;
        }
        if (l.items.size() != count) count = l.items.size(), i = -1, least = most = floats = 0, l.spare_width = 0;
    }
    compute_horizontal_insets(v, box, {});
    int inner = l.inner_insets().horizontal();
    l.min_content_width = least + inner;
    l.max_content_width = std::max(least, most) + inner;
}

namespace {

int font_height(view& v, const element& e) {
    const gool::font::metrics& m = v.get_font(e.used_style()).get_metrics();
    return int(std::ceil(m.ascent + m.descent));
}

// A list item without content has the line that its marker stands in.
bool has_lonely_marker(const element& box) {
    return has_list_marker(box.used_style()) && box.layout().items.is_empty();
}

}  // namespace

int block_flow::layout_width(view& v, element& box, int) const {
    layout_record& l = box.layout();
    if (box.tag == tag::br) return l.min_content_height = l.max_content_height = font_height(v, box);
    if (!l.has_intrinsic_widths()) compute_intrinsic_widths(v, box);

    int width = get_client_box(v, box).width();
    if (box.used_style().is_scrollable_x()) width = std::max(width, gool::or_zero(l.min_content_width));
    gool::insets inner = l.inner_insets();
    block_column column(v, box, {width - inner.horizontal(), get_fixed_height(v, box)});
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        column.add(*item);
    }
    const int height = column.finish();
    if (!has_lonely_marker(box)) return height;
    l.max_content_height = l.min_content_height = std::max(height, inner.vertical() + get_own_line_height(v, box));
    return l.min_content_height;
}

int block_flow::layout_height(view& v, element& box, int height) const {
    layout_record& l = box.layout();
    if (l.needs_distribution) {
        distribute_column(v, box, height);
    } else {
        l.height = height;
        l.laid_out_height = get_client_box(v, box).height();
    }
    return l.width;
}

int vertical_flow::layout_height(view& v, element& box, int height) const {
    distribute_column(v, box, height);
    return box.layout().width;
}

bool block_flow::get_baseline(view& v, element& box, text_line line, int& baseline) const {
    const tool::array<tool::handle<element>>& items = box.layout().items;
    // A flexible box stands on its first one, whatever that is.
    const bool is_flexible = is_in_flex_mode(box);
    if (is_flexible) line = text_line::first;
    for (int i = 0; i < items.size(); ++i) {
        element& item = *items[line == text_line::first ? i : items.size() - 1 - i];
        if (!takes_part_in_flow(v, item)) continue;
        const bool has_text = item.flow().get_baseline(v, item, line, baseline);
        if (!has_text && !is_flexible) continue;
        baseline = has_text ? baseline + item.layout().y : item.layout().border_box().bottom;
        return true;
    }
    return false;
}

const layout_flow& block_flow_object() {
    static constinit block_flow flow;
    return flow;
}

const layout_flow& vertical_flow_object() {
    static constinit vertical_flow flow;
    return flow;
}

}  // namespace html
