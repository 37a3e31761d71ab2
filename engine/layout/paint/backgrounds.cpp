/*
 * Paints the colour and images under an element's content, and a colour and one image over it.
 * paint_background first asks is_background_of_view whether the element fills the whole view; a
 * body that does is painted along with the root, and its own call does nothing. background_painter
 * handles one element: the filtered backdrop first, then the colour, then the images or the fade
 * between two sets of them. Its area_of gives the box, corners or path that these are kept to. The
 * graphics' ground is compared with the colour to save a fill, so it is cleared after painting.
 */
#include "layout/paint/backgrounds.h"

#include "dom/vocabulary.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "graphics/rounded_box.h"
#include "layout/paint/backdrop_filters.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/element_painting.h"
#include "layout/paint/table_areas.h"
#include "style/animation/animation.h"
#include "style/animation/background_fade.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/shadow.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <optional>

namespace html {

namespace {

bool is_visible(color_v c) { return !c.is_transparent(); }
// Lists of places or sizes may be longer than that of the images.
int count_images(const image_layers& layers) {
    // Only empty layers at the end are dropped: an image, a gap and an image count as 3.
    int count = layers.size();
    while (count && !layers[count - 1].image.is_set()) --count;
    return count;
}
bool has_image(const style& s) { return count_images(s.background_layers) > 0; }

const background_fade* find_fade(const element& e) {
    for (tool::handle<animation> a = e.animations(); a; a = a->next) {
        if (const background_fade* fade = a->fading_background()) return fade;
    }
    return nullptr;
}

// Nothing shows through such a background.
bool is_plain_and_opaque(const element& e) {
    const style& s = e.used_style();
    // A fade counts as see-through, since its images are painted with partial opacity.
    return s.background_layers.is_empty() && !find_fade(e) && s.background_color.to_color().alpha() == 255;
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
    // Read once, on the first call. A page whose style names this same colour counts as having
    // none of its own.
    static const color_v from_the_start = read_color_text("window");
    const style& s = page.used_style();
    return s.background_color != from_the_start || has_image(s);
}

}  // namespace

bool is_background_of_view(view& v, element& e) {
    if (e.is_view_root()) return !e.is_svg_root() && !is_shaped(v, e);
    element* page = e.tag == tag::body ? e.parent() : nullptr;
    // The call for the parent goes no deeper, as it is a view root. A second body, or one under a
    // root with a background of its own, is painted as an ordinary box.
    return page && page->is_view_root() && !has_own_background(*page) && find_body(*page) == &e &&
           is_background_of_view(v, *page);
}

namespace {

class background_painter {
public:
    background_painter(view& v, element& e, gool::graphics& g, gool::point origin, const gool::rect* view_area,
                       const std::function<void()>& paint_letters)
        : view_(v),
          element_(e),
          graphics_(g),
          origin_(origin),
          view_area_(view_area),
          paint_letters_(paint_letters),
          style_(e.used_style(v)),
          fade_(find_fade(e)) {}

    void paint() {
        const image_layers& layers = style_.background_layers;
        const bool has_backdrop = style_.backdrop_filter && !style_.backdrop_filter->items.is_empty();
        if (!is_visible(style_.background_color) && layers.is_empty() && !has_backdrop && !fade_) return;
        if (has_backdrop) {
            const area a = area_of(clip::border_box);
            paint_backdrop(view_, element_, graphics_, *a.outline());
        }
        // Layers without an image leave this at 0, and the colour then takes its clip from the
        // first layer.
        const int images = count_images(layers);
        // The colour ends where the last image does.
        const int color_clip = layers.is_empty() ? 0 : get_layer(layers, std::max(0, images - 1)).clip.or_default();
        const tool::slice<tool::value> modes = blend_modes();
        std::optional<gool::layer> group;
        // Gives the blending images the colour and the images before them to mix with, but not
        // what lies behind the element.
        if (!modes.is_empty() && images) group.emplace(graphics_, area_of(clip::border_box).box.to_rectf());
        if (is_visible(style_.background_color)) paint_color(color_clip);
        if (fade_) return paint_fade();
        for (int i = 0; i < images && !tool::patience::is_over_for_page(); ++i) {
            // Modes repeat when there are fewer of them than images: with two, image 2 takes the
            // first again. Code 0 needs no layer.
            int mode = 0;
            if (!modes.is_empty())
                parse_keyword(modes[size_t(i) % modes.size()].get_chars(), css_keywords::blend_mode, mode);
            if (!mode) {
                paint_image(layers, i);
                continue;
            }
            // The keyword's code is cast as it is, so the codes of blend_mode and composite must
            // agree.
            const gool::layer blended(graphics_, area_of(clip::border_box).box.to_rectf(), 255, nullptr,
                                      gool::composite(mode));
            paint_image(layers, i);
        }
    }

private:
    struct area {
        gool::rect box;
        gool::corner_radii radii;
        tool::handle<gool::path> shape;  // where it has one of its own

        tool::handle<gool::path> outline() const { return shape ? shape : rounded_path(box.to_rectf(), radii); }
    };
    // Under a border that nothing shines through, its edge is soft enough by itself.
    bool is_under_border(int clip_code) const {
        return clip_code == clip::border_box && !style_.border_shape && style_.has_rounded_corners() &&
               hides_edge(element_);
    }

    area area_of(int clip_code) const {
        area a{view_area_ ? *view_area_ : clip_area(element_, clip_code).translated(origin_), {}, nullptr};
        a.box.top += get_border_drop(view_, element_);
        if (view_area_) return a;
        if (is_under_border(clip_code)) {
            constexpr gool::insets edge{1, 1, 1, 1};
            // The corners are worked out from the full box, so this comes before it shrinks. A box
            // from 0 to 100 becomes 1 to 99, which keeps the colour from showing outside the
            // border's soft edge.
            a.radii = inner_radii(get_corners(view_, element_, a.box, clip_code), edge);
            a.box = a.box.deflated(edge);
            return a;
        }
        // The cells of a table come before a border shape, and corners are asked only when neither
        // gives a path.
        a.shape = area_of_cells(view_, element_, graphics_.clip_box, origin_);
        if (!a.shape && style_.border_shape) a.shape = box_shape(view_, element_, a.box);
        if (!a.shape) a.radii = get_corners(view_, element_, a.box, clip_code);
        return a;
    }

    tool::slice<tool::value> blend_modes() const {
        if (!style_.rare.is_set() || !style_.rare->background_blend_mode.is_array()) return {};
        return style_.rare->background_blend_mode.style_items();
    }

    void paint_color(int clip_code) {
        const gool::argb color = style_.background_color.to_color().to_argb();
        if (clip_code == clip::text)
            return within_letters([&](const gool::rect& box) { graphics_.fill_rect(color, box); });
        // The view shows this colour already. Inside an open layer it has to be painted all the
        // same, since the layer starts without it.
        if (view_area_ && color == graphics_.ground && !graphics_.layer_count()) return;
        const area a = area_of(clip_code);
        // With no inner box, the ring covers the whole rounded area.
        if (a.shape)
            graphics_.fill_path(color, *a.shape);
        else if (a.radii.is_zero())
            graphics_.fill_rect(color, a.box);
        else
            gool::fill_ring(graphics_, color, {a.box, a.radii}, {});
    }

    void paint_image(const image_layers& layers, int i) {
        const image_layer layer = get_layer(layers, i);
        auto paint = [&](const gool::rect& box) {
            paint_image_layer(view_, element_, graphics_, layer, i, image_place::background, box);
        };
        const int clip_code = layer.clip.or_default();
        clip_code == clip::text ? within_letters(paint) : within(area_of(clip_code), paint);
    }

    void paint_fade() {
        constexpr int opaque = 255;
        // A progress of 0.25 gives 63 for the new images and 192 for the old ones.
        const int share = int(opaque * std::clamp(fade_->progress, 0.0f, 1.0f));
        const gool::rectf box = area_of(clip::border_box).box.to_rectf();
        auto paint_all = [&](const image_layers& layers) {
            for (int i = 0; i < count_images(layers); ++i) paint_image(layers, i);
        };
        // The layer ends with this statement, so the old images are down before the new ones are
        // blended over them.
        if (gool::layer old_one(graphics_, box, opaque - share); share < opaque) paint_all(fade_->from);
        if (gool::layer new_one(graphics_, box, share); share) paint_all(fade_->to);
    }

    template <class Paint>
    void within(const area& a, Paint&& paint) {
        gool::state_guard state(graphics_);
        if (a.shape || !a.radii.is_zero())
            graphics_.clip_path(*a.outline());
        else
            graphics_.clip_rect(a.box.to_rectf());
        // The callback gets the plain box, to place images in; the clip alone follows the corners
        // or the path.
        paint(a.box);
    }

    // What is painted shows only where the letters are.
    template <class Paint>
    void within_letters(Paint&& paint) {
        const area a = area_of(clip::border_box);
        const gool::layer group(graphics_, a.box.to_rectf());
        within(a, paint);
        // Keeps what the group holds only where the letters are drawn. Locals end in reverse
        // order, so this layer is merged into the group before the group goes to the page;
        // swapping the two would break that.
        const gool::layer letters(graphics_, a.box.to_rectf(), 255, nullptr, gool::composite::destination_in);
        tool::auto_state only_letters(graphics_.draws_only_letters, true);
        if (paint_letters_)
            paint_letters_();
        else
            paint_content(view_, element_, graphics_, origin_);
    }

    view& view_;
    element& element_;
    gool::graphics& graphics_;
    const gool::point origin_;
    const gool::rect* const view_area_;
    // Held by reference, and the view area by pointer: both must outlive the painter, which here
    // lives for a single paint call.
    const std::function<void()>& paint_letters_;
    const style& style_;
    const background_fade* const fade_;
};

}  // namespace

void paint_background(view& v, element& e, gool::graphics& g, gool::point origin,
                      const std::function<void()>& paint_letters) {
    if (!is_background_of_view(v, e)) return background_painter(v, e, g, origin, nullptr, paint_letters).paint();
    if (!e.is_view_root()) return;  // it was painted with the root element
    const gool::rect all = get_view_area(v, e).translated(origin);
    element* body = find_body(e);
    if (body && !(body->has_box() && is_background_of_view(v, *body))) body = nullptr;
    // An opaque body hides the root's background, so that is skipped, and ground stays valid for
    // the body's colour. Otherwise the root may have changed what the view shows, and the body
    // must not skip its fill.
    if (!body || !is_plain_and_opaque(*body)) {
        background_painter(v, e, g, origin, &all, paint_letters).paint();
        g.ground = gool::argb::none;
    }
    if (body) background_painter(v, *body, g, origin, &all, paint_letters).paint();
    g.ground = gool::argb::none;
}

void paint_foreground(view& v, element& e, gool::graphics& g, gool::point origin) {
    const style& s = e.used_style();
    if (is_visible(s.foreground_color) || !s.foreground_layers.is_empty()) {
        // Of several layers, the first alone is painted, and its clip also bounds the colour.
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
