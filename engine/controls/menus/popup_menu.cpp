/*
 * A clicked element finds its menu, prepares it, shows it as a popup and lets go of it once it is
 * dismissed. Clicks and the click method both end in show_popup; the dismissing event, the closing
 * timer, Escape and a lost focus lead the way back. The weak popup_shown_ outlasts the popup for a
 * moment, so that the click that closes a menu doesn't open it again. The selector builds on this:
 * it keeps its choice in the value attribute and copies the content of the matching item into its
 * caption.
 */
#include "controls/menus/popup_menu.h"

#include "controls/basic/buttons.h"
#include "controls/menus/menu_items.h"
#include "controls/shared/control_codes.h"
#include "controls/shared/keys.h"
#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_values.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "foundation/typed_text.h"
#include "layout/used_sizes.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Anything else, a missing attribute included, opens below.
int placement_of(const element& e) {
    static const int align_popup = attr::id_of_name("align-popup");
    const tool::ustring& side = e.get_attribute(align_popup);
    if (side == u"left") return popup_placement::before_or_after;
    if (side == u"right") return popup_placement::after_or_before;
    return side == u"top" ? popup_placement::above : popup_placement::below;
}

}  // namespace

// ---- The menu

tool::handle<element> popup_menu_ctl::find_known_popup(element& e) const {
    // What a request has brought wins over a menu within the element, and that over one named by
    // the attribute. No event is sent and nothing is stored here.
    if (popup_element_) return popup_element_;
    if (element* own = find_meant(e, e, u"popup,menu")) return own;
    static const int menu = attr::id_of_name("menu");
    const tool::ustring& selector = e.get_attribute(menu);
    const bool is_named = !selector.is_empty() && e.get_document() && !is_in_editor(e);
    return is_named ? find_menu(e, selector, menu) : nullptr;
}

tool::handle<element> popup_menu_ctl::find_popup(view& v, element& e) {
    static const int menu = attr::id_of_name("menu");
    const tool::handle<element> known = find_known_popup(e);
    // A name that leads nowhere ends the search. The program is asked only when there is no name,
    // or when the element lies in an editor, where names aren't followed.
    if (known || (!e.get_attribute(menu).is_empty() && !is_in_editor(e))) return known;
    event_behavior request(&e, &e, behavior_code::popup_request);
    // The answer counts only if a handler has put another element in the place of this one. It is
    // kept, and find_known_popup returns it first until a click clears it.
    if (v.send_event(request) && request.from != &e) popup_element_ = request.from;
    return popup_element_;
}

void popup_menu_ctl::prepare_popup(view& v, element&, element& popup) { prepare_menu(v, popup); }

void popup_menu_ctl::show_popup(view& v, element& e) {
    const tool::handle<element> popup = find_popup(v, e);
    if (!popup || popup->is_shown_as_popup()) return;
    prepare_popup(v, e, *popup);
    const tool::handle<element> target = came_from_.find(v, e);
    check_commands(v, target ? *target : e, *popup);
    // Preparing the popup and checking its commands may have changed the document, so the element
    // must still be in this view with its behavior.
    if (has_left || e.view() != &v) return;
    if (!v.popups().show(*popup, &e, {window_kind::popup, placement_of(e), {}})) return;
    // A timer left from the last dismissal would clear popup_shown_ while the new popup is open,
    // for instance when a method call opens it again within 400 ms.
    e.set_timer(0, closing_timer);
    popup_shown_ = popup;
    // A selector has already marked its chosen item, and that stays.
    if (!current_menu_item(v, *popup)) set_current_or_first(v, *popup, false);
    // A panel of mere text leaves it to the element.
    const auto takes_focus = [&](const element& one) {
        return one.is_focusable(v) && takes_focus_unasked(one, popup.get());
    };
    element* focus = popup->is_focusable(v) ? popup.get() : find_below(*popup, takes_focus);
    if (focus) v.set_focus(focus, focus_cause::code, true);
}

// ---- When it opens and closes

bool popup_menu_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (what.is_sinking()) return false;
    switch (what.code()) {
        case behavior_code::popup_dismissing: {
            constexpr int until_next_click_ms = 400;
            // If the button is down, the handle stays for 400 ms: the click that follows finds it
            // and is used up below. Without a press no such click is due, and the handle goes at
            // once.
            if (what.target != popup_shown_.get()) return false;
            if (v.mouse().is_pressed())  // the press that closes it ends with a click
                e.set_timer(until_next_click_ms, closing_timer);
            else
                popup_shown_.reset();
            return false;
        }
        case behavior_code::item_chosen:
            came_from_.redirect(v, e, what);
            if (element* focus = v.focus_element(); !focus || is_inside_in_view(*focus, e))
                v.set_focus(&e, focus_cause::code, true);  // unless the command has moved it
            return false;
        case behavior_code::click:
            if (what.is_handled() || what.target != &e) return false;
            // The menu is open, or the press of this very click has just closed it.
            if (popup_shown_.get()) return true;
            // Forgets what an earlier request has brought, so that the program can answer
            // differently for each opening.
            popup_element_ = nullptr;
            show_popup(v, e);
            return true;
        default: return false;
    }
}

// Unlike a click, this keeps a popup that was brought earlier, and doesn't care whether one has
// just closed.
bool popup_menu_ctl::on_method_call(view& v, element& e, method_call& call) {
    constexpr int click = 0;
    if (call.id != click) return false;
    show_popup(v, e);
    return true;
}

bool popup_menu_ctl::on_timer(view&, element&, int id) {
    // The closing click is no longer expected: the next click opens the menu again.
    if (id == closing_timer) popup_shown_.reset();
    return false;
}

// A menu has had its keys by now.
bool popup_menu_ctl::handle_key(view& v, element&, event_key& k) {
    const tool::handle<element> popup = popup_shown_.lock();
    const bool closes = k.code_word == event_key::down && k.key_code == key::escape && !has_modifiers(k);
    if (!closes || !popup || !popup->is_shown_as_popup()) return false;
    v.popups().close(*popup);
    return true;
}

// What lies in the popup, and the element itself, are one.
bool popup_menu_ctl::handle_focus(view& v, element& e, event_focus& f) {
    // This comes before the early returns, because show_popup needs to know where the focus was
    // before any popup is open.
    came_from_.note_focus(e, f);
    const tool::handle<element> popup = popup_shown_.lock();
    if (f.is_sinking() || f.code() != focus_code::out || !popup || !popup->is_shown_as_popup()) return false;
    // A move into the popup keeps it open. Without another element the focus leaves altogether,
    // which counts as leaving too.
    if (!f.other || !is_inside_in_view(*f.other, e)) close_left(v, *popup, e, f);
    return false;
}

// ---- With a value

namespace {

// Only the very first child element counts, which is why attached inserts a new caption at index
// 0.
element* find_caption(const element& e) {
    element* first = e.first_element();
    return first && first->tag == tag::caption ? first : nullptr;
}

element* find_item(const element& popup, const tool::ustring& value) {
    return find_below(popup,
                      [&](const element& e) { return is_menu_item(e) && e.get_attribute(attr::value) == value; });
}

}  // namespace

bool popup_selector_ctl::attached(view& v, element& e) {
    if (!find_caption(e)) e.insert_child(0, new element(tag::caption), &v);
    show_item(v, e, e.get_attribute(attr::value));
    return true;
}

// Answers false and leaves the caption alone when the value is empty, or when the popup, the item
// or the caption is missing. For set_value that means that the attribute stays as well.
bool popup_selector_ctl::show_item(view& v, element& e, const tool::ustring& value) {
    const tool::handle<element> popup = value.is_empty() ? nullptr : find_popup(v, e), caption = find_caption(e);
    const tool::handle<element> item = popup ? find_item(*popup, value) : nullptr;
    if (!item || !caption) return false;
    caption->copy_children_from(&v, *item);
    return true;
}

bool popup_selector_ctl::get_value(view&, element& e, tool::value& value) {
    const attribute_item* chosen = e.attributes().find(attr::value);
    value = chosen ? typed_value(*chosen, u"auto") : tool::value();
    return true;
}

bool popup_selector_ctl::set_value(view& v, element& e, const tool::value& value) {
    const tool::ustring text = tool::exact_text(value);
    if (show_item(v, e, text)) e.set_attribute(attr::value, text);
    return true;  // what no item has isn't shown as text either: that would replace the menu
}

bool popup_selector_ctl::intrinsic_width(view& v, element& e, int& width) {
    element* caption = find_caption(e);
    const tool::handle<element> popup = caption ? find_known_popup(e) : nullptr;  // nobody is asked during layout
    if (!popup) return false;
    // The wider of both, so that choosing another item seldom changes the width: a caption of 80
    // and a menu of 120 give 120.
    width = std::max(layout::get_max_content_width(v, *caption), layout::get_max_content_width(v, *popup));
    return true;
}

// The chosen item is current when the menu opens.
void popup_selector_ctl::prepare_popup(view& v, element& e, element& popup) {
    // prepare_menu isn't called here: it lets the menu begin without a choice, while this one has
    // to show its choice.
    popup.set_stored_state(element_state::synthetic, true);
    const tool::ustring& value = e.get_attribute(attr::value);
    // The marks stay as they are, and show_popup makes the first item current if none is.
    if (value.is_empty()) return;
    element_walker walk(popup);
    while (element* item = walk.next()) {
        if (!is_menu_item(*item)) continue;
        const bool is_chosen = item->get_attribute(attr::value) == value;
        // The others lose both marks, or the item chosen before would still look chosen.
        for (uint64_t bit : {element_state::current, element_state::checked})
            is_chosen ? item->set_state(&v, bit) : item->clear_state(&v, bit);
    }
}

bool popup_selector_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    // The chosen item may lie in a part of a long menu that isn't seen. The event still goes on to
    // the base class.
    if (what.code() == behavior_code::popup_ready && !what.is_sinking()) {
        if (element* now = what.target->select_first(u":current")) v.request_into_view(*now);
    }
    if (what.code_word != behavior_code::item_chosen || !what.source() || !find_caption(e))
        return popup_menu_ctl::handle_behavior_event(v, e, what);
    // Copied before the focus moves, since handlers of that may change the item.
    const tool::ustring value = what.target->get_attribute(attr::value);
    v.set_focus(&e, focus_cause::code);
    // An item without a value is used up, but changes neither the attribute nor the caption.
    if (value.is_empty()) return true;
    e.set_attribute(attr::value, value);
    find_caption(e)->copy_children_from(&v, *what.target);
    // Posted rather than sent, so that listeners find the attribute and the caption already new.
    // Choosing the same item again posts it too.
    v.post_event(event_behavior(&e, &e, behavior_code::change, what.reason()));
    return true;
}

}  // namespace html::behavior
