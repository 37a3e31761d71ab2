// What styles depend on in the view that shows their page.
#pragma once

#include "foundation/resource.h"

namespace gool {
class resolution_provider;
}

namespace html {

class style;
class view;

// Defined in view/styles_and_media.cpp.
tool::handle<const style> root_style(view&);  // the parent of styles without one
const gool::resolution_provider& resolution_of(const view&);

}  // namespace html
