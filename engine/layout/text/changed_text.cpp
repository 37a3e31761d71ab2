/*
 * Lays out a block alone after its text has changed, and tells whether its surroundings may stay
 * as they are. find records the block while its old layout is still valid: its style, its height
 * limits, its first and last line and its widths. Later, lay_out lays the block out where needed
 * and compares it with that record. Another shape means false at once. Other widths are followed
 * up from container to container, until one asks for what it asked for before, or one turns up
 * whose own width might depend on them.
 */
#include "layout/text/changed_text.h"

#include "dom/element_extras.h"
#include "dom/vocabulary.h"
#include "layout/box_fitting.h"
#include "layout/floats.h"
#include "layout/item_stretches.h"
#include "layout/layout_flow.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "layout/width_pass.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <algorithm>

namespace html {

using gool::is_set;

// Nothing but lines that stay within the box, and room around inline elements.
std::optional<changed_text::shape> changed_text::find_shape(const element& e) {
    if (!e.has_box() || !e.is_text_block() || !e.is_layout_valid()) return {};
    const layout_record& l = e.layout();
    const text_flow* text = l.text.get();
    if (!text || !text->paragraph || text->in_layout || !text->positioned.is_empty()) return {};
    const auto is_box = [](const inline_object& o) { return o.edge_of == inline_object::edge::none; };
    // Objects that only mark the edge of an inline element are let through; a single one that is a
    // box of its own rules the block out.
    if (text->paragraph->lines().is_empty() || std::ranges::any_of(text->paragraph->objects(), is_box)) return {};
    const bool scrolls = l.scroll && (l.scroll->room_for_bars != gool::insets() || l.scroll->position != gool::point());
    if (l.out_of_flow || scrolls || l.holds_hanging || l.may_reach_out || (l.kept && !l.kept->own_floats.empty()))
        return {};
    // Only the first and the last line are kept. Lines between them may move without a difference
    // being seen, as long as the height limits stay equal.
    const auto at = [](const placed_line& line) { return changed_text::line{line.y, line.height, line.baseline}; };
    const tool::array<placed_line>& lines = text->paragraph->lines();
    return shape{l.min_content_height, l.max_content_height, at(lines.front()), at(lines.back())};
}

changed_text::widths changed_text::widths_of(const element& e) {
    const layout_record& l = e.layout();
    return {l.min_content_width, l.max_content_width, l.spare_width};
}

std::optional<changed_text> changed_text::find(view& v, element& block) {
    if (!block.has_box() || !block.is_text_block() || v.is_print_view()) return {};
    const element* container = block.layout_parent();
    if (block.is_synthetic() || !container || !container->has_box() || block.is_inline_level(v) ||
        block.is_out_of_flow(v) || block.float_side(v))
        return {};
    // The search goes up to the root, since columns far above can divide the block just as those
    // next to it can.
    for (const element* at = container; at; at = at->layout_parent()) {
        if (at->has_box() && at->flow().code() == flow_code::columns) return {};  // which cut it
    }
    const std::optional<shape> known = find_shape(block);
    if (!known || block.behaviors() || block.is_inside_svg()) return {};
    changed_text found;
    found.block_ = &block;
    found.style_ = block.used_style_handle();
    found.shape_ = *known;
    found.widths_ = widths_of(block);
    return found;
}

bool changed_text::lay_out(view& v) const {
    const tool::handle<element> block = block_.lock();
    element* const container = block && block->is_connected() ? block->layout_parent() : nullptr;
    if (!container || !container->has_box() || !container->is_layout_valid()) return true;  // it is laid out with them
    // The comparison is by style handle, so a block that was given another style in the meantime
    // counts as changed beyond its text.
    if (!is(*block)) return false;
    if (!block->is_layout_valid()) {
        const layout::later_floats_aside aside(v, *block);
        block->relayout(v);
    }
    // The order saves work: containers are measured only when the shape is the same. A block that
    // find_shape no longer accepts gives null, which never equals the stored shape, so the answer
    // is false.
    return find_shape(*block) == shape_ && are_containers_as_wide(v, *block);
}

namespace {

// Whether a box in a column is as wide as the column, or as its style says, whatever lies in it.
bool is_as_wide_as_given(view& v, const element& e) {
    const auto is_given = [](const size_v& size) {
        return !size.is_defined() || size.is_definite_length() || size.is_share();
    };
    const style& s = e.used_style();
    const element* container = e.layout_parent();
    const element_extras* extras = e.extras_if_any();
    const bool is_in_column =
        container && container->flow().code() == flow_code::block && !layout::is_in_flex_mode(*container);
    // Flexible padding on either of these sides rules the box out, while a margin may be flexible
    // up to a weight of 10.
    for (int side : {0, 2}) {
        constexpr int automatic = 10;  // springs of a hundredth, which take what is left
        if (s.padding[side].is_flex() || s.margin[side].flex_weight() > automatic) return false;
    }
    return is_in_column && (s.display == display::block || s.display == display::list_item) && e.tag != tag::legend &&
           (s.width.is_undefined_or_auto() || is_given(s.width)) && is_given(s.min_width) && is_given(s.max_width) &&
           !s.aspect_ratio.is_set() && !e.behaviors() && !(extras && is_set(extras->forced_width)) &&
           !e.is_out_of_flow(v) && !e.float_side(v);
}

}  // namespace

// Only what its own items ask of it may have changed.
changed_text::widths changed_text::measure_again(view& v, element& container) {
    layout_record& l = container.layout();
    // Measuring may write to these fields, too. They are put back afterwards, because the
    // container keeps its present layout and only its content widths are wanted.
    const gool::insets margins = l.margins, padding = l.padding, border = l.border_widths;
    const gool::insets inner_padding = l.inner_padding, inner_border = l.inner_border_widths;
    const int least_height = l.min_content_height, most_height = l.max_content_height;
    // Unset widths make the container work them out anew instead of answering with those it has.
    l.min_content_width = l.max_content_width = l.outer_min_width = l.outer_max_width = gool::unset_int;
    l.spare_width = 0;
    layout::get_min_content_width(v, container);
    l.margins = margins, l.padding = padding, l.border_widths = border;
    l.inner_padding = inner_padding, l.inner_border_widths = inner_border;
    l.min_content_height = least_height, l.max_content_height = most_height;
    return widths_of(container);
}

// Each container is asked again until one needs the same as before.
bool changed_text::are_containers_as_wide(view& v, element& block) const {
    widths before = widths_, now = widths_of(block);
    for (element* e = &block; now != before;) {
        // Both the old and the new least width must be below the used one, or the box may have
        // been widened by its content, or would be now. With a width of 300, a change from 80 to
        // 120 goes on to the container; with a width of 110 it ends here, as 120 doesn't fit.
        if (std::max(before.least, now.least) >= e->layout().width) return false;
        if (e->is_view_root()) break;
        if (!is_as_wide_as_given(v, *e)) return false;
        layout::note_item_change(*e, layout::item_change::all);
        e = e->layout_parent();
        // The old widths have to be read first, since measuring again overwrites them in the same
        // record.
        before = widths_of(*e), now = measure_again(v, *e);
    }
    // What they found for other widths holds no longer.
    for (element* e = block.layout_parent(); e; e = e->layout_parent()) {
        // This goes on to the root, past the container where the loop above has stopped, and is
        // done even if no width has changed.
        if (e->has_box() && e->layout().kept) e->layout().kept->clear();
    }
    return true;
}

}  // namespace html
