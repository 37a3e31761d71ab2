/*
 * Turns the name or function of an easing into a plain function pointer with up to four numbers,
 * and evaluates it. The named curves are built from a few ways in, which the templates in, out and
 * in_out mirror and join at compile time. Only bezier and steps read the numbers in the easing;
 * the other curves ignore them. Calls are meant to go through at(), which clamps progress first,
 * as circ_in for one has no real root above 1.
 */
#include "style/easing.h"

#include "foundation/hashes.h"
#include "foundation/text_convert.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace html {

namespace {

using curve = easing::curve;
constexpr float pi = std::numbers::pi_v<float>;

// The curves for a way in; the way out is the same backwards, and in-out has one half of each.
template <int Power>
float power_in(float u) {
    float n = u;
    for (int i = 1; i < Power; ++i) n *= u;
    return n;
}
float sine_in(float u) { return 1 - std::cos(u * pi / 2); }
// Without the test, 0 would give 2 to the power of −10, about 0.001, and the curve would not start
// at 0.
float expo_in(float u) { return u <= 0 ? 0 : std::exp2(10 * (u - 1)); }
float circ_in(float u) { return 1 - std::sqrt(1 - u * u); }
float bounce_out(float u) {
    // Four pieces of one parabola, which meet at 1. As d * d equals k, the first ends at u = 1 / d
    // with the value 1; the second sinks to 0.75 at u = 1.5 / d and is back at 1 at 2 / d.
    constexpr float k = 7.5625f, d = 2.75f;
    if (u < 1 / d) return k * u * u;
    if (u < 2 / d) return u -= 1.5f / d, k * u * u + 0.75f;
    if (u < 2.5f / d) return u -= 2.25f / d, k * u * u + 0.9375f;
    return u -= 2.625f / d, k * u * u + 0.984375f;
}
float bounce_in(float u) { return 1 - bounce_out(1 - u); }
// How far the curve reaches back before it sets off.
template <int Strength>
float back_in(float u) {
    // With Strength 1, u = 0.5 gives 0.25 * (1.35 − 1.70), about −0.09. Results are not clamped,
    // so callers must cope with values outside 0 to 1.
    constexpr float k = 1.70158f * Strength;
    return u * u * ((k + 1) * u - k);
}
template <int Strength>
float back_in_out(float u) {
    constexpr float k = 2.5949094f * Strength;
    float t = 2 * u;
    if (t < 1) return t * t * ((k + 1) * t - k) / 2;
    t -= 2;
    return (t * t * ((k + 1) * t + k) + 2) / 2;
}
float elastic_in(float u) {
    // The ends are returned as they are, since the formula leaves a small remainder at 0.
    if (u <= 0 || u >= 1) return u;
    constexpr float period = 0.3f;
    return -std::exp2(10 * (u - 1)) * std::sin((u - 1 - period / 4) * 2 * pi / period);
}
float elastic_in_out(float u) {
    if (u <= 0 || u >= 1) return u;
    constexpr float period = 0.45f;
    // The halves meet at 0.5: for t = 0 the wave is −1, which makes 1 / 2 on one side and −1 / 2 +
    // 1 on the other.
    float t = 2 * u - 1, wave = std::sin((t - period / 4) * 2 * pi / period);
    return t < 0 ? -std::exp2(10 * t) * wave / 2 : std::exp2(-10 * t) * wave / 2 + 1;
}

using way_in = float (*)(float);
template <way_in In>
float in(const easing&, float u) {
    return In(u);
}
template <way_in In>
float out(const easing&, float u) {
    return 1 - In(1 - u);
}
template <way_in In>
float in_out(const easing&, float u) {
    // With power_in<2>, 0.25 gives 0.25 / 2 = 0.125, and 0.75 gives 1 − 0.125 = 0.875.
    return u < 0.5f ? In(2 * u) / 2 : 1 - In(2 - 2 * u) / 2;
}

float at_once(const easing&, float) { return 1; }
float linear(const easing&, float u) { return u; }

float bezier(const easing& e, float u) {
    if (e.x1 == e.y1 && e.x2 == e.y2) return u;
    auto point = [](float p1, float p2, float h) {
        return (((1 - 3 * p2 + 3 * p1) * h + 3 * p2 - 6 * p1) * h + 3 * p1) * h;
    };
    auto slope = [](float p1, float p2, float h) {
        return (3 * (1 - 3 * p2 + 3 * p1) * h + 2 * (3 * p2 - 6 * p1)) * h + 3 * p1;
    };
    constexpr float close_enough = 1e-4f;
    // x and y both depend on a parameter h, so the h whose x is u must be found before y can be
    // read. A slope of 0 ends the search early, as the step would divide by it.
    float h = u;
    for (int step = 0; step < 4; ++step) {
        float d = slope(e.x1, e.x2, h);
        if (d == 0) break;
        h -= (point(e.x1, e.x2, h) - u) / d;
    }
    // Where the curve is flat, Newton's steps lead away from the place.
    if (!(std::abs(point(e.x1, e.x2, h) - u) < close_enough && h >= 0 && h <= 1)) {
        // Twenty halvings bring h to within about a millionth. They rely on x growing with h,
        // which holds while x1 and x2 lie in 0 to 1.
        float low = 0, high = 1;
        for (int step = 0; step < 20; ++step) {
            h = (low + high) / 2;
            (point(e.x1, e.x2, h) < u ? low : high) = h;
        }
    }
    return point(e.y1, e.y2, h);
}

// x1: how many steps, y1: whether there is one at the start, x2: at the end.
float steps(const easing& e, float u) {
    // Four steps with a jump at the end make 4 + 0 + 1 − 1 = 4 jumps, so u = 0.3 gives floor(1.2)
    // / 4 = 0.25. A single step with neither jump makes 0 jumps, and u is returned instead of a
    // division by 0.
    const float jumps = e.x1 + e.y1 + e.x2 - 1;
    return jumps > 0 ? std::clamp((std::floor(u * e.x1) + e.y1) / jumps, 0.0f, 1.0f) : u;
}

// elastic_in_out and back_in_out already contain both halves, so they are wrapped in "in" and not
// in in_out. Names that share a function, such as "ease" and "quad-in-out", give equal easings.
constexpr struct {
    std::string_view name;
    curve function;
} curves[] = {
    {"none", at_once},
    {"inherit", at_once},
    {"linear", linear},
    {"ease", in_out<power_in<2>>},
    {"ease-in", in<power_in<3>>},
    {"ease-out", out<power_in<3>>},
    {"ease-in-out", in_out<power_in<3>>},
    {"quad-in", in<power_in<2>>},
    {"quad-out", out<power_in<2>>},
    {"quad-in-out", in_out<power_in<2>>},
    {"cubic-in", in<power_in<3>>},
    {"cubic-out", out<power_in<3>>},
    {"cubic-in-out", in_out<power_in<3>>},
    {"quart-in", in<power_in<4>>},
    {"quart-out", out<power_in<4>>},
    {"quart-in-out", in_out<power_in<4>>},
    {"quint-in", in<power_in<5>>},
    {"quint-out", out<power_in<5>>},
    {"quint-in-out", in_out<power_in<5>>},
    {"sine-in", in<sine_in>},
    {"sine-out", out<sine_in>},
    {"sine-in-out", in_out<sine_in>},
    {"expo-in", in<expo_in>},
    {"expo-out", out<expo_in>},
    {"expo-in-out", in_out<expo_in>},
    {"circ-in", in<circ_in>},
    {"circ-out", out<circ_in>},
    {"circ-in-out", in_out<circ_in>},
    {"elastic-in", in<elastic_in>},
    {"elastic-out", out<elastic_in>},
    {"elastic-in-out", in<elastic_in_out>},
    {"back-in", in<back_in<1>>},
    {"back-out", out<back_in<1>>},
    {"back-in-out", in<back_in_out<1>>},
    {"x-back-in", in<back_in<2>>},
    {"x-back-out", out<back_in<2>>},
    {"x-back-in-out", in<back_in_out<2>>},
    {"xx-back-in", in<back_in<3>>},
    {"xx-back-out", out<back_in<3>>},
    {"xx-back-in-out", in<back_in_out<3>>},
    {"bounce-in", in<bounce_in>},
    {"bounce-out", out<bounce_in>},
    {"bounce-in-out", in_out<bounce_in>},
};

}  // namespace

easing easing::from_name(tool::chars name) {
    for (const auto& c : curves) {
        if (name.view() == c.name) return {c.function};
    }
    return {};
}

easing easing::from_value(const tool::value& v) {
    if (v.is_string()) {
        const bool at_start = v.get_chars() == u"step-start";
        // With one step, step-start is 1 throughout, and step-end stays 0 until progress reaches
        // 1.
        if (at_start || v.get_chars() == u"step-end") return {steps, false, 1, float(at_start), float(!at_start)};
        return from_name(tool::utf8::from_wchars(v.get_chars()));
    }
    if (const tool::function_value* stepped = v.get_function_call(u"steps")) {
        const tool::ustring place = stepped->params.size() > 1 ? stepped->param(1).to_string() : tool::ustring(u"end");
        const bool is_both = place == u"jump-both", at_start = is_both || place == u"start" || place == u"jump-start";
        const int count = stepped->params.is_empty() ? 0 : stepped->param(0).get_int();
        if (count < 1) return {};
        // An unknown place counts as "end". Three steps are stored as 3, 1, 1 for jump-both and as
        // 3, 0, 0 for jump-none.
        return {steps, false, float(count), float(at_start), float(is_both || (!at_start && !(place == u"jump-none")))};
    }
    const tool::function_value* call = v.get_function_call(u"cubic-bezier");
    if (!call || call->params.size() != 4) return {};
    for (int i = 0; i < 4; ++i) {
        if (!call->param(i).is_number()) return {};
    }
    auto number = [&](int i) { return float(call->param(i).get_double()); };
    return {bezier, false, number(0), number(1), number(2), number(3)};
}

// "none" and "inherit" give at_once, which is replaced here although is_given() is true for it.
easing easing::or_default() const { return function && function != at_once ? *this : easing{in_out<power_in<2>>}; }

float easing::at(float progress) const {
    progress = std::clamp(progress, 0.0f, 1.0f);
    if (!function) return progress;
    // Reversing turns a way in into its way out: "ease-in" has 0.125 at 0.5, and 0.875 when
    // reversed.
    return reverse ? 1 - function(*this, 1 - progress) : function(*this, progress);
}

uint32_t easing::hash() const {
    uint32_t h = tool::hash_uint64(uint64_t(function)) + reverse;
    for (float n : {x1, y1, x2, y2}) h = tool::hash_combine(h, std::bit_cast<uint32_t>(n));
    return h;
}

}  // namespace html
