/*
 * Paints one element and, through its flow, what is in it. element::draw decides whether anything
 * shows, sets up transform, clip and layer, and leaves the rest to element_painter, where
 * behaviors and scripts may replace single steps. Two flags per thread go along: one says that
 * backgrounds are painted already and is used up by whoever takes it, the other that the
 * surroundings are hidden. paint_backgrounds_ahead runs before the step that draws contents, and
 * both must judge blocks and tables alike, or backgrounds would be missing or painted twice.
 */
#include "layout/paint/element_painting.h"

#include "dom/event_demand.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "graphics/filter_graph_builder.h"
#include "layout/floats.h"
#include "layout/flows/table_structure.h"
#include "layout/hit_testing.h"
#include "layout/layout_flow.h"
#include "layout/paint/backgrounds.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shadows.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/clip_shape.h"
#include "layout/paint/element_filters.h"
#include "layout/paint/list_markers.h"
#include "layout/paint/masks.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/painted_boxes.h"
#include "layout/paint/pending_outlines.h"
#include "layout/paint/transform_painting.h"
#include "layout/paint/whole_areas.h"
#include "layout/positioned_elements.h"
#include "layout/text/text_inks.h"
#include "platform/application.h"
#include "style/animation/animation.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/events/behavior.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

namespace {

// Whether an animation draws in place of the element.
bool is_animated(bool (animation::*draw)(view&, gool::graphics&, element&, gool::point), view& v, element& e,
                 gool::graphics& g, gool::point at) {
    // The animations are asked in the order of their list, and the first that draws ends the
    // search.
    for (tool::handle<animation> a = e.animations(); a; a = a->next) {
        if ((a.get()->*draw)(v, g, e, at)) return true;
    }
    return false;
}

// How the style wants pictures to be scaled.
class image_rendering_scope {
public:
    image_rendering_scope(gool::graphics& g, const style& s) : graphics_(g), before_(g.image_rendering()) {
        if (s.image_rendering.is_set()) g.set_image_rendering(s.image_rendering);
    }
    ~image_rendering_scope() { graphics_.set_image_rendering(before_); }

private:
    gool::graphics& graphics_;
    const int before_;
};

// Paints the parts of one element at a fixed place. It holds its style by reference, so callers
// must keep the style alive as long as the painter.
class element_painter {
public:
    element_painter(view& v, element& e, gool::graphics& g, gool::point origin)
        : view_(v), element_(e), graphics_(g), origin_(origin), style_(e.used_style()) {}

    // The background, the content and the foreground.
    void paint_layers(bool has_background = false) {
        // Backgrounds, borders, scrollbars and markers are left out when just letters are wanted.
        if (graphics_.draws_only_letters) return paint_content(graphics_, origin_);
        const image_rendering_scope rendering(graphics_, style_);
        if (!has_background) paint_back();
        // Hands the flag on to the flow, and only after paint_back, when the content comes next.
        // The condition is the one by which paint_backgrounds_ahead went into the children.
        set_backgrounds_painted(has_background && has_plain_content());
        if (style_.layer == layer::force)
            paint_cached_content();
        else
            paint_content(graphics_, origin_);
        // Content that a behavior, a script or an animation has drawn may not have taken the flag,
        // which must not reach the next element.
        set_backgrounds_painted(false);
        paint_scrollbars(view_, element_, graphics_, origin_);
        // paint_back has left these borders out, so that they cover the edge of the clipped
        // content.
        if (has_border_above()) paint_borders(view_, element_, graphics_, origin_);
        if (!offer(&ctl::draw_foreground) && !offer_to_script(paints_foreground, painted_layer::foreground))
            paint_foreground(view_, element_, graphics_, origin_);
        if (style_.display == display::list_item) paint_list_marker(view_, element_, graphics_, origin_);
        offer(&ctl::draw_outline);
    }

    // A behavior or else a script that draws the background also replaces the shadows and the
    // borders painted here. Inner shadows come after the background, which would cover them.
    void paint_back() {
        if (offer(&ctl::draw_background) || offer_to_script(paints_background, painted_layer::background)) return;
        paint_box_shadows(view_, element_, graphics_, origin_, shadow_side::outside);
        paint_background(view_, element_, graphics_, origin_);
        paint_box_shadows(view_, element_, graphics_, origin_, shadow_side::inside);
        if (!has_border_above()) paint_borders(view_, element_, graphics_, origin_);
    }

    // Nothing but blocks in the flow.
    bool has_plain_content() const {
        // Both steps of painting ask this. Borders above the content or behaviors need the element
        // drawn in one go, so its children's backgrounds don't go ahead.
        return element_.flow().code() == flow_code::block && !has_border_above() && !element_.behaviors();
    }

    // Round corners cut their box's content, which is seen behind them.
    bool has_border_above() const {
        return style_.clips_overflow() && (style_.has_rounded_corners() || style_.border_shape);
    }

    // Graphics and origin are parameters because the cache is recorded elsewhere than on the
    // target. An animation comes first, then a behavior, and neither is clipped here.
    void paint_content(gool::graphics& g, gool::point origin) {
        if (is_animated(&animation::paint_content, view_, element_, g, origin) || offer(&ctl::draw_content, g, origin))
            return;
        if (!style_.clips_overflow()) return draw_content(g, origin);
        gool::state_guard state(g);
        const gool::rect box = border_box(element_).translated(origin);
        // Round corners cut at the inner edge of the border unless the edge is hidden; otherwise
        // the shape of the whole box counts. Without a shape a rectangle cuts, with room for
        // hanging letters except at the root.
        const bool ends_at_border = style_.has_rounded_corners() && !hides_edge(element_);
        if (const tool::handle<gool::path> shape =
                ends_at_border ? inner_shape(view_, element_, box.deflated(all_borders(element_)), clip::padding_box)
                               : box_shape(view_, element_, box))
            g.clip_path(*shape);
        else
            g.clip_rect((element_.is_view_root() ? get_view_area(view_, element_).translated(origin)
                                                 : with_hanging_letters(view_, element_, box))
                            .to_rectf());
        draw_content(g, origin);
    }

private:
    void draw_content(gool::graphics& g, gool::point origin) {
        if (!offer_to_script(paints_content, painted_layer::content, g, origin))
            element_.flow().draw_content(view_, element_, g, origin);
    }

    using hook = bool (ctl::*)(view&, element&, gool::graphics&, gool::point);
    bool offer(hook draw) { return offer(draw, graphics_, origin_); }
    bool offer(hook draw, gool::graphics& g, gool::point origin) {
        // A behavior is asked only if it has subscribed to drawing.
        return any_behavior(element_.behaviors(), [&](ctl& c) {
            return c.subscription & ctl::draw && (c.*draw)(view_, element_, g, origin);
        });
    }

    // Scripts paint what no behavior has.
    bool offer_to_script(element::flag wanted, painted_layer layer, gool::graphics& g, gool::point origin) {
        return element_.has_flag(wanted) && painted_boxes::ask_script(element_, layer, g, origin);
    }
    bool offer_to_script(element::flag wanted, painted_layer layer) {
        return offer_to_script(wanted, layer, graphics_, origin_);
    }

    // Pixels are drawn much faster than commands, but only right as they are, and not for a page of many screens.
    bool can_keep_pixels(gool::size size) const {
        const gool::affine_t m = graphics_.transform();
        // Any scaling, turning or shift by part of a pixel, such as 10.5, would blur a bitmap, so
        // commands are kept then.
        const bool only_moves =
            m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1 && m.tx == std::floor(m.tx) && m.ty == std::floor(m.ty);
        constexpr int64_t most_screens = 4;
        const gool::size screen = view_.client_size();
        // Counted in 64 bits, as the products may not fit an int. A screen of 1000 by 800 allows
        // 3,200,000 pixels, so a layer of 1000 by 3200 is just within it.
        return only_moves && int64_t(size.width) * size.height <= most_screens * int64_t(screen.width) * screen.height;
    }

    // Draws the content from a picture kept in the layout, and records it first if needed.
    // Background, borders and foreground aren't part of it.
    void paint_cached_content() {
        // Turned edges are soft, and need room for that.
        const gool::rect box = get_paint_box(view_, element_).inflated(gool::insets{1, 1, 1, 1});
        const bool keeps_pixels = can_keep_pixels(box.size());
        tool::handle<gool::image> cache = element_.layout().layer_cache;
        // Recorded anew when it was dropped, when the size has changed, or when pixels and
        // commands have to change places.
        if (!cache || cache->get_size() != box.size() || cache->is_bitmap() != keeps_pixels) {
            html::application& application = application::instance();
            if (keeps_pixels)
                cache = new gool::bitmap(box.size(), true);
            else
                cache = application.create_drawing_image(box.size());
            tool::handle<gool::graphics> g;
            if (cache) g = application.create_graphics_for_image(*cache, gool::color(0, 0, 0, 0));
            // Without a picture to record into, the content is painted straight to the target.
            if (!g) return paint_content(graphics_, origin_);
            g->clip_box = gool::rect::at({}, box.size());
            // Moves the corner of the paint box to the picture's zero point: with a box that
            // starts at -5, the element stands at 5.
            paint_content(*g, {-box.left, -box.top});
            g->flush();
            element_.layout().layer_cache = cache;  // lines that are made as they are painted have dropped it
        }
        const gool::point at = origin_ + box.origin();
        graphics_.draw_image(*cache, gool::pointf{float(at.x), float(at.y)});
    }

    view& view_;
    element& element_;
    gool::graphics& graphics_;
    const gool::point origin_;
    const style& style_;
};

}  // namespace

// Some fonts reach out of their lines, as Arabic ones do with the dots below letters. Only what is too wide is cut off
// where a text is as high as its lines.
gool::rect with_hanging_letters(view& v, element& e, gool::rect box) {
    const style& s = e.used_style();
    // A fixed or limited height, or vertical scrolling, keeps the exact cut.
    if (!e.is_text_block() || !s.height.is_undefined_or_auto() || s.max_height.is_defined() || s.is_scrollable_y())
        return box;
    // A third of the font size, above and below: 8 pixels for a font of 24.
    const int overhang = pixels(v, e, s.font_size).get_px_y() / 3;
    return box.inflated(gool::insets{0, overhang, 0, overhang});
}

namespace {

// Says to the next taker that its backgrounds are painted already. Taking it turns it off, so it
// has to be set right before the call it is meant for.
thread_local bool backgrounds_painted = false;
// Hidden elements hide what is in them, up to those that say they are visible.
thread_local bool in_hidden = false;

// Tells which blocks have their background painted ahead. Both steps ask it, and in_hidden must be
// the same each time, or they would disagree about what is done.
bool is_plain_block(view& v, element& e) {
    const style& s = e.used_style(v);
    return (s.display == display::block || s.display == display::list_item) && e.has_box() && !e.animations() &&
           (s.visibility.is_set() ? s.visibility == visibility::visible : !in_hidden) && s.layer != layer::force &&
           !layout::is_one_picture(s) && !layout::is_stacked(v, e);
}

// What flows over a table lies above its backgrounds and lines, and so above all of it.
bool is_table_in_flow(view& v, element& e) {
    return e.used_style(v).display == display::table && e.has_box() && !layout::is_stacked(v, e);
}

}  // namespace

// Draws an element out of turn, away from its layout parents, and so makes up for what they would
// have passed down: their visibility and their clip shapes.
void draw_apart(view& v, const element& container, element& box, gool::graphics& g, gool::point at) {
    bool is_hidden = in_hidden;
    // The nearest parent below the container that sets a visibility decides; if none does, the
    // container's state holds.
    for (const element* e = box.layout_parent(); e && e != &container; e = e->layout_parent()) {
        const auto visibility = e->used_style().visibility;
        if (!visibility.is_set()) continue;
        is_hidden = visibility == visibility::hidden;
        break;
    }
    const hidden_scope hiding(is_hidden);
    gool::state_guard state(g);
    // What cuts the elements between them cuts this one, too.
    for (element* e = box.layout_parent(); e && e != &container; e = e->layout_parent()) {
        const style& s = e->used_style();
        if (!s.rare.is_set() || !(s.rare->clip_path.is_defined() || s.rare->clip_path_box.is_set())) continue;
        // Taking the box's place from at gives the container's zero point, to which this parent's
        // offset is added. With at (130, 90), a place of (30, 40) and an offset of (10, 20), the
        // parent stands at (110, 70).
        const gool::point origin = at - layout::get_place(v, box).at + layout::get_offset_from(v, *e, container);
        if (const tool::handle<gool::path> shape = get_clip_shape(v, *e, origin)) g.clip_path(*shape);
    }
    box.draw(v, g, at);
}

bool is_in_hidden() { return in_hidden; }
// Keeps the former value, so scopes can be nested as the elements are.
hidden_scope::hidden_scope(bool is_hidden) : before_(std::exchange(in_hidden, is_hidden)) {}
hidden_scope::~hidden_scope() { in_hidden = before_; }

void set_backgrounds_painted(bool on) { backgrounds_painted = on; }
bool take_backgrounds_painted() { return std::exchange(backgrounds_painted, false); }

// The first of two steps: paints a plain block's background and goes on into its children by the
// same function. A table is drawn completely here, and element::draw passes over it in the second
// step.
void paint_backgrounds_ahead(view& v, element& e, gool::graphics& g, gool::point at) {
    if (g.draws_only_letters) return;
    if (is_table_in_flow(v, e)) return e.draw(v, g, at);
    if (!is_plain_block(v, e)) return;
    const tool::handle<const style> keep(&e.used_style());
    tool::auto_state current_element(g.current_element, &e);
    tool::auto_state<const style*> current_style(g.current_style, keep.get());
    element_painter painter(v, e, g, at);
    {
        const image_rendering_scope rendering(g, *keep);
        painter.paint_back();
    }
    // Children of other content get no background ahead; paint_layers doesn't hand the flag to
    // them either.
    if (!painter.has_plain_content()) return;
    const gool::rect visible = layout::get_children_clip(v, e).translated(at).intersect(g.clip_box);
    if (visible.is_empty()) return;
    const gool::clip_guard clip(g, visible, keep->clips_overflow(), keep->is_background_opaque());
    // A block that gets here is visible itself, so children without a visibility of their own are
    // visible, too.
    const hidden_scope seen(false);
    for_each_shown_item(v, e, g, at - e.layout().content_offset, paint_backgrounds_ahead);
}

// Goes from the cheap reasons to draw nothing to the costly setup. Transform, clip and flags are
// held by scopes, so each early return restores them.
void element::draw(html::view& v, gool::graphics& g, gool::point at) {
    // The flag is taken before any return, or an element that isn't drawn would leave it to the
    // next one.
    const bool is_second_step = take_backgrounds_painted(), has_background = is_second_step && is_plain_block(v, *this);
    if (is_second_step && !g.draws_only_letters && is_table_in_flow(v, *this)) return;
    const tool::handle<const style> keep(&used_style(v));
    if ((keep->is_hidden() && !is_shown_as_popup()) || v.is_off_page(*this)) return;
    if (is_document() && v.is_waiting(*get_document())) return;  // in a frame
    if (tool::patience::is_over_for_page()) return;
    // The layout has to be current before has_box is asked.
    ensure_layout(v);
    // An animation may still show what has become transparent.
    if (!has_box() || is_animated(&animation::paint, v, *this, g, at)) return;
    // An element's own visibility wins over its surroundings, so a visible one shows inside a
    // hidden one.
    const bool is_unseen = keep->visibility == visibility::hidden || (in_hidden && !keep->visibility.is_set());
    // Opacities run to 255: 128 within 128 gives 64.
    const int opacity = keep->opacity.or_opaque() * opacity_in_line(parent()) / 255;
    // A visibility that is neither visible nor hidden ends here with nothing drawn, not even the
    // children.
    if (!opacity || (keep->visibility.or_default() != visibility::visible && !is_unseen)) return;
    tool::auto_state current_element(g.current_element, this);
    tool::auto_state<const style*> current_style(g.current_style, keep.get());

    gool::state_guard state(g);
    // Saves the clip box, which the transform and the filter change below.
    tool::auto_state visible(g.clip_box, gool::rect(g.clip_box));
    if (gool::affine_t matrix, back; get_transform(v, *this, at, matrix)) {
        // A matrix without an inverse, as when scaled to nothing, leaves nothing to see.
        if (!matrix.invert(back)) return;
        g.multiply_transform(matrix);
        if (&g == v.current_graphics()) note_if_askew(v, g.transform(), get_paint_box(v, *this).translated(at));
        // The clip box is brought into the element's own plane: at double size around zero, 0 to
        // 200 becomes 0 to 100. It is rounded outwards, so that nothing at the edge is missed.
        g.clip_box = gool::enclosing_rect(back.map_box(g.clip_box.to_rectf()));
    }
    // Comes after the transform, so the shape moves and turns with the element.
    if (const tool::handle<gool::path> shape = get_clip_shape(v, *this, at)) g.clip_path(*shape);
    const hidden_scope hiding(is_unseen);
    // A hidden element still goes through its content, because something in it may be visible; a
    // text block stops here.
    if (is_unseen) return is_text_block() ? void() : element_painter(v, *this, g, at).paint_content(g, at);
    // Only noted here; the container paints outlines after its flow, so that later siblings don't
    // cover them.
    if (has_outline(*keep) || has_flag(paints_outline))
        pending_outlines::add(*this, g, border_box(*this).translated(at));

    const gool::rectf box = border_box(*this).translated(at).to_rectf();
    tool::handle<gool::filter_graph_builder> filter;
    if (keep->filter) filter = make_filter(v, *this, g, *keep->filter, box);
    element_painter painter(v, *this, g, at);
    const bool is_masked = has_mask(*keep);
    // Without a filter, mask or opacity no layer is needed. The way through a layer paints the
    // background again, as the layer must hold the whole element.
    if (!filter && !is_masked && opacity == 255) return painter.paint_layers(has_background);
    const gool::rect all = get_paint_box(v, *this).translated(at);
    if (filter) g.clip_box = g.clip_box.unite(all);  // what isn't seen itself may spread into what is
    const gool::rectf area = all.to_rectf();
    const gool::layer layer(g, area, opacity, filter.get());
    painter.paint_layers();
    // Has to happen while the layer is still open, so that the mask cuts this element and not what
    // lies behind it.
    if (is_masked) cut_to_mask(v, *this, g, box, area);
}

// Paints the content alone, without the checks, transform and layers of element::draw, so the
// caller must have seen to those.
void paint_content(view& v, element& e, gool::graphics& g, gool::point origin) {
    tool::auto_state current_element(g.current_element, &e);
    tool::auto_state<const style*> current_style(g.current_style, &e.used_style(v));
    element_painter(v, e, g, origin).paint_content(g, origin);
}

void element::refresh_layer_cache() {
    for (element* e = this; e; e = e->layout_parent()) {
        // An outer one has recorded this one's old picture.
        if (e->has_box()) e->layout().layer_cache = nullptr;
    }
}

}  // namespace html
