#include "view/input/keyboard.h"

#include "dom/document.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "view/events/script_answers.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

namespace {

// Below an element, only through those that take the focus. What a text of somebody calls current there gets no keys.
element* find_current(view& v, element& top) {
    // What stands in an edited text has no keys of its own.
    if (top.stored_state().has(element_state::content_editable)) return nullptr;
    // A list gives its items what they need, however many there are.
    script_answers* answers = script_answers::of(top);
    if (answers && answers->option_list(top) == &top) return nullptr;
    element_walker walk(top);
    while (element* e = walk.next()) {
        if (!e->is_focusable(v))
            walk.skip_content();
        else if (e->stored_state().has(element_state::current) && reaches(*e, attr::tabindex, &top))
            return e;
    }
    return nullptr;
}

}  // namespace

// In a list, the current item gets the keys.
element* keyboard_input::find_target(element* e) const {
    while (e && !e->is_focusable(view_)) e = e->parent();
    constexpr int most_levels = 32;
    for (int level = 0; e && level < most_levels; ++level) {
        element* current = find_current(view_, *e);
        if (!current) break;
        e = current;
    }
    return e;
}

// Enter is one where a button takes it: date fields have a use of their own for it.
static bool is_command(int key, unsigned modifiers) {
    constexpr unsigned commanding = key_modifier::ctrl | key_modifier::left_alt | key_modifier::meta;
    return !only_modifies(key) && (modifiers & commanding || (key >= key::f1 && key < key::keypad_0));
}

bool keyboard_input::take(int command, int key, unsigned modifiers, int platform_key, char32_t character) {
    const tool::handle<view> keep(&view_);
    event::last_modifiers = modifiers;
    // Who saves in the middle of a word goes on with it. What does something to the text ends it first.
    const bool is_press = command == event_key::down, commands = is_press && is_command(key, modifiers);
    if (is_press && !commands && !only_modifies(key)) end_composition();
    const bool is_alt = modifiers & key_modifier::left_alt;
    if (command == event_key::down && is_alt) is_alt_key_handled_ = false;
    constexpr int first_character = 32;
    const tool::handle<document> page = view_.root();
    if (!page || !view_.is_enabled() || (command == event_key::character && key < first_character)) return false;
    if (command == event_key::character && is_key_refused_) return true;

    view_update_guard guard(view_, view_update_guard::commit::always);
    if (command == event_key::down) view_.mouse().end_clicks(), view_.popups().close_tooltips();
    if (commands && !is_composing_) view_.focus().finish_typing();
    tool::handle<element> focus = view_.focus_element();
    if (!focus) focus = page;
    element* target = view_.get_enabled_event_target(find_target(focus.get()));
    event_key e(target ? target : focus.get(), command, key, modifiers);
    if (command == event_key::down && key != key::escape) view_.focus().note_press(*e.target, true);
    e.platform_key_code = platform_key;
    e.character_of_key = character;
    if (first_listener && first_listener(e)) return true;
    if (command == event_key::down && hot_keys.press(key, modifiers)) {
        is_alt_key_handled_ = is_alt;
        return true;
    }

    bool is_handled = view_.dispatch_event(e) || e.is_default_prevented();
    if (command != event_key::character) is_key_refused_ = command == event_key::down && e.is_default_prevented();
    if (!is_handled && command == event_key::down) is_handled = press_accelerator(key, modifiers);
    if (!is_alt) return is_handled;
    if (command == event_key::down) is_alt_key_handled_ = is_handled;
    return is_handled || (command == event_key::character && is_alt_key_handled_);
}

}  // namespace html
