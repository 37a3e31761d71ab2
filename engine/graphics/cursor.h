// Mouse cursors: the stock shapes, and those made from an image.
#pragma once

#include "graphics/image.h"

namespace gool {

class cursor final : public tool::resource_x<cursor> {
public:
    // The stock cursor of a kind code: one object for each.
    static tool::handle<cursor> stock(int kind);
    static tool::handle<cursor> create_custom(tool::handle<gool::image>, point hot_spot);
    // Stands in a style for "take the parent's".
    static const tool::handle<cursor>& inherited();

    int kind = 0;
    tool::string name;
    tool::handle<gool::image> image;
    point hot_spot;
};

}  // namespace gool
