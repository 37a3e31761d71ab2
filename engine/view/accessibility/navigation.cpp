#include "view/accessibility/navigation.h"

#include "dom/element_values.h"
#include "dom/tree_order.h"
#include "view/accessibility/names.h"
#include "view/accessibility/notices.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/in_page.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::accessibility {

namespace {

enum class parts { none, only_used, all };

// Of what says all that it holds by its name, only what can be used by itself is left; of a drop-down, a field.
parts parts_of(view& v, element& e) {
    using k = control_kind;
    e.used_style(v);  // brings the behaviors
    const int field = e.tag == tag::caption && e.parent() ? e.parent()->role() : 0;
    if (field == k::date || field == k::time) return parts::all;
    switch (e.role()) {
        case k::edit:
        case k::number:
        case k::button:
        case k::check_box:
        case k::radio_button:
        case k::text_area:
        case k::password:
        case k::drawing:
        case k::toggle:
        case k::slider:
        case k::progress:
        case k::popup_menu: return parts::none;
        case k::date:
        case k::time: return role_of(v, e) == role::date ? parts::only_used : parts::all;
        case k::drop_down: return parts::only_used;
        default: break;
    }
    if (rich_text_around(e)) return parts::only_used;
    if (is_static_text(v, e) || unit_of(e)) return parts::none;
    return is_named_by_content(v, e) ? parts::only_used : parts::all;
}

// The caption and the buttons of a drop-down or a date do what that does itself.
bool is_used_in(view& v, const element& e, const element& container) {
    using k = control_kind;
    switch (container.role()) {
        case k::drop_down: return e.role() == k::list || e.role() == k::multiple_list;
        case k::date:
        case k::time: return unit_of(e).has_value();
        default: return has_own_use(v, e) || is_option(e) || unit_of(e);
    }
}

// Has a place or a meaning of its own, also in a list that is closed. Of others, such as emphasized words, the content
// counts.
bool is_listed(view& v, element& e) {
    const element* above = e.tag == tag::body ? e.parent() : nullptr;
    if (above && above->is_view_root() && role_of(v, e) == role::dialog) return false;  // the window is it
    if (has_own_use(v, e) || e.has_attribute(attr::role)) return true;
    // Rows lie in their table itself: readers go through all that a part of it holds to learn what that is.
    return (e.has_box() && !e.is_table_body()) || is_option(e) || e.tag == tag::optgroup || unit_of(e);
}

// Readers say what stands around a link or a field first. So that they don't read the whole paragraph before it, the
// link comes behind that.
bool has_parts_behind(view& v, element& e) {
    const role is = rich_text_around(e) ? role_of(v, e) : role::group;
    return is == role::paragraph || is == role::heading;
}

void list_children(view& v, element& e, const element* user, tool::array<tool::handle<node>>& out) {
    const tool::array<tool::handle<node>> children(e.children());  // styles may bring behaviors, which change them
    for (const tool::handle<node>& child : children) {
        element* inner = child->as_element();
        if (!inner) {
            if (!user && child->is_text() && !child->is_space()) out.push(child);
            continue;
        }
        // Popups are with those who have opened them.
        if (!inner->is_exposed(v) || inner->stored_state().has(element_state::popup)) continue;
        const bool is_one = user ? is_used_in(v, *inner, *user) : is_listed(v, *inner);
        if (is_one) out.push(child);
        if (!is_one || has_parts_behind(v, *inner)) list_children(v, *inner, is_one ? inner : user, out);
    }
}

}  // namespace

tool::array<tool::handle<node>> children_of(view& v, element& e) {
    tool::array<tool::handle<node>> all;
    const parts shown = has_parts_behind(v, e) ? parts::none : parts_of(v, e);
    if (shown != parts::none && !any_behavior(e.behaviors(), [&](ctl& c) { return c.a11y_children(v, e, all); }))
        list_children(v, e, shown == parts::only_used ? &e : nullptr, all);
    // By it, readers know that people may also write; the drop-down speaks for it.
    if (element& field = typed_part(e); &field != &e && e.role() == control_kind::drop_down)
        all.insert(0, tool::handle<node>(&field));
    for (const tool::handle<popup>& p : v.popups().shown()) {
        if (p->owner.get() == &e && !all.contains(p->root.get())) all.push(tool::handle<node>(p->root.get()));
    }
    return all;
}

element* listed_at(view& v, element* from) {
    element* found = nullptr;
    for (element* e = from; e; e = e->parent_in_view()) {
        if (e->parent() && !is_listed(v, *e)) continue;
        const parts shown = found ? parts_of(v, *e) : parts::none;
        if (!found || shown == parts::none || (shown == parts::only_used && !is_used_in(v, *found, *e))) found = e;
        if (e->stored_state().has(element_state::popup)) break;
    }
    return found;
}

element* parent_of(view& v, const node& n) {
    const element* e = n.as_element();
    element* owner = e ? v.popups().owner_of(*e) : nullptr;
    if (e && e == v.root() && v.view_around()) return listed_at(*v.view_around(), v.frame());
    element* above = owner ? owner : listed_at(v, e ? e->parent_in_view() : n.parent());
    while (!owner && above && has_parts_behind(v, *above)) above = listed_at(v, above->parent_in_view());
    return above;
}

element& typed_part(element& e) {
    const int kind = e.role();
    element* part = kind == control_kind::number || kind == control_kind::drop_down ? e.first_element() : nullptr;
    while (part && (part->tag != tag::caption || part->role() != control_kind::edit)) part = part->next_element();
    return part ? *part : e;
}

element* next_paragraph(view& v, element& paragraph, bool forwards) {
    element* const text = rich_text_around(paragraph);
    for (node* n = &paragraph; text && (n = next_node(*n, *text, forwards));) {
        element* const e = n->as_element();
        if (e && rich_text_around(*e) == text && e->is_visible_up_to(v)) return e;
    }
    return nullptr;
}

// A list says itself whether the item waits for the first arrow.
static bool is_taken(view& v, element& item) {
    element* const list = list_around(item);
    tool::handle<element> instead;
    return !list || !any_behavior(list->behaviors(), [&](ctl& c) { return c.a11y_focus_item(v, *list, instead); });
}

static element* current_in(view& v, element& list) {
    for (const tool::handle<element>& item : list.select_all(u":current")) {
        if (item->is_visible_up_to(v) && is_taken(v, *item)) return item.get();
    }
    return nullptr;
}

element* focused_in(view& v, element& focus) {
    view* inner = view_in(focus);
    if (inner && inner->focus_element()) return focused_in(*inner, *inner->focus_element());
    tool::handle<element> item;
    if (any_behavior(focus.behaviors(), [&](ctl& c) { return c.a11y_focus_item(v, focus, item); }) && item)
        return item.get();
    // Who writes in a drop-down goes into its list by the arrows.
    if (element* field = focus.tag == tag::caption ? focus.parent() : nullptr) {
        for (const tool::handle<popup>& p : v.popups().shown()) {
            if (element* chosen = p->owner.get() == field ? current_in(v, *p->root) : nullptr) return chosen;
        }
    }
    // Of a list or a menu; where that has opened another one, the item in there. One that has closed keeps its own.
    element* found = &focus;
    while (element* inner = current_in(v, *found)) found = inner;
    return found;
}

element* hit_test(view& v, element& within, gool::point at) {
    element* found = v.hit_test(at);
    view* inner = found ? view_in(*found) : nullptr;
    if (inner && inner->root()) return hit_test(*inner, *inner->root(), at);
    if (!found || found == &within || !is_inside_in_view(*found, within)) return found ? &within : nullptr;
    element* listed = listed_at(v, found);
    return listed && is_inside_in_view(*listed, within) ? listed : &within;
}

namespace {

// What has no use of its own hears of the main button, as if the mouse were over it.
bool press_by_mouse(view& v, element& pressed) {
    const in_page e(v, &pressed);
    const gool::rect box = pressed.get_border_box(v, origin::view);
    const gool::point middle{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
    bool is_handled = false;
    for (const int code : {mouse_code::down, mouse_code::up, mouse_code::click}) {
        if (!e || (code == mouse_code::click && is_handled)) break;
        event_mouse m(e.get(), code, middle, main_button, 0);
        is_handled |= v.dispatch_event(m);
    }
    return is_handled;
}

// As by the mouse: a stranger's page gets what it may only have where people are.
void come_to(view& v, element& e) {
    v.focus().note_press(e, true);
    const element* now = v.focus_element() ? v.focus_element() : v.root();
    const view* around = v.view_around();
    const bool is_elsewhere = around && around->focus_element() != v.frame();
    if (is_elsewhere || (now && now->get_document() != e.get_document())) v.set_focus(&e, focus_cause::mouse);
}

}  // namespace

bool press(view&, element& e) {
    if (e.is_disabled() || !e.view()) return false;
    view& v = *e.view();
    const tool::handle<view> keep(&v);
    const in_page pressed(v, &e);
    come_to(v, e);
    if (!pressed) return true;
    event_behavior wish(&e, &e, behavior_code::access_key);
    if (v.send_event(wish) || !pressed) return true;
    method_call click;
    return e.call_behavior_method(v, click) || (pressed && press_by_mouse(v, e));
}

void fill_in(view& v, element& e, const tool::value& value) {
    constexpr int by_keyboard = 1;
    if (e.set_value(&v, value)) v.post_event(event_behavior(&e, &e, behavior_code::change, by_keyboard), true);
}

void turn_node(view& v, element& e) {
    const bool opens = !e.has_state(element_state::expanded);
    e.set_state(&v, opens ? element_state::expanded : element_state::collapsed);
    v.post_event(event_behavior(&e, &e, opens ? node_event::expand : node_event::collapse));
}

}  // namespace html::accessibility
