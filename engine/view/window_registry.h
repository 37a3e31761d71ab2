// The views of the process that have a native handle. From any thread.
#pragma once

#include "view/view.h"

#include <vector>

namespace html::window_registry {

void register_window(view&, void* handle);  // in the place of another one of this handle
void unregister_window(void* handle);
// Null when there is none. Other threads don't hold a view for long: its last holder destroys it.
tool::handle<view> find_window(void* handle);
// The view on its own thread; elsewhere only its queue, which may outlive it. Both are null when there is none.
struct window_place {
    tool::handle<view> here;
    tool::handle<posted_work> elsewhere;
};
window_place locate_window(void* handle);
std::vector<tool::handle<view>> views_of_this_thread();  // as they were opened
std::vector<void*> handles();                            // of all threads

}  // namespace html::window_registry
