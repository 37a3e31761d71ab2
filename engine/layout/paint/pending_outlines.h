// Outlines are painted over the siblings of their elements: when the container has painted all of its content.
#pragma once

#include "dom/element.h"
#include "graphics/drawing_interface.h"

namespace html {

// Those of one container, while its content is painted. Belongs to the painting thread.
class pending_outlines {
public:
    pending_outlines() : outer_(innermost) { innermost = this; }
    ~pending_outlines() { innermost = outer_; }
    pending_outlines(const pending_outlines&) = delete;

    // For the innermost container; its transform is remembered too.
    static void add(element&, gool::graphics&, const gool::rect& border_box);
    void paint(view&, gool::graphics&);

private:
    struct outline {
        tool::handle<element> of;
        gool::rect border_box;
        gool::affine_t transform;
    };
    static thread_local pending_outlines* innermost;
    pending_outlines* const outer_;
    tool::array<outline> outlines_;
};

}  // namespace html
