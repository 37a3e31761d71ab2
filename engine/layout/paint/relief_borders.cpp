/*
 * Paints borders whose sides may differ in look, including double lines and those that seem raised
 * or sunk. relief_painter gathers the sides that can be painted alike and clips to their wedges
 * unless that is all four. It then fills one or two rings around the whole box, so the clip alone
 * decides which sides appear. Sides are numbered left, top, right, bottom, as in the insets, and
 * the shading relies on that order.
 */
#include "layout/paint/relief_borders.h"

#include "graphics/rounded_box.h"
#include "layout/paint/box_shape.h"
#include "style/style_codes.h"

namespace html {

namespace {

constexpr float least_contrast = 0.33f;

gool::color with_brightest(gool::color c, float factor) {
    auto channel = [&](int n) { return uint8_t(std::clamp(int(float(n) * factor), 0, 255)); };
    return {channel(c.red()), channel(c.green()), channel(c.blue()), c.alpha()};
}

float brightest(gool::color c) { return float(std::max({c.red(), c.green(), c.blue()})) / 255; }

gool::color in_shadow(gool::color c) {
    const float most = brightest(c);
    // Takes a fixed amount off the brightest channel and scales the others along, which keeps the
    // hue: a red of 255 becomes 170. Anything no brighter than the contrast turns black, and black
    // itself must not be divided by.
    return with_brightest(c, most > 0 ? std::max(0.0f, (most - least_contrast) / most) : 0);
}

// Only what is too dark for a visible shadow gets lighter.
gool::color in_light(gool::color c) {
    constexpr int bright_red = 150, bright_green = 92, lightest_black = 84;
    if (c.red() >= bright_red || c.green() >= bright_green) return c;
    const float most = brightest(c);
    if (most == 0) return {lightest_black, lightest_black, lightest_black, c.alpha()};
    // A grey of 51 has a brightness of 0.2, which is raised to 0.53, so its channels become 135.
    // Black has been dealt with before, as no factor could lighten it.
    return most > 2 * least_contrast ? c : with_brightest(c, std::min(1.0f, most + least_contrast) / most);
}

// The light comes from the upper left.
gool::color lit(gool::color c, int side, bool is_sunk) {
    const bool is_upper_left = side == 0 || side == 1;
    // A sunk box is dark at the upper left and light at the lower right, a raised one the other
    // way round.
    return is_upper_left == is_sunk ? in_shadow(c) : in_light(c);
}

class relief_painter {
public:
    relief_painter(gool::graphics& g, const gool::rect& box, const gool::insets& widths,
                   const gool::corner_radii& radii)
        : graphics_(g), box_(box), widths_(widths), radii_(radii) {}

    // Sides that share a colour are painted at once, so that no seam shows between them.
    void paint(const border_looks& looks) {
        std::array<bool, 4> is_done{};
        for (int side = 0; side < 4; ++side) {
            if (is_done[size_t(side)] || !looks[size_t(side)].color.alpha() || !widths_[side]) continue;
            std::array<bool, 4> alike{};
            for (int other = side; other < 4; ++other) {
                // Only sides from this one on are compared; earlier ones are either painted or
                // have nothing to show.
                alike[size_t(other)] = !is_done[size_t(other)] && goes_with(looks, side, other);
                is_done[size_t(other)] |= alike[size_t(other)];
            }
            paint_sides(alike, looks[size_t(side)], side);
        }
    }

private:
    static bool goes_with(const border_looks& looks, int side, int other) {
        const border_look &a = looks[size_t(side)], &b = looks[size_t(other)];
        // Flat styles have the same colour all round, so equal sides may go together anywhere.
        // Shaded ones only join within the upper left or the lower right half, because paint_sides
        // takes the shade from the first side of the group.
        const bool is_flat = a.style == border_style::double_ || !is_relief(a.style);
        return a == b && (is_flat || (side < 2) == (other < 2));
    }

    void paint_sides(const std::array<bool, 4>& sides, const border_look& look, int side) {
        gool::state_guard state(graphics_);
        // Without a clip, a border that is alike all round has no joints at its corners. The guard
        // takes the clip off again before the next group.
        if (sides != std::array<bool, 4>{true, true, true, true}) graphics_.clip_path(*wedges(sides));
        const gool::color c = look.color;
        const bool is_sunk = look.style == border_style::inset || look.style == border_style::groove;
        switch (look.style) {
            case border_style::double_: {
                // What doesn't divide by three goes to the lines.
                auto outer = [](int w) { return w / 3 + (w % 3 == 2); };
                // These are the insets where the outer line ends and the inner one begins. A side
                // of 5 gives 2 and 3, so two lines of 2 around a gap of 1; a side of 4 gives 1 and
                // 3. Below 3 there is no room for a gap, and the second ring fills the whole
                // width.
                auto inner = [](int w) { return w < 3 ? 0 : 2 * w / 3 + (w % 3 == 1); };
                ring(c, {}, each(outer));
                return ring(c, each(inner), widths_);
            }
            case border_style::groove:
            case border_style::ridge: {
                // The odd pixel goes to the outer half: a width of 3 splits into 2 and 1. The
                // inner half is lit the opposite way, which makes the edge between them look like
                // a fold.
                const gool::insets middle = each([](int w) { return (w + 1) / 2; });
                ring(lit(c, side, is_sunk), {}, middle);
                return ring(lit(c, side, !is_sunk), middle, widths_);
            }
            case border_style::inset:
            case border_style::outset: return ring(lit(c, side, is_sunk), {}, widths_);
            default: ring(c, {}, widths_);
        }
    }

    template <class Share>
    gool::insets each(Share&& share) const {
        return {share(widths_.left), share(widths_.top), share(widths_.right), share(widths_.bottom)};
    }

    void ring(gool::color c, const gool::insets& from, const gool::insets& to) {
        const gool::rect outer = box_.deflated(from), inner = box_.deflated(to);
        // Both edges are inset from the same box, and their radii shrink with them, so that rings
        // which share an inset meet exactly.
        gool::fill_ring(graphics_, c.to_argb(), {outer, inner_radii(radii_, from)}, {inner, inner_radii(radii_, to)});
    }

    tool::handle<gool::path> wedges(const std::array<bool, 4>& sides) const {
        const gool::rectf outer = box_.to_rectf(), inner = box_.deflated(widths_).to_rectf();
        tool::handle<gool::path> all = graphics_.create_path();
        for (int side : {1, 2, 3, 0}) {
            if (sides[size_t(side)]) add_border_side(*all, side, outer, inner, inner_radii(radii_, widths_));
        }
        return all;
    }

    gool::graphics& graphics_;
    const gool::rect box_;
    const gool::insets widths_;
    const gool::corner_radii radii_;
};

}  // namespace

// Depends on the order of the style codes: whatever lies between these two counts as relief, and
// paint_outline sends it here.
bool is_relief(int style) { return style >= border_style::double_ && style <= border_style::outset; }

void paint_relief(gool::graphics& g, const border_looks& looks, const gool::rect& box, const gool::insets& widths,
                  const gool::corner_radii& radii) {
    relief_painter(g, box, widths, radii).paint(looks);
}

}  // namespace html
