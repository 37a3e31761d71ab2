// The Window objects of scripts: one for each view, which may close long before it.
#pragma once

#include "script/binding/class_table.h"
#include "script/script_view.h"

namespace qjs {

extern const script_class window_class;
void declare_window_class(JSContext*);

// What a Window object holds.
struct window_link {
    tool::weak_handle<html::view> view;
};

// The same object each time; null for none.
JSValue wrap_window(JSContext*, xview*);

// The window that shows it; null for a page that sees nothing of the one around it.
xview* window_around(const xcontext& page, html::view*);

// A page from the network reaches the windows of its own origin only, and no page those of other threads.
bool may_reach(const xcontext& page, html::view&);
std::vector<tool::handle<xview>> windows_in_reach(const xcontext& page);

template <>
struct native<xview> {
    static constexpr const char *expected = "Window was deleted", *deleted = "Window was deleted";
    static bool held_as(const native_type* type) { return type == &native_type_of<window_link>; }
    static xview* find(native_link);  // null for one that has closed
    static JSValue wrap(JSContext* c, xview& v) { return wrap_window(c, &v); }
};

}  // namespace qjs
