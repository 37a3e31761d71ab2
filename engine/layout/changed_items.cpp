/*
 * Lets a container whose children changed keep the boxes at both ends of its item list and build
 * only those between. A request moves the items out of the layout record into a changed_items,
 * which waits in the record's flow_state; boxes dropped meanwhile leave empty slots there.
 * build_changed() then matches children against the waiting items, puts the list back and fills
 * the gap. This rests on each kept element's item_index being its place in the list. Where the
 * short way isn't possible, the request turns into a full relayout, or build_changed() answers
 * false.
 */
#include "layout/changed_items.h"

#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "layout/flow_factory.h"
#include "layout/flows/column_sheets.h"
#include "layout/flows/missing_table_parts.h"
#include "layout/flows/table_structure.h"
#include "layout/item_stretches.h"
#include "layout/layout_flow.h"
#include "layout/text/changed_text.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <algorithm>

namespace html {

// flow_state is shared with other kinds of state, so the answer is null unless items are waiting.
changed_items* changed_items::of(const element& container) {
    return tool::as<changed_items>(container.layout().flow_state.get());
}

namespace layout {

namespace {

bool set_items_aside(element& e, int from) {
    if (changed_items* waiting = changed_items::of(e)) {
        // Further requests before the next build only lower the start, so the range covers the
        // earliest change.
        waiting->from = std::min(waiting->from, from);
        return true;
    }
    const int flow = e.flow().code();
    const bool is_list = flow == flow_code::block || flow == flow_code::table_body;
    if (!is_list || !e.has_layout() || !e.has_box()) return false;
    layout_record& l = e.layout();
    if (!l.live || l.items.is_empty()) return false;
    tool::handle<changed_items> waiting = new changed_items;
    waiting->items = std::exchange(l.items, {});
    if (item_stretches::find(e)) waiting->state = l.flow_state;
    waiting->from = from;
    // The reset clears the record, so items and state must be taken out before it, and the waiting
    // object put in after it.
    l.reset();
    l.flow_state = waiting;
    return true;
}

}  // namespace

void request_new_boxes(view& v, element& e, int from) {
    const other_content scope(e);
    // Either reason leads to a full relayout; set_items_aside() isn't even tried while the view is
    // in use.
    if (is_in_use(v) || !set_items_aside(e, from)) return v.request_full_relayout(e);
    v.request_relayout(e);
    e.set_flag(element::layout_attached, false);
    drop_boxes_around(v, e);
}

void drop_box_of(element& container, node& child) {
    changed_items* waiting = changed_items::of(container);
    if (!waiting) return;
    if (child.owner()) return container.drop_layout();  // a part of somebody's text
    const element* e = child.as_element();
    const int at = e ? e->layout().item_index : -1;
    // An index may be out of date, so it counts only if the slot really holds this element.
    if (at < 0 || !(waiting->items.at(at) == e)) return;
    // The slot is emptied, not removed: the items behind it keep their indexes, and the grid's
    // rows stay in step.
    waiting->items[at] = nullptr;
    if (table_grid* grid = tool::as<table_grid>(waiting->state.get())) grid->rows[size_t(at)] = {};
}

// While items are waiting, the list may have null slots, which callers must expect.
const tool::array<tool::handle<element>>& lasting_items(const element& container) {
    const changed_items* waiting = changed_items::of(container);
    return waiting ? waiting->items : (container.has_layout() ? container.layout() : *layout_record::none()).items;
}

void drop_boxes_around(view& v, element& e) {
    if (element* columns = find_columns_above(e)) columns->drop_layout(&v);
    // What an inline element holds is a part of its container's text, and some show nothing but what they hold.
    for (element* at = &e;
         at && !at->is_shown_as_popup() && (at->is_inline_level(v) || at->used_style().display == display::contents);) {
        // Goes on upwards as long as the container just dropped is itself inline or shows only its
        // contents.
        at = at->layout_container();
        if (at) at->drop_layout(&v);
    }
}

}  // namespace layout

// A box of its own, whatever stands beside it.
bool layout_builder::stands_alone(const changed_items& before, node& n) {
    // Such a child can border the rebuilt range, since its item is its own and not one made around
    // several children.
    element* e = n.as_element();
    if (!e || e->owner() || !e->has_layout() || !e->has_box()) return false;
    if (!(before.items.at(e->layout().item_index) == e)) return false;
    if (element_.is_table_body()) return e->is_table_row() && !e->used_style(view_).is_hidden();
    return is_block(*e);
}

bool layout_builder::is_block(element& e) {
    const int kind = e.used_style(view_).display;
    return (kind == display::block || kind == display::list_item) && !e.float_side(view_) && !e.is_out_of_flow(view_);
}

// Up to where the construction flag is set, a false answer leaves the waiting items as they were.
bool layout_builder::build_changed() {
    // The handle keeps the waiting object alive after flow_state is overwritten below.
    const tool::handle<changed_items> before = changed_items::of(element_);
    const int flow = flow_before_->code(), kind = box_kind();
    if (kind == display::none || decide_flow(kind) != flow) return false;
    const css_content* made = element_.generated();
    if (made && (made->marker || made->before || made->content)) return false;

    // From both ends up to what may have changed, and from there back to the next box that stands alone.
    auto child = [&](int i) -> node& { return *element_.children()[size_t(i)]; };
    const tool::array<tool::handle<element>>& items = before->items;
    // Children may have been removed since the request, hence the limit.
    int first = std::min(before->from, element_.child_count()), last = element_.child_count();
    while (first > 0 && !stands_alone(*before, child(first - 1))) --first;
    const int from = first ? child(first - 1).as_element()->layout().item_index + 1 : 0;
    int to = items.size();
    if (made && made->after) {
        // A generated box behind the children is kept only as the last item; it is then left out
        // of the matching.
        if (!to || !(items[to - 1] == made->after) || !is_block(*made->after)) return false;
        --to;
    }
    const int end = to;
    // Say a sixth block was put in at index 2 of five. Children 5, 4 and 3 match items 4, 3 and 2,
    // so `last` is 3 and `to` is 2: no old item goes, and child 2 alone is built.
    for (int i = last - 1; i >= first && to > from; --i) {
        node& n = child(i);
        // Space between boxes has no item, so it is passed over without moving either end.
        if (n.is_text() && n.is_space() && !n.owner()) continue;
        const element* e = n.as_element();
        if (!e || !(items[to - 1] == e) || !e->has_layout()) break;
        last = i, --to;
    }
    while (last < element_.child_count() && !stands_alone(*before, child(last))) ++last;
    // With nothing to keep at either end, this way would save nothing.
    if (first == 0 && last == element_.child_count()) return false;
    // `last` may have moved on since the matching, so `to` is read anew from the child it now
    // stops at.
    to = last < element_.child_count() ? child(last).as_element()->layout().item_index : end;
    tool::array<tool::handle<node>> nodes(element_.children().sub(first, last - first));
    // A child that shows only its contents has no single item to match, so the short way is given
    // up.
    const bool is_plain = std::ranges::none_of(nodes, [&](const tool::handle<node>& n) {
        element* e = n->as_element();
        return e && e->used_style(view_).display == display::contents;
    });
    // A style that was resolved may have taken all apart.
    if (!is_plain || changed_items::of(element_) != before) return false;

    element_.set_flag(element::layout_under_construction, true);
    layout_record& l = element_.layout();
    l.flow_state = before->state;
    l.items = std::move(before->items);
    tool::array<tool::handle<element>> behind;
    behind.reserve(l.items.size() - to);
    // The items behind are moved out first, so that new boxes can be appended right after the kept
    // front.
    for (int i = to; i < l.items.size(); ++i) behind.push(std::move(l.items[i]));
    release(element_, tool::array<tool::handle<element>>(l.items.to_slice().sub(from, to - from)));
    l.items.resize(from);
    if (flow == flow_code::table_body)
        append_elements(layout::add_missing_rows(view_, element_, std::move(nodes)));
    else
        append_boxes(layout::add_missing_tables(view_, element_, std::move(nodes)), 0, true);
    const int start = l.items.size();
    // Both side tables get the same exchange as the list: items `from` to `to` gave way to `start
    // - from` new ones.
    if (item_stretches* stretches = item_stretches::in(before->state.get())) stretches->replace(from, to, start - from);
    if (table_grid* grid = tool::as<table_grid>(before->state.get())) grid->replace_rows(from, to, start - from);
    for (tool::handle<element>& item : behind) {
        // Indexes behind the gap are right already when as many items came as went.
        if (start != to) item->layout().item_index = l.items.size();
        l.items.push(std::move(item));
    }
    flow_before_->items_built(view_, element_);
    l.live = true;
    element_.set_flag(element::layout_under_construction, false);
    return true;
}

}  // namespace html
