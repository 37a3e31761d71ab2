// What a view consists of. Each part has its own state, and a file that works with it.
#pragma once

#include "foundation/dispatch.h"
#include "style/computed_style.h"
#include "view/pending_updates.h"
#include "view/view.h"

namespace html {

struct view::parts {
    tool::handle<html::application> application;
    tool::handle<tool::async::dispatch> thread_dispatch, dispatch;
    tool::handle<document> root;
    bool closing = false;

    gool::size client_size, pixels_per_inch;

    pending_updates updates;

    tool::handle<const style> root_style;
    tool::dictionary<tool::ustring, tool::value> media_vars;
    bool viewport_dependent = false;
};

}  // namespace html
