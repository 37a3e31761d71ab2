#include "layout/flows/missing_table_parts.h"

#include "layout/flow_factory.h"
#include "style/computed_style.h"
#include "style/style_codes.h"

namespace html::layout {

namespace {

using node_list = tool::array<tool::handle<node>>;

bool is_cell(view& v, element& e) {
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
    s->border_collapse = around.border_collapse;
    s->border_spacing_x = around.border_spacing_x;
    s->border_spacing_y = around.border_spacing_y;
    s->inherit_from(v, *part, around);
    part->fix_style(s);
    return part;
}

// Nodes that can't be seen don't end a run.
template <class IsPart>
node_list wrap_runs(view& v, element& container, node_list nodes, int tag, int display_code, IsPart&& is_part) {
    auto belongs = [&](const tool::handle<node>& n) {
        element* e = n->as_element();
        return e && !e->is_hidden(v) && is_part(v, *e);
    };
    if (std::none_of(nodes.begin(), nodes.end(), belongs)) return nodes;
    auto is_unseen = [&](const tool::handle<node>& n) {
        element* e = n->as_element();
        return e ? e->is_hidden(v) : n->is_space();
    };
    node_list all, run;
    int unseen = 0;  // at the end of the run
    auto close = [&] {
        const int count = run.size() - std::exchange(unseen, 0);
        if (count > 0) {
            const node_list parts(run.to_slice().sub(0, count));
            all.push(make_part(v, container, tag, display_code, parts));
        }
        all.push_range(run.to_slice().skip(size_t(std::max(0, count))));
        run.clear();
    };
    for (const tool::handle<node>& n : nodes) {
        if (belongs(n)) {
            run.push(n), unseen = 0;
        } else if (!run.is_empty() && is_unseen(n)) {
            run.push(n), ++unseen;
        } else {
            close();
            all.push(n);
        }
    }
    close();
    return all;
}

}  // namespace

node_list add_missing_tables(view& v, element& container, node_list nodes) {
    return wrap_runs(v, container, std::move(nodes), tag::table, display::table, is_any_part);
}

node_list add_missing_rows(view& v, element& container, node_list nodes) {
    return wrap_runs(v, container, std::move(nodes), tag::tr, display::table_row, is_cell);
}

}  // namespace html::layout
