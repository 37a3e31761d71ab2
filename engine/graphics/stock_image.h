// The small signs that controls are marked with: arrows, check marks, crosses, disks, blocks and chevrons.
#pragma once

#include "graphics/image.h"

namespace gool {

// One object for each sign, which draws itself at any size in the colours of the element that shows it.
class stock_image final : public tool::resource_x<stock_image, image> {
public:
    // "arrow-left", "checkmark-hollow", …; null for other names.
    static tool::handle<stock_image> by_name(tool::chars name);

    std::string_view class_name() const override { return "gool.stock_image"; }
    gool::size get_size() const override;
    bool is_valid() const override { return true; }
    bool has_alpha() const override { return true; }
    bool is_vector() const override { return true; }
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override { return nullptr; }
    tool::handle<image> get_drawable(graphics*, gool::size) override { return this; }
    void draw(graphics&, const rectf& to, const rect& from, int opacity = 255) override;
    void draw_expanded(graphics&, const rect&, const image_expansion&, const rect&) override {}
    tool::handle<image> mirrored() override;

    struct sign;

private:
    stock_image(const sign& s, bool is_hollow);

    const sign& sign_;
    const bool is_hollow_;
};

}  // namespace gool
