// The flow of what stands below an SVG root: it has no box, and takes no part in the layout.
#include "layout/layout_flow.h"
#include "layout/svg/svg_painting.h"
#include "layout/svg/svg_root.h"
#include "view/view.h"

namespace html {

namespace {

// Whether other elements may be painted with what this one says. Copies show all that lies in an element.
bool is_referred_to(const element& e, const svg_root_data& drawing) {
    if (e.has_attribute(attr::id) || e.tag == tag::stop) return true;
    const element* at = drawing.has_copies ? e.parent() : nullptr;
    while (at && !at->has_attribute(attr::id) && at->tag != tag::svg) at = at->parent();
    return at && at->has_attribute(attr::id);
}

class block_svg_element final : public layout_flow {
public:
    int code() const override { return flow_code::svg_element; }
    std::string_view class_name() const override { return "html.block_svg_element"; }

    void compute_intrinsic_widths(view&, element& e) const override {
        e.layout().min_content_width = e.layout().max_content_width = 0;
    }
    int layout_width(view& v, element& e, int) const override {
        compute_intrinsic_widths(v, e);
        return e.layout().min_content_height = e.layout().max_content_height = 0;
    }
    int layout_height(view&, element&, int) const override { return 0; }

    void attribute_changed(view& v, element& e, int) const override {
        e.layout().flow_state = nullptr;
        v.refresh_element(e);
    }

    element& painted_with(view&, element& e) const override {
        element* root = find_svg_root(e);
        if (!root) return e;
        auto* drawing = tool::as<svg_root_data>(root->layout().flow_state.get());
        if (drawing && is_referred_to(e, *drawing)) ++drawing->changes;
        return *root;
    }

    element* find_element_at(view& v, element& e, gool::point p, int mode) const override {
        return svg::find_element_at(v, e, {float(p.x), float(p.y)}, mode);
    }
};

constinit block_svg_element block_svg_element_instance;

}  // namespace

const layout_flow& svg_element_flow_object() { return block_svg_element_instance; }

}  // namespace html
