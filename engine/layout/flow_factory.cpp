/*
 * Decides whether an element has a box, which flow lays it out and which boxes that flow gets as
 * items. build() asks box_kind() and decide_flow(), then cut_into_items() collects the content,
 * with generated and missing table parts, and cuts it into boxes and runs of text. An element that
 * is one run becomes a text flow itself; other runs are wrapped in synthetic blocks, so that the
 * flow deals with boxes alone. Wrapped nodes get an owner for the layout while their parent in the
 * page stays the same, and release() undoes this.
 */
#include "layout/flow_factory.h"

#include "dom/element_extras.h"
#include "dom/replaced_parts.h"
#include "foundation/patience.h"
#include "layout/box_fitting.h"
#include "layout/changed_items.h"
#include "layout/flows/column_sheets.h"
#include "layout/flows/missing_table_parts.h"
#include "layout/flows/table_structure.h"
#include "layout/layout_flow.h"
#include "layout/out_of_flow_list.h"
#include "style/change_needs.h"
#include "view/view.h"

namespace html {

namespace layout {

namespace {

tool::array<tool::handle<node>> children_of(view& v, const element& e) {
    auto shows_content_only = [&](const tool::handle<node>& n) {
        // Once patience is over no element counts as such, so the recursion stops and the rest
        // stays in the list as it is.
        element* child = tool::patience::is_over() ? nullptr : n->as_element();
        return child && child->used_style(v).display == display::contents;
    };
    // A copy: styles that are resolved here may change the list.
    tool::array<tool::handle<node>> children(e.children());
    if (std::none_of(children.begin(), children.end(), shows_content_only)) return children;
    tool::array<tool::handle<node>> all;
    for (const tool::handle<node>& n : children) {
        // Its children stand in its place, in order, and theirs in turn where they show just their
        // content as well.
        if (shows_content_only(n))
            all.push_range(children_of(v, *n->as_element()));
        else
            all.push(n);
    }
    return all;
}

}  // namespace

// Gives the order in which things are shown: marker, before, content, after. Generated content
// replaces the children rather than joining them, and a marker counts here only if it is inline
// and has content.
tool::array<tool::handle<node>> content_of(view& v, const element& e) {
    const css_content* made = e.generated();
    if (!made) return children_of(v, e);
    tool::array<tool::handle<node>> all;
    if (made->marker && made->marker->used_style(v).display == display::inline_ && made->marker->generated()->content)
        all.push(made->marker);
    if (made->before) all.push(made->before);
    if (made->content)
        all.push(made->content);
    else
        all.push_range(children_of(v, e));
    if (made->after) all.push(made->after);
    return all;
}

void take_over(element& container, element& box) {
    if (box.layout_parent() == &container) return;
    // A child in the page's tree needs no owner, as its parent is the container already. For other
    // nodes the owner overrides the parent in the layout.
    box.set_owner(box.parent() == &container ? nullptr : &container);
    if (!box.has_box()) return;
    // The old place was one in another container.
    box.layout().placed = {};
    // Whether its margins and those of its content are one depends on where it stands.
    if (box.used_style().display == display::block || box.used_style().display == display::list_item)
        box.drop_intrinsic_sizes();
}

}  // namespace layout

void layout_builder::build() {
    int kind = box_kind();
    if (kind == display::none) {
        if (element_.has_box()) replaced_parts::keep(std::exchange(element_.layout_, layout_record::none()));
        element_.flow_ = &layout_flow::of(flow_code::null);
        return;
    }
    // Stays set while styles are resolved and items are cut. A new way out of this part would have
    // to clear it as well.
    element_.set_flag(element::layout_under_construction, true);
    // A record that exists is used again, and append_item() adds to the end of its items: old ones
    // must have been released by then.
    if (!element_.has_box()) element_.layout_ = new layout_record;
    cut_into_items(decide_flow(kind));
    // The flow hears of its items when the list is complete and in order, and the record goes live
    // after that.
    element_.flow_->items_built(view_, element_);
    element_.layout_->live = true;
    element_.set_flag(element::layout_under_construction, false);
}

// Whether an inline element is a part of somebody's text. What an element says of its flow counts where it is a box.
static bool stands_in_text(view& v, const element& e) {
    const element* above = e.layout_parent();
    if (!above) return false;
    const style& s = above->used_style();
    if (s.flow.or_default() == flow::default_ || s.flow == flow::text) return !above->is_table_row();
    // The parent declares a flow, but an inline one that neither floats nor leaves the flow is no
    // box. Its flow doesn't count then, and the question goes on to its own parent.
    return s.display == display::inline_ && !above->float_side(v) && !above->is_out_of_flow(v) &&
           stands_in_text(v, *above);
}

// Returns the display that the box is to have, or none where there is no box. That is so for
// inline elements in a text, too: their content stands in the lines of the block around them.
int layout_builder::box_kind() {
    const style& s = element_.used_style();
    const element_extras* extras = element_.extras_if_any();
    const bool is_around_content = element_.tag == tag::pseudo_before || element_.tag == tag::pseudo_after;
    // Rules for all "::before" want none where nobody has said what it contains.
    if (is_around_content && (!s.content.is_defined() || s.content.is_null(tool::value::none))) return display::none;
    bool is_popup = element_.is_shown_as_popup();
    if (s.is_hidden()) {
        // A hidden element still gets a box if it is a popup, or if a size or a placement has been
        // set in its extras.
        bool has_size = extras && (gool::is_set(extras->forced_width) || gool::is_set(extras->forced_height));
        return is_popup || has_size || (extras && extras->placement) ? display::block : display::none;
    }
    if (s.display == display::contents || layout::find_columns_around(element_)) return display::none;
    if (s.display != display::inline_) return s.display;
    // Floating or leaving the flow takes an inline element out of its line, so it needs a box of
    // its own.
    if (element_.float_side(view_) || element_.is_out_of_flow(view_)) return display::inline_block;
    return is_popup || !stands_in_text(view_, element_) ? display::block : display::none;
}

bool layout_builder::is_in_table() const {
    const element* above = element_.layout_parent();
    if (!above) return false;
    const style& s = above->used_style();
    // A declared flow has the last word; the display is asked only where none is declared.
    int f = s.flow.or_default();
    if (f == flow::default_) return s.display == display::table || s.display == display::inline_table;
    return f == flow::table || f == flow::table_fixed;
}

// A declared flow wins over the display, but "block" leaves the choice to the display, and parts
// of tables depend on where they stand. A table row in a table body gets table_row, in a plain
// block vertical, and in a flexible row block.
int layout_builder::decide_flow(int kind) {
    int declared = element_.used_style().flow.or_default();
    const element* above = element_.layout_parent();
    // Out of the flow, and in a flexible row or a grid, parts of tables are boxes as others are: what they hold gets a
    // table of its own.
    const bool is_box = element_.is_out_of_flow(view_) ||
                        (above && (layout::is_in_flex_mode(*above) || above->flow().code() == flow_code::w3grid));
    auto row_or_column = [&] {
        if (is_box) return flow_code::block;
        return above && above->is_table_body() ? flow_code::table_row : flow_code::vertical;
    };
    auto group_or_column = [&] {
        if (is_box) return flow_code::block;
        return is_in_table() ? flow_code::table_body : flow_code::vertical;
    };
    switch (declared) {
        case flow_code::table_body: return group_or_column();
        case flow_code::table_row: return row_or_column();
        default: return declared;
        case flow_code::block: break;
    }
    switch (kind) {
        case display::table:
        case display::inline_table:
            return element_.has_attribute(attr::fixedlayout) ? flow_code::table_fixed : flow_code::table;
        case display::table_body: return group_or_column();
        case display::table_row: return row_or_column();
    }
    return flow_code::block;
}

void layout_builder::become(int flow) {
    // This code has two flow objects, and the code alone can't tell which one is meant.
    const bool is_flexible = flow == flow_code::vertical_wrap && layout::is_in_flex_mode(element_);
    element_.flow_ = is_flexible ? &flexible_columns_flow_object() : &layout_flow::of(flow);
}

// ---- Items

namespace {

// Rules hide the elements in closed details. Nothing but this hides the text beside them.
bool hides_text(const element& e) {
    static const int open = attr::id_of_name("open");
    if (e.tag != tag::details || e.stored_state().has(element_state::expanded)) return false;
    // A state that has been set goes before the attribute, which decides only while the element is
    // neither expanded nor collapsed.
    return e.stored_state().has(element_state::collapsed) || !e.attributes().get_bool(open);
}

// What is written in them is for browsers that can't show them. Frames hold their pages, too.
bool has_own_content(const element& e) { return e.tag == tag::canvas || e.tag == tag::video || e.tag == tag::iframe; }

}  // namespace

void layout_builder::cut_into_items(int flow) {
    become(flow);  // its items ask, as whether they may float depends on it
    const bool with_inline_elements = flow == flow_code::block || flow == flow_code::text;
    // Blocks from wrap() hold one run already, and need no further cutting.
    if (element_.is_synthetic() && element_.tag == tag::text) return become(flow_code::text);
    // What stands in a drawing is placed when it is painted.
    if (flow == flow_code::svg || flow == flow_code::svg_element) return;
    const bool without_text = hides_text(element_);
    const bool is_replaced = has_own_content(element_);
    // The short way for plain paragraphs: neither a copy of the children nor any items are made.
    if (flow == flow_code::block && !without_text && !is_replaced && is_one_run()) return become(flow_code::text);
    tool::array<tool::handle<node>> nodes = layout::content_of(view_, element_);
    // Leaves the page of a frame and drops what else is written inside.
    if (is_replaced) nodes.remove_if([](const tool::handle<node>& n) { return !n->is_document(); });
    if (without_text) nodes.remove_if([](const tool::handle<node>& n) { return n->is_text(); });
    const bool is_table = flow == flow_code::table || flow == flow_code::table_fixed;
    // The order matters: missing rows are added first, so that arranging the parts below sees them
    // as well.
    if (is_table || flow == flow_code::table_body) nodes = layout::add_missing_rows(view_, element_, std::move(nodes));
    if (flow == flow_code::table_row) nodes = layout::add_missing_cells(view_, element_, std::move(nodes));
    if (is_table) nodes = layout::arrange_table_parts(view_, element_, nodes);
    if (flow == flow_code::block) nodes = layout::add_missing_tables(view_, element_, std::move(nodes));
    if (flow == flow_code::columns) nodes = layout::make_column_sheets(view_, element_, nodes);
    // These flows take elements alone; append_elements() passes over text that is still between
    // them.
    if (flow == flow_code::table_body || flow == flow_code::table_row || flow == flow_code::columns)
        return append_elements(nodes);

    int at = 0;
    run first = take_run(nodes, at, with_inline_elements);
    // One run that takes in everything needs no wrapper. If it has nodes but no content, as with a
    // single positioned child, the steps below go on, since that child must become an item.
    bool is_all = at == nodes.size() && !first.is_cleared;
    if (flow == flow_code::text || (is_all && flow == flow_code::block && (first.has_content || nodes.is_empty())))
        return become(first.has_content || flow == flow_code::text ? flow_code::text : flow_code::block);
    append_run(first);
    append_boxes(nodes, at, with_inline_elements);
    if (layout::is_in_flex_mode(element_) || flow == flow_code::w3grid) put_in_order();
}

void layout_builder::append_boxes(const tool::array<tool::handle<node>>& nodes, int at, bool with_inline_elements) {
    while (at < nodes.size() && !tool::patience::is_over()) {
        if (part_of(*nodes[at], with_inline_elements) == part::box) {
            append_item(tool::handle<element>(nodes[at++]->as_element()));
            continue;
        }
        // Moves on by at least one node unless patience runs out, as the node here is no box;
        // otherwise this loop wouldn't end.
        run next = take_run(nodes, at, with_inline_elements);
        append_run(next);
    }
}

// Most boxes stand in the order of the page.
void layout_builder::put_in_order() {
    tool::array<tool::handle<element>>& items = element_.layout().items;
    auto order_of = [](const tool::handle<element>& e) { return e->used_style().order.or_default(); };
    // An order of 0 throughout leaves the list as it was built.
    if (std::none_of(items.begin(), items.end(), order_of)) return;
    // The old index breaks ties, because std::sort doesn't keep equal items in place: orders 1, 0,
    // 1, 0 put the items 1, 3, 0, 2 in a row. The indices are therefore rewritten after sorting,
    // not during it.
    auto place_of = [&](const tool::handle<element>& e) { return std::pair(order_of(e), e->layout().item_index); };
    std::sort(items.begin(), items.end(), [&](auto& a, auto& b) { return place_of(a) < place_of(b); });
    for (int i = 0; i < items.size(); ++i) items[i]->layout().item_index = i;
}

// An empty text that holds the place of what somebody will write.
static bool is_to_be_written(const node& n, const element& block) {
    return n.is_text() && n.chars().is_empty() && block.child_count() == 1 &&
           block.stored_state().has(element_state::content_editable);
}

// Sorts a node into one of four kinds. What is aside takes no room in the flow: it is hidden, a
// popup or positioned out of it, and doesn't end a run.
layout_builder::part layout_builder::part_of(node& n, bool with_inline_elements) {
    element* e = n.as_element();
    if (!e) return n.is_space() && !is_to_be_written(n, element_) ? part::space : part::content;
    if (e->is_hidden(view_) || e->is_shown_as_popup()) return part::aside;
    // In flows without inline elements each visible element is an item by itself, even one out of
    // the flow; a line break stays with the text.
    if (!with_inline_elements) return e->tag == tag::br ? part::content : part::box;
    return e->is_out_of_flow(view_) ? part::aside : e->is_inline_level(view_) ? part::content : part::box;
}

// Below the floats of some sides, after a line that ends so.
static bool clears_floats(view& v, node& n) {
    element* e = n.as_element();
    return e && e->tag == tag::br && e->used_style(v).clear.or_default();
}

bool layout_builder::is_one_run() {
    // Generated parts aren't among the children that the loop below looks at.
    if (element_.generated()) return false;
    bool has_content = false, has_spaces = false;
    // Nodes may come or go while styles are resolved.
    for (int i = 0; i < element_.child_count() && !tool::patience::is_over(); ++i) {
        node* const n = element_.children()[size_t(i)].get();
        // Keeps the element alive while its style is resolved, which may take it out of the page.
        const tool::handle<element> keep(n->as_element());
        const part kind = part_of(*n, true);
        if (kind == part::box || clears_floats(view_, *n)) return false;
        has_content |= kind == part::content;
        has_spaces |= kind == part::space && !n->chars().is_empty();
    }
    // Spaces alone have a line where they are kept.
    return has_content || (has_spaces && !element_.used_style().collapses_white_space());
}

void layout_builder::append_elements(const tool::array<tool::handle<node>>& nodes) {
    for (const tool::handle<node>& n : nodes) {
        if (element* e = n->as_element()) append_item(tool::handle<element>(e));
    }
}

// Collects nodes up to the next box or behind a line break that clears floats, and leaves the
// index at the first node not taken. The caller goes on from there.
layout_builder::run layout_builder::take_run(const tool::array<tool::handle<node>>& nodes, int& at,
                                             bool with_inline_elements) {
    run r;
    const bool drops_space = element_.used_style().collapses_white_space();
    for (; at < nodes.size() && !tool::patience::is_over(); ++at) {
        const part kind = part_of(*nodes[at], with_inline_elements);
        // A box that floats at the far side of a line stands in it.
        if (kind == part::box && !(with_inline_elements && r.has_content && nodes[at]->as_element()->float_side(view_)))
            break;
        // Space at the start of a run would collapse anyway. Dropped here, the blanks between two
        // boxes make no text block.
        if (kind == part::space && drops_space && r.nodes.is_empty()) continue;
        r.has_content |= kind == part::content;
        r.nodes.push(nodes[at]);
        if (clears_floats(view_, *nodes[at])) {
            r.is_cleared = true, ++at;
            break;
        }
    }
    return r;
}

void layout_builder::append_run(run& r) {
    if (!r.has_content) {
        // Only what is positioned has a place in the layout.
        for (const tool::handle<node>& n : r.nodes) {
            element* e = n->as_element();
            if (e && !e->is_hidden(view_)) append_item(tool::handle<element>(e));
        }
        return;
    }
    // A single element that can stand as a block becomes the item itself and saves the wrapper.
    element* only = r.nodes.size() == 1 ? r.nodes[0]->as_element() : nullptr;
    if (only && stands_as_block(only->used_style())) return append_item(tool::handle<element>(only));

    append_item(wrap(tag::text, element_, r.nodes));
}

tool::handle<element> layout_builder::wrap(int tag, element& owner, const tool::array<tool::handle<node>>& nodes) {
    tool::handle<element> block = element::create_synthetic(tag);
    block->set_owner(&owner);
    // The nodes get the block as their owner and go straight into its child list, so the page's
    // tree doesn't notice. release() tells such blocks from edited ones by the parent, which isn't
    // the block.
    for (const tool::handle<node>& n : nodes) n->set_owner(block.get());
    block->child_list_.insert(0, nodes);
    return block;
}

void layout_builder::append_item(tool::handle<element> item) {
    layout_record& l = element_.layout();
    // Must be asked before take_over(), which makes this element the layout parent in any case.
    const bool stood_here = item->layout_parent() == &element_ && element_.flow_ == flow_before_;
    layout::take_over(element_, *item);
    item->used_style(view_);
    // What a part of a table is depends on where it stands. Rows that stood in this group before keep what they know:
    // one that comes or goes costs nothing for the others.
    auto is_part = [](const element& e) {
        return layout::is_table_part(e) || e.used_style().flow == flow_code::table_body;
    };
    const bool keeps_layout = stood_here && element_.is_table_body();
    if (!keeps_layout && item->has_layout() && is_part(*item)) {
        // One level further down as well: when a row is dropped, the cells in it lose their
        // layout, too.
        for (const tool::handle<element>& inner : item->layout().items) {
            inner->layout().placed = {};
            if (is_part(*inner)) inner->drop_layout(&view_);
        }
        item->drop_layout(&view_);
    }
    item->ensure_layout(view_);
    // Building may have shown that there is no box, as for an element that isn't displayed; the
    // list holds boxes only.
    if (!item->has_box()) return;
    // Its margins may not count in another kind of container, as those of cells don't.
    if (!stood_here) item->layout().outer_min_width = item->layout().outer_max_width = gool::unset_int;
    // Taken before the push, so that the index is the place in the list.
    item->layout().item_index = l.items.size();
    l.items.push(std::move(item));
}

// While changes wait, the items are kept there and not in the record. Either way the list is
// emptied before release() goes through it.
void layout_builder::release_items(element& container) {
    changed_items* waiting = changed_items::of(container);
    release(container, std::exchange(waiting ? waiting->items : container.layout().items, {}));
}

void layout_builder::release(element& container, tool::array<tool::handle<element>> items) {
    for (const tool::handle<element>& item : items) {
        if (!item) continue;
        if (const element* now = item->layout_parent(); now && now != &container) continue;  // it has moved meanwhile
        layout_record& there = item->layout();
        there.item_index = -1;
        if (item->is_synthetic()) replaced_parts::keep(item);
        // Another one's child stands there again.
        if (item->parent() && item->owner()) {
            item->set_owner(nullptr);
            there.outer_min_width = there.outer_max_width = gool::unset_int;
        }
        // Wrappers with these tags give back what they hold. Synthetic elements with another tag
        // keep their content.
        constexpr int wrappers[] = {tag::text, tag::td, tag::tr, tag::tbody, tag::table, tag::div};
        if (!item->is_synthetic() ||
            std::find(std::begin(wrappers), std::end(wrappers), item->tag) == std::end(wrappers))
            continue;
        // Those that editors have put in the tree keep their own children.
        if (item->has_children() && item->children()[0]->parent() == item) continue;
        // Before the nodes leave the wrapper: what it has listed as out of the flow goes to the
        // container that remains.
        if (there.out_of_flow) there.out_of_flow->hand_over(container);
        // Added table parts are nested, a table around rows around cells, so their own items are
        // released first. A text block has no items to release.
        if (item->tag != tag::text) release_items(*item);
        child_list nodes;
        // Leaves the wrapper empty, so that it no longer holds nodes that stand elsewhere.
        nodes.swap(item->child_list_);
        for (const tool::handle<node>& n : nodes) {
            // A node that another box has taken over meanwhile must keep its new owner.
            if (n->layout_parent() != item.get()) continue;
            n->set_owner(n->parent() ? nullptr : item->owner());  // generated content keeps its element
            if (element* e = n->as_element(); e && e->has_box()) e->layout().placed = {};
        }
    }
}

}  // namespace html
