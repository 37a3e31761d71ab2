/*
 * Walks the elements below a list in page order, and reads from an option its value and whether it
 * has been left checked. A null is both the start and the end of a walk, so a loop can hand the
 * last result back to step_below until none comes.
 */
#include "controls/lists/options.h"

namespace html::behavior {

namespace {

element* deepest_last(element* e) {
    while (element* last = e ? e->last_element() : nullptr) e = last;
    return e;
}

}  // namespace

element* step_below(const element& top, element* from, bool forwards) {
    if (!from) return forwards ? top.first_element() : deepest_last(top.last_element());
    if (!forwards) {
        if (element* before = from->prev_element()) return deepest_last(before);
        return from->parent() == &top ? nullptr : from->parent();
    }
    if (element* inner = from->first_element()) return inner;
    for (element* at = from; at && at != &top; at = at->parent()) {
        // With A holding B, and D after A, the step from B finds no sibling, climbs to A and gives
        // D.
        if (element* next = at->next_element()) return next;
    }
    return nullptr;
}

tool::value option_value(element& item, const tool::ustring& as) {
    // In trees, the caption of a node stands for it.
    const bool is_caption = item.tag == tag::caption && item.parent() && item.parent()->has_attribute(attr::value);
    element& option = is_caption ? *item.parent() : item;
    if (const attribute_item* item = option.attributes().find(attr::value)) return typed_value(*item, as);
    if (option.has_attribute(attr::key)) return option.get_attribute(attr::key);
    return tool::value(option.get_text_content().to_slice().trim());
}

bool is_chosen_from(const element& list) {
    element* e = nullptr;
    while ((e = step_below(list, e, true)) && !e->stored_state().has(element_state::checked)) {
    }
    return e;
}

bool take_choice(element& option) {
    const bool was_chosen = option.stored_state().has(element_state::checked);
    // Cleared so that update_item_bits finds it unset and does its full work for the option.
    option.set_stored_state(element_state::checked, false);
    return was_chosen;
}

}  // namespace html::behavior
