#include "layout/paint/masks.h"

#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "graphics/filter_graph_builder.h"
#include "layout/paint/backgrounds.h"
#include "layout/paint/box_shape.h"
#include "layout/svg/svg_masks.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

namespace {

// How a layer meets those below it. The first one lies on top.
gool::composite composite_of(tool::slice<tool::value> words, int layer) {
    const tool::wchars word = words.is_empty() ? tool::wchars() : words[size_t(layer) % words.size()].get_chars();
    return word == u"subtract"    ? gool::composite::source_out
           : word == u"intersect" ? gool::composite::source_in
           : word == u"exclude"   ? gool::composite::exclusive_or
                                  : gool::composite::normal;
}

class mask_painter {
public:
    mask_painter(view& v, element& e, gool::graphics& g, const gool::rectf& box, const gool::rectf& painted)
        : view_(v), element_(e), graphics_(g), box_(box), painted_(painted), rare_(*e.used_style().rare) {}

    void paint() {
        const gool::layer mask(graphics_, painted_, 255, nullptr, gool::composite::destination_in);
        int count = rare_.mask_layers.size();
        while (count > 1 && !rare_.mask_layers[count - 1].image.is_set()) --count;
        for (int i = count; i-- > 0;) paint_layer(i, i == count - 1);
    }

private:
    void paint_layer(int i, bool is_lowest) {
        const image_layer layer = get_layer(rare_.mask_layers, i);
        element* drawn = svg::find_mask(element_, layer.image);
        const tool::slice<tool::value> modes = rare_.mask_modes.items();
        const tool::wchars mode = modes.is_empty() ? tool::wchars() : modes[size_t(i) % modes.size()].get_chars();
        const bool is_luminance = drawn && mode != u"luminance" && mode != u"alpha"
                                      ? !drawn->used_style(view_).rare->mask_type.or_default()
                                      : mode == u"luminance";
        tool::handle<gool::filter_graph_builder> filter;
        if (is_luminance && (filter = graphics_.create_filter_graph())) filter->luminance();
        const gool::composite how =
            is_lowest ? gool::composite::normal : composite_of(rare_.mask_composites.items(), i);
        const gool::layer own(graphics_, painted_, 255, filter.get(), how);
        if (drawn)
            svg::paint_mask(view_, *drawn, graphics_, box_, element_);
        else
            paint_image(layer, i);
    }

    void paint_image(image_layer layer, int i) {
        if (!layer.repeat.is_set()) layer.repeat = repeat::both;
        const gool::rect border{int(box_.left), int(box_.top), int(box_.right), int(box_.bottom)};
        const gool::point origin = border.origin() - border_box(element_).origin();
        const bool is_cut = layer.clip != clip::hit_margin_box;
        const gool::rect area =
            is_cut ? clip_area(element_, layer.clip.or_default()).translated(origin) : gool::enclosing_rect(painted_);
        if (!is_cut) layer.clip = clip::border_box;
        paint_image_layer(view_, element_, graphics_, layer, i, image_place::mask, area);
    }

    view& view_;
    element& element_;
    gool::graphics& graphics_;
    const gool::rectf box_, painted_;
    const rare_box_style& rare_;
};

}  // namespace

bool has_mask(const style& s) {
    if (!s.rare.is_set()) return false;
    const image_layers& layers = s.rare->mask_layers;
    return std::any_of(layers.begin(), layers.end(), [](const image_layer& l) { return l.image.is_set(); });
}

void cut_to_mask(view& v, element& e, gool::graphics& g, const gool::rectf& box, const gool::rectf& painted) {
    mask_painter(v, e, g, box, painted).paint();
}

}  // namespace html
