// Members of elements that lead to what is around them: the window, and who owns a popup.
#include "platform/desktop/window_host.h"
#include "script/document_context.h"
#include "script/dom/content_element.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/window/script_window.h"
#include "view/popups/popups.h"

namespace qjs {

namespace {

using html::element;

xview* window_of(const xcontext& c, element& e) { return window_around(c, e.view()); }

element* owner(element& e) {
    element* own = e.view() ? e.view()->popups().owner_of(e) : nullptr;
    if (!own) own = e.owner();
    return own && !own->is_synthetic() ? own : e.parent();  // a box that only layout knows is nobody's owner
}

void set_owner(element& e, element& owner) {
    if (!owner.can_own(e)) throw om::type_error("is already owned");
    check_crossing(e, owner);
    if (!owner.is_connected()) throw om::type_error("failure to set owner");
    e.set_owner(&owner);
}

// The mouse stays where it is, unseen, and all its moves go to the element.
bool lock_pointer(call& c, element& e, JSValueConst options) {
    const bool is_raw =
        JS_IsBool(options) ? bool(JS_VALUE_GET_BOOL(options)) : option(c, options, "unadjustedMovement", false);
    xwing::window_host* host = e.view() ? xwing::window_host::of(*e.view()) : nullptr;
    if (host) host->lock_pointer(e, is_raw);
    return true;
}

constexpr uint8_t shown = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

constinit const auto rows =
    members(getter<window_of>("window", shown), accessor<owner, set_owner>("ownerElement", shown),
            method<lock_pointer>("requestPointerLock", 1));

}  // namespace

constinit const member_rows context_members = rows;

}  // namespace qjs
