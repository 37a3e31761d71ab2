// Pixels in memory: 32 bits each, premultiplied, blue first.
#pragma once

#include "graphics/image.h"

namespace gool {

class bitmap final : public tool::resource_x<bitmap, image> {
public:
    bitmap(gool::size, bool has_alpha, argb background = argb::none);

    std::string_view class_name() const override { return "gool.bitmap"; }
    gool::size get_size() const override { return size_; }
    bool is_bitmap() const override { return true; }
    bool has_alpha() const override { return has_alpha_; }
    bool is_uniform_color(const rect&, color&) const override;
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override { return tool::handle<bitmap>(this); }
    tool::handle<image> create_compatible(gool::size size) override { return new bitmap(size, has_alpha_); }
    void draw(graphics&, const rectf& to, const rect& from, int opacity = 255) override;
    void draw_tiled(graphics&, const rect& area, const rect& tile, point offset, gool::size tile_size) override;
    tool::handle<image> filtered(tool::handle<image_filter>) override;
    tool::handle<image> mirrored() override;
    tool::handle<image> transposed() override;
    void fill(color) override;
    int generation() const override { return generation_; }

    const uint32_t* row(int y) const { return pixels_.data() + ptrdiff_t(y) * size_.width; }
    tool::slice<uint32_t> pixels() const { return pixels_; }
    // For writing; what was made from the pixels before is out of date.
    uint32_t* mutable_pixels();
    // Straight alpha, as colours have it.
    color get_pixel(int x, int y) const;

    // What the drawing back end made of the pixels; it looks at the generation.
    mutable tool::handle<tool::resource> backend_image;
    mutable int backend_generation = -1;

private:
    gool::size size_;
    bool has_alpha_;
    tool::array<uint32_t> pixels_;
    int generation_ = 0;
    tool::handle<image> mirrored_, transposed_;
};

}  // namespace gool
