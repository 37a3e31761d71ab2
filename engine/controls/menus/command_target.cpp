/*
 * Keeps the element that had the focus before the owner got it, and directs menu commands there.
 * note_focus fills before_, find turns it into a target that is still in the given view, and
 * redirect writes that target into the event when it knows the command.
 */
#include "controls/menus/command_target.h"

#include "dom/writers.h"
#include "view/document_events.h"
#include "view/events/event_way.h"
#include "view/view.h"

namespace html::behavior {

void command_target::note_focus(const element& owner, const event_focus& f) {
    const bool is_new = !f.is_sinking() && f.target == &owner && f.code() == focus_code::got;
    // A focus that comes from inside the owner leaves before_ as it was, so moving about in the
    // menus doesn't lose the place to return to.
    if (is_new && f.other && !is_inside_in_view(*f.other, owner)) before_ = f.other;
}

tool::handle<element> command_target::find(view& v, const element& owner) const {
    const tool::handle<element> focus = v.focus_element();
    const tool::handle<element> target = focus && !is_inside_in_view(*focus, owner) ? focus : before_.lock();
    // The element may have gone, or may be in another view by now; both give null.
    return target && target->view() == &v ? target : nullptr;
}

void command_target::redirect(view& v, const element& owner, event_behavior& chosen) const {
    const tool::ustring& command = chosen.target->get_attribute(attr::command);
    const tool::handle<element> target = command.is_empty() ? nullptr : find(v, owner);
    // What stands in the program's fields isn't meant by a click in somebody's text.
    const bool is_apart = target && is_quoted(*chosen.target) && !reaches(*chosen.target, attr::command, target.get());
    if (target && !is_apart && query_command(v, *chosen.target, *target, command, {}).is_known) chosen.from = target;
}

}  // namespace html::behavior
