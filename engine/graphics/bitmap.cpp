#include "graphics/bitmap.h"

#include "graphics/drawing_interface.h"
#include "graphics/image_filter.h"

namespace gool {

namespace {

uint32_t premultiplied(color c) { return uint32_t(c.premultiplied().to_argb()); }

}  // namespace

bitmap::bitmap(gool::size size, bool has_alpha, argb background)
    : size_{std::max(size.width, 0), std::max(size.height, 0)}, has_alpha_(has_alpha) {
    pixels_.resize_fill(size_.width * size_.height, premultiplied(color(background)));
}

uint32_t* bitmap::mutable_pixels() {
    ++generation_;
    mirrored_ = transposed_ = nullptr;
    return pixels_.data();
}

void bitmap::fill(color c) {
    uint32_t pixel = premultiplied(c);
    std::fill_n(mutable_pixels(), pixels_.size(), pixel);
}

color bitmap::get_pixel(int x, int y) const {
    if (x < 0 || y < 0 || x >= size_.width || y >= size_.height) return {};
    return color(argb(row(y)[x])).unpremultiplied();
}

bool bitmap::is_uniform_color(const rect& area, color& out) const {
    rect inside = area.intersect({0, 0, size_.width, size_.height});
    if (inside.is_empty()) return false;
    uint32_t first = row(inside.top)[inside.left];
    for (int y = inside.top; y < inside.bottom; ++y) {
        for (int x = inside.left; x < inside.right; ++x) {
            if (row(y)[x] != first) return false;
        }
    }
    out = get_pixel(inside.left, inside.top);
    return true;
}

void bitmap::draw(graphics& g, const rectf& to, const rect& from, int opacity) {
    g.blit_image(*this, to, from, opacity);
}

void bitmap::draw_tiled(graphics& g, const rect& area, const rect& tile, point offset, gool::size tile_size) {
    g.tile_image(*this, area, tile, offset, tile_size);
}

tool::handle<image> bitmap::filtered(tool::handle<image_filter> filter) {
    if (!filter) return tool::handle<image>(this);
    tool::handle<bitmap> copy = new bitmap(size_, has_alpha_);
    std::copy(pixels_.begin(), pixels_.end(), copy->mutable_pixels());
    for (const image_filter* f = filter.get(); f; f = f->next.get()) f->apply(*copy);
    return copy;
}

tool::handle<image> bitmap::mirrored() {
    if (mirrored_) return mirrored_;
    tool::handle<bitmap> copy = new bitmap(size_, has_alpha_);
    uint32_t* to = copy->mutable_pixels();
    for (int y = 0; y < size_.height; ++y)
        std::reverse_copy(row(y), row(y) + size_.width, to + ptrdiff_t(y) * size_.width);
    return mirrored_ = copy;
}

tool::handle<image> bitmap::transposed() {
    if (transposed_) return transposed_;
    tool::handle<bitmap> copy = new bitmap({size_.height, size_.width}, has_alpha_);
    uint32_t* to = copy->mutable_pixels();
    for (int y = 0; y < size_.height; ++y) {
        for (int x = 0; x < size_.width; ++x) to[ptrdiff_t(x) * size_.height + y] = row(y)[x];
    }
    return transposed_ = copy;
}

}  // namespace gool
