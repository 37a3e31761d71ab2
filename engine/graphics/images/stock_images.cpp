/*
 * Draws small built-in signs, such as arrows, check marks and chevrons, as vector shapes, so they
 * need no image files. A table gives each sign its two names, natural size and outline. by_name()
 * makes a filled and a hollow image of each row on its first call and shares them from then on;
 * draw() fits the outline to the rectangle it is given.
 */
#include "graphics/stock_image.h"

#include "graphics/element_ink.h"

#include <array>
#include <vector>

namespace gool {

struct stock_image::sign {
    std::string_view name, hollow_name;
    gool::size natural;  // in device-independent pixels
    enum { triangle, steps, ellipse, rectangle } shape;
    // Triangles: in halves of the box. Steps: in units of which so many make the width.
    tool::slice<pointf> corners = {};
    float units = 1;
    // The row in signs that takes its place when mirrored; below 0, the sign stays as it is.
    int mirrored = -1;
};

namespace {

// In both directions, 0 to 2 spans the whole box and 1 is its middle.
constexpr pointf west[] = {{0, 1}, {2, 0}, {2, 2}}, east[] = {{0, 0}, {2, 1}, {0, 2}};
constexpr pointf south[] = {{0, 0}, {2, 0}, {1, 2}}, north[] = {{1, 0}, {2, 2}, {0, 2}};
constexpr pointf north_east[] = {{0, 0}, {2, 0}, {2, 2}}, south_east[] = {{2, 0}, {2, 2}, {0, 2}};
constexpr pointf south_west[] = {{0, 0}, {2, 2}, {0, 2}}, north_west[] = {{0, 0}, {2, 0}, {0, 2}};
constexpr pointf check[] = {{0, 1}, {0, 2}, {1, 3}, {3, 1}, {3, 0}, {1, 2}};
constexpr pointf cross[] = {{1, 0}, {3, 2}, {5, 0}, {6, 1}, {4, 3}, {6, 5},
                            {5, 6}, {3, 4}, {1, 6}, {0, 5}, {2, 3}, {0, 1}};
constexpr pointf chevron_right[] = {{1, 0}, {4, 3}, {1, 6}, {0, 5}, {2, 3}, {0, 1}};
constexpr pointf chevron_left[] = {{3, 0}, {0, 3}, {3, 6}, {4, 5}, {2, 3}, {4, 1}};
constexpr pointf chevron_up[] = {{0, 3}, {3, 0}, {6, 3}, {5, 4}, {3, 2}, {1, 4}};
constexpr pointf chevron_down[] = {{1, 0}, {3, 2}, {5, 0}, {6, 1}, {3, 4}, {0, 1}};

using sign = stock_image::sign;
// The last number refers to a row, counted from 0: arrow-ne, row 4, has 7 for arrow-nw, which has
// 4 in turn. A row added anywhere but at the end shifts the rows after it, and these numbers have
// to follow.
constexpr sign signs[] = {
    {"arrow-left", "arrow-left-hollow", {4, 7}, sign::triangle, west, 1, 1},
    {"arrow-right", "arrow-right-hollow", {4, 7}, sign::triangle, east, 1, 0},
    {"arrow-down", "arrow-down-hollow", {7, 4}, sign::triangle, south},
    {"arrow-up", "arrow-up-hollow", {7, 4}, sign::triangle, north},
    {"arrow-ne", "arrow-ne-hollow", {5, 5}, sign::triangle, north_east, 1, 7},
    {"arrow-se", "arrow-se-hollow", {5, 5}, sign::triangle, south_east, 1, 6},
    {"arrow-sw", "arrow-sw-hollow", {5, 5}, sign::triangle, south_west, 1, 5},
    {"arrow-nw", "arrow-nw-hollow", {5, 5}, sign::triangle, north_west, 1, 4},
    {"arrow-n", "arrow-n-hollow", {7, 4}, sign::triangle, north},
    {"arrow-s", "arrow-s-hollow", {7, 4}, sign::triangle, south},
    {"arrow-w", "arrow-w-hollow", {4, 7}, sign::triangle, west, 1, 11},
    {"arrow-e", "arrow-e-hollow", {4, 7}, sign::triangle, east, 1, 10},
    {"checkmark", "checkmark-hollow", {7, 7}, sign::steps, check, 3},
    {"cross-x", "cross-x-hollow", {7, 7}, sign::steps, cross, 6},
    {"disk", "circle", {7, 7}, sign::ellipse},
    {"block", "frame", {7, 7}, sign::rectangle},
    {"chevron-right", "chevron-right-hollow", {6, 7}, sign::steps, chevron_right, 5, 17},
    {"chevron-left", "chevron-left-hollow", {6, 7}, sign::steps, chevron_left, 5, 16},
    {"chevron-up", "chevron-up-hollow", {7, 6}, sign::steps, chevron_up, 6},
    {"chevron-down", "chevron-down-hollow", {7, 6}, sign::steps, chevron_down, 6},
};

}  // namespace

stock_image::stock_image(const sign& s, bool is_hollow) : sign_(s), is_hollow_(is_hollow) {
    url = tool::string("stock:") + tool::chars(is_hollow ? s.hollow_name : s.name);
}

tool::handle<stock_image> stock_image::by_name(tool::chars name) {
    static const auto images = [] {
        std::array<tool::handle<stock_image>, 2 * std::size(signs)> all;
        // Even places are filled, odd ones hollow: 28 is the disk of row 14, and 29 its circle.
        for (size_t i = 0; i < all.size(); ++i) all[i] = new stock_image(signs[i / 2], i % 2);
        return all;
    }();
    // The name has to match exactly; any other gives null.
    for (const tool::handle<stock_image>& i : images) {
        if (name.view() == (i->is_hollow_ ? i->sign_.hollow_name : i->sign_.name)) return i;
    }
    return nullptr;
}

gool::size stock_image::get_size() const {
    const point p =
        desktop_resolution_provider::instance().dips_to_pixels(float(sign_.natural.width), float(sign_.natural.height));
    return {p.x, p.y};
}

tool::handle<image> stock_image::mirrored() {
    if (sign_.mirrored < 0) return this;
    const sign& other = signs[sign_.mirrored];
    // A filled sign stays filled, and a hollow one hollow.
    return by_name(is_hollow_ ? other.hollow_name : other.name);
}

// The source rectangle is ignored: the whole sign is drawn.
void stock_image::draw(graphics& g, const rectf& to, const rect&, int opacity) {
    if (!g.current_style) return;
    state_guard state(g);
    const float stroke = html::apply_fill_and_stroke(g, to, 1, opacity, !is_hollow_);
    // A stroke lies half on each side of its path, so half its width is taken off all round. With
    // a stroke of 1, a box from 0 to 7 becomes one from 0.5 to 6.5, and the line stays inside.
    const rectf box = to.inflated(-stroke / 2);
    const paint_mode mode = is_hollow_ ? paint_mode::stroke : paint_mode::both;
    std::vector<pointf> corners;
    switch (sign_.shape) {
        case sign::triangle:
            for (const pointf& p : sign_.corners)
                corners.push_back({box.left + box.width() * p.x / 2, box.top + box.height() * p.y / 2});
            break;
        case sign::steps: {
            // The check mark stands a pixel higher, and is a pixel narrower than its box.
            const float inset = sign_.corners.data() == check ? 1 : 0;
            // The width alone sets the unit for both directions: 7 wide, the check mark gets (7 -
            // 1) / 3 = 2 and the cross 7 / 6. As it is at least 1, a sign reaches beyond a very
            // small box.
            const float unit = std::max(1.0f, (std::abs(to.width()) - inset) / sign_.units);
            for (const pointf& p : sign_.corners)
                corners.push_back({to.left + unit * p.x, to.top - inset + unit * p.y});
            break;
        }
        // A flipped box can have a negative width or height, but a radius must not be negative.
        case sign::ellipse:
            return g.ellipse((box.left + box.right) / 2, (box.top + box.bottom) / 2, std::abs(box.width()) / 2,
                             std::abs(box.height()) / 2, mode);
        case sign::rectangle: return g.rectangle(box, mode);
    }
    // Only triangles and steps get here; the other shapes have returned.
    g.polygon({corners.data(), corners.size()}, mode);
}

}  // namespace gool
