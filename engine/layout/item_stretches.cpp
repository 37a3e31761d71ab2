/*
 * Divides the items of a long block into stretches, so that a change makes one stretch be measured
 * again and not the whole container. The stretches live in the container's flow state, directly,
 * inside a table grid or behind waiting changes. ensure() creates them, replace() cuts them anew
 * when items come or go, and note_item_change() drops what a stretch knew. measure_items() then
 * fills in the missing reaches and unites them, or measures item by item where no stretches can be
 * used.
 */
#include "layout/item_stretches.h"

#include "layout/changed_items.h"
#include "layout/flow_members.h"
#include "layout/flows/table_structure.h"
#include "layout/layout_flow.h"
#include "layout/paint/paint_box.h"
#include "layout/positioned_elements.h"

#include <algorithm>

namespace html {

item_stretches* item_stretches::find(const element& container) { return in(container.layout().flow_state.get()); }

// Looks through waiting changes at the state they hold back, as deep as they are nested. Null if
// the state is of another kind.
item_stretches* item_stretches::in(tool::resource* state) {
    if (!state) return nullptr;
    if (const changed_items* waiting = tool::as<changed_items>(state)) return in(waiting->state.get());
    if (const table_grid* grid = tool::as<table_grid>(state)) return grid->stretches.get();
    return tool::as<item_stretches>(state);
}

// Creates stretches only for a block without a flow state and with at least twice the usual
// length. Gives null while changes are waiting or if the count no longer matches, since the
// indices would then point to wrong items.
item_stretches* item_stretches::ensure(const element& container) {
    layout_record& l = container.layout();
    if (!l.flow_state && container.flow().code() == flow_code::block && l.items.size() >= 2 * usual_length) {
        tool::handle<item_stretches> fresh = new item_stretches;
        fresh->replace(0, 0, l.items.size());
        l.flow_state = fresh;
    }
    item_stretches* all = changed_items::of(container) ? nullptr : find(container);
    return all && all->count_ == l.items.size() ? all : nullptr;
}

// The last stretch that starts at or before the item. With starts at 0, 50 and 100, item 50 is in
// the second. The list must not be empty, and its first stretch has to start at 0, or this would
// step in front of it.
item_stretch& item_stretches::around(int item) {
    return *(std::ranges::upper_bound(list, item, {}, &item_stretch::first) - 1);
}

// The one before it and the one behind it are measured by what stands between them.
void item_stretches::replace(int from, int to, int count) {
    if (list.empty()) list.emplace_back();
    const size_t at = size_t(&around(from) - list.data());
    size_t next = at + 1;
    while (next < list.size() && list[next].first <= to) ++next;
    const int moved_by = count - (to - from), first = list[at].first;
    count_ += moved_by;
    // Later stretches keep what they know and only move their start, by 3 if five items replace
    // two.
    for (size_t i = next; i < list.size(); ++i) list[i].first += moved_by;
    const int end = next < list.size() ? list[next].first : count_;
    std::vector<item_stretch> fresh;
    // Cuts only above twice the usual length, so that single insertions don't split again and
    // again. If that length were 50, 230 items would give four pieces, starting at 0, 57, 115 and
    // 172. The product is taken in 64 bits because it could overflow an int.
    const int pieces = end - first > 2 * usual_length ? (end - first) / usual_length : 1;
    for (int i = 0; i < pieces; ++i) fresh.emplace_back().first = first + int(int64_t(end - first) * i / pieces);
    list.erase(list.begin() + long(at), list.begin() + long(next));
    list.insert(list.begin() + long(at), std::make_move_iterator(fresh.begin()), std::make_move_iterator(fresh.end()));
}

// Widths stay known, as places can change without them.
void item_stretches::forget_places() {
    for (item_stretch& s : list) {
        s.has_places = false;
        s.forget_reach();
    }
}

// ---- What is painted

void item_reach::add(view& v, element& container, element& item) {
    if (!layout::is_shown_in_flow(v, item)) return;
    const gool::rect placed = get_placed_paint_box(v, item);
    const bool is_cut = container.flow().code() == flow_code::columns;  // it may show in several places
    paint_box = paint_box.unite(is_cut ? container.flow().get_item_paint_box(v, container, item) : placed);
    const layout_record& l = item.layout();
    // The farthest that paint goes above or below the content box. At y = 100 and a height of 50,
    // paint from 92 to 160 gives 10.
    overhang = std::max({overhang, l.y - placed.top, placed.bottom - l.y - l.height});
    const gool::rect border = l.border_box();
    overflow_box = overflow_box.unite(border.inflated(l.overflow));
    // Compared before `bottom` takes in this item, or each item would overlap itself.
    overlap |= border.top - l.overflow < bottom;
    top = std::min(top, border.top - l.overflow);
    bottom = std::max(bottom, border.bottom + l.overflow);
}

void item_reach::add(const item_reach& next) {
    // INT_MAX marks a reach without items; it must not take part in the comparison below.
    if (next.top == INT_MAX) return;
    paint_box = paint_box.unite(next.paint_box);
    overflow_box = overflow_box.unite(next.overflow_box);
    overhang = std::max(overhang, next.overhang);
    overlap |= next.overlap || next.top < bottom;
    top = std::min(top, next.top), bottom = std::max(bottom, next.bottom);
}

void item_reach::move(int down) {
    // An empty reach has nowhere to move to, and adding to INT_MAX would overflow.
    if (top == INT_MAX) return;
    paint_box = paint_box.translated(0, down), overflow_box = overflow_box.translated(0, down);
    top += down, bottom += down;
}

void item_stretch::move_down(int by) {
    reach.move(by);
    boxes = boxes.translated(0, by);
}

namespace layout {

// Each kind of change forgets the reach; all but `reach` forget the places as well, and `all` the
// widths too. An item without an index or a container without stretches has nothing to forget.
void note_item_change(const element& item, item_change change) {
    const element* container = item.layout_parent();
    item_stretches* all = container ? item_stretches::find(*container) : nullptr;
    const int at = item.layout().item_index;
    if (!all || at < 0) return;
    item_stretch& s = all->around(at);
    s.forget_reach();
    if (change != item_change::reach) s.has_places = false;
    if (change == item_change::all) s.has_widths = false;
}

item_reach measure_items(view& v, element& container) {
    layout_record& l = container.layout();
    item_reach all;
    // A style that is resolved here may take the items apart.
    auto add = [&](item_reach& reach, int from, int to) {
        // Asks for the size at every step and holds a handle to the item, because the list can
        // change while it is measured.
        for (int i = from; i < std::min(to, l.items.size()); ++i)
            reach.add(v, container, *tool::handle<element>(l.items[i]));
    };
    const tool::handle<item_stretches> stretches = item_stretches::ensure(container);
    if (!stretches) {
        add(all, 0, INT_MAX);
        return all;
    }
    for (size_t i = 0; i < stretches->list.size(); ++i) {
        if (!stretches->list[i].has_reach) {
            // Set before measuring, so that a change noted meanwhile can take it back and the
            // stretch is measured again next time.
            stretches->list[i].has_reach = true;
            item_reach reach;
            add(reach, stretches->list[i].first, stretches->end_of(i));
            // The list may have become shorter during add(), so the index is checked again and no
            // reference is kept across the call.
            if (i < stretches->list.size()) stretches->list[i].reach = reach;
        }
        if (i < stretches->list.size()) all.add(stretches->list[i].reach);
    }
    return all;
}

}  // namespace layout
}  // namespace html
