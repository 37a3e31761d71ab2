/*
 * Holds the pictures of an icon and picks one for each use: get_bitmap() takes one that fits into
 * a size, draw() the one nearest to its target, which it then centres or scales.
 */
#include "graphics/icon_image.h"

#include "graphics/drawing_interface.h"

namespace gool {

tool::array<tool::handle<image>> icon_image::get_sub_images() const {
    tool::array<tool::handle<image>> result;
    for (const tool::handle<bitmap>& picture : pictures_) result.push(picture);
    return result;
}

tool::handle<bitmap> icon_image::get_bitmap(graphics*, gool::size size) {
    // Of several that fit, the last wins, so the order of pictures_ matters. With 16, 32 and 48, a
    // request for 40 gets 32; one for 8 fits none and gets 48.
    for (int i = pictures_.size() - 1; i >= 0; --i) {
        gool::size own = pictures_[i]->get_size();
        if (own.width <= size.width && own.height <= size.height) return pictures_[i];
    }
    return pictures_.at(pictures_.size() - 1);
}

bitmap* icon_image::closest_to(gool::size size) const {
    bitmap* closest = nullptr;
    int64_t least = std::numeric_limits<int64_t>::max();
    for (const tool::handle<bitmap>& picture : pictures_) {
        int64_t dx = picture->get_size().width - size.width, dy = picture->get_size().height - size.height;
        // Of two that are equally near, the first stays. Null comes out only when there are no
        // pictures.
        if (dx * dx + dy * dy >= least) continue;
        least = dx * dx + dy * dy;
        closest = picture.get();
    }
    return closest;
}

void icon_image::draw(graphics& g, const rectf& to, const rect& from, int opacity) {
    if (to.is_empty() || from.is_empty()) return;
    bitmap* picture = closest_to({std::max(int(to.width()), 1), std::max(int(to.height()), 1)});
    if (!picture) return;
    auto [width, height] = picture->get_size();
    float room_x = to.width() - float(width), room_y = to.height() - float(height);
    // As sharp as it is, where that is nearly as large.
    const bool is_near = room_x < float(width) / 2 && room_y < float(height) / 2;
    // A picture of 32 in a target of 40 keeps its pixels, 4 from each edge; from 48 on it is
    // scaled.
    if (room_x >= 0 && room_y >= 0 && is_near)
        return g.draw_image(*picture, pointf{to.left + room_x / 2, to.top + room_y / 2}, opacity);
    // The part is measured in the icon's nominal size.
    auto scaled = [](int n, int own, int nominal) { return int(int64_t(n) * own / std::max(nominal, 1)); };
    g.draw_image(*picture, to,
                 rect{scaled(from.left, width, size_.width), scaled(from.top, height, size_.height),
                      scaled(from.right, width, size_.width), scaled(from.bottom, height, size_.height)},
                 opacity);
}

}  // namespace gool
