/*
 * Turns the shadows of a style into shadow_shape values and paints them, sharp ones as paths and
 * blurred ones from pictures. For a blurred one, paint_blurred shrinks the shape to the least size
 * that still holds its edges and asks the view's shadow_cache for it, which has shadow_maker paint
 * it when it is new. The picture is then stretched to the real box, so boxes of many sizes share
 * one. Pictures above a limit go to paint_large_shadow instead. paint_glow joins the same path
 * with a shape that has no offset.
 */
#include "layout/paint/box_shadows.h"

#include "foundation/hashes.h"
#include "foundation/patience.h"
#include "graphics/drawing_interface.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/large_shadows.h"
#include "layout/paint/shadow_blur.h"
#include "layout/paint/table_areas.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/effects/shadow.h"
#include "style/length_resolution.h"
#include "view/view.h"

#include <array>
#include <bit>

namespace html {

namespace {

// Caps the blur, and the spread in both directions, so the reach of a shadow is at most 1000
// pixels.
constexpr int greatest_blur = 500;
// For the pictures of one cache together. At four bytes a pixel, about sixteen of the largest kept
// size fit.
constexpr int64_t most_bytes = 64 << 20;
constexpr int64_t most_kept_pixels = 1 << 20;  // of one: to make it may take 30 ms

// ---- Making a picture. The shape is painted white and blurred, and what doesn't show of it is taken away.

class shadow_maker {
public:
    // Keeps a reference to the shape, which therefore has to outlive the maker; find uses it as a
    // temporary within one statement.
    explicit shadow_maker(const shadow_shape& s) : shape_(s), reach_(s.blur + s.spread) {}

    shadow_picture make() {
        const gool::rect box = gool::rect::at({}, shape_.size);
        const gool::rect inside = box.deflated(shape_.borders);
        const gool::corner_radii radii = shape_.inset ? inner_radii(shape_.radii, shape_.borders) : shape_.radii;
        if (shape_.inset) {
            // The area has room for the hole after its move by the offset. The margin is at least
            // one pixel, so without an offset there is still a frame around the hole, which turns
            // into full shadow.
            area_ = inside.inflated(gool::insets{std::max(1, std::abs(shape_.x)), std::max(1, std::abs(shape_.y)),
                                                 std::max(1, std::abs(shape_.x)), std::max(1, std::abs(shape_.y))});
        } else {
            // Holds the shadow both in place and moved, hence the box itself, too, which is cut
            // out later. For a box of 100 by 100 with blur 10 and y 4, the area goes from -10, -10
            // to 110, 114.
            gool::rect around = box.inflated(std::max(reach_, 0));
            area_ = around.unite(around.translated(shape_.x, shape_.y));
        }
        // Callers get a picture without pixels here and have to check for that.
        if (area_.is_empty()) return {};

        const std::vector<uint8_t> mask = coverage(shape_.inset ? inside : box, radii);
        const gool::insets edge = shape_.soft_edge();
        // For an opaque box, one pixel less is cut away on each side, so that the shadow goes on
        // below the smoothed edge and no light line appears between the two.
        const std::vector<uint8_t> hidden =
            shape_.is_covered ? coverage(box.deflated(edge), inner_radii(radii, edge)) : std::vector<uint8_t>();
        std::vector<uint8_t> shadow(mask.size());
        for (int y = area_.top; y < area_.bottom; ++y) {
            for (int x = area_.left; x < area_.right; ++x) {
                // Reading at the place less the offset moves the shadow by the offset. What falls
                // outside the area counts as not covered, which for an inset one means full
                // shadow.
                int covered = value_at(mask, x - shape_.x, y - shape_.y, 0);
                shadow[index(x, y)] = uint8_t(shape_.inset ? 255 - covered : covered);
            }
        }
        blur(shadow.data(), area_.size(), reach_, reach_);

        shadow_picture picture{new gool::bitmap(area_.size(), true), area_};
        uint32_t* out = picture.pixels->mutable_pixels();
        for (size_t i = 0; i < shadow.size(); ++i) {
            // An outer shadow stops at the box, an inset one at the borders.
            const int shows = shape_.inset ? mask[i] : 255 - (shape_.is_covered ? hidden : mask)[i];
            out[i] = shape_.pixel(shadow[i], shows);
        }
        return picture;
    }

private:
    size_t index(int x, int y) const { return size_t(y - area_.top) * size_t(area_.width()) + size_t(x - area_.left); }
    // The bounds have to be checked before index, as a moved position may lie outside the area.
    int value_at(const std::vector<uint8_t>& values, int x, int y, int outside) const {
        bool is_in = x >= area_.left && x < area_.right && y >= area_.top && y < area_.bottom;
        return is_in ? values[index(x, y)] : outside;
    }

    // How much of each pixel a box covers, from 0 to 255.
    std::vector<uint8_t> coverage(const gool::rect& box, const gool::corner_radii& radii) const {
        // Only the alpha of the white shape is used, so smoothed edges give values between 0 and
        // 255.
        tool::handle<gool::bitmap> picture = new gool::bitmap(area_.size(), true);
        {
            tool::handle<gool::graphics> g = application::instance().create_graphics_for_image(*picture, gool::color());
            // The area may begin at negative coordinates, while the bitmap begins at 0, 0.
            tool::handle<gool::path> path = rounded_path(box.translated(-area_.left, -area_.top).to_rectf(), radii);
            g->fill_path(gool::argb::white, *path);
            // The drawing has to be finished before the pixels are read, so it is flushed and the
            // graphics released with this block.
            g->flush();
        }
        std::vector<uint8_t> values;
        for (uint32_t pixel : picture->pixels()) values.push_back(uint8_t(pixel >> 24));
        return values;
    }

    const shadow_shape& shape_;
    const int reach_;
    gool::rect area_;
};

// How far from each edge of the box the shadow changes.
gool::insets changing_edges(const shadow_shape& s) {
    const gool::corner_radii& r = s.radii;
    const float rx = std::max({r.top_left.x, r.top_right.x, r.bottom_left.x, r.bottom_right.x});
    const float ry = std::max({r.top_left.y, r.top_right.y, r.bottom_left.y, r.bottom_right.y});
    // Twice the reach, as the blurred edge is soft on both sides of its line. With radius 8, y 2,
    // blur 10 and no spread, the edges are 8 + 1 + 20 = 29 across and 8 + 2 + 20 = 30 down.
    const int reach = 2 * std::max(s.blur + s.spread, 0);
    const int x = int(std::ceil(rx)) + std::max(1, std::abs(s.x)) + reach;
    const int y = int(std::ceil(ry)) + std::max(1, std::abs(s.y)) + reach;
    return gool::insets{x, y, x, y} + s.borders;
}

// Takes the shape by value, because it is clamped and resized here into the key of the cache.
void paint_blurred(view& v, gool::graphics& g, shadow_shape shape, const gool::rect& box) {
    shape.blur = std::min(shape.blur, greatest_blur);
    shape.spread = std::clamp(shape.spread, -greatest_blur, greatest_blur);
    // Beyond this size, the middle is the same for all boxes: in each direction by itself, as cards of one width and
    // many heights need it.
    constexpr int middle = 1;
    gool::insets edges = changing_edges(shape);
    const gool::size least{edges.horizontal() + middle, edges.vertical() + middle};
    const bool is_wide = box.width() >= least.width, is_high = box.height() >= least.height;
    // With edges of 29 and 30, the least size is 59 by 61. A box of 300 by 40 is wide but not
    // high, so its picture is made for 59 by 40 and serves every width from 59 up.
    shape.size = {is_wide ? least.width : box.width(), is_high ? least.height : box.height()};
    if (!is_wide) edges.left = edges.right = 0;
    if (!is_high) edges.top = edges.bottom = 0;
    const int reach = std::max(shape.blur + shape.spread, 0);
    // In 64 bits, since the product of two large sides could overflow an int. For a shape of 59 by
    // 61 with y 2 and a reach of 10, this is 79 by 83 pixels.
    const int64_t width = int64_t(shape.size.width) + std::abs(shape.x) + 2 * reach;
    const int64_t height = int64_t(shape.size.height) + std::abs(shape.y) + 2 * reach;
    if (width * height > most_kept_pixels) return paint_large_shadow(g, shape, box);

    // The reference points into the cache and is good until a later find, which may drop the
    // picture.
    const shadow_picture& picture = v.shadow_cache().find(shape);
    if (!picture.pixels) return;
    const gool::rect& area = picture.area;
    // The shadow stands out of the real box as far as it does out of the small one: with an area
    // from -10 to 69 around a width of 59, a box from 0 to 300 gets -10 to 310.
    const gool::rect to{box.left + area.left, box.top + area.top, box.right + area.right - shape.size.width,
                        box.bottom + area.bottom - shape.size.height};
    if (!is_wide && !is_high) return g.draw_image(*picture.pixels, to.to_rectf());
    constexpr auto stretch = gool::image_expansion::mode::stretch;
    gool::image_expansion parts{edges, stretch, stretch, stretch};
    // Counted from the edges of the picture, not of the box. In the same example both margins are
    // 29 + 10 = 39, which leaves one of the 79 columns to stretch. In a direction that isn't large
    // enough, the part between the margins keeps its size.
    parts.margins = {edges.left - area.left, edges.top - area.top, edges.right + area.right - shape.size.width,
                     edges.bottom + area.bottom - shape.size.height};
    const gool::rect from = gool::rect::at({}, picture.pixels->get_size());
    if (!is_wide || !is_high) return g.draw_image_expanded(*picture.pixels, to, parts, from);
    // Nothing of the shadow shows in the middle, which is most of the box.
    auto cut = [&](const gool::rect& whole) {
        const int top = whole.top + parts.margins.top, bottom = whole.bottom - parts.margins.bottom;
        return std::array<gool::rect, 4>{gool::rect{whole.left, whole.top, whole.right, top},
                                         gool::rect{whole.left, top, whole.left + parts.margins.left, bottom},
                                         gool::rect{whole.right - parts.margins.right, top, whole.right, bottom},
                                         gool::rect{whole.left, bottom, whole.right, whole.bottom}};
    };
    const auto sources = cut(from), targets = cut(to);
    gool::image_expansion sides = parts;
    // The top and bottom strips are as high in the picture as on the screen, so they stretch in
    // width alone.
    sides.margins.top = sides.margins.bottom = 0;
    for (size_t strip : {0, 3}) g.draw_image_expanded(*picture.pixels, targets[strip], sides, sources[strip]);
    // The source of these is one pixel high, the middle row, and is drawn out over the height
    // between the strips.
    for (size_t side : {1, 2}) g.draw_image(*picture.pixels, targets[side].to_rectf(), sources[side]);
}

void paint_sharp(gool::graphics& g, const shadow_shape& shape, const gool::rect& box) {
    // Spread makes an inset shadow larger by making its hole smaller.
    const int spread = shape.inset ? -shape.spread : shape.spread;
    const gool::rect own = box.deflated(shape.borders);
    const gool::corner_radii own_radii = inner_radii(shape.radii, shape.borders);
    const gool::rect cast = own.inflated(spread).translated(shape.x, shape.y);
    const gool::insets by{-spread, -spread, -spread, -spread};
    // Negative insets add to the radii: a spread of 4 makes 8 into 12. Square corners are left
    // out, or they would be rounded by the spread.
    const gool::corner_radii cast_radii = shape.radii.is_zero() ? own_radii : inner_radii(own_radii, by);
    const gool::insets edge = shape.soft_edge();
    tool::handle<gool::path> box_path = rounded_path(own.deflated(edge).to_rectf(), inner_radii(own_radii, edge));
    // When the spread closes the hole of an inset shadow, an empty path is taken away, and the
    // shadow fills the box.
    tool::handle<gool::path> cast_path = rounded_path(cast.is_empty() ? gool::rectf() : cast.to_rectf(), cast_radii);
    const gool::path &whole = shape.inset ? *box_path : *cast_path, &hole = shape.inset ? *cast_path : *box_path;
    g.fill_path(shape.color.to_argb(), *whole.combine(gool::path::boolean_operation::subtract, hole));
}

void paint_shadow(view& v, gool::graphics& g, const shadow_shape& shape, const gool::rect& box) {
    // A point throws a shadow, too, when that is larger.
    if (!shape.color.alpha() || (shape.inset ? box : box.inflated(shape.spread)).is_empty()) return;
    // A blurred shadow gets its spread as strength, in shadow_shape::pixel, and a sharp one as a
    // larger or smaller outline.
    if (shape.blur > 0)
        paint_blurred(v, g, shape, box);
    else
        paint_sharp(g, shape, box);
}

}  // namespace

uint32_t shadow_shape::pixel(int value, int shows) const {
    // A wider or narrower shadow is a stronger or weaker one.
    const float soft = std::max(float(blur), 0.25f);
    // Blur 10 with spread 5 gives 1.5, so a value of 100 becomes 150 and one of 200 stops at 255.
    // Spread -5 gives 10 / 15, and 100 becomes 66. The lower limit on the blur keeps the divisor
    // above zero.
    const float strength = spread > 0 ? float(blur + spread) / soft : spread < 0 ? soft / float(blur - spread) : 1;
    const int opacity = std::min(255, int(float(value) * strength)) * shows / 255;
    return uint32_t(color.with_opacity(opacity).premultiplied().to_argb());
}

// Covers the same fields as the comparison. Whatever changes the look of a picture has to be a
// field of the shape, or the cache would hand out a wrong one.
uint32_t shadow_shape::hash() const {
    uint32_t h = uint32_t(inset) + 2 * uint32_t(is_covered);
    for (int n : {x, y, blur, spread, int(color.to_argb()), size.width, size.height, borders.left, borders.top,
                  borders.right, borders.bottom})
        h = tool::hash_combine(h, uint32_t(n));
    for (gool::pointf corner : {radii.top_left, radii.top_right, radii.bottom_right, radii.bottom_left})
        h = tool::hash_combine(tool::hash_combine(h, std::bit_cast<uint32_t>(corner.x)),
                               std::bit_cast<uint32_t>(corner.y));
    return h;
}

const shadow_picture& shadow_cache::find(const shadow_shape& shape) {
    kept& found = pictures_[shape];
    // Zero marks an entry that was just inserted, since uses_ is raised before it is stored. An
    // empty picture is kept as well and not tried again.
    if (!found.last_use) {
        found.picture = shadow_maker(shape).make();
        bytes_ += found.picture.bytes();
    }
    found.last_use = ++uses_;
    // The entry just found has the highest last_use, so with two or more left it can't be the
    // oldest. That keeps the returned reference valid, even if this one picture exceeds the limit.
    while (bytes_ > most_bytes && pictures_.size() > 1) {
        auto oldest = std::min_element(pictures_.begin(), pictures_.end(), [](const auto& a, const auto& b) {
            return a.second.last_use < b.second.last_use;
        });
        bytes_ -= oldest->second.picture.bytes();
        pictures_.erase(oldest);
    }
    return found.picture;
}

// The box hides what lies below it, as far as its edges go.
static bool has_opaque_edge(const style& s) {
    // Without an opaque colour, a shadow going on below the edge would show through. A nonzero
    // clip code on the first layer rules it out, too.
    return s.background_color.is_defined() && s.background_color.to_color().alpha() == 255 &&
           (s.background_layers.is_empty() || !s.background_layers[0].clip.or_default());
}

void paint_box_shadows(view& v, element& e, gool::graphics& g, gool::point origin, shadow_side side) {
    const style& s = e.used_style();
    if (!s.box_shadow) return;
    gool::rect box = decorated_box(e).translated(origin);
    // The same box that paint_borders uses, so that a fieldset's shadow starts at its lowered
    // border.
    box.top += get_border_drop(v, e);
    // The first one lies on top.
    tool::array<const shadow_def*> all;
    for (const shadow_def* shadow = s.box_shadow.get(); shadow && !shadow->is_none(); shadow = shadow->next.get())
        all.push(shadow);
    // When patience runs out, those not yet painted are the first of the list, the upper ones.
    for (int i = all.size() - 1; i >= 0 && !tool::patience::is_over_for_page(); --i) {
        const shadow_def& shadow = *all[i];
        // One call paints one kind, so a box with both needs a call for each side.
        if (shadow.inset != (side == shadow_side::inside)) continue;
        auto px = [&](const size_v& length) { return pixels(v, e, length, box.width(), box.height()).get_px_x(); };
        shadow_shape shape;
        shape.inset = shadow.inset;
        shape.x = px(shadow.x);
        shape.y = pixels(v, e, shadow.y, box.width(), box.height()).get_px_y();
        shape.blur = std::max(0, px(shadow.blur));
        shape.spread = px(shadow.spread);
        const bool takes_text_color = !shadow.color.is_defined() || shadow.color.is_current();
        shape.color = (takes_text_color ? s.color : shadow.color).to_color();
        s.get_used_corner_radii(v, e, shape.radii, box.size());
        // Stays zero for an outer shadow, for which the painters then start from the border box.
        if (shadow.inset) shape.borders = all_borders(e);
        shape.is_covered = !shadow.inset && has_opaque_edge(s);
        paint_shadow(v, g, shape, box);
    }
}

void paint_glow(view& v, element& e, gool::graphics& g, const gool::rect& box, int width, int offset,
                gool::color color) {
    shadow_shape shape;
    shape.blur = width;
    shape.spread = offset;
    shape.color = color;
    e.used_style().get_used_corner_radii(v, e, shape.radii, box.size());
    // With width 3 and offset -3, nothing would reach out of the box.
    if (width + offset >= 1) paint_shadow(v, g, shape, box);
}

}  // namespace html
