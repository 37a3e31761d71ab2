/*
 * Decides whether a list item has a marker to draw, and measures, reads out or paints it. The free
 * functions settle which style, number and text count, and is_drawn() is asked before a marker is
 * measured, read or painted. The painter's constructor works out color, first line, edge and
 * gutter, from which paint() draws in one of several ways. Number texts are kept in the item's
 * layout record between paints, while a painter lives for one call. Tree lines ignore the gutter
 * and join the item to its parent.
 */
#include "layout/paint/list_markers.h"

#include "dom/element_extras.h"
#include "graphics/drawing_interface.h"
#include "layout/floats.h"
#include "layout/layout_flow.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/line_stripes.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/list_item_style.h"
#include "style/numerals.h"
#include "style/rare_style.h"
#include "view/view.h"

namespace html {

namespace {

element* marker_of(const element& e) {
    const css_content* made = e.generated();
    return made ? made->marker.get() : nullptr;
}

const style& style_of_marker(const element& e) {
    const element* marker = marker_of(e);
    return marker ? marker->used_style() : e.used_style();
}

// What a "::marker" rule has changed, or written.
element* written_marker(const element& e) {
    element* marker = marker_of(e);
    return marker && marker->generated() && marker->generated()->content ? marker : nullptr;
}

// Nor is anything left to draw where the marker stands in the text.
bool is_drawn(const element& e) {
    const element* marker = marker_of(e);
    if (marker && marker->used_style().content.is_null(tool::value::none)) return false;
    const element* written = written_marker(e);
    return has_list_marker(e.used_style()) && !(written && written->used_style().display == display::inline_);
}

int number_of(const element& e) {
    return e.used_style().list_style_type == list_style_type::index ? e.get_element_index() + 1 : e.list_item_ordinal();
}

// The trailing space is a signal: ends_with_space() turns it into a gap, and it is trimmed off
// before the text is shown. A decimal 2 gives "2. ", the index type gives the numeral alone, and a
// text type returns its string as it is.
tool::ustring text_of(const style& s, int number) {
    const int type = s.list_style_type;
    if (type == list_style_type::text) return s.rare_text->list_style_text.get_string();
    return type == list_style_type::index ? to_numeral(type, number) : to_numeral(type, number) + u". ";
}

bool ends_with_space(tool::wchars text) { return !text.is_empty() && text.back() == ' '; }

bool is_displayed(view& v, element& e) { return !e.used_style(v).is_hidden_or_collapsed(); }

class marker_painter {
public:
    // The steps build on each other: stay_beside_floats() needs the line, and shifts the edge that
    // find_gutter() has set. An item without a text line gets its whole height as the line's.
    marker_painter(view& v, element& e, gool::graphics& g, gool::point origin)
        : view_(v),
          element_(e),
          graphics_(&g),
          style_(e.used_style()),
          marker_style_(style_of_marker(e)),
          is_rtl_(style_.direction == direction::rtl) {
        color_v declared = marker_style_.list_marker_color;
        if (!declared.is_defined() || declared.is_current()) declared = marker_style_.color;
        color_ = declared.to_color().to_argb();
        find_gutter(origin);
        origin_ = origin;
        if (!find_text_line(v, e, true, line_)) line_.height = e.layout().height;
        stay_beside_floats();
    }

    // For its room alone.
    marker_painter(element& e, view& v)
        : view_(v),
          element_(e),
          graphics_(nullptr),
          style_(e.used_style()),
          marker_style_(style_of_marker(e)),
          is_rtl_(style_.direction == direction::rtl) {}

    // Of a bullet.
    int inside_room() {
        // With an em of 16 pixels and no marker size, the radius is 4 and the room 2 * 4 + 12 =
        // 20.
        const int em = pixels(view_, element_, marker_style_.font_size).get_px_y();
        return 2 * shape_radius() + em * 3 / 4;
    }

    // The order decides what wins: a written marker, then an image, then the type. While image()
    // gives null, the type is drawn instead; with an image, even the type none shows something.
    void paint() {
        if (written_marker(element_)) return paint_text();
        if (gool::image* image = style_.list_style_image.image()) return paint_image(*image);
        switch (list_marker_type(style_)) {
            case list_style_type::none: return;
            case list_style_type::disc:
            case list_style_type::circle:
            case list_style_type::square: return paint_shape();
            case list_style_type::tree_line: return paint_tree_lines();
            default: paint_text();
        }
    }

private:
    int shape_radius() const {
        const size_v& declared =
            marker_style_.list_marker_size.is_defined() ? marker_style_.list_marker_size : marker_style_.font_size;
        return pixels(view_, element_, declared).get_px_y() / 4;
    }

    bool is_inside() const { return style_.list_style_position == list_style_position::inside; }

    static constexpr int least_gutter = 10, gutter_beside_float = 14;

    // The room beside the item: the first of these insets that there is.
    void find_gutter(gool::point origin) {
        const int side = is_rtl_ ? 2 : 0;
        const element* above = element_.layout_parent();
        const layout_record& l = element_.layout();
        gool::rect anchor = border_box(element_);
        gutter_ = l.margins[side];
        if (!gutter_ && above) gutter_ = above->layout().margins[side];
        if (!gutter_ && above) gutter_ = all_padding(*above)[side];
        if (!gutter_) {
            // The item's own padding lies within its border box, so the edge moves to the content
            // area and the marker lands in the padding.
            gutter_ = all_padding(element_)[side];
            anchor = content_area(element_);
        }
        gutter_ = std::max(gutter_, least_gutter);
        if (is_inside()) anchor = content_area(element_);
        edge_ = origin.x + (is_rtl_ ? anchor.right : anchor.left);
    }

    // Where a float moves the line, the marker comes along, right before the text.
    void stay_beside_floats() {
        // The band is measured within the item, so taking off the item's own inset leaves how far
        // the line is pushed. A band that begins at 100 beside an inset of 20 moves the edge by
        // 80.
        const layout::float_space space(view_, element_);
        if (!space.has_floats()) return;
        const layout::float_space::band free = space.free_band(line_.top, line_.height);
        const gool::insets inner = element_.layout().inner_insets();
        const int by = is_rtl_ ? free.right + inner.right - element_.layout().width : free.left - inner.left;
        if (by) edge_ += by, gutter_ = gutter_beside_float;
    }

    // Something of a width stands in the middle of the gutter, or at the edge.
    float center(float width) const {
        // Returns the left end. With a gutter of 40 and a width of 10 it lies 25 pixels before the
        // edge, which leaves 15 free on both sides; from right to left it lies 15 behind the edge.
        if (is_inside()) return float(edge_) + (is_rtl_ ? -width : 0);
        return float(edge_) + (is_rtl_ ? float(gutter_) - width : -(float(gutter_) + width)) / 2;
    }

    void paint_image(gool::image& image) {
        const size_v width = size_v::of(image.get_size().width, length_unit::px),
                     height = size_v::of(image.get_size().height, length_unit::px);
        const gool::size size{pixels(view_, element_, width).get_px_x(), pixels(view_, element_, height).get_px_y()};
        const float x = center(float(size.width));
        const float y = float(origin_.y + line_.top + (line_.height - size.height) / 2);
        graphics_->draw_image(image, gool::rectf{x, y, x + float(size.width), y + float(size.height)});
    }

    // The result of center() serves as the middle of the shape; inside, the shape is shifted so
    // that its side touches the edge. The ascent cancels out of y, which leaves half the line's
    // height plus half a pixel.
    void paint_shape() {
        const int size = shape_radius();
        const float radius = float(size), x = center(radius) + (is_inside() ? (is_rtl_ ? 0 : radius) : 0);
        // Somewhat above the middle between the baseline and the height of small letters.
        const float y = float(origin_.y + line_.top + line_.ascent) + float(line_.height - 2 * line_.ascent) / 2 + 0.5f;
        gool::state_guard state(*graphics_);
        const int type = list_marker_type(style_);
        if (type == list_style_type::circle) {
            graphics_->set_stroke_width(1);
            graphics_->set_stroke_color(color_);
            // Half of the one pixel stroke lies outside its path, so the smaller radius makes the
            // circle as large as a disc.
            graphics_->ellipse(x, y, radius - 0.5f, radius - 0.5f, gool::paint_mode::stroke);
            return;
        }
        graphics_->set_fill_color(color_);
        if (type == list_style_type::disc) {
            graphics_->ellipse(x, y, radius, radius, gool::paint_mode::fill);
        } else {
            const float half = std::max(1.0f, radius / 1.5f);
            graphics_->rectangle({x - half, y - half, x + half, y + half}, gool::paint_mode::fill);
        }
    }

    // ---- Numbers

    // Kept while the number stays the same.
    element& numbered_text() {
        const int type = style_.list_style_type;
        const int n = number_of(element_);
        layout_record& l = element_.layout();
        if (!l.marker) l.marker = std::make_unique<list_marker>();
        list_marker& marker = *l.marker;
        // A new type, number or item style makes a new text element, which then needs a new
        // layout. The string of a text type belongs to the style, so a change of it is noticed
        // too. paint_text() reads has_gap from this record afterwards.
        if (!marker.text || marker.type != type || marker.number != n ||
            marker.item_style != element_.used_style_handle()) {
            const tool::ustring text = text_of(style_, n);
            marker.text = element::create_synthetic(tag::text);
            marker.text->set_owner(&element_);
            marker.text->append_child(new html::text(text.to_slice().trim_right()));
            marker.type = type;
            marker.item_style = element_.used_style_handle();
            marker.number = n;
            marker.has_gap = ends_with_space(text);
        }
        return *marker.text;
    }

    void paint_text() {
        element* written = written_marker(element_);
        element& block = written ? *written : numbered_text();
        // The greatest content width keeps the text from wrapping, and set_width() runs first
        // because set_height() takes its result.
        if (!block.has_layout() || !block.is_layout_valid()) {
            block.ensure_layout(view_);
            block.set_height(view_, block.set_width(view_, layout::get_max_content_width(view_, block)));
        }
        if (!block.layout().text) return;  // a sheet has a look of its own for all that layout makes
        text_line_box own;
        find_text_line(view_, block, true, own);
        const int width = block.layout().width;
        // Half of the letters' height lies between number and item.
        const bool has_gap =
            written ? ends_with_space(written->generated()->content->chars()) : element_.layout().marker->has_gap;
        const int gap = has_gap ? own.ascent / 2 : 0;
        // From left to right the text ends a gap before the edge: an edge of 40, a width of 20 and
        // an ascent of 12 give 40 - 20 - 6 = 14.
        const int x = is_rtl_ ? edge_ + gap : edge_ - width - gap;
        block.layout().text->forced_color = uint32_t(color_);
        // The two ascents put the marker's baseline on that of the item's first line, even where
        // their fonts differ in size.
        block.flow().draw_content(view_, block, *graphics_,
                                  {x, origin_.y + line_.top + line_.ascent - own.top - own.ascent});
    }

    // ---- Trees of options

    gool::point anchor_of(element& e, gool::point at) const {
        const gool::rect& image = e.layout().foreground_image_box;
        if (!image.is_empty())
            return {at.x + (is_rtl_ ? image.right : image.left), at.y + (image.top + image.bottom) / 2};
        text_line_box line;
        find_text_line(view_, e, true, line);
        const gool::rect box = border_box(e);
        return {at.x + (is_rtl_ ? box.right : box.left), at.y + line.top + line.height / 2};
    }

    // An item draws its own arm and its own stretch of the vertical line below the parent, so the
    // whole line is made up of the pieces of its items.
    void paint_tree_lines() {
        element* parent = element_.layout_parent();
        if (!parent) return;
        const int style = style_.list_marker_style.or_default(border_style::solid);
        const int thickness = std::max(
            1, style_.list_marker_size.is_defined() ? pixels(view_, element_, style_.list_marker_size).get_px_x() : 1);
        const gool::point parent_at = origin_ - gool::point{element_.layout().x, element_.layout().y};
        const gool::point own = anchor_of(element_, origin_);
        const gool::rect& parent_image = parent->layout().foreground_image_box;
        const int column = parent_image.is_empty() ? anchor_of(*parent, parent_at).x
                                                   : parent_at.x + (parent_image.left + parent_image.right) / 2;
        // Keeps the line centered on the anchor: a thickness of 3 puts 1 pixel above it and 1
        // below, and a thickness of 4 puts 1 above and 2 below.
        const int above = (thickness - 1) / 2;
        paint_stripe(*graphics_, color_,
                     {std::min(column, own.x), own.y - above, std::max(column, own.x), own.y - above + thickness},
                     false, style);

        // Hidden siblings change neither flag. In front, only a displayed option makes the item
        // not the first; behind, any displayed element makes it not the last.
        bool is_first = true, is_last = true, is_behind = false;
        for (const tool::handle<node>& n : parent->children()) {
            element* e = n->as_element();
            if (e == &element_) {
                is_behind = true;
            } else if (e && is_displayed(view_, *e)) {
                if (is_behind) is_last = false;
                if (!is_behind && e->tag == tag::option) is_first = false;
            }
        }
        const gool::rect box = border_box(element_).translated(origin_);
        // The first stretch starts right below the parent's image, if there is one, and the last
        // ends at the item's arm.
        const int top = is_first && !parent_image.is_empty() ? parent_at.y + parent_image.bottom : box.top;
        paint_stripe(*graphics_, color_,
                     {column - above, top, column - above + thickness, is_last ? own.y : box.bottom}, true, style);
    }

    view& view_;
    element& element_;
    // Null when only the room is asked for; paint() must not be called then.
    gool::graphics* const graphics_;
    const style &style_, &marker_style_;
    // Initialized from style_, so it has to stay declared after it.
    const bool is_rtl_;
    gool::argb color_;
    gool::point origin_;
    text_line_box line_;
    int gutter_ = 0, edge_ = 0;
};

}  // namespace

int get_inside_marker_room(view& v, element& e) {
    const bool is_inside = e.used_style().list_style_position == list_style_position::inside;
    return is_inside && is_drawn(e) ? marker_painter(e, v).inside_room() : 0;
}

tool::ustring read_list_marker(const element& e) {
    if (!is_drawn(e)) return {};
    if (const element* written = written_marker(e)) return written->get_text_content();
    const style& s = e.used_style();
    // The image's address decides here, not the loaded image as in paint(), so the answer does not
    // depend on loading.
    const bool is_picture =
        list_marker_type(s) == list_style_type::tree_line || !s.list_style_image.record().url.is_empty();
    if (is_picture) return {};
    return has_written_marker(s) ? tool::ustring(text_of(s, number_of(e)).to_slice().trim_right()) : u"\u2022";
}

void paint_list_marker(view& v, element& e, gool::graphics& g, gool::point origin) {
    if (is_drawn(e)) marker_painter(v, e, g, origin).paint();
}

}  // namespace html
