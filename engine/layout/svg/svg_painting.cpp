/*
 * Paints, measures and hit-tests what a drawing holds. data_of keeps an element's outline, matrix
 * and brushes with its layout, and makes them anew when its style or the drawing's count of
 * changes is another. each_part walks the children and tells shapes and groups from boxes of HTML;
 * painting, bounds and hit tests all go through it. Painting goes down by turns through
 * paint_parts and paint_element, and hit tests go down with the point mapped back through each
 * matrix. Shapes are measured in the drawing's units but boxes in whole device pixels, so code
 * that deals with both has to convert.
 */
#include "layout/svg/svg_painting.h"

#include "foundation/patience.h"
#include "foundation/scope.h"
#include "foundation/system_environment.h"
#include "graphics/filter_graph_builder.h"
#include "layout/baselines.h"
#include "layout/layout_flow.h"
#include "layout/paint/clip_shape.h"
#include "layout/paint/element_filters.h"
#include "layout/paint/element_painting.h"
#include "layout/paint/gradient_brushes.h"
#include "layout/paint/masks.h"
#include "layout/paint/paint_box.h"
#include "layout/svg/svg_copies.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_markers.h"
#include "layout/svg/svg_masks.h"
#include "layout/svg/svg_paints.h"
#include "layout/svg/svg_root.h"
#include "layout/svg/svg_shapes.h"
#include "layout/svg/svg_text.h"
#include "layout/svg/svg_tiles.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <numbers>
#include <optional>

namespace html::svg {

namespace {

// ---- The paints of one element

tool::handle<gool::brush> make_brush(view& v, element& e, const color_v& color, const tool::string& server,
                                     const gradient* gradient, opacity_v opacity, const gool::rectf& bounds) {
    // A colour given beside the server is its fallback: only when the server makes nothing and
    // there is a colour does the code go on below. Without one, null is the answer and nothing is
    // painted.
    if (!server.is_empty()) {
        tool::handle<gool::brush> made = make_paint_server(v, e, server, bounds, opacity);
        if (made || !color.is_defined()) return made;
    }
    if (gradient) return make_gradient_brush(v, e, *gradient, bounds);
    if (!color.is_defined()) return nullptr;
    const gool::color own = (color.is_current() ? e.used_style().color : color).to_color();
    // Null for a fully transparent colour, so that callers can tell from the handle alone whether
    // there is something to paint.
    return own.alpha() ? new gool::solid_brush(own.with_opacity(opacity.or_opaque()).to_argb()) : nullptr;
}

// Transforms begin at the origin of the drawing, or where the style says in the view box.
gool::affine_t turned_about_origin(view& v, const element& e, const gool::rectf& box) {
    // The start of the view box is added to lengths and percentages alike. With a box from 10 that
    // is 200 wide, an origin of 50% lies at 10 + 100 = 110, and one of 20 units at 30. If only x
    // is given, y is the middle.
    const style& s = e.used_style();
    const gool::affine_t own = transform_of(v, e, box.size());
    if (own.is_identity() || !s.transform_origin_x.is_defined()) return own;
    auto place = [&](const size_v& length, float start, float extent) {
        const size_v given = length.is_defined() ? length : size_v::of(50, length_unit::percent);
        return start + (given.is_percent() ? float(given.number() / 100) * extent : to_units(v, e, given));
    };
    const float x = place(s.transform_origin_x, box.left, box.width());
    const float y = place(s.transform_origin_y, box.top, box.height());
    // The matrix on the left acts first: the origin goes to 0, 0, the element's own transform is
    // applied there, and then everything is moved back.
    return gool::affine_t::translation(-x, -y).multiply(own).multiply(gool::affine_t::translation(x, y));
}

// Percentages of stroke lengths are shares of the view box's diagonal divided by √2. In a box of
// 300 × 400 the diagonal is 500, so 100% is about 353.6 and 10% about 35.4. Needs the outline,
// which data_of has made by then.
void apply_stroke_style(view& v, const element& e, gool::sizef view_box, svg_element_data& data) {
    const svg_paint_style& paint = *e.used_style().svg;
    const float diagonal = std::hypot(view_box.width, view_box.height) / std::numbers::sqrt2_v<float>;
    auto length = [&](const size_v& l, float otherwise) {
        return l.is_percent() ? float(l.number() / 100) * diagonal : l.is_defined() ? to_units(v, e, l) : otherwise;
    };
    data.stroke_width = length(paint.stroke_width, 1);
    if (!data.stroke) return;  // markers are as large as the stroke would be
    data.line_cap = gool::line_cap(paint.stroke_linecap.or_default());
    data.line_join = gool::line_join(paint.stroke_linejoin.or_default());
    data.miter_limit = paint.stroke_miterlimit.or_default(4);
    // The data outlive a change of style, so the dashes of the last one have to go before new ones
    // are added.
    data.dash_array.clear();
    if (paint.stroke_dasharray.get_array()) {
        for (const tool::value& dash : paint.stroke_dasharray.style_items())
            data.dash_array.push(dash.is_number() ? float(dash.get_double()) : length(size_v(dash), 0));
    }
    data.dash_offset = length(paint.stroke_dashoffset, 0);
    // Who says how long the outline is counts dashes by that.
    static const int path_length = attr::id_of_name("pathlength");
    if (data.dash_array.is_empty() || !e.has_attribute(path_length)) return;
    const float claimed = attribute_lengths(v, e, e.attributes(), {}).x(path_length);
    if (claimed <= 0) return;
    // With an outline 250 long that claims to be 100, the scale is 2.5, and a dash of 10 becomes
    // 25. The offset has to grow along with the dashes, or the pattern would begin at another
    // place. Claims of zero or less are passed over before this division.
    const float scale = data.outline->length() / claimed;
    for (float& dash : data.dash_array) dash *= scale;
    data.dash_offset *= scale;
}

}  // namespace

// The data live in the flow state of the element's layout, and are put there when it holds none or
// something of another kind. The root gives the view box for percentages and the count of changes.
svg_element_data& data_of(view& v, element& e, element& root) {
    e.ensure_layout(v);
    const style& s = e.used_style(v);
    tool::handle<tool::resource>& state = e.layout().flow_state;
    if (!tool::as<svg_element_data>(state.get())) state = new svg_element_data;
    svg_element_data& data = static_cast<svg_element_data&>(*state);
    const svg_root_data& drawing = svg_root_of(v, root);
    // Styles are compared by address. That works because made_with holds on to the old style, so
    // no new one can get its address while the data remember it.
    if (data.made_with == &s && data.changes == drawing.changes) return data;
    // Both marks are set before the rest is made. A pattern may paint the very element that asks
    // for it, and that inner call then gets the data as far as they are instead of starting over
    // without end.
    data.made_with = e.used_style_handle();
    data.changes = drawing.changes;

    data.outline = make_outline(v, e, drawing.view_box.size());
    data.matrix = turned_about_origin(v, e, drawing.view_box);
    if (e.tag == tag::use) {
        const attribute_lengths lengths(v, e, e.attributes(), drawing.view_box.size());
        gool::affine_t moved = gool::affine_t::translation(lengths.x(attr::x), lengths.y(attr::y));
        data.copy = copy_referenced(v, e);
        if (data.copy) svg_root_of(v, root).has_copies = true;
        data.copy_clip = data.copy ? get_copy_clip(v, e, *data.copy, drawing.view_box.size()) : gool::rectf();
        if (data.copy) moved = get_copy_transform(v, e, *data.copy, drawing.view_box.size()).multiply(moved);
        // What is copied goes first through the copy's own transform, then is moved by x and y,
        // and last goes through the transform of the USE element. With x = 10 and a scale of 2
        // about 0, the copy's 0 lands at 20, not at 10.
        data.matrix = moved.multiply(data.matrix);
    }
    if (!data.outline) return data;
    const svg_paint_style& paint = *s.svg;
    // The bounds are those of the bare outline, without its stroke. Servers in bounding-box units
    // are stretched over them, for the fill and the stroke alike.
    const gool::rectf bounds = data.outline->bounds();
    data.fill = make_brush(v, e, paint.fill, paint.fill_url, paint.fill_gradient.get(), paint.fill_opacity, bounds);
    data.stroke =
        make_brush(v, e, paint.stroke, paint.stroke_url, paint.stroke_gradient.get(), paint.stroke_opacity, bounds);
    apply_stroke_style(v, e, drawing.view_box.size(), data);
    // From here on, a stroke without width counts as none, also in the test for a missing paint
    // below. A shape with only such a stroke is thus filled with the text's colour.
    if (data.stroke_width <= 0) data.stroke = nullptr;
    // Shapes that nobody gives a paint have the text's colour.
    const bool has_paint = paint.fill.is_defined() || !paint.fill_url.is_empty() || paint.fill_gradient;
    if (!has_paint && !data.stroke) data.fill = make_brush(v, e, s.color, {}, nullptr, paint.fill_opacity, bounds);
    return data;
}

namespace {

// ---- Boxes of HTML

// From the top of the content box to where the "y" attribute points.
int get_baseline_offset(view& v, element& e) {
    const layout::line_box line = layout::get_line_box(v, e);
    // place_box takes the answer away from y. Without margins and insets, an ascent of 12 and a
    // descent of 4 give 12 for the baseline, 8 for the middle and 16 for the bottom.
    const int above = e.layout().outer_insets().top + e.layout().margins.top, height = line.ascent + line.descent;
    switch (e.used_style().vertical_align.or_default(vertical_align::baseline)) {
        case vertical_align::top:
        case vertical_align::text_top: return above;
        case vertical_align::middle: return height / 2 - above;
        case vertical_align::bottom:
        case vertical_align::text_bottom: return height - above;
        default: return line.ascent - above;
    }
}

// Laid out as wide as its content, and put where its attributes say. Boxes are measured in whole device pixels; answers
// what is missing to the true place.
gool::pointf place_box(view& v, element& e) {
    // Has to run before anyone reads the layout position of a box in a drawing, since that is set
    // here. An element without a box is left as it is and answers zero.
    e.ensure_layout(v);
    if (!e.has_box()) return {};
    // What counts is the drawing around the element, so the search begins at its parent, even
    // where the element is an inner drawing itself.
    element* root = e.style_parent() ? find_svg_root(*e.style_parent()) : nullptr;
    const gool::sizef plane = root ? svg_root_of(v, *root).view_box.size() : gool::sizef();
    const attribute_lengths lengths(v, e, e.attributes(), plane);
    // Whoever lays out the page around it knows nothing of the width that a text has here.
    const bool is_in_place =
        e.is_layout_valid() && (e.tag != tag::text || e.layout().width == layout::get_shrink_to_fit_width(v, e, 0));
    if (!is_in_place) {
        layout::compute_horizontal_insets(v, e, {});
        layout::compute_vertical_insets(v, e, {});
        if (e.tag == tag::svg) {
            // Where it says nothing, it is as large as the drawing around it.
            const gool::pointf size =
                v.dips_to_pixels_f(e.has_attribute(attr::width) ? lengths.x(attr::width) : plane.width,
                                   e.has_attribute(attr::height) ? lengths.y(attr::height) : plane.height);
            e.set_width(v, to_whole(size.x + 0.5f));
            e.set_height(v, to_whole(size.y + 0.5f));
        } else {
            e.set_width(v, layout::get_shrink_to_fit_width(v, e, 0));
            e.set_height(v, layout::get_used_height(v, e, {}));
        }
    }
    static const int dx = attr::id_of_name("dx"), dy = attr::id_of_name("dy");
    gool::pointf at = v.dips_to_pixels_f(lengths.x(attr::x) + lengths.x(dx), lengths.y(attr::y) + lengths.y(dy));
    if (e.tag == tag::text) {
        const text_flow* text = ensure_text(v, e);
        const float width = text && text->paragraph ? text->paragraph->max_content_width() : float(e.layout().width);
        const int side = e.used_style().svg->text_anchor.or_default();
        const bool is_rtl = e.used_style().direction == direction::rtl;
        // With x = 100 and a text 40 wide, the middle anchor puts its left edge at 80 and the end
        // anchor at 60. From right to left the sides change places: the start anchor gives 60 and
        // the end anchor 100.
        at.x -= side == text_anchor::middle ? width / 2 : (side == text_anchor::end) != is_rtl ? width : 0;
        at.y -= float(get_baseline_offset(v, e));
    }
    const int x = to_whole(at.x), y = to_whole(at.y);
    // The layout keeps whole pixels only. For a place of 10.25 that is kept as 10, the answer is
    // 0.25, which paint_box adds to its transform so that the box doesn't jump.
    e.set_layout_position(x, y);
    return {at.x - float(x), at.y - float(y)};
}

// ---- What a container holds

enum class part { drawn, box, container, ignored };

// Definitions show only where something refers to them.
bool is_definition(int tag) {
    static const int others[] = {tag::id_of_name("clippath"), tag::id_of_name("pattern"), tag::id_of_name("symbol"),
                                 tag::id_of_name("marker"),   tag::id_of_name("filter"),  tag::id_of_name("metadata"),
                                 tag::id_of_name("desc")};
    return tag == tag::defs || tag == tag::mask || tag == tag::lineargradient || tag == tag::radialgradient ||
           std::find(std::begin(others), std::end(others), tag) != std::end(others);
}

// Hidden elements and definitions are sorted out before any layout is made for them. An element
// that is neither part of SVG nor has a block of its own is a container: each_part looks through
// it as if its children stood in its place.
part part_of(view& v, element& e) {
    if (is_definition(e.tag) || e.is_hidden(v)) return part::ignored;
    e.ensure_layout(v);
    if (e.is_svg_element()) return part::drawn;
    return e.has_box() && e.used_style().display != display::inline_ ? part::box : part::container;
}

// What a switch asks of its alternatives.
bool is_for_here(const element& e) {
    static const int required_extensions = attr::id_of_name("requiredextensions"),
                     system_language = attr::id_of_name("systemlanguage");
    // Any required extension at all rules the alternative out.
    if (!e.get_attribute(required_extensions).is_empty()) return false;
    if (!e.has_attribute(system_language)) return true;
    const tool::ustring wanted = e.get_attribute(system_language).to_lower();
    tool::ustring own = u"en", country;
    tool::get_user_language(own, country);
    // One entry that begins with the user's language is enough: of "fr, en-US", the second fits a
    // user of "en". An empty list fits nobody.
    for (tool::wchars rest = wanted; !rest.is_empty();) {
        if (rest.chop(u',').trim().starts_with(own)) return true;
    }
    return false;
}

// Tells the visitor of every part until it answers true: in the order of painting, or from the top down.
enum class order { painting, hitting };
// The visitor gets only drawn parts and boxes, because containers are walked through here. Once it
// answers true, the walk ends on all levels. Hit tests begin at the last child, as that one is
// painted over the others.
template <class Visit>
bool each_part(view& v, element& container, order o, Visit&& visit) {
    // A USE element shows the children of its copy in place of its own. The copy is only looked up
    // here, not made, so data_of has to have run for the element before. The handle keeps the copy
    // while its children are visited.
    const auto* data =
        container.tag == tag::use ? tool::as<svg_element_data>(container.layout().flow_state.get()) : nullptr;
    const tool::handle<element> copy = data ? data->copy : nullptr;
    const element& parent = copy ? *copy : container;
    // A switch takes the first alternative that fits, whatever the order of the walk, so it is
    // always read forwards.
    const bool goes_up = o == order::painting || container.tag == tag::switch_;
    // Scripts that paint may take away any of them.
    for (size_t i = 0; i < parent.children().size(); ++i) {
        // The list is fetched again in each round and its size read again, as a visit may have
        // changed both. The handle keeps the child itself until its visit is over.
        const tool::slice<tool::handle<node>> children = parent.children();
        const tool::handle<element> e = children[goes_up ? i : children.size() - 1 - i]->as_element();
        if (!e) continue;
        // Of its alternatives, a switch shows the first group, or else the first that it can.
        if (container.tag == tag::switch_) {
            if (e->tag != tag::g && container.has_child_with_tag(tag::g)) continue;
            const part kind = part_of(v, *e);
            if (kind == part::ignored || !is_for_here(*e)) continue;
            // The return ends the loop even if the visitor answers false: one alternative is
            // shown, and no other is tried after it.
            return kind == part::container ? each_part(v, *e, o, visit) : visit(*e, kind);
        }
        const part kind = part_of(v, *e);
        if (kind == part::ignored) continue;
        if (kind == part::container ? each_part(v, *e, o, visit) : visit(*e, kind)) return true;
    }
    return false;
}

// Goes by the position in the layout, so place_box has to come first, and the fraction that it
// answers isn't in this box.
gool::rectf box_of(const view& v, const element& e) {
    const gool::rectf box = e.layout().border_box().to_rectf();
    const gool::pointf from = v.pixels_to_dips(box.left, box.top), to = v.pixels_to_dips(box.right, box.bottom);
    return {from.x, from.y, to.x, to.y};
}

// Everything that an element covers, in its own plane: with its children, and perhaps with its strokes.
gool::rectf get_bounds(view& v, element& e, element& root, bool with_strokes) {
    // A mitred corner can reach out from the outline by half the stroke's width times the miter
    // limit. A stroke 2 wide with a limit of 4 adds 4 on each side, which is more than most
    // corners need but never cuts one off.
    const svg_element_data& data = data_of(v, e, root);
    gool::rectf all;
    if (data.outline)
        all =
            data.outline->bounds().inflated(with_strokes && data.stroke ? data.stroke_width * data.miter_limit / 2 : 0);
    each_part(v, e, order::painting, [&](element& child, part kind) {
        if (kind == part::box) {
            place_box(v, child);
            all = all.unite(box_of(v, child));
        } else {
            // The child's bounds are in its own plane, and its matrix brings them to the plane of
            // this element.
            all = all.unite(data_of(v, child, root).matrix.map_box(get_bounds(v, child, root, with_strokes)));
        }
        return false;
    });
    return all;
}

void paint_parts(view&, element& container, element& root, gool::graphics&);

// Only for data with an outline. The brushes and dashes stay set on the canvas until the state
// guard of paint_element takes them back. Markers come last, so they lie over the stroke.
void paint_shape(view& v, element& e, const svg_element_data& data, gool::graphics& g) {
    g.set_fill_brush(open_tile::paid(data.fill));
    g.set_stroke(open_tile::paid(data.stroke), data.stroke_width, data.line_cap, data.line_join, data.miter_limit);
    if (!data.dash_array.is_empty()) g.set_dash_pattern(data.dash_array, data.dash_offset);
    g.draw_path(*data.outline, gool::paint_mode::both);
    paint_markers(v, e, data, g);
}

void paint_element(view& v, element& e, element& root, gool::graphics& g) {
    // Where the style leaves the visibility unset, the elements around decide, and hidden_scope
    // hands that on to what is painted within. A visible child of an unseen group can so still
    // appear.
    const auto visibility = e.used_style(v).visibility;
    // What it holds may still be seen.
    const bool is_unseen = visibility.is_set() ? visibility != visibility::visible : is_in_hidden();
    if (tool::patience::is_over_for_page() || e.is_hidden(v) || (is_unseen && e.children().is_empty())) return;
    const hidden_scope hiding(is_unseen);
    // A handle rather than a reference, so that the data last until the end of the painting even
    // if the layout lets go of them while the children are painted.
    const tool::handle<svg_element_data> data = &data_of(v, e, root);
    const style& s = e.used_style();
    const int opacity = s.opacity.or_opaque();
    const bool is_masked = has_mask(s);
    if (!opacity || (is_masked && is_lost_in_masks())) return;
    gool::state_guard state(g);
    // The matrix goes first, since the clips and the areas of layers below are measured in the
    // element's own plane.
    if (!data->matrix.is_identity()) g.multiply_transform(data->matrix);
    if (!data->copy_clip.is_empty()) g.clip_rect(data->copy_clip);
    // Asked for only where needed, as a group has to measure all its children for it. Strokes
    // aren't counted in.
    auto box = [&] { return data->outline ? data->outline->bounds() : get_bounds(v, e, root, false); };
    if (s.rare.is_set() && s.rare->clip_path.is_defined()) {
        if (const tool::handle<gool::path> shape = get_clip_shape(v, e, box())) g.clip_path(*shape);
    }
    constexpr float farthest_filter = 100;  // blurs and shadows reach out
    // Declared after the state guard and so destroyed before it: the layer ends while the matrix
    // and the clips of the element still hold.
    std::optional<gool::layer> layer;
    const bool is_filtered = s.filter && !s.filter->items.is_empty();
    // A fill and a stroke overlap by half the stroke's width. If each were faded by itself, the
    // fill would shine through the stroke, so a shape with both gets a layer as soon as it isn't
    // opaque. One with only one of them, and without children, can have the opacity set on the
    // canvas.
    const bool is_group = is_masked || is_filtered;
    // What is drawn at once needs no layer.
    if (!is_group && data->outline && !(data->fill && data->stroke) && e.children().is_empty())
        g.set_opacity(float(opacity) / 255);
    else if (is_group || opacity < 255) {
        const tool::handle<gool::filter_graph_builder> filter =
            is_filtered ? make_filter(v, e, g, *s.filter, box()) : nullptr;
        // The layer has to hold the strokes too, and with a filter also the filter's area and some
        // room around both, or their edges would be cut off.
        gool::rectf area = get_bounds(v, e, root, true);
        if (filter) area = area.unite(get_filter_area(v, e, *s.filter, box())).inflated(farthest_filter);
        layer.emplace(g, area, opacity, filter.get());
    }
    if (data->outline && !is_unseen) paint_shape(v, e, *data, g);
    paint_parts(v, e, root, g);
    // Comes after all painting and while the layer is open. A mask always brings a layer with it,
    // so what is cut is this element's own picture and not what lies beneath it.
    if (is_masked) cut_to_mask(v, e, g, box(), get_bounds(v, e, root, true));
}

void paint_box(view& v, element& e, gool::graphics& g) {
    if (e.tag == tag::text && !e.children().is_empty()) {
        element* root = find_svg_root(e);
        // A text that falls into pieces is painted piece by piece within its own transform, and
        // each piece is placed as a box of its own. One without pieces goes on below as a whole.
        const tool::array<tool::handle<element>> pieces =
            get_text_pieces(v, e, root ? svg_root_of(v, *root).view_box.size() : gool::sizef());
        if (!pieces.is_empty()) {
            gool::state_guard state(g);
            g.multiply_transform(transform_of(v, e));
            for (const tool::handle<element>& piece : pieces) paint_box(v, *piece, g);
            return;
        }
    }
    // Boxes draw in device pixels, so the canvas is scaled until one of its units is one pixel: at
    // two pixels to the unit, by 0.5. place_box comes first, as the position read below is the one
    // it sets.
    const gool::pointf rest = place_box(v, e), unit = v.pixels_to_dips(1, 1);
    gool::state_guard state(g);
    g.multiply_transform(transform_of(v, e));
    g.scale(unit.x, unit.y);
    g.translate(rest.x, rest.y);
    const gool::point at{e.layout().x, e.layout().y};
    // The visible part is known in device pixels only, which the canvas keeps to.
    const gool::rect area = get_paint_box(v, e).translated(at);
    tool::auto_state visible(g.clip_box, area);
    const svg_paint_style& paint = *e.used_style().svg;
    // Only a text filled from a server needs this. No colour is handed over, so when the server
    // makes nothing the brush is null and the text is drawn in the usual way.
    const tool::handle<gool::brush> brush =
        e.tag == tag::text && !paint.fill_url.is_empty()
            ? open_tile::paid(make_brush(v, e, {}, paint.fill_url, nullptr, paint.fill_opacity, box_of(v, e)))
            : nullptr;
    if (!brush) return e.draw(v, g, at);
    // The brush shows where the letters are.
    const gool::layer letters(g, area.to_rectf());
    e.draw(v, g, at);
    // This layer keeps the brush only where the layer below it has letters, and it ends first,
    // being declared last. Drawn straight on the canvas, the brush would show wherever anything
    // had been painted before.
    const gool::layer ink(g, area.to_rectf(), 255, nullptr, gool::composite::source_in);
    // The brush is made in units of the drawing, so the canvas goes back to them and the area is
    // converted: at 0.5 units to the pixel, 20 to 120 pixels become 10 to 60.
    g.scale(1 / unit.x, 1 / unit.y);
    g.set_fill_brush(brush);
    g.rectangle(
        {float(area.left) * unit.x, float(area.top) * unit.y, float(area.right) * unit.x, float(area.bottom) * unit.y},
        gool::paint_mode::fill);
}

void paint_parts(view& v, element& container, element& root, gool::graphics& g) {
    // each_part hands on no containers and nothing ignored, so whatever isn't drawn here is a box.
    // Answering false lets the walk go on to the end.
    each_part(v, container, order::painting, [&](element& child, part kind) {
        if (kind == part::drawn)
            paint_element(v, child, root, g);
        else
            paint_box(v, child, g);
        return false;
    });
}

}  // namespace

void each_drawn_child(view& v, element& container, const std::function<void(element&)>& visit) {
    each_part(v, container, order::painting, [&](element& child, part kind) {
        if (kind == part::drawn) visit(child);
        return false;
    });
}

// Paints the children only. The container's own matrix, opacity and clip aren't applied, and
// outside a drawing nothing happens.
void paint_children(view& v, element& container, gool::graphics& g) {
    if (element* root = find_svg_root(container)) paint_parts(v, container, *root, g);
}

// ---- Places

namespace {

// In the plane of its container.
gool::rectf get_placed_box(view& v, element& e, element& root) {
    const part kind = part_of(v, e);
    if (kind == part::drawn) return data_of(v, e, root).matrix.map_box(get_bounds(v, e, root, false));
    if (kind != part::box) return {};
    const tool::array<tool::handle<element>> pieces = e.tag == tag::text
                                                          ? get_text_pieces(v, e, svg_root_of(v, root).view_box.size())
                                                          : tool::array<tool::handle<element>>();
    // Each piece has a transform of its own within that of the text, so the pieces are mapped and
    // united first, and the text's transform is applied to the whole.
    gool::rectf box;
    for (const tool::handle<element>& piece : pieces) {
        place_box(v, *piece);
        box = box.unite(transform_of(v, *piece).map_box(box_of(v, *piece)));
    }
    if (pieces.is_empty()) place_box(v, e), box = box_of(v, e);
    return transform_of(v, e).map_box(box);
}

}  // namespace

// Climbs from the element to the outermost drawing and maps the box through each plane on the way.
// When it succeeds, the drawing it hands back is the outermost one, not the nearest.
bool find_seen_box(view& v, element& e, element*& drawing, gool::rectf& box) {
    drawing = e.style_parent() ? find_svg_root(*e.style_parent()) : nullptr;
    if (!drawing) return false;
    svg_view_transform(v, *drawing);
    box = get_placed_box(v, e, *drawing);
    for (element* at = e.style_parent(); at; at = at->style_parent()) {
        at->ensure_layout(v);
        if (at->is_svg_element()) box = data_of(v, *at, *drawing).matrix.map_box(box);
        if (at != drawing) continue;
        box = svg_view_transform(v, *at).map_box(box);
        element* outer = at->style_parent() ? find_svg_root(*at->style_parent()) : nullptr;
        if (!outer) return true;
        // One drawing stands in another.
        place_box(v, *at);
        const gool::pointf corner{float(at->layout().x), float(at->layout().y)}, unit = v.pixels_to_dips(1, 1);
        // The box is in pixels of the inner drawing's content, and has to be in units of the outer
        // one. With the corner at 20 and 0.5 units to the pixel, a left edge of 40 becomes (40 +
        // 20) × 0.5 = 30.
        box = {(box.left + corner.x) * unit.x, (box.top + corner.y) * unit.y, (box.right + corner.x) * unit.x,
               (box.bottom + corner.y) * unit.y};
        // From here on, data_of and the test for the end of a drawing go by the outer one.
        drawing = outer;
    }
    return false;
}

// ---- Hit tests

namespace {

element* find_part_at(view& v, element& container, element& root, gool::pointf p, int mode);

element* hit_element(view& v, element& e, element& root, gool::pointf p, int mode) {
    const svg_element_data& data = data_of(v, e, root);
    gool::affine_t back;
    // A matrix without an inverse, such as a scale by 0, flattens the element to nothing, so no
    // point can hit it.
    if (!e.is_visible(v) || !data.matrix.invert(back)) return nullptr;
    p = back.map(p);
    const bool is_inside = data.outline && data.outline->fill_contains(p.x, p.y);
    // An outline that clips its content also hides the children beyond it from the point.
    if (data.outline && !is_inside && e.used_style().clips_overflow()) return nullptr;
    // Children lie over their parent and are asked first. What is hit in a copy answers with the
    // USE element, because the copy only stands in for something else.
    if (element* child = find_part_at(v, e, root, p, mode)) return e.tag == tag::use ? &e : child;
    return is_inside ? &e : nullptr;
}

element* find_part_at(view& v, element& container, element& root, gool::pointf p, int mode) {
    element* found = nullptr;
    each_part(v, container, order::hitting, [&](element& child, part kind) {
        if (kind == part::drawn) {
            found = hit_element(v, child, root, p, mode);
        } else {
            // A box wants the point in device pixels and counted from its own corner, which is the
            // position that the layout holds.
            const gool::pointf at = v.dips_to_pixels_f(p.x, p.y);
            found = child.element_at_point(
                v, gool::point{to_whole(at.x), to_whole(at.y)} - gool::point{child.layout().x, child.layout().y}, mode);
        }
        // Stops at the first hit, so that a part further below can't replace it.
        return found != nullptr;
    });
    return found;
}

}  // namespace

element* find_element_at(view& v, element& container, gool::pointf p, int mode) {
    element* root = find_svg_root(container);
    return root ? find_part_at(v, container, *root, p, mode) : nullptr;
}

}  // namespace html::svg
