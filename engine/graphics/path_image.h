// Pictures drawn from path data, in the colours of the element that shows them.
#pragma once

#include "graphics/image.h"
#include "graphics/path.h"

namespace gool {

class path_image : public tool::resource_x<path_image, image> {
public:
    explicit path_image(const tool::string& path_data) { url = path_data; }

    std::string_view class_name() const override { return "gool.path_image"; }
    gool::size get_size() const override;
    bool is_valid() const override { return follows_box() || !outline_->is_empty(); }
    bool has_alpha() const override { return true; }
    bool is_vector() const override { return true; }
    tool::handle<bitmap> get_bitmap(graphics*, gool::size) override { return nullptr; }
    void draw(graphics&, const rectf& to, const rect& from, int opacity = 255) override;
    void draw_tiled(graphics&, const rect& area, const rect& tile, point offset, gool::size tile_size) override;
    void drop_caches() override { outline_ = nullptr; }
    virtual tool::ustring source() const;  // as style sheets write it

    // Whether its coordinates measure the box that it is drawn into; otherwise it is stretched to fill it.
    bool follows_box() const;
    tool::handle<path> fitted_to(const rectf& box) const;

protected:
    // For a box of this size at 0, 0; the same path for every box when its coordinates don't measure one.
    const tool::handle<path>& outline(sizef) const;

private:
    mutable tool::handle<path> outline_;
    mutable sizef built_for_;
    mutable bool follows_box_ = false;
};

// One with a box of its own, as icons have it.
class boxed_path_image final : public tool::resource_x<boxed_path_image, path_image> {
public:
    boxed_path_image(const tool::string& path_data, const rect& view_box)
        : resource_x(path_data), view_box_(view_box) {}
    // "0 0 24 24;M2 2L22 22", or the name of a built-in icon. Null for anything else.
    static tool::handle<boxed_path_image> from_text(tool::wchars);
    static tool::handle<boxed_path_image> named_icon(tool::wchars);

    std::string_view class_name() const override { return "gool.stock_icon"; }
    gool::size get_size() const override { return {24, 24}; }
    void draw(graphics&, const rectf& to, const rect& from, int opacity = 255) override;
    tool::ustring source() const override;

private:
    const rect view_box_;
};

}  // namespace gool
