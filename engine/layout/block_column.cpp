/*
 * Places the items of a block one below the other and measures the heights that its content needs.
 * The constructor compares the box's record with the last pass, add_items() carries the running
 * edge y_ down through the items, and finish() writes the results back; they must run in that
 * order. add() sends each item to the floats, to the positioned boxes or into the flow. The space
 * between boxes comes from last_, above_ and empty_margins_. A whole stretch of items is only
 * moved when it and the box before it are as they were.
 */
#include "layout/block_column.h"

#include "dom/vocabulary.h"
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/column_sheets.h"
#include "layout/flows/flex_line.h"
#include "layout/margin_collapsing.h"
#include "layout/positioned_elements.h"
#include "layout/text/text_block.h"
#include "layout/width_pass.h"
#include "view/view.h"

namespace html::layout {

using gool::is_set;
using gool::or_zero;

bool is_empty_group(const element& item) {
    return item.is_table_body() && item.layout().items.is_empty() && !item.layout().height;
}

static bool has_share_of_height(const style& s) {
    return s.height.depends_on_context() || s.min_height.depends_on_context() || s.max_height.depends_on_context();
}

// A line break may have what follows it begin below the floats.
static int sides_cleared_after(const element& text) {
    // The check for children keeps the index of the last one from being -1. Anything behind a line
    // break makes the answer 0.
    if (!text.is_synthetic() || !text.has_children()) return clear::none;
    const element* last = text.children()[size_t(text.child_count() - 1)]->as_element();
    return last && last->tag == tag::br ? last->used_style().clear.or_default() : 0;
}

// Boxes that keep their own floats, pictures and controls don't reach under those beside them.
static bool stands_beside_floats(view& v, element& item) {
    return is_formatting_root(v, item) ||
           (!item.used_style().aspect_ratio.is_set() && is_set(get_behavior_size(v, item, axis::horizontal)));
}

// What the last pass left in the record is read here before it is overwritten: items_placed_with
// at the end of this constructor, needs_distribution in finish(). Members are set in the order of
// their declaration, so floats_ is ready when floats_above_ asks it.
block_column::block_column(view& v, element& box, gool::size room)
    : view_(v),
      box_(box),
      l_(box.layout()),
      floats_(v, box),
      room_(room),
      same_style_(l_.items_placed_with == &box.used_style()),
      has_shared_height_(l_.needs_distribution || box.flow().code() != flow_code::block),
      y_(l_.inner_insets().top),
      flex_(get_inner_vertical_flex_weight(box)),
      floats_above_(floats_.clear(clear::both)) {
    l_.items_placed_with = &box.used_style();
}

void block_column::add_items() {
    const tool::handle<item_stretches> stretches = item_stretches::ensure(box_);
    if (!stretches) return add_items(0, INT_MAX);
    const int start = l_.inner_insets().left;
    // Stored places hold only for the same style, room and left edge. The new values are written
    // after the comparison, which would find no difference otherwise.
    if (!same_style_ || !(stretches->room == room_) || stretches->start != start) stretches->forget_places();
    stretches->room = room_, stretches->start = start;
    for (size_t i = 0; i < stretches->list.size(); ++i) {
        if (!pass_by(*stretches, i)) add_stretch(*stretches, i);
    }
}

void block_column::add_items(int from, int to) {
    for (int i = from; i < std::min(to, l_.items.size()); ++i) {
        tool::handle<element> item = l_.items[i];
        add(*item);
    }
}

// Where nothing has changed in a stretch nor before it, its items only move.
bool block_column::pass_by(item_stretches& all, size_t stretch) {
    item_stretch& s = all.list[stretch];
    // When above_ is last_, no empty box waits behind the last one, so empty_margins_ holds
    // nothing and the space before the stretch is as it was. The first stretch has no last_ and is
    // gone through item by item.
    if (!s.has_places || s.above != above_ || !last_ || above_ != last_.get() || !last_is_unchanged_ || flex_ ||
        has_shared_height_ || floats_.has_floats())
        return false;
    // A stretch that stood at 300 and now begins at 340 has 40 added to the y of its items. s.top
    // changes last, as the difference is reckoned from it.
    if (const int down = y_ - s.top) {
        for (int i = s.first; i < all.end_of(stretch); ++i) l_.items[i]->layout().y += down;
        s.move_down(down);
        s.top = y_;
    }
    across_.include(s.across.from, s.across.to);
    // A stretch keeps its vertical reach relative to its own top, so y_ is added here, before it
    // moves on by the height.
    down_.include(s.down.from + y_, s.down.to + y_);
    extra_ += s.extra;
    y_ += s.height;
    last_ = l_.items[s.first + s.last];
    above_ = last_.get();
    return true;
}

void block_column::add_stretch(item_stretches& all, size_t stretch) {
    const int top = y_, extra = extra_;
    const element* const above = above_;
    const tool::handle<element> before = last_;
    const extent across = std::exchange(across_, {}), down = std::exchange(down_, {});
    only_in_flow_ = true;
    add_items(all.list[stretch].first, all.end_of(stretch));

    item_stretch& s = all.list[stretch];
    s.forget_reach();
    // Places are kept only if the stretch has placed a box in the flow and no empty box follows
    // whose margins would still be open. Floats, springs and shares of the height tie the items to
    // what lies outside the stretch.
    s.has_places = only_in_flow_ && last_ != before && above_ == last_.get() && !flex_ && !has_percentages_ &&
                   !floats_.has_floats() && !across_.is_empty;
    if (s.has_places) {
        s.above = above, s.last = last_->layout().item_index - s.first;
        s.top = top, s.height = y_ - top, s.extra = extra_ - extra;
        s.across = across_, s.down = down_;
        s.down.from -= top, s.down.to -= top;
    }
    if (!across.is_empty) across_.include(across.from, across.to);
    if (!down.is_empty) down_.include(down.from, down.to);
}

void block_column::add(element& item) {
    item.ensure_layout(view_);
    // Cleared first, so that every early return below marks the stretch as one that can't be
    // passed by. Only a box in the flow that isn't positioned brings the old value back.
    const bool was_only_in_flow = std::exchange(only_in_flow_, false);
    if (!item.has_box() || item.is_shown_as_popup()) return;
    const style& s = item.used_style();
    if (s.get_float()) return add_float(item);
    // A positioned box that is still in the flow goes through both: here, and then through
    // add_in_flow(), which gives it its final y.
    if (s.is_positioned()) add_positioned(item);
    if (item.is_out_of_flow(view_)) return;
    if (s.visibility == visibility::collapse) {
        item.set_width(view_, get_min_used_width(view_, item, room_.width));
        item.set_height(view_, 0);
        return;
    }
    only_in_flow_ = was_only_in_flow && !s.is_positioned();
    add_in_flow(item);
}

void block_column::add_float(element& item) {
    size_float(view_, item, room_);
    // y_ ends at the border of the last box, so the margin below is added for the float alone:
    // with y_ at 100 and a margin of 20 it is placed from 120, and y_ stays at 100.
    joined_margins above = empty_margins_;
    if (last_) above.add(get_margins_below(view_, *last_));
    floats_.place(item, y_ + (last_ ? above.pixels() : 0));
    gool::rect box = item.layout().margin_box();
    across_.include(box.left, box.right);
}

void block_column::add_positioned(element& item) {
    compute_horizontal_insets(view_, item, room_);
    compute_vertical_insets(view_, item, room_);
    gool::insets before = item.layout().outer_insets() + item.layout().margins;
    int x = l_.inner_insets().left;
    // What would stand in a line begins where an empty one does, beside the floats.
    if (item.used_style().display <= display::inline_block) {
        const float_space::band free =
            floats_.has_floats() ? floats_.free_band(y_) : float_space::band{x, x + room_.width};
        const int code = box_.used_style().text_align.or_default();
        // In a band from 100 to 500, the place is 300 for centered text and 500 for text on the
        // right; the item's own width isn't taken off.
        x = free.left + (code == text_align::center  ? half_of(free.width())
                         : code == text_align::right ? free.width()
                                                     : 0);
    }
    meet_positioned(view_, item, {x + before.left, y_ + before.top});
}

void block_column::add_in_flow(element& item) {
    layout_record& child = item.layout();
    const style& s = item.used_style();
    // Added before is_unchanged() asks: a spring in this item or in one above it has the box
    // placed anew.
    flex_ += get_vertical_flex_weight(item);
    const bool shares_height = has_share_of_height(s);
    has_percentages_ = has_percentages_ || shares_height;

    const bool unchanged = is_unchanged(item);
    const int y_before = y_;
    // The space lies between two boxes, so the stored one holds only if both are unchanged.
    if (!unchanged || !last_is_unchanged_ || !last_ || has_shared_height_) {
        compute_vertical_insets(view_, item, {});
        child.placed.space_before = collapse_vertical_margins(view_, box_, last_.get(), &item, empty_margins_).pixels;
        child.placed.after = above_;
    }
    y_ += child.placed.space_before;
    // A box may reach above its container, but not when it stands below floats.
    if (const int below = floats_.clear(s.clear.or_default())) {
        // A margin that is the box's own, too, would have moved the floats in it as well.
        const bool moves_floats = !last_ && below > floats_above_ && shares_margin_with_child(box_, 1);
        // With y_ at 60 and floats that end at 40, a box stays at 60, but goes back to 40 where
        // its margin would have moved the floats too.
        y_ = moves_floats ? below : std::max(y_, below);
    }
    child.y = y_ + child.border_widths.top + child.padding.top;

    int height = child.height;
    if (unchanged) {
        // Of the last height pass, it may have another height.
        if (shares_height) child.height = height = get_used_height(view_, item, room_);
    } else {
        place_across(item);
        height = is_in_flex_mode(box_) ? get_flexible_height(view_, item, room_).wanted()
                                       : get_used_height(view_, item, room_);
        // Once there are springs the height is only noted. Either distribute_column() gives the
        // final one later, or keep_heights() sets this one.
        if (flex_ == 0)
            item.set_height(view_, height);
        else
            child.height = height;
        // A room of -1 by -1 matches no real one, so is_unchanged() has a box that is near floats
        // placed again next time.
        child.placed.room = is_below_floats(item, child.border_box().top) ? room_ : gool::size{-1, -1};
        child.placed.start = l_.inner_insets().left;
    }
    // Leaves no trace: y_ goes back, and last_ and above_ still name the box before it, so that
    // margins meet across it.
    if (is_blank_text(view_, item) || is_empty_group(item)) {
        child.y = y_ = y_before;
        return;
    }
    // An empty box adds its margins to those still open and takes no height. above_ names it all
    // the same, so that the next box notices when an empty one before it comes or goes.
    if (height == 0 && !is_in_flex_mode(box_) && is_empty_through(view_, item)) {
        empty_margins_.add(get_empty_margins(view_, item));
        y_ = y_before;
        above_ = &item;
        last_is_unchanged_ = last_is_unchanged_ && unchanged;
        return;
    }
    empty_margins_ = {};
    // A box of 40 pixels whose content could take 100 adds 60 to the greatest height that finish()
    // stores.
    extra_ += std::max(0, tallest(item) - height);
    y_ = child.y + height + child.padding.bottom + child.border_widths.bottom;
    if (floats_.has_floats()) y_ = std::max(y_, floats_.clear(sides_cleared_after(item)));
    gool::rect box = child.margin_box();
    across_.include(box.left, box.right);
    // The space before it may be a margin that a child has lent it.
    down_.include(std::min(y_before, box.top), box.bottom);
    last_ = &item;
    above_ = &item;
    last_is_unchanged_ = unchanged;
}

static bool has_met_floats(const layout_record& l) {
    return l.kept && (l.kept->surroundings || !l.kept->own_floats.empty());
}

// Nor does anything in it reach up to them.
bool block_column::is_below_floats(const element& item, int top) const {
    return !floats_.has_floats() || (!item.layout().may_reach_out && floats_.clear(clear::both) <= top);
}

// What lies beside floats, or shares the height with others, is always placed anew.
bool block_column::is_unchanged(const element& item) const {
    const layout_record& child = item.layout();
    // The space before the box is still the stored one, and y_ hasn't moved yet: at 100 with a
    // space of -20, the box must be clear of the floats from 80 on.
    return same_style_ && child.placed.room == room_ && child.placed.start == l_.inner_insets().left &&
           child.placed.after == above_ && flex_ == 0 && !has_met_floats(child) && child.has_intrinsic_widths() &&
           child.has_intrinsic_heights() && item.is_layout_valid() &&
           is_below_floats(item, y_ + std::min(0, child.placed.space_before));
}

void block_column::place_across(element& item) {
    layout_record& child = item.layout();
    const slot whole = {l_.inner_insets().left, room_.width};
    auto fit = [&](slot across) {
        if (is_in_flex_mode(box_))
            fit_into_column(view_, item, across, get_alignment_in_column(box_, item));
        else
            fit_child_horizontally(view_, item, across, side_of(item));
    };
    if (!floats_.has_floats() || !stands_beside_floats(view_, item)) return fit(whole);

    // As high as it is; its margins may reach under them.
    compute_horizontal_insets(view_, item, room_);
    const gool::insets margins = child.margins;
    const int extras = child.outer_insets().vertical();
    // A table's share is one of the whole, not of what floats have left.
    const int share = is_table_with_share(item) ? get_shrink_to_fit_width(view_, item, room_.width) : 0;
    const int least = std::max(share, get_min_used_width(view_, item, room_.width)) + child.outer_insets().horizontal();
    constexpr int most_tries = 4;
    // Each try asks for room as high as the box turned out in the last one, beginning with a
    // single pixel. It ends when the box is no higher than that, or when the band stays the same
    // down to its lower edge. After four tries the last place stands.
    for (int height = 1, tries = 0; tries < most_tries; ++tries) {
        const int free_y = floats_.find_room(y_, least, height);
        child.y += free_y - y_, y_ = free_y;
        const float_space::band band = floats_.free_band(y_, height);
        // Margins may lie under the floats: in a band from 100, a left margin of 30 has the slot
        // begin at 70 and the border at 100 again.
        const int left = std::max(whole.start, band.left - std::max(0, margins.left));
        const int right = std::min(whole.start + whole.size, band.right + std::max(0, margins.right));
        fit({left, std::max(0, right - left), share});
        const int needed = get_used_height(view_, item, room_) + extras;
        if (needed <= height || floats_.free_band(y_, needed) == band) return;
        height = needed;
    }
}

// Boxes begin where the text around them does.
int block_column::side_of(const element& item) const {
    const style& s = item.used_style();
    const bool from_right = box_.used_style().direction == direction::rtl;
    const int code = s.horizontal_align.or_default(text_align::start);
    if (code == text_align::start) return from_right ? text_align::right : text_align::left;
    if (code == text_align::end) return from_right ? text_align::left : text_align::right;
    return s.get_halign();
}

// Content of 300 under a maximum of 200 answers 200. A content height that isn't set counts as 0
// and adds nothing to extra_.
int block_column::tallest(element& item) const {
    if (item.used_style().height.is_definite_length()) return 0;  // it is as high as it says, whatever it holds
    int content = or_zero(item.layout().max_content_height);
    if (!item.used_style().max_height.is_defined()) return content;
    int limit = get_used_max_height(view_, item, room_);
    return is_set(limit) ? std::min(limit, content) : content;
}

// Where there are springs, add_in_flow() has only noted the heights. Here they become final, since
// no distribution follows.
void block_column::keep_heights() {
    for (int i = 0; i < l_.items.size(); ++i) {
        tool::handle<element> item = l_.items[i];
        if (takes_part_in_flow(view_, *item)) item->set_height(view_, item->layout().height);
    }
}

int block_column::finish() {
    int bottom = y_;
    // With no next box, the margins below the last one meet the lower edge of the container. Where
    // there was no last one, the margins of empty boxes take room only if the container doesn't
    // share them.
    if (last_)
        bottom += collapse_vertical_margins(view_, box_, last_.get(), nullptr, empty_margins_).pixels;
    else if (!shares_margin_with_child(box_, 3))
        bottom += empty_margins_.pixels();
    if (l_.floats && !l_.floats->is_empty()) bottom = std::max(bottom, l_.floats->lowest_edge(clear::both));
    l_.content_extent = {across_.from, down_.from, across_.to, bottom};
    bottom += l_.inner_insets().bottom;
    l_.min_content_height = bottom;
    l_.max_content_height = bottom + extra_;
    // Floats and lines beside them stand for good: boxes among them don't move any more.
    l_.needs_distribution = (flex_ || has_percentages_) && !floats_.has_floats() && !is_column_sheet(box_);
    if ((flex_ || has_percentages_) && !l_.needs_distribution) keep_heights();
    return bottom;
}

}  // namespace html::layout
