#include "style/writing_modes.h"

#include "style/rare_style.h"

#include <utility>

namespace html {

int get_writing_mode(const style& s) { return s.rare_text.is_set() ? s.rare_text->writing_mode.or_default() : 0; }

int get_mode_around(const element& e) {
    const element* above = e.style_parent();
    return above && above->has_style() ? get_writing_mode(above->used_style()) : 0;
}

std::array<int, 4> sides_of_lines(int mode) {
    switch (mode) {
        case writing_mode::vertical_rl:
        case writing_mode::sideways_rl: return {1, 2, 3, 0};
        case writing_mode::vertical_lr: return {1, 0, 3, 2};
        case writing_mode::sideways_lr: return {3, 0, 1, 2};
        default: return {0, 1, 2, 3};
    }
}

namespace {

void turn(style& s, const std::array<int, 4>& from) {
    auto turn_sides = [&](auto& sides) {
        const auto old = sides;
        for (size_t i = 0; i < 4; ++i) sides[i] = old[size_t(from[i])];
    };
    turn_sides(s.margin);
    turn_sides(s.padding);
    turn_sides(s.border_width);
    turn_sides(s.border_style);
    turn_sides(s.border_color);
    side_lengths offsets = {s.left, s.top, s.right, s.bottom};
    turn_sides(offsets);
    s.left = offsets[0], s.top = offsets[1], s.right = offsets[2], s.bottom = offsets[3];

    // The corner between two sides; those of the page are found by the same two.
    constexpr int sides_at[4][2] = {{0, 1}, {2, 1}, {2, 3}, {0, 3}};
    const corner_lengths radii = s.border_radius;
    for (size_t i = 0; i < 4; ++i) {
        const int a = from[size_t(sides_at[i][0])], b = from[size_t(sides_at[i][1])];
        const int across = a % 2 ? b : a, down = a % 2 ? a : b;
        const size_t corner = down == 1 ? (across == 0 ? 0 : 1) : (across == 2 ? 2 : 3);
        s.border_radius[2 * i] = radii[2 * corner + 1], s.border_radius[2 * i + 1] = radii[2 * corner];
    }
    std::swap(s.width, s.height);
    std::swap(s.min_width, s.min_height);
    std::swap(s.max_width, s.max_height);
    std::swap(s.overflow_x, s.overflow_y);
    if (s.aspect_ratio.is_set() && s.aspect_ratio.or_default() != 0)
        s.aspect_ratio = float_v(1 / s.aspect_ratio.or_default());
}

}  // namespace

void turn_to_lines(style& s, int mode) {
    if (is_vertical(mode)) turn(s, sides_of_lines(mode));
}

void turn_to_page(style& s, int mode) {
    if (!is_vertical(mode)) return;
    const std::array<int, 4> lines = sides_of_lines(mode);
    std::array<int, 4> page;
    for (size_t i = 0; i < 4; ++i) page[size_t(lines[i])] = int(i);
    turn(s, page);
}

}  // namespace html
