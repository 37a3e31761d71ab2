// Drawing into the pixels of a bitmap.
#pragma once

#include "graphics/bitmap.h"
#include "graphics/skia/skia_drawing.h"

#include <memory>

namespace xskia {

// While it lives, nobody else writes to the bitmap. Copies made before keep their pixels.
class bitmap_graphics final : public tool::resource_x<bitmap_graphics, graphics> {
public:
    // The background replaces all pixels, unless it is application::keep_pixels.
    bitmap_graphics(tool::handle<gool::bitmap>, gool::color background);
    ~bitmap_graphics() override;
    bool is_bitmap_graphics() const override { return true; }

private:
    bitmap_graphics(tool::handle<gool::bitmap>, gool::color background, std::unique_ptr<SkCanvas>);

    tool::handle<gool::bitmap> bitmap_;
    std::unique_ptr<SkCanvas> canvas_;
};

}  // namespace xskia
