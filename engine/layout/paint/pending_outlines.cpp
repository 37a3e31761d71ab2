/*
 * Collects outlines while a container's content is painted and paints them afterwards, each under
 * the transform that was in force when it was added.
 */
#include "layout/paint/pending_outlines.h"

#include "dom/event_demand.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/painted_boxes.h"

namespace html {

thread_local pending_outlines* pending_outlines::innermost = nullptr;

void pending_outlines::add(element& e, gool::graphics& g, const gool::rect& border_box) {
    if (innermost) innermost->outlines_.push({&e, border_box, g.transform()});
}

void pending_outlines::paint(view& v, gool::graphics& g) {
    for (const outline& o : outlines_) {
        gool::state_guard state(g);
        g.set_transform(o.transform);
        paint_outline(v, *o.of, g, o.border_box);
        // The script gets the distance between where the border box was painted and where it lies
        // in the element's own coordinates.
        if (o.of->has_flag(paints_outline))
            painted_boxes::ask_script(*o.of, painted_layer::outline, g,
                                      o.border_box.origin() - border_box(*o.of).origin());
    }
    outlines_.clear();
}

}  // namespace html
