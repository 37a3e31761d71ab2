// What happens in pages, as assistive programs want to hear of it.
#pragma once

#include "dom/element.h"

namespace html {
class event;
}

namespace html::accessibility {

// Where something has changed. The page may be in the middle of it: whoever wants to know more asks once it is at rest.
enum class notice {
    window,  // it has the keys, or has lost them
    focus,
    state,
    choice,  // of a list
    value,
    text_selection,
    name,
    description,
    content,
    shown  // it has come into sight, or has left it, also as a popup
};

// Events of what opens and closes in its place, as nodes of trees do.
struct node_event {
    enum : int { collapse = 144, expand = 145 };
};

class listener {
public:
    virtual void on_notice(view&, element&, notice) = 0;

    // None until somebody assists: then all that pages pay is this test.
    static inline listener* current = nullptr;

protected:
    ~listener() = default;
};

// Of an event that is about to be delivered.
void tell_of_event(view&, const event&);
void tell_of_attribute(view&, element&, int attribute);
// By whomever, as when a radio button unchecks another one.
void tell_of_states(view&, element&, uint64_t changed);

inline void tell(view* v, element& e, notice what) {
    if (listener::current && v) listener::current->on_notice(*v, e, what);
}

}  // namespace html::accessibility
