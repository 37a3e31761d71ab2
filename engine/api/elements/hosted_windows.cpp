// Hosts find the window that shows an element, and show windows of their own in elements.
#include "api/elements/node_call.h"
#include "platform/desktop/hosted_window.h"
#include "platform/desktop/popup_host.h"

using namespace api;

// Shows the window in the element; a null window is passed on in the same way.
fenlow_result FenlowAttachHwndToElementImp(fenlow_element* e, fenlow_window window) {
    auto attach = [](html::view& v, html::element& e, fenlow_window window) -> fenlow_result {
        return xwing::hosted_window::attach(v, e, wing::native_id(window)) ? FENLOW_OK : FENLOW_FAILED;
    };
    const fenlow_result result = call_element(attach, e, window);
    // With no view and no window there is nothing to show or take away, so that counts as done. A
    // real window without a view still gives FENLOW_NO_VIEW.
    return result == FENLOW_NO_VIEW && !window ? FENLOW_OK : result;
}

fenlow_result FenlowGetElementHwndImp(fenlow_element* e, fenlow_window* out, fenlow_bool of_page) {
    if (!out) return FENLOW_BAD_PARAMETER;
    auto find = [](html::view& v, html::element& e, fenlow_window* out, fenlow_bool of_page) -> fenlow_result {
        *out = v.get_native_handle();
        // Climbs to the nearest popup that has a window of its own. For the page the walk starts
        // at null and the view's handle stays.
        for (html::element* at = of_page ? nullptr : &e; at; at = at->layout_parent()) {
            const html::popup* p = v.popups().find(*at);
            auto* host = p ? tool::as<xwing::popup_host>(p->window.get()) : nullptr;
            // A popup without its own window is passed over, and the search goes on above it.
            if (!host || !host->window()) continue;
            *out = reinterpret_cast<fenlow_window>(host->window()->native());
            break;
        }
        return FENLOW_OK;
    };
    // The result is written through the caller's pointer, which may be gone by the time a late
    // call would run.
    return call_element(lateness::forbidden, find, e, out, of_page);
}
