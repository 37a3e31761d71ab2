// Who has asked to hear of events: the listeners of an element, a window, or any other object that sends some.
#pragma once

#include "script/script_calls.h"
#include "view/events/subscription.h"

#include <functional>
#include <vector>

namespace qjs {

struct call;

struct listener_options {
    bool capture = false, once = false, passive = false;
    bool only_once_each = false;  // a handler that listens already isn't added again
};
// As scripts pass them to addEventListener; a flag alone is "capture".
listener_options read_listener_options(call&, JSValueConst);

class listener final : public tool::resource_x<listener> {
public:
    listener(html::subscription events, JSValueConst handler, html::element* owner)
        : events(std::move(events)), handler(hvalue::hold(handler)), owner(owner) {}

    const html::subscription events;
    const hvalue handler;                          // a function, or an object with a "handleEvent"
    const tool::weak_handle<html::element> owner;  // on whose behalf a window's listener was made
    tool::ustring other_name;                      // "change", where it has asked for "input" by that
    bool once = false, is_for_target_only = false, is_declared = false;
    bool has_left = false;  // its list
};

// A function, or an object with a "handleEvent".
bool is_event_handler(const xcontext&, JSValueConst);
// Throws om::type_error for anything else.
void check_event_handler(const xcontext&, JSValueConst, tool::chars more = {});

// Its handlers are script values: whoever keeps a list tells the garbage collector of them.
class listener_list {
public:
    explicit listener_list(html::element* of = nullptr) : of_(of) {}

    // What markup in scripts names: it takes the place of the one that such markup has named before.
    void set_declared(tool::wchars name, JSValueConst handler, html::element* owner = nullptr);
    // One listener for each name between blanks.
    void add(tool::wchars names, tool::wchars selector, JSValueConst handler, listener_options = {},
             html::element* owner = nullptr);
    // With undefined as the handler, it is every one.
    void remove(tool::wchars names, JSValueConst handler, bool is_capturing);
    // Each answers whether there was one. Without an owner, that of a listener doesn't matter.
    bool remove_handler(JSValueConst handler, const html::element* owner = nullptr);
    bool remove_name(tool::wchars pattern, const html::element* owner = nullptr);
    bool remove_owned_by(const html::element&);
    bool remove_made_in(const xcontext& page);
    // Out of another list: all, or what markup names for the element. What scripts have added for it goes.
    void take_all(listener_list& from);
    void take_declared(listener_list& from, const html::element& owner);

    bool is_empty() const { return listeners_.empty(); }
    void mark(JSRuntime*, JS_MarkFunc*) const;

    // The newest first. Those that come meanwhile aren't asked, those that go neither. `ask` answers whether to go on.
    void ask_newest_first(const std::function<bool(listener&)>& ask);
    void remove(listener&);

private:
    bool remove_if(const std::function<bool(const listener&)>& test);
    void ask_for(const html::subscription&);

    tool::weak_handle<html::element> of_;  // whose listeners they are; null for those of other objects
    std::vector<tool::handle<listener>> listeners_;
};

}  // namespace qjs
