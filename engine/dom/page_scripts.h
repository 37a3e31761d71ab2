// Which pages run the scripts that stand in them.
#pragma once

#include "dom/document.h"
#include "dom/element_extras.h"

namespace html {

// A mail needs none. It is a whole page otherwise, which others may change and listen to: what shows no page at all,
// as a picture or a text that is edited, has no `scripts_enabled`.
inline bool runs_scripts(const document& page) {
    return page.scripts_enabled && !(page.extras_if_any() && page.extras_if_any()->leaves_scripts_out);
}

}  // namespace html
