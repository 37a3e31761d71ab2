/*
 * Makes the brushes for paints that refer to a gradient or a pattern by id. make_paint_server
 * finds the element and answers null when it can't be used, which lets the caller turn to a
 * fallback colour. Gradients and patterns both read their attributes through a server_chain, in
 * which the nearest element that has the attribute wins. A pattern is painted once into a picture,
 * which open_tile keeps for later brushes with the same content, and a gradient gets its geometry,
 * transform and stops directly.
 */
#include "layout/svg/svg_paints.h"

#include "dom/document.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "graphics/fit_transform.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_painting.h"
#include "layout/svg/svg_root.h"
#include "layout/svg/svg_shapes.h"
#include "layout/svg/svg_tiles.h"
#include "platform/application.h"
#include "style/computed_style.h"

namespace html::svg {

namespace {

// A gradient or pattern takes what it doesn't say itself from the one that it refers to, and that one from the next.
class server_chain {
public:
    // The server itself is always the first link, so the list is never empty. If two refer to each
    // other, they take turns until the 16 links are full, which does no harm, as the first that
    // fits is taken.
    server_chain(view& v, element& server) : view_(v) {
        constexpr int longest = 16;  // some go in a circle
        for (element* e = &server; e && links_.size() < longest; e = find_referenced(*e)) {
            e->ensure_layout(v);  // its changes come here
            links_.push(e);
        }
    }

    // The first that has the attribute, or the gradient itself.
    element& with(int attribute) const {
        return first([&](const element& e) { return e.has_attribute(attribute); });
    }
    // When no link has the attribute, the answer of with is the first link, so it has to be asked
    // once more.
    bool has(int attribute) const { return with(attribute).has_attribute(attribute); }
    element& with_stops() const {
        return first([](const element& e) { return e.has_child_with_tag(tag::stop); });
    }
    // The first that holds something to draw.
    element& with_content() const {
        return first([](const element& e) {
            return std::any_of(e.children().begin(), e.children().end(), [](const auto& n) { return n->as_element(); });
        });
    }
    // Without the attribute, the length is a share of the unit: .5 gives 150 in a view box 300
    // wide, and .5 in the square of 1 × 1. The unit is passed for both directions, so that x()
    // also serves vertical attributes.
    float length(int attribute, float share, float unit) const {
        const element& e = with(attribute);
        if (!e.has_attribute(attribute)) return share * unit;
        return attribute_lengths(view_, e, e.attributes(), {unit, unit}).x(attribute);
    }

private:
    template <class Test>
    element& first(Test&& test) const {
        for (element* e : links_) {
            if (test(*e)) return *e;
        }
        return *links_[0];
    }

    view& view_;
    tool::array<element*> links_;
};

tool::handle<gool::gradient_brush> place(const server_chain& g, int kind, gool::sizef unit) {
    auto x = [&](int attribute, float share) { return g.length(attribute, share, unit.width); };
    auto y = [&](int attribute, float share) { return g.length(attribute, share, unit.height); };
    if (kind == tag::radialgradient) {
        static const int fx = attr::id_of_name("fx"), fy = attr::id_of_name("fy"), fr = attr::id_of_name("fr");
        const float radius = x(attr::r, .5f);
        tool::handle<gool::radial_brush> brush =
            new gool::radial_brush({x(attr::cx, .5f), y(attr::cy, .5f)}, radius, radius);
        // Set only where some link gives it. Otherwise the focus stays as the constructor left it,
        // while a plain default of 0 would pull it to the corner.
        if (g.has(fx)) brush->focus.x = x(fx, 0);
        if (g.has(fy)) brush->focus.y = y(fy, 0);
        brush->focal_radius = x(fr, 0);
        return brush;
    }
    // With nothing said, the line runs from left to right along the top of the unit.
    return new gool::linear_brush({x(attr::x1, 0), y(attr::y1, 0)}, {x(attr::x2, 1), y(attr::y2, 0)});
}

bool says(const server_chain& source, int attribute, tool::wchars word) {
    return source.with(attribute).get_attribute(attribute).to_slice().equals_ignore_case(word);
}

// Answers an empty tile when the picture can't be painted on. The picture has whole pixels, so a
// width of 10.2 needs 11, but the clip keeps to the true size. The opacity is put on a layer
// around everything, so that overlapping parts of the content fade as one.
known_tile draw_tile(view& v, element& content, const tile_content& tile, float scale) {
    constexpr double largest = 4 << 20;  // the library paints no larger ones
    html::application& application = application::instance();
    const gool::size size{to_whole(std::ceil(tile.size.width)), to_whole(std::ceil(tile.size.height))};
    const tool::handle<gool::image> picture = application.create_drawing_image(size);
    const tool::handle<gool::graphics> g = application.create_graphics_for_image(*picture, gool::color());
    if (!g) return {};
    const gool::state_guard state(*g);
    g->clip_rect(gool::rectf::at({}, tile.size));
    const gool::layer faded(*g, gool::rectf::at({}, tile.size), tile.opacity);
    g->multiply_transform(tile.plane);
    const open_tile open(scale * scale_of(tile.plane));
    paint_children(v, content, *g);
    // The cost grows with the square of the scale: a tile of 100 × 50 at a scale of 2 counts 20000
    // pixels. It is capped at 4194304, and what tiles within this one have cost is added after
    // that.
    const double own = double(tile.size.width) * tile.size.height * scale * scale;
    return {picture, std::min(own, largest) + open.pixels()};
}

// The content of a pattern, drawn once and repeated over the plane of the shape.
tool::handle<gool::brush> make_pattern(view& v, element& shape, element& pattern, const gool::rectf& bounds,
                                       gool::sizef view_box, opacity_v opacity) {
    static const int units = attr::id_of_name("patternunits"), content_units = attr::id_of_name("patterncontentunits"),
                     transform = attr::id_of_name("patterntransform");
    static thread_local int depth = 0;  // what fills a pattern may be filled with it
    constexpr int deepest = 4;
    if (depth == deepest) return nullptr;
    // Counts the patterns that are being made within each other on this thread, and goes back by
    // itself at every return. The fifth gets no brush, which ends a pattern that is filled with
    // itself.
    tool::auto_state deeper(depth, depth + 1);

    if (element* drawing = find_svg_root(pattern)) svg_root_of(v, *drawing).has_copies = true;
    const server_chain source(v, pattern);
    const bool in_user_space = says(source, units, u"userspaceonuse");
    const gool::sizef unit = in_user_space ? view_box : gool::sizef{1, 1};
    // In bounding-box units these are shares of the shape at first, and are stretched below. For a
    // shape from 100 that is 200 wide, an x of .25 and a width of .5 give a tile from 150 to 250.
    gool::rectf tile =
        gool::rectf::at({source.length(attr::x, 0, unit.width), source.length(attr::y, 0, unit.height)},
                        {source.length(attr::width, 0, unit.width), source.length(attr::height, 0, unit.height)});
    if (!in_user_space)
        tile = gool::affine_t::scaling(bounds.width(), bounds.height())
                   .multiply(gool::affine_t::translation(bounds.left, bounds.top))
                   .map_box(tile);
    if (tile.is_empty()) return nullptr;

    gool::affine_t content;  // from its own plane to that of the tile, which begins at 0, 0
    // A view box goes before the content units. Without either, the content is in the plane of the
    // shape and has to be moved back by the tile's corner: what stands at 150 in a tile from 150
    // is painted at 0.
    const element& framed = source.with(attr::viewbox);
    if (const gool::rectf shown = read_view_box(framed.get_attribute(attr::viewbox)); !shown.is_empty())
        content = gool::geom::fit_transform(read_aspect_mode(framed), shown, gool::rectf::at({}, tile.size()));
    else if (says(source, content_units, u"objectboundingbox"))
        content = gool::affine_t::scaling(bounds.width(), bounds.height());
    else
        content = gool::affine_t::translation(-tile.left, -tile.top);

    const gool::affine_t turned = transform_of(v, source.with(transform));
    const float scale = open_tile::scale_at(v, shape) * scale_of(turned);
    // The tile is looked up by this. Where it lies isn't part of it, so a pattern can share one
    // picture between places where its size and content come out the same.
    const tile_content drawn{&pattern, tile.size(), content, opacity.or_opaque()};
    known_tile known = open_tile::find(drawn);
    if (!known.picture) {
        known = draw_tile(v, source.with_content(), drawn, scale);
        if (!known.picture) return nullptr;
        open_tile::keep(drawn, known);
    }
    tool::handle<gool::image_brush> brush = new gool::image_brush(known.picture);
    brush->tile = tile.size();
    // The picture begins at 0, 0, so it is moved to the tile's corner first, and only then turned
    // with the pattern's transform.
    brush->transform = gool::affine_t::translation(tile.left, tile.top).multiply(turned);
    brush->pixels = known.pixels;
    return brush;
}

// Reading the number leaves the rest of the text, where a percent sign may follow: "50%" gives
// 0.5, and "150%" is held at 1. What can't be read is marked as unset, not taken for 0.
float read_offset(tool::wchars text) {
    double offset = 0;
    if (!tool::parse_double(text, offset)) return gool::unset_float;
    if (text.starts_with(u"%")) offset /= 100;
    return float(std::clamp(offset, 0.0, 1.0));
}

}  // namespace

void collect_stops(view& v, const element& gradient, opacity_v opacity, gool::gradient_brush& brush) {
    for (const tool::handle<node>& child : gradient.children()) {
        element* stop = child->as_element();
        if (!stop || stop->tag != tag::stop) continue;
        stop->ensure_layout(v);
        const style& s = stop->used_style(v);
        // The current colour is that of the stop, not of the shape that is painted. A stop without
        // any colour is black. The opacities of the stop and of the paint are both applied.
        const color_v color = s.svg->stop_color.is_current() ? s.color : s.svg->stop_color;
        const gool::color full = color.is_defined() ? color.to_color() : gool::color(0, 0, 0);
        brush.add_stop(read_offset(stop->get_attribute(attr::offset)),
                       full.with_opacity(s.svg->stop_opacity.or_opaque()).with_opacity(opacity.or_opaque()).to_argb());
    }
}

tool::handle<gool::brush> make_paint_server(view& v, element& shape, const tool::string& id, const gool::rectf& bounds,
                                            opacity_v opacity) {
    element* root = find_svg_root(shape);
    const document* page = shape.get_document();
    element* gradient = root && page ? page->find_by_id(tool::utf8::to_wide_string(id), &shape) : nullptr;
    static const int pattern = tag::id_of_name("pattern");
    if (gradient && gradient->tag == pattern)
        return make_pattern(v, shape, *gradient, bounds, svg_root_of(v, *root).view_box.size(), opacity);
    if (!gradient || (gradient->tag != tag::radialgradient && gradient->tag != tag::lineargradient)) return nullptr;

    const server_chain source(v, *gradient);
    const bool in_user_space = says(source, attr::gradientunits, u"userspaceonuse");
    const gool::rectf& view_box = svg_root_of(v, *root).view_box;
    // In bounding-box units, the gradient is drawn in a square of 1 × 1, which is then stretched over the shape.
    tool::handle<gool::gradient_brush> brush =
        place(source, gradient->tag, in_user_space ? view_box.size() : gool::sizef{1, 1});
    brush->as_in_svg = true;
    static const int spread_method = attr::id_of_name("spreadmethod");
    using spread = gool::gradient_brush::spread;
    if (says(source, spread_method, u"reflect")) brush->beyond = spread::mirrored;
    if (says(source, spread_method, u"repeat")) brush->beyond = spread::repeated;
    brush->transform = transform_of(v, source.with(attr::gradienttransform));
    if (!in_user_space) {
        // A box without area can't be stretched over. A horizontal line has no height, so it gets
        // no brush here and the caller's fallback colour takes its turn.
        if (bounds.is_empty()) return nullptr;
        // The gradient's own transform acts first, within the square, and the stretching and
        // moving come after it. For a shape from 100 that is 200 wide, a centre of .5 goes to 100
        // and then to 200.
        brush->transform.multiply(gool::affine_t::scaling(bounds.width(), bounds.height()))
            .multiply(gool::affine_t::translation(bounds.left, bounds.top));
    }
    // The stops come from the first link that has any, which needn't be the one that gives the
    // geometry.
    collect_stops(v, source.with_stops(), opacity, *brush);
    return brush;
}

}  // namespace html::svg
