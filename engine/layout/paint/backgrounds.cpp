#include "layout/paint/backgrounds.h"

#include "dom/vocabulary.h"
#include "graphics/drawing_interface.h"
#include "layout/paint/backdrop_filters.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "style/animation/animation.h"
#include "style/animation/background_fade.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/shadow.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

bool is_visible(color_v c) { return !c.is_transparent(); }
// Layers behind a first one without an image aren't painted.
bool has_image(const style& s) { return !s.background_layers.is_empty() && s.background_layers[0].image.is_set(); }

const background_fade* find_fade(const element& e) {
    for (tool::handle<animation> a = e.animations(); a; a = a->next) {
        if (const background_fade* fade = a->fading_background()) return fade;
    }
    return nullptr;
}

void paint_images(view& v, element& e, gool::graphics& g, const image_layers& layers, const gool::rect& box) {
    for (int i = 0; i < layers.size(); ++i) paint_image_layer(v, e, g, layers[i], i, image_place::background, box);
}

void paint_layers(view& v, element& e, gool::graphics& g, const gool::rect& box, const background_fade* fade) {
    const style& s = e.used_style();
    if (is_visible(s.background_color)) g.fill_rect(s.background_color.to_color().to_argb(), box);
    if (!fade) return paint_images(v, e, g, s.background_layers, box);
    constexpr int opaque = 255;
    const int share = int(opaque * std::clamp(fade->progress, 0.0f, 1.0f));
    if (gool::layer old_one(g, box.to_rectf(), opaque - share); share < opaque) paint_images(v, e, g, fade->from, box);
    if (gool::layer new_one(g, box.to_rectf(), share); share) paint_images(v, e, g, fade->to, box);
}

// A page that is rounded or throws a shadow is a window of that shape.
bool is_shaped(view& v, element& page) {
    const shadow_def* shadow = page.used_style(v).box_shadow.get();
    return (shadow && !shadow->is_none()) || box_shape(v, page, border_box(page));
}

element* find_body(const element& page) {
    for (const tool::handle<node>& child : page.children()) {
        if (element* e = child->as_element(); e && e->tag == tag::body) return e;
    }
    return nullptr;
}

// What the root element has from the start gives way to the background of the body.
bool has_own_background(const element& page) {
    static const color_v from_the_start = read_color_text("window");
    const style& s = page.used_style();
    return s.background_color != from_the_start || has_image(s);
}

}  // namespace

bool is_background_of_view(view& v, element& e) {
    if (e.is_view_root()) return !e.is_svg_root() && !is_shaped(v, e);
    element* page = e.tag == tag::body ? e.parent() : nullptr;
    return page && page->is_view_root() && !has_own_background(*page) && find_body(*page) == &e &&
           is_background_of_view(v, *page);
}

namespace {

// Inside the border, the corners are as much tighter.
tool::handle<gool::path> background_shape(view& v, element& e, const gool::rect& box, int clip_code) {
    gool::corner_radii radii;
    const gool::rect border = border_box(e);
    const bool is_inner = clip_code == clip::padding_box || clip_code == clip::content_box;
    if (!is_inner || !e.used_style().get_used_corner_radii(v, e, radii, border.size())) return box_shape(v, e, box);
    const gool::insets inset = clip_code == clip::padding_box ? all_borders(e) : all_borders(e) + all_padding(e);
    return rounded_path(box.to_rectf(), inner_radii(radii, inset));
}

void paint_background(view& v, element& e, gool::graphics& g, gool::point origin, const gool::rect* view_area) {
    const style& s = e.used_style(v);
    const bool has_backdrop = s.backdrop_filter && !s.backdrop_filter->items.is_empty();
    const background_fade* fade = find_fade(e);
    if (is_visible(s.background_color) || !s.background_layers.is_empty() || has_backdrop || fade) {
        const int clip_code = s.background_layers.is_empty() ? 0 : s.background_layers[0].clip.or_default();
        gool::rect box = view_area ? *view_area : clip_area(e, clip_code).translated(origin);
        box.top += get_border_drop(v, e);
        tool::handle<gool::path> shape = view_area ? nullptr : background_shape(v, e, box, clip_code);
        if (has_backdrop) paint_backdrop(v, e, g, shape ? *shape : *rounded_path(box.to_rectf(), {}));

        if (!fade && !has_image(s)) {
            if (!is_visible(s.background_color)) return;
            const gool::argb color = s.background_color.to_color().to_argb();
            if (shape)
                g.fill_path(color, *shape);
            else
                g.fill_rect(color, box);
        } else {
            gool::state_guard state(g);
            if (shape)
                g.clip_path(*shape);
            else
                g.clip_rect(box.to_rectf());
            paint_layers(v, e, g, box, fade);
        }
    }
}

}  // namespace

void paint_background(view& v, element& e, gool::graphics& g, gool::point origin) {
    if (!is_background_of_view(v, e)) return paint_background(v, e, g, origin, nullptr);
    if (!e.is_view_root()) return;  // it was painted with the root element
    const gool::rect all = get_view_area(v, e).translated(origin);
    paint_background(v, e, g, origin, &all);
    element* body = find_body(e);
    if (body && body->has_box() && is_background_of_view(v, *body)) paint_background(v, *body, g, origin, &all);
}

void paint_foreground(view& v, element& e, gool::graphics& g, gool::point origin) {
    const style& s = e.used_style();
    if (is_visible(s.foreground_color) || !s.foreground_layers.is_empty()) {
        const image_layer* layer = s.foreground_layers.is_empty() ? nullptr : &s.foreground_layers[0];
        const gool::rect box = clip_area(e, layer ? layer->clip.or_default() : 0).translated(origin);
        gool::state_guard state(g);
        if (layer && layer->clip.is_set()) {
            if (tool::handle<gool::path> shape = box_shape(v, e, box))
                g.clip_path(*shape);
            else
                g.clip_rect(box.to_rectf());
        }
        if (is_visible(s.foreground_color)) g.fill_rect(s.foreground_color.to_color().to_argb(), box);
        if (layer) paint_image_layer(v, e, g, *layer, 0, image_place::foreground, box);
    }
}

}  // namespace html
