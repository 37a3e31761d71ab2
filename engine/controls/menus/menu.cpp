/*
 * Runs a menu, in a page or as a popup, through mouse, keys, timers and focus. The item in the
 * current state is where these meet: set_current moves that state and closes the submenu of the
 * item it leaves, while submenus open at once for a key or a click, and by timer for a resting
 * mouse. Keys travel inwards, since handle_key offers a key to the current item and its entered
 * submenu before using it. activate_item ends a choice: it conceals the chain of menus, sends the
 * command and closes them in a later step.
 */
#include "controls/menus/menu.h"

#include "controls/basic/buttons.h"
#include "controls/menus/menu_items.h"
#include "controls/shared/control_codes.h"
#include "controls/shared/keys.h"
#include "view/events/event_way.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::behavior {

namespace {

bool is_shown(const element* submenu) { return submenu && submenu->is_shown_as_popup(); }

// All menus that have led to an item. What else pops up stays.
struct menu_chain {
    // Climbs from the chosen item's menu through the event parents. Elements that aren't popups
    // are passed over, and a popup that is no menu ends the climb, so outermost is the last menu
    // popup reached and opener is its owner. Both timers of each menu on the way are stopped, so
    // that none opens or closes by itself while the command runs. For a menu that stands in a
    // page, both handles stay null.
    menu_chain(view& v, element& menu) {
        for (element* at = &menu; at; at = event_parent(*at)) {
            if (!at->is_shown_as_popup()) continue;
            if (!menu_ctl::of(at)) break;
            outermost = at;
            opener = v.popups().owner_of(*at);
            at->set_timer(0, opening_timer);
            at->set_timer(0, closing_timer);
        }
    }
    // They may have closed by themselves, as when the command has asked a question. The element that has
    // opened them hears of it all the same: it has the focus, and gives it back.
    void close(view& v, element& menu) const {
        if (outermost) v.popups().close(*outermost);
        if (opener) v.post_event(event_behavior(&menu, opener, control_code::menu_done));
    }

    tool::handle<element> outermost, opener;
};

}  // namespace

menu_ctl* menu_ctl::of(const element* menu) {
    return menu ? static_cast<menu_ctl*>(menu->find_behavior("menu")) : nullptr;
}

bool offer_key_to_item(view& v, element& item, event_key& k) {
    // A target inside the item means that the key has already passed through it on its way up;
    // offering it again would handle it twice.
    if (k.target && is_inside_in_view(*k.target, item)) return false;  // which has had it
    element* submenu = submenu_of(item);
    if (!submenu) return item.handle_event(v, k);
    const menu_ctl* inner = menu_ctl::of(submenu);
    // A submenu that is open but not entered, as after the mouse has rested on its item, gets no
    // keys; they stay with the menu around it.
    return is_shown(submenu) && inner && inner->is_entered && submenu->handle_event(v, k);
}

bool enter_submenu(view& v, element& submenu, const event_key& k) {
    if (menu_ctl* inner = menu_ctl::of(&submenu)) inner->is_entered = true;
    // The submenu gets a made-up "down" key instead of the real one. With no current item yet,
    // find_neighbour answers that with the first item.
    event_key down(&submenu, event_key::down, key::down, k.key_modifiers);
    return submenu.handle_event(v, down);
}

// ---- The current item

bool menu_ctl::set_current(view& v, element& menu, element* item, bool delayed) {
    const tool::handle<element> fresh(item), old = current_menu_item(v, menu);
    // The same item again changes nothing, so its open submenu stays and no second event is
    // posted.
    if (old == item) return false;
    if (old) {
        element* submenu = submenu_of(*old);
        // With a delay, the old submenu gets its closing timer, and on_timer still spares it if
        // the mouse has reached it by then. Without one it closes at once.
        if (is_shown(submenu)) delayed ? close_soon(*submenu) : v.popups().close(*submenu);
        old->clear_state(&v, element_state::current);
    }
    if (!fresh) return true;
    fresh->set_state(&v, element_state::current);
    v.post_event(event_behavior(&menu, fresh, control_code::item_highlighted, !delayed));
    return true;
}

// The page hears of it while the menus are still open. People don't see them any longer: the command may take its time.
void menu_ctl::activate_item(view& v, element& menu, element& item, int reason) {
    const tool::handle<element> keep_menu(&menu), keep(&item);
    if (item.is_disabled()) return;
    if (element* submenu = submenu_of(item)) {
        // An item with a submenu is never a command: choosing it opens the submenu, or does
        // nothing if that is open.
        if (!is_shown(submenu)) open_menu(v, *submenu, item, popup_placement::after_or_before);
        return;
    }
    set_current(v, menu, nullptr, reason == by_mouse);
    // The chain is collected before anything is concealed, because it depends on which menus are
    // shown as popups.
    const menu_chain chain(v, menu);
    event_behavior click(v.popups().owner_of(menu), &item, behavior_code::item_chosen, reason);
    if (reason == by_mouse) click.in_view = v.mouse().position();
    if (chain.outermost) v.popups().conceal(*chain.outermost);
    v.send_event(click);
    // Closing is posted, so it comes after the handlers of the command have returned. The copied
    // chain and keep_menu hold their elements until then.
    v.post([&v, chain, keep_menu] { chain.close(v, *keep_menu); });
}

// ---- The mouse

bool menu_ctl::handle_mouse(view& v, element& menu, event_mouse& m) {
    const bool is_main = m.buttons & main_button;
    const tool::handle<element> item = menu_item_under(v, menu, m.target.get());
    switch (m.code_word) {
        // The mouse has arrived from the item that owns this menu, so a pending close is called
        // off.
        case mouse_code::enter: close_soon(menu, false); return false;
        case mouse_code::leave:
            drop_current_item(v, menu);
            menu.set_timer(0, opening_timer);
            return false;
        case mouse_code::move: {
            constexpr int rest_ms = 50;
            if (is_main && item) v.bring_into_view(*item);
            set_current(v, menu, item.get(), true);
            const element* submenu = item ? submenu_of(*item) : nullptr;
            // Moves over an item with a closed submenu set the timer anew, so it opens after the
            // mouse has rested for 50 ms. On other items, or when the submenu is open, the timer
            // is stopped.
            menu.set_timer(submenu && !is_shown(submenu) ? rest_ms : 0, opening_timer);
            return true;
        }
        case mouse_code::up:
            if (!is_main) return true;
            // The release is what chooses, and the press needn't have been on the same item:
            // people can press, drag along the menu and let go over their choice.
            if (item && item == current_menu_item(v, menu))
                activate_item(v, menu, *item, by_mouse);
            else
                set_current(v, menu, nullptr, true);
            return true;
        case mouse_code::down:
            if (is_main && item) set_current(v, menu, item.get(), true);
            return true;
        case mouse_code::double_click: return true;
        default: return false;
    }
}

bool menu_ctl::on_timer(view& v, element& menu, int id) {
    if (id == closing_timer) {
        const element* owner = v.popups().owner_of(menu);
        // By the time the timer fires, the mouse may be in this menu or back on the item that owns
        // it. Either keeps it open.
        const bool is_wanted =
            menu.has_state(element_state::hover) || (owner && owner->stored_state().has(element_state::current));
        if (!is_wanted) v.popups().close(menu);
        return false;
    }
    // The current item is looked up when the timer fires, as it may have changed since the timer
    // was set.
    const tool::handle<element> item = id == opening_timer ? current_menu_item(v, menu) : nullptr;
    element* submenu = item && menu.is_shown_as_popup() ? submenu_of(*item) : nullptr;
    if (submenu && !is_shown(submenu)) open_menu(v, *submenu, *item, popup_placement::after_or_before);
    return false;
}

// ---- The keyboard

bool menu_ctl::open_by_key(view& v, element& menu, const event_key& k) {
    const tool::handle<element> item = current_menu_item(v, menu), submenu = item ? submenu_of(*item) : nullptr;
    if (!submenu) return false;
    // A submenu that the mouse has opened already is just entered; if a closed one can't be shown,
    // the key counts as unhandled.
    if (!is_shown(submenu.get()) && !open_menu(v, *submenu, *item, popup_placement::after_or_before)) return false;
    return enter_submenu(v, *submenu, k);
}

bool menu_ctl::go_to(view& v, element& menu, element* item) {
    const tool::handle<element> next(item);
    // No neighbour or no match for the letters: the key goes on to whoever comes next.
    if (!next) return false;
    set_current(v, menu, next.get(), true);
    v.request_into_view(*next);
    focus_inside_item(v, *next);
    return true;
}

bool menu_ctl::handle_key(view& v, element& menu, event_key& k) {
    if (has_modifiers(k) || k.is_sinking() || k.is_handled()) return false;
    const tool::handle<element> item = current_menu_item(v, menu), submenu = item ? submenu_of(*item) : nullptr;
    // The innermost entered menu gets the key first, and what it leaves unhandled comes back out,
    // level by level.
    if (item && offer_key_to_item(v, *item, k)) return true;
    if (k.code_word == event_key::character) {
        const auto find = [&](const tool::ustring& letters) { return find_by_letters(v, menu, letters); };
        return go_to(v, menu, typed_.add(typed_character(k), item.get(), find));
    }
    if (k.code_word != event_key::down) return false;
    // In a menu that runs from right to left, the two arrows change places here, so below "right"
    // means into a submenu and "left" means out of it.
    switch (key_from_left(v, menu, k)) {
        case key::escape:
            if (!menu.is_shown_as_popup()) return false;
            // Without this, the menu around it would take this one for entered when it is shown
            // again, and pass keys into it.
            is_entered = false;
            v.popups().close(menu);
            return true;
        case key::enter:
        case key::keypad_enter:
            if (!item) return false;
            if (submenu) return open_by_key(v, menu, k);
            activate_item(v, menu, *item, by_keyboard);
            return true;
        case key::right: return open_by_key(v, menu, k);
        case key::left:
            // The menu around the submenu does the closing: the inner one has been offered the
            // key, has no open submenu of its own and returns false, so the key ends here.
            if (!is_shown(submenu.get())) return false;
            if (menu_ctl* inner = of(submenu.get())) inner->is_entered = false;
            v.popups().close(*submenu);
            return true;
        case key::down:
        case key::up: return go_to(v, menu, find_neighbour(v, menu, k.key_code == key::down));
        default: return false;
    }
}

// It closes when the focus goes anywhere else.
bool menu_ctl::handle_focus(view& v, element& menu, event_focus& f) {
    if (f.is_sinking() || f.code() != focus_code::out || !menu.is_shown_as_popup()) return false;
    // Focus that moves to something within the menu, such as a field in an item, doesn't close it.
    if (f.other && is_inside_in_view(*f.other, menu)) return false;
    menu.set_timer(0, opening_timer);
    menu.set_timer(0, closing_timer);
    close_left(v, menu, menu, f);
    return false;
}

// Closed menus leave access keys to their bar.
bool menu_ctl::handle_behavior_event(view& v, element& menu, event_behavior& what) {
    // Whoever shows it the next time, as a page its context menu.
    if (what.code() == behavior_code::popup_dismissed && what.target == &menu) forget_choice(v, menu);
    if (what.code_word != behavior_code::access_key || !menu.is_visible_up_to(v)) return false;
    const tool::handle<element> item = menu_item_under(v, menu, what.target.get());
    // The access key has to belong to the item itself. A target inside an item, or in a submenu,
    // isn't taken here.
    if (item != what.target) return false;
    set_current(v, menu, item.get(), false);
    activate_item(v, menu, *item, by_code);
    return true;
}

}  // namespace html::behavior
