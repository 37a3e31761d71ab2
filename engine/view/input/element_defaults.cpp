#include "view/input/element_defaults.h"

#include "layout/layout_record.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "view/document_events.h"
#include "view/events/behavior.h"
#include "view/events/delivery.h"
#include "view/focus/focus.h"
#include "view/input/edit_commands.h"
#include "view/input/mouse_buttons.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_context.h"
#include "view/scrolling/wheel.h"
#include "view/view.h"

namespace html {

namespace {

void change_state(view& v, element& e, uint64_t bits, bool on) {
    // One by one: a bit that is there already would keep the others from being set.
    for (uint64_t bit :
         {element_state::hover, element_state::active, element_state::pressed, element_state::drag_over}) {
        if (!(bits & bit) || e.stored_state().has(bit) == on) continue;
        on ? e.set_state(&v, bit) : e.clear_state(&v, bit);
    }
}

// Small icons are as easy to hit as a letter.
bool is_on_icon(view& v, const element& e, gool::point at) {
    if (!e.has_box() || e.layout().foreground_image_box.is_empty()) return false;
    const gool::rect& icon = e.layout().foreground_image_box;
    const int side = pixels(v, e, size_v::of(1.2, length_unit::em)).get_px_x();
    const gool::point corner{(icon.left + icon.right - side) / 2, (icon.top + icon.bottom - side) / 2};
    return icon.unite(gool::rect::at(corner, {side, side})).contains(at);
}

void choose_cursor(view& v, element& e, event_mouse& m) {
    const style& s = e.used_style(v);
    m.cursor = s.cursor ? s.cursor : gool::cursor::stock(0);
    m.icon_element = nullptr;
    if (s.interaction->foreground_image_cursor && is_on_icon(v, e, e.view_to_local(v, m.in_view))) {
        m.cursor = s.interaction->foreground_image_cursor;
        m.icon_element = &e;
    }
    any_behavior(e.behaviors(), [&](ctl& c) { return c.get_cursor(v, e, m.cursor); });
}

// They lie over the content, and have the mouse before it.
bool press_scrollbar(view& v, element& e, event_mouse& m) {
    if (!e.has_box() || !e.layout().scroll) return false;
    const tool::handle<scrollbar> vertical = e.layout().scroll->vertical, horizontal = e.layout().scroll->horizontal;
    return (vertical && vertical->handle_mouse(v, e, m)) || (horizontal && horizontal->handle_mouse(v, e, m));
}

}  // namespace

bool handle_mouse(view& v, element& e, event_mouse& m) {
    using state = element_state;
    const int code = m.code();
    const bool is_main = m.buttons & main_button;
    if (press_scrollbar(v, e, m)) return true;
    if (m.is_sinking()) {
        const bool leaves_cursor = code == mouse_code::wheel || code == mouse_code::idle;
        const bool shows_cursor = code == mouse_code::refresh || (!leaves_cursor && code < mouse_code::out);
        if (shows_cursor && (m.target == &e || e.behaviors())) choose_cursor(v, e, m);
        return offer_to_behaviors(v, e, m);
    }
    switch (code) {
        case mouse_code::enter: change_state(v, e, state::hover, true); break;
        case mouse_code::leave: change_state(v, e, state::hover | state::active | state::pressed, false); break;
        case mouse_code::drag_enter:
        case mouse_code::drag_leave:
            if (m.target == &e) change_state(v, e, state::drag_over, code == mouse_code::drag_enter);
            break;
        case mouse_code::down:
            if (!is_main) break;
            change_state(v, e, m.is_handled() ? state::pressed : state::active | state::pressed, true);
            if (m.is_handled() || !e.stored_state().has(state::popup)) break;
            // A menu or a list in a popup knows itself what the press means.
            if (offer_to_behaviors(v, e, m)) return true;
            v.popups().close_in(e);
            return false;
        case mouse_code::up: {
            if (!is_main) break;
            change_state(v, e, state::active, false);
            const bool is_handled = offer_to_behaviors(v, e, m);
            change_state(v, e, state::pressed, false);
            return is_handled;
        }
        case mouse_code::wheel: return offer_to_behaviors(v, e, m) || scroll_by_wheel(v, e, m);
        default: break;
    }
    return offer_to_behaviors(v, e, m);
}

bool handle_key(view& v, element& e, event_key& k) {
    if (offer_to_behaviors(v, e, k)) return true;
    if (k.code_word != event_key::down || k.target != &e) return false;
    const char16_t* command = find_edit_command(k.key_code, k.key_modifiers);
    if (!command) return false;
    // Who writes there means the text: behind its last word, Delete is no command of the program.
    const bool is_for_text =
        changes_text(command) && any_behavior(e.behaviors(), [&](ctl& c) { return c.accepts_text_input(v, e); });
    return exec_command(v, e, e, command, {}) || is_for_text;
}

bool handle_focus(view& v, element& e, event_focus& f) {
    const bool has_focus = v.focus_element() == &e;
    if (!f.is_sinking()) {
        switch (f.code()) {
            case focus_code::out: e.clear_state(&v, element_state::owns_focus); break;
            case focus_code::in: e.set_state(&v, element_state::owns_focus); break;
            case focus_code::got:
                if (has_focus) e.set_focus_state(v, v.focus().shows_place(f.cause));
                break;
            case focus_code::lost:
                if (has_focus) e.clear_focus_state(v);
                break;
            default: break;
        }
    }
    return offer_to_behaviors(v, e, f);
}

}  // namespace html
