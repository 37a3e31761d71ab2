/*
 * Runs a method or property of a control for a script, and lets a setter report an error through
 * the very value it was given. Without a control, its owner and a view, the call returns true and
 * leaves the result untouched.
 */
#include "view/events/script_members.h"

#include "view/view.h"

namespace html::script_members_detail {

fenlow_bool call_control(fom_asset_t* asset, control_call* call, uint32_t count, const fenlow_value* arguments,
                         fenlow_value* out) {
    const tool::handle<ctl> control = ctl::from(asset);
    const tool::handle<element> e = control && !control->has_left ? control->owner.lock() : nullptr;
    const tool::handle<view> v = e ? e->view() : nullptr;
    if (!v) return true;
    current_view_scope scope(*v);
    const ctl::call_scope called(*control);  // it may ask for a style that names another behavior
    return tool::answer_member(
        out, [&] { return call(*control, *v, *e, {reinterpret_cast<const tool::value*>(arguments), count}); });
}

fenlow_bool set_at_control(fom_asset_t* asset, control_call* call, fenlow_value* given) {
    tool::value error;
    call_control(asset, call, 1, given, reinterpret_cast<fenlow_value*>(&error));
    // Setters answer undefined when they succeed; anything else replaces the given value and fails
    // the call.
    if (error.is_undefined()) return true;
    *reinterpret_cast<tool::value*>(given) = error;
    return false;
}

}  // namespace html::script_members_detail
