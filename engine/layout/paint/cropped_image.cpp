/*
 * Draws a scaled picture by its visible part alone, if that part begins and ends on whole pixels
 * of the picture, and otherwise draws all of it.
 */
#include "layout/paint/cropped_image.h"

#include <cmath>

namespace html {

void draw_cropped(gool::graphics& g, gool::image& image, const gool::rectf& whole, const gool::rectf& seen) {
    const gool::size own = image.get_size();
    const gool::rectf shown{std::max(whole.left, seen.left), std::max(whole.top, seen.top),
                            std::min(whole.right, seen.right), std::min(whole.bottom, seen.bottom)};
    // These checks also keep the divisions below from a zero width or height, since a part that
    // isn't empty needs a box that isn't.
    if (!image.is_bitmap() || shown == whole || shown.is_empty() || own.width <= 0 || own.height <= 0)
        return g.draw_image(image, whole);
    // Pixels of the picture per unit of the box: 100 pixels in a width of 50 give 2, so an edge 10
    // from the left falls on pixel 20.
    const float across = float(own.width) / whole.width(), down = float(own.height) / whole.height();
    const float edges[] = {(shown.left - whole.left) * across, (shown.top - whole.top) * down,
                           (shown.right - whole.left) * across, (shown.bottom - whole.top) * down};
    // An edge within a pixel of the picture is drawn with all of that pixel.
    constexpr float whole_pixel = 0.01f;
    if (std::any_of(std::begin(edges), std::end(edges),
                    [](float edge) { return std::abs(edge - std::round(edge)) > whole_pixel; }))
        return g.draw_image(image, whole);
    auto at = [&](int i) { return int(std::lround(edges[i])); };
    g.draw_image(image, shown, gool::rect{at(0), at(1), at(2), at(3)});
}

}  // namespace html
