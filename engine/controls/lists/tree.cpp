/*
 * Adds nodes that open and close to the single choice of select_ctl, in two kinds: one takes
 * captions and leaf options as items, the other whole options. Right and left go to the expand and
 * collapse of each kind, other keys to select_ctl. A press on a node's icon turns the node and
 * chooses nothing, but clicked_node_ remembers it until an item becomes current, so that the next
 * arrow can start there.
 */
#include "controls/lists/tree.h"

#include "controls/basic/buttons.h"
#include "controls/shared/control_codes.h"
#include "view/input/key_codes.h"
#include "view/view.h"

namespace html::behavior {

namespace {

bool is_node(const element* e) { return e && e->has_state(element_state::node); }
bool is_open(const element& e) { return e.has_state(element_state::expanded); }

// The nearest one at or above the element, within the list.
element* find_node(const element& list, element* at, bool must_be_open) {
    while (at && at != &list && !(is_node(at) && (!must_be_open || is_open(*at)))) at = at->parent();
    return at == &list ? nullptr : at;
}

}  // namespace

void atree::open(view& v, element& node, bool on) {
    node.set_state(&v, on ? element_state::expanded : element_state::collapsed);
    v.post_event(event_behavior(&node, &node, on ? control_code::expand : control_code::collapse));
}

bool atree::set_current_item(view& v, element& list, element& item, unsigned modifiers, bool also_check) {
    clicked_node_.reset();
    return select_ctl::set_current_item(v, list, item, modifiers, also_check);
}

// A click on an icon chooses nothing, but while nothing is chosen, the arrows go on from there.
void atree::find_start(view& v, element& list, bool needs_one) {
    const tool::handle<element> node = clicked_node_.lock();
    tool::handle<element> item = node && !checked_item() && list.contains(node.get()) ? node : nullptr;
    // Where captions are the items, the node itself is none and its caption is tried.
    if (item && !is_item(v, list, *item)) item = item->first_element();
    if (item && !is_item(v, list, *item)) item = nullptr;
    // Left and right need an item to open or close, so they fall back on the first one; up and
    // down leave that to select_ctl.
    if (!item && !current_item() && needs_one) item = step_to_item(v, list, nullptr, true);
    if (item && list.contains(item.get())) set_current_item(v, list, *item, 0, false);
}

bool atree::handle_key(view& v, element& list, event_key& k) {
    const bool is_aside = k.key_code == key::right || k.key_code == key::left;
    const bool is_arrow = is_aside || k.key_code == key::down || k.key_code == key::up;
    if (k.code_word == event_key::down && is_arrow) {
        // The first up or down would just take the offered item; after a click on an icon it has
        // to step on from that node instead. Asked before find_start, which may reset
        // clicked_node_.
        if (is_aside || clicked_node_.get()) offered_item_.reset();
        find_start(v, list, is_aside);
    }
    if (k.code_word != event_key::down || !is_aside) return select_ctl::handle_key(v, list, k);
    const tool::handle<element> now = current_item();
    if (!now) return false;
    // From right to left the arrows change places: for the left arrow, false != true makes it the
    // one that opens.
    const bool opens = (k.key_code == key::right) != list.has_state(element_state::rtl);
    return opens ? expand(v, list, *now, true) : collapse(v, list, *now, true);
}

// ---- With captions as items

bool tree_ctl::is_item(view& v, const element& list, const element& e) const {
    const element* above = e.parent();
    const bool is_caption = above != &list && is_node(above) && above->first_element() == &e;
    // With a leaf Apple in a node Fruit, the items are Apple and the caption of Fruit, but not the
    // option that holds both.
    return (is_caption || (e.tag == tag::option && !is_node(&e))) && e.is_visible_up_to(v, &list);
}

element& tree_ctl::item_of_option(element& option) const {
    return is_node(&option) && option.first_element() ? *option.first_element() : option;
}

bool tree_ctl::expand(view& v, element& list, element& item, bool by_keyboard) {
    // For a leaf option, find_node would give the node around it, so leaves are kept out.
    const tool::handle<element> node = item.tag == tag::option ? nullptr : find_node(list, &item, false);
    if (!node) return false;
    if (!node->has_state(element_state::collapsed)) return by_keyboard && navigate(v, list, step::next, 0, by_mouse);
    open(v, *node, true);
    if (by_keyboard) set_current_item(v, list, item, 0, false);
    return true;
}

// From what is closed already, up to what holds it.
bool tree_ctl::collapse(view& v, element& list, element& item, bool by_keyboard) {
    const tool::handle<element> node = find_node(list, &item, true);
    if (!node) return false;
    // Left on a leaf directly in the open Fruit closes Fruit and goes to its caption. On the
    // caption of a closed Citrus in Fruit, the node found is Fruit, not the caption's parent, so
    // only the cursor moves up.
    if (node == item.parent()) {
        open(v, *node, false);
        if (!by_keyboard) return true;
    }
    if (element* caption = node->first_element()) set_current_item(v, list, *caption, 0, false);
    return true;
}

bool tree_ctl::toggle(view& v, element& list, element* item, bool by_keyboard) {
    const tool::handle<element> keep(item);
    if (!item || item->parent() == &list || !is_node(item->parent())) return false;
    return is_open(*item->parent()) ? collapse(v, list, *item, by_keyboard) : expand(v, list, *item, by_keyboard);
}

bool tree_ctl::handle_mouse(view& v, element& list, event_mouse& m) {
    if (m.code_word != mouse_code::down || m.icon_element == &list || !is_node(m.icon_element.get()))
        return select_ctl::handle_mouse(v, list, m);
    // Toggling without by_keyboard moves no cursor, so this stays for the next arrow.
    clicked_node_ = m.icon_element;
    return toggle(v, list, m.icon_element->first_element(), false);
}

bool tree_ctl::on_item_mouse(view& v, element& list, event_mouse& m, element& item) {
    const bool toggles = m.code_word == mouse_code::double_click && !m.icon_element;
    return toggles ? toggle(v, list, &item, true) : select_ctl::on_item_mouse(v, list, m, item);
}

// ---- With options as items

bool tree_view_ctl::is_item(view& v, const element& list, const element& e) const {
    return e.tag == tag::option && e.is_visible_up_to(v, &list);
}

bool tree_view_ctl::expand(view& v, element& list, element& item, bool by_keyboard) {
    if (!is_node(&item)) return false;
    if (!item.has_state(element_state::collapsed)) return by_keyboard && navigate(v, list, step::next, 0, by_mouse);
    open(v, item, true);
    return true;
}

bool tree_view_ctl::collapse(view& v, element& list, element& item, bool by_keyboard) {
    if (is_node(&item) && is_open(item)) return open(v, item, false), true;
    // From a leaf or a closed node the key goes up to the node around it and leaves that open; at
    // the top there is none, and the answer is false.
    element* above = by_keyboard ? find_node(list, item.parent(), false) : nullptr;
    return above && set_current_item(v, list, *above, 0, false);
}

bool tree_view_ctl::handle_mouse(view& v, element& list, event_mouse& m) {
    const tool::handle<element> node = m.icon_element;
    if (!node || node == &list || !is_node(node.get())) return select_ctl::handle_mouse(v, list, m);
    if (m.code_word == mouse_code::up) return true;
    if (m.code_word != mouse_code::down) return select_ctl::handle_mouse(v, list, m);
    clicked_node_ = node;
    return is_open(*node) ? collapse(v, list, *node, false) : expand(v, list, *node, false);
}

bool tree_view_ctl::on_item_mouse(view& v, element& list, event_mouse& m, element& item) {
    if (m.code_word != mouse_code::double_click) return select_ctl::on_item_mouse(v, list, m, item);
    const element* caption = is_node(&item) ? item.first_element() : nullptr;
    // The item under a double click may be a node that was hit beside its caption or on its icon;
    // that turns nothing.
    if (!caption || m.icon_element || (m.target != caption && !caption->contains(m.target.get()))) return false;
    return is_open(item) ? collapse(v, list, item, true) : expand(v, list, item, true);
}

}  // namespace html::behavior
