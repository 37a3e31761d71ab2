// What a view tells its host, and asks it. The C interface implements it.
#pragma once

#include "view/view.h"

namespace html {

// On the thread of its view.
class host_callback : public tool::resource {
public:
    // For this view or one that was opened from it.
    // Whether the engine has nothing left to do: the host has answered the request, or keeps it to answer it later.
    virtual bool load_data(view&, request&) = 0;
    virtual void data_loaded(view&, request&) = 0;
    virtual void text_input_changed(view&, bool accepts_text) = 0;
    virtual void invalidated(view&, gool::rect) = 0;
    virtual void cursor_changed(view&, const gool::cursor&) = 0;
    virtual tool::handle<ctl> make_behavior(view&, element&, const tool::string& name) = 0;  // null: it has none
};

// On the view's thread. It holds until there is another one, or the view closes.
void set_host(view&, tool::handle<host_callback>);
tool::handle<host_callback> host_of(const view&);  // null for most

// "gauge:widgets" from a native library of the host. The C interface implements it.
tool::handle<ctl> make_library_behavior(element&, tool::chars name);

}  // namespace html
