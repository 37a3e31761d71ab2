// Margins, borders and paddings in pixels.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "layout/flows/css_grid.h"
#include "layout/flows/table_structure.h"
#include "layout/layout_flow.h"
#include "layout/used_sizes.h"
#include "style/length_resolution.h"
#include "style/plain_insets.h"
#include "view/view.h"

#include <optional>

namespace html::layout {

// Flexible lengths count as 0 here, as their share is only known once the free room is
// distributed. `base` is what percentages refer to.
int to_pixels(view& v, const element& e, const size_v& length, axis a, int base) {
    if (!length.is_defined() || length.is_flex() || length.is_zero()) return 0;
    // Nothing on a screen is larger, and sums of such lengths are still numbers.
    constexpr int largest = 1 << 25;
    // The limit is 33554432, so several dozen such lengths can be added up before an int
    // overflows.
    pixels converter(v, e, length, base, base);
    return std::clamp(a == axis::horizontal ? converter.get_px_x() : converter.get_px_y(), -largest, largest);
}

namespace {

// That the percentages of all sides refer to: of the container, or of the columns that a grid has for the element.
int get_column_width(view& v, const element& e) {
    const element* above = e.layout_parent();
    // An absolutely positioned element refers to the padding box of its positioned container,
    // hence the padding on top of the client width.
    if (e.used_style().position.or_default() >= position::absolute && e.extras_if_any()) {
        const element* around = e.extras_if_any()->positioned_container.get();
        if (around && around->has_box()) return get_client_size(*around).width + around->layout().padding.horizontal();
    }
    const css_grid* grid = above && above->used_style().flow == flow_code::w3grid ? css_grid::of(*above) : nullptr;
    // A negative index turns into a huge number here and fails the test against the size below, so
    // such an element falls back to its container.
    const size_t index = size_t(e.layout().item_index);
    const bool has_columns = grid && index < grid->areas.size() && grid->areas[index].columns.size() > 0;
    return has_columns ? grid->columns.size_of(grid->areas[index].columns) : get_container_size(v, e).width;
}

}  // namespace

int inset_to_pixels(view& v, const element& e, const size_v& length, axis a, int base) {
    // Vertical percentages refer to a width, whatever base the caller gives: a top margin of 10%
    // in a container 300 wide is 30. Lengths with bounds are treated alike, since percentages may
    // stand in them.
    if (a == axis::vertical && (length.is_share() || length.has_bounds())) base = get_column_width(v, e);
    return to_pixels(v, e, length, a, base);
}

namespace {

// Whole pixels, as many as fit, but at least one: 4.8 are drawn as 4.
int border_pixels(view& v, const element& e, int side, axis a, int base) {
    // Corrects the rounded width with the exact one. 0.3 rounds to 0 and becomes 1; 4.8 rounds to
    // 5 and goes back to 4; 4.2 stays at 4.
    const size_v& width = e.used_style().border_width_or_default(side);
    const int rounded = to_pixels(v, e, width, a, base);
    if (!rounded && !width.is_flex() && width.value() > 0) return 1;
    // 1 must not be lowered, or a border of 0.6 would vanish.
    if (rounded < 2) return rounded;
    const pixels exact(v, e, width, base, base);
    // Keeps a width that arithmetic left just short of a whole number, such as 2.995, from losing
    // a pixel.
    constexpr float tolerance = 0.01f;
    const float length = a == axis::horizontal ? exact.x() : exact.y();
    return length + tolerance < float(rounded) ? rounded - 1 : rounded;
}

// unset_int stands for "no limit", both for lengths without bounds and for bounds without an upper
// end.
int upper_bound(view& v, const element& e, const size_v& length, axis a, int base) {
    if (!length.has_bounds()) return gool::unset_int;
    size_v max = length.max_bound();
    return max.is_defined() ? to_pixels(v, e, max, a, base) : gool::unset_int;
}

// Whether no container, view or content is asked for it.
bool is_plain(const size_v& length) {
    if (length.has_bounds()) return false;
    // "rem" passes although it depends on the root, because find_plain_insets() compares the font
    // size of the root separately. Percentages don't pass, as the insets are resolved with a base
    // of 0.
    switch (length.unit()) {
        case length_unit::keyword:
            return length.is_auto() || length.is(length_keyword::thin) || length.is(length_keyword::medium) ||
                   length.is(length_keyword::thick);
        case length_unit::undefined:
        case length_unit::flex:
        case length_unit::em:
        case length_unit::ex:
        case length_unit::rem:
        case length_unit::number:
        case length_unit::ppx: return true;
        default: return length.is_definite_length() && !length.depends_on_context();
    }
}

// 0 if there is no document. The same 0 in plain_insets means that no length counts in "rem".
int root_font_size(const element& e) {
    const element* root = e.get_document();
    return root ? root->used_style().font_size.value() : 0;
}

// Resolves all four sides, or stops at the first length that isn't plain. What it returns then is
// marked as incomplete and still worth keeping: it spares the next call from trying again.
std::unique_ptr<plain_insets> resolve_plain_insets(view& v, const element& e) {
    const style& s = e.used_style();
    auto known = std::make_unique<plain_insets>();
    // Set before the loop may end early, so that an incomplete result is recognized as current as
    // well.
    known->pixels_per_inch = v.pixels_per_inch();
    known->scales_values = v.scales_values();
    bool counts_in_root = false;
    for (int side = 0; side < 4; ++side) {
        // Sides run left, top, right, bottom, so odd ones are vertical.
        const axis a = side % 2 ? axis::vertical : axis::horizontal;
        for (const size_v* length : {&s.margin[side], &s.padding[side], &s.border_width[side]}) {
            if (!is_plain(*length)) return known;
            counts_in_root |= length->unit() == length_unit::rem;
        }
        known->margin[side] = to_pixels(v, e, s.margin[side], a, 0);
        // Padding is held at 0 or above, while a margin may be negative.
        known->padding[side] = std::max(0, to_pixels(v, e, s.padding[side], a, 0));
        known->border[side] = s.border_style[side].or_default() ? border_pixels(v, e, side, a, 0) : 0;
    }
    // Stored only if needed; otherwise a new font size of the root would throw away insets that
    // don't depend on it.
    known->root_font_size = counts_in_root ? root_font_size(e) : 0;
    known->is_complete = true;
    return known;
}

// Null where a length depends on more than the style.
const plain_insets* find_plain_insets(view& v, const element& e) {
    // A reference into the style, which owns the result. The pointer returned is valid until
    // insets are resolved anew, for another resolution, scaling or root font size.
    std::unique_ptr<plain_insets>& known = e.used_style().insets;
    const bool is_current = known && known->pixels_per_inch == v.pixels_per_inch() &&
                            known->scales_values == v.scales_values() &&
                            (!known->root_font_size || known->root_font_size == root_font_size(e));
    if (!is_current) known = resolve_plain_insets(v, e);
    return known->is_complete ? known.get() : nullptr;
}

// With collapsed borders a table has neither padding nor room between its edge and its cells.
bool has_no_padding(const style& s) {
    return s.border_collapse == border_collapse::collapse &&
           (s.display == display::table || s.display == display::inline_table);
}

// A group of rows is as large as its cells.
bool has_no_insets(const element& e) {
    const element* table = e.used_style().display == display::table_row_group ? e.layout_parent() : nullptr;
    return table && table->is_table();
}

struct side_insets {
    int margin, border, padding;
};

// Reads one side after the other, and what all four have in common only once.
class inset_reader {
public:
    inset_reader(view& v, const element& e)
        : view_(v), element_(e), style_(e.used_style()), plain_(find_plain_insets(v, e)) {
        const bool may_share = style_.border_collapse == border_collapse::collapse;
        // Copied, so that the reader doesn't depend on how long the table keeps its borders.
        // Without collapsed borders the table isn't asked at all.
        if (const gool::insets* shared = may_share ? find_shared_borders(e) : nullptr) shared_ = *shared;
    }

    // Where borders are shared, each box has its part of them. Content never reaches out of its box by a padding below
    // nothing.
    side_insets at(int side, axis a, int base) const {
        side_insets found;
        if (plain_) {
            found = {plain_->margin[side], plain_->border[side], plain_->padding[side]};
        } else {
            found = {inset_to_pixels(view_, element_, style_.margin[side], a, base),
                     style_.border_style[side].or_default() ? border_pixels(view_, element_, side, a, base) : 0,
                     std::max(0, inset_to_pixels(view_, element_, style_.padding[side], a, base))};
        }
        // Replaces the border even where the style has none, as a neighbour may have brought it.
        if (shared_) found.border = (*shared_)[side];
        if (has_no_padding(style_)) found.padding = 0;
        return found;
    }

private:
    view& view_;
    const element& element_;
    const style& style_;
    const plain_insets* plain_;
    std::optional<gool::insets> shared_;
};

// Between the edge of a table and its cells is as much room as between two of them.
int edge_spacing(view& v, const element& e, axis a) {
    // Anything but a table with separate borders gets 0.
    const style& s = e.used_style();
    const bool is_table = s.display == display::table || s.display == display::inline_table;
    if (!is_table || s.border_collapse == border_collapse::collapse) return 0;
    return to_pixels(v, e, a == axis::horizontal ? s.border_spacing_x : s.border_spacing_y, a, 0);
}

// Collapsed borders always count, since a box may get its part of a shared one without a border
// style of its own.
bool has_insets(const style& s, int side) {
    auto counts = [](const size_v& length) { return length.is_defined() && !length.is_zero(); };
    return s.border_style[side].or_default() || s.border_collapse == border_collapse::collapse ||
           counts(s.margin[side]) || counts(s.padding[side]);
}

}  // namespace

// Goes by the style alone; the part of a shared border that inset_reader gives is not considered.
int get_border_width(view& v, const element& e, int side) {
    const bool has_border = e.used_style().border_style[size_t(side)].or_default();
    return has_border ? border_pixels(v, e, side, side % 2 ? axis::vertical : axis::horizontal, 0) : 0;
}

// With a base of 0, a horizontal percentage gives nothing here, while a vertical one still refers
// to the width of the container.
int get_margin(view& v, const element& e, int side) {
    if (const plain_insets* plain = find_plain_insets(v, e)) return plain->margin[side];
    return inset_to_pixels(v, e, e.used_style().margin[side], side % 2 ? axis::vertical : axis::horizontal, 0);
}

// Writes the insets of one axis into the layout record, each either outside or inside of the box's
// size. With a border of 2 and a padding of 8 that the sizing includes, the outer values are 0 and
// the inner ones 2 and 8; otherwise it is the other way round.
void compute_insets(view& v, element& e, axis a, int base, inset_limits* limits) {
    const style& s = e.used_style(v);
    layout_record& l = e.layout();
    const int first = start_side(a), last = end_side(a);
    // Most boxes have nothing along one of the axes.
    const int spacing = edge_spacing(v, e, a);
    // `limits` rules out the shortcut for empty sides, because they have to be filled in below. A
    // group of rows returns in any case and leaves them as the caller set them.
    if (has_no_insets(e) || (!limits && !spacing && !has_insets(s, first) && !has_insets(s, last))) {
        // The record may hold values of an earlier layout, so they are cleared and not just
        // skipped.
        for (gool::insets* each : {&l.margins, &l.border_widths, &l.padding, &l.inner_border_widths, &l.inner_padding})
            (*each)[first] = (*each)[last] = 0;
        return;
    }
    const inset_reader insets(v, e);
    for (int side : {first, last}) {
        const auto [margin, border, padding] = insets.at(side, a, base);
        bool border_inside = s.sizing_includes_border(side), padding_inside = s.sizing_includes_padding(side);
        l.margins[side] = margin;
        l.border_widths[side] = border_inside ? 0 : border;
        l.inner_border_widths[side] = border_inside ? border : 0;
        l.padding[side] = padding_inside ? 0 : padding;
        // The spacing of a table lies inside whatever its sizing says, and so counts even without
        // padding.
        l.inner_padding[side] = (padding_inside ? padding : 0) + spacing;
        if (!limits) continue;
        // The limits are indexed by end, 0 for the first side and 1 for the last.
        int end = side == last;
        limits->margin[end] = upper_bound(v, e, s.margin[side], a, base);
        // What lies inside has no limit of its own out here; its outer width is 0 anyway.
        limits->border[end] = border_inside ? gool::unset_int : upper_bound(v, e, s.border_width[side], a, base);
        limits->padding[end] = padding_inside ? gool::unset_int : upper_bound(v, e, s.padding[side], a, base);
    }
}

namespace {

// Adds up what a box needs on one axis beyond the size its style gives, so borders and paddings
// that the sizing includes are left out. Horizontal percentages count as 0, as no base is known.
int extras(view& v, element& e, axis a, bool with_margins) {
    const style& s = e.used_style(v);
    if (has_no_insets(e)) return 0;
    // Its cells know what lies outside of them.
    if (has_no_padding(s)) get_min_content_width(v, e);
    const inset_reader insets(v, e);
    int sum = 0;
    for (int side : {start_side(a), end_side(a)}) {
        const auto [margin, border, padding] = insets.at(side, a, 0);
        if (!s.sizing_includes_border(side)) sum += border;
        if (!s.sizing_includes_padding(side)) sum += padding;
        if (with_margins) sum += margin;
    }
    return sum;
}

}  // namespace

int get_horizontal_outer_extras(view& v, element& e) { return extras(v, e, axis::horizontal, true); }
int get_horizontal_inner_extras(view& v, element& e) { return extras(v, e, axis::horizontal, false); }
int get_vertical_outer_extras(view& v, element& e) { return extras(v, e, axis::vertical, true); }
int get_vertical_inner_extras(view& v, element& e) { return extras(v, e, axis::vertical, false); }

// How much the inner padding grows by percentages: its size at `base` less its size at 0. With 10%
// on both sides and a base of 200 that is 40. An unset base means the padding that the last layout
// stored.
int get_horizontal_inner_shares(view& v, const element& e, int base) {
    const style& s = e.used_style();
    // Plain insets hold no percentages, so there is nothing to add. Whether padding is included is
    // asked of the start side for both.
    if (!base || !s.sizing_includes_padding(start_side(axis::horizontal)) || find_plain_insets(v, e)) return 0;
    const inset_reader insets(v, e);
    int sum = 0;
    for (int side : {start_side(axis::horizontal), end_side(axis::horizontal)}) {
        const int now =
            gool::is_set(base) ? insets.at(side, axis::horizontal, base).padding : e.layout().inner_padding[side];
        sum += now - insets.at(side, axis::horizontal, 0).padding;
    }
    return sum;
}

int get_vertical_flex_weight(const element& e) { return e.used_style().flex_extras_y(); }

// Counts just the insets inside of the box's size. Two included paddings with a weight of 1 give
// 2; a flexible border adds its weight only if it has a style.
int get_inner_vertical_flex_weight(const element& e) {
    const style& s = e.used_style();
    int sum = 0;
    for (int side : {start_side(axis::vertical), end_side(axis::vertical)}) {
        if (s.sizing_includes_padding(side)) sum += s.padding[side].flex_weight();
        if (s.sizing_includes_border(side) && s.border_style[side].or_default())
            sum += s.border_width[side].flex_weight();
    }
    return sum;
}

}  // namespace html::layout
