// Pictures made of pixels, which decoders fill, filters change and the drawing interface paints into.
#pragma once

#include "foundation/blob.h"
#include "foundation/ring_buffer.h"
#include "graphics/image.h"

#include <atomic>
#include <memory>

namespace gool {

// One word for each pixel, 0xAARRGGBB with colours multiplied by alpha, row after row from the top.
// Copies share their pixels until one of them is written to.
class bitmap final : public tool::resource_x<bitmap, image> {
public:
    // Without alpha, all is opaque black at first where no background is given.
    bitmap(gool::size, bool has_alpha, argb background = argb::none);
    explicit bitmap(const image_data&);
    bitmap(const bitmap&);
    ~bitmap() override;

    std::string_view class_name() const override { return "gool.bitmap"; }
    gool::size get_size() const override { return size_; }
    bool has_alpha() const override { return has_alpha_; }
    bool is_bitmap() const override { return true; }
    int generation() const override { return generation_.load(std::memory_order_relaxed); }
    // The colour comes as the pixels have it, multiplied by alpha.
    bool is_uniform_color(const rect&, color&) const override;
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override { return this; }
    tool::handle<image> get_drawable(graphics*, gool::size) override { return this; }
    tool::handle<image> create_compatible(gool::size) override;
    void fill(color) override;
    tool::slice<tool::byte> get_bytes() override;

    // Kept until the pixels change or the caches are dropped.
    tool::handle<image> filtered(tool::handle<image_filter>) override;
    tool::handle<image> mirrored() override;
    tool::handle<image> transposed() override;
    void drop_caches() override;
    static int64_t pixels_of_all() { return pixels_of_all_.load(std::memory_order_relaxed); }
    int64_t memory_size() const override { return image::memory_size() + int64_t(count()) * (backend_image ? 8 : 4); }

    const uint32_t* row(int y) const { return pixels().data() + ptrdiff_t(y) * size_.width; }
    tool::slice<uint32_t> pixels() const {
        return {reinterpret_cast<const uint32_t*>(get_store()->bytes().data()), count()};
    }
    // For writing: the bitmap's own from here on, and everything derived from the old ones is dropped.
    uint32_t* mutable_pixels();
    // Straight alpha, as colours have it; no colour outside.
    color get_pixel(int x, int y) const;
    // Rows of words as above; false when the length isn't that of the bitmap.
    bool set_pixels(tool::slice<tool::byte>);
    bool set_pixel_store(tool::handle<tool::blob>);  // without copying them
    const tool::handle<tool::blob>& get_store() const;

    void transpose();
    void mirror_rows();
    void flip_rows();
    void swap_red_blue();
    void set_has_alpha(bool has_alpha) { has_alpha_ = has_alpha; }
    // Brings straight pixels into the form above; without alpha they become opaque.
    void premultiply_or_opaque();

    // Both are cut to the two bitmaps.
    void copy_from(point to, const bitmap& source, const rect& from);
    void blend_from(point to, const bitmap& source, const rect& from);
    void fill_rect(const rect&, uint32_t word);

    const int serial;
    // What the back end made of the pixels.
    mutable tool::handle<tool::resource> backend_image;

private:
    static std::atomic<int64_t> pixels_of_all_;
    struct filtered_copy {
        tool::handle<image_filter> filter;
        tool::handle<bitmap> result;
    };
    struct derived_copies {
        tool::ring_buffer<filtered_copy> filtered{8};
        tool::handle<bitmap> mirrored, transposed;
    };

    size_t count() const { return size_t(size_.width) * size_t(size_.height); }
    void pixels_changed();
    derived_copies& copies();
    template <class Combine>
    void combine_from(point to, const bitmap& source, rect from, Combine&&);

    gool::size size_;
    bool has_alpha_;
    std::atomic<int> generation_{0};
    mutable tool::handle<tool::blob> pixels_;
    std::unique_ptr<derived_copies> copies_;
};

}  // namespace gool
