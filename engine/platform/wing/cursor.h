// The pictures of the mouse pointer, and pictures as the desktop takes them.
#pragma once

#include "foundation/array.h"
#include "foundation/resource.h"
#include "graphics/geometry.h"

#include <cstdint>

namespace wing {

// Rows from the top; each pixel is red, green, blue and alpha, and colours aren't multiplied by alpha.
struct picture {
    gool::size size;
    tool::array<uint8_t> pixels;
};

enum class cursor_shape { arrow, text, cross, hand, size_we, size_ns, size_nwse, size_nesw, size_all, no, link, wait, help };

// Made by the platform, which knows what it holds. Windows that show it keep it alive.
class cursor : public tool::resource_x<cursor> {};

// Null, with an error, when there is no such picture or shape.
tool::handle<cursor> create_cursor(const picture&, gool::point hot_spot);
tool::handle<cursor> create_standard_cursor(cursor_shape);

}  // namespace wing
