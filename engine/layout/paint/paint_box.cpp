/*
 * Works out the rectangle that an element can touch when painted, and keeps it in the layout
 * record. get_paint_box fills that cache through find_box, which unites the element's own shadows,
 * outline and text with the boxes that it holds, and widens the result for filters last. Held
 * boxes are asked for their placed paint boxes, so the work goes down the tree, while
 * forget_paint_boxes goes up it, because a change below alters the boxes above. Coordinates are
 * the element's own until get_placed_paint_box moves and transforms them.
 */
#include "layout/paint/paint_box.h"

#include "dom/element_extras.h"
#include "graphics/filter_graph_builder.h"
#include "layout/floats.h"
#include "layout/item_stretches.h"
#include "layout/layout_flow.h"
#include "layout/out_of_flow_list.h"
#include "layout/paint/backgrounds.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/element_filters.h"
#include "layout/paint/transform_painting.h"
#include "layout/positioned_elements.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/shadow.h"
#include "style/effects/transform.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"

namespace html {

namespace {

// A filter that only notes how far it reaches.
class filter_reach final : public gool::filter_graph_builder {
public:
    void blur(float sigma) override { grow(0, 0, sigma); }
    void drop_shadow(float x, float y, float blur, float spread, gool::color) override {
        // The sign is dropped because the reach is kept once per axis, not per side: a shadow
        // thrown to the left widens the right as well.
        grow(std::abs(x) + spread, std::abs(y) + spread, blur);
    }
    void brightness(float) override {}
    void contrast(float) override {}
    void grayscale(float) override {}
    void hue_rotate(float) override {}
    void invert() override {}
    void opacity(float) override {}
    void saturate(float) override {}
    void sepia(float) override {}

    int x = 0, y = 0;

private:
    void grow(float dx, float dy, float sigma) {
        // A Gaussian blur has all but vanished three sigmas out. Reaches add up, since a filter
        // works on the result of the one before: a blur of 2 gives 6, and a shadow moved by 4 with
        // a blur of 1 adds 7, which makes 13.
        x += int(std::ceil(dx + 3 * sigma));
        y += int(std::ceil(dy + 3 * sigma));
    }
};

gool::rect own_box(view& v, element& e) {
    const style& s = e.used_style(v);
    const gool::rect border = border_box(e);
    gool::rect box = include_shadows(v, e, s.box_shadow.get(), border);
    if (has_outline(s)) {
        // A glow fades over half as much again.
        const int width = 3 * pixels(v, e, s.outline_width).get_px_x() / 2;
        const int offset = s.outline_offset.is_defined() ? pixels(v, e, s.outline_offset).get_px_x() : 0;
        // An outline of 4 with an offset of 3 counts as 6 + 3 = 9 pixels. An offset far enough
        // inside the border must not shrink the box, hence the zero.
        box = box.unite(border.inflated(std::max(0, width + offset)));
    }
    if (const element_extras* extras = e.extras_if_any()) box = box.unite(extras->script_reach);
    if (is_background_of_view(v, e)) box = box.unite(get_view_area(v, e));
    if (e.is_text_block() || s.display == display::list_item) {
        // Letters reach beyond their lines, and markers stand beside them.
        const int em = pixels(v, e, s.font_size).get_px_y();
        gool::rect text = include_shadows(v, e, s.text_shadow.get(), border.unite(e.layout().content_extent));
        box = box.unite(text.inflated(s.display == display::list_item ? 3 * em : em));
    }
    return box;
}

// How far the items and lines of a box that cuts nothing off reach out of it.
int find_overflow(const element& e, const gool::rect& items) {
    const layout_record& l = e.layout();
    const gool::rect border = border_box(e);
    int reach = 0;
    auto include = [&](const gool::rect& box) {
        // An empty rectangle paints nothing, but its position could still count as reach.
        if (!box.is_empty())
            reach = std::max({reach, border.left - box.left, border.top - box.top, box.right - border.right,
                              box.bottom - border.bottom});
    };
    if (e.is_text_block()) include(l.content_extent.translated(gool::point() - l.content_offset));
    include(items.translated(gool::point() - l.content_offset));
    return reach;
}

// What an element holds, in its content.
struct held_content {
    item_reach items;
    gool::rect painted;  // with the boxes in its text, its floats and what is positioned in it

    // Starts from the paint box of the measured items and adds the boxes that these don't cover.
    // The result is in content coordinates, so find_box has to take the content offset off again.
    held_content(view& v, element& e) : items(layout::measure_items(v, e)), painted(items.paint_box) {
        const text_flow* text = e.layout().text.get();
        if (text && text->paragraph) {
            for (const inline_object& o : text->paragraph->objects()) {
                if (o.has_box() && !o.is_cut_off && !layout::is_stacked(v, *o.box))
                    add(v, *o.box, {o.box->layout().x, o.box->layout().y});
            }
        }
        for (const layout::shown_float& f : layout::get_shown_floats(v, e)) add(v, *f.box, f.at);
        if (!e.layout().out_of_flow) return;
        const tool::array<out_of_flow_list::entry> entries = e.layout().out_of_flow->in_painting_order(v, e);
        for (const out_of_flow_list::entry& entry : entries) {
            if (entry.is_shown) add(v, *entry.box, entry.get_place(v, e));
        }
    }

private:
    void add(view& v, element& box, gool::point at) {
        if (!box.has_box()) return;
        const gool::point in_flow{box.layout().x, box.layout().y};
        // The placed paint box already contains the layout position, so only the difference to the
        // real place is added: a box laid out at 10 but shown at 25 moves by 15.
        painted = painted.unite(get_placed_paint_box(v, box).translated(at - in_flow));
    }
};

// Besides returning the box, this stores overflow, overhang and overlap of the items in the layout
// record, so it has to run for those to be up to date.
gool::rect find_box(view& v, element& e) {
    gool::rect box = own_box(v, e);
    layout_record& l = e.layout();
    l.overflow = 0;
    const style& s = e.used_style(v);
    // What is cut off at the box can't widen it, so the content of such a box isn't even measured
    // here.
    if (!s.clips_overflow()) {
        const held_content held(v, e);
        l.overhang = held.items.overhang, l.items_overlap = held.items.overlap;
        l.overflow = find_overflow(e, held.items.overflow_box);
        box = box.unite(held.painted.translated(gool::point() - l.content_offset));
    }
    // Filters work on everything painted so far, content included, so they have to come after it
    // has been added.
    if (s.filter && !s.filter->items.is_empty()) {
        tool::handle<filter_reach> reach = new filter_reach;
        apply_css_filters(*reach, v, e, true, *s.filter);
        box = box.inflated(gool::insets{reach->x, reach->y, reach->x, reach->y});
        box = box.unite(gool::enclosing_rect(get_filter_area(v, e, *s.filter, border_box(e).to_rectf())));
    }
    return box;
}

}  // namespace

gool::rect include_shadows(view& v, const element& e, const shadow_def* chain, const gool::rect& box) {
    gool::rect all = box;
    for (const shadow_def* shadow = chain; shadow && !shadow->is_none(); shadow = shadow->next.get()) {
        if (shadow->inset) continue;
        auto px = [&](const size_v& length) { return pixels(v, e, length, box.width(), box.height()).get_px_x(); };
        // A negative spread may outweigh the blur, hence the lower limit of zero; one more pixel
        // is spared all round. With blur 6, spread -2 and x 5, the reach is 5, so the shadow ends
        // level with the box on the left and 10 beyond it on the right.
        const int reach = std::max(0, px(shadow->blur) + px(shadow->spread)) + 1;
        all = all.unite(box.inflated(reach).translated(px(shadow->x), px(shadow->y)));
    }
    return all;
}

const gool::rect& get_paint_box(view& v, element& e) {
    layout_record& l = e.layout();
    // A call that comes back to the same element during find_box gets the box as it was stored
    // before, instead of recursing without end.
    if (!l.paint_box_known) {
        l.paint_box_known = true;  // so that a circle of containers ends
        l.paint_box = find_box(v, e);
    }
    return l.paint_box;
}

gool::rect get_placed_paint_box(view& v, element& e) {
    const gool::point at{e.layout().x, e.layout().y};
    const gool::rect& box = get_paint_box(v, e);
    gool::affine_t matrix;
    if (!get_transform(v, e, at, matrix)) return box.translated(at);
    // A turned box is no longer upright, so the result is the upright rectangle around it, which
    // may be larger than what is painted.
    return gool::enclosing_rect(matrix.map_box(box.translated(at).to_rectf()));
}

// Answers true whenever in doubt, so that nothing visible is skipped. A transform counts as doubt,
// because the stored box doesn't include it.
bool may_reach_into(const gool::rect& area, const element& box, gool::point at) {
    const layout_record& l = box.layout();
    if (!box.has_style() || !box.has_box() || !l.paint_box_known || layout::has_items(box.used_style().transform))
        return true;
    return l.paint_box.translated(at).overlaps(area);
}

gool::rect layout_flow::get_item_paint_box(view& v, element&, element& item) const {
    return get_placed_paint_box(v, item);
}

void forget_paint_boxes(element& e) {
    for (element* at = &e; at; at = at->layout_parent()) {
        // Elements without a box have nothing stored, but the walk goes on, as their ancestors
        // may.
        if (!at->has_box()) continue;
        at->layout().forget_paint_box();
        layout::note_item_change(*at, layout::item_change::reach);
    }
}

}  // namespace html
