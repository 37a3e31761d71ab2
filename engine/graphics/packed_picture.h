// Pictures of pages, which are mostly flat: of each row, they keep where its colour changes.
#pragma once

#include "graphics/bitmap.h"

#include <vector>

namespace gool {

// Its pixels are made when somebody asks for them, and stay then: they may have been changed. Who goes through the rows
// needs no room for all.
class packed_picture final : public tool::resource_x<packed_picture, image> {
public:
    explicit packed_picture(gool::size);

    // The next ones from the top, as many as the bitmap has.
    void add_rows(const bitmap&);

    bool is_opaque() const { return alpha_ >> 24 == 0xFF; }
    // Rather than a photograph; false once it has pixels.
    bool is_flat() const { return !pixels_ && packed_.size() * 2 <= size_t(size_.width) * size_t(size_.height); }
    bitmap* pixels();

    // Each row lasts until as many more have been read as it is told to keep.
    class reader {
    public:
        reader(const packed_picture&, size_t kept_rows);
        const uint32_t* next_row();

    private:
        const size_t width_;
        const uint32_t* at_;
        std::vector<uint32_t> rows_;
        size_t place_ = 0;  // in them, of the next one
    };

    std::string_view class_name() const override { return "gool.packed_picture"; }
    gool::size get_size() const override { return size_; }
    bool has_alpha() const override { return true; }
    bool is_bitmap() const override { return true; }
    int generation() const override { return pixels_ ? pixels_->generation() : 0; }
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override { return pixels(); }
    tool::handle<image> get_drawable(graphics*, gool::size) override { return pixels(); }
    tool::handle<image> create_compatible(gool::size size) override { return new bitmap(size, true); }
    void fill(color c) override { pixels()->fill(c); }
    tool::slice<tool::byte> get_bytes() override { return pixels()->get_bytes(); }
    tool::handle<image> filtered(tool::handle<image_filter>) override;
    tool::handle<image> mirrored() override { return pixels()->mirrored(); }
    tool::handle<image> transposed() override { return pixels()->transposed(); }
    int64_t memory_size() const override {
        return pixels_ ? pixels_->memory_size() : int64_t(packed_.size() * sizeof(uint32_t));
    }

private:
    const gool::size size_;
    // For each piece of a row, twice its length, one more if its pixels differ, and these, or the one for all of them.
    // 0 stands for a row like the one above.
    std::vector<uint32_t> packed_;
    uint32_t alpha_ = ~0u;  // that all pixels have
    tool::handle<bitmap> pixels_;
};

}  // namespace gool
