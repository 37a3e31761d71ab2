// What Window and Window.prototype have: each group of members is a table in the file of its name.
#pragma once

#include "platform/desktop/window_host.h"
#include "script/window/script_window.h"

namespace qjs {

extern const member_rows window_geometry_members, window_appearance_members, window_dialog_members,
    window_input_members, window_media_members;
extern const member_rows window_geometry_statics, window_input_statics, window_media_statics;

// new Window({url, html, caption, …}): window_creation.cpp
JSValue construct_window(JSContext*, JSValueConst new_target, int count, JSValueConst* arguments, int class_id);

// Null for a view that has no window of its own.
inline wing::window* native_window(const html::view& v) {
    const xwing::window_host* host = xwing::window_host::of(v);
    return host ? host->window() : nullptr;
}

}  // namespace qjs
