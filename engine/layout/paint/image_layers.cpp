// Images of a style: sized, placed, and drawn once, in tiles, stretched or in nine parts.
#include "graphics/drawing_interface.h"
#include "graphics/image_filter.h"
#include "layout/paint/backgrounds.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/cropped_image.h"
#include "layout/positioned_elements.h"
#include "layout/svg/svg_image.h"
#include "style/animation/image_animator.h"
#include "style/computed_style.h"
#include "style/effects/gradient_image.h"
#include "style/field_operations.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html {

namespace {

// The variants that a style's `mapping` asks for.
constexpr int mirrored = 3, transposed = 4;

// An image from one of the element's behaviours goes before that of the style, but for the
// foreground only. Filters of the layer apply to either.
tool::handle<gool::image> find_image(view& v, element& e, const image_layer& layer, image_place place) {
    tool::handle<gool::image> image;
    for (ctl* b = place == image_place::foreground ? e.behaviors() : nullptr; b && !image; b = b->next.get())
        image = b->get_image(v, e);
    if (!image) image = layer.image.image();
    if (image && layer.transformation) image = image->filtered(layer.transformation);
    // Masks leave here, so a style's `mapping` doesn't turn them.
    if (!image || place == image_place::mask) return image;
    constexpr int background_group = 0, foreground_group = 3;
    const int group = place == image_place::foreground ? foreground_group : background_group;
    // Each group has three bits: a `mapping` of 24 is 3 for the foreground, thus mirrored, and 0
    // for the background.
    const int variant = e.used_style().mapping >> group & 7;
    return variant == mirrored ? image->mirrored() : variant == transposed ? image->transposed() : image;
}

// Works out size and place of one image in the constructor and draws it in `paint`. It is meant
// for one painting, as paint_tiles rounds the size and position that are stored here. The element,
// layer and image are held by reference and must outlive it.
class layer_painter {
public:
    layer_painter(view& v, element& e, gool::graphics& g, const image_layer& layer, const gool::rect& box,
                  gool::image& image, image_place place)
        : view_(v), element_(e), graphics_(g), layer_(layer), box_(box), image_(image) {
        // The order counts: measuring needs both areas, and positions need the measured size.
        area_ = positioning_area(place);
        // For the root elements, "cover", "contain" and missing sizes go by the view's client
        // size; lengths and positions still go by area_.
        sizing_area_ = e.tag == tag::html || e.tag == tag::body ? gool::rect::at({}, v.client_size()) : area_;
        measure();
        find_position();
    }

    // Answers what the image covers.
    gool::rectf paint() {
        gool::state_guard state(graphics_);
        // An area that is fixed or scrolls with the content may reach out of the box or cover just
        // part of it, so what is painted is limited to where both meet.
        const bool is_free = attachment() != image_attachment::scroll;
        graphics_.clip_rect((is_free ? box_.intersect(area_) : box_).to_rectf());
        const int mode = layer_.repeat.or_default() & repeat::mode_mask;
        // Stretching goes first, as it takes its place from the insets instead of repeating a
        // tile.
        if (mode == repeat::stretch) return paint_stretched(layer_.repeat & repeat::keep_ratio);
        if (mode == repeat::once && !has_two_modes()) {
            const gool::rectf to{float(area_.left) + position_.x, float(area_.top) + position_.y,
                                 float(area_.left) + position_.x + size_.width,
                                 float(area_.top) + position_.y + size_.height};
            // Where one sees through the border, a gradient goes on below it.
            const auto* gradient = to == area_.to_rectf() ? tool::as<gradient_image>(&image_) : nullptr;
            // Other images, and gradients that don't fill the area exactly, are drawn at their own
            // place.
            if (!gradient) return draw(to);
            gradient->fill_area(graphics_, box_.to_rectf(), to);
            return to;
        }
        if (mode == repeat::expand)
            paint_expanded(layer_.repeat);
        else
            paint_tiles(is_free ? area_ : area_.unite(box_));  // they go on under the border
        // For tiles and nine parts the answer is the whole positioning area, not the place of a
        // single tile.
        return area_.to_rectf();
    }

private:
    // What is moved or turned with its box can't stay where it is in the view.
    int attachment() const {
        const int declared = layer_.attachment.or_default();
        if (declared != image_attachment::fixed) return declared;
        // The element's own transform counts too, but not that of the view's root, where the walk
        // ends.
        for (const element* e = &element_; e && !e->is_view_root(); e = e->layout_parent()) {
            if (layout::has_items(e->used_style().transform)) return image_attachment::scroll;
        }
        return declared;
    }

    gool::rect positioning_area(image_place place) const {
        switch (attachment()) {
            // Elements with fixed images share this area, so their images line up with each other
            // across the view.
            case image_attachment::fixed: return view_.area();
            case image_attachment::local: {
                const layout_record& l = element_.layout();
                // The way from the element's own coordinates to those of the target. If the clip
                // area starts at (2, 2) and is painted at (102, 52), this is (100, 50).
                const gool::point origin = box_.origin() - clip_area(element_, layer_.clip.or_default()).origin();
                // Covers what overflows as well, and moves against the scroll offset so that the
                // image goes along with the content.
                gool::rect content = content_area(element_).unite(l.content_extent);
                return content.translated(origin - l.content_offset);
            }
            default: {
                // Backgrounds begin inside the border.
                if (place == image_place::foreground || is_background_of_view(view_, element_)) return box_;
                const gool::point origin = box_.origin() - clip_area(element_, layer_.clip.or_default()).origin();
                // Used when the style names no origin: a mask starts at the border's outer edge.
                const int usual = place == image_place::mask ? clip::border_box : clip::padding_box;
                return clip_area(element_, layer_.origin.or_default(usual)).translated(origin);
            }
        }
    }

    float length(const size_v& l, bool horizontal) const {
        pixels p(view_, element_, l, area_.width(), area_.height());
        return horizontal ? p.x() : p.y();
    }

    // The size that one pixel of the image has on the page.
    gool::pointf scale() const {
        static const size_v one = size_v::of(1, length_unit::px);
        const pixels p(view_, element_, one);
        return {p.x(), p.y()};
    }

    void measure() {
        // A side of 0 means that the image has no size of its own there. Other sides are turned
        // into pixels of the page, so that they can be compared with the areas.
        const gool::sizef given = image_.get_own_size(), own{given.width * scale().x, given.height * scale().y};
        const float area_width = float(sizing_area_.width()), area_height = float(sizing_area_.height());
        const auto* drawing = tool::as<svg_image>(&image_);
        // A drawing can have a ratio without having a size; other images get theirs from two known
        // sides.
        const float own_ratio = drawing                           ? drawing->get_own_ratio()
                                : own.width > 0 && own.height > 0 ? own.width / own.height
                                                                  : 0;
        // The 1 just keeps the divisions valid. Where the ratio matters, has_ratio is asked first.
        const float ratio = own_ratio > 0 ? own_ratio : 1;
        const bool has_ratio = own_ratio > 0;
        const size_v &width = layer_.width, &height = layer_.height;
        size_ = {own.width > 0 ? own.width : area_width, own.height > 0 ? own.height : area_height};
        // One that only has a shape takes all the room that this leaves it.
        const bool is_free = has_ratio && own.width <= 0 && own.height <= 0 && width.is_undefined_or_auto() &&
                             height.is_undefined_or_auto();
        // "Cover" and "contain" are read from the width alone, and the height is then ignored. An
        // image with nothing but a ratio is treated like "contain".
        if (is_free || width.is(length_keyword::cover) || width.is(length_keyword::contain)) {
            const bool covers = width.is(length_keyword::cover);
            // True when the area is narrower than the image's shape. An area of 200 by 100 and a
            // square image give false: "cover" then takes the full width and becomes 200 by 200,
            // "contain" takes the full height and becomes 100 by 100.
            const bool is_narrow = area_height && area_width / area_height < ratio;
            // Just covering bitmaps are rounded, to end on whole pixels.
            auto rounded = [&](float n) { return covers && !image_.is_vector() ? std::round(n) : n; };
            if (!has_ratio)
                size_ = {area_width, area_height};
            else if (is_narrow == covers)
                size_ = {rounded(area_height * ratio), area_height};
            else
                size_ = {area_width, rounded(area_width / ratio)};
        } else {
            auto resolve = [&](const size_v& l, bool horizontal, float own) {
                // This keyword keeps the size set above, which is the image's own or, where it has
                // none, the area's.
                return l.is(length_keyword::ui_scale) ? own : length(l, horizontal);
            };
            const bool has_width = !width.is_undefined_or_auto(), has_height = !height.is_undefined_or_auto();
            if (has_width) size_.width = resolve(width, true, size_.width);
            if (has_height) size_.height = resolve(height, false, size_.height);
            // A side that the image lacks and the style doesn't name follows from the image's
            // other side.
            if (has_ratio && own.width > 0 && own.height <= 0 && !has_height) size_.height = size_.width / ratio;
            if (has_ratio && own.height > 0 && own.width <= 0 && !has_width) size_.width = size_.height * ratio;
            // One named side sets the other by the ratio: an image of 40 by 20 with a width of 100
            // becomes 50 high. If both are named, the ratio is given up.
            if (has_ratio && has_height && !has_width) size_.width = size_.height * ratio;
            if (has_ratio && has_width && !has_height) size_.height = size_.width / ratio;
        }
        // Fits the size into the area, growing or shrinking it: 40 by 20 in an area of 100 by 100
        // is scaled by 2.5 to 100 by 50.
        if (layer_.repeat.or_default() & repeat::keep_ratio && size_.width && size_.height) {
            float scale = std::min(float(area_.width()) / size_.width, float(area_.height()) / size_.height);
            size_ = {size_.width * scale, size_.height * scale};
        }
    }

    void find_position() {
        // Must come before the positions, which are resolved against the final size of the tile.
        fit_rounded_tiles();
        const auto& [left, top, right, bottom] = layer_.position;
        auto place = [&](const size_v& start, const size_v& end, bool horizontal, float& at, float& inset) {
            auto resolve = [&](const size_v& l) {
                image_position_pixels p(view_, element_, l, area_.size(), size_);
                return horizontal ? p.x() : p.y();
            };
            // The end inset is kept even when the start decides the place, because stretching uses
            // both.
            if (!end.is_undefined_or_auto()) inset = resolve(end);
            if (!start.is_undefined_or_auto())
                at = resolve(start);
            else if (!end.is_undefined_or_auto())
                at = float(horizontal ? area_.width() : area_.height()) - (horizontal ? size_.width : size_.height) -
                     inset;
            // Bitmaps start on whole pixels; drawings may stand between them.
            if (!image_.is_vector()) at = std::trunc(at), inset = std::trunc(inset);
        };
        place(left, right, true, position_.x, end_insets_.x);
        place(top, bottom, false, position_.y, end_insets_.y);
    }

    gool::rectf draw(const gool::rectf& to) {
        // What lies outside the box isn't drawn, but its place is still answered, for those who
        // need to know where the image would be.
        if (!to.is_empty() && to.overlaps(box_.to_rectf())) draw_cropped(graphics_, image_, to, box_.to_rectf());
        return to;
    }

    // ---- Tiles

    bool has_two_modes() const { return layer_.repeat >> repeat::down_shift & repeat::mode_mask; }

    // How each axis repeats the image.
    int mode_along(bool is_horizontal) const {
        const int mode = layer_.repeat & repeat::mode_mask;
        // The mode for the vertical axis is stored one higher than it is, so that 0 can mean that
        // a single mode was given. Hence the 1 taken off here.
        if (has_two_modes())
            return is_horizontal ? mode : (layer_.repeat >> repeat::down_shift & repeat::mode_mask) - 1;
        // Repeating along one axis means tiles in that direction and a single row or column in the
        // other.
        if (mode == repeat::x || mode == repeat::y)
            return is_horizontal == (mode == repeat::x) ? repeat::both : repeat::once;
        return mode;
    }

    // Rounded tiles fit a whole number of times; a side that nobody has named follows the other one.
    void fit_rounded_tiles() {
        const bool across = mode_along(true) == repeat::round, down = mode_along(false) == repeat::round;
        // Tiles below one pixel aren't fitted; this also keeps the divisions below away from 0.
        if (!(across || down) || size_.width < 1 || size_.height < 1) return;
        // The nearest whole number of tiles, at least one: 30 in a room of 100 goes 3 times, so
        // each tile gets 33.3.
        auto fitted = [](int room, float size) { return float(room) / std::max(1.0f, std::round(float(room) / size)); };
        const gool::sizef before = size_;
        if (across) size_.width = fitted(area_.width(), size_.width);
        if (down) size_.height = fitted(area_.height(), size_.height);
        // Keeps the shape: if 30 by 60 becomes 33.3 wide, the height becomes 66.7. When both axes
        // are rounded, each keeps its own fit.
        if (!down && layer_.height.is_undefined_or_auto()) size_.height *= size_.width / before.width;
        if (!across && layer_.width.is_undefined_or_auto()) size_.width *= size_.height / before.height;
    }

    // The tiles along one axis.
    struct tile_row {
        float first, size, step;
        int count;
    };
    // Gives tiles in coordinates of the target. Spaced tiles are counted over the whole room,
    // repeated ones over the seen part, which saves tiles that would be clipped. The size must be
    // above 0.
    static tile_row place_tiles(int mode, int from, int room, float size, float position, int seen_from, int seen_to) {
        const float start = float(from) + position;
        if (mode == repeat::space) {
            // Spacing needs two tiles at least; with fewer, a single one stands at the layer's
            // position.
            const int whole = int(float(room) / size);
            if (whole < 2) return {std::floor(start), size, size, 1};
            // The first and last tile touch the edges and the gaps share the rest: 3 tiles of 30
            // in a room of 100 start 35 apart, at 0, 35 and 70.
            return {float(from), size, (float(room) - size) / float(whole - 1), whole};
        }
        if (mode == repeat::once) return {start, size, size, 1};
        // Goes back or ahead by whole tiles to the one that reaches the seen edge. With a start of
        // 10, a size of 30 and a seen part from 0 to 100, the first is at -20 and 4 tiles are
        // needed.
        const float first = start + std::floor((float(seen_from) - start) / size) * size;
        return {first, size, size, std::max(0, int(std::ceil((float(seen_to) - first) / size)))};
    }

    void paint_tiles(const gool::rect& covered) {
        if (size_.width <= 0 || size_.height <= 0) return;
        // Whole pixels make the tiles sharp and allow the fast way below. Rounded tiles keep their
        // fractions, or they would no longer fill the area exactly.
        if (mode_along(true) != repeat::round && mode_along(false) != repeat::round) {
            position_ = {std::floor(position_.x), std::floor(position_.y)};
            size_ = {std::max(1.0f, std::round(size_.width)), std::max(1.0f, std::round(size_.height))};
        }
        const gool::rect seen = covered.intersect(box_);
        const tile_row across =
            place_tiles(mode_along(true), area_.left, area_.width(), size_.width, position_.x, seen.left, seen.right);
        const tile_row down =
            place_tiles(mode_along(false), area_.top, area_.height(), size_.height, position_.y, seen.top, seen.bottom);
        // Tiles that touch and lie on whole pixels in both directions are left to one call that
        // repeats the image.
        auto is_whole = [](const tile_row& r) {
            return r.step == r.size && r.size == std::floor(r.size) && r.first == std::floor(r.first);
        };
        if (is_whole(across) && is_whole(down)) {
            const gool::point at{int(across.first), int(down.first)};
            const gool::size tile{int(across.size), int(down.size)};
            return tile_over(gool::rect::at(at, {tile.width * across.count, tile.height * down.count}), tile);
        }
        // Between tiles that touch nothing shines through.
        auto end_of = [](const tile_row& r, float start) {
            // A touching tile ends where the next one begins after rounding: tiles of 33.3 cover 0
            // to 33, 33 to 67 and 67 to 100. With gaps between them, tiles keep their size
            // instead.
            return r.step == r.size ? std::round(start + r.size) : std::round(start) + r.size;
        };
        // The clip may be much smaller than the box, so rows and columns outside it are passed
        // over before drawing.
        const gool::rectf visible = graphics_.clip_box.to_rectf();
        for (int row = 0; row < down.count; ++row) {
            const float start = down.first + float(row) * down.step;
            const float top = std::round(start), bottom = end_of(down, start);
            if (top >= visible.bottom || bottom <= visible.top) continue;
            for (int column = 0; column < across.count; ++column) {
                const float from = across.first + float(column) * across.step;
                const float left = std::round(from), right = end_of(across, from);
                if (left < visible.right && right > visible.left) draw({left, top, right, bottom});
            }
        }
    }

    void tile_over(const gool::rect& area, gool::size tile) {
        // A single tile is drawn like an image that isn't repeated, cropped to the box.
        if (area.size() == tile) return void(draw(area.to_rectf()));
        gool::size own = image_.get_size();
        // The source is counted in the image's pixels. A gradient makes its picture in the size
        // that is asked for, so here that is the tile itself.
        if (tool::as<gradient_image>(&image_)) own = tile;
        image_.draw_tiled(graphics_, area, gool::rect::at({}, own), {}, tile);
    }

    gool::rectf paint_stretched(bool keep_ratio) {
        const gool::pointf from{float(area_.left) + position_.x, float(area_.top) + position_.y};
        if (keep_ratio) return draw({from.x, from.y, from.x + size_.width - 1, from.y + size_.height - 1});
        // The insets set both ends: in an area 200 wide, 10 from the left and 20 from the right
        // give 10 to 180.
        return draw({from.x, from.y, float(area_.right) - end_insets_.x, float(area_.bottom) - end_insets_.y});
    }

    void paint_expanded(int repeat) {
        gool::image_expansion expansion;
        for (int side = 0; side < 4; ++side) {
            // In this mode, the four values of the position are the widths of the edges to cut, in
            // the order left, top, right, bottom. An undefined one leaves the margin as it was
            // made.
            const size_v& slice = layer_.position[size_t(side)];
            const bool is_across = side % 2 == 0;
            // Margins are needed in pixels of the image: one of 10 px at a scale of 2 resolves to
            // 20 and is divided back to 10.
            if (slice.is_defined())
                expansion.margins[side] =
                    int(std::lround(length(slice, is_across) / (is_across ? scale().x : scale().y)));
        }
        auto mode = [&](int flags) {
            return repeat & flags ? gool::image_expansion::mode::stretch : gool::image_expansion::mode::tile;
        };
        // Opposite edges share a mode, so one stretched edge is enough to stretch both.
        expansion.horizontal = mode(repeat::stretch_top | repeat::stretch_bottom);
        expansion.vertical = mode(repeat::stretch_left | repeat::stretch_right);
        expansion.center = mode(repeat::stretch_middle);
        // The parts are cut out of the image, and all of them grow with the pixels.
        gool::state_guard state(graphics_);
        graphics_.translate(float(area_.left), float(area_.top));
        graphics_.scale(scale().x, scale().y);
        // The graphics is scaled by now, so the room is given in unscaled units: 300 pixels at a
        // scale of 1.5 are 200.
        const gool::rect room = gool::rect::at({}, {int(std::lround(float(area_.width()) / scale().x)),
                                                    int(std::lround(float(area_.height()) / scale().y))});
        graphics_.draw_image_expanded(image_, room, expansion, gool::rect::at({}, image_.get_size()));
    }

    view& view_;
    element& element_;
    gool::graphics& graphics_;
    const image_layer& layer_;
    // Where painting is allowed, in coordinates of the target; area_ is what sizes and positions
    // are counted from.
    const gool::rect box_;
    gool::image& image_;
    gool::rect area_, sizing_area_;
    gool::sizef size_;
    // Measured from the edges of area_: position_ from its left and top, end_insets_ from its
    // right and bottom.
    gool::pointf position_, end_insets_;
};

}  // namespace

tool::handle<gool::image> get_shown_image(view& v, element& e, image_place place) {
    const style& s = e.used_style(v);
    const image_layers& layers = place == image_place::background ? s.background_layers : s.foreground_layers;
    // Looks at the first layer. An empty list still gets a layer without an image, so that a
    // behaviour can provide the foreground.
    return find_image(v, e, layers.is_empty() ? image_layer() : layers[0], place);
}

namespace {

// A list that is shorter than that of the images begins again.
template <class T>
void complete(image_layer& layer, T image_layer::* field, const image_layers& layers, int index) {
    auto is_given = [&](const image_layer& l) { return fields::is_set(l.*field); };
    if (is_given(layer)) return;
    // Counts the leading layers that have the field. With 2 values for 3 images, the third takes 2
    // % 2 = 0, the first value again. If the first layer has none, the field stays unset.
    const int given = int(std::find_if_not(layers.begin(), layers.end(), is_given) - layers.begin());
    if (given) layer.*field = layers[index % given].*field;
}

}  // namespace

image_layer get_layer(const image_layers& layers, int index) {
    // A copy, so that filling in the gaps doesn't change the style. The image itself isn't
    // completed from other layers.
    image_layer l = layers[index];
    if (layers.size() == 1) return l;
    complete(l, &image_layer::repeat, layers, index);
    complete(l, &image_layer::attachment, layers, index);
    complete(l, &image_layer::position, layers, index);
    complete(l, &image_layer::width, layers, index);
    complete(l, &image_layer::height, layers, index);
    complete(l, &image_layer::clip, layers, index);
    complete(l, &image_layer::origin, layers, index);
    return l;
}

void paint_image_layer(view& v, element& e, gool::graphics& g, const image_layer& layer, int index, image_place place,
                       const gool::rect& box) {
    tool::handle<gool::image> image = find_image(v, e, layer, place);
    if (!image || box.is_empty()) return;
    // The first layer plays the style's own image, even when a behaviour provides the one that is
    // shown.
    if (index == 0 && layer.image.image()) play_image(v, e, *layer.image.image(), place == image_place::foreground);
    gool::rectf covered = layer_painter(v, e, g, layer, box, *image, place).paint();
    if (place == image_place::foreground) {
        // Tree lines meet it.
        const gool::rect own = clip_area(e, layer.clip.or_default());
        const gool::rect on_target{int(covered.left), int(covered.top), int(covered.right), int(covered.bottom)};
        // Moved from the target to the element's own coordinates, so that it holds wherever the
        // element is painted: with the clip area at (0, 0) and the box at (100, 50), an image at
        // (110, 60) is noted at (10, 10).
        e.layout().foreground_image_box = on_target.translated(own.left - box.left, own.top - box.top);
    }
}

}  // namespace html
