#include "style/style_adjustments.h"

#include "css/property_registry.h"
#include "layout/layout_flow.h"
#include "style/declared_properties.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

#include <algorithm>
#include <cmath>

namespace html {

namespace {

// The groups of the mapping property, three bits each.
enum class group { margin = 0, padding = 3, border = 6, background = 9, foreground = 15 };
constexpr int mirrored = 3, transposed = 4;

// Sides are left, top, right and bottom: mirroring changes two of them, transposing moves each to the next.
template <class Sides>
void map_sides(Sides& sides, int how) {
    if (how == mirrored) std::swap(sides[0], sides[2]);
    if (how == transposed) std::rotate(sides.begin(), sides.begin() + 3, sides.end());
}

void map_box(style& s) {
    auto how = [&](group g) { return int(s.mapping) >> int(g) & 7; };
    int borders = how(group::border);
    map_sides(s.border_color, borders);
    map_sides(s.border_width, borders);
    map_sides(s.border_style, borders);
    corner_lengths& radius = s.border_radius;
    if (borders == mirrored) {
        std::swap_ranges(&radius[0], &radius[2], &radius[2]);
        std::swap_ranges(&radius[4], &radius[6], &radius[6]);
    } else if (borders == transposed) {
        std::rotate(radius.begin(), radius.begin() + 6, radius.end());
    }
    map_sides(s.margin, how(group::margin));
    if (how(group::margin) && s.interaction.is_set()) map_sides(s.interaction.edit().hit_margin, how(group::margin));
    map_sides(s.padding, how(group::padding));
    if (!s.background_layers.is_empty()) map_sides(s.background_layers[0].position, how(group::background));
    if (!s.foreground_layers.is_empty()) map_sides(s.foreground_layers[0].position, how(group::foreground));
}

int flexible_flow(const style& s) {
    const bool wraps = s.flex_wrap.or_default() != flex_wrap::nowrap;
    if (s.flex_direction.or_default() >= flex_direction::column)
        return wraps ? flow_code::vertical_wrap : flow_code::vertical;
    return wraps ? flow_code::horizontal_wrap : flow_code::horizontal;
}

// "picture" shows what it is given, or holds an "img" that does.
bool chooses_picture(const element& e) {
    return e.tag == tag::picture && !e.has_attribute(attr::src) && e.has_child_with_tag(tag::img);
}

// What shows something of its own stands in a line as one piece, even where a page says "inline".
bool is_one_piece(const element& e) {
    if (chooses_picture(e)) return false;
    static const int blocks[] = {tag::picture, tag::video, tag::canvas, tag::iframe};
    return tag::get_kind(e.tag) == tag::kind::inline_block || std::ranges::find(blocks, e.tag) != std::end(blocks);
}

// Only boxes can be moved sideways, or have a place in the stack. Others hold what is placed in them, and stay in their
// lines: "top" and "bottom" move their text there.
bool needs_box(const element& e, const style& s) {
    if (s.position != position::relative || e.tag == tag::br) return false;
    auto moves = [](const size_v& side) { return !side.is_undefined_or_auto() && !side.is_zero(); };
    // The mouse finds text by its line.
    auto leaves_line = [](const size_v& side) {
        constexpr double most_pixels = 8, most_letters = 0.5;
        const bool is_in_pixels = side.unit() == length_unit::px || side.unit() == length_unit::dip;
        return !side.is_undefined_or_auto() && std::abs(side.number()) > (is_in_pixels ? most_pixels : most_letters);
    };
    if (moves(s.left) || moves(s.right) || leaves_line(s.top) || leaves_line(s.bottom)) return true;
    if (!s.z_index.is_set()) return false;
    // What it may lie above or below is placed in the same box.
    const element* around = e.parent();
    while (around && around->has_style() && !around->used_style().is_positioned()) around = around->parent();
    return around && around->has_style();
}

// The boxes of a grid and of a flexible row or column have their place in the stack without a position.
bool is_arranged(const element& e) {
    const element* container = e.parent();
    if (!container || !container->has_style()) return false;
    const style& around = container->used_style();
    return around.flow == flow_code::w3grid || around.flex_direction.is_set();
}

// What is typed stays as it is and scrolls in its field, whatever the page says of all boxes. That changes no sizes.
void adjust_field(const element& e, style& s) {
    if (s.flow != flow_code::text) return;
    if (!s.box_sizing.is_set()) s.box_sizing = box_sizing::content_box;
    if (!s.is_scrollable_x()) s.overflow_x = overflow::hidden_scroll;
    if (e.tag == tag::textarea && !s.is_scrollable_y()) s.overflow_y = overflow::hidden_scroll;
    if (s.collapses_white_space()) s.white_space = e.tag == tag::textarea ? white_space::prewrap : white_space::pre;
}

// Its text is all that a page can change: it stands in the item's text, or has a box of its own beside it.
void adjust_marker(style& s) {
    const tool::value content = s.content;
    static_cast<rect_style&>(s) = rect_style();
    s.content = content;
    const bool is_inside = s.list_style_position == list_style_position::inside;
    s.white_space = is_inside ? white_space::pre : white_space::nowrap;
    s.display = is_inside ? display::inline_ : display::block;
    if (!is_inside) s.flow = flow_code::text;
}

// Boxes to check and sliders are drawn as a whole: what a page says of all its fields would only deform them.
bool adjust_drawn_field(const element& e, style& s) {
    const tool::wchars type = e.get_attribute(attr::type);
    const bool is_slider = type == u"range";
    if (!is_slider && type != u"checkbox" && type != u"radio") return false;
    if (s.appearance == appearance::none) return true;
    s.padding[1] = s.padding[3] = {};
    s.border_width = {}, s.border_style = {};
    if (is_slider) return true;
    s.padding = {};
    s.border_radius.fill(type == u"radio" ? size_v::of(50, length_unit::percent) : size_v::of(3, length_unit::dip));
    for (size_v* side : {&s.width, &s.height}) {
        if (side->is_undefined_or_auto()) *side = size_v::of(1, length_unit::em);
    }
    return true;
}

// Nothing stands around a page that it could be taken out of. It keeps its distance from the edges of the window.
void stay_in_window(style& s) {
    s.position = position::relative;
    size_v* const offsets[] = {&s.left, &s.top, &s.right, &s.bottom};
    for (size_t side = 0; side < std::size(offsets); ++side) {
        if (!offsets[side]->is_undefined_or_auto()) s.margin[side] = std::exchange(*offsets[side], {});
    }
}

// Scripts write "block" to show a row again, and it is one as before. Sheets mean it: they stack the cells in narrow
// windows.
void adjust_table_part(const element& e, style& s, int display_code) {
    if (s.display == display_code) return;
    const style_prop_list* own = e.runtime_style();
    const bool is_shown_again =
        s.display == display::block && own && std::ranges::any_of(own->declarations, [](const declaration& d) {
            return d.property == int(css_property_id::display);
        });
    if (is_shown_again)
        s.display = display_code;
    else if (s.flow == flow_code::table_row || s.flow == flow_code::table_body)
        s.flow = {};
}

// The button of a list that drops down has its arrow.
bool is_arrow_unwanted(const element& button) {
    const element* list = button.parent();
    return list && list->tag == tag::select && list->has_style() && list->used_style().appearance == appearance::none;
}

void adjust_for_tag(const element& e, style& s) {
    switch (e.tag) {
    case tag::text: s.flow = flow_code::text; break;
    case tag::pseudo_marker: adjust_marker(s); break;
    case tag::picture:
        if (chooses_picture(e)) s.flow = {}, s.display = display::inline_;
        break;
    case tag::dd:
        // Pages take its indent away as a margin.
        if (s.margin[0].is_defined() && s.padding[0] == size_v::of(40, length_unit::dip)) s.padding[0] = {};
        [[fallthrough]];
    case tag::ul: case tag::ol: case tag::dir: case tag::menu: {
        // The indent belongs on the side where the text begins.
        bool mapped = int(s.mapping) >> int(group::padding) & 7;
        if (s.direction != direction::rtl || mapped) break;
        if (!s.padding[2].is_defined())
            std::swap(s.padding[0], s.padding[2]);
        else if (s.padding[0] == size_v::of(40, length_unit::dip))
            s.padding[0] = {};
        break;
    }
    case tag::html: {
        if (e.is_document() && s.position >= position::absolute) stay_in_window(s);
        if (s.overflow_x.is_set() || s.overflow_y.is_set()) break;
        const element* parent = e.parent();
        if (parent && (parent->used_style().overflow_x.is_set() || parent->used_style().overflow_y.is_set())) break;
        s.overflow_x = s.overflow_y = overflow::auto_;
        if (!parent) s.background_layer(0).clip = clip::content_box;
        break;
    }
    case tag::body: {
        // The page scrolls in its place.
        const int x = s.overflow_x.or_default(), y = s.overflow_y.or_default();
        const bool scrolls = x != overflow::hidden && y != overflow::hidden && std::max(x, y) >= overflow::scroll;
        if (scrolls && e.parent() && e.parent()->tag == tag::html) s.overflow_x = s.overflow_y = {};
        break;
    }
    case tag::input:
        if (adjust_drawn_field(e, s)) break;
        if (s.flow == flow_code::text && e.get_attribute(attr::type) == u"image") {
            s.flow = flow_code::image;
            break;
        }
        [[fallthrough]];
    case tag::textarea: adjust_field(e, s); break;
    case tag::button:
        if (is_arrow_unwanted(e)) s.background_layers.clear();
        break;
    case tag::table: adjust_table_part(e, s, display::table); break;
    case tag::td: adjust_table_part(e, s, display::table_cell); break;
    case tag::tr: adjust_table_part(e, s, display::table_row); break;
    case tag::tbody: s.overflow_x = overflow::none; [[fallthrough]];
    case tag::thead: case tag::tfoot: adjust_table_part(e, s, display::table_row_group); break;
    }
}

bool can_have_columns(const style& s) {
    const int d = s.display.or_default();
    return !s.flow.or_default() &&
           (d == display::block || d == display::inline_block || d == display::list_item || d == display::table_cell);
}

// A group of rows is as large as they are.
void adjust_row_group(style& s) {
    s.margin = s.padding = {};
    s.min_width = s.max_width = s.min_height = s.max_height = {};
    if (!s.width.is_flex()) s.width = {};
}

}  // namespace

// "translate", "rotate" and "scale" act before the functions of "transform".
void join_transforms(style& s) {
    const rare_box_style& rare = *s.rare;
    tool::handle<transforms> all = new transforms;
    for (const transforms* part : {rare.translate.get(), rare.rotate.get(), rare.scale.get(), s.transform.get()}) {
        if (part) all->items.push_range(part->items);
    }
    if (!all->items.is_empty()) s.transform = all;
}

void adjust_style(const element& e, style& s) {
    constexpr int sticky_position = 5;
    adjust_for_tag(e, s);
    if (!s.display.is_set()) s.display = display::inline_;  // "initial"
    if (s.display == display::inline_) {
        if (is_one_piece(e))
            s.display = display::inline_block;
        else if (needs_box(e, s))
            s.display = display::inline_block, s.rare.edit().was_inline = 1;
    }
    if (s.mapping) map_box(s);
    for (auto& side : s.border_style) {
        if (side == border_style::hidden && s.display < display::table) side = border_style::none;
    }
    if (s.border_collapse == border_collapse::collapse) s.border_spacing_x = s.border_spacing_y = size_v::ppx(0);
    // Two automatic margins share what space is left, after everything that is flexible in earnest.
    for (int side : {0, 2}) {
        if (s.margin[side].is_auto()) s.margin[side] = size_v(length_unit::flex, 10);
    }
    // Rows fill a table that is higher than they are.
    const int part = table_part_of(e, s);
    if (s.display == display::table_row_group) adjust_row_group(s);
    // A table holds its rows, unless it scrolls.
    if (s.display == display::table && !s.is_scrollable_y()) s.max_height = {};
    const bool is_body = s.display == display::table_row_group && part != tag::thead && part != tag::tfoot;
    if (is_body && !s.height.is_defined()) s.height = size_v(length_unit::flex, 1000);
    if (s.position == sticky_position) s.position = position::relative, s.rare.edit().sticks = 1;
    if (!s.position.is_set() && s.z_index.is_set() && is_arranged(e)) s.position = position::relative;
    if (s.rare.is_set()) join_transforms(s);
    if (s.flow == flow_by_display::flexible) s.flow = flexible_flow(s);
    if (s.flow == flow_by_display::grid) s.flow = flow_code::w3grid;
    if (s.rare->has_columns() && can_have_columns(s)) s.flow = flow_code::columns;
}

}  // namespace html
