// What keys do that no element has taken.
#include "dom/document.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/in_page.h"
#include "view/input/access_keys.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_commands.h"
#include "view/stranger_limits.h"
#include "view/view.h"

namespace html {

tool::ustring access_key_string(unsigned modifiers, int key) {
    const std::string_view name = short_key_name(key_name(key));
    if (name.empty() || only_modifies(key) || key == key::menu || modifiers == key_modifier::shift) return {};
    tool::ustring all = modifiers & key_modifier::ctrl ? u"^" : modifiers & key_modifier::left_alt ? u"" : u"!";
    if (modifiers & key_modifier::shift) all += u'_';
    return all += tool::widen_ascii(name);
}

namespace {

// The menus of items and buttons have theirs also while they are closed.
bool is_within_reach(view& v, const element& e) {
    const element* menu = e.parent();
    auto opens = [](const element* owner) { return owner && (owner->tag == tag::li || owner->tag == tag::button); };
    while (menu && !(menu->tag == tag::menu && opens(menu->parent()))) menu = menu->parent();
    return e.is_visible_up_to(v, menu) && (!menu || is_within_reach(v, *menu->parent()));
}

constexpr int whoever_says_so = -1;

// The first that passes, below whoever has the view to itself: in the page with the focus, then in those whose frames
// hold that page, then in all others. A page with a view of its own doesn't want the focus either.
template <class Test>
tool::handle<element> find_to_press(view& v, bool leads_out, int named_by, Test&& test) {
    element* top = v.modal_root() ? v.modal_root() : v.root();
    if (!top || are_keys_for_others(v)) return nullptr;
    const element* focus = v.focus_element();
    auto can_press = [&](element& e) {
        return test(e) && is_within_reach(v, e) && (named_by == whoever_says_so || reaches(e, named_by, focus));
    };
    document* page = focus ? focus->get_document() : nullptr;
    if (!leads_out && focus && view_in(*focus)) return nullptr;
    for (element* host = page; page && is_inside_in_view(*page, *top); page = host ? host->get_document() : nullptr) {
        if (element* found = find_below(*page, can_press)) return found;
        host = page->parent();
    }
    element_walker walk(*top);
    while (element* e = walk.next()) {
        if (can_press(*e)) return e;
    }
    return nullptr;
}

bool press(view& v, element& e) {
    constexpr int click = 0;
    method_call call;
    call.id = click;
    return e.call_behavior_method(v, call);
}

bool writes(int key, unsigned modifiers) {
    const bool is_sign = key < key::escape || (key >= key::keypad_0 && key <= key::keypad_add);
    return is_sign && !(modifiers & (key_modifier::ctrl | key_modifier::left_alt));
}

// The next one that has this key, after those that are known.
tool::handle<element> find_named(view& v, int key, unsigned modifiers,
                                 const tool::array<tool::handle<element>>& known = {}, bool is_for_anybody = false) {
    const int accesskey = attr::find_id("accesskey");  // below 0 while no page has named it
    const tool::ustring wanted = access_key_string(modifiers, key);
    if (accesskey < 0 || wanted.is_empty() || (writes(key, modifiers) && v.focus().takes_text())) return nullptr;
    return find_to_press(v, true, is_for_anybody ? whoever_says_so : accesskey, [&](element& one) {
        return one.has_attribute(accesskey) && split_words(one.get_attribute(accesskey)).contains(wanted.to_slice()) &&
               !known.contains(&one);
    });
}

// Items of menus learn whether their commands make sense when the menu opens. Keys press them without that.
void ask_for_command(view& v, element& item) {
    const element* menu = item.parent();
    while (menu && menu->tag != tag::menu) menu = menu->parent();
    const tool::handle<element> target = v.focus_element() ? v.focus_element() : v.root();
    if (menu && target) check_command(v, *target, item);
}

bool press_access_key(view& v, int key, unsigned modifiers) {
    constexpr int most = 32;  // a query may make more of them
    tool::array<tool::handle<element>> grey;
    tool::handle<element> found;
    while ((found = find_named(v, key, modifiers, grey)) && grey.size() < most) {
        ask_for_command(v, *found);
        if (found->view() == &v && !found->is_disabled()) break;
        grey.push(found);
    }
    if (!found && grey.is_empty() && find_named(v, key, modifiers, {}, true))
        debug_printf(
            debug_subsystem::markup, debug_severity::info,
            "accesskey=\"%s\" isn't heard: a record has it, or a text, as of \"innerHTML\", without the focus\n",
            access_key_string(modifiers, key));
    const in_page e(v, found.get());
    if (!e || e->is_disabled()) return false;
    event_behavior call(e.get(), e.get(), behavior_code::access_key);
    if (v.send_event(call) || !e || press(v, *e)) return true;
    v.set_focus(e, focus_cause::access_key);
    if (e && v.focus_element() != e) v.request_into_view(*e);
    return true;
}

// As if people had come by the tab key.
bool enter_menu_bar(view& v) {
    const tool::handle<element> bar =
        find_to_press(v, true, attr::class_, [](const element& e) { return e.find_behavior("menu-bar") != nullptr; });
    if (bar) v.set_focus(bar.get(), focus_cause::next_key);
    return bar != nullptr;
}

}  // namespace

// With Ctrl, as Enter alone belongs to the fields.
bool keyboard_input::is_shortcut(const event_key& k) const {
    return k.key_modifiers & key_modifier::ctrl && find_named(view_, k.key_code, k.key_modifiers);
}

bool keyboard_input::press_accelerator(int key, unsigned modifiers) {
    if (key == key::tab) {
        if (modifiers & (key_modifier::ctrl | key_modifier::left_alt)) return press_access_key(view_, key, modifiers);
        if (!(modifiers & key_modifier::shift) && view_.focus().has_just_led_on()) return true;
        return view_.focus().move(modifiers & key_modifier::shift ? focus_step::previous : focus_step::next);
    }
    const bool is_enter = key == key::enter || key == key::keypad_enter;
    const bool is_page = key == key::page_up || key == key::page_down;  // of a program with several
    const bool is_named = (is_enter || is_page) && modifiers & key_modifier::ctrl && find_named(view_, key, modifiers);
    if (is_named) return press_access_key(view_, key, modifiers);
    if (is_enter || key == key::escape) {
        const tool::wchars role = is_enter ? u"default-button" : u"cancel-button";
        const tool::handle<element> button = find_to_press(view_, !is_enter, attr::role, [&](const element& e) {
            return e.get_attribute(attr::role) == role && !e.is_disabled();
        });
        if (key == key::escape && view_.popups().close_above(button.get())) return true;
        if (button) return view_.focus().finish_typing(), press(view_, *button);
    }
    return scroll_by_key(view_, key) || press_access_key(view_, key, modifiers) ||
           (access_key_string(modifiers, key) == u"!F10" && enter_menu_bar(view_));
}

}  // namespace html
