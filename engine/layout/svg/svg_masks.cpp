/*
 * Finds the clipPath and mask elements that others refer to, and applies them. A clip becomes a
 * single path: unite_shapes() gathers the outlines below the element, and make_clip() brings them
 * into the plane of what is clipped and cuts them by the clip's own clip. A mask is painted into
 * the graphics of the caller by paint_mask(), clipped to its area. Both may be measured by the box
 * of what refers to them, which plane_of() works out. References can run in circles or multiply,
 * so depth and number are counted for each thread.
 */
#include "layout/svg/svg_masks.h"

#include "dom/document.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "graphics/path_mapping.h"
#include "layout/paint/clip_shape.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_painting.h"
#include "layout/svg/svg_root.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/rare_style.h"
#include "view/view.h"

namespace html::svg {

namespace {

// Only the part behind '#' is looked up, in the document of the element that refers to it. What is
// returned has the wanted tag and lies in a drawing; make_clip() and paint_mask() rely on that
// when they use its root without a check.
element* find_definition(const element& from, tool::chars url, const char* tag) {
    const int hash = url.index_of('#');
    const document* page = hash < 0 ? nullptr : from.get_document();
    element* found = page ? page->find_by_id(tool::utf8::to_wide_string(url.skip(size_t(hash) + 1)), &from) : nullptr;
    return found && found->tag == tag::id_of_name(tag) && find_svg_root(*found) ? found : nullptr;
}

// A missing attribute gives the default of the caller; any value other than "objectBoundingBox"
// means user space.
bool is_relative_to_box(const element& e, const char* units, bool otherwise) {
    const tool::ustring& said = e.get_attribute(attr::id_of_name(units));
    return said.is_empty() ? otherwise : said.to_slice().equals_ignore_case(u"objectboundingbox");
}

// From the plane of the definition's content to that of what refers to it. Drawings count from their own origin, boxes
// of HTML from their upper left corner.
gool::affine_t plane_of(view& v, const element& definition, const char* units, const element* shape,
                        const gool::rectf& box) {
    // The unit square is stretched over the box: with a box at (10, 20) of 100 by 50, the point
    // (.5, .5) becomes (50, 25) and then (60, 45).
    if (is_relative_to_box(definition, units, false))
        return gool::affine_t::scaling(box.width(), box.height())
            .multiply(gool::affine_t::translation(box.left, box.top));
    if (shape) return {};
    const gool::pointf unit = v.dips_to_pixels_f(1, 1);
    return gool::affine_t::scaling(unit.x, unit.y).multiply(gool::affine_t::translation(box.left, box.top));
}

tool::handle<gool::path> mapped(const gool::path& piece, const gool::affine_t& by) {
    tool::handle<gool::path> path = application::instance().create_path();
    gool::append_path(*path, piece, by);
    // Appending brings over the segments into a new path, so the fill rule is copied separately.
    path->set_fill_rule(gool::fills_even_odd(piece));
    return path;
}

// Combining more would take from seconds to hours.
constexpr float most_lines_in_row = 100;

// Pieces must not be empty, since the first segment of each is read; unite_shapes() leaves empty
// ones out. Without pieces the result is an empty path.
tool::handle<gool::path> unite(tool::slice<tool::handle<gool::path>> pieces) {
    if (pieces.size() == 1) return pieces[0];
    tool::handle<gool::path> all = application::instance().create_path();
    for (const tool::handle<gool::path>& piece : pieces) {
        const gool::pointf start = piece->segments()[0].points[0];
        all->move_to(start.x, start.y);
        gool::append_path(*all, *piece, {});
    }
    // Then they lie above each other. That looks the same, but for holes.
    if (all->lines_in_row() > most_lines_in_row) return all->set_fill_rule(false), all;
    all = pieces.is_empty() ? all : pieces[0];
    for (const tool::handle<gool::path>& piece : pieces.skip(1))
        all = all->combine(gool::path::boolean_operation::unite, *piece);
    return all;
}

tool::handle<gool::path> intersect(const tool::handle<gool::path>& shape, const gool::path& cut) {
    // Beyond the limit the shape comes back uncut, as the very same path.
    if (shape->lines_in_row() + cut.lines_in_row() > most_lines_in_row) return shape;
    return shape->combine(gool::path::boolean_operation::intersect, cut);
}

// All shapes in a container as one.
tool::handle<gool::path> unite_shapes(view& v, element& container, element& root) {
    tool::array<tool::handle<gool::path>> all;
    each_drawn_child(v, container, [&](element& child) {
        if (!child.is_visible(v)) return;
        const svg_element_data& data = data_of(v, child, root);
        // A child without an outline is a container, and its shapes are united first. Either way
        // the child's matrix brings the result into the plane of this container.
        tool::handle<gool::path> piece =
            data.outline ? mapped(*data.outline, data.matrix) : mapped(*unite_shapes(v, child, root), data.matrix);
        // Has to follow mapped(), which copied the rule of the outline: inside a clip, clip-rule
        // counts instead.
        if (data.outline) piece->set_fill_rule(child.used_style().svg->clip_rule.or_default());
        // The child's own clip is in the child's plane, so it goes through the same matrix before
        // the two are intersected.
        if (const tool::handle<gool::path> own =
                get_clip_shape(v, child, data.outline ? data.outline->bounds() : gool::rectf()))
            piece = intersect(piece, *mapped(*own, data.matrix));
        if (!piece->is_empty()) all.push(piece);
    });
    return unite(all);
}

}  // namespace

element* find_definition(const element& from, const tool::value& url, const char* tag) {
    return find_definition(from, tool::utf8::from_wchars(url.get_chars()), tag);
}
element* find_mask(const element& from, const gool::image_ref& image) {
    return find_definition(from, image.record().url, "mask");
}

tool::handle<gool::path> make_clip(view& v, element& clip_path, const gool::rectf& box, const element& shape) {
    // Some refer to themselves.
    static thread_local int depth = 0;
    constexpr int deepest = 8;
    // At the limit the answer is an empty path, not null, so callers can use it without a check.
    if (depth == deepest) return application::instance().create_path();
    tool::auto_state deeper(depth, depth + 1);
    element* root = find_svg_root(clip_path);
    clip_path.ensure_layout(v);
    tool::handle<gool::path> all = unite_shapes(v, clip_path, *root);
    // The clip's own transform acts first, and then the step from its units to the plane of what
    // is clipped.
    gool::affine_t plane = transform_of(v, clip_path);
    plane.multiply(plane_of(v, clip_path, "clippathunits", shape.is_inside_svg() ? &shape : nullptr, box));
    all = mapped(*all, plane);
    // What cuts it is measured by the same box.
    const style& s = clip_path.used_style();
    element* around = s.rare.is_set() && s.rare->clip_path.is_string()
                          ? find_definition(clip_path, s.rare->clip_path, "clippath")
                          : nullptr;
    // The same box and shape are passed on, so both clips end up in one plane and can be
    // intersected.
    if (around) all = intersect(all, *make_clip(v, *around, box, shape));
    return all;
}

// Each shape in a mask may have one, and each shape in that: a few lines could ask for thousands.
static thread_local int inner_masks = 0;

bool is_lost_in_masks() {
    constexpr int most = 100;
    // Counts all the masks met within one outermost mask, side by side or nested; the depth limit
    // alone wouldn't hold back their number.
    return inner_masks > most;
}

void paint_mask(view& v, element& mask, gool::graphics& g, const gool::rectf& box, const element& shape) {
    static thread_local int depth = 0;
    constexpr int deepest = 4;
    // An outermost mask starts the count again, and each one inside it adds 1, even if the depth
    // limit then stops it.
    inner_masks = depth ? inner_masks + 1 : 0;
    if (depth == deepest) return;
    tool::auto_state deeper(depth, depth + 1);
    mask.ensure_layout(v);
    const element* drawn = shape.is_inside_svg() ? &shape : nullptr;
    gool::state_guard state(g);
    // The mask's own area reaches a tenth around the box, if nothing else is said.
    element* root = find_svg_root(mask);
    const bool by_box = is_relative_to_box(mask, "maskunits", true);
    // When measured by the box, lengths are shares of it, so a unit of 1 makes "50%" and "0.5" the
    // same.
    const gool::sizef unit = by_box ? gool::sizef{1, 1} : svg_root_of(v, *root).view_box.size();
    const attribute_lengths lengths(v, mask, mask.attributes(), unit);
    auto length = [&](int attribute, bool is_horizontal, float otherwise) {
        if (!mask.has_attribute(attribute)) return otherwise * (is_horizontal ? unit.width : unit.height);
        return is_horizontal ? lengths.x(attribute) : lengths.y(attribute);
    };
    // For a box at (0, 0) of 200 by 100 and no attributes, the area starts at (-20, -10) and is
    // 240 by 120.
    const gool::rectf area = gool::rectf::at({length(attr::x, true, -.1f), length(attr::y, false, -.1f)},
                                             {length(attr::width, true, 1.2f), length(attr::height, false, 1.2f)});
    const gool::affine_t area_plane = by_box ? gool::affine_t::scaling(box.width(), box.height())
                                                   .multiply(gool::affine_t::translation(box.left, box.top))
                                             : plane_of(v, mask, "", drawn, box);
    // Clipped before the content's transform is applied, because area and content may use
    // different units and the area is already in the outer plane.
    g.clip_rect(area_plane.map_box(area));
    g.multiply_transform(plane_of(v, mask, "maskcontentunits", drawn, box));
    const bool was_smooth = g.set_antialiasing(true);
    paint_children(v, mask, g);
    g.set_antialiasing(was_smooth);
    // Depth is 1 here only in the outermost mask. Clearing the count keeps is_lost_in_masks() from
    // answering yes once that mask is done.
    if (depth == 1) inner_masks = 0;
}

}  // namespace html::svg
