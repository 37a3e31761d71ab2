/*
 * Draws an image around an element's border box by cutting it into nine parts. paint_border_image
 * settles the size the image counts as, takes the slices from the image and the widths from the
 * area, and hands both to nine_parts. That class sets three columns and rows of the image against
 * three of the area and draws part by part, with place_copies laying out repeats along one axis.
 * border_image_outset widens the area first and can be asked by itself.
 */
#include "layout/paint/border_images.h"

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "layout/paint/box_shape.h"
#include "style/effects/gradient_image.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"

#include <array>

namespace html {

namespace {

using edges = gool::geom::insets_t<float>;

float resolve(view& v, const element& e, const size_v& length, int side, gool::sizef whole, float unit) {
    // A plain number multiplies the unit: 2 with a border of 10 gives 20. Slices pass a unit of 1,
    // so there it means image pixels.
    if (length.unit() == length_unit::number) return float(length.number()) * unit;
    // Even sides are left and right, measured along the width; odd ones are top and bottom.
    const bool is_horizontal = side % 2 == 0;
    if (length.is_percent()) return float(length.number() / 100) * (is_horizontal ? whole.width : whole.height);
    const pixels p(v, e, length);
    return is_horizontal ? p.x() : p.y();
}

// From the image, in its own pixels.
edges get_slices(view& v, const element& e, gool::sizef image) {
    edges slices;
    for (int side = 0; side < 4; ++side) {
        const size_v& given = e.used_style().rare->border_image_slice[size_t(side)];
        const float whole = side % 2 ? image.height : image.width;
        // A slice that isn't given takes the whole width or height, which leaves nothing for the
        // middle.
        slices[side] = given.is_defined() ? std::clamp(resolve(v, e, given, side, image, 1), 0.0f, whole) : whole;
    }
    return slices;
}

// In the area; all of them shrink together until opposite ones fit.
edges get_widths(view& v, const element& e, gool::sizef area, const edges& slices) {
    edges widths;
    const gool::insets borders = all_borders(e);
    for (int side = 0; side < 4; ++side) {
        const size_v& given = e.used_style().rare->border_image_width[size_t(side)];
        // With auto, the width is that of the slice; when nothing is given, that of the border.
        widths[side] = given.is_auto()      ? slices[side]
                       : given.is_defined() ? std::max(0.0f, resolve(v, e, given, side, area, float(borders[side])))
                                            : float(borders[side]);
    }
    // Left 80 and right 120 in an area 100 wide give 0.5, and so 40 and 60, while top and bottom
    // shrink by the same factor. The small minimum avoids a division by zero.
    const float scale = std::min(
        {1.0f, area.width / std::max(1e-3f, widths.horizontal()), area.height / std::max(1e-3f, widths.vertical())});
    for (int side = 0; side < 4; ++side) widths[side] *= scale;
    return widths;
}

// Where copies of a part stand along one axis.
struct copies {
    float first, size, step;
    int count;
};
copies place_copies(tool::wchars how, float start, float room, float size) {
    // A size of 0 ends here too, before it would divide the room below.
    if (how == u"stretch" || how.is_empty() || size <= 0) return {start, room, room, 1};
    if (how == u"round") {
        // Room 100 and size 30 give 3 copies of 33.3 each; at least one is kept.
        const float count = std::max(1.0f, std::round(room / size));
        return {start, room / count, room / count, int(count)};
    }
    if (how == u"space") {
        // Room 100 and size 30 give 3 copies with 4 gaps of 2.5. A size above the room gives a
        // count of 0, and nothing is drawn.
        const float count = std::floor(room / size), gap = (room - count * size) / (count + 1);
        return {start + gap, size, size + gap, int(count)};
    }
    // One stands in the middle, and the others beside it.
    const float middle = start + (room - size) / 2, before = std::ceil((middle - start) / size);
    // Room 100 and size 30 from 0: the middle one starts at 35 and two go before it, so 5 copies
    // run from -25 to 125. The overhang is clipped in paint_part.
    return {middle - before * size, size, size, int(2 * before) + 1};
}

class nine_parts {
public:
    nine_parts(gool::graphics& g, gool::image& image, gool::sizef own, const gool::rectf& area, const edges& slices,
               const edges& widths)
        : graphics_(g),
          image_(image),
          from_x_{0, slices.left, own.width - slices.right, own.width},
          from_y_{0, slices.top, own.height - slices.bottom, own.height},
          to_x_{area.left, area.left + widths.left, area.right - widths.right, area.right},
          to_y_{area.top, area.top + widths.top, area.bottom - widths.bottom, area.bottom} {}

    void paint(bool fills, tool::wchars across, tool::wchars down) {
        for (int row = 0; row < 3; ++row) {
            for (int column = 0; column < 3; ++column) {
                // Corners get an empty keyword, which place_copies treats as stretch.
                if (row != 1 || column != 1 || fills)
                    paint_part(column, row, column == 1 ? across : tool::wchars(), row == 1 ? down : tool::wchars());
            }
        }
    }

private:
    // Edges are scaled as their width asks; the middle as the edges above and beside it.
    static float scale_of(const std::array<float, 4>& from, const std::array<float, 4>& to, int part) {
        auto scale = [&](int i) { return from[i + 1] > from[i] ? (to[i + 1] - to[i]) / (from[i + 1] - from[i]) : 0; };
        if (part != 1) return scale(part);
        return scale(0) > 0 ? scale(0) : scale(2) > 0 ? scale(2) : 1;
    }

    void paint_part(int column, int row, tool::wchars across, tool::wchars down) {
        const gool::rectf from{from_x_[column], from_y_[row], from_x_[column + 1], from_y_[row + 1]},
            to{to_x_[column], to_y_[row], to_x_[column + 1], to_y_[row + 1]};
        const gool::rect source{int(std::lround(from.left)), int(std::lround(from.top)), int(std::lround(from.right)),
                                int(std::lround(from.bottom))};
        if (source.is_empty() || to.is_empty()) return;
        // The scale across comes from the heights: an edge 30 high in the image and 15 high in the
        // area asks for copies 30 wide from a part 60 wide.
        const copies x = place_copies(across, to.left, to.width(), from.width() * scale_of(from_y_, to_y_, row));
        const copies y = place_copies(down, to.top, to.height(), from.height() * scale_of(from_x_, to_x_, column));
        gool::state_guard state(graphics_);
        graphics_.clip_rect(to);
        for (int i = 0; i < y.count; ++i) {
            for (int j = 0; j < x.count; ++j) {
                const gool::pointf at{x.first + float(j) * x.step, y.first + float(i) * y.step};
                graphics_.draw_image(image_, gool::rectf::at(at, {x.size, y.size}), source);
            }
        }
    }

    gool::graphics& graphics_;
    gool::image& image_;
    const std::array<float, 4> from_x_, from_y_, to_x_, to_y_;
};

}  // namespace

gool::insets border_image_outset(view& v, element& e) {
    const style& s = e.used_style();
    gool::insets outset;
    if (!s.rare.is_set() || !s.rare->border_image.is_set()) return outset;
    const gool::insets borders = all_borders(e);
    for (int side = 0; side < 4; ++side) {
        const size_v& given = s.rare->border_image_outset[size_t(side)];
        // Percentages come out as 0, since an empty size is passed for them.
        if (given.is_defined()) outset[side] = int(std::lround(resolve(v, e, given, side, {}, float(borders[side]))));
    }
    return outset;
}

// False means there is no image. An empty area or a gradient without a bitmap returns true, though
// nothing is drawn.
bool paint_border_image(view& v, element& e, gool::graphics& g, const gool::rect& border_box) {
    const style& s = e.used_style();
    tool::handle<gool::image> image = s.rare.is_set() ? s.rare->border_image.image() : nullptr;
    if (!image) return false;
    const gool::rect area = border_box.inflated(border_image_outset(v, e));
    if (area.is_empty()) return true;
    // What has no size of its own is as large as the area.
    gool::sizef own = image->get_own_size();
    if (own.width <= 0) own.width = float(area.width());
    if (own.height <= 0) own.height = float(area.height());
    if (tool::as<gradient_image>(image.get())) {
        own = {float(area.width()), float(area.height())};
        // A gradient is drawn into a bitmap as large as the area, so its slices are counted in the
        // area's pixels.
        image = image->get_bitmap(&g, area.size());
        if (!image) return true;
    }
    const edges slices = get_slices(v, e, own);
    const edges widths = get_widths(v, e, {float(area.width()), float(area.height())}, slices);
    const tool::slice<tool::value> how = s.rare->border_image_repeat.items();
    const tool::wchars across = how.is_empty() ? tool::wchars() : how.front().get_chars();
    const tool::wchars down = how.size() > 1 ? how[1].get_chars() : across;
    nine_parts(g, *image, own, area.to_rectf(), slices, widths)
        .paint(s.rare->border_image_fills.or_default(), across, down);
    return true;
}

}  // namespace html
