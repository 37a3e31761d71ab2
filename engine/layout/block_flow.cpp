/*
 * Measures and lays out boxes whose items stand one below the other. Widths come first:
 * compute_intrinsic_widths() gathers them from the items, by stretches where the box has them.
 * Then layout_width() lets a block_column place the items and answers the height they need, and
 * layout_height() shares out the final height if the column has asked for that. Results are kept
 * in the box's layout record, so that one flow object can serve all boxes.
 */
#include "layout/block_flow.h"

#include "dom/vocabulary.h"
#include "graphics/font.h"
#include "layout/block_column.h"
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/item_stretches.h"
#include "layout/text/text_block.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/list_item_style.h"
#include "view/view.h"

namespace html {

using namespace layout;

namespace {

// What items that stand one below the other ask of the width of their column.
struct column_width {
    int least = 0, most = 0, floats = 0;
    float spare = 0;

    // Floats of 100 and 150 with a text of 200 beside them make a run of 450, and the column asks
    // for that much. The first item that is no float ends the run. Least widths aren't added up:
    // include() keeps the largest.
    void add(view& v, element& item) {
        item.ensure_layout(v);
        if (!item.has_box() || item.is_out_of_flow(v)) return;  // what is collapsed keeps its width
        const width_range range = get_width_range(v, item);
        // Floats that follow each other stand side by side.
        if (item.float_side(v) || (floats && stands_beside_floats(v, item))) floats += range.most;
        include(range, floats ? 0 : get_spare_width(v, item));
        most = std::max(most, floats);
        if (!item.float_side(v)) floats = 0;
    }
    void include(width_range range, float spare_there) {
        // The spare width is that of the widest item, and the smallest among equals: after 200
        // with 0.5, another 200 with 0.2 leaves 0.2, and one of 180 changes nothing. It is settled
        // before the next line lets "most" grow.
        if (range.most >= most) spare = range.most > most ? spare_there : std::min(spare_there, spare);
        least = std::max(least, range.least), most = std::max(most, range.most);
    }

private:
    // What has room beside floats when the box is as wide as it wants to be.
    static bool stands_beside_floats(view& v, element& item) {
        const style& s = item.used_style(v);
        return !s.clear.or_default() && s.width.is_undefined_or_auto() &&
               (item.is_text_block() || is_formatting_root(v, item));
    }
};

// Items of a long column; the others lie below most windows.
constexpr int seen_at_first = 256;

column_width measure_stretches(view& v, element& box, item_stretches& all) {
    const tool::array<tool::handle<element>>& items = box.layout().items;
    column_width width;
    for (size_t i = 0; i < all.list.size(); ++i) {
        // A stretch keeps its widths only if no float stands in it or runs into it from above,
        // since floats add up across its borders. Otherwise its items are added to the running
        // total one by one.
        if (!all.list[i].has_widths) {
            column_width own;
            bool any_float = width.floats;
            for (int k = all.list[i].first; k < all.end_of(i) && k < items.size(); ++k) {
                const tool::handle<element> item = items[k];
                own.add(v, *item);
                // k counts through the whole column, so this begins with the 257th item, whichever
                // stretch that is in.
                if (k >= seen_at_first) put_line_aside(v, *item);
                any_float |= own.floats != 0;
            }
            item_stretch& s = all.list[i];
            s.has_widths = !any_float;
            s.least_width = own.least, s.most_width = own.most, s.spare_width = own.spare;
        }
        if (const item_stretch& s = all.list[i]; s.has_widths && !width.floats) {
            width.include({s.least_width, s.most_width}, s.spare_width);
            continue;
        }
        for (int k = all.list[i].first; k < all.end_of(i) && k < items.size(); ++k)
            width.add(v, *tool::handle<element>(items[k]));
    }
    return width;
}

column_width measure_column(view& v, element& box) {
    const tool::array<tool::handle<element>>& items = box.layout().items;
    const int count = items.size();
    const tool::handle<item_stretches> stretches = item_stretches::ensure(box);
    column_width width;
    if (stretches) width = measure_stretches(v, box, *stretches);
    for (int i = 0; !stretches && i < items.size(); ++i) width.add(v, *tool::handle<element>(items[i]));
    // Items may come or go while styles are resolved.
    return items.size() == count ? width : measure_column(v, box);
}

}  // namespace

void block_flow::compute_intrinsic_widths(view& v, element& box) const {
    layout_record& l = box.layout();
    if (l.has_intrinsic_widths()) return;
    // Heights belong to the widths they were measured with; layout_width() stores new ones.
    l.min_content_height = l.max_content_height = gool::unset_int;
    const column_width width = measure_column(v, box);
    compute_horizontal_insets(v, box, {});
    int inner = l.inner_insets().horizontal();
    l.spare_width = width.spare;
    l.min_content_width = width.least + inner;
    // The greatest width is never below the least: 120 and 100 with insets of 20 make 140 for
    // both.
    l.max_content_width = std::max(width.least, width.most) + inner;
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
    // Content that scrolls isn't squeezed below its least width: a box of 300 around content of
    // 450 lays it out at 450. Both numbers include the inner insets, which are taken off once
    // below.
    if (box.used_style().is_scrollable_x() && !v.is_print_view())
        width = std::max(width, gool::or_zero(l.min_content_width));
    gool::insets inner = l.inner_insets();
    block_column column(v, box, {width - inner.horizontal(), get_fixed_height(v, box)});
    column.add_items();
    const int height = column.finish();
    if (!has_lonely_marker(box)) return height;
    l.max_content_height = l.min_content_height = std::max(height, inner.vertical() + get_own_line_height(v, box));
    return l.min_content_height;
}

int block_flow::layout_height(view& v, element& box, int height) const {
    layout_record& l = box.layout();
    // Set by finish() at the end of the width pass, which therefore has to come first.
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
        // For the last line, three items are tried in the order 2, 1, 0.
        element& item = *items[line == text_line::first ? i : items.size() - 1 - i];
        if (!takes_part_in_flow(v, item)) continue;
        const bool has_text = item.flow().get_baseline(v, item, line, baseline);
        if (!has_text && !is_flexible) continue;
        // An item measures from its own y, so that is added: a baseline of 12 in an item at 40 is
        // 52 here. In a flexible box, an item without text stands on its lower border edge.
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
