// How a window looks on this desktop, and what style sheets can ask about that.
#pragma once

#include "foundation/value.h"
#include "graphics/skia/window_context.h"
#include "view/view.h"

#include <optional>

namespace xwing {

using media_vars = tool::dictionary<tool::ustring, tool::value>;

void add_window_media_vars(const html::view&, xskia::backend_kind, media_vars&);

// What the page doesn't cover of a window that asks for a backdrop (iwindow::backdrop). Nothing is blurred here.
std::optional<gool::color> backdrop_tint(int backdrop);

// Of a length keyword, in pixels of a window with this resolution.
int window_metric(int length_keyword, int frame_type, int pixels_per_inch);

}  // namespace xwing
