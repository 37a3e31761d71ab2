// SVG files as pictures: drawn at the size that is asked for, in the colours of the element that shows them.
#pragma once

#include "foundation/ring_buffer.h"
#include "graphics/image.h"
#include "layout/svg/svg_root.h"

namespace html {

// The page that a file describes, in a view without a window. It runs no scripts and loads nothing.
class svg_image : public tool::resource_x<svg_image, gool::image> {
public:
    // Null when the data is no SVG.
    static tool::handle<svg_image> load(tool::bytes, const tool::string& url);
    ~svg_image() override;

    std::string_view class_name() const override { return "html.svg_image"; }
    gool::size get_size() const override;
    gool::sizef get_own_size() const override;
    float get_own_ratio() const;  // width by height; 0 for one that has any
    bool is_valid() const override { return true; }
    bool has_alpha() const override { return true; }
    bool is_vector() const override { return true; }
    // The part of the file with that id.
    tool::handle<gool::image> get_fragment(tool::wchars id) override;
    tool::handle<gool::bitmap> get_bitmap(gool::graphics*, gool::size) override;
    tool::handle<gool::image> get_drawable(gool::graphics*, gool::size) override;
    void draw(gool::graphics&, const gool::rectf& to, const gool::rect& from, int opacity = 255) override;
    void draw_tiled(gool::graphics&, const gool::rect& area, const gool::rect& tile, gool::point offset,
                    gool::size tile_size) override;
    void drop_caches() override { renditions_.clear(); }
    int64_t memory_size() const override;

private:
    // Shared by an image and its fragments.
    struct page final : tool::resource {
        ~page() override;
        tool::handle<html::view> view;
    };
    struct rendition {
        tool::handle<gool::bitmap> picture;
        tool::handle<const style> shown_with;  // null without an element
    };
    svg_image(tool::handle<page> p, tool::ustring id) : page_(std::move(p)), fragment_(std::move(id)) {}

    element& root() const;
    svg_root_data frame() const;  // what of the drawing shows
    tool::handle<gool::bitmap> render(gool::size, const tool::handle<const style>& context);

    tool::handle<page> page_;
    const tool::ustring fragment_;
    tool::ring_buffer<rendition> renditions_{8};
};

}  // namespace html
