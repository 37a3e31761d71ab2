// A gradient wherever an image is expected. layout/paint/gradient_brushes.cpp draws it.
#pragma once

#include "foundation/ring_buffer.h"
#include "graphics/bitmap.h"
#include "style/computed_style.h"
#include "style/effects/gradient.h"

namespace html {

class gradient_image final : public tool::resource_x<gradient_image, gool::image> {
public:
    explicit gradient_image(tool::handle<const gradient> g) : gradient_(std::move(g)) {}
    std::string_view class_name() const override { return "gool.gradient_image"; }
    gool::size get_size() const override { return {100, 100}; }
    gool::sizef get_own_size() const override { return {}; }
    bool has_alpha() const override { return !gradient_->is_opaque(); }
    tool::handle<gool::bitmap> get_bitmap(gool::graphics*, gool::size) override;
    void draw(gool::graphics&, const gool::rectf& to, const gool::rect& from, int opacity) override;
    // Its ends lie where the box asks for them; what is filled may reach beyond.
    void fill_area(gool::graphics&, const gool::rectf& area, const gool::rectf& box, int opacity = 255) const;

    void drop_caches() override { tiles_.clear(); }
    int64_t memory_size() const override;

private:
    // Lengths and colours may follow the element that shows it. Its style holds this image: it is only compared.
    struct tile {
        tool::handle<gool::bitmap> picture;
        const style* shown_with = nullptr;
        uint32_t style_hash = 0;  // another one may come to lie at the same place
    };
    tool::handle<const gradient> gradient_;
    tool::ring_buffer<tile> tiles_{4};
};

}  // namespace html
