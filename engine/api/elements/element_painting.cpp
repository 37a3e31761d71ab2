// Hosts have elements brought up to date, and painted anew.
#include "api/elements/node_call.h"

using namespace api;
using html::element;
using html::view;

// Passes a host's wishes for repainting on to the element's view, from marking an element or a
// part of it to bringing styles and updates up to date at once.
fenlow_result FenlowRequestPaintImp(fenlow_element* e) {
    return call_element([](view& v, element& e) -> fenlow_result { return v.refresh_element(e), FENLOW_OK; }, e);
}

fenlow_result FenlowRefreshElementAreaImp(fenlow_element* e, fenlow_rect area) {
    auto refresh = [](view& v, element& e, gool::rect area) -> fenlow_result {
        return v.refresh_element(e, area), FENLOW_OK;
    };
    return call_element(refresh, e, gool::rect{area.left, area.top, area.right, area.bottom});
}

fenlow_result FenlowUpdateElementImp(fenlow_element* e, fenlow_bool paint_now) {
    auto update = [](view& v, element& e, bool paint_now) -> fenlow_result {
        // The order counts: restyling may leave updates behind, the flush takes them in, and only
        // then is the element marked for painting.
        e.restyle_now(v);
        v.flush_updates();
        v.refresh_element(e);
        // Without `paint_now` the painting is left for the window to do in its own time.
        if (paint_now) v.window().update_now();
        return FENLOW_OK;
    };
    const fenlow_result result = call_element(update, e, bool(paint_now));
    return result == FENLOW_NO_VIEW ? FENLOW_NO_WINDOW : result;
}
