// What can be chosen in a menu, and what opens from there.
#pragma once

#include "dom/element.h"
#include "view/events/event_records.h"

namespace html::behavior {

// LI, OPTION right in a MENU, or whatever says it is a "menu-item", unless it is disabled.
bool is_menu_item(const element&);
bool is_selectable_menu_item(view&, const element&);  // and seen
// In order, without those of nested menus.
tool::array<tool::handle<element>> selectable_items(view&, const element& menu);
element* menu_item_under(view&, const element& menu, element* target);
element* current_menu_item(view&, const element& menu);
element* submenu_of(const element& item);  // null for none

// After the current one, or before it, from one end to the other; null for an empty menu.
element* find_neighbour(view&, const element& menu, bool forwards);
// The next one whose text begins with these letters; null for none.
element* find_by_letters(view&, const element& menu, const tool::ustring& letters);

// Where a menu is written from the right, its submenus open on the left: these keys change places.
int key_from_left(view&, element& menu, const event_key&);

// Each time it opens, it begins without a choice.
void forget_choice(view&, element& menu);
// Before it opens: besides, "popup" marks the items with menus of their own.
void prepare_menu(view&, element& menu);
bool open_menu(view&, element& menu, element& owner, int placement);
// The first item, for the keyboard; by the mouse only the menu itself.
void set_current_or_first(view&, element& menu, bool by_mouse);
// What can be typed in or pressed within the item gets the focus.
void focus_inside_item(view&, element& item);

// A menu lets its item go: what that has opened closes soon, unless the mouse gets there before.
void drop_current_item(view&, element& menu);
void close_soon(element& submenu, bool on = true);
// The focus leaves the place that a popup belongs to.
void close_left(view&, element& popup, element& place, const event_focus&);

constexpr int opening_timer = 1, closing_timer = 2;

}  // namespace html::behavior
