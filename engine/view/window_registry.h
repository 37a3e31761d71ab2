// The views of the process that have a native handle. From any thread.
#pragma once

#include "foundation/array.h"
#include "view/view.h"

namespace html::window_registry {

void register_window(view&, void* handle);  // in the place of another one of this handle
void unregister_window(void* handle);
tool::handle<view> find_window(void* handle);  // null when there is none
tool::array<tool::handle<view>> view_list();

}  // namespace html::window_registry
