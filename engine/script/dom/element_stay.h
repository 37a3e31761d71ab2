// An element's stay in its page. When it ends, what scripts have begun with the element ends: its class hears of it,
// its timers stop, and its handlers of the window's events aren't called any more. When the element comes back, its
// class is mounted again, and what its markup wants to hear of the window counts again.
#pragma once

#include "dom/element.h"
#include "script/document_context.h"
#include "script/events/listeners.h"

namespace qjs {

// Lies with the element's object, from the first thing that has an end. Whoever uses it holds it: where nobody else has
// the object, that ends at once.
struct element_stay {
    explicit element_stay(context& page) : page(&page) {}

    const tool::handle<context> page;  // whose scripts hear of it
    bool is_in_page = false;           // as far as they have heard
    bool has_moved = false;            // since then
    bool needs_update = false;         // its component is to render once it comes in
    bool has_rendered_class = false;   // its component has given it one
    listener_list window_listeners;    // while it is in no page
};

// From now on.
std::shared_ptr<element_stay> follow(const xcontext&, html::element&);

// A new class of the element, or one that its component has rendered, hears of its mount with the page's next work,
// once the element stands there.
void mount_soon(const xcontext&, html::element&, JSValueConst object);
// At once: a style sheet has named the class.
void mount_by_style(const xcontext&, html::element&);
// The element stays, and gets another class or none.
void end_class(const xcontext&, html::element&);
// A class that the element's component has rendered, and renders no more.
void unmount(const xcontext&, const hvalue& object);

// Of all elements of a page that closes.
void end_stays_in(html::document&);

// The list in which the element's handlers of the window's events stand now; null without a window.
std::shared_ptr<listener_list> window_listeners_of(const xcontext&, html::element&);

}  // namespace qjs
