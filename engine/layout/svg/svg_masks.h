// The CLIPPATH and MASK elements of drawings, wherever something refers to them.
#pragma once

#include "dom/element.h"
#include "graphics/path.h"
#include "style/effects/image_ref.h"

namespace html::svg {

// The element that a "url(#id)" means; null when there is none, or it is of another kind.
element* find_definition(const element& from, const tool::value& url, const char* tag);
element* find_mask(const element& from, const gool::image_ref&);

// What a clip path leaves of something with that box.
tool::handle<gool::path> make_clip(view&, element& clip_path, const gool::rectf& box, const element& shown);
// Draws what is in the mask.
void paint_mask(view&, element& mask, gool::graphics&, const gool::rectf& box, const element& shown);
// Whether the mask that is painted has had too many within it. What else has one there isn't shown.
bool is_lost_in_masks();

}  // namespace html::svg
