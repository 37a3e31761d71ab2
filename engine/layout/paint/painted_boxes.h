// Scripts that paint may change the page. What they take from its layout is still being painted, and goes afterwards.
#pragma once

#include "dom/element.h"
#include "dom/script_links.h"

namespace html {

// While a view is painted. One within another is a window that shows itself meanwhile.
class painted_boxes {
public:
    painted_boxes() { ++depth; }
    ~painted_boxes();
    painted_boxes(const painted_boxes&) = delete;

    // Whether the element's script has painted all that there is of the layer.
    static bool ask_script(element&, painted_layer, gool::graphics&, gool::point origin);
    // Whether a script has been called, so that the element keeps its box for now.
    static bool hold(element&);

private:
    static inline thread_local int depth = 0;
    static inline thread_local bool calls_script = false;
    static inline thread_local tool::array<tool::handle<element>> dropped;
};

}  // namespace html
