/*
 * Maps boxes and effects between page and line directions. turn applies a table of sides to the
 * fields that have sides, corners or axes; turn_to_page inverts the table first and so undoes
 * turn_to_lines. Effects are turned by matrices or by the same table, and only towards the lines.
 * The functions leave no mark on a style they have turned, so a second call would turn it again.
 */
#include "style/writing_modes.h"

#include "style/effects/shadow.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"

#include <utility>

namespace html {

int get_writing_mode(const style& s) { return s.rare_text.is_set() ? s.rare_text->writing_mode.or_default() : 0; }

int get_mode_around(const element& e) {
    const element* above = e.style_parent();
    return above && above->has_style() ? get_writing_mode(above->used_style()) : 0;
}

// Entry i is the page side under side i of the lines, both counted left, top, right, bottom: in
// vertical_rl lines start at the page's top, so entry 0 is 1.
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
        // Copied first, as a side may be read from a place that has already been overwritten.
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
        // Even sides are left and right, odd ones top and bottom. Turning vertical_rl to lines,
        // corner 0 gets a = 1 and b = 2, so down is 1, across is 2, and its radii come from corner
        // 1, the page's top right.
        const int a = from[size_t(sides_at[i][0])], b = from[size_t(sides_at[i][1])];
        const int across = a % 2 ? b : a, down = a % 2 ? a : b;
        const size_t corner = down == 1 ? (across == 0 ? 0 : 1) : (across == 2 ? 2 : 3);
        s.border_radius[2 * i] = radii[2 * corner + 1], s.border_radius[2 * i + 1] = radii[2 * corner];
    }
    std::swap(s.width, s.height);
    std::swap(s.min_width, s.min_height);
    std::swap(s.max_width, s.max_height);
    std::swap(s.overflow_x, s.overflow_y);
    // The ratio turns over with the sizes: 2 becomes 0.5. Zero stays, as it has no inverse.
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
    // The table the other way round: {1, 2, 3, 0} of vertical_rl gives {3, 0, 1, 2}.
    for (size_t i = 0; i < 4; ++i) page[size_t(lines[i])] = int(i);
    turn(s, page);
}

gool::affine_t lines_to_page(int mode) {
    switch (mode) {
        case writing_mode::vertical_lr: return {0, 1, 1, 0, 0, 0};
        case writing_mode::sideways_lr: return {0, -1, 1, 0, 0, 0};
        default: return {0, 1, -1, 0, 0, 0};
    }
}

gool::affine_t page_to_lines(int mode) {
    gool::affine_t back;
    lines_to_page(mode).invert(back);
    return back;
}

namespace {

void turn_transform(style& s, int mode) {
    tool::handle<transforms> all = new transforms;
    auto add = [&](const gool::affine_t& matrix) {
        tool::handle<x_matrix> item = new x_matrix;
        item->matrix = matrix;
        all->items.push(item);
    };
    // Of a transform list the last item acts first: a point goes from the lines to the page,
    // through the page's own transforms, and back.
    add(page_to_lines(mode));
    all->items.push_range(s.transform->items);
    add(lines_to_page(mode));
    s.transform = all;
}

void turn_shadows(style& s, int mode) {
    const gool::affine_t turn = page_to_lines(mode);
    // Along each axis of the lines lies one of the page, forwards or backwards.
    auto turned = [](const shadow_def& shadow, float by_x, float by_y) {
        // Just one of the two factors isn't zero; it picks the axis, and its sign the direction.
        // In vertical_rl a shadow at 3, 5 comes to 5, -3.
        const size_v& from = by_x != 0 ? shadow.x : shadow.y;
        return by_x + by_y < 0 ? size_v(from.unit(), -from.value()) : from;
    };
    tool::handle<const shadow_def> chain;
    std::vector<const shadow_def*> shadows;
    for (const shadow_def* each = s.box_shadow.get(); each; each = each->next.get()) shadows.push_back(each);
    // Built from the end, so that each copy can point to the finished rest and the order stays.
    for (auto each = shadows.rbegin(); each != shadows.rend(); ++each) {
        tool::handle<shadow_def> copy = new shadow_def(**each);
        copy->x = turned(**each, turn.a, turn.c), copy->y = turned(**each, turn.b, turn.d);
        copy->next = chain;
        chain = copy;
    }
    s.box_shadow = chain;
}

void turn_background(image_layer& layer, int mode) {
    side_lengths& place = layer.position;
    for (size_t side : {0, 1}) {
        // An axis without a place starts at the page's left or top. That has to be written down,
        // for after turning this may be the far side of the lines.
        if (!place[side].is_defined() && !place[side + 2].is_defined()) place[side] = size_v::ppx(0);
    }
    const side_lengths page = place;
    const std::array<int, 4> lines = sides_of_lines(mode);
    for (size_t i = 0; i < 4; ++i) place[i] = page[size_t(lines[i])];
    std::swap(layer.width, layer.height);
    constexpr int x = 2, y = 3;
    if (layer.repeat == x || layer.repeat == y) layer.repeat = layer.repeat == x ? y : x;
}

}  // namespace

void turn_effects_to_lines(style& s, int mode) {
    if (s.transform && !s.transform->items.is_empty()) turn_transform(s, mode);
    if (s.box_shadow && !s.box_shadow->is_none() && !s.box_shadow->is_inherit()) turn_shadows(s, mode);
    for (image_layer& layer : s.background_layers) turn_background(layer, mode);
}

}  // namespace html
