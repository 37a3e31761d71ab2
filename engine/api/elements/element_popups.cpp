// Hosts open elements as popups.
#include "api/elements/node_call.h"
#include "dom/document.h"
#include "view/popups/popups.h"

using namespace api;
using html::element;
using html::view;

namespace {

// Shared by both ways of opening. A null owner makes the view's root the owner.
constexpr auto show = [](view& v, element& e, element* owner, const html::popup_params& params) -> fenlow_result {
    // Holds the owner until show() has returned.
    const tool::handle<element> keep(owner);
    return v.popups().show(e, owner ? owner : v.root(), params) ? FENLOW_OK : FENLOW_FAILED;
};

}  // namespace

fenlow_result FenlowShowPopupImp(fenlow_element* e, fenlow_element* anchor, uint32_t placement) {
    // Checked here because own() is applied to the anchor below; `e` is left to call_element.
    if (!anchor) return FENLOW_NULL_HANDLE;
    html::popup_params params;
    params.placement = int(placement);
    return call_element(show, e, &own(anchor), params);
}

// The placement names the point of the popup that comes to lie there.
fenlow_result FenlowShowPopupAtImp(fenlow_element* e, fenlow_point at, uint32_t placement) {
    constexpr int top_left = 7;
    html::popup_params params;
    // Only the low four bits name the point, and zero means top left: 0x13 gives 3, 0x20 gives 7.
    params.placement = html::popup_placement::at_point(placement & 0xF ? int(placement & 0xF) : top_left);
    params.at = {at.x, at.y};
    // The cast gives the null its type, which `show` expects as an element pointer.
    return call_element(show, e, static_cast<element*>(nullptr), params);
}

fenlow_result FenlowHidePopupImp(fenlow_element* e) {
    auto hide = [](view& v, element& e) -> fenlow_result {
        element* at = &e;
        while (at && !v.popups().find(*at)) at = at->layout_parent();
        if (!at) return FENLOW_NOT_FOUND;
        v.popups().close(*at);
        return FENLOW_OK;
    };
    return call_element(hide, e);
}
