/*
 * Wraps a string in a synthetic element, so that the layout and painting of ordinary elements do
 * the work. Setters only change the element and mark the layout as out of date; whatever measures
 * or draws goes through lay_out() first, which does the work once and hands back the view. What
 * needs lines or characters goes on through shaped(). Without a view these return null, and the
 * callers answer with zeros or nothing.
 */
#include "layout/text/text_layout.h"

#include "dom/element_extras.h"
#include "graphics/drawing_interface.h"
#include "layout/out_of_flow_list.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "style/declared_properties.h"
#include "view/view.h"

namespace gool {

using namespace html::layout;

text_layout::text_layout(tool::wchars text, html::element* parent, tool::wchars class_name)
    : element_(html::element::create_synthetic(html::tag::text)) {
    if (parent) set_parent(*parent);
    if (!class_name.is_empty()) set_class(class_name);
    set_text(text);
}

void text_layout::changed() {
    laid_out_ = false;
    element_->reset_style();
    element_->drop_layout();
}

void text_layout::set_text(tool::wchars text) {
    element_->clear();
    element_->append_child(new html::text(text));
    changed();
}

void text_layout::set_parent(html::element& parent) {
    parent_ = &parent;
    element_->set_owner(&parent);
    changed();
}

void text_layout::set_class(tool::wchars name) {
    element_->set_attribute(html::attr::class_, name);
    changed();
}

tool::ustring text_layout::get_class() const { return element_->get_attribute(html::attr::class_); }

void text_layout::set_style(tool::wchars declarations) {
    element_->set_attribute(html::attr::style, declarations);
    changed();
}

tool::ustring text_layout::get_style() {
    element_->adopt_style_attribute();
    const html::style_prop_map* own = element_->runtime_style();
    return own ? own->to_css_text() : tool::ustring();
}

void text_layout::set_font(tool::wchars font) { set_style(tool::ustring(u"font:") + font); }

tool::ustring text_layout::get_font() {
    element_->adopt_style_attribute();
    if (const html::style_prop_map* own = element_->runtime_style()) {
        for (const html::declaration& d : own->declarations) {
            if (d.property == int(html::css_property_id::font)) return own->text_of(d);
        }
    }
    return {};
}

// Unlike the other setters it calls changed() first, so that the style is reset before the new one
// is fixed and not after it.
void text_layout::use_style(tool::handle<const html::style> s) {
    changed();
    element_->fix_style(std::move(s));
}

// Style and content stay as they are, so unlike changed() this drops neither: lay_out() only has
// to work out the sizes again.
void text_layout::set_width(int width) { width_ = width, laid_out_ = false; }
void text_layout::set_height(int height) { height_ = height, laid_out_ = false; }

html::view* text_layout::lay_out() {
    html::view* v = element_->view();
    // Without a view the flag is left alone, so that a later call tries again once there is one.
    // Otherwise it is set before the work starts, and the next calls return at once until a setter
    // clears it.
    if (!v || std::exchange(laid_out_, true)) return v;
    html::element& e = *element_;
    e.ensure_layout(*v);
    compute_horizontal_insets(*v, e, {});
    compute_vertical_insets(*v, e, {});
    // The width set by the caller comes first, then the one the style asks for, then that of the
    // content. All three go through the limits of the style below.
    int width = is_set(width_) ? width_ : get_preferred_width(*v, e, 0);
    if (!is_set(width)) width = get_max_content_width(*v, e);
    e.set_width(*v, clamp_to_limits(*v, e, axis::horizontal, width, 0));
    // The height of the content is read only after the width has been set, because the width
    // decides where lines wrap. A height set by the caller is taken as it is, without limits.
    e.set_height(*v, is_set(height_) ? height_ : or_zero(e.layout().min_content_height));
    // Whoever keeps it draws it, and not the element that it has its style from.
    if (const tool::handle<html::element> container = e.extras().positioned_container.lock()) {
        if (container->layout().out_of_flow) container->layout().out_of_flow->remove(e);
        e.extras().positioned_container.reset();
    }
    return v;
}

size text_layout::get_size() {
    if (!lay_out()) return {};
    return {element_->layout().width, element_->layout().height};
}

int text_layout::min_width() {
    html::view* v = lay_out();
    return v ? get_min_content_width(*v, *element_) : 0;
}

int text_layout::max_width() {
    html::view* v = lay_out();
    return v ? get_max_content_width(*v, *element_) : 0;
}

float text_layout::natural_width() {
    const html::text_flow* flow = shaped();
    return flow && flow->paragraph ? flow->paragraph->max_content_width() : 0;
}

int text_layout::min_height() { return lay_out() ? or_zero(element_->layout().min_content_height) : 0; }

rect text_layout::get_padding_box() {
    html::view* v = lay_out();
    return v ? element_->get_padding_box(*v) : rect();
}

rect text_layout::get_border_box() {
    html::view* v = lay_out();
    return v ? element_->get_border_box(*v) : rect();
}

html::text_flow* text_layout::shaped() {
    html::view* v = lay_out();
    return v ? html::ensure_text(*v, *element_) : nullptr;
}

tool::ustring text_layout::get_characters(const line& l) {
    // The positions are applied to the text as it is now, so a line from get_lines() is of no use
    // after the text has changed.
    const html::text_flow* flow = shaped();
    return flow ? flow->characters.to_slice().sub(l.start, l.length) : tool::wchars();
}

tool::array<text_layout::line> text_layout::get_lines() {
    tool::array<line> lines;
    const html::text_flow* flow = shaped();
    if (!flow || !flow->paragraph) return lines;
    // Fractions are cut off, not rounded: a baseline of 18.5 with an ascent of 14.75 and a descent
    // of 4 gives top 3, height 18 and ascent 14. The length ends before the line's break.
    for (const html::placed_line& l : flow->paragraph->lines())
        lines.push({int(l.baseline - l.ascent), int(l.ascent + l.descent), int(l.ascent), l.start, l.end - l.start});
    return lines;
}

void text_layout::draw(graphics& g, pointf at, argb color) {
    html::view* v = lay_out();
    html::text_flow* flow = shaped();
    if (!flow) return;
    // Set at each drawing, even to none, so that the colour of the last one doesn't stay.
    flow->forced_color = uint32_t(color);
    // Elements are drawn at whole pixels, so the fraction goes into the translation: 10.75 becomes
    // 10 and 0.75. Rounding down keeps it from being negative left of zero, too: -0.25 becomes -1
    // and 0.75.
    const point whole = {int(std::floor(at.x)), int(std::floor(at.y))};
    state_guard state(g);
    g.translate(at.x - float(whole.x), at.y - float(whole.y));
    element_->draw(*v, g, whole);
}

void graphics::draw_text(text_layout& text, float x, float y, argb color) { text.draw(*this, {x, y}, color); }

}  // namespace gool
