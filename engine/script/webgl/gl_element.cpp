/*
 * Keeps the size of an element's GL picture in step with its attributes, its layout box or a
 * script, and paints the picture into the content box. Each route ends in set_size, which stores
 * the size and reports it through picture_resized. While follows_box_ is set, a valid layout
 * overrides the stored size whenever the picture's size is asked for.
 */
#include "script/webgl/gl_element.h"

#include "graphics/drawing_interface.h"
#include "layout/paint/box_shape.h"
#include "script/graphics/canvas_element.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace qjs {

using html::element, html::view;

static constexpr gool::size usual_size{300, 150};

bool gl_element::query_interface(std::string_view name, void** out) {
    if (name != script_answers::interface_name) return ctl::query_interface(name, out);
    if (out) *out = static_cast<script_answers*>(this);
    return true;
}

// ---- Its size

void gl_element::read_size(element& e) {
    if (!may_follow_box_) {
        const gool::sizef size = canvas_size(e);
        return set_size({int(size.width), int(size.height)});
    }
    int width = usual_size.width, height = usual_size.height;
    e.get_attribute_or_style_int(html::attr::width, width);
    // The height alone decides: without one the picture follows the box, even if a width is given.
    follows_box_ = !e.get_attribute_or_style_int(html::attr::height, height);
    set_size({width, height});
}
bool gl_element::attached(view&, element& e) {
    read_size(e);
    return true;
}
void gl_element::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute != html::attr::width && attribute != html::attr::height) return;
    read_size(e);
    e.drop_intrinsic_sizes();
    v.request_relayout(e);
}

void gl_element::set_size(gool::size s) {
    // One bad side discards both, so 0 by 400 becomes 300 by 150.
    size_ = s.width < 1 || s.height < 1 ? usual_size : s;
    picture_resized(size_);
}
gool::size gl_element::picture_size(const element& e) {
    // Before layout is valid the box has no usable size, so the last one stands.
    if (follows_box_ && e.is_layout_valid()) set_size({e.layout().width, e.layout().height});
    return size_;
}
void gl_element::on_size(view&, element& e) { picture_size(e); }

bool gl_element::get_drawing_size(view&, element& e, gool::sizef& s) {
    const gool::size whole = picture_size(e);
    s = {float(whole.width), float(whole.height)};
    return true;
}
bool gl_element::set_drawing_size(view& v, element& e, gool::sizef s) {
    // Keeps the conversion to int within range. Negative numbers and NaN fail n > 0 and become 0,
    // which set_size then replaces.
    constexpr float most = 1 << 24;
    auto whole = [&](float n) { return n > 0 ? int(std::min(n, most)) : 0; };
    const gool::size size{whole(s.width), whole(s.height)};
    if (e.tag == html::tag::canvas) set_canvas_size(v, e, {float(size.width), float(size.height)});
    follows_box_ = false;
    set_size(size);
    e.drop_intrinsic_sizes();
    v.request_relayout(e);
    return true;
}

// A picture that follows the box says nothing of the box.
bool gl_element::intrinsic_width(view& v, element&, int& width) {
    width = v.dips_to_pixels(float(follows_box_ ? usual_size.width : size_.width), 0).x;
    return true;
}
bool gl_element::intrinsic_height(view& v, element&, int& height) {
    height = v.dips_to_pixels(0, float(follows_box_ ? usual_size.height : size_.height)).y;
    return true;
}

bool gl_element::draw_content(view&, element& e, gool::graphics& g, gool::point origin) {
    const gool::rect box = html::clip_area(e, html::clip::content_box).translated(origin);
    if (!box.is_empty()) draw_picture(g, box.to_rectf());
    return false;
}

}  // namespace qjs
