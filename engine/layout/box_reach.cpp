/*
 * Works out how far the contents of a box reach, by uniting the rectangles of its items, the boxes
 * in its text, its floats and its positioned boxes. get_content_reach() gathers them in the
 * container's content coordinates, and get_reach() asks it again for each box that may have
 * something hanging out, so the two descend the tree together. Results are kept in the layout
 * record and, for long item lists, per stretch of items, so a later call measures only what isn't
 * marked as known.
 */
#include "layout/box_reach.h"

#include "layout/floats.h"
#include "layout/flows/column_sheets.h"
#include "layout/item_stretches.h"
#include "layout/out_of_flow_list.h"
#include "layout/paint/box_shape.h"
#include "layout/positioned_elements.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"

namespace html::layout {

namespace {

// With a word that is longer than its lines may be.
gool::rect get_reach_of_text(view& v, element& e) {
    const layout_record& l = e.layout();
    const int word = gool::is_set(l.min_content_width) ? l.min_content_width + get_horizontal_inner_shares(v, e) : 0;
    // With a width of 100 and a word that needs 130 with its insets, the lines reach 30 further:
    // from 0 to 130, or from -30 to 100 where text begins at the right.
    const int longer = std::max(0, word - l.width);
    const bool begins_at_right = e.used_style().direction == direction::rtl;
    const gool::rect lines{begins_at_right ? -longer : 0, 0, begins_at_right ? l.width : l.width + longer, l.height};
    return lines.unite(l.content_extent);
}

// In its own coordinates. Few boxes have anything that hangs out of them: the others needn't be looked into.
gool::rect get_reach(view& v, element& e) {
    layout_record& l = e.layout();
    if (!l.may_reach_out || e.used_style().clips_overflow()) return border_box(e);
    if (!l.reach_known) {
        l.reach_known = true;  // so that a circle of containers ends
        // A call that comes back to this box while its content is being measured gets the plain
        // border box.
        l.reach = border_box(e);
        gool::rect held = get_content_reach(v, e);
        if (e.is_text_block()) held = held.unite(get_reach_of_text(v, e));
        // What is held lies in content coordinates, so the scroll offset is taken off to get the
        // box's own.
        l.reach = border_box(e).unite(held.translated(gool::point() - l.content_offset));
    }
    return l.reach;
}

void add(view& v, element& box, gool::point at, gool::rect& all) {
    if (box.has_box() && !box.is_shown_as_popup()) all = all.unite(get_reach(v, box).translated(at));
}

// The list of those that are positioned has what was moved.
void add_in_flow(view& v, element& box, gool::rect& all) {
    // Skipped here so that a moved box isn't counted at the place it was moved from as well.
    if (!box.has_box() || box.is_out_of_flow(v) || get_relative_offset(v, box) != gool::point()) return;
    add(v, box, {box.layout().x, box.layout().y}, all);
}

// A sheet is shown cut into columns, side by side.
void add_item(view& v, element& container, element& item, gool::rect& all) {
    if (!is_column_sheet(item)) return add_in_flow(v, item, all);
    // The sheet is measured by itself, since its rectangle must be cut into columns before it may
    // join the others. Scrolling is taken off for that and put back after.
    gool::rect sheet;
    add_in_flow(v, item, sheet);
    const gool::point scrolled = container.layout().content_offset;
    all = all.unite(place_in_columns(container, item, sheet.translated(gool::point() - scrolled)).translated(scrolled));
}

gool::rect get_reach_of_items(view& v, element& container) {
    layout_record& l = container.layout();
    const auto measure = [&](int from, int to) {
        gool::rect all;
        for (int i = from; i < std::min(to, l.items.size()); ++i) {
            const tool::handle<element> item = l.items[i];
            // Floats are left to get_content_reach(), which adds them where they are shown.
            if (!item->float_side(v)) add_item(v, container, *item, all);
        }
        return all;
    };
    const tool::handle<item_stretches> stretches = item_stretches::ensure(container);
    if (!stretches) return measure(0, INT_MAX);
    gool::rect all;
    for (size_t i = 0; i < stretches->list.size(); ++i) {
        // Marked before measuring, so that a call coming back here doesn't measure the same
        // stretch again.
        if (!std::exchange(stretches->list[i].has_boxes, true)) {
            const gool::rect boxes = measure(stretches->list[i].first, stretches->end_of(i));
            // The index is tested again because measuring may have left the list shorter.
            if (i < stretches->list.size()) stretches->list[i].boxes = boxes;
        }
        if (i < stretches->list.size()) all = all.unite(stretches->list[i].boxes);
    }
    return all;
}

}  // namespace

gool::rect get_content_reach(view& v, element& e) {
    const layout_record& l = e.layout();
    gool::rect all = get_reach_of_items(v, e);
    if (l.text && l.text->paragraph) {
        for (const inline_object& o : l.text->paragraph->objects()) {
            // An object that is cut off from its line isn't shown and must not make the content
            // longer.
            if (o.has_box() && !o.is_cut_off) add_in_flow(v, *o.box, all);
        }
    }
    for (const shown_float& f : get_shown_floats(v, e)) add(v, *f.box, f.at, all);
    if (!l.out_of_flow) return all;
    for (const out_of_flow_list::entry& entry : l.out_of_flow->find_moved(v, e)) {
        // A fixed box doesn't move with the content, so it can't give more to scroll to.
        const bool scrolls = entry.box->used_style().position != position::fixed;
        if (entry.is_shown && scrolls) add(v, *entry.box, entry.get_place(v, e), all);
    }
    return all;
}

}  // namespace html::layout
