#include "layout/flows/column_sheets.h"

#include "layout/flow_factory.h"
#include "layout/layout_flow.h"
#include "style/computed_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

column_sheets* column_sheets::of(const element& container) {
    if (!container.has_box() || container.flow().code() != flow_code::columns) return nullptr;
    return tool::as<column_sheets>(container.layout().flow_state.get());
}

const sheet_piece* column_sheets::piece_at(const element& item, int y) const {
    const int index = item.layout().item_index;
    if (index < 0 || size_t(index) >= sheets.size() || sheets[size_t(index)].pieces.empty()) return nullptr;
    const std::vector<sheet_piece>& pieces = sheets[size_t(index)].pieces;
    auto next = std::partition_point(pieces.begin(), pieces.end(), [&](auto& piece) { return piece.part.top <= y; });
    return next == pieces.begin() ? &*next : &*std::prev(next);
}

namespace layout {

namespace {

using node_list = tool::array<tool::handle<node>>;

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

}  // namespace

bool is_column_sheet(const element& e) {
    return e.is_synthetic() && e.tag == tag::div && e.layout_parent() && e.layout_parent()->has_box() &&
           e.layout_parent()->flow().code() == flow_code::columns;
}

node_list make_column_sheets(view& v, element& container, const node_list& nodes) {
    node_list all, run;
    auto close = [&] {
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
    return p - corner - gool::point{0, piece->part.top} + piece->at - container.layout().content_offset;
}

gool::point place_on_sheet(const element& container, const element& sheet, gool::point p) {
    const column_sheets* all = column_sheets::of(container);
    const int index = sheet.layout().item_index;
    if (!all || index < 0 || size_t(index) >= all->sheets.size()) return p;
    const gool::point scrolled = container.layout().content_offset;
    const sheet_piece* nearest = nullptr;
    auto distance = [&](const sheet_piece& piece) {
        return std::abs(p.x + scrolled.x - piece.at.x - all->columns.width / 2);
    };
    for (const sheet_piece& piece : all->sheets[size_t(index)].pieces) {
        if (!nearest || distance(piece) < distance(*nearest)) nearest = &piece;
    }
    if (!nearest) return p;
    const gool::point corner = {sheet.layout().x, sheet.layout().y};
    return corner + p - nearest->at + gool::point{0, nearest->part.top};
}

}  // namespace layout
}  // namespace html
