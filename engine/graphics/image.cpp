/*
 * Default behaviour shared by the kinds of image. Drawing asks get_bitmap() for pixels and hands
 * them to the graphics. Export goes two ways: the file's own bytes become a data URL, while
 * get_image_data() draws the image into a fresh bitmap and reads that back.
 */
#include "graphics/image.h"

#include "foundation/base64.h"
#include "foundation/text_format.h"
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_codec.h"
#include "platform/application.h"

namespace gool {

// A null out only asks whether the name is known. The pointer's type depends on the name, so the
// caller must cast it back to the matching one.
bool image::query_interface(std::string_view name, void** out) {
    if (name == class_name() || name == "image.gool") {
        if (out) *out = this;
        return true;
    }
    if (name != interface_name) return false;
    if (out) *out = static_cast<script_expando_interface*>(this);
    return true;
}

// By default these four hand back the image itself, not a copy.
tool::handle<image> image::get_fragment(tool::wchars) { return this; }
tool::handle<image> image::filtered(tool::handle<image_filter>) { return this; }
tool::handle<image> image::mirrored() { return this; }
tool::handle<image> image::transposed() { return this; }
tool::slice<tool::byte> image::get_bytes() { return file_bytes; }

// An estimate: a flat 1000 for the object plus the file's bytes; decoded pixels aren't counted
// here.
int64_t image::memory_size() const {
    constexpr int64_t itself = 1000;
    return itself + file_bytes.size();
}

void image::draw(graphics& g, const rectf& to, const rect& from, int opacity) {
    if (to.is_empty() || from.is_empty()) return;
    // Asks for a bitmap of the source part's size; without one nothing is drawn.
    if (tool::handle<bitmap> pixels = get_bitmap(&g, from.size())) g.blit_image(*pixels, to, from, opacity);
}

void image::draw_expanded(graphics& g, const rect& to, const image_expansion& expansion, const rect& from) {
    g.draw_image_expanded(*this, to, expansion, from);
}

void image::draw_tiled(graphics& g, const rect& area, const rect& tile, point offset, gool::size tile_size) {
    if (!area.is_empty() && !tile.is_empty()) g.tile_image(*this, area, tile, offset, tile_size);
}

tool::string image::get_data_url() {
    tool::slice<tool::byte> bytes = get_bytes();
    if (bytes.is_empty() || format == file_format::none) return {};
    return tool::format("data:%s;base64,%s", mime_type(format), tool::base64_encode(bytes));
}

tool::handle<image_data> image::get_image_data(const rect& area) {
    tool::handle<image_data> result = new image_data;
    // Cut to the image, so the result may be smaller than the area asked for.
    rect part = area.intersect(rect::at({}, get_size()));
    if (part.is_empty()) return result;
    tool::handle<bitmap> pixels = new bitmap(part.size(), true);
    // The graphics lives only for this statement and is gone before the pixels are read.
    if (auto g = application::instance().create_graphics_for_image(*pixels, color()))
        draw(*g, rect::at({}, part.size()).to_rectf(), part);
    result->width = part.width();
    result->height = part.height();
    result->pixels.reserve(part.width() * part.height() * 4);
    for (uint32_t word : pixels->pixels()) {
        // The bitmap's colours are premultiplied, the result's are not: red 128 at alpha 128 comes
        // out as 255, 0, 0, 128.
        color c = color(argb(word)).unpremultiplied();
        for (uint8_t channel : {c.red(), c.green(), c.blue(), c.alpha()}) result->pixels.push(channel);
    }
    return result;
}

}  // namespace gool
