// What styles depend on in the view that shows their page.
#pragma once

#include "foundation/resource.h"
#include "graphics/geometry.h"

namespace gool {
class font;
}

namespace html {

class style;
class view;

// Defined in view/styles_and_media.cpp.
tool::handle<const style> root_style(view&);  // the parent of styles without one
const gool::resolution_provider& resolution_of(const view&);
const gool::resolution_provider* resolution_of_thread();  // of the view on whose behalf it works; null for none
gool::size size_of(const view&);
gool::font& font_of(view&, const style&);
bool is_on_paper(const view&);
void mark_viewport_dependent(view&);  // a length in vw or vh has been resolved

}  // namespace html
