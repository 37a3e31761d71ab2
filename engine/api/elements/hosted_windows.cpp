// Hosts show windows of their own in elements.
#include "api/elements/node_call.h"
#include "platform/desktop/hosted_window.h"

using namespace api;

fenlow_result FenlowAttachHwndToElementImp(fenlow_element* e, fenlow_window window) {
    auto attach = [](html::view& v, html::element& e, fenlow_window window) -> fenlow_result {
        return xwing::hosted_window::attach(v, e, wing::native_id(window)) ? FENLOW_OK : FENLOW_FAILED;
    };
    const fenlow_result result = call_element(attach, e, window);
    return result == FENLOW_NO_VIEW && !window ? FENLOW_OK : result;
}
