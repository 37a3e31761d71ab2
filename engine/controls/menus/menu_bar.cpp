/*
 * Runs a row of items whose menus open once the bar has the focus. Mouse and keys both end in
 * set_current, which moves the current state, closes the old menu and posts the opening of the new
 * one; show_submenu then checks the commands against the element people came from and opens it.
 * came_from_ notes that element as the bar gets the focus, and give_focus_back uses it up.
 * handle_behavior_event is the way back from the menus: it redirects chosen commands, notices
 * menus closed by a press, and tidies up when a menu reports that it is done.
 */
#include "controls/menus/menu_bar.h"

#include "controls/basic/buttons.h"
#include "controls/menus/menu.h"
#include "controls/menus/menu_items.h"
#include "controls/shared/control_codes.h"
#include "controls/shared/keys.h"
#include "view/events/event_way.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::behavior {

namespace {

void click(view& v, element& bar, element& item, int reason) {
    // The event is posted, not sent, so a caller such as choose has finished with state and focus
    // before anybody hears of the click.
    v.post_event(event_behavior(&bar, &item, behavior_code::item_chosen, reason));
}

}  // namespace

// ---- The focus

void menu_bar_ctl::give_focus_back(view& v) {
    // take also empties came_from_, so a second call without a new focus in between goes to the
    // root of the view.
    const tool::handle<element> before = came_from_.take();
    v.set_focus(before ? before.get() : v.root(), focus_cause::code, bool(before));
}

// An item without a menu. As after all commands, people go on where they were.
void menu_bar_ctl::choose(view& v, element& bar, element& item, int reason) {
    const tool::handle<element> keep(&item);
    set_current(v, bar, nullptr, reason, true);
    // The focus goes back before the click is posted, so that the command finds it where people
    // were working.
    give_focus_back(v);
    click(v, bar, *keep, reason);
}

// ---- The current item

void menu_bar_ctl::set_current(view& v, element& bar, element* item, int reason, bool opens) {
    const tool::handle<element> fresh(item), old = current_menu_item(v, bar);
    // For an item that is current already, the state and the event are left out, but its menu may
    // still open further down. That is how a press opens the menu of an item that the tab key has
    // marked.
    if (old && old != item) {
        // Without opens, the old item loses its state while its menu is left alone.
        element* submenu = opens ? submenu_of(*old) : nullptr;
        if (submenu && submenu->is_shown_as_popup()) v.popups().close(*submenu);
        old->clear_state(&v, element_state::current);
    }
    if (!fresh) return;
    if (old != item) {
        fresh->set_state(&v, element_state::current);
        v.post_event(event_behavior(&bar, fresh, control_code::item_highlighted, reason));
    }
    const element* focus = v.focus_element();
    // Menus open from here just while the focus is in the bar. So passing over an idle bar opens
    // nothing.
    if (!opens || !submenu_of(*fresh) || !focus || !is_inside_in_view(*focus, bar)) return;
    // The opening runs later, when the bar may have been removed or the item moved to another
    // view; both are checked again then. The handle to the control keeps it alive until that time.
    v.post([self = tool::handle<menu_bar_ctl>(this), &v, fresh, reason] {
        if (!self->has_left && fresh->view() == &v) self->show_submenu(v, *fresh, reason == by_mouse);
    });
}

void menu_bar_ctl::show_submenu(view& v, element& item, bool by_mouse) {
    const tool::handle<element> submenu = submenu_of(item);
    const tool::handle<element> bar = owner.lock(), page = v.root();
    if (!submenu || submenu->is_shown_as_popup() || !bar || !page) return;
    // Asked anew for each menu, so the commands are checked against the element that would get
    // them now, or the page if there is none.
    const tool::handle<element> target = came_from_.find(v, *bar);
    check_commands(v, target ? *target : *page, *submenu);
    // The same conditions are tested a second time, since the document may have changed while the
    // commands were checked.
    if (has_left || submenu_of(item) != submenu || item.view() != &v) return;
    if (!open_menu(v, *submenu, item, popup_placement::below_or_above)) return;
    opened_at_ = v.frame_time();
    // From now on offer_key_to_item passes keys on to this menu, though the focus is still in the
    // bar.
    if (menu_ctl* inner = menu_ctl::of(submenu.get())) inner->is_entered = true;
    set_current_or_first(v, *submenu, by_mouse);
}

void menu_bar_ctl::leave(view& v, element& bar) {
    const element* item = current_menu_item(v, bar);
    // An item whose menu is open keeps its state, so the mouse can go from the bar down into the
    // menu.
    if (item && !item->stored_state().has(element_state::owns_popup)) set_current(v, bar, nullptr, by_mouse, false);
}

// ---- The mouse

bool menu_bar_ctl::handle_mouse(view& v, element& bar, event_mouse& m) {
    const tool::handle<element> item = menu_item_under(v, bar, m.target.get()), now = current_menu_item(v, bar);
    const bool is_main = m.buttons & main_button;
    switch (m.code_word) {
        case mouse_code::leave:
            // The menu that the keys have left may have lain below it.
            if (!keyboard_anchor_.get()) leave(v, bar);
            return false;
        case mouse_code::move:
            // The page can move under a mouse at rest, or the keys can go on from an item below
            // it. Moves over the anchor item are ignored, and the first one elsewhere gives the
            // mouse its say again.
            if (item == keyboard_anchor_.get()) return false;
            keyboard_anchor_.reset();
            if (now && item && now != item)
                set_current(v, bar, item.get(), by_mouse, true);
            else if (!item)
                leave(v, bar);
            return false;
        case mouse_code::down:
            if (!is_main || !item) return true;
            // A press on an item whose menu is open, or was closed by this very press, puts the
            // menu away. The exchange clears the mark, so it counts for one press.
            if (std::exchange(closed_by_press_, {}).lock() == item || item->has_state(element_state::owns_popup)) {
                set_current(v, bar, nullptr, by_mouse, true);
                give_focus_back(v);
                return true;
            }
            keyboard_anchor_.reset();
            // The focus has to come first: set_current opens no menu without it.
            v.set_focus(&bar, focus_cause::mouse);
            set_current(v, bar, item.get(), by_mouse, true);
            return true;
        case mouse_code::up:
            // The release counts for the item that is current. One with a menu has already acted
            // on the press, so here the release is just used up.
            if (!is_main || !item || item != now) return false;
            if (!submenu_of(*item)) choose(v, bar, *item, by_mouse);
            return true;
        case mouse_code::double_click: return true;
        default: return false;
    }
}

// ---- The keyboard

bool menu_bar_ctl::handle_key(view& v, element& bar, event_key& k) {
    if (k.is_sinking() || k.is_handled()) return false;
    const tool::handle<element> item = current_menu_item(v, bar);
    // An open menu gets the key first. What it doesn't use, such as "right" on an item without a
    // submenu, comes back and moves along the bar.
    if (item && offer_key_to_item(v, *item, k)) return true;
    if (k.code_word != event_key::down) return false;
    if (!keyboard_anchor_.get()) keyboard_anchor_ = item;
    const int code = key_from_left(v, bar, k);
    switch (code) {
        case key::escape: set_current(v, bar, nullptr, by_keyboard, true), give_focus_back(v); return true;
        case key::enter:
        case key::keypad_enter:
        case key::down:
            if (!item) return false;
            if (!submenu_of(*item)) return choose(v, bar, *item, by_keyboard), true;
            show_submenu(v, *item, false);
            return true;
        case key::right:
        case key::left: {
            const tool::handle<element> next = find_neighbour(v, bar, code == key::right);
            if (!next) return false;
            // The focus may be inside an open menu; the bar takes it before that menu closes.
            v.set_focus(&bar, focus_cause::code);
            set_current(v, bar, next.get(), by_keyboard, true);
            return true;
        }
        default: return false;
    }
}

// Who comes by the tab key sees where the arrows begin.
bool menu_bar_ctl::handle_focus(view& v, element& bar, event_focus& f) {
    if (f.is_sinking() || f.target != &bar) return false;
    came_from_.note_focus(bar, f);
    // Arriving by tab marks the first item but passes false for opens, so no menu drops down until
    // a key asks for it.
    const bool is_by_tab = f.cause == focus_cause::next_key || f.cause == focus_cause::previous_key;
    if (f.code() == focus_code::got && is_by_tab && !current_menu_item(v, bar)) {
        const tool::handle<element> first = find_neighbour(v, bar, true);
        keyboard_anchor_ = first;
        set_current(v, bar, first.get(), by_keyboard, false);
    } else if (f.code() == focus_code::lost) {
        leave(v, bar);
    }
    return false;
}

bool menu_bar_ctl::handle_behavior_event(view& v, element& bar, event_behavior& what) {
    const tool::handle<element> target = what.target;
    if (what.code_word == behavior_code::item_chosen && target) came_from_.redirect(v, bar, what);
    // A press beside a menu closes it before the bar hears of the press. One that comes at once is meant to open the
    // menu, which the mouse has done on its way there.
    constexpr int to_see_it_ms = 400;
    const bool is_closing = what.code() == behavior_code::popup_dismissing && !what.is_sinking();
    // With a menu opened at 1000, a press at 1200 gives 200, which isn't over 400: nothing is
    // marked, and the press opens the menu again. At 1500 it gives 500, the item is marked, and
    // the press that follows leaves it closed.
    if (is_closing && v.mouse().pressed() && v.frame_time() - opened_at_ > to_see_it_ms) {
        element* item = menu_item_under(v, bar, v.hover_element());
        if (item && submenu_of(*item) == target) closed_by_press_ = item;
    }
    // Whoever has pressed elsewhere is done with the menus.
    const bool is_left = !keyboard_anchor_.get() && !bar.has_state(element_state::hover);
    if (what.code() == behavior_code::popup_dismissed && !what.is_sinking() && is_left) leave(v, bar);
    // The menus post this to the item that opened the outermost of them. The parent test picks out
    // the items that lie directly in this bar.
    if (what.code_word == control_code::menu_done && target && target->parent() == &bar) {
        set_current(v, bar, nullptr, by_mouse, false);
        const element* focus = v.focus_element();
        if (!focus || is_inside_in_view(*focus, bar)) give_focus_back(v);  // unless the command has moved it
        return true;
    }
    if (what.code_word != behavior_code::access_key || !target || !is_inside_in_view(*target, bar)) return false;
    // There is no menu to drop down, so the access key chooses the item at once and the focus
    // stays where it is.
    if (target->parent() != &bar || !submenu_of(*target)) return click(v, bar, *target, by_keyboard), true;
    v.set_focus(&bar, focus_cause::code);
    // The mouse may happen to lie over this item; as the anchor, it isn't disturbed by small
    // moves.
    keyboard_anchor_ = target;
    set_current(v, bar, target.get(), by_keyboard, true);
    return true;
}

}  // namespace html::behavior
