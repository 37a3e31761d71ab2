#include "layout/paint/backgrounds.h"

#include "graphics/drawing_interface.h"
#include "layout/paint/backdrop_filters.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "style/animation/animation.h"
#include "style/animation/background_fade.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

bool is_visible(color_v c) { return !c.is_transparent(); }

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

}  // namespace

void paint_background(view& v, element& e, gool::graphics& g, gool::point origin) {
    const style& s = e.used_style();
    const bool has_backdrop = s.backdrop_filter && !s.backdrop_filter->items.is_empty();
    const background_fade* fade = find_fade(e);
    if (is_visible(s.background_color) || !s.background_layers.is_empty() || has_backdrop || fade) {
        const int clip_code = s.background_layers.is_empty() ? 0 : s.background_layers[0].clip.or_default();
        gool::rect box = clip_area(e, clip_code).translated(origin);
        box.top += get_border_drop(v, e);
        tool::handle<gool::path> shape = box_shape(v, e, box);
        if (has_backdrop) paint_backdrop(v, e, g, shape ? *shape : *rounded_path(box.to_rectf(), {}));

        const bool has_images = fade || (!s.background_layers.is_empty() && s.background_layers[0].image.is_set());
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
            paint_layers(v, e, g, box, fade);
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
