// Images of a style: sized, placed, and drawn once, in tiles, stretched or in nine parts.
#include "graphics/drawing_interface.h"
#include "graphics/image_filter.h"
#include "layout/paint/backgrounds.h"
#include "layout/paint/box_shape.h"
#include "layout/svg/svg_image.h"
#include "style/animation/image_animator.h"
#include "style/computed_style.h"
#include "style/effects/gradient_image.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html {

namespace {

// The low bits of `repeat`, and what may come on top of them.
enum repeat_code { once, both_ways, across, down, stretched, expanded, rounded, spaced };
constexpr int repeat_mask = 0xF, keeps_ratio = 0x8000;
constexpr int stretches_left = 0x10, stretches_top = 0x20, stretches_right = 0x40, stretches_bottom = 0x80,
              stretches_middle = 0x100;

// The variants that a style's `mapping` asks for.
constexpr int mirrored = 3, transposed = 4;

tool::handle<gool::image> find_image(view& v, element& e, const image_layer& layer, int index, image_place place) {
    tool::handle<gool::image> image;
    if (place == image_place::foreground || index == 0) {
        for (ctl* b = place == image_place::foreground ? e.behaviors() : nullptr; b && !image; b = b->next.get())
            image = b->get_image(v, e);
    }
    if (!image) image = layer.image.image();
    if (image && layer.transformation) image = image->filtered(layer.transformation);
    if (!image) return nullptr;
    constexpr int background_group = 0, foreground_group = 3;
    const int group = place == image_place::foreground ? foreground_group : background_group;
    const int variant = e.used_style().mapping >> group & 7;
    return variant == mirrored ? image->mirrored() : variant == transposed ? image->transposed() : image;
}

class layer_painter {
public:
    layer_painter(view& v, element& e, gool::graphics& g, const image_layer& layer, const gool::rect& box,
                  gool::image& image, image_place place)
        : view_(v), element_(e), graphics_(g), layer_(layer), box_(box), image_(image) {
        area_ = positioning_area(place);
        sizing_area_ = e.tag == tag::html || e.tag == tag::body ? gool::rect::at({}, v.client_size()) : area_;
        measure();
        find_position();
    }

    // Answers what the image covers.
    gool::rectf paint() {
        const int repeat = layer_.repeat.or_default();
        gool::state_guard state(graphics_);
        const bool is_free = layer_.attachment.or_default() != image_attachment::scroll;
        graphics_.clip_rect((is_free ? box_.intersect(area_) : box_).to_rectf());
        const gool::point start{int(std::floor(position_.x)), int(std::floor(position_.y))};
        const gool::size tile{std::max(1, int(size_.width + 0.5f)), std::max(1, int(size_.height + 0.5f))};
        // Tiles go on under the border.
        const gool::rect covered = is_free ? area_ : area_.unite(box_);
        const gool::point first = start + area_.origin() - covered.origin();
        switch (repeat & repeat_mask) {
            case both_ways: tile_over(covered, first, tile); return area_.to_rectf();
            case across: {
                int top = area_.top + start.y;
                tile_over({covered.left, top, covered.right, top + tile.height}, {first.x, 0}, tile);
                return area_.to_rectf();
            }
            case down: {
                int left = area_.left + start.x;
                tile_over({left, covered.top, left + tile.width, covered.bottom}, {0, first.y}, tile);
                return area_.to_rectf();
            }
            case rounded: {
                // Made to fit a whole number of times.
                auto fitted = [](int room, int size) { return room / std::max(1, (room + size / 2) / size); };
                const gool::size whole{fitted(area_.width(), tile.width), fitted(area_.height(), tile.height)};
                tile_over(covered, area_.origin() - covered.origin(), whole);
                return area_.to_rectf();
            }
            case spaced: paint_spaced(tile); return area_.to_rectf();
            case stretched: return paint_stretched(repeat & keeps_ratio);
            case expanded: paint_expanded(repeat); return area_.to_rectf();
            default:
                return draw({float(area_.left) + position_.x, float(area_.top) + position_.y,
                             float(area_.left) + position_.x + size_.width,
                             float(area_.top) + position_.y + size_.height});
        }
    }

private:
    gool::rect positioning_area(image_place place) const {
        switch (layer_.attachment.or_default()) {
            case image_attachment::fixed: return gool::rect::at({}, view_.client_size());
            case image_attachment::local: {
                const layout_record& l = element_.layout();
                const gool::point origin = box_.origin() - clip_area(element_, layer_.clip.or_default()).origin();
                gool::rect content = content_area(element_).unite(l.content_extent);
                return content.translated(origin - l.content_offset);
            }
            default: {
                // Backgrounds begin inside the border.
                if (place != image_place::background || is_background_of_view(view_, element_)) return box_;
                const gool::point origin = box_.origin() - clip_area(element_, layer_.clip.or_default()).origin();
                return clip_area(element_, layer_.origin.or_default(clip::padding_box)).translated(origin);
            }
        }
    }

    float length(const size_v& l, bool horizontal) const {
        pixels p(view_, element_, l, area_.width(), area_.height());
        return horizontal ? p.x() : p.y();
    }

    void measure() {
        const gool::sizef own = image_.get_own_size();
        const float area_width = float(sizing_area_.width()), area_height = float(sizing_area_.height());
        const auto* drawing = tool::as<svg_image>(&image_);
        const float own_ratio = drawing                           ? drawing->get_own_ratio()
                                : own.width > 0 && own.height > 0 ? own.width / own.height
                                                                  : 0;
        const float ratio = own_ratio > 0 ? own_ratio : 1;
        const bool has_ratio = own_ratio > 0;
        const size_v &width = layer_.width, &height = layer_.height;
        size_ = {own.width > 0 ? own.width : area_width, own.height > 0 ? own.height : area_height};
        // One that only has a shape takes all the room that this leaves it.
        const bool is_free = has_ratio && own.width <= 0 && own.height <= 0 && width.is_undefined_or_auto() &&
                             height.is_undefined_or_auto();
        if (is_free || width.is(length_keyword::cover) || width.is(length_keyword::contain)) {
            const bool covers = width.is(length_keyword::cover);
            const bool is_narrow = area_height && area_width / area_height < ratio;
            const float rounding = covers && !image_.is_vector() ? 0.5f : 0;
            if (!has_ratio)
                size_ = {area_width, area_height};
            else if (is_narrow == covers)
                size_ = {area_height * ratio + rounding, area_height};
            else
                size_ = {area_width, area_width / ratio + rounding};
        } else {
            const gool::size ppi = view_.pixels_per_inch();
            auto resolve = [&](const size_v& l, bool horizontal, float own) {
                constexpr float css_ppi = 96;
                if (l.is(length_keyword::ui_scale)) return own * float(horizontal ? ppi.width : ppi.height) / css_ppi;
                return length(l, horizontal);
            };
            const bool has_width = !width.is_undefined_or_auto(), has_height = !height.is_undefined_or_auto();
            if (has_width) size_.width = resolve(width, true, size_.width);
            if (has_height) size_.height = resolve(height, false, size_.height);
            if (has_ratio && own.width > 0 && own.height <= 0 && !has_height) size_.height = size_.width / ratio;
            if (has_ratio && own.height > 0 && own.width <= 0 && !has_width) size_.width = size_.height * ratio;
            if (has_ratio && has_height && !has_width) size_.width = size_.height * ratio;
            if (has_ratio && has_width && !has_height) size_.height = size_.width / ratio;
        }
        if (layer_.repeat.or_default() & keeps_ratio && size_.width && size_.height) {
            float scale = std::min(float(area_.width()) / size_.width, float(area_.height()) / size_.height);
            size_ = {size_.width * scale, size_.height * scale};
        }
    }

    void find_position() {
        const auto& [left, top, right, bottom] = layer_.position;
        auto place = [&](const size_v& start, const size_v& end, bool horizontal, float& at, float& inset) {
            auto resolve = [&](const size_v& l) {
                image_position_pixels p(view_, element_, l, area_.size(), size_);
                return horizontal ? p.x() : p.y();
            };
            if (!end.is_undefined_or_auto()) inset = resolve(end);
            if (!start.is_undefined_or_auto())
                at = resolve(start);
            else if (!end.is_undefined_or_auto())
                at = float(horizontal ? area_.width() : area_.height()) - (horizontal ? size_.width : size_.height) -
                     inset;
            if (!image_.is_vector()) at = std::trunc(at), inset = std::trunc(inset);
        };
        place(left, right, true, position_.x, end_insets_.x);
        place(top, bottom, false, position_.y, end_insets_.y);
    }

    gool::rectf draw(const gool::rectf& to) {
        if (!to.is_empty() && to.overlaps(box_.to_rectf())) graphics_.draw_image(image_, to);
        return to;
    }

    void tile_over(const gool::rect& area, gool::point start, gool::size tile) {
        // One tile fills it all, as that of most gradients does.
        if (start == gool::point{} && tile.width >= area.width() && tile.height >= area.height()) {
            draw(gool::rect::at(area.origin(), tile).to_rectf());
            return;
        }
        gool::size own = image_.get_size();
        if (tool::as<gradient_image>(&image_)) own = tile;
        image_.draw_tiled(graphics_, area, gool::rect::at({}, own), start, tile);
    }

    // As often as it fits as a whole, with the same space between all.
    void paint_spaced(gool::size tile) {
        const int columns = area_.width() / tile.width, rows = area_.height() / tile.height;
        auto place = [](int start, int room, int size, int count, int i, float otherwise) {
            return count > 1 ? float(start) + float(i) * float(room - size) / float(count - 1) : float(start) + otherwise;
        };
        for (int row = 0; row < std::max(1, rows); ++row) {
            for (int column = 0; column < std::max(1, columns); ++column) {
                const float x = place(area_.left, area_.width(), tile.width, columns, column, position_.x);
                const float y = place(area_.top, area_.height(), tile.height, rows, row, position_.y);
                draw(gool::rectf::at({std::floor(x), std::floor(y)}, {float(tile.width), float(tile.height)}));
            }
        }
    }

    gool::rectf paint_stretched(bool keep_ratio) {
        const gool::pointf from{float(area_.left) + position_.x, float(area_.top) + position_.y};
        if (keep_ratio) return draw({from.x, from.y, from.x + size_.width - 1, from.y + size_.height - 1});
        return draw({from.x, from.y, float(area_.right) - end_insets_.x, float(area_.bottom) - end_insets_.y});
    }

    void paint_expanded(int repeat) {
        gool::image_expansion expansion;
        for (int side = 0; side < 4; ++side) {
            const size_v& slice = layer_.position[size_t(side)];
            if (slice.is_defined()) expansion.margins[side] = int(length(slice, side % 2 == 0));
        }
        auto mode = [&](int flags) {
            return repeat & flags ? gool::image_expansion::mode::stretch : gool::image_expansion::mode::tile;
        };
        expansion.horizontal = mode(stretches_top | stretches_bottom);
        expansion.vertical = mode(stretches_left | stretches_right);
        expansion.center = mode(stretches_middle);
        graphics_.draw_image_expanded(image_, area_, expansion, gool::rect::at({}, image_.get_size()));
    }

    view& view_;
    element& element_;
    gool::graphics& graphics_;
    const image_layer& layer_;
    const gool::rect box_;
    gool::image& image_;
    gool::rect area_, sizing_area_;
    gool::sizef size_;
    gool::pointf position_, end_insets_;
};

}  // namespace

tool::handle<gool::image> get_shown_image(view& v, element& e, image_place place) {
    const style& s = e.used_style(v);
    const image_layers& layers = place == image_place::background ? s.background_layers : s.foreground_layers;
    return find_image(v, e, layers.is_empty() ? image_layer() : layers[0], 0, place);
}

void paint_image_layer(view& v, element& e, gool::graphics& g, const image_layer& layer, int index, image_place place,
                       const gool::rect& box) {
    tool::handle<gool::image> image = find_image(v, e, layer, index, place);
    if (!image || box.is_empty()) return;
    if (index == 0 && layer.image.image()) play_image(v, e, *layer.image.image(), place == image_place::foreground);
    gool::rectf covered = layer_painter(v, e, g, layer, box, *image, place).paint();
    if (place == image_place::foreground) {
        // Tree lines meet it.
        const gool::rect own = clip_area(e, layer.clip.or_default());
        const gool::rect on_target{int(covered.left), int(covered.top), int(covered.right), int(covered.bottom)};
        e.layout().foreground_image_box = on_target.translated(own.left - box.left, own.top - box.top);
    }
}

}  // namespace html
