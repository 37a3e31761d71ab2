#include "layout/paint/backgrounds.h"

#include "graphics/drawing_interface.h"
#include "layout/paint/backdrop_filters.h"
#include "layout/paint/box_shape.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

bool is_visible(color_v c) { return !c.is_transparent(); }

void paint_layers(view& v, element& e, gool::graphics& g, const gool::rect& box) {
    const style& s = e.used_style();
    if (is_visible(s.background_color)) g.fill_rect(s.background_color.to_color().to_argb(), box);
    for (int i = 0; i < s.background_layers.size(); ++i)
        paint_image_layer(v, e, g, s.background_layers[i], i, image_place::background, box);
}

}  // namespace

void paint_background(view& v, element& e, gool::graphics& g, gool::point origin) {
    const style& s = e.used_style();
    const bool has_backdrop = s.backdrop_filter && !s.backdrop_filter->items.is_empty();
    if (is_visible(s.background_color) || !s.background_layers.is_empty() || has_backdrop) {
        const int clip_code = s.background_layers.is_empty() ? 0 : s.background_layers[0].clip.or_default();
        const gool::rect box = clip_area(e, clip_code).translated(origin);
        tool::handle<gool::path> shape = box_shape(v, e, box);
        if (has_backdrop) paint_backdrop(v, e, g, shape ? *shape : *rounded_path(box.to_rectf(), {}));

        const bool has_images = !s.background_layers.is_empty() && s.background_layers[0].image.is_set();
        if (!has_images) {
            // Layers behind a first one without an image aren't painted.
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
            paint_layers(v, e, g, box);
        }
    }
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
