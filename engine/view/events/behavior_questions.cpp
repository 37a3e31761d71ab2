/*
 * Puts questions to the behaviors of an element for callers that only need the answer. They are
 * asked in chain order, and the first that answers ends the search; its answer comes back through
 * the out parameter or as the result. Most questions go through any_behavior, those of styling
 * through plain loops.
 */
#include "dom/behavior_questions.h"

#include "dom/element.h"
#include "graphics/image.h"
#include "view/events/behavior.h"

namespace html {

bool is_behavior_known(tool::chars name) { return bool(find_ctl_factory(name)); }

bool has_atomic_behavior(const element& e) {
    return any_behavior(e.behaviors(), [](ctl& c) { return c.is_atomic(); });
}

bool ask_for_value(view& v, element& e, tool::value& out) {
    return any_behavior(e.behaviors(), [&](ctl& c) { return c.get_value(v, e, out); });
}
bool ask_for_value_text(view& v, element& e, tool::ustring& out) {
    return any_behavior(e.behaviors(), [&](ctl& c) { return c.get_value_text(v, e, out); });
}

// These two are asked while styles are made. No behavior is removed then, so a plain loop is enough, and faster.
bool ask_for_variable(view& v, element& e, int name, tool::value& out) {
    for (ctl* c = e.behaviors(); c; c = c->next.get()) {
        if (c->get_variable(v, e, name, out)) return true;
    }
    return false;
}
tool::handle<gool::image> ask_for_image(view& v, element& e) {
    for (ctl* c = e.behaviors(); c; c = c->next.get()) {
        // An empty handle means that this behavior has no image, and the next one is asked.
        if (tool::handle<gool::image> own = c->get_image(v, e)) return own;
    }
    return nullptr;
}

bool call_behavior(view& v, element& e, const tool::ustring& name, tool::slice<tool::value> arguments,
                   tool::value& result) {
    constexpr int by_name = 255;
    method_call call{by_name, name, tool::array<tool::value>(arguments)};
    // An element without behaviors is turned away first, so the names for developers in
    // call_behavior_method() work only where there is at least one. On failure the result is left
    // untouched.
    if (!e.behaviors() || !e.call_behavior_method(v, call)) return false;
    result = call.result;
    return true;
}

}  // namespace html
