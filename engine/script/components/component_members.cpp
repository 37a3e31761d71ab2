// Members of elements that take virtual nodes, and those with which components update themselves.
#include "script/components/component_updates.h"
#include "script/components/element_patch.h"
#include "script/components/signals.h"
#include "script/dom/content_element.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

namespace {

using html::element;

element* patch_with(const xcontext& c, element& e, JSValueConst content, bool children_only) {
    leave_to_scripts(e, false);
    return patch(c, e, content, children_only);
}
same_object component_update(call& c, element& e, JSValueConst value) {
    // The object it was called on goes along with the element, since one element may stand for
    // several instances when a class renders another class.
    update_component(c.context, e, c.self, value);
    return {};
}
tool::handle<signal> own_signal(const xcontext& c, element& e, hvalue initial) {
    return signal_of_element(c, e, std::move(initial));
}

// The numbers count what a script passes, without the context and the element: patch() takes the
// content and whether only the children are meant, hence 2.
constinit const auto rows = members(method<patch_with>("patch", 2), method<component_update>("componentUpdate", 1),
                                    method<own_signal>("signal", 1));

}  // namespace

constinit const member_rows component_members = rows;

}  // namespace qjs
