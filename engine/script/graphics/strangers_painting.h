// What the scripts of a stranger's page have painted since its last change: see view::refresh_element.
#pragma once

#include "dom/script_links.h"
#include "graphics/skia/measured_drawing.h"

#include <map>

namespace qjs {

// Held by the page's document.
class strangers_painting final : public tool::resource_x<strangers_painting> {
public:
    struct layer {
        tool::handle<xskia::measured_drawing> drawing;  // none where the script has failed
        bool is_all = false;                            // the element has nothing else there
        gool::size size;                                // of the element
    };

    // Null in a page of the program.
    static tool::handle<strangers_painting> around(html::element&);

    // Null when the script has to paint it, which is then known as done, whatever comes of it.
    const layer* find(const html::element&, html::painted_layer);
    void keep(const html::element&, html::painted_layer, tool::handle<xskia::measured_drawing>, bool is_all);

private:
    std::map<std::pair<int, html::painted_layer>, layer> layers_;  // by the number of the element
};

}  // namespace qjs
