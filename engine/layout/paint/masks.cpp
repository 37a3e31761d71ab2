/*
 * Cuts what has been painted down to an element's mask layers. These are painted into a group
 * that, on closing, keeps the picture beneath only as far as the group is opaque; where no layer
 * paints, nothing of the area stays. A layer is an image or a drawing, and a drawing's brightness
 * is made its opacity. has_mask() must be true beforehand, as the painter reads the rare style
 * without a check.
 */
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

class mask_painter {
public:
    mask_painter(view& v, element& e, gool::graphics& g, const gool::rectf& box, const gool::rectf& painted)
        : view_(v), element_(e), graphics_(g), box_(box), painted_(painted), rare_(*e.used_style().rare) {}

    void paint() {
        const gool::layer mask(graphics_, painted_, 255, nullptr, gool::composite::destination_in);
        // Unset layers at the end are left out, and the rest run from last to first, so that the
        // first lies on top.
        int count = rare_.mask_layers.size();
        while (count > 1 && !rare_.mask_layers[count - 1].image.is_set()) --count;
        for (int i = count; i-- > 0;) paint_layer(i);
    }

private:
    void paint_layer(int i) {
        image_layer layer = get_layer(rare_.mask_layers, i);
        element* drawn = svg::find_mask(element_, layer.image);
        if (!drawn) {
            if (!layer.repeat.is_set()) layer.repeat = repeat::both;
            const gool::rect border{int(box_.left), int(box_.top), int(box_.right), int(box_.bottom)};
            return paint_image_layer(view_, element_, graphics_, layer, i, image_place::mask, border);
        }
        // Of a drawing, what is bright shows.
        const tool::handle<gool::filter_graph_builder> filter = graphics_.create_filter_graph();
        if (filter) filter->luminance();
        // The filter is declared earlier and so outlives this layer, which closes before the
        // mask's own group does.
        const gool::layer own(graphics_, painted_, 255, filter.get());
        svg::paint_mask(view_, *drawn, graphics_, box_, element_);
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
