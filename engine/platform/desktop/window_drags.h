// What the user drags over a window with a page, and out of it.
#pragma once

namespace html {
class view;
struct drag_request;
}  // namespace html
namespace wing {
class window;
struct window_event;
}  // namespace wing

namespace xwing {

bool on_drop_event(html::view&, wing::window_event&);

// Returns when the user has let go; meanwhile the loop of the program goes on. False when nothing came of it.
bool do_drag(html::view&, wing::window&, html::drag_request&);

}  // namespace xwing
