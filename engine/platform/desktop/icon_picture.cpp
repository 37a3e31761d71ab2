/*
 * Draws an image, stretched to the asked size, onto a new transparent bitmap and gives back its
 * pixels.
 */
#include "platform/desktop/icon_picture.h"

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"

namespace xwing {

wing::picture icon_picture(gool::image& from, gool::size size) {
    const gool::rect whole = gool::rect::at({}, size);
    const tool::handle<gool::bitmap> drawn = new gool::bitmap(size, true);
    {
        // The graphics end with this block, before the pixels are read below.
        const auto g = html::application::instance().create_graphics_for_image(*drawn, gool::color(0, 0, 0, 0));
        from.draw_at(*g, whole, gool::rect::at({}, from.get_size()));
    }
    return {size, drawn->get_image_data(whole)->pixels};
}

}  // namespace xwing
