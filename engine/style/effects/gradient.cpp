/*
 * Compares and hashes CSS gradients and completes their stops, without knowing the box they will
 * fill. The derived classes ask the base first in equals() and is_compatible(): the base compares
 * the kinds, and it is this that makes the cast to their own type valid. equals() asks for the
 * same values, is_compatible() for the same structure with other values, as an animation needs it.
 * hash() may give different gradients one number and leaves it to equals() to part them.
 * resolve_stop_positions() changes the stops in place, so it has to run before a style shares the
 * gradient.
 */
#include "style/effects/gradient.h"

#include "foundation/hashes.h"

#include <bit>

namespace html {

namespace {

// An unset number counts as 0 here, so a stop without a position equals one at 0, and hash_of()
// gives the two one hash.
float or_zero(float n) { return n == gool::unset_float ? 0 : n; }
uint32_t hash_of(float n) { return tool::hash_uint32(std::bit_cast<uint32_t>(or_zero(n))); }
bool is_given(float n) { return n != gool::unset_float; }
bool both_or_neither(const size_v& a, const size_v& b) { return a.is_defined() == b.is_defined(); }

}  // namespace

bool operator==(const color_stop& a, const color_stop& b) {
    return a.color == b.color && or_zero(a.position) == or_zero(b.position) && a.distance == b.distance &&
           a.is_hint == b.is_hint;
}

bool gradient::equals(const gradient& other) const {
    return get_kind() == other.get_kind() && is_repeating == other.is_repeating && stops == other.stops &&
           space == other.space && hues == other.hues;
}
bool gradient::is_compatible(const gradient& other) const {
    return get_kind() == other.get_kind() && is_repeating == other.is_repeating && stops.size() == other.stops.size();
}

uint32_t gradient::hash() const {
    // Kinds go from 0 to 3, so adding 4 for a repeating one keeps the sums apart: a repeating
    // conic gradient gives 3 + 4 = 7. Hints, mixing space and hue way stay out of the hash.
    uint32_t h = tool::hash_combine(uint32_t(get_kind()) + is_repeating * 4, uint32_t(stops.size()));
    for (const color_stop& stop : stops)
        h = tool::hash_combine(h, stop.color.hash() ^ hash_of(stop.position) ^ stop.distance.hash());
    return h;
}

tool::value gradient::to_value() const {
    switch (get_kind()) {
        case kind::linear: return tool::value::make_function(u"linear-gradient");
        case kind::radial: return tool::value::make_function(u"radial-gradient");
        case kind::conic: return tool::value::make_function(u"conic-gradient");
        case kind::none: break;
    }
    return tool::value::make_null(tool::value::none);
}

bool gradient::has_distances() const {
    return std::any_of(stops.begin(), stops.end(), [](const color_stop& s) { return s.distance.is_defined(); });
}

bool gradient::is_opaque() const {
    // One translucent stop makes this false. Without stops it is true, and gradient_image reports
    // alpha as the opposite.
    return std::all_of(stops.begin(), stops.end(),
                       [](const color_stop& s) { return s.color.to_color().alpha() == 255; });
}

void gradient::resolve_stop_positions() {
    if (stops.is_empty()) return;
    // The last stop goes first: a single stop without a position gets 1 and counts as given in the
    // next line.
    if (!is_given(stops.back().position)) stops.back().position = 1;
    if (!is_given(stops.front().position)) stops.front().position = 0;
    float reached = -gool::unset_float;
    for (color_stop& stop : stops) {
        // A given position is raised to the highest one before it; stops without one are passed
        // over. 0, 0.6, 0.4, unset, 1 becomes 0, 0.6, 0.6, unset, 1.
        if (is_given(stop.position)) reached = stop.position = std::max(reached, stop.position);
    }
    // A run without positions shares the way between its neighbours.
    for (int i = 1, last = 0; i < stops.size(); ++i) {
        if (!is_given(stops[i].position)) continue;
        // Both ends of the run have positions, since the first and the last stop got theirs above.
        // In that example i = 4 and last = 2, so stop 3 gets 0.6 + 0.4 * 1 / 2 = 0.8.
        float from = stops[last].position, way = stops[i].position - from;
        for (int k = last + 1; k < i; ++k) stops[k].position = from + way * float(k - last) / float(i - last);
        last = i;
    }
}

const tool::handle<const gradient>& null_gradient::instance() {
    static const tool::handle<const gradient> none = new null_gradient;
    return none;
}

bool linear_gradient::equals(const gradient& other) const {
    if (!gradient::equals(other)) return false;
    const auto& o = static_cast<const linear_gradient&>(other);
    // An unset angle differs from an angle of 0 here, while conic_gradient takes them as equal.
    return start_x == o.start_x && start_y == o.start_y && extent_x == o.extent_x && extent_y == o.extent_y &&
           angle == o.angle;
}
bool linear_gradient::is_compatible(const gradient& other) const {
    if (!gradient::is_compatible(other)) return false;
    const auto& o = static_cast<const linear_gradient&>(other);
    // What one gradient gives and the other lacks has no counterpart to blend with. The extents
    // are not asked about.
    return both_or_neither(start_x, o.start_x) && both_or_neither(start_y, o.start_y) &&
           is_given(angle) == is_given(o.angle);
}
uint32_t linear_gradient::hash() const {
    uint32_t h = gradient::hash();
    for (const size_v* length : {&start_x, &start_y, &extent_x, &extent_y}) h = tool::hash_combine(h, length->hash());
    return tool::hash_combine(h, hash_of(angle));
}

bool radial_gradient::equals(const gradient& other) const {
    if (!gradient::equals(other)) return false;
    const auto& o = static_cast<const radial_gradient&>(other);
    return form == o.form && size == o.size && center_x == o.center_x && center_y == o.center_y &&
           radius_x == o.radius_x && radius_y == o.radius_y && from_right == o.from_right &&
           from_bottom == o.from_bottom;
}
bool radial_gradient::is_compatible(const gradient& other) const {
    if (!gradient::is_compatible(other)) return false;
    const auto& o = static_cast<const radial_gradient&>(other);
    // The centers may differ in any way, but form and extent are keywords with no steps between
    // them.
    return form == o.form && size == o.size && both_or_neither(radius_x, o.radius_x) &&
           both_or_neither(radius_y, o.radius_y);
}
uint32_t radial_gradient::hash() const {
    // Extents go from 0 to 3, so the form counts in fours: an ellipse to the farthest corner gives
    // 1 * 4 + 3 = 7.
    uint32_t h = tool::hash_combine(gradient::hash(), uint32_t(form) * 4 + uint32_t(size));
    for (const size_v* length : {&radius_x, &radius_y, &center_x, &center_y}) h = tool::hash_combine(h, length->hash());
    return h;
}

bool conic_gradient::equals(const gradient& other) const {
    if (!gradient::equals(other)) return false;
    const auto& o = static_cast<const conic_gradient&>(other);
    return center_x == o.center_x && center_y == o.center_y && from_right == o.from_right &&
           from_bottom == o.from_bottom && or_zero(angle) == or_zero(o.angle);
}
bool conic_gradient::is_compatible(const gradient& other) const {
    return gradient::is_compatible(other) &&
           is_given(angle) == is_given(static_cast<const conic_gradient&>(other).angle);
}
uint32_t conic_gradient::hash() const {
    return tool::hash_combine(tool::hash_combine(gradient::hash(), center_x.hash() ^ center_y.hash()), hash_of(angle));
}

}  // namespace html
