// Everything that can be drawn as a picture: bitmaps, icons, vector images, gradients, recordings.
#pragma once

#include "foundation/array.h"
#include "foundation/color.h"
#include "foundation/native_function.h"
#include "graphics/geometry.h"

namespace html {
class element;
}

namespace gool {

class bitmap;
class graphics;
class image_filter;

// How a nine-part image grows: the margins keep their size, the parts between them stretch or repeat.
struct image_expansion {
    enum class mode { tile = 0, stretch = 2 };
    insets margins;
    mode horizontal = mode::tile, vertical = mode::tile, center = mode::tile;
};

// Straight-alpha pixels, red first, as scripts see them.
struct image_data final : tool::resource_x<image_data> {
    int width = 0, height = 0;
    tool::array<tool::byte> pixels;
};

class image : public tool::resource_x<image>, public tool::script_expando_interface {
public:
    enum class file_format { none, png, jpeg, gif, bmp, svg, ico, webp };

    std::string_view class_name() const override { return "gool.image"; }
    bool query_interface(std::string_view name, void** out) override;

    virtual gool::size get_size() const { return {}; }
    virtual gool::size get_natural_size() const { return get_size(); }
    // As a layer of a box: a side that is 0 takes all the room there is.
    virtual sizef get_own_size() const { return {float(get_natural_size().width), float(get_natural_size().height)}; }
    virtual bool is_valid() const { return get_size().width > 0 && get_size().height > 0; }
    virtual bool has_alpha() const { return false; }
    virtual bool is_uniform_color(const rect&, color&) const { return false; }

    virtual bool is_bitmap() const { return false; }
    virtual bool is_vector() const { return false; }
    virtual bool is_command_list() const { return false; }
    virtual bool is_icon() const { return false; }
    virtual tool::array<tool::handle<image>> get_sub_images() const { return {}; }

    // An animated image plays for each element that shows it.
    virtual bool is_animating(html::element*) const { return false; }
    virtual bool set_frame(int, html::element*) { return false; }

    // The pixels for a size, on that graphics.
    virtual tool::handle<bitmap> get_bitmap(graphics*, gool::size) = 0;
    virtual tool::handle<image> get_drawable(graphics*, gool::size) { return nullptr; }
    virtual tool::handle<image> create_compatible(gool::size) { return nullptr; }
    virtual tool::handle<image> get_fragment(tool::wchars name);
    virtual void draw(graphics&, const rectf& to, const rect& from, int opacity = 255);
    void draw_at(graphics& g, const rect& to, const rect& from, int opacity = 255) {
        draw(g, to.to_rectf(), from, opacity);
    }
    virtual void draw_expanded(graphics&, const rect& to, const image_expansion&, const rect& from);
    virtual void draw_tiled(graphics&, const rect& area, const rect& tile, point offset, gool::size tile_size);

    // Derived copies; an image that can't be changed so answers itself.
    virtual tool::handle<image> filtered(tool::handle<image_filter>);
    virtual tool::handle<image> mirrored();
    virtual tool::handle<image> transposed();
    virtual void drop_caches() {}
    virtual int64_t memory_size() const;  // about how many bytes it takes
    virtual void fill(color) {}
    virtual int generation() const { return 0; }

    // The encoded form: the file's own bytes where they were kept, else a PNG.
    virtual tool::slice<tool::byte> get_bytes();
    tool::string get_data_url();
    tool::handle<image_data> get_image_data(const rect& area);

    file_format format = file_format::none;
    tool::string url;
    tool::array<tool::byte> file_bytes;
};

}  // namespace gool
