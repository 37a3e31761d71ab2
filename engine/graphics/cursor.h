// Mouse cursors: the stock shapes, and those made from an image.
#pragma once

#include "graphics/image.h"

namespace gool {

class cursor final : public tool::resource_x<cursor> {
public:
    // "none" of the style sheets: the pointer is hidden. Those made from an image have the kind after it.
    static constexpr int hidden_kind = 19, custom_kind = 20;

    // The stock cursor of a kind code: one object for each.
    static tool::handle<cursor> stock(int kind);
    // None when the image has no pixels.
    static tool::handle<cursor> create_custom(tool::handle<gool::image>, point hot_spot);
    // Stands in a style for "take the parent's".
    static const tool::handle<cursor>& inherited();

    int kind = 0;
    tool::string name;
    tool::handle<gool::image> image;
    point hot_spot;
};

}  // namespace gool
