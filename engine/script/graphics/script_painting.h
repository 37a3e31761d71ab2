// Functions of scripts that paint: layers of elements, and pictures.
#pragma once

#include "graphics/drawing_interface.h"
#include "script/script_calls.h"

#include <optional>

namespace qjs {

// Has the function draw on the surface, where (0, 0) is the surface's own, in the look of the element. A unit is one
// pixel of the page unless it is given in pixels of the surface. Answers what the function does, and throws what it
// throws; the surface is as before then, and whatever else the script does with it comes to nothing.
hvalue let_script_paint(const xcontext&, html::element&, gool::graphics&, JSValueConst function, JSValueConst self,
                        std::optional<gool::pointf> unit = {});

// While its script paints an element. Who is being painted isn't painted once more within that.
class painted_by_script {
public:
    explicit painted_by_script(const html::element& e) : element_(&e), outer_(innermost) { innermost = this; }
    ~painted_by_script() { innermost = outer_; }
    painted_by_script(const painted_by_script&) = delete;

    static bool includes(const html::element&);

private:
    static thread_local const painted_by_script* innermost;
    const html::element* element_;
    const painted_by_script* outer_;
};

}  // namespace qjs
