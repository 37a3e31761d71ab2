/*
 * Lays out a box whose lines run across those around it by keeping its content in one synthetic
 * child, the sheet. make_turned_sheet() builds that child with the container's layout settings and
 * a transform. The turned flow then swaps the axes: the sheet's width fills the container's
 * height, and the sheet's height the container's width. layout_width() lays out the lines at a
 * chosen length, and layout_height() repeats that if the real height differs, then puts the sheet
 * where the turn brings it into the box. The transform, the corner and the swapped padding all
 * come from turn_of(), so they agree.
 */
#include "layout/flows/turned_content.h"

#include "layout/box_fitting.h"
#include "layout/flow_factory.h"
#include "layout/flows/arranged_flow.h"
#include "layout/positioned_elements.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"
#include "style/writing_modes.h"
#include "view/view.h"

namespace html {

using namespace layout;

namespace {

// From where something stands among lines to its place around them. That is the page, or vertical lines that
// horizontal ones stand in.
gool::affine_t turn_of(const element& container) {
    const int own = get_writing_mode(container.used_style());
    return is_vertical(own) ? lines_to_page(own) : page_to_lines(get_mode_around(container));
}

class turned_flow final : public arranged_flow {
public:
    int code() const override { return flow_code::turned; }
    std::string_view class_name() const override { return "html.block_turned"; }

    void compute_intrinsic_widths(view& v, element& e) const override {
        layout_record& l = e.layout();
        if (l.has_intrinsic_widths()) return;
        compute_horizontal_insets(v, e, {});
        compute_vertical_insets(v, e, {});
        // The height of the sheet is the width of this box. It depends on the line length, so that
        // is chosen first, and there is one answer for both the least and the greatest width.
        const int lines = l.items.is_empty() ? 0 : lay_out_lines(v, *l.items[0], choose_length(v, e));
        l.min_content_width = l.max_content_width = lines + l.inner_insets().horizontal();
        l.min_content_height = l.max_content_height = gool::unset_int;
    }

    int layout_width(view& v, element& e, int width) const override {
        layout_record& l = e.layout();
        compute_intrinsic_widths(v, e);
        compute_horizontal_insets(v, e, get_container_size(v, e));
        compute_vertical_insets(v, e, get_container_size(v, e));
        l.width = width;
        int length = 0;
        // The given width does not change the lines: they depend on the length alone, which is
        // reported back as the natural height.
        if (!l.items.is_empty()) lay_out_lines(v, *l.items[0], length = choose_length(v, e));
        return l.min_content_height = l.max_content_height = length + l.inner_insets().vertical();
    }

    int layout_height(view& v, element& e, int height) const override {
        layout_record& l = e.layout();
        l.height = height;
        l.laid_out_height = get_client_box(v, e).height();
        if (l.items.is_empty()) return l.width;
        element& sheet = *l.items[0];
        const gool::size room = get_client_size(e);
        // The lines were made for the chosen length. They are laid out again only when the box
        // became higher or lower than that.
        if (sheet.layout().width != room.height) lay_out_lines(v, sheet, room.height);
        sheet.set_height(v, room.width);
        // The turn is about the corner where the first line begins.
        const gool::affine_t turn = turn_of(e);
        const gool::insets inner = l.inner_insets();
        // A negative c stacks the lines leftwards, so the first one begins at the right edge; a
        // negative b runs them upwards from the bottom. With insets of 10 and a room of 200 by
        // 300, c < 0 and b > 0 give the corner (210, 10).
        const gool::point corner = {inner.left + (turn.c < 0 ? room.width : 0),
                                    inner.top + (turn.b < 0 ? room.height : 0)};
        sheet.set_layout_position(corner.x, corner.y);
        l.content_extent = gool::rect::at({inner.left, inner.top}, room);
        return l.width;
    }

private:
    // Answers how much room the lines need side by side.
    static int lay_out_lines(view& v, element& sheet, int length) {
        compute_horizontal_insets(v, sheet, {length, 0});
        sheet.set_width(v, length);
        const int height = get_used_height(v, sheet, {length, 0});
        sheet.set_height(v, height);
        return height;
    }

    // As long as the box is high, or as the text where there is room for it.
    static int choose_length(view& v, element& e) {
        // Needs a sheet, so callers check for items first. A fixed height of 0 counts as none
        // given.
        const layout_record& l = e.layout();
        if (const int given = get_fixed_height(v, e)) return given;
        const style& s = e.used_style();
        const element* around = e.layout_parent();
        int room = around ? get_fixed_height(v, *around) : 0;
        if (!room) room = v.client_size().height;
        room -= l.outer_insets().vertical() + l.margins.vertical();
        if (s.max_height.is_definite_length()) room = std::min(room, to_pixels(v, e, s.max_height, axis::vertical, 0));
        element& sheet = *l.items[0];
        const int inner = l.inner_insets().vertical();
        const int least = get_min_content_width(v, sheet), most = get_max_content_width(v, sheet);
        // With 600 of room and insets of 20, text that would take 900 in one line gets 580, and
        // text that takes 200 gets 200. The narrowest the content can be and the minimum height
        // both win over the room.
        return std::max(
            {least, std::min(most, room - inner), to_pixels(v, e, s.min_height, axis::vertical, 0) - inner});
    }
};

}  // namespace

namespace layout {

tool::array<tool::handle<node>> make_turned_sheet(view& v, element& container,
                                                  const tool::array<tool::handle<node>>& nodes) {
    // Nothing but space makes no sheet; the flow above copes with a container without items.
    if (!std::ranges::any_of(nodes, [](auto& n) { return !n->is_space(); })) return {};
    const style& from = container.used_style(v);
    tool::handle<element> sheet = layout_builder::wrap(tag::div, container, nodes);
    tool::handle<style> s = new style;
    // The container itself has the turned flow, so the display and flow meant for its content are
    // kept apart in its rare style and take effect on the sheet.
    s->display = from.rare->turned_display.or_default(display::block);
    s->flow = from.rare->turned_flow;
    s->flow_object = from.flow_object;
    s->flex_direction = from.flex_direction, s->flex_wrap = from.flex_wrap;
    s->align_items = from.align_items, s->justify_items = from.justify_items;
    s->content_vertical_align = from.content_vertical_align;
    s->content_horizontal_align = from.content_horizontal_align;
    s->border_spacing_x = from.border_spacing_x, s->border_spacing_y = from.border_spacing_y;
    s->border_collapse = from.border_collapse;
    s->grid = from.grid;
    rare_box_style& rare = s->rare.edit();
    rare.column_count = from.rare->column_count, rare.column_width = from.rare->column_width;
    tool::handle<x_matrix> turn = new x_matrix;
    turn->matrix = turn_of(container);
    tool::handle<transforms> all = new transforms;
    all->items.push(turn);
    s->transform = all;
    // The origin is the sheet's own corner, because layout_height() positions the sheet by the
    // point that stays in place during the turn.
    s->transform_origin_x = s->transform_origin_y = size_v::ppx(0);
    s->inherit_from(v, *sheet, from);
    sheet->fix_style(s);
    return {sheet};
}

bool is_turned_sheet(const element& e) {
    // The parent's box is tested before its flow is asked for.
    return e.is_synthetic() && e.tag == tag::div && e.layout_parent() && e.layout_parent()->has_box() &&
           e.layout_parent()->flow().code() == flow_code::turned;
}

gool::insets get_padding_around(const element& sheet) {
    const gool::insets page = sheet.layout_parent()->layout().padding;
    const gool::affine_t turn = turn_of(*sheet.layout_parent());
    const bool is_up = turn.b < 0, is_left = turn.c < 0;
    // The start of a line comes first, then the side of the first line, the end of a line and the
    // side of the last line. Page padding of left 1, top 2, right 3 and bottom 4 becomes 2, 3, 4,
    // 1 where lines run down and stack leftwards.
    return {is_up ? page.bottom : page.top, is_left ? page.right : page.left, is_up ? page.top : page.bottom,
            is_left ? page.left : page.right};
}

int get_turned_height(view& v, const element& sheet) {
    const element& around = *sheet.layout_parent();
    const size_v& width = around.used_style().width;
    if (!width.is_definite_length()) return 0;
    // The sheet's height lies along the container's width: 200 wide with insets of 30 leaves 170,
    // and insets wider than the box leave 0.
    return std::max(0, to_pixels(v, around, width, axis::horizontal, 0) - around.layout().inner_insets().horizontal());
}

gool::affine_t get_upright(const element& picture, const gool::rectf& box) {
    const gool::affine_t back = page_to_lines(get_mode_around(picture));
    const float x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
    // Shifting the centre to the origin and back keeps it in place, so a quarter turn shows a box
    // of 40 by 20 as 20 by 40 around the same point.
    return gool::affine_t::translation(-x, -y).multiply(back).multiply(gool::affine_t::translation(x, y));
}

}  // namespace layout

const layout_flow& turned_flow_object() {
    // One object serves all elements, as the flow has no fields and keeps its results in their
    // layout records.
    static constinit turned_flow flow;
    return flow;
}

}  // namespace html
