/*
 * Opens and closes disclosures and the items of lists. What is open is kept in the states of the
 * elements, and the next step is found by looking at them. Clicks and keys end in open(), which
 * sets the state and posts an event, while attaching and attribute changes set the state without
 * that event. In lists, mouse and keys first find an item and then go through choose(), which
 * collapsible_ctl replaces so that an open item can be closed again.
 */
#include "controls/basic/expandable.h"

#include "view/input/key_codes.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr int collapse_event = 144, expand_event = 145;

// The other state goes with it, and whoever listens is told.
void open(view& v, element& e, bool on) {
    e.set_state(&v, on ? element_state::expanded : element_state::collapsed);
    v.post_event(event_behavior(&e, &e, on ? expand_event : collapse_event), true);
}

bool is_open(const element& e) { return e.has_state(element_state::expanded); }

}  // namespace

// ---- Disclosures

namespace {

int open_attribute() {
    static const int id = attr::id_of_name("open");
    return id;
}

}  // namespace

bool details_ctl::attached(view& v, element& e) {
    if (e.has_attribute(open_attribute())) on_attribute_change(v, e, open_attribute());
    return true;
}

// A click doesn't write the attribute, so the state may differ from it until the attribute changes
// again.
void details_ctl::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute != open_attribute()) return;
    e.set_state(&v, e.attributes().get_bool(open_attribute()) ? element_state::expanded : element_state::collapsed);
}

// One inside another has handled its own click already.
bool details_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    element* source = what.source();
    if (what.code_word != behavior_code::click || !source || source == &e) return false;
    // The source has to be the summary itself: a click that comes from a plain button inside it
    // opens and closes nothing.
    if (source->closest(u"summary,[role=summary],.summary", &e) != source) return false;
    open(v, e, !is_open(e));
    return true;
}

// ---- Lists

namespace {

element* find_open_item(const element& list) {
    element* item = list.first_element();
    while (item && !is_open(*item)) item = item->next_element();
    return item;
}

bool is_caption(const element& e) {
    tool::ustring role;
    return e.tag == tag::caption || e.has_class(u"caption") ||
           (e.resolve_attribute(attr::role, role) && role == u"caption");
}

// The one whose caption has been hit.
element* find_item(const element& list, element* target) {
    for (element* e = target; e && e != &list; e = e->parent()) {
        // The caption has to be a child of an item, and the item a child of the list. A hit on a
        // text inside the caption climbs up to it; a caption deeper down is passed by.
        if (is_caption(*e) && e->parent() && e->parent()->parent() == &list) return e->parent();
    }
    return nullptr;
}

}  // namespace

bool expandable_ctl::attached(view& v, element& list) {
    static const int default_item = attr::id_of_name("default");
    bool has_open = false;
    for (element* item = list.first_element(); item; item = item->next_element()) {
        // Of several with "default", the first one opens and the rest are collapsed.
        const bool opens = !has_open && item->has_attribute(default_item);
        item->set_state(&v, opens ? element_state::expanded : element_state::collapsed);
        has_open |= opens;
    }
    return true;
}

void expandable_ctl::choose(view& v, element& list, element& item) {
    const tool::handle<element> before = find_open_item(list);
    // Choosing the open item again leaves it open and tells nobody.
    if (before == &item) return;
    if (before) open(v, *before, false);
    item.set_state(&v, element_state::current);
    open(v, item, true);
}

void collapsible_ctl::choose(view& v, element& list, element& item) {
    if (!is_open(item)) return expandable_ctl::choose(v, list, item);
    item.set_state(&v, element_state::current);
    open(v, item, false);
}

bool expandable_ctl::handle_mouse(view& v, element& list, event_mouse& m) {
    if (m.code_word != mouse_code::down || !(m.buttons & main_button)) return false;
    const tool::handle<element> item = find_item(list, m.target.get());
    if (item) choose(v, list, *item);
    // A press of the main button is used up even where it hits no caption.
    return true;
}

bool expandable_ctl::handle_key(view& v, element& list, event_key& k) {
    if (k.code_word != event_key::down || (k.key_code != key::down && k.key_code != key::up)) return false;
    element* now = find_open_item(list);
    // With none open, or at either end of the list, nothing changes, yet the key counts as
    // handled.
    element* next = !now ? nullptr : k.key_code == key::down ? now->next_element() : now->prev_element();
    if (next) choose(v, list, *tool::handle<element>(next));
    return true;
}

}  // namespace html::behavior
