/*
 * Finds and marks the items of menus and opens and closes the popups, for menus and bars alike.
 * The current item is kept nowhere but in the state of the elements, so the functions search the
 * tree for it each time and follow changes to the document. Searches stay within one menu: they
 * don't go into nested ones, whose items belong to those. open_menu prepares the items before it
 * shows a popup, and closing is either delayed by a timer or posted until the focus has settled.
 */
#include "controls/menus/menu_items.h"

#include "controls/shared/typed_letters.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "style/computed_style.h"
#include "view/events/event_way.h"
#include "view/input/key_codes.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::behavior {

bool is_menu_item(const element& e) {
    const bool is_one = e.tag == tag::li || e.get_attribute(attr::role) == u"menu-item" ||
                        (e.tag == tag::option && e.parent() && e.parent()->tag == tag::menu);
    return is_one && !e.is_disabled();
}

bool is_selectable_menu_item(view& v, const element& e) { return is_menu_item(e) && e.is_visible_up_to(v); }

namespace {

// Stops at the first one for which the visitor answers true.
template <class Visit>
element* visit_items(view& v, const element& menu, Visit&& visit) {
    element_walker walk(menu);
    while (element* e = walk.next()) {
        const bool is_item = is_selectable_menu_item(v, *e);
        if (is_item && visit(*e)) return e;
        // The content of a selectable item is skipped along with its submenu. A hidden or disabled
        // item isn't skipped, so the walk goes on inside it.
        if (is_item || e->tag == tag::menu) walk.skip_content();  // no part of an item is one
    }
    return nullptr;
}

}  // namespace

tool::array<tool::handle<element>> selectable_items(view& v, const element& menu) {
    tool::array<tool::handle<element>> all;
    // The comma gives false after each push, so the walk runs to the end.
    visit_items(v, menu, [&](element& item) { return all.push(&item), false; });
    return all;
}

element* menu_item_under(view& v, const element& menu, element* target) {
    for (element* e = target; e && e != &menu; e = e->parent()) {
        // A menu between the target and this one means that the target lies in a submenu, even
        // though an item of this menu is further up.
        if (e->tag == tag::menu) return nullptr;
        if (is_selectable_menu_item(v, *e)) return e;
    }
    return nullptr;
}

element* current_menu_item(view& v, const element& menu) {
    return visit_items(v, menu, [](element& item) { return item.stored_state().has(element_state::current); });
}

element* submenu_of(const element& item) {
    return find_meant(item, [](const element& e) { return e.tag == tag::menu; });
}

// -1 for none.
static int find_current(const tool::array<tool::handle<element>>& items) {
    // Searches from the end. When nothing is found, or the list is empty, the last decrement
    // leaves -1.
    int at = items.size();
    while (at-- > 0 && !items[at]->stored_state().has(element_state::current)) {
    }
    return at;
}

element* find_neighbour(view& v, const element& menu, bool forwards) {
    const tool::array<tool::handle<element>> all = selectable_items(v, menu);
    if (all.is_empty()) return nullptr;
    const int at = find_current(all);
    if (at < 0) return (forwards ? all.front() : all.back()).get();
    // Adding size - 1 goes one step back without a negative remainder: from item 0 of 3, (0 + 2) %
    // 3 is 2, the last one.
    return all[(at + (forwards ? 1 : all.size() - 1)) % all.size()].get();
}

element* find_by_letters(view& v, const element& menu, const tool::ustring& letters) {
    const tool::array<tool::handle<element>> all = selectable_items(v, menu);
    const int at = find_current(all);
    // Begins after the current item and tries that one last: with 1 current of 3, the order is 2,
    // 0, 1. With none current, at is -1 and the order begins at 0. An empty list skips the loop.
    for (int way = 1; way <= all.size(); ++way) {
        element& next = *all[(at + way) % all.size()];
        if (begins_with(next, letters)) return &next;
    }
    return nullptr;
}

int key_from_left(view& v, element& menu, const event_key& k) {
    const int code = k.key_code;
    // The arrows swap when the menu's direction is right to left; other keys pass unchanged.
    if ((code != key::left && code != key::right) || menu.used_style(v).direction != direction::rtl) return code;
    return code == key::left ? key::right : key::left;
}

// Also those that are hidden.
template <class Visit>
static void visit_all_items(element& menu, Visit&& visit) {
    element_walker walk(menu);
    while (element* e = walk.next()) {
        if (e->tag == tag::menu)
            walk.skip_content();
        else if (is_menu_item(*e))
            visit(*e);
    }
}

void forget_choice(view& v, element& menu) {
    visit_all_items(menu, [&](element& item) { item.clear_state(&v, element_state::current); });
}

void prepare_menu(view& v, element& menu) {
    // A choice left from the last time would otherwise be current as soon as the menu shows.
    forget_choice(v, menu);
    visit_all_items(menu, [&](element& item) {
        // The popup attribute follows whether the item has a submenu now. A value that is there
        // already is kept.
        if (!submenu_of(item))
            item.remove_attribute(attr::popup, &v);
        else if (!item.has_attribute(attr::popup))
            item.set_attribute(attr::popup, {}, &v);
    });
}

bool open_menu(view& v, element& menu, element& owner, int placement) {
    prepare_menu(v, menu);
    return v.popups().show(menu, &owner, {window_kind::popup, placement, {}});
}

void set_current_or_first(view& v, element& menu, bool by_mouse) {
    // For the mouse, the menu itself gets the state and no item is marked, so the first "down" key
    // still leads to the first item.
    const tool::array<tool::handle<element>> all = selectable_items(v, menu);
    (by_mouse || all.is_empty() ? menu : *all.front()).set_state(&v, element_state::current);
}

void focus_inside_item(view& v, element& item) {
    // An item with a submenu is left out, as the search could find something focusable in there.
    if (submenu_of(item)) return;
    if (element* inner = find_below(item, [&](element& e) { return e.is_focusable(v); }))
        v.set_focus(inner, focus_cause::code, true);
}

void close_soon(element& submenu, bool on) {
    constexpr int delay_ms = 400;
    // A delay of 0 calls off a close that is pending.
    submenu.set_timer(on ? delay_ms : 0, closing_timer);
}

// Who closes while it has the focus gives that back. So it waits until another element has got it.
void close_left(view& v, element& popup, element& place, const event_focus& f) {
    // With no other element to get the focus, there is nothing to wait for.
    if (!f.other) return v.popups().close(popup);
    v.post([&v, keep = tool::handle<element>(&popup), home = tool::handle<element>(&place)] {
        const element* focus = v.focus_element();
        // Looks at where the focus has ended up, not where it was heading: if it has come back
        // inside place by then, the popup stays.
        if (!focus || !is_inside_in_view(*focus, *home)) v.popups().close(*keep);
    });
}

void drop_current_item(view& v, element& menu) {
    const tool::handle<element> item = current_menu_item(v, menu);
    if (!item) return;
    element* submenu = submenu_of(*item);
    // The submenu closes after the delay, which gives the mouse time to get from the item into it.
    if (submenu && submenu->is_shown_as_popup()) close_soon(*submenu);
    item->clear_state(&v, element_state::current);
}

}  // namespace html::behavior
