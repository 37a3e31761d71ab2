// An image cut into a grid of named cells, in one or more resolutions, and one cell of it as an image.
#pragma once

#include "foundation/dictionary.h"
#include "graphics/image_filter.h"
#include "style/effects/image_ref.h"

namespace html {

class image_map final : public tool::resource_x<image_map, gool::image> {
public:
    struct source {
        int resolution = INT32_MAX;  // pixels per inch; a source given without one serves every view
        gool::image_ref image;
    };

    std::string_view class_name() const override { return "html.image_map"; }
    gool::size get_size() const override;
    bool is_valid() const override;
    tool::handle<gool::bitmap> get_bitmap(gool::graphics*, gool::size) override;
    void draw(gool::graphics&, const gool::rectf& to, const gool::rect& from, int opacity) override;

    // The first source that is fine enough for the current view, else the finest.
    gool::image* current_source() const;

    tool::array<source> sources;                        // by resolution
    tool::dictionary<tool::ustring, gool::rect> cells;  // in cells, ends exclusive
    int columns = 1, rows = 1;
};

class image_map_fragment final : public tool::resource_x<image_map_fragment, gool::image> {
public:
    enum class variant { plain = 0, mirrored = 3, transposed = 4 };

    image_map_fragment(tool::handle<image_map>, tool::ustring name, tool::handle<gool::image_filter> = nullptr,
                       variant = variant::plain);
    image_map_fragment(tool::handle<image_map>, int column, int row);  // 1-based

    std::string_view class_name() const override { return "html.image_map_fragment"; }
    gool::size get_size() const override { return cell_rect().size(); }
    bool is_valid() const override;
    tool::handle<gool::bitmap> get_bitmap(gool::graphics*, gool::size) override;
    void draw(gool::graphics&, const gool::rectf& to, const gool::rect& from, int opacity) override;
    tool::handle<gool::image> filtered(tool::handle<gool::image_filter>) override;
    tool::handle<gool::image> mirrored() override;
    tool::handle<gool::image> transposed() override;

    gool::rect cell_rect() const;  // in pixels of the source; empty for an unknown cell

private:
    tool::handle<gool::image> changed_source() const;
    tool::handle<gool::image> with(tool::handle<gool::image_filter>, variant) const;

    tool::handle<image_map> map_;
    tool::ustring name_;
    int column_ = 0, row_ = 0;
    tool::handle<gool::image_filter> filter_;
    variant variant_ = variant::plain;

    tool::handle<gool::bitmap> cut_, cut_from_;  // the cell's own pixels, and whose they were
    int cut_generation_ = 0;
};

}  // namespace html
