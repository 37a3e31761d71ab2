#include "view/accessibility/navigation.h"

#include "view/accessibility/names.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/events/event_way.h"
#include "view/input/mouse.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::accessibility {

namespace {

bool is_whole(int kind) {
    using k = control_kind;
    for (const int leaf : {k::edit, k::number, k::button, k::check_box, k::radio_button, k::text_area, k::password,
                           k::drawing, k::toggle, k::slider, k::progress}) {
        if (kind == leaf) return true;
    }
    return false;
}

bool has_children(view& v, element& e) {
    e.used_style(v);  // brings the behaviors
    return !is_whole(e.role()) && !is_static_text(v, e);
}

// Has a place of its own. Of others, such as emphasized words, the content counts.
bool is_listed(view& v, element& e) { return e.has_box() || has_own_use(v, e); }

void list_children(view& v, element& e, tool::array<tool::handle<node>>& out) {
    for (const tool::handle<node>& child : e.children()) {
        element* inner = child->as_element();
        if (!inner) {
            if (child->is_text() && !child->is_space()) out.push(child);
            continue;
        }
        // Popups are with those who have opened them.
        if (!inner->is_exposed(v) || inner->stored_state().has(element_state::popup)) continue;
        if (is_listed(v, *inner))
            out.push(child);
        else
            list_children(v, *inner, out);
    }
}

}  // namespace

tool::array<tool::handle<node>> children_of(view& v, element& e) {
    tool::array<tool::handle<node>> all;
    if (has_children(v, e) && !any_behavior(e.behaviors(), [&](ctl& c) { return c.a11y_children(v, e, all); })) {
        list_children(v, e, all);
    }
    for (const tool::handle<popup>& p : v.popups().shown()) {
        if (p->owner.get() == &e) all.push(tool::handle<node>(p->root.get()));
    }
    return all;
}

element* parent_of(view& v, const node& n) {
    const element* e = n.as_element();
    if (element* owner = e ? v.popups().owner_of(*e) : nullptr) return owner;
    element* above = e ? e->accessible_parent() : n.parent();
    while (above && above->parent() && (!is_listed(v, *above) || !has_children(v, *above)))
        above = above->accessible_parent();
    return above;
}

element* focused_in(view& v, element& focus) {
    tool::handle<element> item;
    if (any_behavior(focus.behaviors(), [&](ctl& c) { return c.a11y_focus_item(v, focus, item); }) && item)
        return item.get();
    element* current = focus.select_first(u":current");  // of a list or a menu
    return current && current->is_visible_up_to(v) ? current : &focus;
}

element* hit_test(view& v, element& within, gool::point at) {
    element* found = v.hit_test(at);
    if (!found || found == &within || !is_inside_in_view(*found, within)) return found ? &within : nullptr;
    element* nearest = found;
    for (element* e = found; e && e != &within; e = e->parent_in_view()) {
        if (e->is_aria_hidden()) continue;
        // A drop-down answers for what lies in it.
        if (any_behavior(e->behaviors(), [&](ctl& c) { return c.a11y_default_action(v, *e); })) return e;
        if (!has_children(v, *e)) nearest = e;
        if (e->stored_state().has(element_state::popup)) break;
    }
    return nearest;
}

bool press(view& v, element& e) {
    const tool::handle<view> keep(&v);
    const tool::handle<element> keep_element(&e);
    event_behavior wish(&e, &e, behavior_code::access_key);
    if (v.send_event(wish)) return true;
    method_call click;
    return !e.is_disabled() && e.call_behavior_method(v, click);
}

}  // namespace html::accessibility
