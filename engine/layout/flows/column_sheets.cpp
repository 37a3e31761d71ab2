/*
 * Prepares the content of a multi-column container and translates places between its sheets and
 * the columns they are shown in. make_column_sheets() first lifts spanning elements out of the
 * boxes around them, splitting those boxes into parts, and then wraps each run between them into a
 * sheet. A sheet is laid out as one long box, and its pieces say which part of it is shown where.
 * The place functions go through these pieces in both directions, and find_columns_around() leads
 * from a split element back to its container.
 */
#include "layout/flows/column_sheets.h"

#include "layout/flow_factory.h"
#include "layout/layout_flow.h"
#include "style/computed_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

#include <atomic>

namespace html {

column_sheets* column_sheets::of(const element& container) {
    if (!container.has_box() || container.flow().code() != flow_code::columns) return nullptr;
    return tool::as<column_sheets>(container.layout().flow_state.get());
}

const sheet_piece* column_sheets::piece_at(const element& item, int y) const {
    // The index comes from the item's layout and may not belong to a sheet with pieces, so each
    // such case ends in null.
    const int index = item.layout().item_index;
    if (index < 0 || size_t(index) >= sheets.size() || sheets[size_t(index)].pieces.empty()) return nullptr;
    const std::vector<sheet_piece>& pieces = sheets[size_t(index)].pieces;
    // Needs pieces sorted by their tops. With tops at 0, 300 and 600, 450 finds the second one; a
    // place above the first still gets the first, and one below the last gets the last.
    auto next = std::partition_point(pieces.begin(), pieces.end(), [&](auto& piece) { return piece.part.top <= y; });
    return next == pieces.begin() ? &*next : &*std::prev(next);
}

namespace layout {

namespace {

using node_list = tool::array<tool::handle<node>>;

// How deep in the columns something may stand that spans them.
constexpr int most_levels = 3;

tool::handle<element> make_sheet(view& v, element& container, const node_list& nodes) {
    tool::handle<element> sheet = layout_builder::wrap(tag::div, container, nodes);
    tool::handle<style> s = new style;
    s->display = display::block;
    s->inherit_from(v, *sheet, container.used_style(v));
    sheet->fix_style(s);
    return sheet;
}

bool spans_columns(view& v, node& n) {
    element* e = n.as_element();
    return e && e->used_style(v).rare->column_span == column_span::all && !e->is_hidden(v) && !e->is_inline_level(v) &&
           !e->is_out_of_flow(v) && !e->float_side(v);
}

// Whether the columns run through the box, so that something in it may span them.
bool is_open_to_columns(view& v, element& e) {
    // A box that clips, is positioned, floats or holds floats has to stay in one, as does one with
    // a flow or behaviors of its own. Splitting it into parts would break what it does for its
    // content.
    const style& s = e.used_style(v);
    const bool keeps_content =
        s.clips_overflow() || s.is_positioned() || s.get_float() || s.rare->holds_floats.is_set();
    return s.display == display::block && !s.flow.or_default() && !keeps_content && !e.behaviors() && !e.is_hidden(v);
}

bool has_spanning_child(view& v, element& e, int levels) {
    // With one level left only the children are asked. The count must go down in step with
    // bring_up_spanning(), which splits a box only if this finds something in it.
    return std::ranges::any_of(content_of(v, e), [&](const tool::handle<node>& n) {
        element* child = n->as_element();
        if (!child) return false;
        return spans_columns(v, *n) ||
               (levels > 1 && is_open_to_columns(v, *child) && has_spanning_child(v, *child, levels - 1));
    });
}

// Most programs never have any, and ask for each element.
std::atomic<bool> parts_were_made = false;

// With the insets that the element has above its first part, and below its last one.
tool::handle<element> make_part(view& v, element& container, element& of, const node_list& nodes, bool is_first,
                                bool is_last) {
    // Set once and never taken back; find_columns_around() gives up at once while it is false.
    parts_were_made = true;
    tool::handle<element> part = layout_builder::wrap(tag::div, container, nodes);
    tool::handle<style> s = new style(of.used_style(v));
    // Side 1 is the top and side 3 the bottom. Where the element was split, the copied margin,
    // padding and border must go, or they would show again around each spanning element.
    auto cut = [&](size_t side) {
        s->margin[side] = s->padding[side] = size_v();
        s->border_style[side] = border_style::none;
    };
    if (!is_first) cut(1);
    if (!is_last) cut(3);
    part->fix_style(s);
    return part;
}

// The nodes, with what spans the columns between others instead of within them.
node_list bring_up_spanning(view& v, element& container, const node_list& nodes, int levels) {
    node_list all;
    for (const tool::handle<node>& n : nodes) {
        element* e = n->as_element();
        if (!e || !levels || spans_columns(v, *n) || !is_open_to_columns(v, *e) || !has_spanning_child(v, *e, levels)) {
            all.push(n);
            continue;
        }
        // Has to come before the nodes are wrapped into parts below. The element itself is not in
        // the result; its parts stand for it.
        e->drop_layout(&v);  // it may have had a box before
        const node_list inner = bring_up_spanning(v, container, content_of(v, *e), levels - 1);
        node_list run;
        bool is_first = true;
        auto close = [&](bool is_last) {
            // A run of mere spaces makes no part, and leaves is_first as it is, so the top insets
            // go to the first part that is really made. For text, a spanning heading and text,
            // this gives a part with the top insets, the heading, and a part with the bottom ones.
            if (std::ranges::any_of(run, [](auto& one) { return !one->is_space(); }))
                all.push(make_part(v, container, *e, run, is_first, is_last)), is_first = false;
            run.clear();
        };
        for (const tool::handle<node>& one : inner) {
            if (!spans_columns(v, *one)) {
                run.push(one);
                continue;
            }
            close(false);
            all.push(one);
        }
        close(true);
        e->ensure_layout(v);
    }
    return all;
}

}  // namespace

element* find_columns_above(const element& e) {
    element* at = e.parent();
    // Looks at four ancestors: a spanning element may stand three levels deep in a box that is
    // itself a child of the container.
    for (int i = 0; at && i <= most_levels; ++i, at = at->parent()) {
        if (at->has_box() && at->flow().code() == flow_code::columns) return at;
    }
    return nullptr;
}

// A part holds what was in the element, or parts of that.
static element* find_columns_of_parts(const element& e, int levels) {
    for (const tool::handle<node>& n : e.children()) {
        element* at = n->owner();
        const element* child = n->as_element();
        // A child without an owner may have been split itself, so its own children are asked, as
        // deep as splitting goes.
        if (!at && child && levels) at = find_columns_of_parts(*child, levels - 1);
        while (at && at->is_synthetic() && at->tag == tag::div) at = at->layout_parent();
        // If the element still owns its nodes, it was not split, and the search goes on with the
        // next child.
        if (at && at != &e && at->has_box() && at->flow().code() == flow_code::columns) return at;
    }
    return nullptr;
}

element* find_columns_around(const element& e) {
    // The cheap questions come first, since the search through the children is the costly one.
    if (!parts_were_made || e.is_synthetic() || !find_columns_above(e)) return nullptr;
    element* columns = find_columns_of_parts(e, most_levels);
    // What was found through the layout must also be an ancestor in the document, or it isn't the
    // container of this element.
    const element* at = columns ? e.parent() : nullptr;
    while (at && at != columns) at = at->parent();
    return at ? columns : nullptr;
}

bool is_column_sheet(const element& e) {
    return e.is_synthetic() && e.tag == tag::div && e.layout_parent() && e.layout_parent()->has_box() &&
           e.layout_parent()->flow().code() == flow_code::columns;
}

node_list make_column_sheets(view& v, element& container, const node_list& content) {
    const node_list nodes = bring_up_spanning(v, container, content, most_levels);
    node_list all, run;
    auto close = [&] {
        // Spaces between two spanning elements would otherwise make an empty sheet.
        const bool has_content = std::ranges::any_of(run, [](auto& n) { return !n->is_space(); });
        if (has_content) all.push(make_sheet(v, container, run));
        run.clear();
    };
    for (const tool::handle<node>& n : nodes) {
        if (!spans_columns(v, *n)) {
            run.push(n);
            continue;
        }
        close();
        all.push(n);
    }
    close();
    return all;
}

gool::point place_in_columns(const element& container, const element& sheet, gool::point p) {
    const column_sheets* all = column_sheets::of(container);
    const gool::point corner = gool::point{sheet.layout().x, sheet.layout().y} - container.layout().content_offset;
    const sheet_piece* piece = all ? all->piece_at(sheet, p.y - corner.y) : nullptr;
    if (!piece) return p;
    // The piece's place is measured in the container's content, so the sheet's corner is taken off
    // and not added again. For a sheet at 0, 0 and a piece that begins at 300 and is shown at 220,
    // 0, the point 10, 350 goes to 230, 50.
    return p - corner - gool::point{0, piece->part.top} + piece->at - container.layout().content_offset;
}

gool::rect place_in_columns(const element& container, const element& sheet, const gool::rect& area) {
    const column_sheets* all = column_sheets::of(container);
    if (!all) return area;
    const gool::point scrolled = container.layout().content_offset;
    const gool::point corner = gool::point{sheet.layout().x, sheet.layout().y} - scrolled;
    gool::rect shown;
    all->each_piece(sheet, [&](const gool::rect& part, gool::point place) {
        // An area that reaches over a cut is shown at the foot of one column and the head of
        // another; the result is the box around all such pieces.
        shown = shown.unite(area.translated(gool::point() - corner).intersect(part).translated(place - scrolled));
    });
    return shown;
}

gool::point place_on_sheet(const element& container, const element& sheet, gool::point p) {
    const column_sheets* all = column_sheets::of(container);
    const int index = sheet.layout().item_index;
    if (!all || index < 0 || size_t(index) >= all->sheets.size()) return p;
    const gool::point scrolled = container.layout().content_offset;
    const sheet_piece* nearest = nullptr;
    auto distance = [&](const sheet_piece& piece) {
        // Only the distance to the middle of the column counts, so a point between or beside
        // columns gets one too. With a width of 200 and pieces at 0 and 220, 205 is 105 from the
        // first middle and 115 from the second, and takes the first.
        return std::abs(p.x + scrolled.x - piece.at.x - all->columns.width / 2);
    };
    for (const sheet_piece& piece : all->sheets[size_t(index)].pieces) {
        if (!nearest || distance(piece) < distance(*nearest)) nearest = &piece;
    }
    if (!nearest) return p;
    const gool::point corner = {sheet.layout().x, sheet.layout().y};
    // The reverse of place_in_columns() for a point: 230, 50 goes back to 10, 350. Scrolling
    // cancels out here, and matters only for choosing the piece.
    return corner + p - nearest->at + gool::point{0, nearest->part.top};
}

}  // namespace layout
}  // namespace html
