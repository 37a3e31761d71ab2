// html::subscription: which events a listener hears.
#pragma once

#include "view/events/event_records.h"

namespace html {

// Written as scripts do: "click", "~mousedown.menu" (on the way down to the target, in a namespace), "exec:edit:*" and
// "query:edit:*" (commands), or any other name for events of the page's own.
struct subscription {
    explicit subscription(tool::wchars text, tool::wchars selector = {});

    bool matches(const event&) const;
    // Also asks the selector: `which` becomes the nearest element that it means, from the target up to the root, that
    // one included. Without a root, the page is.
    bool matches(const event&, const element* root, tool::handle<element>& which) const;
    // Whether this listener is meant by a pattern, which may name the event, the namespace or both.
    bool is_meant_by(const subscription& pattern) const;

    int group = -1, code = -1, reason = -1;  // −1 where the text says nothing
    tool::ustring name, name_space, selector, command;
    bool is_sinking = false;

private:
    bool is_click() const;
};

}  // namespace html
