#include "graphics/image.h"

#include "graphics/image_filter.h"

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_codec.h"

namespace gool {

bool image::query_interface(std::string_view name, void** out) {
    if (name != "image.gool") return resource::query_interface(name, out);
    if (out) *out = this;
    return true;
}

tool::handle<image> image::get_fragment(tool::wchars) { return tool::handle<image>(this); }

void image::draw(graphics& g, const rectf& to, const rect& from, int opacity) {
    if (tool::handle<bitmap> pixels = get_bitmap(&g, get_size())) g.blit_image(*pixels, to, from, opacity);
}

void image::draw_tiled(graphics& g, const rect& area, const rect& tile, point offset, gool::size tile_size) {
    if (tool::handle<bitmap> pixels = get_bitmap(&g, get_size())) g.tile_image(*pixels, area, tile, offset, tile_size);
}

void image::draw_expanded(graphics& g, const rect& to, const image_expansion& how, const rect& from) {
    g.draw_image_expanded(*this, to, how, from);
}

tool::handle<image> image::filtered(tool::handle<image_filter> filter) {
    tool::handle<bitmap> pixels = get_bitmap(nullptr, get_size());
    return pixels && pixels.get() != this ? pixels->filtered(std::move(filter)) : tool::handle<image>(this);
}
tool::handle<image> image::mirrored() {
    tool::handle<bitmap> pixels = get_bitmap(nullptr, get_size());
    return pixels && pixels.get() != this ? pixels->mirrored() : tool::handle<image>(this);
}
tool::handle<image> image::transposed() {
    tool::handle<bitmap> pixels = get_bitmap(nullptr, get_size());
    return pixels && pixels.get() != this ? pixels->transposed() : tool::handle<image>(this);
}

tool::slice<tool::byte> image::get_bytes() {
    if (file_bytes.is_empty()) {
        if (tool::handle<bitmap> pixels = get_bitmap(nullptr, get_size())) file_bytes = encode_png(*pixels);
    }
    return file_bytes;
}

tool::handle<image_data> image::get_image_data(const rect& area) {
    tool::handle<bitmap> pixels = get_bitmap(nullptr, get_size());
    if (!pixels || area.is_empty()) return nullptr;
    tool::handle<image_data> data = new image_data;
    data->width = area.width();
    data->height = area.height();
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) {
            color c = pixels->get_pixel(x, y);
            const tool::byte channels[] = {c.red(), c.green(), c.blue(), c.alpha()};
            data->pixels.push_range(channels);
        }
    }
    return data;
}

}  // namespace gool
