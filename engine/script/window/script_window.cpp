/*
 * Turns windows into script objects and back, and decides which of them a page can reach.
 * wrap_window() stores a window_link in the object, and find() follows it when a script uses the
 * object. may_reach() is the test that window_around() and windows_in_reach() share.
 */
#include "script/window/script_window.h"

#include "script/document_context.h"
#include "view/window_registry.h"

namespace qjs {

xview* native<xview>::find(native_link link) {
    auto* v = tool::as<xview>(static_cast<window_link*>(link.stored)->view.get());
    // A window that is closing still counts while it has a document.
    return v && (v->root() || !v->is_closing()) ? v : nullptr;
}

JSValue wrap_window(JSContext* c, xview* v) {
    if (!v) return JS_NULL;
    // That which all others share may come from the page that has opened the window, and leads to its globals.
    if (!context::of(c).is_trusted()) return new_object(c, window_class, stored_form(window_link{v}));
    if (!v->window_object.is_defined())
        v->window_object = hvalue(new_object(c, window_class, stored_form(window_link{v})));
    // The copy gives the caller a reference of its own; the window keeps the other.
    return hvalue(v->window_object).release();
}

xview* window_around(const xcontext& page, html::view* v) {
    if (v) v = &v->window();
    return v && may_reach(page, *v) ? tool::as<xview>(v) : nullptr;
}

bool may_reach(const xcontext& c, html::view& v) {
    // An empty window has no page to compare with, so trust decides.
    return v.root() ? c.page().may_see(*v.root()) : c.page().is_trusted();
}

std::vector<tool::handle<xview>> windows_in_reach(const xcontext& c) {
    std::vector<tool::handle<xview>> found;
    for (const tool::handle<html::view>& v : html::window_registry::views_of_this_thread()) {
        auto* window = tool::as<xview>(v.get());
        if (window && !window->is_closing() && may_reach(c, *window)) found.emplace_back(window);
    }
    return found;
}

}  // namespace qjs
