// An icon: one picture in several sizes, of which the one that fits is drawn.
#pragma once

#include "graphics/bitmap.h"

namespace gool {

class icon_image final : public tool::resource_x<icon_image, image> {
public:
    icon_image(gool::size nominal, tool::array<tool::handle<bitmap>> pictures)
        : size_(nominal), pictures_(std::move(pictures)) {}

    std::string_view class_name() const override { return "gool.icon_image"; }
    gool::size get_size() const override { return size_; }
    bool has_alpha() const override { return true; }
    bool is_icon() const override { return true; }
    tool::array<tool::handle<image>> get_sub_images() const override;
    // The last that fits into the size, or the last of all.
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override;
    // The one whose size comes closest; centred when it is smaller than the area.
    void draw(graphics&, const rectf& to, const rect& from, int opacity = 255) override;

private:
    bitmap* closest_to(gool::size) const;

    gool::size size_;
    tool::array<tool::handle<bitmap>> pictures_;  // in the order of the file
};

}  // namespace gool
