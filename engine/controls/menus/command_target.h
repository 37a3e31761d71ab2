// Whom the commands of a menu are for: "Copy" copies in the field that people have come from.
#pragma once

#include "dom/element.h"
#include "view/events/event_records.h"

namespace html::behavior {

// Kept by the control whose menus open, which gets the focus for them.
class command_target {
public:
    void note_focus(const element& owner, const event_focus&);
    // Who has the focus outside of the owner, or had it before; null for none.
    tool::handle<element> find(view&, const element& owner) const;
    tool::handle<element> take() { return std::exchange(before_, {}).lock(); }
    // Where the target knows the command of what was chosen, it gets it.
    void redirect(view&, const element& owner, event_behavior& chosen) const;

private:
    tool::weak_handle<element> before_;
};

}  // namespace html::behavior
