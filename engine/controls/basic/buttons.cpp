#include "controls/basic/buttons.h"

#include "dom/element_walker.h"
#include "dom/writers.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr int click_method = 0;

// What an inner control has handled carries another word, and doesn't concern the outer one.
bool is_request_to(const element& e, const event_behavior& what) {
    return what.code_word == behavior_code::access_key && what.target == &e;
}

// To the next of the controls around, or the one before; from the last to the first. Nobody sees what a text may have
// hidden there: only who is in it already comes to its controls.
bool go_to_neighbour(view& v, element& e, bool forwards) {
    if ((e.tag != tag::input && e.tag != tag::button) || !e.parent()) return false;
    tool::array<tool::handle<element>> all;
    int at = -1;
    element_walker walk(*e.parent());
    while (element* one = walk.next()) {
        if (one->is_style_hidden() || one->is_disabled()) {
            walk.skip_content();
        } else if (gool::is_set(one->tab_index()) && is_open_to(&e, *one)) {
            if (one == &e) at = all.size();
            all.push(one);
        }
    }
    const int count = all.size(), next = at < 0 ? at : (at + (forwards ? 1 : count - 1)) % count;
    if (next == at) return false;
    v.set_focus(all[next].get(), forwards ? focus_cause::next_key : focus_cause::previous_key, true);
    return true;
}

}  // namespace

void tell(view& v, element& e, int code, int reason) {
    event_behavior notice(&e, &e, code, reason);
    if (reason == by_mouse) notice.in_view = v.mouse().position();
    if (reason == by_code)
        v.send_event(notice);
    else
        v.post_event(notice);
}

// ---- Parts of other controls

bool clickable::handle_mouse(view& v, element& e, event_mouse& m) {
    if (!(m.buttons & main_button)) return false;
    switch (m.code_word) {
        case mouse_code::down: {
            event_behavior press(&e, &e, behavior_code::press, by_mouse);
            v.send_event(press);
            v.focus().was_redirected = true;  // it stays where it is
            return true;
        }
        case mouse_code::up:
            if (!e.stored_state().has(element_state::pressed)) return false;
            tell(v, e, behavior_code::click, by_mouse);
            return true;
        case mouse_code::tick:
            if (!e.stored_state().has(element_state::pressed)) return false;
            tell(v, e, behavior_code::press, by_mouse);
            return true;
        default: return false;
    }
}

bool clickable::handle_focus(view&, element&, event_focus& f) {
    if (f.code_word != focus_code::request) return false;
    f.code_word |= event::default_prevented;
    return true;
}

bool clickable::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (!is_request_to(e, what)) return false;
    tell(v, e, behavior_code::click, by_code);
    return true;
}

bool clickable::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != click_method) return false;
    tell(v, e, behavior_code::click, by_mouse);
    return true;
}

// ---- Buttons

// Unless its page gives it a value.
bool abutton::get_value(view&, element& e, tool::value& value) {
    if (e.has_attribute(attr::value)) return false;
    value = e.stored_state().has(element_state::pressed);
    return true;
}

// The element itself knows whether it is pressed: that begins before the behaviors hear of the mouse, ends after they
// do, and at once when the mouse leaves.
bool abutton::handle_mouse(view& v, element& e, event_mouse& m) {
    if (!(m.buttons & main_button)) return false;
    switch (m.code_word) {
        case mouse_code::down:
            v.set_focus(&e, focus_cause::mouse);
            tell(v, e, behavior_code::press, by_mouse);
            return true;
        case mouse_code::up:
            if (!e.stored_state().has(element_state::pressed)) return false;
            do_click(v, e, by_mouse);
            return true;
        default: return false;
    }
}

bool abutton::handle_key(view& v, element& e, event_key& k) {
    if (k.target != &e) return false;
    if (k.code_word == event_key::up) return release_key(v, e, k.key_code);
    return k.code_word == event_key::down && !v.keyboard().is_shortcut(k) && press_key(v, e, k.key_code);
}

bool abutton::press_key(view& v, element& e, int key) {
    switch (key) {
        case key::enter:
        case key::keypad_enter:
            if (!accepts_enter()) return false;
            [[fallthrough]];
        case key::space:
            held_key_ = key;
            e.set_state(&v, element_state::active);
            e.set_stored_state(element_state::pressed, true);
            tell(v, e, behavior_code::press, by_keyboard);
            return true;
        case key::right:
        case key::left:
        case key::up:
        case key::down: return press_arrow(v, e, key);
        default: return false;
    }
}

bool abutton::press_arrow(view& v, element& e, int key) {
    return (key == key::right || key == key::left) && go_to_neighbour(v, e, key == key::right);
}

bool abutton::release_key(view& v, element& e, int key) {
    if (key != held_key_ || !e.stored_state().has(element_state::pressed)) return false;
    held_key_ = 0;
    e.clear_state(&v, element_state::active);
    e.set_stored_state(element_state::pressed, false);
    do_click(v, e, by_keyboard);
    return true;
}

bool abutton::handle_focus(view&, element& e, event_focus& f) {
    if (f.code() == focus_code::lost && !f.is_sinking()) e.set_stored_state(element_state::pressed, false);
    return false;
}

bool abutton::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (!is_request_to(e, what))
        return what.code_word == behavior_code::click && what.target != &e && !is_in_popup_of(e, what.target.get());
    do_click(v, e, by_code);
    return true;
}

bool abutton::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != click_method) return false;
    do_click(v, e, by_code);
    return true;
}

// <input type=button value=…> has its caption in an attribute.
bool button::attached(view& v, element& e) {
    const tool::ustring& caption = e.get_attribute(attr::value);
    if (e.tag != tag::input || e.child_count() || caption.is_empty()) return true;
    tool::handle<element> label = new element(tag::text);
    label->append_child(new text(caption));
    e.append_child(label, &v);
    return true;
}

// Also where other blocks fill their line; any other box fits its content itself, and the room that it has. What is a
// button by its behavior alone keeps the width of its kind.
bool button::intrinsic_width(view& v, element& e, int& width) {
    if (e.tag != tag::button && e.tag != tag::input && e.tag != tag::widget) return false;
    const int shown_as = e.used_style(v).display;
    if (shown_as != display::block && shown_as != display::list_item) return false;
    width = layout::get_max_content_width(v, e) - e.layout().inner_insets().horizontal();
    return true;
}

}  // namespace html::behavior
