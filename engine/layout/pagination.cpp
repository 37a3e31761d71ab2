/*
 * Works out where the pages of a laid-out document begin and end, and notes on the boxes it
 * reaches the first and last page they lie on. compute_pages walks the box tree once for a page:
 * paginate_inside hands an element to its flow, whose paginate_content asks paginate about the
 * children, which goes back into paginate_inside. They share one page_break, whose content_top
 * turns a box's own coordinates into those of the document. Boxes that should move on lower its
 * end, and the next page begins there.
 */
#include "layout/pagination.h"

#include "foundation/debug_output.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "layout/floats.h"
#include "layout/layout_flow.h"
#include "layout/out_of_flow_list.h"
#include "style/computed_style.h"
#include "view/view.h"

#include <limits>

namespace html {

namespace layout {

namespace {

// What a frame shows may have a view of its own.
element* framed_root(const element& e) {
    const view* own = view_in(e);
    return own && own->root() && own->root()->has_box() ? own->root() : nullptr;
}

void clear_pagination(element& e) {
    if (!e.has_box()) return;
    if (element* root = framed_root(e)) clear_pagination(*root);
    e.layout().first_page = e.layout().last_page = 0;
    for (const tool::handle<element>& item : e.layout().items) clear_pagination(*item);
}

int paginate(view&, element&, page_break&);

struct extent {
    int top, bottom;
};

// With margins and borders, in the coordinates of what it lies in.
extent extent_of(const layout_record& l) {
    const gool::insets outside = l.outer_insets() + l.margins;
    return {l.y - outside.top, l.y + l.height + outside.bottom};
}

// With the cells that reach over the rows below.
int lowest_of(const element& item) {
    const layout_record& l = item.layout();
    int bottom = extent_of(l).bottom;
    if (!item.is_table_row()) return bottom;
    // A cell's y counts from the row, so the row's own y is added: a row at 200 with a cell that
    // ends at 90 reaches down to 290.
    for (const tool::handle<element>& cell : l.items) bottom = std::max(bottom, l.y + extent_of(cell->layout()).bottom);
    return bottom;
}

bool is_in_flow(view& v, const element& item) { return !item.is_out_of_flow(v) && !item.float_side(v); }

bool are_in_order(view& v, const tool::array<tool::handle<element>>& items) {
    extent before = {std::numeric_limits<int>::min(), std::numeric_limits<int>::min()};
    for (const tool::handle<element>& item : items) {
        if (!is_in_flow(v, *item)) continue;
        const extent here = {extent_of(item->layout()).top, lowest_of(*item)};
        // Neither tops nor bottoms may go back, since paginate_content stops at the first top
        // below the page and skips by bottoms. Items at 0 to 300 and then 100 to 200 fail.
        if (here.top < before.top || here.bottom < before.bottom) return false;
        before = here;
    }
    return true;
}

// Floats stand in the coordinates of their formatting root.
int paginate_inside(view& v, element& e, page_break& page) {
    if (element* root = framed_root(e)) return paginate(*root->view(), *root, page);
    int count = e.flow().paginate_content(v, e, page);
    if (const floats_ctx* floats = e.layout().floats.get()) {
        for (const floats_ctx::placed_float& f : floats->floats()) count += paginate(v, *f.box, page);
    }
    return count;
}

// Page breaks are percentages of the page: how much of it must be filled before the rule holds.
int paginate(view& v, element& e, page_break& page) {
    layout_record& l = e.layout();
    const extent own = extent_of(l);
    // Taken before content_top changes below, as the box's own y counts from its parent's content.
    const int top = page.content_top + own.top, bottom = page.content_top + own.bottom;
    const int lowest = page.content_top + lowest_of(e);
    const style& s = e.used_style();
    const int seen = s.clips_overflow() ? std::min(page.lowest, page.content_top + l.border_box().bottom) : page.lowest;
    if (top >= page.lowest) return 0;
    tool::auto_state<int> inside(page.content_top, page.content_top + l.y - l.content_offset.y);
    tool::auto_state<int> visible(page.lowest, seen);
    // On a page from 0 to 999, a rule of 50 asks for more than 499 pixels above the break.
    auto is_filled = [&](int_v rule, int up_to) {
        return rule.is_set() && rule.or_default() >= 0 && up_to - page.top > page.percentage(rule.or_default());
    };

    // A bottom is the first pixel row past the box, so one from 900 to 1000 is done when a page
    // starts at 1000, while an empty one at 1000 still counts.
    if (lowest < page.top || (lowest == page.top && top < lowest)) return 0;
    if (top > page.bottom) {
        l.first_page = l.last_page = 0;
        return 0;
    }
    // Without something on the page already, the break is ignored. The next page begins at this
    // very top, so the rule doesn't fire there again.
    if (top > page.top && page.items > 0 && is_filled(s.page_break_before, top)) {
        page.end_at(top);
        return 0;
    }
    // People read a row of a table across: it isn't cut unless somebody says so, or no page has room for it.
    const bool is_row = e.is_table_row() && !s.page_break_inside.is_set();
    const bool is_whole = s.page_break_inside == 100 || is_row || e.is_atomic() || e.is_svg_root();
    const int page_end = page.bottom + 1;
    // A box taller than the page is cut after all, as moving it on wouldn't make it fit. On a page
    // from 0 to 999, one from 900 to 1100 ends the page at 900.
    const bool keeps_whole = is_whole && bottom - top <= page_end - page.top;
    if (keeps_whole && bottom > page_end && page.items > 0) {
        page.end_at(top);
        return 0;
    }

    const bool is_inside = top >= page.top && bottom <= page_end;
    if (is_inside && is_filled(s.page_break_after, bottom)) page.end_at(bottom);
    // A box that began further up keeps its first page. One that starts on this page is numbered
    // anew, as an earlier page may have reached it before that page was cut short above it.
    if (!l.first_page || top >= page.top) l.first_page = short(page.number);
    l.last_page = short(page.number);
    const int count = paginate_inside(v, e, page);
    // Nested calls have added their own counts already, so items is no exact number; the checks
    // here only ask whether it is zero.
    page.items += is_inside ? std::max(count, 1) : count;
    return is_inside ? 1 : count;
}

// Its margins and paddings need no sheet of their own. The background of the whole page is none of the body's.
bool only_surrounds(const element& e) {
    const layout_record& l = e.layout();
    const style& s = e.used_style();
    const bool is_empty = l.items.is_empty() || e.is_text_block();
    const bool is_canvas = e.tag == tag::html || e.tag == tag::body;
    const bool is_plain = s.background_color.is_transparent() && s.background_layers.is_empty();
    // A set height claims its pages even where the content ends earlier.
    const bool has_own_height = s.min_height.is_defined() || !(s.height.is_undefined_or_auto() || s.height.is_flex());
    return !is_empty && !has_own_height && (l.border_widths + l.inner_border_widths).bottom == 0 &&
           (is_plain || is_canvas);
}

// From this line of its content on. The last ones are asked first, as they lie lowest.
bool has_boxes_below(view& v, element& e, int line) {
    auto reaches_below = [&](element& box, int y) {
        const layout_record& l = box.layout();
        const int bottom = y + l.height + l.outer_insets().bottom;
        const bool has_height = l.height + l.outer_insets().vertical() > 0;
        if (bottom > line && has_height && !only_surrounds(box)) return true;
        const bool is_cut_off = box.used_style().clips_overflow() && bottom <= line;
        return !is_cut_off && has_boxes_below(v, box, line - y + l.content_offset.y);
    };
    const layout_record& l = e.layout();
    for (int i = l.items.size(); i-- > 0;) {
        element& item = *l.items[i];
        if (!item.is_out_of_flow(v) && !item.float_side(v) && reaches_below(item, item.layout().y)) return true;
    }
    if (const floats_ctx* floats = l.floats.get()) {
        for (const floats_ctx::placed_float& f : floats->floats()) {
            if (reaches_below(*f.box, f.box->layout().y)) return true;
        }
    }
    if (!l.out_of_flow) return false;
    const auto& placed = l.out_of_flow->in_painting_order(v, e);
    return std::any_of(placed.begin(), placed.end(), [&](const out_of_flow_list::entry& p) {
        return p.box->is_out_of_flow(v) && reaches_below(*p.box, p.get_place(v, e).y);
    });
}

}  // namespace

tool::array<page_extent> compute_pages(view& v, element& root, const page_room& room, bool stays) {
    tool::array<page_extent> pages;
    int page_height = std::max(room(1), 1);
    const int height = gool::or_zero(root.layout().min_content_height);
    clear_pagination(root);
    std::unordered_map<const element*, int> left;
    bool has_moved = false;
    for (int top = 0; top < height && !tool::patience::is_over_by_now();) {
        // Page numbers are stored as short, which ends at 32,767.
        if (pages.size() == most_pages) {
            debug_printf(debug_subsystem::css, debug_severity::ignored, "Only the first %d pages are printed\n",
                         most_pages);
            break;
        }
        if (top > 0 && !has_boxes_below(v, root, top)) break;
        if (!pages.is_empty()) page_height = std::max(room(pages.size() + 1), 1);
        const int next = top + page_height;
        page_break page = {top, next - 1, pages.size() + 1, 0, 0, next, left, has_moved};
        const bool is_used = paginate_inside(v, root, page) || page.items;
        if (has_moved && !stays) return {};
        // The next page must begin further down than this one did, or the loop would never end.
        if (!is_used || page.end <= top) page.end = next;
        pages.push({top, page.end - 1});
        top = page.end;
    }
    if (pages.is_empty()) pages.push({0, page_height - 1});
    return pages;
}

}  // namespace layout

int layout_flow::paginate_content(view& v, element& e, page_break& page) const {
    constexpr int many = 100;
    const tool::array<tool::handle<element>>& items = e.layout().items;
    int* first = nullptr;
    if (items.size() >= many) {
        // The pointer into the map is held while nested lists add entries of their own; an
        // unordered_map keeps its elements in place when it grows.
        const auto [known, is_new] = page.left.try_emplace(&e, 0);
        if (is_new && !layout::are_in_order(v, items)) known->second = -1;
        if (known->second >= 0) first = &known->second;
    }
    int count = 0;
    for (int i = first ? *first : 0; i < items.size(); ++i) {
        element& item = *items[i];
        if (!layout::is_in_flow(v, item)) continue;
        if (first) {
            if (page.content_top + layout::extent_of(item.layout()).top > page.bottom) break;
            // As bottoms never go back here, the items before this one are done as well, and later
            // pages start behind it.
            if (page.content_top + layout::lowest_of(item) < page.top) *first = i + 1;
        }
        count += layout::paginate(v, item, page);
    }
    return count;
}

}  // namespace html
