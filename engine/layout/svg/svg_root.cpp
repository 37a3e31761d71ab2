/*
 * Lays out an SVG element like a picture and fits its drawing into the box that it gets. What a
 * root says of its size and view box is kept in the flow state of its layout record. The flow
 * marks that record dirty when intrinsic widths are computed or an attribute changes, and
 * svg_root_of() reads it anew before sizing, painting or hit testing goes on. Its change count
 * tells keepers of derived things, such as text pieces, that theirs are out of date.
 */
#include "layout/svg/svg_root.h"

#include "dom/document.h"
#include "dom/element_walker.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "layout/flows/picture_flow.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_painting.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "view/view.h"

namespace html {

namespace {

svg_root_data& record_of(element& root) {
    // A state of another type is replaced by a new record, which starts dirty and so is measured
    // on first use.
    tool::handle<tool::resource>& state = root.layout().flow_state;
    if (!tool::as<svg_root_data>(state.get())) state = new svg_root_data;
    return static_cast<svg_root_data&>(*state);
}

// The drawing itself doesn't know that it is enlarged.
float zoom_of(const element& root) { return std::max(0.001f, root.used_style().zoom.or_default(1)); }

// The size that the root names itself, 0 where it depends on others.
float own_extent(view& v, const element& root, int attribute, const size_v& declared) {
    const svg::attribute_lengths lengths(v, root, root.attributes(), {});
    if (float n = lengths.x(attribute); n > 0) return n;
    // The zoom is taken out because block_svg::natural_size() puts it in: 300 from the style at
    // zoom 2 are 150 units here.
    return declared.is_definite_length() ? dips(v, root, declared).x() / zoom_of(root) : 0;
}

}  // namespace

element* find_svg_root(const element& e) {
    for (const element* at = &e; at; at = at->style_parent()) {
        if (at->is_svg_root()) return const_cast<element*>(at);
    }
    return nullptr;
}

// Without any measure, it is 100 units large; one that is missing follows the other in the proportions of the view box.
gool::sizef svg_root_data::natural_size() const {
    constexpr float otherwise = 100;
    const gool::sizef box = has_view_box ? view_box.size() : gool::sizef{otherwise, otherwise};
    // Each side is filled in by itself here: a width of 300 without a view box gives 300 by 100.
    if (!has_view_box || (size.width > 0 && size.height > 0) || (size.width <= 0 && size.height <= 0))
        return {size.width > 0 ? size.width : box.width, size.height > 0 ? size.height : box.height};
    // A view box of 200 by 100 with only a width of 50 gives a scale of 0.25, so 50 by 25.
    const float scale = size.width > 0 ? size.width / box.width : size.height / box.height;
    return {box.width * scale, box.height * scale};
}

svg_root_data& svg_root_of(view& v, element& root) {
    svg_root_data& data = record_of(root);
    const style& s = root.used_style(v);
    // Styles are compared by address. The record holds a handle to the one it was measured with,
    // so a new style can't turn up at the same address.
    if (!data.dirty && data.measured_with == &s) return data;
    data.dirty = false;
    data.measured_with = root.used_style_handle();
    ++data.changes;
    data.size = {own_extent(v, root, attr::width, s.width), own_extent(v, root, attr::height, s.height)};
    data.view_box = svg::read_view_box(root.get_attribute(attr::viewbox));
    data.has_view_box = !data.view_box.is_empty();
    if (data.has_view_box) data.aspect_mode = svg::read_aspect_mode(root);
    return data;
}

// Without a view box, a root that names its size shows just that, enlarged with its box; another one shows what its box
// has room for.
gool::affine_t svg_view_transform(view& v, element& root) {
    svg_root_data& data = svg_root_of(v, root);
    const layout_record& l = root.layout();
    if (!data.has_view_box) {
        const gool::pointf room = v.to_dips(float(l.width), float(l.height));
        const float zoom = zoom_of(root);
        // Each side is chosen alone: a box 600 dips wide at zoom 2, with no width named, shows 300
        // units.
        const gool::sizef shown{data.size.width > 0 ? data.size.width : room.x / zoom,
                                data.size.height > 0 ? data.size.height : room.y / zoom};
        // Counted only when the size differs; otherwise every painting would make kept text pieces
        // stale.
        if (data.view_box.size() != shown) {
            data.view_box = gool::rectf::at({}, shown);
            ++data.changes;
        }
    }
    return gool::geom::fit_transform(data.aspect_mode, data.view_box, {0, 0, float(l.width), float(l.height)});
}

namespace {

class block_svg final : public picture_flow {
public:
    int code() const override { return flow_code::svg; }
    std::string_view class_name() const override { return "html.block_svg"; }

    // Pictures in it are asked for now: their boxes are made when they are painted.
    void items_built(view& v, element& e) const override {
        static const int image = tag::id_of_name("image"), filter_image = tag::id_of_name("feimage");
        element_walker walk(e);
        while (element* part = walk.next()) {
            if (part->tag == image)
                part->ensure_layout(v);
            else if (document* page = part->tag == filter_image ? e.get_document() : nullptr)
                page->get_image(part->get_url_attribute(attr::href), &e);
        }
    }

    void compute_intrinsic_widths(view& v, element& e) const override {
        // This has to come before natural_size() below, which would otherwise work from the old
        // measures.
        record_of(e).dirty = true;  // something in it has come or gone
        layout_record& l = e.layout();
        l.min_content_width = 0;
        l.max_content_width = natural_size(v, e).width;
    }

    // A height that nobody names follows the width, in the drawing's own proportions.
    bool get_natural_size(view& v, element& e, bool horizontal, int& size) const override {
        const gool::size own = natural_size(v, e);
        const svg_root_data& data = svg_root_of(v, e);
        const int width = e.layout().width;
        // The height follows when the box isn't as wide as the drawing asks for or no height is
        // named, provided that proportions are known. A root of 200 by 100 laid out 300 wide
        // becomes 150 high.
        if (horizontal)
            size = own.width;
        else if (const gool::sizef shape = data.natural_size();
                 width > 0 && (width != own.width || data.size.height <= 0) && shape.width > 0 &&
                 (data.has_view_box || (data.size.width > 0 && data.size.height > 0)))
            size = svg::to_whole(float(width) * shape.height / shape.width + 0.5f);
        else
            size = own.height;
        return true;
    }

    void attribute_changed(view& v, element& e, int id) const override {
        record_of(e).dirty = true;
        id == attr::viewbox ? v.request_relayout(e) : v.refresh_element(e);
    }

    void draw_content(view& v, element& e, gool::graphics& g, gool::point origin) const override {
        const layout_record& l = e.layout();
        const gool::rect box = gool::rect::at(origin, {l.width, l.height});
        if (box.is_empty()) return;
        gool::state_guard state(g);
        // The clip is set before the transform, since the box is in device pixels and not in the
        // drawing's units.
        if (e.used_style().clips_overflow()) g.clip_rect(box.to_rectf());
        gool::affine_t matrix = svg_view_transform(v, e);
        // The fit is made for a box at zero and only then moved to the origin.
        g.multiply_transform(matrix.multiply(gool::affine_t::translation(float(origin.x), float(origin.y))));
        const bool was_smooth = g.set_antialiasing(true);
        svg::paint_children(v, e, g);
        g.set_antialiasing(was_smooth);
    }

    element* find_element_at(view& v, element& e, gool::point p, int mode) const override {
        gool::affine_t back;
        // The point counts from the content box, as the origin of draw_content() isn't in this
        // transform. One that can't be inverted leaves nothing to hit.
        if (!svg_view_transform(v, e).invert(back)) return nullptr;
        return svg::find_element_at(v, e, back.map({float(p.x), float(p.y)}), mode);
    }

private:
    // In device pixels.
    gool::size natural_size(view& v, element& e) const {
        const gool::sizef own = svg_root_of(v, e).natural_size();
        // Zoom goes in before the change to pixels: 100 units at zoom 2, with 1.5 pixels to the
        // dip, are 300.
        const float zoom = zoom_of(e);
        const gool::pointf size = v.dips_to_pixels_f(own.width * zoom, own.height * zoom);
        return {svg::to_whole(size.x), svg::to_whole(size.y)};
    }
};

constinit block_svg block_svg_instance;

}  // namespace

const layout_flow& svg_flow_object() { return block_svg_instance; }

}  // namespace html
