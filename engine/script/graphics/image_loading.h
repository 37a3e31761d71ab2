// Pictures out of files, addresses and whatever else scripts have: functions of Graphics.Image, and a global one.
#pragma once

#include "graphics/image.h"
#include "script/binding/call.h"

namespace qjs {

tool::handle<gool::image> image_from_bytes(JSValueConst);  // null for what is no picture

// A promise, unless it waits.
hvalue load_image(call&, JSValueConst address_or_request, bool waits);

// createImageBitmap(source, x, y, width, height): of the bytes of a file, an element, an Image, or {width, height,
// data}.
tool::handle<gool::image> create_image_bitmap(call&, JSValueConst source);

}  // namespace qjs
