/*
 * Turns a gradient written as a CSS function into a gradient object, or into null when a part of
 * it isn't understood. The name, freed from its browser prefix and "repeating-", picks one of the
 * geometry functions, which take what they know from the front of the first argument through a
 * shared reader. Whether the reader has taken something decides if that argument was geometry or
 * already the first colour stop; geometry that is half understood refuses the whole. The other
 * arguments then become stops in order, and their positions are resolved at the end unless there
 * are distances among them.
 */
#include "css/values/gradient_syntax.h"

#include "css/values/property_rule.h"

#include <numbers>

namespace html {

using tool::value;

namespace {

size_v percent(double n) { return size_v::of(n, length_unit::percent); }

// The items of the first argument, read from the front; what is left over was no geometry.
class geometry_reader {
public:
    explicit geometry_reader(const value& argument) {
        // "in oklch longer hue" may stand anywhere.
        const tool::slice<value> given = argument.style_items();
        for (size_t i = 0; i < given.size(); ++i) {
            auto is_word = [&](size_t at, tool::wchars word) {
                return at < given.size() && given[at].is_string() && given[at].get_chars() == word;
            };
            // An "in" with nothing behind it names no space and is kept as an ordinary item, which
            // also keeps the ++i below within the list.
            if (!is_word(i, u"in") || i + 1 == given.size()) {
                own_.push(given[i]);
                continue;
            }
            space = gool::mixing_space_named(given[++i].get_chars().view());
            // By now i stands on the space. In "in oklch longer hue" it is 1, so "hue" is at 3 and
            // the way at 2; adding 2 skips both.
            if (is_word(i + 2, u"hue")) {
                if (given[i + 1].is_string()) hues = gool::hue_way_named(given[i + 1].get_chars().view());
                i += 2;
            }
            // A first argument that holds just "in oklch" counts as geometry too, so that it isn't
            // read as a colour stop.
            begun_ = true;
        }
        // Set after the loop, because items_ looks into own_, which may move its storage while it
        // grows.
        items_ = own_;
    }

    std::optional<gool::mixing_space> space;
    std::optional<gool::hue_way> hues;

    bool has_more() const { return !items_.is_empty(); }
    bool has_begun() const { return begun_; }
    const value& peek() const { return items_[0]; }
    bool take_word(tool::wchars word) {
        if (!has_more() || !peek().is_string() || peek().get_chars() != word) return false;
        advance();
        return true;
    }
    bool take_length(size_v& out) {
        const bool is_zero = has_more() && peek().is_number() && peek().get_double() == 0;
        if (is_zero) out = percent(0);
        // Or a calc().
        const bool may_be_length = has_more() && (peek().is(value::kind::length) || peek().get_resource());
        const bool is_length = is_zero || (may_be_length && out.set_from_value(peek(), bare_number::plain));
        if (is_length) advance();
        return is_length;
    }
    bool take_angle(float& out) {
        if (!has_more() || !(peek().is(value::kind::angle) || (peek().is_number() && peek().get_int() == 0)))
            return false;
        out = float(peek().get_angle());
        advance();
        return true;
    }
    // "at" and up to two places, or two sides with a distance each.
    template <class Round>
    void take_center(Round& g) {
        size_v &x = g.center_x, &y = g.center_y;
        if (!take_word(u"at")) return;
        // Four items are two pairs of side and distance, in either order: "bottom 20px right 10px"
        // sets from_bottom with y = 20px, then from_right with x = 10px.
        if (items_.size() == 4) {
            for (int i = 0; i < 2; ++i) {
                const bool is_right = take_word(u"right"), is_bottom = take_word(u"bottom");
                if (is_right || take_word(u"left"))
                    g.from_right = is_right, take_length(x);
                else if (is_bottom || take_word(u"top"))
                    g.from_bottom = is_bottom, take_length(y);
            }
            return;
        }
        // Without a side to tell, the first place is x and the next y. "top" and "bottom" don't
        // move on, so in "top center" the centre still goes to x. A single place leaves the other
        // at the 50% set by the caller.
        bool y_is_next = false;
        for (int i = 0; i < 2 && has_more(); ++i) {
            if (take_length(y_is_next ? y : x))
                y_is_next = true;
            else if (take_word(u"left"))
                x = percent(0), y_is_next = true;
            else if (take_word(u"right"))
                x = percent(100), y_is_next = true;
            else if (take_word(u"top"))
                y = percent(0);
            else if (take_word(u"bottom"))
                y = percent(100);
            else if (take_word(u"center"))
                (y_is_next ? y : x) = percent(50), y_is_next = true;
            else
                return;
        }
    }

private:
    void advance() {
        items_ = items_.skip(1);
        begun_ = true;
    }
    tool::array<value> own_;
    tool::slice<value> items_;
    bool begun_ = false;
};

// As browsers had it first: from a side, or with angles that count from the right.
tool::handle<gradient> read_old_linear(geometry_reader& in) {
    tool::handle<linear_gradient> g = new linear_gradient;
    if (in.take_angle(g->angle)) {
        // The old angles start at the right and turn against the clock, the new ones start at the
        // top and turn with it: 0 degrees becomes 90, and 90 becomes 0.
        g->angle = std::numbers::pi_v<float> / 2 - g->angle;
        return g;
    }
    // Here a side is where the line starts, so "left" is 0%, whereas "to left" in read_linear
    // starts at 100%.
    while (in.has_more()) {
        if (in.take_word(u"left"))
            g->start_x = percent(0);
        else if (in.take_word(u"right"))
            g->start_x = percent(100);
        else if (in.take_word(u"top"))
            g->start_y = percent(0);
        else if (in.take_word(u"bottom"))
            g->start_y = percent(100);
        else
            return g;
    }
    if (!g->start_x.is_defined()) g->start_x = percent(50);
    if (!g->start_y.is_defined()) g->start_y = percent(50);
    return g;
}

tool::handle<gradient> read_linear(geometry_reader& in) {
    tool::handle<linear_gradient> g = new linear_gradient;
    if (!in.take_word(u"to")) {
        in.take_angle(g->angle);
        return g;
    }
    // The line starts opposite to where it leads.
    while (in.has_more()) {
        if (!g->start_x.is_defined() && in.take_word(u"left"))
            g->start_x = percent(100);
        else if (!g->start_x.is_defined() && in.take_word(u"right"))
            g->start_x = percent(0);
        else if (!g->start_y.is_defined() && in.take_word(u"top"))
            g->start_y = percent(100);
        else if (!g->start_y.is_defined() && in.take_word(u"bottom"))
            g->start_y = percent(0);
        else
            return nullptr;
    }
    if (!g->start_x.is_defined() && !g->start_y.is_defined()) return nullptr;
    if (!g->start_x.is_defined()) g->start_x = percent(50);
    if (!g->start_y.is_defined()) g->start_y = percent(50);
    return g;
}

tool::handle<gradient> read_radial(geometry_reader& in) {
    tool::handle<radial_gradient> g = new radial_gradient;
    g->center_x = g->center_y = percent(50);
    // The shape has to stand before the size and both before "at"; words in another order stay in
    // the reader, and parse_gradient refuses them.
    if (in.take_word(u"circle"))
        g->form = radial_gradient::shape::circle;
    else
        in.take_word(u"ellipse");
    using extent = radial_gradient::extent;
    if (in.take_word(u"closest-side") || in.take_word(u"contain"))
        g->size = extent::closest_side;
    else if (in.take_word(u"closest-corner"))
        g->size = extent::closest_corner;
    else if (in.take_word(u"farthest-side"))
        g->size = extent::farthest_side;
    else if (in.take_word(u"farthest-corner") || in.take_word(u"cover"))
        g->size = extent::farthest_corner;
    else if (in.take_length(g->radius_x)) {
        g->radius_y = g->radius_x;
        if (g->form == radial_gradient::shape::ellipse) in.take_length(g->radius_y);
        if (g->radius_x.value() < 0 || g->radius_y.value() < 0) return nullptr;
    }
    in.take_center(*g);
    return g;
}

tool::handle<gradient> read_conic(geometry_reader& in) {
    tool::handle<conic_gradient> g = new conic_gradient;
    g->center_x = g->center_y = percent(50);
    if (in.take_word(u"from")) in.take_angle(g->angle);
    in.take_center(*g);
    return g;
}

bool read_position(const value& v, float& out) {
    // Positions are parts of the whole: 25% is 25000 thousandths, which divided by 100000 gives
    // 0.25. An angle is divided by a full turn in radians, so 90 degrees give 0.25 too.
    if (v.is(value::kind::length) && v.units() == uint32_t(length_unit::percent))
        return out = float(v.length_thousandths()) / 100000, true;
    if (v.is(value::kind::angle)) return out = float(v.get_angle() / 6.283185307179586), true;
    if (v.is_number() && v.get_double() == 0) return out = 0, true;
    return false;
}

// A length such as 20px has no share of the whole as yet, so it is kept as a distance instead.
bool read_place(const value& v, color_stop& out) {
    return read_position(v, out.position) || (!v.is_string() && !v.is_number() && !v.is(value::kind::null) &&
                                              out.distance.set_from_value(v, bare_number::plain));
}

// A colour with up to two positions. A position alone is where the colours around it meet half-way.
bool read_stop(gradient& g, const value& stop, const value* next) {
    color_v color;
    tool::slice<value> items = stop.style_items();
    // A hint needs a stop before it and an argument after it, so a position alone at either end
    // isn't taken as one and is tried below as a colour.
    if (color_stop middle; next && !g.stops.is_empty() && items.size() == 1 && read_place(items[0], middle)) {
        if (next->style_items().is_empty() || !set_color(color, next->style_items()[0])) return false;
        middle.color = gool::mix(g.stops.back().color.to_color(), color.to_color(), 0.5f);
        middle.is_hint = true;
        g.stops.push(middle);
        return true;
    }
    if (items.is_empty() || items.size() > 3 || !set_color(color, items[0])) return false;
    if (items.size() == 1) return g.add_stop(gool::unset_float, color), true;
    for (size_t i = 1; i < items.size(); ++i) {
        // There is one stop for each position: "red 10% 30%" becomes two stops of red, at 0.1 and
        // 0.3, and between them the colour stays the same.
        color_stop placed{color, gool::unset_float, {}, false};
        if (!read_place(items[i], placed)) return false;
        g.stops.push(placed);
    }
    return true;
}

}  // namespace

tool::handle<gradient> parse_gradient(const value& v) {
    const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr;
    if (!call || call->params.is_empty()) return nullptr;
    geometry_reader in(call->param(0));
    tool::wchars name = call->name;
    bool is_old = false;
    for (tool::wchars prefix : {tool::wchars(u"-webkit-"), tool::wchars(u"-moz-")}) {
        if (name.starts_with(prefix)) name = name.skip(prefix.length()), is_old = true;
    }
    const bool is_repeating = name.starts_with(u"repeating-");
    if (is_repeating) name = name.skip(10);
    tool::handle<gradient> g = name == u"linear-gradient"   ? is_old ? read_old_linear(in) : read_linear(in)
                                 : name == u"radial-gradient" ? read_radial(in)
                               : name == u"conic-gradient"  ? read_conic(in)
                                                            : nullptr;
    // What can't be placed isn't understood.
    if (!g || (in.has_begun() && in.has_more())) return nullptr;
    g->is_repeating = is_repeating;
    g->space = in.space.value_or(gool::mixing_space::srgb);
    g->hues = in.hues.value_or(gool::hue_way::shorter);
    // has_begun() counts as 1 when the first argument was geometry, so the stops begin after it,
    // and as 0 when it is itself a stop.
    for (int i = in.has_begun(); i < call->params.size(); ++i) {
        const value* next = i + 1 < call->params.size() ? &call->param(i + 1) : nullptr;
        if (!read_stop(*g, call->param(i), next)) return nullptr;
    }
    if (g->stops.is_empty()) return nullptr;
    // A distance can't be set against the other positions before the size is known, so a single
    // one leaves the positions unresolved here.
    if (!g->has_distances()) g->resolve_stop_positions();
    return g;
}

}  // namespace html
