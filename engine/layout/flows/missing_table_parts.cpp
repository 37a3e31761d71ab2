/*
 * Gives rows, cells and loose texts the table, row or cell they need around them. The four entry
 * points differ in the tag and display they ask for and in the function that assigns a role to a
 * node; wrap_runs does the grouping and make_part creates the new element with a fixed style. The
 * lists are taken by value and come back in the same order, with runs replaced by their wrappers.
 */
#include "layout/flows/missing_table_parts.h"

#include "layout/flow_factory.h"
#include "layout/flows/table_structure.h"
#include "style/computed_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html::layout {

namespace {

using node_list = tool::array<tool::handle<node>>;

bool is_cell(view& v, element& e) {
    // A float or a box out of the flow doesn't count as a cell, whatever its display says.
    return e.used_style(v).display == display::table_cell && !e.is_out_of_flow(v) && !e.float_side(v);
}

bool is_any_part(view& v, element& e) {
    const int d = e.used_style(v).display.or_default();
    return is_cell(v, e) ||
           ((d == display::table_row || d == display::table_row_group) && !e.is_out_of_flow(v) && !e.float_side(v));
}

tool::handle<element> make_part(view& v, element& container, int tag, int display_code, const node_list& nodes) {
    tool::handle<element> part = layout_builder::wrap(tag, container, nodes);
    const style& around = container.used_style(v);
    tool::handle<style> s = new style;
    s->display = display_code;
    // The collapse mode and the spacing come straight from the container, so a part made here
    // agrees with the table around it.
    s->border_collapse = around.border_collapse;
    s->border_spacing_x = around.border_spacing_x;
    s->border_spacing_y = around.border_spacing_y;
    s->inherit_from(v, *part, around);
    part->fix_style(s);
    return part;
}

// What a node is to the parts of a table around it.
enum class role {
    own,     // has its place there, and ends a run of others
    part,    // needs something around it
    filler,  // stays as it is, unless a part stands beside it
    unseen
};

// Puts one part around each run of nodes that need it.
template <class RoleOf>
node_list wrap_runs(view& v, element& container, node_list nodes, int tag, int display_code, RoleOf&& role_of) {
    // Without a node that needs a wrapper the list goes back untouched, and no element is made.
    if (std::none_of(nodes.begin(), nodes.end(), [&](const auto& n) { return role_of(*n) == role::part; }))
        return nodes;
    node_list all, run;
    int unseen = 0;  // at the end of the run
    bool has_part = false;
    auto close = [&] {
        // A run without a part has a count of 0, so its nodes are passed on bare. Otherwise the
        // unseen nodes at its end stay outside: part, space, filler, space gives a wrapper around
        // the first three, and the last space follows it. The exchange also clears has_part for
        // the next run.
        const int count = std::exchange(has_part, false) ? run.size() - unseen : 0;
        if (count) all.push(make_part(v, container, tag, display_code, node_list(run.to_slice().sub(0, count))));
        all.push_range(run.to_slice().skip(size_t(count)));
        run.clear();
        unseen = 0;
    };
    for (const tool::handle<node>& n : nodes) {
        const role r = role_of(*n);
        // An unseen node can't open a run, so leading spaces stay in front of the wrapper.
        if (r == role::own || (r == role::unseen && run.is_empty())) {
            close();
            all.push(n);
            continue;
        }
        run.push(n);
        // A visible node sets the count back to 0, which keeps the spaces before it inside the
        // run.
        unseen = r == role::unseen ? unseen + 1 : 0;
        has_part |= r == role::part;
    }
    close();
    return all;
}

bool is_unseen(view& v, node& n) {
    element* e = n.as_element();
    return e ? e->is_hidden(v) : n.is_space();
}

// Among rows or cells. Boxes can stand there for themselves, but texts can't, nor the rows and cells that a page has
// made blocks of: they stand one below the other.
role role_beside_parts(view& v, node& n) {
    element* e = n.as_element();
    if (is_unseen(v, n)) return role::unseen;
    if (!e) return role::part;
    // This stands before the test of the tag, so a cell taken out of the flow doesn't cause a
    // wrapper by itself.
    if (e->is_out_of_flow(v)) return role::filler;
    const tag::kind kind = tag::get_kind(e->tag);
    const bool was_part = kind == tag::kind::table_row || kind == tag::kind::table_cell;
    return was_part || is_cell(v, *e) || e->is_inline_level(v) ? role::part : role::filler;
}

}  // namespace

static node_list wrap_tables(view& v, element& container, node_list nodes, int display_code) {
    return wrap_runs(v, container, std::move(nodes), tag::table, display_code, [&](node& n) {
        element* e = n.as_element();
        // A visible text or an ordinary box ends the run: cell, space, cell, text gives one table
        // around the first three nodes, then the text.
        return is_unseen(v, n) ? role::unseen : e && is_any_part(v, *e) ? role::part : role::own;
    });
}

node_list add_missing_tables(view& v, element& container, node_list nodes) {
    return wrap_tables(v, container, std::move(nodes), display::table);
}

node_list add_missing_inline_tables(view& v, element& around, node_list nodes) {
    const bool has_parts = std::any_of(nodes.begin(), nodes.end(), [&](const tool::handle<node>& n) {
        element* e = n->as_element();
        // A quick test by the order of the display codes. It may let through more than rows and
        // cells, as wrap_tables looks closer.
        return e && e->used_style(v).display >= display::table_row_group;
    });
    if (!has_parts) return nodes;
    return wrap_tables(v, around, std::move(nodes), display::inline_table);
}

node_list add_missing_rows(view& v, element& container, node_list nodes) {
    return wrap_runs(v, container, std::move(nodes), tag::tr, display::table_row, [&](node& n) {
        element* e = n.as_element();
        const bool is_own = e && (is_table_part(*e) || table_part_of(*e, e->used_style(v)) == tag::caption);
        // A hidden row or caption doesn't split a run, since it counts as unseen and not as own.
        return is_own && !is_unseen(v, n) ? role::own : role_beside_parts(v, n);
    });
}

node_list add_missing_cells(view& v, element& row, node_list nodes) {
    return wrap_runs(v, row, std::move(nodes), tag::td, display::table_cell, [&](node& n) {
        element* e = n.as_element();
        return e && is_cell(v, *e) ? role::own : role_beside_parts(v, n);
    });
}

}  // namespace html::layout
