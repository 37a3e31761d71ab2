/*
 * Finds how far boxes reach from the baseline of their line and how far text is moved off it.
 * Shifts count downwards, so raised text has a negative one. get_baseline_shift adds up what an
 * element and the inline ones around it ask for. It stops at those set to the line's top or
 * bottom: their place depends on how far the line reaches, which get_line_edge_shift is told.
 */
#include "layout/baselines.h"

#include "layout/layout_flow.h"
#include "layout/positioned_elements.h"
#include "layout/text/text_fonts.h"
#include "layout/text/text_styles.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"

namespace html::layout {

// They stand on the line themselves, and not on the margin around them.
static bool is_box_to_check(const element& e) {
    if (e.tag != tag::input) return false;
    const tool::ustring& type = e.get_attribute(attr::type);
    return type == u"checkbox" || type == u"radio";
}

line_box get_line_box(view& v, element& e, text_line line) {
    e.ensure_layout(v);
    const layout_record& l = e.layout();
    gool::insets outside = l.outer_insets() + l.margins;
    int baseline = 0;
    bool has_text =
        e.used_style().overflow_y.or_default() < overflow::hidden && e.flow().get_baseline(v, e, line, baseline);
    // Without a baseline from its text the box stands on its lower margin edge. With a height of
    // 20 and margins of 5 as all that is outside, it reaches 30 up and 0 down; a checkbox reaches
    // 25 up and 5 down.
    if (!has_text) {
        const int below = is_box_to_check(e) ? l.margins.bottom : 0;
        return {outside.vertical() + l.height - below, below};
    }
    return {outside.top + baseline, l.height - baseline + outside.bottom};
}

namespace {

// Text that is aligned by its line's height instead of its baseline: how far below that of its parent it stands.
float get_alignment_shift(view& v, element& e, element& parent) {
    const style &s = e.used_style(), &around = parent.used_style();
    const int alignment = s.vertical_align.or_default(vertical_align::baseline);
    const bool is_aligned = alignment == vertical_align::middle || alignment == vertical_align::text_top ||
                            alignment == vertical_align::text_bottom;
    // Within an inline element, others have its alignment and move with it.
    const bool is_inherited = around.display == display::inline_ && around.vertical_align == s.vertical_align;
    if (!is_aligned || is_inherited || s.display != display::inline_) return 0;
    const line_height line = measure_text_style(v, e, e, s, text_fonts::of_thread()).height;
    const SkFontMetrics font = font_metrics_of(v, parent);
    if (alignment == vertical_align::text_top) return font.fAscent - line.above;
    if (alignment == vertical_align::text_bottom) return font.fDescent - line.below;
    // above and below are positions, negative over the baseline, like Skia's fAscent. The middle
    // of the line goes half an x-height up: with above -15, below 5 and an x-height of 8 the shift
    // is 1, which brings the middle from -5 to -4.
    return -(font.fXHeight + line.above + line.below) / 2;
}

// Within an inline element, others have its alignment and move with it.
line_edge get_own_line_edge(const element& e) {
    const style& s = e.used_style();
    if (!s.vertical_align.is_set() || s.display != display::inline_) return line_edge::none;
    const int alignment = s.vertical_align.code();
    if (alignment != vertical_align::top && alignment != vertical_align::bottom) return line_edge::none;
    const element* parent = e.style_parent();
    // In a nest of inline elements with the same alignment only the outermost has an edge, so that
    // they move as one.
    if (parent && parent->used_style().display == display::inline_ && parent->used_style().vertical_align == alignment)
        return line_edge::none;
    return alignment == vertical_align::top ? line_edge::top : line_edge::bottom;
}

const element* find_at_line_edge(const element& e) {
    // The nearest element with an edge decides; the first one that isn't inline ends the search.
    for (const element* at = &e; at && at->used_style().display == display::inline_; at = at->style_parent()) {
        if (get_own_line_edge(*at) != line_edge::none) return at;
    }
    return nullptr;
}

}  // namespace

line_edge get_line_edge(const element& e) {
    const element* at_edge = find_at_line_edge(e);
    return at_edge ? get_own_line_edge(*at_edge) : line_edge::none;
}

float get_line_edge_shift(view& v, const element& e, float line_above, float line_below) {
    const element* at_edge = find_at_line_edge(e);
    if (!at_edge) return 0;
    element& own = const_cast<element&>(*at_edge);
    const line_height height = measure_text_style(v, own, own, own.used_style(), text_fonts::of_thread()).height;
    // The height is that of the element at the edge and not of e, so what lies within it moves
    // alike. With the line's top at -20 and its own at -15 the shift is -5.
    return get_own_line_edge(own) == line_edge::top ? line_above - height.above : line_below - height.below;
}

float get_baseline_shift(view& v, const element& container, const element& e) {
    float shift = 0;
    for (const element* above = &e; above && above != &container; above = above->style_parent()) {
        if (above != &e && above->has_box()) break;  // whose loose text the container was made for
        const size_v& own = above->used_style().baseline_shift;
        const element* parent = above->style_parent();
        if (!parent) continue;
        // What was added up below this element stays in the sum; its own shift and those around it
        // don't count, as its place comes from the line's edge.
        if (get_own_line_edge(*above) != line_edge::none) break;
        if (!own.is_defined()) {
            if (above->used_style().vertical_align.is_set())
                shift += get_alignment_shift(v, const_cast<element&>(*above), const_cast<element&>(*parent));
            continue;
        }
        if (own.unit() == length_unit::height_percent) {
            // A share of the element's own line height, upwards: 50 per cent of 20 gives -10.
            shift -= float(get_own_line_height(v, const_cast<element&>(*above)) * own.number() / 100);
            continue;
        }
        // Percentages are those of the font around it.
        const int size = int(pixels(v, *parent, parent->used_style().font_size).y() + 0.5f);
        shift -= pixels(v, *parent, own, size, size).y();
    }
    return shift;
}

float get_relative_shift(view& v, const element& container, const element& e) {
    int shift = 0;
    // An element with a box ends the sum, and its own offset isn't added.
    for (const element* at = &e; at && at != &container && !at->has_box(); at = at->style_parent()) {
        if (at->used_style().position == position::relative) shift += get_relative_offset(v, *at).y;
    }
    return float(shift);
}

float get_seen_shift(view& v, const element& container, const element& e) {
    // Relative positioning moves what is painted and not the line, so whoever measures lines needs
    // get_baseline_shift alone.
    return get_baseline_shift(v, container, e) + get_relative_shift(v, container, e);
}

}  // namespace html::layout
